#pragma once

#include <string>

// Drawings of slower formats, kept a second time in our own.
namespace QvFastRead {

// Where the copy of the drawing at `path` stands. Each path has a place of its own: the name holds a hash of
// it.
std::string GetBufferFileName(const std::string& path);

// Puts the active document's drawing there. False when there is none, or it can't be written; the data
// directory must exist.
bool WriteBufferFile(const std::string& path, bool = false);

}  // namespace QvFastRead
