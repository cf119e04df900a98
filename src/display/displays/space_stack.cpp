#include "display/displays/space_stack.h"

#include <algorithm>
#include <utility>

#include "database/objects/descent.h"
#include "database/tables/live_entities.h"
#include "foundation/constants.h"

QvSpaceStack::QvSpaceStack(const KyDbBlockTableRecord& space) {
  double inBlocks = 0;
  for (const KyDbEntity& entity : QvLiveEntities(&space)) {
    const double inside = entitiesIn(entity);
    levels_.push_back({QvStackPlace::of(entity), inside});
    inBlocks += inside;
  }
  // The list has the latest entity first, so this is mostly the order already.
  std::reverse(levels_.begin(), levels_.end());
  const auto isLower = [](const Level& a, const Level& b) { return a.place < b.place; };
  if (!std::is_sorted(levels_.begin(), levels_.end(), isLower))
    std::sort(levels_.begin(), levels_.end(), isLower);
  // One third is left for entities to come. What blocks hold can't take the room of the rest.
  constexpr double kShare = kMostDrawOrder / 3;
  step_ = std::min(1.0, kShare / static_cast<double>(levels_.size() + 1));
  stepInBlocks_ = std::min(1.0, kShare / (inBlocks + 1));
  for (Level& level : levels_) {
    const double inside = std::exchange(level.depth, end_);
    end_ += step_ + stepInBlocks_ * inside;
  }
}

QvSpaceStack::Levels::const_iterator QvSpaceStack::find(const QvStackPlace& place) const {
  return std::lower_bound(
      levels_.begin(), levels_.end(), place,
      [](const Level& level, const QvStackPlace& wanted) { return level.place < wanted; });
}

bool QvSpaceStack::takeIn(std::span<KyDbEntity* const> entities) {
  constexpr double kFinest = 2.5e-7;  // what single precision can tell apart, as a part of the depth
  Levels fresh;
  for (const KyDbEntity* entity : entities) {
    const QvStackPlace place = QvStackPlace::of(*entity);
    const auto level = find(place);
    if (level == levels_.end() || level->place != place) fresh.push_back({place, entitiesIn(*entity)});
  }
  std::sort(fresh.begin(), fresh.end(), [](const Level& a, const Level& b) { return a.place < b.place; });
  for (auto first = fresh.begin(), last = first; first != fresh.end(); first = last) {
    const auto above = find(first->place);
    if (above == levels_.begin() && above != levels_.end()) return false;
    double inside = 0;
    for (; last != fresh.end() && (above == levels_.end() || last->place < above->place); ++last)
      inside = std::max(inside, last->depth);
    // On top there is as much room as they need. Others share what is left below the next level.
    const bool isOnTop = above == levels_.end();
    const double below = isOnTop ? end_ : (above[-1].depth + above->depth) / 2;
    const double step =
        isOnTop ? step_ + stepInBlocks_ * inside : (above->depth - below) / static_cast<double>(last - first);
    if (!isOnTop && step < kFinest * below * (1 + inside)) return false;
    double depth = below;
    for (auto level = first; level != last; ++level) level->depth = std::exchange(depth, depth + step);
    if (isOnTop) end_ = depth;
    levels_.insert(above, first, last);
  }
  return end_ <= kMostDrawOrder;
}

QvDepths QvSpaceStack::depthsOf(const KyDbEntity& entity) const {
  const QvStackPlace place = QvStackPlace::of(entity);
  // Neighbours are mostly asked for one after the other.
  const bool isNext = latest_ > 0 && latest_ <= levels_.size() && levels_[latest_ - 1].place == place;
  const auto level = isNext ? levels_.begin() + static_cast<ptrdiff_t>(latest_ - 1) : find(place);
  latest_ = static_cast<size_t>(level - levels_.begin());
  if (level == levels_.end()) return {};
  const double next = level + 1 == levels_.end() ? end_ : level[1].depth;
  return {level->depth, (next - level->depth) / 2};
}

QvDepths QvSpaceStack::shareOf(const KyDbEntity& entity) const {
  const QvDepths depths = depthsOf(entity);
  const double all = end_ - kLowest;
  return {(depths.order - kLowest) / all, depths.room / all};
}

// A block in a circle, or too deep, shows nothing.
double QvSpaceStack::entitiesIn(const KyDbEntity& entity) {
  const auto* block = peekAs<KyDbBlockTableRecord>(entity.GetInnerId());
  if (!block) return 0;
  if (const auto known = sizes_.find(block->objectId()); known != sizes_.end()) return known->second;
  const QvDescent descent(*block);
  if (!descent) return 0;
  double size = 0;
  for (const KyDbEntity& inner : QvLiveEntities(block)) size += 1 + entitiesIn(inner);
  return sizes_[block->objectId()] = size;
}
