/*
 * Keeps a group's members as a list of ids that is put in order only when it is needed. `append`
 * just adds at the end, and `members`, through which the queries and the iterator go, sorts the
 * new ones in and drops doubles. `inOrder_` tells how far the sorted part reaches, so code that
 * empties or refills the list must set it back to 0. `fields` serves reading and writing alike, so
 * both keep the same order of values.
 */
#include "database/objects/group.h"

#include <algorithm>

#include "database/objects/entity.h"
#include "database/values/memory_filer.h"

namespace {

// Passes over erased members and those that are no entity. They stay in the list, so `numEntities`
// can be larger than the number found here.
template <class Add>
void eachLiveEntity(const std::vector<KyDbObjectId>& members, Add add) {
  for (KyDbObjectId id : members) {
    if (!id.isObjectEraseSataus() && peekAs<KyDbEntity>(id)) add(id);
  }
}

}  // namespace

Kyad::ErrorStatus KyDbGroup::getName(char*& name) const { return Qv::kyutNewString(name_.c_str(), name); }

const std::vector<KyDbObjectId>& KyDbGroup::members() const {
  // With 2, 5, 9 in order and 5, 3 appended, the tail becomes 3, 5, the merge gives 2, 3, 5, 5, 9,
  // and 2, 3, 5, 9 remain, so `inOrder_` is 4.
  if (inOrder_ < members_.size()) {
    const auto middle = members_.begin() + static_cast<ptrdiff_t>(inOrder_);
    std::sort(middle, members_.end());
    std::inplace_merge(members_.begin(), middle, members_.end());
    members_.erase(std::unique(members_.begin(), members_.end()), members_.end());
    inOrder_ = members_.size();
  }
  return members_;
}

Kyad::ErrorStatus KyDbGroup::append(KyDbObjectId id) {
  assertWriteEnabled();
  members_.push_back(id);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbGroup::append(const KyArray<KyDbObjectId>& ids) {
  assertWriteEnabled();
  members_.insert(members_.end(), ids.begin(), ids.end());
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbGroup::clear() {
  assertWriteEnabled();
  members_.clear();
  inOrder_ = 0;
  return Kyad::eOk;
}

bool KyDbGroup::has(KyDbObjectId id) const {
  // The first call of `members` does any sorting and the second changes nothing, so both iterators
  // fit the same list.
  return std::binary_search(members().begin(), members().end(), id);
}

bool KyDbGroup::has(const KyDbEntity* entity) const {
  return entity && !entity->isNewObject() && has(entity->objectId());
}

uint32_t KyDbGroup::allEntityIds(KyArray<KyDbObjectId>& ids) const {
  eachLiveEntity(members(), [&ids](KyDbObjectId id) { ids.append(id); });
  return static_cast<uint32_t>(ids.length());
}

uint32_t KyDbGroup::allEntityIds(std::set<KyDbObjectId>& ids) const {
  eachLiveEntity(members(), [&ids](KyDbObjectId id) { ids.insert(id); });
  return static_cast<uint32_t>(ids.size());
}

KyDbGroupIterator* KyDbGroup::newIterator() const { return new KyDbGroupIterator(this); }

void KyDbGroup::fields(QvFields& f) {
  f.String(description_);
  f.Boolean(isSelectable_);
  f.String(name_);
  f.Boolean(isAnonymous_);
  // `QvFileRelpaceIdFilter` gives the members that were read from a file their ids, one by one, so here they
  // must not be sorted.
  if (!f.reading() && !dynamic_cast<QvFileRelpaceIdFilter*>(&f.filer())) members();
  // Counted after `members` has dropped doubles, so the number written matches the ids that
  // follow.
  auto count = static_cast<int32_t>(members_.size());
  f.Long(count);
  if (!f.reading()) {
    for (KyDbObjectId& id : members_) f.HardPointerId(id);
    return;
  }
  members_.clear();
  inOrder_ = 0;
  // The count is only an upper limit: reading also ends when the next value is no hard pointer. A
  // negative count gives no members.
  for (; count > 0 && f.filer().nextIs(KyDbDwgFiler::Value::kHardPointerId); --count) {
    KyDbObjectId id;
    f.HardPointerId(id);
    if (f.status() != Kyad::eOk) return;
    members_.push_back(id);
  }
}

// The fields of `KyDbObject` are filed for undo only. All other filers get a group's own fields alone.

Kyad::ErrorStatus KyDbGroup::dwgInFields(KyDbDwgFiler* filer) {
  assertWriteEnabled();
  const bool isUndo = filer->filerType() == KyDb::kUndoFiler;
  QvFields f(*filer, QvFields::kRead, isUndo ? KyDbObject::dwgInFields(filer) : Kyad::eOk);
  fields(f);
  return f.status();
}

Kyad::ErrorStatus KyDbGroup::dwgOutFields(KyDbDwgFiler* filer) const {
  const bool isUndo = filer->filerType() == KyDb::kUndoFiler;
  QvFields f(*filer, QvFields::kWrite, isUndo ? KyDbObject::dwgOutFields(filer) : Kyad::eOk);
  const_cast<KyDbGroup*>(this)->fields(f);  // writing changes nothing
  return f.status();
}
