#include "files/records/word_map.h"

KyDbObjectId QvWordMap::find(uint64_t word) const {
  const uint64_t distance = word - first_;
  if (distance < pages_.size() * kPageSize) {
    const Page* page = pages_[distance / kPageSize].get();
    return page ? (*page)[distance % kPageSize] : KyDbObjectId();
  }
  const auto found = far_.find(word);
  return found != far_.end() ? found->second : KyDbObjectId();
}

void QvWordMap::add(uint64_t word, KyDbObjectId id) {
  if (word == 0) return;
  // The pages begin a little before the word of the first object that comes. That is one of the oldest
  // objects of the drawing, but a few are older.
  if (first_ == 0) first_ = word > kPageSize ? word - kPageSize : 1;
  const uint64_t distance = word - first_;
  if (distance >= pages_.size() * kPageSize) {
    far_.emplace(word, id);
    return;
  }
  std::unique_ptr<Page>& page = pages_[distance / kPageSize];
  if (!page) page = std::make_unique<Page>();
  KyDbObjectId& place = (*page)[distance % kPageSize];
  if (place.isNull()) place = id;
}
