#include "display/displays/space_stack.h"

#include <algorithm>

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
  std::sort(levels_.begin(), levels_.end(), [](const Level& a, const Level& b) { return a.place < b.place; });
  // One third is left for entities to come. What blocks hold can't take the room of the rest.
  constexpr double kShare = kMostDrawOrder / 3;
  step_ = std::min(1.0, kShare / static_cast<double>(levels_.size() + 1));
  stepInBlocks_ = std::min(1.0, kShare / (inBlocks + 1));
  for (Level& level : levels_) {
    const double inside = std::exchange(level.depth, end_);
    end_ += step_ + stepInBlocks_ * inside;
  }
}

std::optional<QvDepths> QvSpaceStack::depthsOf(const KyDbEntity& entity) {
  const QvStackPlace place = QvStackPlace::of(entity);
  auto level = std::lower_bound(levels_.begin(), levels_.end(), place,
                                [](const Level& a, const QvStackPlace& b) { return a.place < b; });
  if (level == levels_.end()) {
    const double depth = end_;
    end_ += step_ + stepInBlocks_ * entitiesIn(entity);
    if (end_ > kMostDrawOrder) return std::nullopt;
    level = levels_.insert(level, {place, depth});
  } else if (level->place != place) {
    return std::nullopt;
  }
  const double next = level + 1 == levels_.end() ? end_ : level[1].depth;
  return QvDepths{level->depth, next - level->depth};
}

QvDepths QvSpaceStack::shareOf(const KyDbEntity& entity) {
  const QvDepths depths = depthsOf(entity).value_or(QvDepths());
  const double all = end_ - kLowest;
  return {(depths.order - kLowest) / all, depths.room / all};
}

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
