/*
 * Keeps marks and changes in a deque, the oldest in front. `commands_` counts the marks in it, so
 * whatever adds or removes a unit must adjust it.
 */
#include "services/undo/undo_store.h"

#include <algorithm>
#include <utility>

const QvUndoUnit* QvUndoData::newestCommand() const {
  const auto found = std::find_if(units_.rbegin(), units_.rend(), std::mem_fn(&QvUndoUnit::isCommand));
  return found != units_.rend() ? &*found : nullptr;
}

void QvUndoData::push(QvUndoUnit unit) {
  units_.push_back(std::move(unit));
  if (endsWithCommand()) ++commands_;
}

void QvUndoData::forgetOldest() {
  if (commands_ > kMostCommands) dropOldestCommand();
  // At 150000 units the oldest go until 75000 are left. That cut can fall inside a command, so the
  // rest of it goes too, up to and including the next mark.
  if (units_.size() < kMostUnits) return;
  while (units_.size() > kMostUnits / 2) dropOldest();
  dropOldestCommand();
}

// There must be a unit to take.
QvUndoUnit QvUndoData::takeNewest() {
  if (endsWithCommand()) --commands_;
  QvUndoUnit unit = std::move(units_.back());
  units_.pop_back();
  return unit;
}

void QvUndoData::clear() {
  units_.clear();
  commands_ = 0;
}

void QvUndoData::dropOldest() {
  if (units_.front().isCommand()) --commands_;
  units_.pop_front();
}

// Forgets the oldest mark and all that stands before it. The changes after the mark stay, and can still be
// undone.
void QvUndoData::dropOldestCommand() {
  // Without marks `left` wraps to the largest value, and nothing is dropped.
  for (const uint32_t left = commands_ - 1; commands_ > left;) dropOldest();
}

void QvUndoData::commit(uint16_t depth) {
  const auto mark = std::find_if(units_.rbegin(), units_.rend(), [depth](const QvUndoUnit& unit) {
    // Meeting a shallower mark first means that the wanted one is gone; then no mark is changed.
    return (unit.flags & QvUndoUnit::kTransaction) && unit.depth <= depth;
  });
  if (mark != units_.rend() && mark->depth == depth) mark->flags |= QvUndoUnit::kPassed;
}
