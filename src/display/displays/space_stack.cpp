/*
 * Gives each entity of a space a depth and some room above it, so that later ones cover earlier
 * ones. The constructor lays all levels in order of their places, with free room at the top.
 * `takeIn` fits new entities in: on top, into a gap, or by moving neighbours when the gap is too
 * narrow. Levels from the constructor and from the top are in the sorted `levels_`, those put into
 * gaps in `between_`, so a search has to look at both.
 */
#include "display/displays/space_stack.h"

#include <algorithm>
#include <unordered_set>

#include "database/objects/descent.h"
#include "database/tables/live_entities.h"
#include "foundation/constants.h"

namespace {

constexpr double kFinest = 2.5e-7;  // what single precision can tell apart, as a part of the depth

}  // namespace

QvSpaceStack::QvSpaceStack(const KyDbBlockTableRecord& space) : space_(space.objectId()) {
  double inBlocks = 0;
  levels_.reserve(static_cast<size_t>(space.blockImp()->Count()));
  for (const KyDbEntity& entity : QvLiveEntities(&space)) {
    const double inside = entitiesIn(entity);
    // For now the depth field holds the number of entities inside; the last loop needs it for the
    // weight and then replaces it.
    levels_.push_back({QvStackPlace::of(entity), static_cast<float>(inside)});
    inBlocks += inside;
  }
  // The list has the latest entity first, so this is mostly the order already.
  std::ranges::reverse(levels_);
  if (!std::ranges::is_sorted(levels_, {}, &Level::place)) std::ranges::sort(levels_, {}, &Level::place);
  // One third is left for entities to come. What blocks hold can't take the room of the rest.
  constexpr double kShare = kMostDrawOrder / 3;
  // The entities themselves and the contents of blocks each get at most a third of the range. In a
  // small space both steps are 1.
  step_ = std::min(1.0, kShare / static_cast<double>(levels_.size() + 1));
  stepInBlocks_ = std::min(1.0, kShare / (inBlocks + 1));
  for (Level& level : levels_) {
    // With both steps 1, an insert of a block with 3 entities weighs 4: the next level starts 4
    // higher, and 2 of that are its room.
    const double weight = step_ + stepInBlocks_ * level.depth;
    level = {level.place, static_cast<float>(end_), static_cast<float>(weight / 2)};
    end_ += weight;
  }
}

const QvSpaceStack::Level* QvSpaceStack::find(const QvStackPlace& place) const {
  // Neighbours are mostly asked for one after the other, the higher ones first.
  if (latest_ > 0 && levels_[latest_ - 1].place == place) return &levels_[--latest_];
  const auto level = std::ranges::lower_bound(levels_, place, {}, &Level::place);
  if (level != levels_.end() && level->place == place) {
    latest_ = static_cast<size_t>(level - levels_.begin());
    return &*level;
  }
  const auto later = between_.find(place);
  return later != between_.end() ? &later->second : nullptr;
}

// Finds the nearest level strictly under a place, which itself needs no level. Of the candidates
// from both containers the higher one wins; null means that nothing lies below.
QvSpaceStack::Level* QvSpaceStack::below(const QvStackPlace& place) {
  const auto level = std::ranges::lower_bound(levels_, place, {}, &Level::place);
  const auto later = between_.lower_bound(place);
  Level* const first = level != levels_.begin() ? &level[-1] : nullptr;
  Level* const second = later != between_.begin() ? &std::prev(later)->second : nullptr;
  return !first || (second && first->place < second->place) ? second : first;
}

// The counterpart of `below`: the nearest level strictly over a place, or null at the top.
QvSpaceStack::Level* QvSpaceStack::above(const QvStackPlace& place) {
  const auto level = std::ranges::upper_bound(levels_, place, {}, &Level::place);
  const auto later = between_.upper_bound(place);
  Level* const first = level != levels_.end() ? &*level : nullptr;
  Level* const second = later != between_.end() ? &later->second : nullptr;
  return !first || (second && second->place < first->place) ? second : first;
}

// Adds the entities that have no level yet, and appends to the list those that had to move, since
// their depths have changed too. False means that the room didn't suffice; some arrivals may have
// their levels by then.
bool QvSpaceStack::takeIn(std::vector<KyDbEntity*>& entities) {
  Arrivals fresh;
  for (const KyDbEntity* entity : entities) {
    const QvStackPlace place = QvStackPlace::of(*entity);
    if (!find(place)) fresh.push_back({place, weightOf(*entity)});
  }
  std::ranges::sort(fresh, {}, &Arrival::place);
  std::unordered_set<KyDbEntity*> all(entities.begin(), entities.end());
  std::vector<KyDbEntity*> moved;
  // Each round takes the arrivals that share one gap. With levels at places 10 and 20 and arrivals
  // at 12, 15 and 25, the first round puts 12 and 15 under 20, the second puts 25 on top.
  // Neighbours are looked up anew each time, as the round before may have added levels.
  for (auto first = fresh.begin(), last = first; first != fresh.end(); first = last) {
    Level* const high = above(first->place);
    last =
        high ? std::ranges::lower_bound(first, fresh.end(), high->place, {}, &Arrival::place) : fresh.end();
    const Arrivals arrivals(first, last);
    if (!high) {
      putOnTop(arrivals);
    } else if (Level* low = below(first->place);
               !putBetween(arrivals, low, *high) && !spread(arrivals, low, high, moved)) {
      return false;
    }
  }
  for (KyDbEntity* entity : moved) {
    if (all.insert(entity).second) entities.push_back(entity);
  }
  return end_ <= kMostDrawOrder;
}

void QvSpaceStack::putOnTop(const Arrivals& arrivals) {
  for (const auto& [place, weight] : arrivals) {
    // Nothing lies above these places, so appending keeps `levels_` sorted.
    levels_.push_back({place, static_cast<float>(end_), static_cast<float>(weight / 2)});
    end_ += weight;
  }
}

// False when there is no room. Most of it stays free above the arrivals, since that is where copies come of
// what lies below.
bool QvSpaceStack::putBetween(const Arrivals& arrivals, const Level* low, const Level& high) {
  constexpr double kLeftFree = 7;
  double all = kLeftFree * step_;
  for (const Arrival& arrival : arrivals) all += arrival.weight;
  double depth = low ? low->top() : 0;
  // With a step of 1, a gap of 0.5 and one arrival of weight 1, the total is 8 and the part
  // 0.0625. The arrival takes 0.0625 of the gap, and 0.4375 stays free above it.
  const double part = (high.depth - depth) / all;
  // Depths are stored as floats, so steps finer than this could fall together. Nothing has been
  // written yet, and `spread` can start from unchanged levels.
  if (part * step_ <= kFinest * high.depth) return false;
  for (const auto& [place, weight] : arrivals) {
    between_[place] = {place, static_cast<float>(depth), static_cast<float>(part * weight / 2)};
    depth += part * weight;
  }
  return true;
}

// Shares the room around a gap among its neighbours and the arrivals: so many neighbours that each has at
// least half of what it had at first. False when there aren't as many.
bool QvSpaceStack::spread(const Arrivals& arrivals, Level* low, Level* high,
                          std::vector<KyDbEntity*>& moved) {
  const auto& space = *peekAs<KyDbBlockTableRecord>(space_)->blockImp();
  std::vector<std::pair<Level*, double>> under, over;
  double all = 0, part = 0, depth = 0;
  for (const Arrival& arrival : arrivals) all += arrival.weight;
  const auto take = [&](Level& level, auto& side) {
    // An erased or missing entity keeps its level, so that the order stays whole, but isn't
    // reported as moved.
    KyDbEntity* entity = space.entityAt(level.place);
    side.emplace_back(&level, entity ? weightOf(*entity) : step_);
    all += side.back().second;
    if (entity && !entity->isErased()) moved.push_back(entity);
  };
  // The neighbours taken so far are kept while their number per side doubles. With 8 on each side
  // and one arrival, all of weight 1, a room of 6 gives 6/17, about 0.35, so it goes on to 16 per
  // side.
  for (size_t size = 8; part < 0.5; size *= 2) {
    if (!low && !high) return false;
    for (; low && under.size() < size; low = below(low->place)) take(*low, under);
    for (; high && over.size() < size; high = above(high->place)) take(*high, over);
    depth = low ? low->top() : 0;
    part = ((high ? high->depth : end_) - depth) / all;
  }
  const auto put = [&](Level& level, double weight) {
    level.depth = static_cast<float>(depth);
    level.room = static_cast<float>(part * weight / 2);
    depth += part * weight;
  };
  // They were gathered from the gap downwards, but depths are handed out from the bottom up.
  std::ranges::reverse(under);
  for (const auto& [level, weight] : under) put(*level, weight);
  // The pointers in `under` and `over` survive this, since inserting into `between_` moves no
  // level.
  for (const auto& [place, weight] : arrivals) put(between_[place] = {place}, weight);
  for (const auto& [level, weight] : over) put(*level, weight);
  return true;
}

QvDepths QvSpaceStack::depthsOf(const KyDbEntity& entity) const {
  const Level* level = find(QvStackPlace::of(entity));
  return level ? QvDepths{level->depth, level->room} : QvDepths();
}

QvDepths QvSpaceStack::shareOf(const KyDbEntity& entity) const {
  const QvDepths depths = depthsOf(entity);
  // Scales to the whole stack: if `end_` is 100 above `kLowest`, an order 25 above it becomes 0.25
  // and a room of 0.5 becomes 0.005. The same entity's share shrinks when others are put on top.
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
  // A block with two lines and an insert of a block of three lines counts 1 + 1 + (1 + 3) = 6. The
  // result is kept, so that many inserts of one block cost a single walk.
  for (const KyDbEntity& inner : QvLiveEntities(block)) size += 1 + entitiesIn(inner);
  return sizes_[block->objectId()] = size;
}
