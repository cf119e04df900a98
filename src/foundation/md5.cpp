/*
 * Computes MD5 over bytes that arrive in pieces. md5Update first tops up the partial block in the
 * context's buffer, then hands whole blocks straight from the input to md5Transform and keeps the
 * tail for the next call. md5Final sends the padding and the bit length through md5Update too,
 * then copies the state out as the digest. The context is used up after that, so md5Init must come
 * before another message.
 */
#include "foundation/md5.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

static_assert(std::endian::native == std::endian::little, "words are read and written as they lie in memory");

namespace {

constexpr size_t kBlock = 64;
constexpr size_t kLengthStart = kBlock - sizeof(uint64_t);  // in the last block

constexpr uint32_t kSines[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

constexpr int kTurns[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
// Multiples of 16 vanish in the index, so a round starts at its first word and walks by its own
// stride: step 17 reads word (1 + 5 * 17) % 16 = 6.
constexpr int kWordStep[4] = {1, 5, 3, 7}, kFirstWord[4] = {0, 1, 5, 0};

// Every step waits for the `b` of the step before, so the speed is the number of operations between the two.
template <int Step>
inline void step(uint32_t& a, uint32_t b, uint32_t c, uint32_t d, const uint32_t* words) {
  constexpr int kRound = Step / 16;
  a += words[(kFirstWord[kRound] + kWordStep[kRound] * Step) % 16] + kSines[Step];
  if constexpr (kRound == 0) a += d ^ (b & (c ^ d));
  // The two masks share no bit, so adding them in turn equals adding their OR, and the first part
  // need not wait for `b`.
  if constexpr (kRound == 1) a += c & ~d, a += b & d;
  if constexpr (kRound == 2) a += b ^ (c ^ d);
  if constexpr (kRound == 3) a += c ^ (b | ~d);
  a = b + std::rotl(a, kTurns[kRound][Step % 4]);
}

// The roles move on by one variable a step and are back in place after four, so calls can follow
// each other with the same arguments.
template <int Step>
inline void fourSteps(uint32_t& a, uint32_t& b, uint32_t& c, uint32_t& d, const uint32_t* words) {
  step<Step>(a, b, c, d, words);
  step<Step + 1>(d, a, b, c, words);
  step<Step + 2>(c, d, a, b, words);
  step<Step + 3>(b, c, d, a, words);
}

template <int... Fours>
void transformBlocks(std::array<uint32_t, 4>& state, const uint8_t* block, size_t count,
                     std::integer_sequence<int, Fours...>) {
  auto [a, b, c, d] = state;
  for (; count > 0; --count, block += kBlock) {
    uint32_t words[16];
    std::memcpy(words, block, kBlock);
    const uint32_t before[] = {a, b, c, d};
    (fourSteps<4 * Fours>(a, b, c, d, words), ...);
    a += before[0], b += before[1], c += before[2], d += before[3];
  }
  state = {a, b, c, d};
}

}  // namespace

void md5Transform(Md5Context& context, const uint8_t* blocks, size_t count) {
  transformBlocks(context.state, blocks, count, std::make_integer_sequence<int, 16>());
}

void md5Init(Md5Context& context) { context = {}; }

void md5Update(Md5Context& context, const void* bytes, size_t length) {
  if (length == 0) return;
  auto* next = static_cast<const uint8_t*>(bytes);
  const size_t begun = context.length % kBlock;
  context.length += length;
  if (begun > 0) {
    const size_t taken = std::min(length, kBlock - begun);
    std::memcpy(context.buffer.data() + begun, next, taken);
    // With 60 bytes held and 10 arriving, 4 complete the block and the other 6 end up in the
    // buffer below.
    if (begun + taken < kBlock) return;
    md5Transform(context, context.buffer.data());
    next += taken;
    length -= taken;
  }
  md5Transform(context, next, length / kBlock);
  std::memcpy(context.buffer.data(), next + length / kBlock * kBlock, length % kBlock);
}

void md5Final(Md5Context& context, Md5Digest& digest) {
  static constexpr uint8_t kPadding[kBlock] = {0x80};
  // Taken before the padding, since md5Update counts those bytes into the length as well.
  const uint64_t bits = context.length * 8;
  const size_t begun = context.length % kBlock;
  // Pads up to byte 56 of a block, which leaves 8 for the length: 3 bytes begun take 53 more,
  // while 60 begun take 60 and run into one more block.
  md5Update(context, kPadding, (begun < kLengthStart ? kLengthStart : kLengthStart + kBlock) - begun);
  md5Update(context, &bits, sizeof bits);
  std::memcpy(digest.data(), context.state.data(), digest.size());
}
