/*
 * Keeps a selection set by its name of two numbers and fills it through `kyedSSGetImp()`. The
 * selecting methods go through `select()`, which drops the old set first, or through
 * `selectMore()`, which adds to it. Both write the options into `flags_` beforehand and let
 * `handleResult()` turn the answer into a status, which stays in `lastStatus_`. A name of two
 * zeros means that there is no set. Reading methods look the set up by its name, and give nothing
 * or zero if there is none.
 */
#include "services/selection/selection_set.h"

#include <algorithm>

#include "database/objects/entity.h"
#include "database/tables/layer_record.h"
#include "services/selection/selection.h"
#include "services/selection/selection_filter.h"

using Status = KrxDbgSelSet::SelSetStatus;

Status KrxDbgSelSet::fenceSelect(const Points& points, const resbuf* filter, bool highlight,
                                 bool clearFirst) {
  if (clearFirst) clear();
  // Without points nothing is searched. A single point does go on, but is refused as too short a
  // fence, which leaves an empty set and the status `kNone`.
  if (points.isEmpty()) return lastStatus_ = kCanceled;
  return select("_F", filter, &points, nullptr, -1, highlight);
}

Status KrxDbgSelSet::userPointSelect(const KyGePoint3d& point, const resbuf* filter, bool highlight) {
  return selectMore("_POINT", filter, &point, nullptr, highlight);
}

Status KrxDbgSelSet::userSelect(const KyGePoint3d& from, const KyGePoint3d& to, const resbuf* filter,
                                bool highlight) {
  // The direction decides: from left to right only what lies inside is taken, from right to left
  // also what is touched. From x = 10 to x = 4 is a crossing, and so is a rectangle without width.
  return selectMore(to.x > from.x ? "_W" : "_C", filter, &from, &to, highlight);
}

Status KrxDbgSelSet::userSelect(const resbuf* filter) {
  setFlags(false);
  // A copy is needed, because `select()` calls `setFlags()`, which rewrites `flags_` while the
  // mode is still in use.
  const QvStringA mode = flags_;
  return select(mode.c_str(), filter, nullptr, keywordCallback_ ? keywords_.c_str() : nullptr);
}

Status KrxDbgSelSet::select(const char* mode, const resbuf* filter, const void* first, const void* second,
                            double pickSize, bool highlight) {
  // The old set must be freed before its name is lost, as `SSGetImp()` sets the name to zero to
  // get a new set.
  clear();
  setFlags(false);
  return handleResult(
      SSGetImp(mode, first, second, filter, name_, flags_.c_str(), pickSize, true, highlight, false), true);
}

Status KrxDbgSelSet::selectMore(const char* mode, const resbuf* filter, const void* first, const void* second,
                                bool highlight) {
  setFlags(false);
  // The name is kept here, so hits join the present set. If they were all in it already, the
  // status is `kCanceled` although the set still has its members. A failure doesn't empty the set
  // either.
  return handleResult(SSGetImp(mode, first, second, filter, name_, flags_.c_str(), -1, false, highlight,
                               autoSelectInGroupEntity_),
                      false);
}

Status KrxDbgSelSet::selectByPolygon(const char* mode, const Points& points, const resbuf* filter) {
  clear();
  if (points.isEmpty()) return lastStatus_ = kCanceled;
  KrxDbgRbList corners;
  for (const KyGePoint3d& point : points) corners.addTail(Qv::kyutBuildList(kPointValue, &point.x, 0));
  return select(mode, filter, corners.data());
}

int KrxDbgSelSet::SSGetImp(const char* mode, const void* first, const void* second, const resbuf* filter,
                           int32_t (&name)[2], const char* options, double pickSize, bool clearName,
                           bool highlight, bool addGroups) {
  if (clearName) name[0] = name[1] = 0;
  return kyedSSGetImp(mode, first, second, filter, name, options, &selectPoint1_, &selectPoint2_, pickSize,
                      highlight, addGroups);
}

Status KrxDbgSelSet::handleResult(int result, bool emptyOnFailure) {
  switch (result) {
    case RTNORM:
      return lastStatus_ = kSelected;
    case kNothingSelected:
      return lastStatus_ = kCanceled;
    case kNoSuchMember:
      return lastStatus_ = kRejected;
    case kKeywordGiven:
      return lastStatus_ = kKeyword;
    default:
      // `createEmptySet()` sets the status to `kSelected`, so `kNone` has to be assigned after it.
      if (emptyOnFailure) createEmptySet();
      return lastStatus_ = kNone;
  }
}

// Builds the options anew from the settings, so it must run after a setting has changed and before
// `flags_` is handed on. With neither single nor last allowed, not while selecting, and with
// locked layers filtered, the text is "_:NL:NW:L". `kyedSSGetImp()` looks only for ":L" and ":RO"
// in it.
void KrxDbgSelSet::setFlags(bool hasKeywordCallback) {
  std::string& flags = flags_.bytes();
  flags = "_";
  if (hasKeywordCallback) flags += ":$";
  if (keywordCallback_) flags += ":K";
  if (allowSingleOnly_) flags += allowLast_ ? "+L+.:S" : "+.:S";
  if (!allowSingleOnly_ && !allowLast_) flags += ":NL";
  if (!isWhileSelect_) flags += ":NW";
  if (filterLockLayer_) flags += ":L";
  if (rejectOffLayers_) flags += ":RO";
}

Status KrxDbgSelSet::createEmptySet() {
  // Frees the present set first, since its name is about to be overwritten.
  clear();
  newSelectionSet(name_);
  return lastStatus_ = kSelected;
}

void KrxDbgSelSet::clear() {
  if (isInitialized()) Qv::kyedSSFree(name_);
  name_[0] = name_[1] = 0;
}

void KrxDbgSelSet::getSelectPoint(KyGePoint3d& first, KyGePoint3d& second) const {
  first = selectPoint1_;
  second = selectPoint2_;
}

int32_t KrxDbgSelSet::length() const {
  // Starts at zero, which is the answer if the call writes no length.
  int32_t length = 0;
  Qv::kyedSSLength(name_, &length);
  return length;
}

KyDbObjectId KrxDbgSelSet::atItem(int index) const {
  int32_t entity[2] = {0, 0};
  // If there is no such member, the id stays null.
  KyDbObjectId id;
  if (Qv::kyedSSName(name_, index, entity) == RTNORM) Qv::kydbGetObjectId(id, entity);
  return id;
}

void KrxDbgSelSet::asArray(KyArray<KyDbObjectId>& ids) const {
  const QvSelectionMembers* members = findSelectionSet(name_);
  // Without a set `ids` keeps what it had, so a caller that reuses an array has to empty it
  // before.
  if (!members) return;
  const auto count = static_cast<int32_t>(members->size());
  // The old elements are given up before the array grows, as all of them are overwritten below.
  if (ids.physicalLength() < count) ids.setPhysicalLength(0).setPhysicalLength(count);
  ids.setLogicalLength(count);
  std::transform(members->begin(), members->end(), ids.begin(), [](QvKeptId member) { return member.id(); });
}

void KrxDbgSelSet::asAdsName(int32_t name[2]) const { std::copy_n(name_, 2, name); }

// Goes by index, since `visit` may change the set.
void KrxDbgSelSet::forEach(const std::function<void(KyDbObjectId)>& visit) const {
  // The length is asked again in each round, so members that `visit` adds at the end are visited
  // too, and the loop ends early if the set shrinks.
  for (int index = 0; index < length(); ++index) visit(atItem(index));
}

void KrxDbgSelSet::add(const KyDbObjectId& id) {
  // Needs a set that exists: without one the id is dropped, so call `createEmptySet()` first to
  // fill a set by hand.
  if (QvSelectionMembers* members = findSelectionSet(name_)) members->emplace_back(id);
}

void KrxDbgSelSet::remove(const KyDbObjectId& id) {
  int32_t entity[2];
  Qv::kydbGetAdsName(entity, id);
  remove(entity);
}

bool KrxDbgSelSet::member(const KyDbObjectId& id) const {
  const QvSelectionMembers* members = findSelectionSet(name_);
  return members && id.isValid() &&
         std::find(members->begin(), members->end(), QvKeptId(id)) != members->end();
}

bool KrxDbgSelSet::member(const int32_t entity[2]) const {
  // The casts keep the bits of both numbers: -1 becomes 0xFFFFFFFF.
  return member(QvKeptId(static_cast<uint32_t>(entity[0]), static_cast<uint32_t>(entity[1])).id());
}

void KrxDbgSelSet::highlightEntity(bool on) const {
  // The `::` is needed, since inside the class the name means this method, which takes one
  // argument.
  forEach([on](KyDbObjectId id) { ::highlightEntity(id, on); });
}

void KrxDbgSelSet::getFilterEntity(const KyArray<KyDbObjectId>& ids, const resbuf* filter,
                                   KyArray<KyDbObjectId>& passed) const {
  CQvLogicTree tree;
  // After a malformed filter `passed` stays as it was. Otherwise ids are appended to what it has.
  if (!tree.init(filter, filterLockLayer_)) return;
  // `ids` and `passed` may be the same array, so only the ids that it had at first are looked at.
  for (int32_t index = 0, count = ids.length(); index < count; ++index) {
    if (tree.isTrue(ids[index])) passed.append(ids[index]);
  }
}

KyDbObjectId KrxDbgUtils::findEntAtPoint(const KyGePoint3d& point, const resbuf* filter, double aperture,
                                         bool skipLocked) {
  KrxDbgSelSet found;
  found.pointSelect(point, filter, aperture);
  for (int index = 0; index < found.length(); ++index) {
    const auto* entity = peekAs<KyDbEntity>(found.atItem(index));
    const auto* layer = entity ? peekAs<KyDbLayerTableRecord>(entity->layerId()) : nullptr;
    // Takes the first member that qualifies. With `skipLocked` an entity whose layer can't be read
    // is passed over, just like one on a locked layer.
    if (!skipLocked || (layer && !layer->isLocked())) return found.atItem(index);
  }
  return {};
}
