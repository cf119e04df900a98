/*
 * Makes, inserts, removes and remaps the units of a display, and manages the memory they live in.
 * A pooled unit gets its slot from `takeSlot`; once inserted and removed again, it waits in
 * `removed_` until `reclaimRemoved` has cleared it out of the tree and the static list. Units that
 * were never inserted skip that wait. Vertex pools, clip records and reference paths are kept
 * beside the units, and `resetIndex` empties them all together.
 */
#include "display/units/spatial_index.h"

#include "database/objects/entity.h"
#include "database/objects/object_pointer.h"
#include "display/frames/view_data.h"
#include "display/units/unit_blocks.h"
#include "geometry/figures/segments.h"

namespace {

using Unit = QvGraphUnit;

bool isFinite(const QvRect& box) {
  return std::isfinite(box.x0) && std::isfinite(box.y0) && std::isfinite(box.x1) && std::isfinite(box.y1);
}

void clearEntityLink(const Unit& last) {
  const auto* entity = peekAs<KyDbEntity>(last.entityId());
  // A link that points to other units must stay.
  if (entity && entity->entityImp()->graphUnits() == &last) entity->entityImp()->SetGraphUnit(nullptr);
}

uint32_t outcodeOf(const KyGePoint2d& p) {
  constexpr QvRect kSquare = SpaceData::kLogicSquare;
  // A point on the border has code 0; one at (-5, 2^30 + 1) has 1 | 8 = 9.
  return (p.x < kSquare.x0) | (p.x > kSquare.x1) << 1 | (p.y < kSquare.y0) << 2 | (p.y > kSquare.y1) << 3;
}

}  // namespace

SpaceData::SpaceData(const QvViewData& viewData) : viewData_(viewData) {}
SpaceData::~SpaceData() { resetIndex(); }

Unit* SpaceData::newGraphUnit(const CDisplayParam& param, KyDbObjectId innermost, const QvRect& given,
                              KyDbObjectId owner, bool pooled, Unit* previous, QvUnitInsertion mode) {
  QvRect box = given;
  if (!isFinite(box) && !box.holds(QvRect::everything())) return nullptr;
  if (param.clip) box = box.cutTo(viewData_.rectInLogic(param.clip->shownBox()));
  if (box.isEmpty()) return nullptr;

  Unit* unit = pooled ? takeSlot() : new Unit;
  unit->setBox(box);
  if (mode == QvUnitInsertion::kStaticOnly || !kLogicSquare.overlaps(box)) unit->flags |= Unit::kStatic;
  if (param.isVirtual) unit->flags |= Unit::kVirtual;
  if (param.clip) unit->clip = param.clip;
  unit->owner = owner;
  // Either way `entityId` answers with `owner`: through the path's outermost reference, or
  // directly.
  if (param.subEntityPath && param.subEntityPath->outermost == owner) {
    unit->path = param.subEntityPath;
    unit->owner = innermost;
  }
  if (previous) {
    unit->first = previous->first;
    unit->previous = previous;
    previous->next = unit;
  }
  return unit;
}

Unit* SpaceData::newGraphUnit(const CDisplayParam& param, KyDbObjectId innermost, KyGePoint2d start,
                              KyGePoint2d end, KyDbObjectId owner, bool pooled, Unit* previous,
                              QvUnitInsertion mode) {
  if (!isFinite({start.x, start.y, end.x, end.y})) return nullptr;
  uint32_t startCode = 0, endCode = 0;
  // From (-10, 5) to (10, 25) becomes (0, 15) to (10, 25), with start code 1. A segment that
  // misses the square keeps its ends and its full box, but still gets `kCutToGrid`, since both
  // codes are set.
  if (mode == QvUnitInsertion::kByPlace) clipBoxToGridSpace(start, end, startCode, endCode);
  Unit* unit = newGraphUnit(param, innermost, QvRect::between(start, end), owner, pooled, previous, mode);
  if (unit && (startCode || endCode)) unit->flags |= Unit::kCutToGrid;
  return unit;
}

Unit* SpaceData::takeSlot() {
  if (!freeSlots_.empty()) {
    Unit* unit = freeSlots_.back();
    freeSlots_.pop_back();
    return unit;
  }
  // A remainder of 0 means that the last block is used up, or that there is none yet.
  if (slotsTaken_ % Block::kUnits == 0) blocks_.push_back(std::make_unique<Block>());
  return &blocks_.back()->units[slotsTaken_++ % Block::kUnits];
}

void SpaceData::setDrawnUnitData(Unit& unit, const int32_t* layerOn, void* data, uint32_t flags) {
  // The kind is or-ed in, so it must still be 0. Marking a drawn unit as selection-only would give
  // 0x2900 | 0x2800 = 0x2900, which is still drawn.
  unit.flags |= Unit::kDrawn | flags;
  unit.layerOn = layerOn;
  unit.data = data;
}

void SpaceData::setSelectUnitData(Unit& unit, const int32_t* layerOn) {
  unit.flags |= Unit::kSelectionOnly;
  unit.layerOn = layerOn;
}

// The kind and `kStatic` must be set before this, since the static list and the count go by them,
// and a unit without a kind passes for a removed one.
void SpaceData::insertUnit(Unit& unit) {
  tree_.add(unit);
  if (unit.has(Unit::kStatic)) staticObjects_.push_back(&unit);
  ++unitCount_;
  selectionOnlyCount_ += unit.kind() == Unit::kSelectionOnly;
}

void SpaceData::addStaticObject(Unit& unit) {
  unit.flags |= Unit::kStatic;
  insertUnit(unit);
}

QvShared<QvClipPoints> SpaceData::NewClipPoints() {
  constexpr uint32_t kLastId = 65536;
  // Sweeping waits until the list has more than doubled, which spreads its cost: if 10 records
  // survive, the next sweep comes at 21.
  if (clips_.size() > 2 * clipsAfterSweep_) sweepClips();
  lastClipId_ = lastClipId_ % kLastId + 1;
  return clips_.emplace_back(new QvClipPoints(lastClipId_));
}

void SpaceData::sweepClips() {
  // A count of 1 means that only this list still holds the record.
  std::erase_if(clips_, [](const QvShared<QvClipPoints>& clip) { return clip->referenceCount() == 1; });
  clipsAfterSweep_ = clips_.size();
}

// Nested references come one after the other, so a path has all but its end in common with the one before.
QvShared<QvSubEntityPath> SpaceData::NewSubEntityPath(const std::deque<KyDbObjectId>& ids) {
  if (ids.empty() || ids.front().isNull()) return nullptr;
  size_t depth = 0;
  for (const KyDbObjectId id : ids) {
    if (id.isNull()) continue;
    // After A, B, C the references A, B, D keep the first two steps, cut off C and append D under
    // B. A shorter A, B returns the second step and leaves C in place.
    if (depth == lastPath_.size() || lastPath_[depth]->innermost != id) {
      lastPath_.resize(depth);
      lastPath_.emplace_back(new QvSubEntityPath(id, depth ? lastPath_.back() : nullptr));
    }
    ++depth;
  }
  return lastPath_[depth - 1];
}

void SpaceData::releaseUnitData(Unit& unit) {
  releaseGraphUnitData(unit);
  // Building the unit anew at the same address drops its clip and path and sets its kind to 0,
  // which marks it as removed for the tree and for `reclaimRemoved`.
  std::destroy_at(&unit);
  std::construct_at(&unit);
}

void SpaceData::removeUnitChain(Unit& member) {
  for (Unit *unit = member.first, *next; unit; unit = next) {
    // The link and the kind are read first, because `releaseUnitData` wipes both.
    next = unit->next;
    --unitCount_;
    selectionOnlyCount_ -= unit->kind() == Unit::kSelectionOnly;
    releaseUnitData(*unit);
    removed_.push_back(unit);
  }
  constexpr size_t kFew = 64;
  if (removed_.size() > unitCount_ + kFew) reclaimRemoved();
}

void SpaceData::reclaimRemoved() {
  tree_.dropRemoved();
  std::erase_if(staticObjects_, [](const Unit* unit) { return !unit->kind(); });
  // This comes last: a slot that got a new kind while the tree still named it would pass for the
  // unit that was there before.
  freeSlots_.insert(freeSlots_.end(), removed_.begin(), removed_.end());
  removed_.clear();
}

void SpaceData::releaseUnit(Unit& from, bool pooled, Unit* predecessor) {
  if (predecessor) predecessor->next = nullptr;
  for (Unit *unit = predecessor ? &from : from.first, *next; unit; unit = next) {
    next = unit->next;
    releaseUnitData(*unit);
    if (pooled) {
      freeSlots_.push_back(unit);
    } else {
      delete unit;
    }
  }
}

bool SpaceData::resetIndex() {
  forEachUnit([](Unit& unit) {
    if (!unit.next) clearEntityLink(unit);
    if (!unit.pooledLine()) releaseGraphUnitData(unit);  // ranges go with their pools anyway
    return true;
  });
  tree_.clear();
  blocks_.clear();
  for (Units* list : {&freeSlots_, &removed_, &staticObjects_, &candidates_}) *list = Units();
  slotsTaken_ = unitCount_ = selectionOnlyCount_ = clipsAfterSweep_ = 0;
  clips_.clear();
  lastPath_.clear();
  releasePools();
  return true;
}

bool SpaceData::rebuildByMatrix(const KyGeMatrix2d& matrix) {
  reclaimRemoved();
  // `insertUnit` fills the tree, the static list and the counts again below, so they all start
  // empty.
  tree_.clear();
  staticObjects_.clear();
  unitCount_ = selectionOnlyCount_ = 0;
  return forEachUnit([&](Unit& unit) {
    rescaleContainerChain(unit.containers(), matrix(0, 0));
    const QvRect box = unit.box().mapped(matrix);
    // A box that isn't finite before or after the mapping becomes one that holds everything, so
    // the unit can still be found.
    unit.setBox(unit.hasBox() && isFinite(unit.box()) && isFinite(box) ? box : QvRect::everything());
    unit.flags &= ~(Unit::kStatic | Unit::kFillsBox);
    if (!kLogicSquare.overlaps(unit.box())) unit.flags |= Unit::kStatic;
    insertUnit(unit);
    return true;
  });
}

void SpaceData::setUnitChainVirtual(Unit& member, bool isVirtual) {
  for (Unit* unit = member.first; unit; unit = unit->next) {
    unit->flags = isVirtual ? unit->flags | Unit::kVirtual : unit->flags & ~Unit::kVirtual;
    setGraphUnitDataVirtual(*unit);
  }
}

void SpaceData::writePendingVertices() {
  bool isAny = false;
  // `|=` doesn't stop at the first hit, so the flag of every set is cleared.
  for (const auto& set : pools_.sets()) isAny |= std::exchange(set->awaitsVertices, false);
  if (!isAny) return;
  forEachUnit([](const Unit& unit) {
    for (QvVBOObject* container = unit.containers(); container; container = container->next.get())
      container->writePendingVertices();
    return true;
  });
}

void SpaceData::ReleasePoolsMemory(bool onlyChanged) {
  for (const auto& set : pools_.sets()) set->ReleaseDrawMemory(onlyChanged);
}

void SpaceData::CountPoolVertices(uint64_t& total) const {
  for (const auto& set : pools_.sets()) set->AddUsedBytes(total);
}

void SpaceData::ClearPools() {
  for (const auto& set : pools_.sets()) set->ClearDrawLists();
  for (const auto& clip : clips_) clip->ClearPoints();
}

bool SpaceData::IsPoolsNeedUpdate() const {
  return std::any_of(pools_.sets().begin(), pools_.sets().end(),
                     [](const auto& set) { return set->IsChanged(); });
}

void SpaceData::SetPoolsDrawState(bool onlyChanged, bool isSmallEnough) {
  for (const auto& set : pools_.sets()) set->SetDrawState(onlyChanged, isSmallEnough);
}

void SpaceData::resetPoolFrameStamps() {
  for (const auto& set : pools_.sets()) set->ResetDrawState();
}

void SpaceData::resetClipFrameState() {
  for (const auto& clip : clips_) clip->drawSets = {};
}

bool clipBoxToGridSpace(KyGePoint2d& start, KyGePoint2d& end, uint32_t& startCode, uint32_t& endCode) {
  constexpr QvRect kSquare = SpaceData::kLogicSquare;
  startCode = outcodeOf(start);
  endCode = outcodeOf(end);
  KyGePoint2d a, b;
  // The cut goes to `a` and `b` first, so a miss leaves the ends as they were. The outcodes are
  // set either way.
  if (!clipSegmentToRect(start, end, kSquare.min(), kSquare.max(), a, b)) return false;
  start = a;
  end = b;
  return true;
}

bool clipSegmentToGridInt(KyGePoint2d start, KyGePoint2d end, std::array<uint32_t, 4>& clipped,
                          uint32_t& startCode, uint32_t& endCode) {
  clipped.fill(UINT32_MAX);
  if (!clipBoxToGridSpace(start, end, startCode, endCode)) return false;
  // After the cut the values lie between 0 and 2^30, so they fit. The cast drops the fraction: 7.9
  // becomes 7.
  const auto whole = [](double value) { return static_cast<uint32_t>(value); };
  clipped = {whole(start.x), whole(start.y), whole(end.x), whole(end.y)};
  return true;
}
