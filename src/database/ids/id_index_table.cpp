#include "database/ids/id_index_table.h"

#include <algorithm>

namespace {

constexpr uint32_t kLastIndex = 0xFFFF'FFFA;

}  // namespace

// Never destroyed: wrappers of scripts may still ask while the process ends.
KyDbIdIndexTable& KyDbIdIndexTable::getInstance() {
  static KyDbIdIndexTable& table = *new KyDbIdIndexTable;
  return table;
}

int32_t KyDbIdIndexTable::add(KyDbObjectId id) {
  const int32_t index = allocIndex();
  replace(index, id);
  return index;
}

int32_t KyDbIdIndexTable::allocIndex() {
  for (int rounds = 0; rounds < 2;) {
    if (last_ >= kLastIndex) {
      last_ = 0;
      ++rounds;
    }
    if (place(++last_).isGoneForGood()) return static_cast<int32_t>(last_);
  }
  return 0;
}

bool KyDbIdIndexTable::setIndex(int32_t index, KyDbObjectId id) {
  if (index == 0 || !place(static_cast<uint32_t>(index)).isGoneForGood()) return false;
  replace(index, id);
  last_ = static_cast<uint32_t>(std::max(index, static_cast<int32_t>(last_)));
  return true;
}

KyDbObjectId KyDbIdIndexTable::findObjectId(int32_t index) const {
  const uint32_t number = static_cast<uint32_t>(index);
  const size_t page = number / kPageSize;
  if (page >= pages_.size() || !pages_[page]) return {};
  return (*pages_[page])[number % kPageSize].id();
}

void KyDbIdIndexTable::replace(int32_t index, KyDbObjectId id) {
  if (index != 0) place(static_cast<uint32_t>(index)) = QvKeptId(id);
  noteSlot(id, index);
}

void KyDbIdIndexTable::noteSlot(KyDbObjectId id, int32_t index) {
  const size_t slot = QvKeptId(id).slot();
  while (slot / kPageSize >= bySlot_.size()) bySlot_.push_back(std::make_unique<Page<int32_t>>());
  (*bySlot_[slot / kPageSize])[slot % kPageSize] = index;
}

QvKeptId& KyDbIdIndexTable::place(uint32_t index) {
  const size_t page = index / kPageSize;
  if (page >= pages_.size()) pages_.resize(page + 1);
  if (!pages_[page]) {
    releaseDeadPages();
    pages_[page] = std::make_unique<Page<QvKeptId>>();
    used_.push_back(page);
  }
  return (*pages_[page])[index % kPageSize];
}

// Called for each new page, so that a process that converts drawings for weeks doesn't grow. It looks at two
// pages only, and leaves each at its first living object, so that it costs next to nothing.
void KyDbIdIndexTable::releaseDeadPages() {
  for (int count = 0; count < 2 && !used_.empty(); ++count) {
    lastChecked_ = (lastChecked_ + 1) % used_.size();
    auto& page = pages_[used_[lastChecked_]];
    const auto isGone = [](QvKeptId kept) { return kept.isGoneForGood(); };
    if (!std::all_of(page->begin(), page->end(), isGone)) continue;
    page.reset();
    used_[lastChecked_] = used_.back();
    used_.pop_back();
  }
}
