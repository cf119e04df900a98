#pragma once

#include "display/world/traits.h"
#include "display/world/world_geometry.h"

// Runs entities through world draw into graph units, for the length of one pass.
class EntityWorldDrawOption {
 public:
  // With `keepUnits` each entity is linked to its units. The two ids and the flag make no difference.
  EntityWorldDrawOption(GraphUnitOpt* options, KyDbDatabase* database, bool keepUnits, KyDbObjectId = {},
                        KyDbObjectId = {}, double linetypeScaleFactor = 1, bool = false,
                        QvDrawTextureManager* textures = nullptr, KyGiRegenType regenType = kForDisplay,
                        int32_t flags = 0);
  virtual ~EntityWorldDrawOption() = default;
  EntityWorldDrawOption(const EntityWorldDrawOption&) = delete;
  EntityWorldDrawOption& operator=(const EntityWorldDrawOption&) = delete;

  KyGiWorldDraw* GetWorldDraw() { return &draw_; }
  KyGiSubEntityTraitsImp* GetEntityTraitsImp() { return &traits_; }

  // Selections find the units under `owner`, by default the entity itself.
  void WorldDraw(KyDbEntity* entity, KyDbObjectId owner = {});
  void WorldDrawForBackground(KyDbEntity* entity);
  // Draws the entity with `drawOrder` in place of its own, and raises that to the largest one that was used.
  void WorldDraw_DrawOrder(KyDbEntity* entity, KyDbObjectId owner, double& drawOrder);

  // For units that belong to no entity: begin once, and then draw with the traits as they are.
  void InitTempWordDraw() { begin({}, {}); }
  void TempWorldDraw(KyDbEntity* entity) { entity->worldDraw(&draw_); }

 private:
  void begin(KyDbObjectId entity, KyDbObjectId owner);
  void drawAndLink(KyDbEntity& entity);

  GraphUnitOpt* options_;
  KyGiWorldGeometryImp geometry_;
  KyGiSubEntityTraitsImp traits_;
  KyGiWorldDrawImp draw_;
  bool keepsUnits_;
};
