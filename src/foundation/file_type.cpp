/*
 * Takes names and paths apart as plain text, without asking the file system whether anything
 * exists. `GetFileType` builds on `getFileExtension`, so the last dot decides, except for a part
 * file, where the name in front of it is classified in turn. Backslashes and slashes both count as
 * separators, but the functions differ in how they treat a path that mixes them. The name maps at
 * the end are one object for the whole process and have no lock of their own.
 */
#include "foundation/file_type.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "foundation/text.h"

namespace QvT {

Qv::FileType GetFileType(const std::string& name, const char* extraExtension) {
  using enum Qv::FileType;
  static constexpr std::pair<std::string_view, Qv::FileType> kTypes[] = {
      {"dwg", dwg}, {"dxf", dxf}, {"dwf", dwf},     {"bmp", bmp},     {"jpg", jpg},     {"png", png},
      {"pdf", pdf}, {"svg", svg}, {"qvweb", qvweb}, {"qvdwg", qvdwg}, {"qvbuf", qvbuf},
  };
  std::string extension = getFileExtension(name);
  toLower(extension);
  for (const auto& [known, type] : kTypes) {
    if (extension == known) return type;
  }
  // "a.qvweb.bin" is cut to "a.qvweb", which gives qvweb, so the whole is a part. The inner call
  // passes no extra extension, so a name such as "a.xyz.bin" is no part even where "xyz" counts as
  // qvweb.
  if (extension == "bin" && GetFileType(name.substr(0, name.rfind('.'))) == qvweb) return qvwebPart;
  return extraExtension && extension == extraExtension ? qvweb : none;
}

std::string getFileExtension(const std::string& name) {
  const size_t dot = name.rfind('.');
  return dot == std::string::npos ? std::string() : name.substr(dot + 1);
}

std::string getFileNameFromPath(const std::string& path, bool keepExtension) {
  // One slash anywhere makes backslashes ordinary characters: "a/b\c.dwg" gives "b\c.dwg".
  const size_t separator = path.rfind(path.find('/') == std::string::npos ? '\\' : '/');
  const std::string name = path.substr(separator + 1);  // without a separator: npos + 1 is 0
  // Without a dot `rfind` gives npos, and the whole name stays.
  return keepExtension ? name : name.substr(0, name.rfind('.'));
}

bool splitPath(std::string path, std::string& folder, std::string& name, std::string& extension) {
  if (path.empty()) return false;
  std::replace(path.begin(), path.end(), '\\', '/');
  const size_t slash = path.rfind('/');
  // "/a.dwg" sets the folder to an empty text, while "a.dwg" leaves the caller's value.
  if (slash != std::string::npos) folder = path.substr(0, slash);
  name = path.substr(slash + 1);
  const size_t dot = name.rfind('.');
  if (dot != std::string::npos) {
    extension = name.substr(dot + 1);
    // Cut after the extension is copied out: "C:\x\a.b.dwg" ends as "C:/x", "a.b" and "dwg".
    name.resize(dot);
  }
  return true;
}

}  // namespace QvT

// Only after the conversion: the second byte of a Chinese character can be a backslash.
std::string qvNamedFile(const QvStringA& path) {
  const std::string utf8 = ansiToUtf8(path), name = utf8.substr(utf8.find_last_of("/\\") + 1);
  // "x/.." leaves "..", which has no separator but would still lead to the parent folder.
  return name == "." || name == ".." ? std::string() : name;
}

FileNameMaps& getFileNameMaps() {
  static FileNameMaps maps;
  return maps;
}

std::string lookupFileNameMap(const FileNameMaps& maps, const std::string& key) {
  const auto found = maps.exact.find(key);
  return found == maps.exact.end() ? std::string() : found->second;
}

std::string lookupFileNameMapNoCase(const FileNameMaps& maps, std::string key) {
  const auto found = maps.lowerCase.find(QvT::toLower(key));
  return found == maps.lowerCase.end() ? std::string() : found->second;
}
