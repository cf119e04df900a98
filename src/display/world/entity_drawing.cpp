/*
 * Draws entities one at a time into graph units. For each, the shared options first get the ids
 * and lose the last unit, then the traits take the entity's look, and only then does the entity
 * draw itself through a world draw built on both. The order matters, since the traits hand the
 * owner id from the options to their callbacks.
 */
#include "display/world/entity_drawing.h"

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "display/builders/unit_options.h"

EntityWorldDrawOption::EntityWorldDrawOption(GraphUnitOpt* options, KyDbDatabase* database, bool keepUnits,
                                             KyDbObjectId, KyDbObjectId, double linetypeScaleFactor,
                                             bool flag, QvDrawTextureManager* textures,
                                             KyGiRegenType regenType, int32_t flags)
    : options_(options),
      geometry_(options),
      traits_(database, &options->display, linetypeScaleFactor, flag, textures, options),
      draw_(&geometry_, &traits_, database ? database->GetDocument() : nullptr, regenType,
            static_cast<uint16_t>(flags)),
      keepsUnits_(keepUnits) {}

void EntityWorldDrawOption::WorldDraw(KyDbEntity* entity, KyDbObjectId owner) {
  const CDisableAssertRead unchecked;
  begin(entity->objectId(), owner);
  traits_.setFromEntity(entity);
  drawAndLink(*entity);
}

void EntityWorldDrawOption::WorldDrawForBackground(KyDbEntity* entity) {
  traits_.setBackground(true);
  WorldDraw(entity);
  traits_.setBackground(false);
}

void EntityWorldDrawOption::WorldDraw_DrawOrder(KyDbEntity* entity, KyDbObjectId owner, double& drawOrder) {
  const CDisableAssertRead unchecked;
  begin(entity->objectId(), owner);
  // The entity's own order is skipped, because setDepths would count it towards the largest one,
  // which is handed back below.
  traits_.setFromEntity(entity, true, false);
  traits_.setDrawOrder(drawOrder);
  drawAndLink(*entity);
  drawOrder = std::max(drawOrder, traits_.largestDrawOrder());
}

void EntityWorldDrawOption::begin(KyDbObjectId entity, KyDbObjectId owner) {
  options_->ownerId = owner.isNull() ? entity : owner;
  options_->entityId = entity;
  // Cleared so that an entity that makes no unit is linked to null, not to the units of the one
  // before.
  options_->lastUnit = nullptr;
  options_->displayParam = nullptr;
}

void EntityWorldDrawOption::drawAndLink(KyDbEntity& entity) {
  entity.worldDraw(&draw_);
  if (keepsUnits_) entity.entityImp()->SetGraphUnit(options_->lastUnit);
}
