#pragma once

#include "display/displays/space_stack.h"
#include "display/world/traits.h"
#include "display/world/world_geometry.h"
#include "foundation/scoped.h"

// Lets one entity, the host, show entities of another space for a scope, as a layout viewport does with those
// of the model. Selections find their units as the host, and they count against the limits of what blocks may
// hold.
class QvGuestDrawing {
 public:
  QvGuestDrawing(KyDbObjectId host, KyGiWorldDrawImp& draw);

  // Whether the display has room for more guests.
  static bool hasRoom();
  // Draws a guest, unless it is invisible or its layer is frozen. Guests lie on each other as in the stack of
  // their own space, and all of them where the host lies.
  void draw(KyDbEntity& guest, const QvSpaceStack& stack);

 private:
  KyGiWorldDrawImp& draw_;
  KyGiSubEntityTraitsImp& traits_;
  GraphUnitOpt& options_;
  const QvDepths host_;
  const Scoped<KyDbObjectId> entityId_;
  const QvSubEntityIdPush inPath_;
  const QvSetSubEntitys path_;
};
