#pragma once

#include <vector>

#include "files/records/file_state.h"

// The end of a drawing file: the index and a trailer. The index tells how long the fields of each object are.
// So a program that doesn't know an object's class can skip the object.
namespace QvFileEnd {

Kyad::ErrorStatus write(QvStream& stream, const std::vector<QvFileIndexEntry>& index);

// Looks for the trailer, and makes the stream end before the index. eDataShort for a file that isn't
// complete.
Kyad::ErrorStatus check(QvFileReadStream& stream);
// Reads the index, after `check` has succeeded. The stream's position stays the same.
std::vector<QvFileIndexEntry> readIndex(QvFileReadStream& stream);

}  // namespace QvFileEnd
