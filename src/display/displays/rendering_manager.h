#pragma once

#include <array>
#include <deque>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "display/displays/display.h"
#include "foundation/scoped.h"

// What a view keeps for its renderer: which pools the last frame shows, and how. A pool of units that aren't
// clipped bears the frame's number; the others stand in the sets of their clip record.
class QvOpenGLRenderingManage {
 public:
  using Units = SpaceData::Units;
  // The places of a pool's stamps and of a clip record's sets.
  enum Way { kNormal, kSmall, kStroke };
  using DrawSet = std::unordered_set<QvVBO::QvGLVBOMemPool*>;
  // In logic units.
  struct Sizes {
    double small;         // below which a unit is a mere dot
    double smallInCrowd;  // up to which an area is, among very many units
    double thinStroke, wideStroke;
  };

  // The new manager becomes the current one.
  explicit QvOpenGLRenderingManage(QvViewBase* view);
  virtual ~QvOpenGLRenderingManage();
  QvOpenGLRenderingManage(const QvOpenGLRenderingManage&) = delete;
  QvOpenGLRenderingManage& operator=(const QvOpenGLRenderingManage&) = delete;
  // The current manager; null when there is none.
  static QvOpenGLRenderingManage*& current();

  bool initRenderer(int32_t width, int32_t height);
  void resetRendererState(int32_t /*value*/, int32_t /*mode*/) { rendererState = 0; }

  // Fills the draw lists of the pools with the units whose layers are on. False when there is nothing to do.
  bool RebuildBuffers(QvDisplayHandle* display, bool onlyIfChanged);
  void ClearFrameLists();
  // Forgets the last frame, and counts the next one of this index.
  void beginFrame(SpaceData& index);
  void DrawLists(const Units& units, const Units& virtualUnits, const Units& staticObjects,
                 const Sizes& sizes);

  uint16_t frameNumber() const { return frameNumber_; }
  // The pools that show what a clip record cuts. Null for a record that the frame hasn't met.
  static const DrawSet* drawSet(const QvClipPoints& clip, Way way) {
    return static_cast<const DrawSet*>(clip.drawSets[way]);
  }

  // These are for the renderer to keep.
  QvViewBase* const view;
  std::array<std::deque<qv_cocos2d::Mat4>, 2> matrixStacks;
  qv_cocos2d::Mat4 currentMatrix;
  bool areMatricesChanged = true;
  uint16_t rendererState = 0;

 private:
  class Walk;
  struct ClipSets {
    QvShared<QvClipPoints> clip;  // may outlive its display
    std::array<DrawSet, 3> sets;
  };
  void show(const QvGraphUnit& unit, QvVBO::QvGLVBOMemPool& pool, Way way);

  std::unordered_map<const QvClipPoints*, ClipSets> clipSets_;
  uint16_t frameNumber_ = 1;
};

// Makes another manager the current one for a scope.
class QvTmpSetCurrentRenderingManage : Scoped<QvOpenGLRenderingManage*> {
 public:
  explicit QvTmpSetCurrentRenderingManage(QvOpenGLRenderingManage* manager)
      : Scoped(QvOpenGLRenderingManage::current(), manager) {}
};
