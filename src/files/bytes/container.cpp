/*
 * Packs drawing files by Snappy or LZMA and unpacks them again, from stream to stream. The head
 * goes first and tells the packing, and the coder works on what follows it. When reading, a plain
 * file is just rewound, while a packed one is unpacked into a temporary file that then takes the
 * place of the stream. Failures travel up as a status, and the two functions of QvFileZip write
 * them to the log. Blocks in memory are handled apart from this, by Snappy alone and without a
 * head.
 */
#include "files/bytes/container.h"

#include <lzma.h>
#include <snappy-sinksource.h>
#include <snappy.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "foundation/configuration.h"
#include "foundation/log.h"

namespace {

constexpr uint64_t kUnknownLength = UINT64_MAX;

// How many bytes LZMA may give for so many packed ones. A file that claims more isn't unpacked, so that it
// can't fill all memory.
uint64_t longestFromLzma(uint64_t packed) {
  // 1000 packed bytes may give 16 MiB, the lower limit, and 10,000 may give 80 million bytes; from
  // about 537,000 on the limit stays just under 4 GiB.
  return std::min<uint64_t>(UINT32_MAX, std::max<uint64_t>(16 << 20, packed * 8000));
}

const char* describe(Kyad::ErrorStatus status) {
  switch (status) {
    case Kyad::eInvalidInput:
      return "its head can't hold so many texts";
    case Kyad::eDataShort:
      return "its head is damaged";
    case Kyad::eImpossibleFile:
      return "no program writes such a head";
    case Kyad::ePackedDataDamaged:
      return "the packed data is damaged";
    case Kyad::eCoderOutOfMemory:
      return "it needs too much memory";
    case Kyad::ePackedHeadDamaged:
    case Kyad::ePackedHeadShort:
      return "the packed data has no valid start";
    case Kyad::eNoTemporaryFile:
      return "a temporary file fails";
    case Kyad::eFileNotOpened:
      return "it can't be opened";
    case Kyad::eHeadShort:
    case Kyad::eNoDrawingFile:
      return "it is no drawing file";
    default:
      return "the coder fails";
  }
}

// Holds the state of one LZMA run: `start` once, then `step` while the result is LZMA_OK. It can't
// be copied, since two destructors would then free the same memory.
class LzmaCoder {
 public:
  LzmaCoder() = default;
  ~LzmaCoder() { lzma_end(&coder_); }
  LzmaCoder(const LzmaCoder&) = delete;
  LzmaCoder& operator=(const LzmaCoder&) = delete;

  using Start = lzma_ret (*)(lzma_stream*, const lzma_filter*);
  lzma_ret start(Start start, lzma_options_lzma& options, uint64_t plainLength) {
    // Without an end mark the decoder learns just from this length where to stop, so it is set
    // before the start.
    lzma_set_ext_size(options, plainLength);
    const lzma_filter filters[] = {{LZMA_FILTER_LZMA1EXT, &options}, {LZMA_VLI_UNKNOWN, nullptr}};
    return start(&coder_, filters);
  }

  // Packs or unpacks the input that is in memory at the moment, as far as the result fits into one block.
  lzma_ret step(QvStream& input, QvStream& output) {
    const std::string_view window = input.peek();
    coder_.next_in = reinterpret_cast<const uint8_t*>(window.data());
    coder_.avail_in = window.size();
    coder_.next_out = block_;
    coder_.avail_out = sizeof block_;
    // LZMA_FINISH tells the coder that no more input follows, so it has to wait until the window
    // holds all that is left.
    const lzma_ret result = lzma_code(&coder_, window.size() < input.left() ? LZMA_RUN : LZMA_FINISH);
    // Input that the coder didn't take stays in the stream for the next step.
    input.skip(static_cast<uint32_t>(window.size() - coder_.avail_in));
    output.write(block_, static_cast<uint32_t>(sizeof block_ - coder_.avail_out));
    return result;
  }

 private:
  lzma_stream coder_ = LZMA_STREAM_INIT;
  uint8_t block_[1 << 16];
};

class SnappySource final : public snappy::Source {
 public:
  explicit SnappySource(QvStream& stream) : stream_(stream) {}

  size_t Available() const override { return stream_.left(); }
  const char* Peek(size_t* length) override {
    // The library would wait for ever for the rest of a file that can't be read any more, so it gets zeros.
    static constexpr char kZeros[1024] = {};
    std::string_view window = stream_.peek();
    // The zeros would be packed as if they were data, so `pack` asks for the state of the plain
    // stream afterwards.
    if (stream_.status() != Kyad::eOk) window = {kZeros, sizeof kZeros};
    *length = window.size();
    return window.data();
  }
  void Skip(size_t count) override { stream_.skip(static_cast<uint32_t>(count)); }

 private:
  QvStream& stream_;
};

class SnappySink final : public snappy::Sink {
 public:
  explicit SnappySink(QvStream& stream) : stream_(stream) {}
  void Append(const char* bytes, size_t count) override {
    stream_.write(bytes, static_cast<uint32_t>(count));
  }

 private:
  QvStream& stream_;
};

// Packing and unpacking from one stream into another. `encode` and `decode` do it by LZMA.
namespace QvFile7Z {

// Written piece by piece, since drawing files have the length in front and no end mark, while the library's
// own writer for LZMA files does it the other way round.
Kyad::ErrorStatus encode(QvFileReadStream& plain, QvFileWriteStream& packed, int32_t compression) {
  lzma_options_lzma options;
  // Compression 1 trades size for speed, by the lowest preset and a dictionary of 64 KiB. Other
  // values get preset 6.
  lzma_lzma_preset(&options, compression == 1 ? 0 : 6);
  if (compression == 1) {
    options.dict_size = 1 << 16;
    options.nice_len = 8;
  }
  options.ext_flags = 0;

  uint8_t properties[5];
  const lzma_filter filter{LZMA_FILTER_LZMA1, &options};
  lzma_properties_encode(&filter, properties);
  packed.write(properties, sizeof properties);
  // With the properties this makes 13 bytes, in the order in which `decode` takes them. It is
  // written before the coding, while `left` still counts the whole plain file.
  packed.put<uint64_t>(plain.left());

  LzmaCoder coder;
  lzma_ret result = coder.start(lzma_raw_encoder, options, plain.left());
  while (result == LZMA_OK && packed.status() == Kyad::eOk) result = coder.step(plain, packed);
  if (result == LZMA_MEM_ERROR) return Kyad::eCoderOutOfMemory;
  // LZMA_OK here means that a failed write ended the loop. That is left to the caller, who closes
  // `packed` and asks for its reason.
  return result == LZMA_OK || result == LZMA_STREAM_END ? Kyad::eOk : Kyad::eCoderFailed;
}

Kyad::ErrorStatus decode(QvFileReadStream& packed, QvFileWriteStream& plain) {
  const auto positions = packed.take<uint8_t>();
  const auto dictionary = packed.take<uint32_t>();
  const auto length = packed.take<uint64_t>();
  if (packed.status() != Kyad::eOk) return Kyad::ePackedHeadShort;

  lzma_options_lzma options{};
  // One byte holds three numbers as (pb * 5 + lp) * 9 + lc: 93 gives lc 3, lp 0 and pb 2.
  options.lc = positions % 9;
  options.lp = positions / 9 % 5;
  options.pb = positions / 45;
  if (options.pb > LZMA_PB_MAX || options.lc + options.lp > LZMA_LCLP_MAX) return Kyad::ePackedHeadDamaged;

  const uint64_t longest = longestFromLzma(packed.left());
  if (length != kUnknownLength && length > longest) return Kyad::ePackedDataDamaged;
  // A dictionary larger than the plain file is of no use, so a head that asks for 64 MiB for a
  // file of 1 MiB gets 1 MiB. An unknown length is the largest number and so doesn't lower the
  // result.
  const uint64_t usefulDictionary = std::min<uint64_t>({dictionary, length, longest});
  if (usefulDictionary > 256 << 20) return Kyad::eCoderOutOfMemory;
  options.dict_size = std::max<uint32_t>(LZMA_DICT_SIZE_MIN, static_cast<uint32_t>(usefulDictionary));
  options.ext_flags = LZMA_LZMA1EXT_ALLOW_EOPM;

  LzmaCoder coder;
  lzma_ret result = coder.start(lzma_raw_decoder, options, length);
  if (result != LZMA_OK) return Kyad::eCoderOutOfMemory;
  // Ends when the plain file is complete. What follows in the packed one doesn't matter.
  while (plain.tell() != length) {
    // A file of unknown length ends by its mark. This must come before the next line, which takes
    // any result but LZMA_OK for damage.
    if (result == LZMA_STREAM_END && length == kUnknownLength) break;
    // A step adds 64 KiB at most, so an unknown length can't pass `longest` by more than one
    // block.
    if (result != LZMA_OK || plain.tell() > longest) return Kyad::ePackedDataDamaged;
    result = coder.step(packed, plain);
    if (plain.status() != Kyad::eOk) return plain.status();
  }
  return Kyad::eOk;
}

Kyad::ErrorStatus encodeSnappy(QvFileReadStream& plain, QvFileWriteStream& packed) {
  if (plain.left() == 0) return Kyad::eCoderOutOfMemory;  // also the status for an empty file
  SnappySource source(plain);
  SnappySink sink(packed);
  snappy::Compress(&source, &sink);
  return Kyad::eOk;
}

Kyad::ErrorStatus decodeSnappy(QvFileReadStream& packed, QvFileWriteStream& plain) {
  const uint32_t start = packed.tell();
  const uint64_t longest = QvFileZip::longestFromSnappy(packed.left());
  SnappySource source(packed);
  uint32_t length = 0;
  if (!snappy::GetUncompressedLength(&source, &length)) return Kyad::ePackedHeadDamaged;
  if (length > longest) return Kyad::ePackedDataDamaged;
  // Reading the length has used up its bytes, and RawUncompress reads them again itself.
  packed.seek(start);

  const std::unique_ptr<char[]> bytes(new (std::nothrow) char[length]);
  if (!bytes) return Kyad::eCoderOutOfMemory;
  if (!snappy::RawUncompress(&source, bytes.get())) return Kyad::ePackedDataDamaged;
  return plain.write(bytes.get(), length);
}

}  // namespace QvFile7Z

Kyad::ErrorStatus notWritten(QvFileHead::Packing packing) {
  return packing == QvFileHead::kSnappy ? Kyad::eSnappyFileNotWritten : Kyad::eLzmaFileNotWritten;
}

Kyad::ErrorStatus pack(QvFileReadStream& plain, QvFileWriteStream& packed, const QvFileHead& head,
                       int32_t compression) {
  if (const Kyad::ErrorStatus status = head.write(packed); status != Kyad::eOk) return status;
  const Kyad::ErrorStatus status = head.packing == QvFileHead::kSnappy
                                       ? QvFile7Z::encodeSnappy(plain, packed)
                                       : QvFile7Z::encode(plain, packed, compression);
  // A failed read of the plain file outweighs the result of the coder, which then rests on
  // incomplete data.
  return plain.status() == Kyad::eOk ? status : Kyad::eNoTemporaryFile;
}

// Unpacks the file in `stream`, which then reads the plain file instead. A plain file stays as it is.
Kyad::ErrorStatus unpack(QvFileReadStream& stream, QvFileWriteStream& plain) {
  QvFileHead head;
  if (const Kyad::ErrorStatus status = head.read(stream); status != Kyad::eOk) return status;
  // Reading the head has moved the stream on, but a plain file needs those bytes too.
  if (head.packing == QvFileHead::kPlain) return stream.seek(0) ? Kyad::eOk : Kyad::eDataShort;
  if (head.packing == QvFileHead::kLzma && head.flag) return Kyad::eImpossibleFile;
  if (!plain.openTemporary()) return Kyad::eNoTemporaryFile;

  const Kyad::ErrorStatus status = head.packing == QvFileHead::kSnappy ? QvFile7Z::decodeSnappy(stream, plain)
                                                                       : QvFile7Z::decode(stream, plain);
  if (status == Kyad::eOk && plain.closeInto(stream)) return Kyad::eOk;
  return plain.reason().empty() ? status : notWritten(head.packing);
}

Kyad::ErrorStatus report(const std::string& what, const std::string& why, Kyad::ErrorStatus status) {
  Qv::writeLog("Can't " + what + ": " + why, Qv::kLogError);
  return status;
}

}  // namespace

Kyad::ErrorStatus QvFileZip::encode(QvFileReadStream& plain, const std::string& path, QvFileHead head,
                                    int32_t compression) {
  const bool snappy = QvInIData::Instance()->file_new_zip;
  // The setting decides, whatever packing the given head names; `head` is a copy, so the caller's
  // own stays.
  head.packing = snappy ? QvFileHead::kSnappy : QvFileHead::kLzma;
  const std::string what = "write \"" + path + "\"";
  QvFileWriteStream packed;
  if (!packed.open(path))
    return report(what, packed.reason(), snappy ? Kyad::eSnappyFileNotWritten : Kyad::eLzmaFileNotMade);
  const Kyad::ErrorStatus status = pack(plain, packed, head, compression);
  if (status == Kyad::eOk && packed.close()) return Kyad::eOk;
  return packed.reason().empty() ? report(what, describe(status), status)
                                 : report(what, packed.reason(), notWritten(head.packing));
}

Kyad::ErrorStatus QvFileZip::decode(const std::string& path, QvFileReadStream& plain) {
  QvFileWriteStream unpacked;
  if (!plain.open(path)) return report("read \"" + path + "\"", plain.reason(), Kyad::eFileNotOpened);
  const Kyad::ErrorStatus status = unpack(plain, unpacked);
  if (status == Kyad::eOk) return Kyad::eOk;
  // Where unpacking fails, `plain` still reads the packed file, so its position shows how far the
  // coder came.
  return report("read \"" + path + "\" at byte " + std::to_string(plain.tell()),
                unpacked.reason().empty() ? describe(status) : "a temporary file fails: " + unpacked.reason(),
                status);
}

// Packs if `mode` is 0 and unpacks otherwise. On success the caller owns `out` and must release it
// with `free`; on failure `out` and `outSize` aren't touched.
bool QvFileOpt::decode_encode_bin_data(const char* data, uint32_t size, char*& out, uint32_t& outSize,
                                       int mode) {
  if (size == 0) return false;
  // Room for the worst case, since packing can make data longer; RawCompress later puts the real
  // length in its place.
  size_t length = snappy::MaxCompressedLength(size);
  if (mode != 0 &&
      (!snappy::GetUncompressedLength(data, size, &length) || length > QvFileZip::longestFromSnappy(size)))
    return false;
  if (length > UINT32_MAX) return false;

  // The spare byte keeps the request above zero when the unpacked length is 0.
  std::unique_ptr<char, decltype(&std::free)> bytes(static_cast<char*>(std::malloc(length + 1)), &std::free);
  if (!bytes) return false;
  if (mode == 0) {
    snappy::RawCompress(data, size, bytes.get(), &length);
  } else if (!snappy::RawUncompress(data, size, bytes.get())) {
    return false;
  }
  out = bytes.release();
  outSize = static_cast<uint32_t>(length);
  return true;
}
