/*
 * Draws entities of another space one by one through the host's world draw, setting traits, depths
 * and entity id anew for each.
 */
#include "entities/sheets/guest_drawing.h"

#include "display/builders/unit_options.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"

QvGuestDrawing::QvGuestDrawing(KyDbObjectId host, KyGiWorldDrawImp& draw)
    : draw_(draw),
      traits_(*draw.subEntityTraitsImp()),
      options_(*draw.GetGeometry()->GetGraphUnitOpt()),
      host_(traits_.depths()),
      entityId_(options_.entityId, options_.entityId),
      inPath_(&traits_, host),
      path_(&traits_, options_.NewSubEntityPath(traits_.subEntityIds())) {}

bool QvGuestDrawing::hasRoom() { return canAddLine() && canAddTextUnit(); }

void QvGuestDrawing::draw(KyDbEntity& guest, const QvSpaceStack& stack) {
  addLineCount(1);
  if (guest.visibility() != KyDb::kVisible || traits_.isLayerFrozen(guest.layerId())) return;
  if (KyDbText::cast(&guest) || KyDbMText::cast(&guest)) countTextUnit();
  traits_.setFromEntity(&guest, true, false);
  // The host's depths were read in the constructor, so a guest is placed within them, not within
  // those of the guest before it.
  traits_.setDepths(host_.within(stack.shareOf(guest)));
  options_.entityId = guest.objectId();
  guest.worldDraw(&draw_);
}
