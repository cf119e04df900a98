/*
 * Measures the boxes around what a block shows and keeps them until an edit makes them stale.
 * Requests go through `bringUpToDate`, which compares the kept edit count with the present one and
 * calls back to measure. For cached extents `measureAll` first tries `measureChanged`, which looks
 * just at the entities collected in `changed_`, and walks the whole block when that fails.
 * Measuring can nest from block to block, and `QvBoxMeasurement` tells outer calls when an inner
 * box was cut short.
 */
#include "database/tables/block_boxes.h"

#include <algorithm>
#include <utility>

#include "database/objects/writable.h"
#include "database/tables/box_measurement.h"
#include "database/tables/box_sources.h"
#include "database/tables/layer_record.h"
#include "database/tables/live_entities.h"
#include "foundation/scoped.h"

namespace {

bool isDrawn(const KyDbEntity& entity) {
  static QvLaterClass attributeDefinition("KyDbAttributeDefinition");
  return entity.visibility() == KyDb::kVisible && !attributeDefinition.includes(entity);
}

bool isShown(const KyDbEntity& entity, const KyDbDatabase& drawing) {
  if (!isDrawn(entity)) return false;
  const KyDbObjectId layer = entity.layerId();
  // Returns before `noteRead`, so these entities aren't tied to a layer record: they count even if
  // layer 0 is frozen or off.
  if (layer.isNull() || layer == drawing.zeroLayerId()) return true;
  QvBoxSources::noteRead(layer);
  const auto* record = peekAs<KyDbLayerTableRecord>(layer);
  return !record || !(record->isFrozen() || record->isOff());
}

// False for the boxes of rays and of entities with absurd coordinates. These would hide where the rest is.
bool isMeasurable(const KyDbExtents& box) {
  // Heights aren't tested. A box that starts at x = -1e20 fails, and so does one with a NaN in x
  // or y, since comparisons with it are false.
  constexpr double kFarthest = 1e19;
  const KyGePoint3d min = box.minPoint(), max = box.maxPoint();
  return min.x >= -kFarthest && min.y >= -kFarthest && max.x <= kFarthest && max.y <= kFarthest;
}

bool hasHeight(const KyDbExtents& box) { return box.minPoint().z != 0 || box.maxPoint().z != 0; }

}  // namespace

template <class Box, class Measure>
const Box* QvBlockBoxes::bringUpToDate(Kept<Box>& kept, const Measure& measure) {
  const QvBoxMeasurement measurement;
  // A block that is reached again through its own contents ends here instead of recursing forever.
  // The outer box then lacks this part, so it is marked as cut short.
  if (kept.isBeingMeasured || measurement.isTooDeep()) {
    QvBoxMeasurement::cutShort();
    return nullptr;
  }
  // Within one measurement a box is reused even if it is incomplete or edits have come since.
  const bool isFromThisMeasurement = kept.measurement == measurement.number();
  const uint32_t now = edits();  // measuring changes dimensions, which make their pictures then
  if (!isFromThisMeasurement && kept.keptAt != now) {
    const Scoped measuring(kept.isBeingMeasured, true);
    kept.box = measure();
    kept.measurement = measurement.number();
    kept.keptAt = now;
    // The incomplete box stays usable under this measurement's number, but without `keptAt` the
    // next measurement replaces it.
    if (measurement.isCutShort()) kept.keptAt.reset();
  } else if (!kept.keptAt) {
    // Reusing an incomplete box makes the one around it incomplete too.
    QvBoxMeasurement::cutShort();
  }
  return &kept.box;
}

Kyad::ErrorStatus QvBlockBoxes::getGeomExtents(KyDbExtents& extents, bool useCache) {
  // Raises the edit counts before `bringUpToDate` reads them, and only in the outermost call.
  if (!QvBoxMeasurement::isUnderWay()) noteArrivedPictures();
  std::optional<KyDbExtents> withHeights;
  // `withHeights` is filled only if the callback runs. With the cache, the call that measures may
  // answer heights 0 to 5, while later ones get the kept box, flattened to 0.
  const auto* box = bringUpToDate(useCache ? box_ : exactBox_, [&] {
    withHeights = measureAll(useCache);
    if (!useCache) return withHeights;
    hasHeights_ = withHeights && hasHeight(*withHeights);
    return withHeights ? std::optional(withHeights->atHeightZero()) : std::nullopt;
  });
  // A box has its heights only when it is measured, so those around it change with any block.
  QvBoxSources::noteRead(block_.objectId());
  if (hasHeights_ && block_.database()) QvBoxSources::noteRead(block_.database()->blockTableId());
  if (!box || !*box) return Kyad::eUnsupported;
  extents = withHeights ? *withHeights : **box;
  return Kyad::eOk;
}

KgeBox2d QvBlockBoxes::wholeBox() {
  const KgeBox2d* box = bringUpToDate(wholeBox_, [this] { return measureWhole(); });
  return box ? *box : KgeBox2d();
}

void QvBlockBoxes::noteArrivedPictures() const {
  if (!block_.database()) return;
  KyDbDatabaseImp& drawing = *block_.database()->GetInteriorData();
  for (const KyDbObjectId picture : drawing.boxSources().takeArrived()) drawing.noteEdit(picture);
}

uint32_t QvBlockBoxes::edits() const {
  return block_.database() ? block_.database()->GetInteriorData()->editsSeenBy(block_.objectId()) : 0;
}

uint32_t QvBlockBoxes::changesOfAll() const {
  return block_.database() ? block_.database()->GetInteriorData()->boxSources().changesOfAll() : 0;
}

std::optional<KyDbExtents> QvBlockBoxes::measure(const KyDbEntity& entity, bool useCache) {
  const Scoped measuring = QvBoxSources::measuring(useCache ? entity.objectId() : KyDbObjectId());
  const QvBoxMeasurement measurement(0);
  KyDbExtents own;
  const bool counts = isShown(entity, *block_.database()) &&
                      entity.getGeomExtents(own, useCache) == Kyad::eOk && isMeasurable(own);
  // A box that was cut short must be looked at again. `box_` is being measured now, so
  // `noteChange` puts the entity on the list for next time.
  if (useCache && measurement.isCutShort()) noteChange(entity.objectId());
  return counts ? std::optional(own) : std::nullopt;
}

// What is asked again may lie at height 0, and counts as that from then on.
std::optional<KyDbExtents> QvBlockBoxes::measureAll(bool useCache) {
  std::optional<KyDbExtents> all;
  Measured known;
  // If this fails midway, `known` still holds the boxes it has measured, and the loop below takes
  // them over.
  if (useCache && measureChanged(all, known)) return all;
  Followed followed;
  // Read before measuring, so that a change during the loop makes the next `measureChanged` fail.
  followed.changesOfAll = changesOfAll();
  std::vector<const KyDbEntity*> raised;
  for (const KyDbEntity& entity : QvLiveEntities(&block_)) {
    const auto found = known.find(entity.objectId());
    const std::optional<KyDbExtents> own = found == known.end() ? measure(entity, useCache) : found->second;
    ++followed.count;
    if (!own) continue;
    qvJoin(all, *own);
    if (hasHeight(*own)) {
      raised.push_back(&entity);
    } else {
      followed.all.add(entity.objectId(), *own);
    }
  }
  if (!useCache) return all;
  for (const KyDbEntity* entity : raised) {
    if (const auto again = measure(*entity, true)) followed.all.add(entity->objectId(), *again);
  }
  followed_ = std::make_unique<Followed>(std::move(followed));
  return all;
}

// Brings the box up to date by the entities that have changed, and answers their boxes too. False if all have
// to be measured.
bool QvBlockBoxes::measureChanged(std::optional<KyDbExtents>& all, Measured& known) {
  // Moved out first: each early return leaves `followed_` null, which makes `measureAll` look at
  // the whole block.
  std::unique_ptr<Followed> followed = std::move(followed_);
  // What changes while these are measured has to be looked at next time.
  std::vector<KyDbObjectId> changed = std::exchange(changed_, {});
  if (!followed || followed->changesOfAll != changesOfAll()) return false;
  // The newest come first, as in the list of the block: only the first reference finds a block with heights.
  std::sort(changed.rbegin(), changed.rend());
  changed.erase(std::unique(changed.begin(), changed.end()), changed.end());
  for (const KyDbObjectId id : changed) {
    const auto* entity = peekLive<KyDbEntity>(id);
    const bool isHere = entity && entity->ownerId() == block_.objectId();
    // An entity that was erased or now belongs to another block gets no box, which takes its old
    // one out below.
    known[id] = isHere ? measure(*entity, true) : std::nullopt;
  }
  const auto isRaised = [&known](KyDbObjectId id) { return known[id] && hasHeight(*known[id]); };
  for (const KyDbObjectId id : changed) {
    // Raised entities are taken out here. Their heights go into `all` for this answer, and what
    // they answer when asked again goes into `followed`.
    if (!followed->all.change(id, isRaised(id) ? std::nullopt : known[id])) return false;
  }
  all = followed->all.box();
  for (const KyDbObjectId id : changed) {
    if (!isRaised(id)) continue;
    qvJoin(all, *known[id]);
    if (const auto again = measure(*peekAs<KyDbEntity>(id), true)) followed->all.add(id, *again);
  }
  followed_ = std::move(followed);
  return true;
}

// Layers play no part here, and there is no list of changes: each new measurement walks the whole
// block.
KgeBox2d QvBlockBoxes::measureWhole() const {
  KgeBox2d all;
  for (const KyDbEntity& entity : QvLiveEntities(&block_)) {
    if (isDrawn(entity)) all.add(entity.wholeBox());
  }
  return all;
}

void QvBlockBoxes::setExtents(const KyDbExtents* extents) {
  box_.forget();
  exactBox_.forget();
  wholeBox_.forget();
  followed_.reset();
  if (!extents) return;
  box_.box = extents->atHeightZero();
  // The given box holds until the edit count moves on. As `followed_` is null, the measurement
  // after that looks at all entities.
  box_.keptAt = edits();
}

// The block must be in a drawing, which `appendAcDbEntity` has checked.
void QvBlockBoxes::noteArrival(KyDbObjectId entity) {
  box_.forget();
  exactBox_.forget();
  wholeBox_.forget();
  block_.database()->GetInteriorData()->boxSources().changed(entity);
}

void QvBlockBoxes::noteChange(KyDbObjectId entity) {
  // Without `followed_` the next measurement looks at everything anyway, so a list would be of no
  // use.
  if (!followed_ && !box_.isBeingMeasured) return;
  if (changed_.empty() || changed_.back() != entity) changed_.push_back(entity);
  // Beyond about half of the entities a full walk is preferred. With 10 entities, 6 changes are
  // kept and the 7th drops `followed_`. Repeats that don't follow each other count here, as they
  // are removed only in `measureChanged`.
  if (followed_ && changed_.size() > followed_->count / 2 + 1) followed_.reset();
}
