/*
 * Writes a drawing as a set of parts: head, body, then index. `Do` opens the head and the index
 * itself, while `writeEntity` turns to further parts as chunks add up. An entity is first written
 * to a record in memory, then packed and put into the current part. The new set takes its place
 * only when `close` succeeds at the end.
 */
#include "files/parts/part_writer.h"

#include <snappy.h>

#include "database/ids/handle_table.h"
#include "files/records/body.h"
#include "files/records/index.h"
#include "files/records/object_record.h"
#include "foundation/log.h"
#include "foundation/scoped.h"

namespace {

constexpr uint32_t kMostChunksInPart = 4001;

}  // namespace

Kyad::ErrorStatus QvCoFileOpt::saveAs(KyDbDatabase* database, const QvPathArgument& path,
                                      const sutWriteFileParam*) {
  QvCoFilePartSet parts;
  QvCoFileWrite file(parts, *database);
  const Kyad::ErrorStatus status =
      parts.setPath(path) ? file.Do() : file.fail(Kyad::eNoTemporaryFile, "that is no path");
  if (status != Kyad::eOk) {
    Qv::writeLog("QvCoFileOpt::saveAs write.Do failed,code:" + std::to_string(status) + ", \"" + path +
                     "\", part " + std::to_string(parts.number()) + ", " + file.failure(),
                 Qv::kLogError);
  }
  return status;
}

Kyad::ErrorStatus QvCoFileWrite::Do(const uint8_t* preview, uint16_t previewLength, uint32_t rabinHash,
                                    const KyDbExtents* extents, const char* callerText) {
  QvFileHead head;
  head.isOfPartSet = true;
  head.rabinHash = rabinHash;
  head.maxHandle = database.GetInteriorData()->getHandleTable()->getCurrentMaxHandle();
  head.image.set(preview, previewLength);
  if (extents) head.extents = *extents;
  if (callerText) head.append(QvFileHead::kCallerText, {callerText});

  section = "head";
  if (nextPart(QvCoFileParts::kNext) != Kyad::eOk) return status();
  head.write(parts_);
  // Where the body fails without a reason of its own, writing a part has failed, and `parts_` knows why.
  if (const Kyad::ErrorStatus body = writeBody(*this); body != Kyad::eOk) return fail(body, parts_.reason());
  section = "index";
  // The index comes last because the body fills it.
  if (nextPart(QvCoFileParts::kIndex) != Kyad::eOk) return status();
  QvFileEnd::write(parts_, index);
  return parts_.close() ? Kyad::eOk : failOnDisk();
}

Kyad::ErrorStatus QvCoFileWrite::nextPart(int32_t number) {
  // Every new part starts its own count of chunks.
  chunksInPart_ = 0;
  if (status() == Kyad::eOk && !parts_.openPart(number)) failOnDisk();
  return status();
}

Kyad::ErrorStatus QvCoFileWrite::writeEntity(const KyDbObject& entity) {
  // The count is checked before writing, so entity 4002 of a run opens the next part.
  if (chunksInPart_ == kMostChunksInPart) nextPart(QvCoFileParts::kNext);
  if (status() != Kyad::eOk) return status();
  ++chunksInPart_;
  record_.rewind();
  {
    // While this lives, the object writer's output goes to `record_` instead of the part, because
    // the chunk's length must be known before its payload is written.
    const Scoped<QvStream*> inChunk(stream, &record_);
    if (QvFileKyDbObject::write(*this, entity) != Kyad::eOk) return fail(status(), "the entity is too large");
  }

  const std::string_view bytes = record_.bytes();
  size_t length = snappy::MaxCompressedLength(bytes.size());
  // The length field has 32 bits. The bound is checked before packing: 600 bytes may need up to
  // 732. A record whose bound is too large is stored unpacked.
  const bool isPacked = length <= UINT32_MAX;
  if (isPacked) {
    // The buffer only grows, so `length` and not its size tells where the packed bytes end.
    if (packed_.size() < length) packed_.resize(length);
    snappy::RawCompress(bytes.data(), bytes.size(), packed_.data(), &length);
  }
  const std::string_view payload = isPacked ? std::string_view(packed_.data(), length) : bytes;
  // `takeChunk` reads in this same order: one byte for the kind, four for the length, then the
  // payload.
  parts_.put<uint8_t>(isPacked ? QvCoFileParts::kPackedChunk : 0);
  parts_.put(static_cast<uint32_t>(payload.size()));
  return parts_.write(payload.data(), static_cast<uint32_t>(payload.size()));
}
