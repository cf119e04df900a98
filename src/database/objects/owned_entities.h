#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <vector>

#include "database/objects/descent.h"
#include "database/objects/entity.h"
#include "database/objects/writable.h"

// The entities that belong to another entity, such as the attributes of a block reference. They are in a
// drawing, but not in a block.
//
// The owner itself may not be in a drawing yet. Then its entities have no owner id, and are erased when it is
// deleted.
class QvOwnedEntities {
 public:
  static constexpr size_t kMost = 65535;  // files have 16 bits for the number

  explicit QvOwnedEntities(const KyDbObjectImp& owner) : owner_(owner) {}
  ~QvOwnedEntities();
  QvOwnedEntities(const QvOwnedEntities&) = delete;
  QvOwnedEntities& operator=(const QvOwnedEntities&) = delete;

  // All of them, also erased ones. Empty when their drawing has ended.
  const std::vector<KyDbObjectId>& ids() const;
  // Good until an object is erased or the list changes.
  const std::vector<KyDbObjectId>& liveIds() const;

  // Replaces the list. Ids that aren't of the class or not in the owner's drawing are left out.
  void assign(std::vector<KyDbObjectId> ids, const KyRxClass* itsClass = KyDbEntity::desc());
  // Appends an entity. A new one is added to the owner's drawing and stays open; eNoDatabase when the owner
  // isn't in a drawing. eInvalidInput for null, for an entity of another drawing or owner, and when the list
  // is full.
  Kyad::ErrorStatus add(KyDbEntity* entity);
  void clear() {
    ids_.clear();
    live_.reset();
  }
  // Tells all entities the owner's id. To be called when the owner has got one.
  void claim() const;

  // Calls `use` with each live entity, without an open. False, and nothing done, when an `each` of the same
  // owner is already running, or too many of other owners.
  template <class Use>
  bool each(Use use) const {
    if (ids().empty()) return true;
    const QvDescent descent(*owner_.object());
    for (size_t i = 0; descent && i < ids_.size(); ++i) {
      if (auto* entity = peekLive<KyDbEntity>(ids_[i])) use(*entity);
    }
    return static_cast<bool>(descent);
  }
  // Calls `use` with each live entity, open for write. While the owner isn't in a drawing, nobody hears of
  // these changes, and undo doesn't record them.
  void change(const std::function<void(KyDbEntity&)>& use) const;

  // The box around all live entities that have one; eUnsupported when none has.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents) const;
  // The box around all that the entities draw; see `KyDbEntity::wholeBox`.
  KgeBox2d wholeBox(const KyGeMatrix2d& toPlane) const;

  // Files the list, but only for undo and only while the owner is in a drawing.
  void fields(QvFields& f);

 private:
  void noteDrawing();

  struct Live {
    uint64_t erasures;  // `KyDbObjectImp::erasures` when the list was made
    std::vector<KyDbObjectId> ids;
  };

  const KyDbObjectImp& owner_;
  std::vector<KyDbObjectId> ids_;
  mutable std::unique_ptr<Live> live_;  // null until somebody asks for it
  QvKeptId drawing_;
};

// The entity of a block to which this one belongs, or itself.
KyDbEntity& qvWholeOf(KyDbEntity& entity);

// Gives `copy` what the fields of `source` don't hold, above all copies of the entities that `source` owns,
// and of what these own in turn. The copies are added to `drawing`. With a mapping they are entered there,
// and what they refer to is copied too.
void qvCopyOwned(const KyDbEntity& source, KyDbEntity& copy, KyDbDatabase& drawing,
                 KyDbCloneIdMapping* mapping = nullptr);

// A copy that isn't in a drawing, with copies of all that the entity owns. Null for a class that makes no
// objects.
std::unique_ptr<KyDbEntity> qvCloneWithOwned(const KyDbEntity& entity);

// Moves a copy to where a block reference with that matrix would show the source. All code that places copies
// by a matrix calls this.
Kyad::ErrorStatus qvPlaceCopy(KyDbEntity& copy, const KyGeMatrix3d& transform);
