/*
 * Holds an embedded document with its descriptive values, and files them in a fixed order.
 * `fields` serves both reading and writing, and passes the document to `fileDocument`, which
 * splits it into chunks and puts it together again. Callers reach the document either as raw bytes
 * or as a list of at most one.
 */
#include "entities/pictures/ole_frame.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "database/values/filed_list.h"

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithFields = 15;

// A document is filed in chunks, after their count and its length. After reading it is as long as the chunks
// that arrived.
void fileDocument(QvFields& f, kds_binary& document) {
  // 70000 bytes make chunks of 32766, 32766 and 4468. When reading, the document comes in empty,
  // so there are no chunks yet and the count is the one read.
  constexpr size_t kChunk = 32766;
  std::vector<kds_binary> chunks;
  for (size_t start = 0; start < document.size(); start += kChunk) {
    chunks.emplace_back(document.begin() + start,
                        document.begin() + std::min(start + kChunk, document.size()));
  }
  auto count = static_cast<int32_t>(chunks.size()), length = static_cast<int32_t>(document.size());
  f.Long(count);
  f.Long(length);
  fileItems(f, count, chunks, KyDbDwgFiler::Value::kBChunk, [&f](kds_binary& chunk) { f.BChunk(chunk); });
  if (!f.reading()) return;
  // The filed length is just an upper limit: a chunk that would pass it is left out whole. Chunks
  // are appended, so the document must be empty before.
  for (const kds_binary& chunk : chunks) {
    if (std::ssize(document) + std::ssize(chunk) <= length)
      document.insert(document.end(), chunk.begin(), chunk.end());
  }
}

}  // namespace

// The copy comes from `malloc`, so it is released with `free`. A failed allocation looks the same
// as no document.
void KyDbOle2Frame::getCompoundDocument(uint8_t** bytes, int32_t* length) const {
  const kds_binary& document = data().document;
  *bytes = document.empty() ? nullptr : static_cast<uint8_t*>(std::malloc(document.size()));
  *length = *bytes ? static_cast<int32_t>(document.size()) : 0;
  std::copy_n(document.begin(), *length, *bytes);
}

// Null bytes, or a length of zero or less, empty the document.
Kyad::ErrorStatus KyDbOle2Frame::setCompoundDocument(const uint8_t* bytes, int32_t length) {
  return store(data().document, bytes && length > 0 ? kds_binary(bytes, bytes + length) : kds_binary());
}

std::vector<kds_binary> KyDbOle2Frame::GetInnerAryBinData() const {
  // The first argument is how many copies the list gets, so an empty document gives an empty list,
  // not a list with an empty entry.
  return std::vector<kds_binary>(data().document.empty() ? 0 : 1, data().document);
}

void KyDbOle2Frame::SetInnerAryBinData(std::vector<kds_binary> documents) {
  // An empty list empties the document.
  data().document = documents.empty() ? kds_binary() : std::move(documents.front());
}

void KyDbOle2Frame::unhandled_setHimetricSize(uint16_t width, uint16_t height) {
  assertWriteEnabled();
  data().himetricWidth = width;
  data().himetricHeight = height;
}

void KyDbOle2Frame::unhandled_setUnknown(int32_t value0, uint8_t value1, uint8_t value2) {
  assertWriteEnabled();
  data().unknown0 = value0;
  data().unknown1 = value1;
  data().unknown2 = value2;
}

// The order of these calls is the layout of the record, so reading and writing must keep it. For
// versions before 15 the record ends after the first byte.
void KyDbOle2Frame::fields(QvFields& f) {
  KyDbOle2FrameImp& frame = data();
  int8_t version = 1;
  f.Int8(version);
  if (f.filer().getEntityFileVersion() < kFirstVersionWithFields) return;
  f.Long(frame.unknown0);
  f.UInt8(frame.unknown1);
  f.UInt8(frame.unknown2);
  f.UInt16(frame.himetricWidth);
  f.UInt16(frame.himetricHeight);
  KyRectangle3d& at = frame.position;
  // The lower corners are filed before the upper ones, which isn't the order in which the struct
  // declares them.
  for (KyGePoint3d* corner : {&at.lowLeft, &at.lowRight, &at.upLeft, &at.upRight}) f.Point3d(*corner);
  f.String(frame.userType);
  f.As<&QvFields::UInt16>(frame.getType);
  f.String(frame.linkName);
  f.String(frame.linkPath);
  f.As<&QvFields::UInt16>(frame.outputQuality);
  // Needed before `fileDocument`, which appends. It also applies to the file filer, which skips
  // that call, so an earlier document doesn't survive the reading.
  if (f.reading()) frame.document.clear();
  // Files keep it apart.
  if (f.filer().filerType() != KyDb::kFileFiler) fileDocument(f, frame.document);
  f.As<&QvFields::UInt16>(frame.drawAspect);
  f.Boolean(frame.monikerAssigned);
  f.UInt32(frame.itemId);
  f.As<&QvFields::UInt16>(frame.adviseType);
}
