#pragma once

#include <array>
#include <span>
#include <unordered_map>
#include <vector>

#include "database/ids/object_id.h"
#include "display/units/vertex_pools.h"
#include "geometry/basics/renderer_matrix.h"

class QvClipPoints;
class QvDisplayBlockReocrdSpace;
class QvViewData;
struct QvDisplayBlockReocrdInstance;

// What a renderer gets for each instance.
struct QvInstanceRecord {
  std::array<float, 4> color, layerColor;  // red, green, blue, alpha
  qv_cocos2d::Mat4 transform;              // from the block's small coordinates to the view's
  float depth;
};
static_assert(sizeof(QvInstanceRecord) == 100);

// Instances that are drawn in one go.
struct QvInstanceBuffer {
  std::vector<QvInstanceRecord> records;
  const QvClipPoints* clip = nullptr;
  uint32_t handle = 0;  // the renderer's
};

// What draws instances. By itself it takes no records, and so nothing is drawn; a renderer overrides it.
struct QvInstanceRenderer : QvVBO::Frame {
  // Answers a handle, or 0.
  virtual uint32_t upload(std::span<const QvInstanceRecord>) { return 0; }
  virtual void drawInstances(QvVBO::QvGLVBOMemPools& pools, QvVBO::Pass pass, const QvInstanceBuffer&,
                             bool /*isVirtual*/) {
    pass == QvVBO::kNormalPass ? pools.DrawPass0(*this) : pools.DrawPass2(*this);
  }
};

// The instances of one block that a frame shows: those whose layer is on, or the others, of which only what
// isn't on layer "0" is seen.
class QvBlockInstanceDrawSet {
 public:
  using Instances = std::vector<const QvDisplayBlockReocrdInstance*>;
  enum Mode : uint8_t { kOnLayer, kOffLayer };
  struct Buffers {
    QvInstanceBuffer unclipped;
    std::unordered_map<const QvClipPoints*, QvInstanceBuffer> clipped;
  };
  QvBlockInstanceDrawSet(const QvDisplayBlockReocrdSpace& space, Mode mode) : space_(space), mode_(mode) {}

  void Reset();
  // Turn the lists `visible` and `small` into records. Those of highlighted instances of both lists gather in
  // `virtualRecords`. More than 200 clips are too many, and then nothing is clipped.
  void PackVisible(const QvViewData& view, uint32_t backgroundMode);
  void PackSmall(const QvViewData& view, uint32_t backgroundMode);
  void AddInstanceRecord(const KyGeMatrix3d& toSmall, const QvDisplayBlockReocrdInstance& instance,
                         Buffers& buffers, uint32_t backgroundMode) const;
  void Draw(QvInstanceRenderer& renderer, const QvViewData& view, uint32_t backgroundMode,
            KyDbObjectId layerZero);

  Instances visible, small;
  Buffers visibleRecords, smallRecords, virtualRecords;

 private:
  void pack(const Instances& instances, Buffers& buffers, const QvViewData& view, uint32_t backgroundMode);

  const QvDisplayBlockReocrdSpace& space_;
  const Mode mode_;
};
