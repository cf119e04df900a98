#pragma once

#include <cstddef>
#include <functional>
#include <vector>

#include "database/objects/descent.h"
#include "database/objects/entity.h"
#include "database/objects/writable.h"

// Entities that belong to another one, in their order: attributes, or what shows an object without a shape of
// its own. They stand in a drawing but in no block. While their owner is in no drawing they have no owner id,
// and they are erased when it is deleted there.
class QvOwnedEntities {
 public:
  static constexpr size_t kMost = 65535;  // that files hold

  explicit QvOwnedEntities(const KyDbObjectImp& owner) : owner_(owner) {}
  ~QvOwnedEntities();
  QvOwnedEntities(const QvOwnedEntities&) = delete;
  QvOwnedEntities& operator=(const QvOwnedEntities&) = delete;

  // Erased ones too. None once their drawing is gone.
  const std::vector<KyDbObjectId>& ids() const;

  // Keeps those of the class that stand in the owner's drawing, and makes them the owner's.
  void assign(std::vector<KyDbObjectId> ids, const KyRxClass* itsClass = KyDbEntity::desc());
  // An entity in no drawing joins the owner's and stays open; eNoDatabase when the owner has none.
  // eInvalidInput for null, for an entity of another drawing or owner, and when the list is full.
  Kyad::ErrorStatus add(KyDbEntity* entity);
  void clear() { ids_.clear(); }
  // The owner has an id now.
  void claim() const;

  // Calls `use` with each live entity, without an open. False, and nothing done, inside another visit of the
  // same owner and when that lies too deep.
  template <class Use>
  bool each(Use use) const {
    if (ids().empty()) return true;
    const QvDescent descent(*owner_.object());
    for (size_t i = 0; descent && i < ids_.size(); ++i) {
      if (auto* entity = peekLive<KyDbEntity>(ids_[i])) use(*entity);
    }
    return static_cast<bool>(descent);
  }
  // The same with each one open for write. Those of an owner in no drawing are no part of one: nobody hears
  // of their changes.
  void change(const std::function<void(KyDbEntity&)>& use) const;

  // Around all that have a box; eUnsupported when none has.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents) const;
  // Around all that they draw; see `KyDbEntity`.
  KgeBox2d wholeBox(const KyGeMatrix2d& toPlane) const;

  // Only undo files the list, and so only in a drawing.
  void fields(QvFields& f);

 private:
  void noteDrawing();

  const KyDbObjectImp& owner_;
  std::vector<KyDbObjectId> ids_;
  QvKeptId drawing_;
};

// Gives `copy` copies of all that `source` owns, however deep, and of what else its fields don't hold. They
// stand in `drawing`. With a mapping they are entered there, and what they refer to is copied too.
void qvCopyOwned(const KyDbEntity& source, KyDbEntity& copy, KyDbDatabase& drawing,
                 KyDbCloneIdMapping* mapping = nullptr);

// A copy in no drawing, with all that the entity owns. Null for a class that makes none.
std::unique_ptr<KyDbEntity> qvCloneWithOwned(const KyDbEntity& entity);

// The one way to place a copy by a matrix: it is drawn where a block reference with that matrix shows the
// source.
Kyad::ErrorStatus qvPlaceCopy(KyDbEntity& entity, const KyGeMatrix3d& transform);
