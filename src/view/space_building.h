#pragma once

#include <exception>
#include <utility>
#include <vector>

#include "display/appearance/build_limits.h"
#include "display/builders/unit_options.h"
#include "display/world/entity_drawing.h"
#include "foundation/scoped.h"

// Fills a display with what a block shows. A build has three steps: the display is emptied, a `QvDrawingPass`
// runs each entity that shows through world draw, and the display remembers what was read for it, by which it
// learns later that it is stale.

// Operations that draw at once. To draw only when someone asks, see regeneration.h.
class QvBulidSpaceDataOpt {
 public:
  using ColorCallback = KyGiSubEntityTraits::ColorCallback;
  using Ids = KyArray<KyDbObjectId>;

  // Empties the display and draws the block, in the order of its list when `unsorted` and else from back to
  // front, and then the backgrounds. Where `space` is another block, attribute definitions are left out and
  // layer "0" is never frozen. With `linkUnits` the entities learn their units, and the display follows their
  // edits. `context` is that of an enclosing reference. Pointers but the display may be null. `blackWhite`
  // makes no difference. False when there is no such block.
  static bool Do(QvDisplayHandle* display, KyDbObjectId block, KyDbObjectId space, bool linkUnits,
                 CDisplayParam* context, bool, double viewScale, QvDrawTextureManager* textures,
                 int32_t drawOrderMode, const Ids* backgrounds, ColorCallback colorCallback, bool unsorted,
                 bool blackWhite);
  // Draws the block as `Do` does, but always from back to front.
  static bool SortDo(QvDisplayHandle* display, KyDbObjectId block, KyDbObjectId space, bool linkUnits,
                     CDisplayParam* context, bool, double viewScale, QvDrawTextureManager* textures,
                     int32_t drawOrderMode, const Ids* backgrounds, ColorCallback colorCallback,
                     bool blackWhite);
  // Empties the display, and draws only the listed entities of the block.
  static bool DoEntitys(QvDisplayHandle* display, Ids entities, const KyDbObjectId& block,
                        const KyDbObjectId& space, bool linkUnits, double linetypeScale,
                        double viewportLinetypeScale);
  // Moves all units, after the logic coordinates have moved.
  static bool DoRebuildSearchSpace(QvDisplayHandle* display, const KyGeMatrix2d& matrix);

  // Gives the entities of all blocks new draw orders; see `reconstructionOrderDraw`.
  static bool ReconstructionOrderDraw(KyDbDatabase* database);
  // Whether a viewport of the block names a layer that is frozen in it.
  static bool IsViewportHaveFreezeLaye(const KyDbObjectId& block);
};

// What one build is to draw, and how.
struct QvSpaceBuild {
  KyDbObjectId block, space;
  QvBuildSettings settings;
  bool linksUnits = true, isSorted = false;
  CDisplayParam* context = nullptr;
  const QvBulidSpaceDataOpt::Ids* backgrounds = nullptr;
  QvBulidSpaceDataOpt::ColorCallback colorCallback = nullptr;
};
// Empties the display and draws a block into it. False when there is no such block.
bool buildSpace(QvDisplayHandle& display, const QvSpaceBuild& build);

// Says for each display whether it is built in three dimensions.
class QvSpaceBuildPolicy {
 public:
  virtual bool is3d(const QvDisplayHandle* = nullptr) const = 0;

 protected:
  ~QvSpaceBuildPolicy() = default;
};
// The caller keeps the policy. Without one all spaces are flat.
void setSpaceBuildPolicy(const QvSpaceBuildPolicy* policy);
bool isSpaceBuiltIn3d();

// For a scope, new units are made as the policy says.
class QvTmpSetSpaceBuildMode : Scoped<QvUnitInsertion> {
 public:
  explicit QvTmpSetSpaceBuildMode(KyDbObjectId block);
};

// One pass of drawing entities into the index of a display. What they write meanwhile, the blocks of
// dimensions for instance, is no news to any display.
class QvDrawingPass {
 public:
  QvDrawingPass(QvDisplayHandle& display, KyDbDatabase& database, const QvBuildSettings& settings,
                bool linksUnits, double linetypeScale = 1);
  ~QvDrawingPass();
  static bool isRunning() { return isRunning_; }
  // For a caller that only measures, and draws nothing: for this scope too, nothing that is written is news.
  static Scoped<bool> unheard() { return {isRunning_, true}; }

  EntityWorldDrawOption& driver() { return driver_; }
  KyGiSubEntityTraitsImp& traits() { return *driver_.GetEntityTraitsImp(); }
  void draw(KyDbEntity& entity, const QvDepths& depths);
  // Draws the entity unless it is erased, invisible or on a frozen layer. A viewport only mustn't be erased.
  bool drawIfShown(KyDbEntity& entity, const QvDepths& depths, bool isLayerZeroThawed = false);

 private:
  bool isShown(const KyDbEntity& entity, bool isLayerZeroThawed);

  static inline bool isRunning_ = false;

  const int exceptionsBefore_ = std::uncaught_exceptions();
  const Scoped<bool> running_{isRunning_, true};
  const QvTmpGraphUnitCount counted_;
  const Scoped<bool> byInstance_;
  GraphUnitOptForSearchSpace options_;
  EntityWorldDrawOption driver_;
};

// Unmarks the blocks that are marked to be drawn once for all references, and answers which those were. Until
// they are marked again they are drawn in full.
std::vector<KyDbObjectId> collectInstanceBlockRecords(const KyDbDatabase* database);
// Marks blocks to be drawn once for all references.
void markBlockRecordsInstanceDraw(const std::vector<KyDbObjectId>& blocks);

// Layers with whether they were frozen before.
using QvFrozenLayers = std::vector<std::pair<KyDbObjectId, bool>>;
// Freezes layers, until `restoreViewportFrozenLayers` gets the answer. Nobody is told.
QvFrozenLayers applyViewportFrozenLayers(const std::vector<KyDbObjectId>& layers);
void restoreViewportFrozenLayers(const QvFrozenLayers& before);

// Freezes layers for a scope, as for what is seen through a viewport.
class QvTmpFreezeViewportLayers {
 public:
  explicit QvTmpFreezeViewportLayers(const std::vector<KyDbObjectId>& layers, KyGiSubEntityTraitsImp& traits);
  ~QvTmpFreezeViewportLayers() { restoreViewportFrozenLayers(before_); }
  QvTmpFreezeViewportLayers(const QvTmpFreezeViewportLayers&) = delete;
  QvTmpFreezeViewportLayers& operator=(const QvTmpFreezeViewportLayers&) = delete;

 private:
  QvFrozenLayers before_;
};
