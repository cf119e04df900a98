#pragma once

#include <cstdint>
#include <string>

#include "database/runtime/status.h"
#include "files/bytes/head.h"
#include "files/bytes/stream.h"

// Packed drawing files. Such a file is a head, which is readable without unpacking, and after it a whole
// plain file, which has a head of its own, packed by LZMA or Snappy. The configuration says by which.
namespace QvFileZip {

// Packs a plain file, which must stand at its start. `head` gives the lists and the hash for the head of the
// packed file. A `compression` of 1 packs fast, where the coding has a choice. The old file at `path` stays
// until the new one is complete.
Kyad::ErrorStatus encode(QvFileReadStream& plain, const std::string& path, QvFileHead head,
                         int32_t compression);

// Opens a plain or a packed drawing file. `plain` then stands at the start of the plain file, which was
// unpacked if need be.
Kyad::ErrorStatus decode(const std::string& path, QvFileReadStream& plain);

// How many bytes can come at most of so many packed ones. A file that claims more is damaged.
inline uint64_t longestFromSnappy(uint64_t packed) { return packed * 64 / 3; }

}  // namespace QvFileZip

namespace QvFileOpt {

// Packs or unpacks bytes as `Qv::decode_encode_bin_data` describes it.
bool decode_encode_bin_data(const char* data, uint32_t size, char*& out, uint32_t& outSize, int mode);

}  // namespace QvFileOpt
