#pragma once

#include <string>

// Copies in the engine's own format of drawings whose formats are slow to read.
namespace QvFastRead {

// The path of the copy of the drawing at `path`. Its name has a hash of `path`, so that drawings of the same
// name in different folders don't get the same copy.
std::string GetBufferFileName(const std::string& path);

// Writes the drawing of the active document as the copy of `path`. False when there is no document, or when
// the copy can't be written. The data directory must exist.
bool WriteBufferFile(const std::string& path, bool = false);

}  // namespace QvFastRead
