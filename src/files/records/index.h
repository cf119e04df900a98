#pragma once

#include <vector>

#include "files/records/file_state.h"

// The end of a drawing file: an index that tells how long the fields of each object are, for those who don't
// know its class, and a trailer.
namespace QvFileEnd {

Kyad::ErrorStatus write(QvStream& stream, const std::vector<QvFileIndexEntry>& index);

// Makes the stream end in front of the index. eDataShort for a file that isn't complete.
Kyad::ErrorStatus check(QvFileReadStream& stream);
// Only after that. The stream stays where it is.
std::vector<QvFileIndexEntry> readIndex(QvFileReadStream& stream);

}  // namespace QvFileEnd
