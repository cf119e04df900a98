#pragma once

#include "display/world/traits.h"
#include "display/world/world_geometry.h"
#include "foundation/scoped.h"

// For the length of a block, an entity shows those of another space. Their units are its own, as those of a
// block are its reference's, and count against the same limits.
class QvGuestDrawing {
 public:
  QvGuestDrawing(KyDbObjectId host, KyGiWorldDrawImp& draw);

  // Whether the build may still have more of them.
  static bool hasRoom();
  // Unless it is invisible, or its layer is frozen.
  void draw(KyDbEntity& guest);

 private:
  KyGiWorldDrawImp& draw_;
  KyGiSubEntityTraitsImp& traits_;
  GraphUnitOpt& options_;
  const Scoped<KyDbObjectId> entityId_;
  const QvSubEntityIdPush inPath_;
  const QvSetSubEntitys path_;
};
