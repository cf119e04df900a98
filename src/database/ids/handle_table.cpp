/*
 * Keeps the ids of a drawing's objects by handle, in pages for low numbers and in an ordered map
 * for the rest. `findObjectId` hides the difference from the other methods. The counters only
 * propose new handles, and a proposal becomes taken through `addHandle`.
 */
#include "database/ids/handle_table.h"

#include <algorithm>
#include <iterator>

#include "database/drawing/database.h"

namespace {

// Bounds the page list: 10,000,000 handles at 512 a page need at most 19,532 pages.
constexpr uint64_t kPagedEnd = 10'000'000;
constexpr uint64_t kLastOfDefaults = 300;
constexpr uint64_t kLargestSmall = 0x00FF'FFFF'FFFF'FFFF;

}  // namespace

bool KyDbHandleTable::addHandle(KyDbHandle handle, KyDbObjectId id) {
  const uint64_t value = handle.value();
  if (value == kShared) return true;
  if (value == 0) return false;

  if (const KyDbObjectId holder = findObjectId(handle); !holder.isNull()) {
    if (!holder.record()->has(QvIdRecord::kRunTime)) return false;
    // The holder moves to a free handle before its entry is overwritten below. As that handle is
    // free, the inner `addHandle` goes no deeper.
    const KyDbHandle other(nextSmall());
    holder.peek()->imp()->setAcDbHandle(other);
    addHandle(other, holder);
  }

  if (value >= kPagedEnd) {
    // The hint makes insertion cheap when handles arrive in rising order.
    far_.insert_or_assign(far_.end(), value, id);
    return true;
  }
  const uint64_t page = value / kPageSize;
  if (page >= pages_.size()) pages_.resize(page + 1);
  if (!pages_[page]) pages_[page] = std::make_unique<Page>();
  (*pages_[page])[value % kPageSize] = id;
  lastSmall_ = std::max(lastSmall_, value);
  return true;
}

KyDbHandle KyDbHandleTable::allocHandle() { return KyDbHandle(nextLarge_ != 0 ? nextLarge() : nextSmall()); }

KyDbObjectId KyDbHandleTable::findObjectId(KyDbHandle handle) const {
  const uint64_t value = handle.value();
  if (value >= kPagedEnd) {
    // Most handles that are looked up are new and lie above all others. They need no search.
    if (far_.empty() || far_.rbegin()->first < value) return {};
    const auto found = far_.find(value);
    return found != far_.end() ? found->second : KyDbObjectId();
  }
  const uint64_t page = value / kPageSize;
  return page < pages_.size() && pages_[page] ? (*pages_[page])[value % kPageSize] : KyDbObjectId();
}

void KyDbHandleTable::eraseHandle(KyDbHandle handle) {
  const uint64_t value = handle.value();
  if (value >= kPagedEnd) {
    // An id that was found proves that its page exists.
    far_.erase(value);
  } else if (!findObjectId(handle).isNull()) {
    (*pages_[value / kPageSize])[value % kPageSize].setNull();
  }
}

void KyDbHandleTable::setCurrentMaxHandle(uint64_t value) {
  if (value >= kLastOfDefaults && value <= kLargestSmall) lastSmall_ = value;
}

bool KyDbHandleTable::reInitCurLargeAllocHandle(uint64_t value) {
  if (value != 0 && (value <= kLargestSmall || value > 0xFF00'0000'0000'0000)) return false;
  // Sets the bits of 300 in the start value: 0x0100'0000'0000'0000 becomes 0x0100'0000'0000'012C.
  nextLarge_ = value != 0 ? value | kLastOfDefaults : 0;
  return true;
}

void KyDbHandleTable::resetForDefaultDrawing() {
  lastSmall_ = kLastOfDefaults;
  nextLarge_ = 0;
}

bool KyDbHandleTable::isFree(uint64_t small) const {
  return small < kShared && findObjectId(KyDbHandle(small)).isNull();
}

uint64_t KyDbHandleTable::highestSmall() const {
  // The entry before the first large handle is the highest small one in the map, and it lies above
  // everything in the pages.
  const auto large = far_.upper_bound(kLargestSmall);
  if (large != far_.begin()) return std::prev(large)->first;
  for (uint64_t value = pages_.size() * kPageSize; value-- > 0;) {
    if (!pages_[value / kPageSize]) {
      // Skips a missing page: 1535 becomes 1024, and the loop goes on with 1023.
      value -= value % kPageSize;
    } else if (!(*pages_[value / kPageSize])[value % kPageSize].isNull()) {
      return value;
    }
  }
  return lastSmall_;
}

uint64_t KyDbHandleTable::nextSmall() {
  if (isFree(lastSmall_ + 1)) return ++lastSmall_;
  // When the next number is taken, counting goes on above the highest one: with 301 taken and 5000
  // the highest, the result is 5001.
  lastSmall_ = highestSmall() + 1;
  if (lastSmall_ >= kShared) {
    // `lastGap_` only rises, so handles that were passed once aren't tried again.
    while (!isFree(++lastGap_)) {
    }
    lastSmall_ = lastGap_;
  }
  return lastSmall_;
}

uint64_t KyDbHandleTable::nextLarge() {
  // Counter and map entry advance in step, so a run of taken handles needs one search only. The
  // counter stays on the result: until `addHandle` takes it, the next call gives the same handle.
  auto taken = far_.lower_bound(nextLarge_);
  while (taken != far_.end() && taken->first == nextLarge_) {
    if ((nextLarge_ & kLargestSmall) == kLargestSmall) {
      // The handles of this top byte are used up: look for gaps from its start.
      nextLarge_ = (nextLarge_ & ~kLargestSmall) + kLastOfDefaults;
      taken = far_.lower_bound(nextLarge_);
    } else {
      ++nextLarge_;
      ++taken;
    }
  }
  return nextLarge_;
}

bool Qv::reInitCurLargeAllocHandle(KyDbDatabase* database, uint64_t value) {
  return database && database->GetInteriorData()->getHandleTable()->reInitCurLargeAllocHandle(value);
}
