#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// The MD5 digest of bytes that arrive in pieces of any size.
struct Md5Context {
  uint64_t length = 0;  // in bytes
  std::array<uint32_t, 4> state{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
  std::array<uint8_t, 64> buffer{};  // the start of a block that is not yet complete
};

using Md5Digest = std::array<uint8_t, 16>;

void md5Init(Md5Context& context);
void md5Update(Md5Context& context, const void* bytes, size_t length);
void md5Final(Md5Context& context, Md5Digest& digest);
// Works whole blocks of 64 bytes into the state.
void md5Transform(Md5Context& context, const uint8_t* blocks, size_t count = 1);
