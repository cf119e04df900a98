/*
 * Packs and unpacks whole strings with Snappy or LZMA, so that benchmarks can set the codecs' own
 * time beside that of complete file operations. Both LZMA directions prepare a coder and leave the
 * run to codeLzma.
 */
#pragma once

#include <lzma.h>
#include <snappy.h>

#include <string>

// The two libraries that pack drawing files, working alone in memory.
enum Coding { kPlain, kSnappy, kLzma };

// Codes the input as a whole.
inline bool codeLzma(lzma_stream& coder, const std::string& input, std::string& output) {
  coder.next_in = reinterpret_cast<const uint8_t*>(input.data());
  coder.avail_in = input.size();
  coder.next_out = reinterpret_cast<uint8_t*>(output.data());
  coder.avail_out = output.size();
  // With LZMA_FINISH a single call has to do it all, so an output that is too short ends in
  // failure.
  const bool good = lzma_code(&coder, LZMA_FINISH) == LZMA_STREAM_END;
  output.resize(coder.total_out);
  lzma_end(&coder);
  return good;
}

// Whatever isn't kSnappy goes to LZMA, so kPlain has to be sorted out by the caller.
inline bool libraryPacks(Coding coding, const std::string& plain, std::string& packed) {
  if (coding == kSnappy) return snappy::Compress(plain.data(), plain.size(), &packed) > 0;
  lzma_options_lzma options;
  lzma_lzma_preset(&options, 0);
  options.dict_size = 1 << 16;
  options.nice_len = 8;
  lzma_stream coder = LZMA_STREAM_INIT;
  // LZMA gets no more room than the plain size, so input that it can't shrink counts as failed.
  packed.resize(plain.size());
  return lzma_alone_encoder(&coder, &options) == LZMA_OK && codeLzma(coder, plain, packed);
}

inline bool libraryUnpacks(Coding coding, const std::string& packed, size_t plainSize) {
  std::string plain;
  if (coding == kSnappy) return snappy::Uncompress(packed.data(), packed.size(), &plain);
  lzma_stream coder = LZMA_STREAM_INIT;
  plain.resize(plainSize);
  return lzma_alone_decoder(&coder, UINT64_MAX) == LZMA_OK && codeLzma(coder, packed, plain);
}
