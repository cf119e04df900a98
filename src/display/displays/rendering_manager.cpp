/*
 * Chooses which pools a frame shows, and in which ways. `beginFrame` drops the marks of the last
 * frame, then `DrawLists` sends all lists through one `Walk`, whose decisions end in `show`: it
 * stamps the pool, or adds it to a set of the clip record if the unit is clipped. A mark concerns
 * a whole pool, not a single unit. `RebuildBuffers` works apart from this and fills the draw lists
 * inside the pools.
 */
#include "display/displays/rendering_manager.h"

using namespace QvVBO;

// Decides for the units of one frame in which ways their pools are shown.
class QvOpenGLRenderingManage::Walk {
 public:
  Walk(QvOpenGLRenderingManage& manager, const Sizes& sizes) : manager_(manager), sizes_(sizes) {}

  void over(const Units& units) {
    // Counted before the loop and over all lists so far, so a first list of 10,001 units is a
    // crowd from its first unit on.
    visited_ += units.size();
    for (const QvGraphUnit* unit : units) {
      if (unit->kind() == QvGraphUnit::kDrawn) assign(*unit);
    }
  }

 private:
  static constexpr size_t kCrowd = 10'000, kMostSmall = 50'000;

  void assign(const QvGraphUnit& unit) {
    // The longer side decides, so a long flat line is no dot.
    const double size = std::max(unit.width, unit.height);
    if (const Range* line = unit.pooledLine()) {
      return size < sizes_.small ? showSmall(unit, line) : manager_.show(unit, *line->pool, kNormal);
    }
    const QvVBOObject* first = unit.containers();
    if (!first) return;
    const bool mayBeSmall = !unit.has(QvGraphUnit::kNeverSmall);
    // A dot needs only the first container; the rest of the chain is skipped.
    if (mayBeSmall && size < sizes_.small) return showSmall(unit, first->range());
    // In a crowd even larger areas shrink to dots. One that is marked `kNeverSmall` asks for no
    // pool at all here.
    if (unit.has(QvGraphUnit::kArea) && visited_ > kCrowd && sizes_.smallInCrowd > 0 &&
        size <= sizes_.smallInCrowd) {
      // A stamp costs nothing.
      if (mayBeSmall) showSmall(unit, first->range(), !unit.clip);
      return;
    }
    for (const QvVBOObject* container = first; container; container = container->next.get()) {
      if (container->range()) showWhole(unit, *container, *container->range()->pool);
    }
  }

  void showSmall(const QvGraphUnit& unit, const Range* range, bool isBeyondLimit = false) {
    // Past the limit only unclipped areas of a crowd still get through, since the others may cost
    // an insertion into a set.
    if (!range || (small_ >= kMostSmall && !isBeyondLimit)) return;
    ++small_;
    manager_.show(unit, *range->pool, kSmall);
  }

  // Thin triangles would vanish without their strokes.
  void showWhole(const QvGraphUnit& unit, const QvVBOObject& container, QvGLVBOMemPool& pool) {
    constexpr int32_t kAlwaysStroked = -2;
    const int32_t width = pool.set.type == _qvV3F_TRIANGLE ? container.GetStrokeWidth() : 0;
    // With thinStroke 3 and wideStroke 10, a width of 2 shows strokes only, 5 shows strokes and
    // triangles, and 20 triangles only.
    const bool isThin = width >= 1 && width < sizes_.thinStroke;
    const bool isNarrow = width >= 1 && width > sizes_.thinStroke && width < sizes_.wideStroke;
    if (isThin || isNarrow || width == kAlwaysStroked) manager_.show(unit, pool, kStroke);
    if (!isThin) manager_.show(unit, pool, kNormal);
  }

  QvOpenGLRenderingManage& manager_;
  const Sizes sizes_;
  size_t visited_ = 0, small_ = 0;
};

QvOpenGLRenderingManage::QvOpenGLRenderingManage(QvViewBase* view)
    : view(view), currentMatrix(matrixToFloat(KyGeMatrix3d::kIdentity)) {
  current() = this;
}

QvOpenGLRenderingManage::~QvOpenGLRenderingManage() {
  // Clip records are shared and may live on, so their pointers into `clipSets_` have to be cleared
  // first.
  ClearFrameLists();
  if (current() == this) current() = nullptr;
}

QvOpenGLRenderingManage*& QvOpenGLRenderingManage::current() {
  static QvOpenGLRenderingManage* manager = nullptr;
  return manager;
}

bool QvOpenGLRenderingManage::initRenderer(int32_t, int32_t) {
  constexpr uint16_t kFirstState = 0xEFFF;
  for (auto& stack : matrixStacks) stack = {matrixToFloat(KyGeMatrix3d::kIdentity)};
  areMatricesChanged = true;
  rendererState = kFirstState;
  return true;
}

bool QvOpenGLRenderingManage::RebuildBuffers(QvDisplayHandle* display, bool onlyIfChanged) {
  constexpr uint64_t kMostBytesForAllPasses = 160 << 20;
  if (!display || (onlyIfChanged && !display->index.IsPoolsNeedUpdate())) return false;
  SpaceData& index = display->index;
  index.writePendingVertices();
  index.ReleasePoolsMemory(onlyIfChanged);
  uint64_t bytes = 0;
  index.CountPoolVertices(bytes);
  // Above this size only the first pass is filled for each unit, and the pools are told so at the
  // end.
  const bool isSmallEnough = bytes <= kMostBytesForAllPasses;

  Units units;
  index.GetAllDrawnUnits(units);
  for (const QvGraphUnit* unit : units) {
    if (unit->isHidden()) continue;
    const auto fill = [&](Pass pass) {
      updateGraphUnitDrawLists(*unit, onlyIfChanged, pass, unit->clip ? unit->clip->id : 0);
    };
    fill(unit->has(QvGraphUnit::kVirtual) ? kVirtualPass : kNormalPass);
    if (!isSmallEnough) continue;
    fill(kOneIndexPass);
    fill(kStrokePass);
  }
  index.SetPoolsDrawState(onlyIfChanged, isSmallEnough);
  return true;
}

void QvOpenGLRenderingManage::ClearFrameLists() {
  // The records point into the sets that the next line destroys. The entry's own reference keeps
  // each record alive until then.
  for (auto& [key, entry] : clipSets_) entry.clip->drawSets = {};
  clipSets_.clear();
}

void QvOpenGLRenderingManage::beginFrame(SpaceData& index) {
  constexpr uint16_t kLastFrame = 65530;
  ClearFrameLists();
  // After frame 65530 the count starts again at 1. Without the reset, a stamp left from the
  // earlier frame 1 would pass for a new one.
  if (++frameNumber_ > kLastFrame) {
    index.resetPoolFrameStamps();
    frameNumber_ = 1;
  }
  index.resetClipFrameState();
}

void QvOpenGLRenderingManage::DrawLists(const Units& units, const Units& virtualUnits,
                                        const Units& staticObjects, const Sizes& sizes) {
  Walk walk(*this, sizes);
  for (const Units* list : {&units, &virtualUnits, &staticObjects}) walk.over(*list);
}

void QvOpenGLRenderingManage::show(const QvGraphUnit& unit, QvGLVBOMemPool& pool, Way way) {
  if (!unit.clip) {
    pool.frameStamps[way] = frameNumber_;
    return;
  }
  std::array<void*, 3>& known = unit.clip->drawSets;
  if (!known[way]) {
    ClipSets& entry = clipSets_[unit.clip.get()];
    entry.clip = unit.clip;
    // The order must be that of `Way`. All three are set together, so testing one is enough, and
    // they stay valid while the map grows, since its nodes don't move.
    known = {&entry.sets[kNormal], &entry.sets[kSmall], &entry.sets[kStroke]};
  }
  static_cast<DrawSet*>(known[way])->insert(&pool);
}
