#pragma once

#include <cstdint>
#include <string>

#include "database/runtime/status.h"
#include "files/bytes/head.h"
#include "files/bytes/stream.h"

// Drawing files packed as a whole: a head of their own, then the plain file in the coding that the
// configuration asks for.
namespace QvFileZip {

// Packs the plain file from its start. `head` gives the lists and the hash. A `compression` of 1 is the fast
// one, where the coding has a choice. The old file at `path` stays until the new one is complete.
Kyad::ErrorStatus encode(QvFileReadStream& plain, const std::string& path, QvFileHead head,
                         int32_t compression);

// Opens a drawing file of any kind: `plain` stands at the start of the plain file then, unpacked where it
// needs to be.
Kyad::ErrorStatus decode(const std::string& path, QvFileReadStream& plain);

// The most that so many packed bytes can give.
inline uint64_t longestFromSnappy(uint64_t packed) { return packed * 64 / 3; }

}  // namespace QvFileZip

namespace QvFileOpt {

// Packs or unpacks bytes as `Qv::decode_encode_bin_data` describes it.
bool decode_encode_bin_data(const char* data, uint32_t size, char*& out, uint32_t& outSize, int mode);

}  // namespace QvFileOpt
