#include <snappy.h>

#include <algorithm>

#include "database/objects/entity.h"
#include "files/bytes/container.h"
#include "files/parts/part_set.h"
#include "files/records/index.h"
#include "files/records/object_record.h"
#include "foundation/log.h"
#include "foundation/scoped.h"

namespace {

// The size for the map of words of `QvFileRead`. Words are handles here, and have gaps where objects were
// erased or came from elsewhere, so the map gets four times the size of the index.
uint32_t roomForHandles(const QvFileReadStream& index) {
  return static_cast<uint32_t>(std::min<uint64_t>(UINT32_MAX, uint64_t{4} * index.size()));
}

// Reads the body of a set. `part` is the stream of the part that is being read.
class QvCoFileRead final : public QvFileRead {
 public:
  QvCoFileRead(KyDbDatabase& database, QvCoFileReadStreamControls& parts, QvFileReadStream& part,
               QvFileReadStream& index, const QvFileHead& head)
      : QvFileRead(database, part, head, roomForHandles(index)), parts_(parts), part_(part) {
    readIndex = [&index] { return QvFileEnd::readIndex(index); };
    record_.setup(part.realsAsFloat, part.pointsAs2d);
  }

  // Where reading has failed and why, for the log. Within a chunk bytes are counted from the start of the
  // unpacked record.
  std::string place() const {
    return chunk_ ? "chunk at byte " + std::to_string(*chunk_) + ", " + failure() : failure();
  }

  void beginSection() override {
    if (status() != Kyad::eOk || parts_.openPart(QvCoFileParts::kNext, part_)) return;
    part_.close();
    fail(Kyad::eInvalidInput, parts_.reason());
  }

  void beginItem() override {
    if (part_.left() == 0) beginSection();
  }

  Kyad::ErrorStatus readEntity(const QvFilePlace& place) override {
    beginItem();
    if (status() != Kyad::eOk) return status();
    chunk_ = part_.tell();
    const std::string_view bytes = takeChunk();
    if (bytes.empty()) return fail(Kyad::eInvalidInput, "the chunk is damaged");
    record_.attach(bytes);
    const Scoped<QvStream*> inChunk(stream, &record_);
    if (QvFileKyDbObject::readNew(*this, KyDbEntity::desc(), place) != Kyad::eOk) {
      return fail(status(), "the chunk ends too early");
    }
    chunk_.reset();
    return Kyad::eOk;
  }

 private:
  // Reads a chunk and answers the record of an entity, which is valid until the next call. Empty when the
  // chunk is damaged.
  std::string_view takeChunk() {
    const bool isPacked = part_.take<uint8_t>() == QvCoFileParts::kPackedChunk;
    const std::string_view payload = take(part_.take<uint32_t>());
    if (!isPacked || payload.empty()) return payload;
    size_t length = 0;
    if (!snappy::GetUncompressedLength(payload.data(), payload.size(), &length)) return {};
    if (length == 0 || length > QvFileZip::longestFromSnappy(payload.size())) return {};
    if (unpacked_.size() < length) unpacked_.resize(length);
    if (!snappy::RawUncompress(payload.data(), payload.size(), unpacked_.data())) return {};
    return {unpacked_.data(), length};
  }

  // The next bytes of the part. They are copied only if they aren't in memory in one piece. Empty when there
  // aren't as many.
  std::string_view take(uint32_t length) {
    if (length > part_.left()) return {};
    const std::string_view window = part_.peek();
    if (length <= window.size()) {
      part_.skip(length);
      return window.substr(0, length);
    }
    payload_.resize(length);
    return part_.read(payload_.data(), length) == Kyad::eOk ? std::string_view(payload_) : std::string_view();
  }

  QvCoFileReadStreamControls& parts_;
  QvFileReadStream& part_;
  QvFileReadStream record_;
  std::string payload_, unpacked_;
  std::optional<uint32_t> chunk_;  // where the present chunk begins in its part
};

struct Outcome {
  Kyad::ErrorStatus status;
  std::string failure;
};

Outcome readParts(QvCoFileReadStreamControls& parts, KyDbDatabase& database) {
  QvFileReadStream part, index;
  if (!parts.openPart(QvCoFileParts::kNext, part)) return {Kyad::eInvalidInput, "head: " + parts.reason()};
  QvFileHead head;
  head.isOfPartSet = true;
  Kyad::ErrorStatus status = head.read(part);
  if (status != Kyad::eOk) return {status, "head, byte " + std::to_string(part.tell()) + ": damaged"};
  status = head.checkFormat();
  if (status != Kyad::eOk) return {status, "head: another program made it"};
  part.close();  // also forgets a failure at the end of the head, where only a picture can be cut short

  if (!parts.openPart(QvCoFileParts::kIndex, index)) return {Kyad::eInvalidInput, "index: " + parts.reason()};
  status = QvFileEnd::check(index);
  if (status != Kyad::eOk) return {status, "index: its end is missing"};

  QvCoFileRead file(database, parts, part, index, head);
  file.Do(head);
  return {file.status(), file.place()};
}

}  // namespace

Kyad::ErrorStatus QvCoFileOpt::readFile(const QvPathArgument& path, KyDbDatabase* database, void*) {
  QvCoFileReadStreamControls parts;
  Outcome outcome{Kyad::eNoTemporaryFile, "that is no path"};
  if (parts.setPath(path)) {
    outcome = readParts(parts, *database);
    if (parts.wasReplaced()) outcome = {Kyad::eInvalidInput, "the set was replaced while it was read"};
  }
  if (outcome.status != Kyad::eOk) {
    Qv::writeLog("QvCoFileOpt::readFile read.Do error,code:" + std::to_string(outcome.status) + ", \"" +
                     path + "\", part " + std::to_string(parts.number()) + ", " + outcome.failure,
                 Qv::kLogError);
  }
  return outcome.status;
}
