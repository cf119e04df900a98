#pragma once

#include <exception>
#include <utility>
#include <vector>

#include "display/appearance/build_limits.h"
#include "display/builders/unit_options.h"
#include "display/world/entity_drawing.h"
#include "foundation/scoped.h"

// Fills a display with what a block shows. All of these draw at once.
class QvBulidSpaceDataOpt {
 public:
  using ColorCallback = KyGiSubEntityTraits::ColorCallback;
  using Ids = KyArray<KyDbObjectId>;

  // Empties the display and draws the block, in the order of its list when `unsorted` and else from back to
  // front, and then the backgrounds. Where `space` is another block, attribute definitions are left out and
  // layer "0" is never frozen. With `linkUnits` the entities learn their units, and the display follows their
  // edits. `context` is that of an enclosing reference. Pointers but the display may be null. False when
  // there is no such block.
  static bool Do(QvDisplayHandle* display, KyDbObjectId block, KyDbObjectId space, bool linkUnits,
                 CDisplayParam* context, bool, double viewScale, QvDrawTextureManager* textures,
                 int32_t drawOrderMode, const Ids* backgrounds, ColorCallback colorCallback, bool unsorted,
                 bool blackWhite);
  // Always from back to front, and without giving the blocks' entities new draw orders first.
  static bool SortDo(QvDisplayHandle* display, KyDbObjectId block, KyDbObjectId space, bool linkUnits,
                     CDisplayParam* context, bool, double viewScale, QvDrawTextureManager* textures,
                     int32_t drawOrderMode, const Ids* backgrounds, ColorCallback colorCallback,
                     bool blackWhite);
  // The same for the listed entities of the block.
  static bool DoEntitys(QvDisplayHandle* display, Ids entities, const KyDbObjectId& block,
                        const KyDbObjectId& space, bool linkUnits, double linetypeScale,
                        double viewportLinetypeScale);
  // Moves all units, after the logic coordinates have moved.
  static bool DoRebuildSearchSpace(QvDisplayHandle* display, const KyGeMatrix2d& matrix);

  // See `reconstructionOrderDraw`, for all blocks.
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
// `Do` without new draw orders: it changes nothing of the drawing.
bool buildSpace(QvDisplayHandle& display, const QvSpaceBuild& build);

// Says for each display whether it is built in three dimensions.
class QvSpaceBuildPolicy {
 public:
  virtual bool is3d(const QvDisplayHandle* = nullptr) const = 0;

 protected:
  ~QvSpaceBuildPolicy() = default;
};
// Not owned. Without one all spaces are flat.
void setSpaceBuildPolicy(const QvSpaceBuildPolicy* policy);
bool isSpaceBuiltIn3d();

// Units are made as the policy says, for the length of a block.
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
  // The same for who only measures: nothing that is written meanwhile is news.
  static Scoped<bool> unheard() { return {isRunning_, true}; }

  EntityWorldDrawOption& driver() { return driver_; }
  KyGiSubEntityTraitsImp& traits() { return *driver_.GetEntityTraitsImp(); }
  // Neither erased, invisible nor frozen; viewports need only be there.
  bool isShown(const KyDbEntity& entity, bool isLayerZeroThawed = false);
  // With its own draw order unless one is given.
  void draw(KyDbEntity& entity, double* drawOrder = nullptr);

 private:
  static inline bool isRunning_ = false;

  const int exceptionsBefore_ = std::uncaught_exceptions();
  const Scoped<bool> running_{isRunning_, true};
  const QvTmpGraphUnitCount counted_;
  const Scoped<bool> byInstance_;
  GraphUnitOptForSearchSpace options_;
  EntityWorldDrawOption driver_;
};

// Blocks that are drawn by instance are drawn in full from the first of these to the second.
std::vector<KyDbObjectId> collectInstanceBlockRecords(const KyDbDatabase* database);
void markBlockRecordsInstanceDraw(const std::vector<KyDbObjectId>& blocks);

// Layers are frozen from the first of these to the second. Nobody is told.
using QvFrozenLayers = std::vector<std::pair<KyDbObjectId, bool>>;
QvFrozenLayers applyViewportFrozenLayers(const std::vector<KyDbObjectId>& layers);
void restoreViewportFrozenLayers(const QvFrozenLayers& before);

// The same for the length of a block.
class QvTmpFreezeViewportLayers {
 public:
  explicit QvTmpFreezeViewportLayers(const std::vector<KyDbObjectId>& layers, KyGiSubEntityTraitsImp& traits);
  ~QvTmpFreezeViewportLayers() { restoreViewportFrozenLayers(before_); }
  QvTmpFreezeViewportLayers(const QvTmpFreezeViewportLayers&) = delete;
  QvTmpFreezeViewportLayers& operator=(const QvTmpFreezeViewportLayers&) = delete;

 private:
  QvFrozenLayers before_;
};
