/*
 * Turns the head of a drawing file into bytes and back. A fixed record comes first, then the
 * preview, the counted texts, a version byte unless the head belongs to a part set, the extents
 * and the small picture; `write` and `read` must keep to the same order. Reading also tells the
 * stream how reals and points are stored, so the head has to be read before the body. `read`
 * accepts revisions that the engine can't handle, and `checkFormat` is the separate step that
 * refuses them.
 */
#include "files/bytes/head.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "database/runtime/engine_switches.h"
#include "foundation/text.h"

namespace {

// `sizeof` counts the closing zero too, so eight bytes are written and compared. A file that
// starts with "QvWeb100" doesn't match.
constexpr char kMagic[] = "QvWeb10";

// Bits of `FixedHead::flags`. The two lowest ones are the packing.
enum Flags : uint8_t { kFlagBit = 4, kRealsAsFloatBit = 16, kPointsAs2dBit = 32 };

// Goes to the file as raw memory, so the order and width of the fields are the format: 64 bytes of
// text, 8 single bytes, then 4 + 4 + 8 + 8, which makes 96 without padding.
struct FixedHead {
  char magic[32] = {};
  char version[32] = {};
  int8_t formatRevision = 0;
  int8_t formatSubRevision = 0;
  uint8_t entityFileVersion = 0;
  uint8_t flags = 0;
  uint8_t reserved[3] = {};
  uint8_t marker = 1;
  int32_t previewLength = 0;
  uint32_t rabinHash = 0;
  uint64_t maxHandle = 0;
  uint64_t reserved2 = 0;
};
static_assert(sizeof(FixedHead) == 96);

// Also raw memory: 2 + 2 + 4 + 24 bytes, and two points of 24 each. `size` lets a longer block be
// read, see `QvFileHead::read`.
struct ExtentsBlock {
  uint16_t size = 80;
  uint16_t reserved = 0;
  uint32_t present = 0;
  uint64_t reserved2[3] = {};
  KyGePoint3d minimum, maximum;
};
static_assert(sizeof(ExtentsBlock) == 80);

constexpr size_t kTagLength = 8;

std::string tagOf(QvFileHead::List list) { return std::string("{type:") + static_cast<char>(list) + "}"; }

// Only the lowest bit of `present` counts. Bounds that are infinite, no number or the wrong way
// round give no extents, while a single point, with low equal to high, is kept.
std::optional<KyDbExtents> extentsOf(const ExtentsBlock& block) {
  if (!(block.present & 1)) return {};
  for (int axis = 0; axis < 3; ++axis) {
    const double low = block.minimum[axis], high = block.maximum[axis];
    if (!std::isfinite(low) || !std::isfinite(high) || low > high) return {};
  }
  return KyDbExtents(block.minimum, block.maximum);
}

Kyad::ErrorStatus readTexts(QvStream& stream, std::vector<QvStringA>& texts) {
  texts.clear();
  const auto count = stream.take<int16_t>();
  if (count < 0) return Kyad::eDataShort;
  for (int i = 0; i < count; ++i) {
    const auto length = stream.take<uint32_t>();
    // Checked before the string is made, or a damaged length could ask for up to 4 GiB. If the
    // stream fails, lengths read as 0 and the loop still ends, after at most 32767 rounds.
    if (length > stream.left()) return Kyad::eDataShort;
    std::string text(length, '\0');
    stream.read(text.data(), length);
    texts.emplace_back(text.c_str());  // up to its first zero
  }
  return stream.status();
}

}  // namespace

std::string QvFileOpt::GetVersionString() {
  return QvStringUtils::Format("%s.%d.%d", Qv::GetVersionStringForWriteQvWebFile().c_str(),
                               QvFileHead::kLatestRevision, KyDb::kCurrentEntityFileVersion);
}

void QvFilePrvViewImageData::set(const uint8_t* bytes, uint16_t length) {
  // Null or too long a picture gives an empty range, so the old picture goes as well: 65533 bytes
  // are kept, 65534 leave none.
  bytes_.assign(bytes, bytes + (bytes && length <= kLongest ? length : 0));
}

Kyad::ErrorStatus QvFilePrvViewImageData::write(QvStream* stream) const {
  if (!stream) return Kyad::eOk;
  const auto length = static_cast<uint16_t>(bytes_.size());
  stream->put<uint8_t>(0);
  stream->put(length);
  if (length > 0) stream->write(bytes_.data(), length);
  return Kyad::eOk;
}

Kyad::ErrorStatus QvFilePrvViewImageData::read(const uint8_t*& bytes, uint16_t& length, QvStream* stream) {
  const auto kind = stream ? stream->take<uint8_t>() : 0;
  const auto claimed = stream ? stream->take<uint16_t>() : 0;
  bytes_.resize(claimed <= kLongest ? claimed : 0);
  // The test for empty also covers a null stream, for which `claimed` is 0. The bytes of an
  // unknown kind are read before they are dropped, so that the stream stands behind them.
  const bool isRead = !bytes_.empty() && stream->read(bytes_.data(), claimed) == Kyad::eOk;
  if (!isRead || kind != 0) bytes_.clear();
  bytes = bytes_.empty() ? nullptr : bytes_.data();
  length = static_cast<uint16_t>(bytes_.size());
  return Kyad::eOk;
}

// Checks nothing, and leaves the texts, the extents, the pictures and the largest handle as they
// are.
void QvFileHead::set(int32_t revision, int32_t subRevision, Packing itsPacking, bool itsFlag,
                     std::string version, uint32_t hash) {
  formatRevision = revision;
  formatSubRevision = subRevision;
  packing = itsPacking;
  flag = itsFlag;
  versionText = std::move(version);
  rabinHash = hash;
}

void QvFileHead::append(List list, const std::vector<QvStringA>& values) {
  for (const QvStringA& value : values) texts.push_back(QvStringA::fromBytes(tagOf(list) + value.bytes()));
}

void QvFileHead::extract(List list, std::vector<QvStringA>& values) const {
  for (const QvStringA& text : texts) {
    // A text with an unknown tag is in no list, but it stays in `texts`, and a later `write` keeps
    // it.
    if (text.bytes().starts_with(tagOf(list)))
      values.push_back(QvStringA::fromBytes(text.bytes().substr(kTagLength)));
  }
}

std::vector<QvStringA> QvFileHead::valuesOf(List list) const {
  std::vector<QvStringA> values;
  extract(list, values);
  return values;
}

void QvFileHead::extractCallerText(QvStringA& text) const {
  const std::vector<QvStringA> values = valuesOf(kCallerText);
  if (!values.empty()) text = values.front();
}

Kyad::ErrorStatus QvFileHead::write(QvStream& stream) const {
  // The count is stored in two bytes with a sign. 32768 texts are refused here, before anything is
  // written.
  if (texts.size() > INT16_MAX) return Kyad::eInvalidInput;
  FixedHead head;
  std::copy_n(kMagic, sizeof kMagic, head.magic);
  // Cuts a long text to 31 characters and a zero. The packing goes last, so a text ending in "6.3"
  // becomes "6.3.2" for Snappy.
  std::snprintf(head.version, sizeof head.version, "%s.%d", versionText.c_str(), packing);
  head.formatRevision = static_cast<int8_t>(formatRevision);
  head.formatSubRevision = static_cast<int8_t>(formatSubRevision);
  head.entityFileVersion = static_cast<uint8_t>(entityFileVersion);
  // Snappy with reals as floats gives 2 + 16 = 18. `read` takes the same bits apart again.
  head.flags =
      static_cast<uint8_t>(packing | (flag ? kFlagBit : 0) | (stream.realsAsFloat ? kRealsAsFloatBit : 0) |
                           (stream.pointsAs2d ? kPointsAs2dBit : 0));
  head.rabinHash = rabinHash;
  head.maxHandle = maxHandle;
  head.previewLength = static_cast<int32_t>(preview.size());
  stream.write(&head, sizeof head);
  if (!preview.empty()) stream.write(preview.data(), static_cast<uint32_t>(preview.size()));

  stream.put(static_cast<int16_t>(texts.size()));
  for (const QvStringA& text : texts) {
    stream.put(static_cast<uint32_t>(text.length()));
    stream.write(text.c_str(), static_cast<uint32_t>(text.length()));
  }
  if (!isOfPartSet) stream.put<int8_t>(0);  // the version of the block that follows
  // Written even without extents, with `present` at 0, so that the picture always follows at the
  // same distance.
  ExtentsBlock block;
  if (extents) {
    block.present = 1;
    block.minimum = extents->minPoint();
    block.maximum = extents->maxPoint();
  }
  stream.write(&block, sizeof block);
  image.write(&stream);
  return stream.status();
}

Kyad::ErrorStatus QvFileHead::read(QvStream& stream) {
  // Cleared first, so that a read that fails leaves no extents of an earlier file.
  extents.reset();
  FixedHead head;
  if (stream.read(&head, sizeof head) != Kyad::eOk) return Kyad::eHeadShort;
  if (!std::equal(kMagic, kMagic + sizeof kMagic, head.magic)) return Kyad::eNoDrawingFile;
  formatRevision = head.formatRevision;
  formatSubRevision = head.formatSubRevision;
  entityFileVersion = head.entityFileVersion;
  // Snappy wins if a file has both packing bits set.
  packing = head.flags & kSnappy ? kSnappy : static_cast<Packing>(head.flags & kLzma);
  flag = head.flags & kFlagBit;
  stream.setup(head.flags & kRealsAsFloatBit, head.flags & kPointsAs2dBit);
  // Stops at the end of the array if the text has no zero.
  versionText.assign(head.version, std::find(head.version, std::end(head.version), '\0'));
  rabinHash = head.rabinHash;
  maxHandle = head.maxHandle;

  const auto previewLength = static_cast<uint32_t>(std::max(head.previewLength, 0));
  if (previewLength > stream.left()) return Kyad::eDataShort;
  preview.resize(previewLength);
  if (previewLength > 0) stream.read(preview.data(), previewLength);
  if (const Kyad::ErrorStatus status = readTexts(stream, texts); status != Kyad::eOk) return status;
  const int blockVersion = isOfPartSet ? 0 : stream.take<int8_t>();
  ExtentsBlock block;
  if (blockVersion < 0 || stream.read(&block, sizeof block) != Kyad::eOk) return Kyad::eDataShort;
  // In version 0 the block has 80 bytes, whatever `size` says. From version 1 on, a `size` of 96
  // means 16 more bytes to pass over.
  if (blockVersion > 0 && block.size > sizeof block) stream.skip(block.size - sizeof block);
  if (stream.status() != Kyad::eOk) return Kyad::eDataShort;
  extents = extentsOf(block);
  const uint8_t* picture;
  uint16_t pictureLength;
  // This answers eOk even for a picture that is cut short, so a bad picture doesn't make the head
  // unreadable.
  return image.read(picture, pictureLength, &stream);
}

Kyad::ErrorStatus QvFileHead::checkFormat() const {
  if (formatRevision < 1 || formatRevision > kLatestRevision) return Kyad::eOtherFormat;
  if (formatSubRevision < 1 || formatSubRevision > 2) return Kyad::eOtherSubFormat;
  // The front head of a packed file has 0 here and would be refused, so ask this of the plain
  // file's head.
  return maxHandle != 0 ? Kyad::eOk : Kyad::eNoMaxHandle;
}
