/*
 * Finds entities by a mode and puts their ids into a selection set. `kyedSSGetImp()` turns the
 * name of the mode into a `Mode`, checks that its points are there and reads the filter before it
 * searches. The modes for the whole space and for the current selection need no display. The
 * others bring it up to date, get hits from it through `byPlace()`, sort and filter them in
 * `tidy()`, add members of groups if asked, and end in `store()`. `set` names the set to extend,
 * and receives the name of a new one.
 */
#include "services/selection/selection.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numeric>
#include <optional>
#include <string_view>

#include "database/drawing/system_variables.h"
#include "database/objects/entity.h"
#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "database/tables/live_entities.h"
#include "services/selection/selection_filter.h"
#include "view/document.h"
#include "view/instances/instance_selection.h"
#include "view/regeneration.h"

namespace {

using Ids = std::vector<KyDbObjectId>;

enum class Mode { none, all, implied, window, crossing, point, fence };

Mode modeNamed(const char* text) {
  static constexpr std::pair<std::string_view, Mode> kModes[] = {
      {"_W", Mode::window}, {"_C", Mode::crossing}, {"_POINT", Mode::point}, {"_F", Mode::fence},
      {"_X", Mode::all},    {"_A", Mode::all},      {"W", Mode::window},     {"C", Mode::crossing},
      {"X", Mode::all},     {"A", Mode::all},       {"_I", Mode::implied},   {"I", Mode::implied}};
  // Folding gives capitals, so the names in the table must be in capitals too.
  const QvStringA folded = foldDrawingText(text);
  for (const auto& [name, mode] : kModes) {
    if (name == folded.bytes()) return mode;
  }
  return Mode::none;
}

// Must pass before a point is read, since the functions for the modes cast and dereference these
// pointers without a test. The modes for everything and for the current selection need no points,
// and an unknown mode fails here.
bool hasItsPoints(Mode mode, const void* first, const void* second) {
  switch (mode) {
    case Mode::window:
    case Mode::crossing:
      return first && second;
    case Mode::point:
      return first;
    case Mode::fence:
      return first && static_cast<const KyArray<KyGePoint3d>*>(first)->length() >= 2;
    default:
      return mode != Mode::none;
  }
}

bool isOnLayerThatIsOn(const KyDbEntity& entity) {
  const auto* layer = peekAs<KyDbLayerTableRecord>(entity.layerId());
  // An entity whose layer can't be read counts as being on a layer that is off.
  return layer && !layer->isOff();
}

int selectAll(KyDbObjectId space, const CQvLogicTree& filter, bool rejectsOff, int32_t (&set)[2]) {
  const auto* block = peekAs<KyDbBlockTableRecord>(space);
  QvSelectionMembers found;
  for (const KyDbEntity& entity : QvLiveEntities(block)) {
    if (rejectsOff && !isOnLayerThatIsOn(entity)) continue;
    if (filter.isTrue(entity.objectId())) found.emplace_back(entity.objectId());
  }
  // `set` is written only when something was found, so after a failure it still has its old value.
  if (found.empty()) return kBufferError;
  newSelectionSet(set) = std::move(found);
  return RTNORM;
}

// Keeps a coordinate so small that products of coordinates are still finite. The limit is far beyond any
// drawing.
double bounded(double coordinate) {
  // The square of 1e100 is 1e200, far below the largest double of about 1.8e308, so there is room
  // for sums of such products as well.
  constexpr double kFarthest = 1e100;
  return std::clamp(coordinate, -kFarthest, kFarthest);
}

// The place of a point in the plane. None when a coordinate isn't a number.
std::optional<KyGePoint2d> placeOf(const void* point) {
  const auto& p = *static_cast<const KyGePoint3d*>(point);
  // This test has to come first, because `std::clamp` hands a NaN through unchanged. Infinite
  // coordinates aren't refused: they become the limit.
  if (std::isnan(p.x) || std::isnan(p.y)) return std::nullopt;
  return KyGePoint2d(bounded(p.x), bounded(p.y));
}

Ids entitiesOf(std::unique_ptr<SpaceDataForGet> hits) {
  Ids ids;
  if (!hits) return ids;
  ids.reserve(hits->units.size());
  // The units are read while `hits` still owns the result. It is freed when this function returns,
  // and just the ids leave it.
  for (const auto* unit : hits->units) {
    // Later the set reads the serial number of each record. The processor can fetch these from memory while
    // the ids are sorted.
    if (const QvIdRecord* record = ids.emplace_back(unit->entityId()).record())
      __builtin_prefetch(&record->serial);
  }
  return ids;
}

Ids inRectangle(QvDisplayHandle& display, const KyGePoint2d& corner, const KyGePoint2d& opposite,
                SpaceData::GetFlag kind) {
  Ids ids = entitiesOf(
      QvDisplay::GetFastSelectData(corner.x, corner.y, opposite.x, opposite.y, &display, kind, true, 0, 0));
  judgeInstancesInRect(ids, *Qv::ActiveArxDoc(), corner, opposite, kind);
  return ids;
}

Ids betweenCorners(QvDisplayHandle& display, const void* first, const void* second, SpaceData::GetFlag kind) {
  const std::optional<KyGePoint2d> a = placeOf(first), b = placeOf(second);
  if (!a || !b) return {};
  // Sorting the coordinates makes the order of the two points irrelevant: (5, 1) and (2, 4) become
  // (2, 1) and (5, 4).
  return inRectangle(display, {std::min(a->x, b->x), std::min(a->y, b->y)},
                     {std::max(a->x, b->x), std::max(a->y, b->y)}, kind);
}

Ids atPoint(QvDisplayHandle& display, const void* point, double pickSize) {
  constexpr double kAperturePixels = 10;
  const std::optional<KyGePoint2d> center = placeOf(point);
  // A size that isn't a number finds nothing. Without this test it would fail the comparison below
  // and be taken for the usual aperture.
  if (!center || std::isnan(pickSize)) return {};
  const double reach = pickSize > 0 ? bounded(pickSize) : display.viewData.VlongToDlong(kAperturePixels);
  // Half the diagonal of the square, turned with the view. With a reach of 2 about (10, 10) the
  // corners are (8, 8) and (12, 12). In a view turned by a quarter, `half` is (-2, 2) and the
  // corners are (12, 8) and (8, 12), which is the same square.
  const KyGeVector2d half = KyGeVector2d(reach, reach).rotateBy(display.viewData.GetViewAng());
  return inRectangle(display, *center - half, *center + half, SpaceData::kCrossing);
}

Ids alongFence(QvDisplayHandle& display, const void* points) {
  std::vector<KyGePoint2d> fence;
  for (const KyGePoint3d& point : *static_cast<const KyArray<KyGePoint3d>*>(points)) {
    const std::optional<KyGePoint2d> place = placeOf(&point);
    // One bad point gives up the whole fence, as leaving it out would join its neighbours by a
    // line that nobody drew.
    if (!place) return {};
    fence.push_back(*place);
  }
  Ids ids = entitiesOf(QvDisplay::GetFenceSelectData(fence, &display));
  addInstancesAlongFence(ids, *Qv::ActiveArxDoc(), fence);
  return ids;
}

// Sorts many ids byte by byte, from the lowest byte on. That is faster than comparing them: hits come in no
// order, so a processor would guess half of all comparisons wrong.
void sortIds(Ids& ids) {
  constexpr size_t kFew = 32;
  if (ids.size() <= kFew) return std::sort(ids.begin(), ids.end());
  // Collects the bits in which the ids aren't all alike, so that passes over equal bytes can be
  // left out. For 0x7F001230 and 0x7F004560 it is 0x5750, whose lowest set bit is 4 and whose
  // width is 15. Two passes with the shifts 4 and 12 are enough then, instead of eight. If all ids
  // are equal, it is 0 and the loop doesn't run.
  uint64_t differing = 0;
  for (KyDbObjectId id : ids) differing |= id.asOldId() ^ ids[0].asOldId();
  Ids spare(ids.size());
  for (int shift = std::countr_zero(differing); shift < static_cast<int>(std::bit_width(differing));
       shift += 8) {
    const auto byteOf = [shift](KyDbObjectId id) { return static_cast<uint8_t>(id.asOldId() >> shift); };
    std::array<uint32_t, 256> starts{};
    for (KyDbObjectId id : ids) ++starts[byteOf(id)];
    // Turns the counts into the place where each byte value begins: counts of 2, 3 and 1 become 0,
    // 2 and 5.
    std::exclusive_scan(starts.begin(), starts.end(), starts.begin(), 0u);
    // Going from front to back keeps ids with the same byte in the order of the pass before. The
    // sort depends on this, since a later pass would otherwise undo an earlier one.
    for (KyDbObjectId id : ids) spare[starts[byteOf(id)]++] = id;
    ids.swap(spare);
  }
}

// Sorts the ids, and removes doubles and those that don't pass the filter.
void tidy(Ids& ids, const CQvLogicTree& filter) {
  sortIds(ids);
  // `std::unique` finds only neighbours that are equal, so the ids have to be sorted by now.
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
  if (!filter.passesAll()) std::erase_if(ids, [&](KyDbObjectId id) { return !filter.isTrue(id); });
}

void addGroupMembers(Ids& ids, const KyDbDatabase& database, const CQvLogicTree& filter) {
  constexpr size_t kMostExpanded = 500;
  std::set<KyDbObjectId> members;
  std::set<QvStringA> groups;
  // Only the first 500 ids bring in their groups. The ids after them stay selected, but their
  // groups aren't looked up.
  for (size_t i = 0; i < std::min(ids.size(), kMostExpanded); ++i) {
    database.getEntitiesInTheGroup(ids[i], members, groups, true);
  }
  for (KyDbObjectId id : members) {
    // A group may have members outside the current layout, which a selection mustn't contain.
    if (isSelectable(id)) ids.push_back(id);
  }
  // Members may be among the ids already and haven't met the filter yet, so both steps are done
  // again for the longer list.
  tidy(ids, filter);
}

// Adds the ids to the set, or to a new one if there is no such set. False when the set had them all.
bool store(Ids ids, int32_t (&set)[2], bool highlight) {
  QvSelectionMembers* members = findSelectionSet(set);
  if (members) {
    Ids present;
    // The members are sorted in a copy, so the set itself keeps its order.
    for (QvKeptId member : *members) present.push_back(member.id());
    std::sort(present.begin(), present.end());
    std::erase_if(ids,
                  [&](KyDbObjectId id) { return std::binary_search(present.begin(), present.end(), id); });
  }
  // Returns before a set is made, so that a search without hits leaves no empty set behind.
  if (ids.empty()) return false;
  if (!members) {
    members = &newSelectionSet(set);
    members->reserve(ids.size());
  }
  for (KyDbObjectId id : ids) members->emplace_back(id);
  // `ids` has lost those that the set had before, so only new members are highlighted.
  if (highlight) {
    for (KyDbObjectId id : ids) highlightEntity(id, true);
  }
  return true;
}

int selectImplied(const std::set<KyDbObjectId>* picked, const CQvLogicTree& filter, int32_t (&set)[2]) {
  Ids ids = picked ? Ids(picked->begin(), picked->end()) : Ids();
  tidy(ids, filter);
  if (ids.empty()) return kBufferError;
  store(std::move(ids), set, false);
  return RTNORM;
}

Ids byPlace(Mode mode, QvDisplayHandle& display, const void* first, const void* second, double pickSize) {
  // Expects one of the four modes that need the display. Any mode but fence, point and window is
  // taken for crossing, so the others must be dealt with before.
  if (mode == Mode::fence) return alongFence(display, first);
  if (mode == Mode::point) return atPoint(display, first, pickSize);
  return betweenCorners(display, first, second,
                        mode == Mode::window ? SpaceData::kWindow : SpaceData::kCrossing);
}

}  // namespace

int kyedSSGetImp(const char* modeName, const void* first, const void* second, const resbuf* chain,
                 int32_t (&set)[2], const char* optionText, KyGePoint3d*, KyGePoint3d*, double pickSize,
                 bool highlight, bool addGroups) {
  QvDocArx* document = Qv::ActiveArxDoc();
  if (!modeName || !document) return kBufferError;
  const KyDbDatabase& database = *document->DataBase();
  const QvDabebaseSystemVariableNoFireEvent quiet(*database.GetInteriorData()->SysVar());
  const std::string_view options = optionText ? optionText : modeName;
  // Looks for the option anywhere in the text. The colon is part of it: "_:NL:NW" has no ":L", but
  // "_:NL:NW:L" has one.
  const auto isAsked = [options](std::string_view option) { return options.find(option) != options.npos; };

  const Mode mode = modeNamed(modeName);
  CQvLogicTree filter;
  if (!hasItsPoints(mode, first, second) || !filter.init(chain, isAsked(":L"))) return kBufferError;
  if (mode == Mode::all) return selectAll(database.currentSpaceId(), filter, isAsked(":RO"), set);
  if (mode == Mode::implied) return selectImplied(database.GetInteriorData()->CurSelectEntId(), filter, set);

  if (database.currentSpaceId().isNull()) return kBufferError;

  QvDisplayHandle* display = upToDateDisplay(*document);
  if (!display) return kNothingSelected;
  Ids ids = byPlace(mode, *display, first, second, pickSize);
  // The background is an entity of the layout too, but shows other drawings.
  if (const auto* shown = KyDbLayoutImp::GetViewprotComponent(database.currentLayoutId(), false))
    std::erase(ids, shown->DwgBackgroundId());
  tidy(ids, filter);
  // This comes after the filter, so an entity that was filtered out doesn't bring in its group.
  if (addGroups && mode != Mode::fence) addGroupMembers(ids, database, filter);
  return store(std::move(ids), set, highlight) ? int{RTNORM} : kNothingSelected;
}

int Qv::kyedSSGet(const char* mode, const void* first, const void* second, const resbuf* filter,
                  int32_t (&set)[2]) {
  // Clearing the name first keeps an old value in `set` from being taken for a set to extend.
  set[0] = set[1] = 0;
  return kyedSSGetImp(mode, first, second, filter, set, nullptr, nullptr, nullptr, -1, false, false);
}

bool isSelectable(KyDbObjectId id) {
  const auto* entity = peekLive<KyDbEntity>(id);
  QvDocArx* document = Qv::ActiveArxDoc();
  // The owner must be the layout's own block record, so entities inside block definitions don't
  // count.
  return entity && document && entity->ownerId() == document->GetCurLayoutBlockTableRecordId();
}

void highlightEntity(KyDbObjectId id, bool on) {
  const KyDbObjectPointer<KyDbEntity> entity(id, KyDb::kForWrite);
  if (!entity) return;
  if (on) {
    entity->highlight();
  } else {
    entity->unhighlight();
  }
}
