#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "foundation/drawing_text.h"

// Names of files: their parts, the kind of file that they tell, and names that stand for others.

namespace Qv {

enum class FileType : int32_t {
  none,
  dwg,
  dxf,
  dwf,
  bmp,
  jpg,
  png,
  pdf,
  qvweb,
  svg,
  qvwebPart,  // a part of a split drawing, ".qvweb.bin"
  qvdwg,
  qvbuf,
};

}  // namespace Qv

namespace QvT {

// The kind of a file, by its extension in any case. `extraExtension`, in lower case, counts as qvweb too; it
// may be null.
Qv::FileType GetFileType(const std::string& name, const char* extraExtension = nullptr);

// What follows the last ".".
std::string getFileExtension(const std::string& name);

// What follows the last "/" or, in a path without any, the last backslash.
std::string getFileNameFromPath(const std::string& path, bool keepExtension);

// The folder without its last "/", the name without extension, the extension without ".". What the path lacks
// is left unchanged. False for an empty path.
bool splitPath(std::string path, std::string& folder, std::string& name, std::string& extension);

}  // namespace QvT

// The name, in UTF-8, of a file that a drawing names: what follows the last separator of either kind. It
// never leads out of a folder, and is empty where it would.
std::string qvNamedFile(const QvStringA& path);

// Names that stand for other files. The engine adds none; a program around it may.
struct FileNameMaps {
  std::map<std::string, std::string> exact;
  std::map<std::string, std::string> lowerCase;  // keys in lower case
};

FileNameMaps& getFileNameMaps();
// The name that the key stands for, or nothing.
std::string lookupFileNameMap(const FileNameMaps& maps, const std::string& key);
std::string lookupFileNameMapNoCase(const FileNameMaps& maps, std::string key);
