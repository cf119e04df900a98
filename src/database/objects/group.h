#pragma once

#include <memory>
#include <set>
#include <vector>

#include "database/objects/object_pointer.h"
#include "geometry/basics/array.h"

class KyDbEntity;
class KyDbGroupIterator;

// Entities that are selected and handled together. Each member stands there once, in the order in which the
// entities were created. A member may be erased or gone.
class KyDbGroup : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbGroup)
  // An anonymous group.
  KyDbGroup() : isAnonymous_(true) {}
  explicit KyDbGroup(const QvStringA& name, bool selectable = true)
      : name_(name), isSelectable_(selectable) {}

  const char* name() const { return name_.c_str(); }
  // Gives a copy, which the caller releases with `Qv::kyutDelString`.
  Kyad::ErrorStatus getName(char*& name) const;
  // Doesn't change the key under which the drawing's dictionary has the group.
  Kyad::ErrorStatus setName(const QvStringA& name) { return store(name_, name); }
  const char* description() const { return description_.c_str(); }
  Kyad::ErrorStatus setDescription(const QvStringA& text) { return store(description_, text); }
  bool isSelectable() const { return isSelectable_; }
  Kyad::ErrorStatus setSelectable(bool selectable) { return store(isSelectable_, selectable); }
  bool isAnonymous() const { return isAnonymous_; }
  Kyad::ErrorStatus setAnonymous(bool anonymous) { return store(isAnonymous_, anonymous); }

  Kyad::ErrorStatus append(KyDbObjectId id);
  Kyad::ErrorStatus append(const KyArray<KyDbObjectId>& ids);
  Kyad::ErrorStatus clear() override;  // removes all members
  bool has(KyDbObjectId id) const;
  bool has(const KyDbEntity* entity) const;
  bool isNotAccessible() const { return false; }
  uint32_t numEntities() const { return static_cast<uint32_t>(members().size()); }
  // Adds the live members to the container, and answers its size.
  uint32_t allEntityIds(KyArray<KyDbObjectId>& ids) const;
  uint32_t allEntityIds(std::set<KyDbObjectId>& ids) const;
  // The caller deletes it.
  [[nodiscard]] KyDbGroupIterator* newIterator() const;

  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;

 private:
  friend class KyDbGroupIterator;
  const std::vector<KyDbObjectId>& members() const;
  void fields(QvFields& f);

  QvStringA description_, name_;
  // New members are appended, and sorted in only when someone asks. While a file is read, all members are
  // null ids that get their values later, so this must not drop them as doubles.
  mutable std::vector<KyDbObjectId> members_;
  mutable size_t inOrder_ = 0;  // how many of them, from the first on, are sorted and without doubles
  bool isSelectable_ = true, isAnonymous_ = false;
};

// Walks the members that the group had when the iterator was made.
class KyDbGroupIterator {
 public:
  explicit KyDbGroupIterator(const KyDbGroup* group) : members_(group->members()) {}

  bool done() const { return place_ >= members_.size(); }
  bool next() {
    ++place_;
    return true;
  }
  KyDbObjectId objectId() const { return done() ? KyDbObjectId() : members_[place_]; }
  // eInvalidInput at the end, eMemberNotOpened for a member that is erased, gone or no T.
  template <class T>
  Kyad::ErrorStatus getObject(T*& object, KyDb::OpenMode mode = KyDb::kForRead) const {
    if (done()) return Kyad::eInvalidInput;
    return openAs(object, objectId(), mode) == Kyad::eOk ? Kyad::eOk : Kyad::eMemberNotOpened;
  }

 private:
  std::vector<KyDbObjectId> members_;
  size_t place_ = 0;
};
