/*
 * Writes the index with a trailer behind it, and finds both again from the end of the stream.
 * `check` moves the stream's end to the start of the index, and `readIndex` relies on that to find
 * and count the entries.
 */
#include "files/records/index.h"

#include <algorithm>

namespace {

struct Trailer {
  char magic[32] = "QvWeb10End";
  uint32_t entries = 0;
  uint32_t reserved = 0;
  uint64_t reserved2 = 0;
};
static_assert(sizeof(Trailer) == 48);

constexpr uint32_t kEntrySize = sizeof(QvFileIndexEntry);

}  // namespace

Kyad::ErrorStatus QvFileEnd::write(QvStream& stream, const std::vector<QvFileIndexEntry>& index) {
  for (const QvFileIndexEntry& entry : index) stream.write(&entry, kEntrySize);
  Trailer trailer;
  trailer.entries = static_cast<uint32_t>(index.size());
  return stream.write(&trailer, sizeof trailer);
}

Kyad::ErrorStatus QvFileEnd::check(QvFileReadStream& stream) {
  const uint32_t start = stream.tell(), left = stream.left();
  if (left < sizeof(Trailer)) return Kyad::eDataShort;
  Trailer trailer, good;
  stream.seek(-int64_t{sizeof trailer}, QvStream::kFromEnd);
  stream.read(&trailer, sizeof trailer);
  // `strcmp` needs a zero within the array, whatever the file holds.
  trailer.magic[sizeof trailer.magic - 1] = '\0';
  if (std::strcmp(trailer.magic, good.magic) != 0) return Kyad::eDataShort;
  // Dividing avoids an overflow of the product in 32 bits, and keeps the index from reaching back
  // before `start`.
  if (trailer.entries > (left - sizeof trailer) / kEntrySize) return Kyad::eDataShort;
  stream.seek(start);
  const auto length = static_cast<uint32_t>(sizeof trailer + trailer.entries * kEntrySize);
  return stream.endAt(stream.size() - length) ? Kyad::eOk : Kyad::eDataShort;
}

std::vector<QvFileIndexEntry> QvFileEnd::readIndex(QvFileReadStream& stream) {
  const uint32_t place = stream.tell(), start = place + stream.left();
  // With n entries the first quotient is n plus the second, whatever the entry size, so n remains.
  std::vector<QvFileIndexEntry> index((stream.size() - start) / kEntrySize - sizeof(Trailer) / kEntrySize);
  stream.endAt(stream.size());
  stream.seek(start);
  stream.read(index.data(), static_cast<uint32_t>(index.size() * kEntrySize));
  stream.seek(place);
  stream.endAt(start);
  return index;
}
