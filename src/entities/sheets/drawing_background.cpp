/*
 * Keeps whole drawings in memory, keyed by path, and draws the entities of their model spaces on
 * behalf of one host entity. Reading a file gives each entry a database of its own, and the
 * setters then find the entry again by the pointer to that database. Whatever alters an entry here
 * marks the window stale first. Drawing walks the entries, sets up transform and colour for one of
 * them, and hands its entities to a guest drawing that all entries share.
 */
#include "entities/sheets/drawing_background.h"

#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/live_records.h"
#include "entities/sheets/guest_drawing.h"
#include "foundation/file_type.h"

namespace {

using Data = KyDbDwgBackground::stuDwgData;

void drawEntities(const Data& data, QvGuestDrawing& guests) {
  const auto* space = peekLive<KyDbBlockTableRecord>(data.database->modelSpace());
  if (!space) return;
  const QvSpaceStack stack(*space);
  KyDbBlockTableRecordIterator each(*space);
  for (each.start(false); !each.done(); each.step(false)) {
    KyDbObjectId id;
    each.getEntityId(id);
    if (!data.visibleEntities || data.visibleEntities->contains(id))
      guests.draw(*peekAs<KyDbEntity>(id), stack);
  }
}

}  // namespace

bool KyDbDwgBackground::addDwg(const QvStringA& path, const KyGeMatrix3d* transform) {
  if (drawings_.contains(path)) return true;
  auto drawing = std::make_unique<KyDbDatabase>();
  // A failed read leaves before the map is touched, so no empty entry stays behind and the
  // displays remain valid.
  if (drawing->readQvFile(lookupFileNameMap(getFileNameMaps(), ansiToUtf8(path))) != Kyad::eOk) return false;
  for (auto& block : QvLiveRecords<KyDbBlockTableRecord>(drawing->blockTableId()))
    block.setIsInstanceworldDraw(false);
  outdateDisplays();
  Data& data = drawings_[path];
  data.database = std::move(drawing);
  if (transform) data.transform = *transform;
  return true;
}

bool KyDbDwgBackground::clearDwg(const QvStringA& path) {
  // A path that isn't held gives a null database, for which no entry is found, so nothing is
  // erased or redrawn.
  return toChange(getDatabase(path)) && drawings_.erase(path) > 0;
}

bool KyDbDwgBackground::clearAll() {
  if (!isEmpty()) outdateDisplays();
  drawings_.clear();
  return true;
}

KyDbDatabase* KyDbDwgBackground::getDatabase(const QvStringA& path) const {
  const auto found = drawings_.find(path);
  return found != drawings_.end() ? found->second.database.get() : nullptr;
}

// The map is sorted by path, so a search by database compares the pointers one after another.
Data* KyDbDwgBackground::getData(const KyDbDatabase* database) {
  for (auto& [path, data] : drawings_) {
    if (data.database.get() == database) return &data;
  }
  return nullptr;
}

bool KyDbDwgBackground::isShow(const QvStringA& path) const {
  const auto found = drawings_.find(path);
  return found != drawings_.end() && found->second.isShown;
}

void KyDbDwgBackground::setShow(const QvStringA& path, bool isShown) {
  if (Data* data = toChange(getDatabase(path))) data->isShown = isShown;
}

bool KyDbDwgBackground::setDwgReplaceColor(const KyDbDatabase* database, const KyCmColor* color) {
  Data* data = toChange(database);
  if (data) data->replaceColor = color ? std::optional(*color) : std::nullopt;
  return data;
}

bool KyDbDwgBackground::setVisibilityEntitys(const KyDbDatabase* database, std::set<KyDbObjectId>* entities) {
  Data* data = toChange(database);
  if (!data) {
    // The caller has given the set away even when no entry matches, so it is freed here.
    delete entities;
  } else if (entities != data->visibleEntities.get()) {
    // The comparison above matters: resetting to the pointer that is already held would delete the
    // set and keep a dangling pointer.
    data->visibleEntities.reset(entities);
  }
  return data;
}

bool KyDbDwgBackground::worldDraw(KyGiWorldDraw* given) {
  auto* draw = KyGiWorldDrawImp::cast(given);
  if (!draw || isEmpty()) return true;
  KyGiSubEntityTraitsImp& traits = *draw->subEntityTraitsImp();
  QvGuestDrawing guests(objectId(), *draw);
  for (const auto& [path, data] : drawings_) {
    if (!data.isShown || !data.database) continue;
    // Stands outside the branch so that it lives until this drawing is done. Its last argument is
    // the length of the transformed X axis: a matrix that doubles sizes gives 2.
    std::optional<QvWorldDrawInEcs> placed;
    if (data.transform)
      placed.emplace(draw, *data.transform, true, (*data.transform * KyGeVector3d::kXAxis).length());
    // A colour override that is already set wins over the drawing's own replacement. It also means
    // that the reset below only removes what was set here.
    const bool recolors = data.replaceColor && !traits.hasColorOverride();
    if (recolors) traits.setColorOverride(&*data.replaceColor);
    drawEntities(data, guests);
    if (recolors) traits.setColorOverride(nullptr);
  }
  return true;
}

Data* KyDbDwgBackground::toChange(const KyDbDatabase* database) {
  Data* data = getData(database);
  if (data) outdateDisplays();
  return data;
}

// Units read the layers of the drawings that they came from.
void KyDbDwgBackground::outdateDisplays() const {
  DrawingWindow* window = database() ? database()->GetInteriorData()->window() : nullptr;
  if (window && window->isDrawn()) window->makeStale();
}
