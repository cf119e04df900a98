#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "geometry/basics/values.h"
#include "platform/large_pages.h"
#include "platform/object_memory.h"

// Where the vertices of a display lie: next to each other where they look alike, so that a renderer draws
// thousands at once.
//
//   PoolRegistry         all of one display
//     QvGLVBOMemPools    those of one vertex type, layer and colour
//       QvGLVBOMemPool   up to 20,480 of these that have one line width
//         Range          those of one container, or of one plain line
//
// x and y are doubles in small coordinates, but offsets, sizes and limits count the bytes that a renderer
// would get, which are floats throughout.
namespace QvVBO {

enum VertexType : uint8_t {
  _qvV3F_LINE,
  _qvV3F_LINE_FILL,
  _qvV3F_POINT,
  _qvV3F_TRIANGLE,
  _qvV3F_T2F,    // with u and v
  _qvV3F_XLINE,  // with a direction and a kind
};
inline constexpr size_t kVertexTypes = 6;

struct VertexFormat {
  uint8_t stride, primitive, drawMode;
};
inline constexpr VertexFormat kVertexFormats[kVertexTypes] = {{12, 2, 1}, {12, 5, 0}, {12, 6, 1},
                                                              {12, 4, 1}, {20, 7, 1}, {28, 8, 1}};
inline constexpr uint32_t kPoolVertices = 20480;  // the most that a pool takes
inline constexpr size_t kLineWeightBuckets = 24;

// A colour word has red, green and blue in bits 0 to 23, its type in the next two, and alpha in the last six.
constexpr uint32_t colorTypeOf(uint32_t word) { return word >> 24 & 3; }
constexpr uint32_t colorWordOf(uint32_t argb, uint32_t type) {
  return (argb >> 24) * 63 / 255 << 26 | type << 24 | (argb & 0xFFFFFF);
}

// The draw lists of a pool: units as usual, highlighted ones, units as mere dots, and strokes of triangles.
enum Pass : uint32_t { kNormalPass, kVirtualPass, kOneIndexPass, kStrokePass };

// Vertices in a pool. The places hold until the next reservation there.
struct Vertices {
  std::span<KyGePoint2d> places;
  float* others = nullptr;  // for each vertex its depth, and what its type adds
  uint32_t othersEach = 0;

  explicit operator bool() const { return !places.empty(); }
  float* othersOf(size_t vertex) const { return others + vertex * othersEach; }
};

class QvGLVBOMemPool;

// One reservation. It stays at its address when the pool moves the vertices.
struct Range : platform::InObjectMemory {
  QvGLVBOMemPool* pool = nullptr;  // null once released
  uint32_t first = 0, count = 0;   // vertices

  inline Vertices vertices() const;
};

// The vertices of a pool that one pass draws. All but the indices is a renderer's to fill.
struct QvGLVAO {
  std::vector<uint16_t> indices;
  uint64_t rendererNames[2] = {};
  uint32_t drawParameters[2] = {};
  uint32_t uploadedCount = 0;
};

// What a pool hands its draw lists to. By itself it draws nothing; a renderer overrides `draw`.
struct Frame {
  enum Background { kDark, kLight, kColored };

  virtual ~Frame() = default;
  virtual void draw(const QvGLVBOMemPool&, const QvGLVAO&, uint32_t /*colorWord*/) {}

  Background background = kDark;
  bool hasContext = false;
};

struct PoolStatistics {
  uint64_t capacity = 0, used = 0, uploaded = 0;
};

class QvGLVBOMemPools;

// Up to 20,480 vertices of one type, layer, colour and line width.
class QvGLVBOMemPool {
 public:
  QvGLVBOMemPool(const QvGLVBOMemPools& set, size_t bucket, std::pmr::memory_resource* memory);
  ~QvGLVBOMemPool();
  QvGLVBOMemPool(const QvGLVBOMemPool&) = delete;
  QvGLVBOMemPool& operator=(const QvGLVBOMemPool&) = delete;

  // Null when there is no room. The pool owns the range.
  Range* allocateInPool(uint32_t count);
  void releasePoolRange(Range& range);
  // Moves the vertices together, once the holes between them are worth it.
  bool compactPool();
  Vertices verticesOf(const Range& range) {
    return {
        {places_.data() + range.first, range.count}, others_.data() + range.first * othersEach_, othersEach_};
  }
  // Takes all the memory that the pool may need, which saves moving it again and again.
  void expectToFill(size_t verticesOfARange);

  // Lists are kept for each clip record, by its id. 0 means what isn't clipped.
  void appendDrawRange(const Range& range, Pass pass, uint32_t clipId);
  void appendDrawIndices(const Range& range, std::span<const uint16_t> indices, Pass pass, uint32_t clipId);
  QvGLVAO& drawList(Pass pass, uint32_t clipId = 0) { return (clipId ? clipLists_[clipId] : lists_)[pass]; }
  void releaseDrawLists();

  bool IsTranslucent() const;
  // Hand the draw lists of these passes to a frame, without those that were never uploaded.
  void DrawPasses01(Frame& frame, uint32_t clipId);
  void DrawPass2Or0(Frame& frame, uint32_t clipId);
  void DrawPass3(Frame& frame, uint32_t clipId);
  void DrawOwnPass0(Frame& frame, uint32_t layerColor) { drawOwn(frame, kNormalPass, layerColor); }
  void DrawOwnPass2(Frame& frame, uint32_t layerColor) { drawOwn(frame, kOneIndexPass, layerColor); }
  // The set's colour word, with the present colour of the layer where it follows one.
  uint32_t resolvedColorWord() const;

  void AddStatistics(PoolStatistics& totals) const;
  uint32_t AddUsedBytes(uint64_t& total) const;
  uint32_t capacityBytes() const { return capacity_ * format().stride; }
  uint32_t usedBytes() const { return used_ * format().stride; }
  uint32_t freeBytes() const { return free_ * format().stride; }
  uint32_t smallestFailedBytes() const { return smallestFailed_ * format().stride; }
  uint32_t failureCount() const { return failures_; }
  inline const VertexFormat& format() const;

  const QvGLVBOMemPools& set;
  const float lineWidth;  // in pixels
  bool isChanged = false;
  uint32_t drawListState = 0;
  std::array<uint16_t, 3> frameStamps{};  // normal, small, stroke

 private:
  bool grow(uint32_t count);
  Range* newRange(uint32_t first, uint32_t count);
  Range* reuse(uint32_t count);
  void provide();
  void draw(Frame& frame, Pass pass, uint32_t clipId);
  void drawOwn(Frame& frame, Pass pass, uint32_t layerColor);

  std::pmr::vector<KyGePoint2d> places_;
  std::pmr::vector<float> others_;
  const uint32_t othersEach_;
  uint32_t capacity_ = 0, used_ = 0, free_ = 0, smallestFailed_ = kPoolVertices, failures_ = 0;
  std::pmr::vector<Range*> ranges_;
  std::vector<Range*> released_;  // among the others
  std::array<QvGLVAO, 4> lists_;
  std::unordered_map<uint32_t, std::array<QvGLVAO, 4>> clipLists_;
};

// The pools of one vertex type, layer and colour word, in a bucket for each line width.
class QvGLVBOMemPools {
 public:
  using Bucket = std::vector<std::unique_ptr<QvGLVBOMemPool>>;

  QvGLVBOMemPools(VertexType type, uint64_t key, uint32_t colorWord, const uint32_t* colorReference,
                  std::pmr::memory_resource* forFullPools = std::pmr::new_delete_resource())
      : type(type),
        colorWord(colorWord),
        colorReference(colorReference),
        key_(key),
        forFullPools_(forFullPools) {}

  // Takes vertices from the first pool that has room, or from a new one. Null unless the count lies between 1
  // and 20,480.
  Range* reservePoolVertices(size_t count, size_t bucket);
  // The pool that served last stands first.
  const Bucket& bucket(size_t index) const { return buckets_[index]; }
  template <class Visit>
  void forEachPool(const Visit& visit) const {
    for (const Bucket& bucket : buckets_) {
      for (const auto& pool : bucket) visit(*pool);
    }
  }

  bool IsChanged() const;
  void ResetDrawState();
  void SetDrawState(bool /*onlyChanged*/, bool /*isSmallEnough*/) {}
  void ReleaseDrawMemory(bool onlyChanged);
  void ClearDrawLists();
  void DrawPass0(Frame& frame);
  void DrawPass2(Frame& frame);
  void AddStatistics(PoolStatistics& totals) const;
  void AddUsedBytes(uint64_t& total) const;
  uint64_t GetKey() const { return key_; }
  // No range of these pools may be in use.
  void DeleteAllPools() { buckets_ = {}; }

  const VertexType type;
  const uint32_t colorWord;
  const uint32_t* const colorReference;  // the layer's colour, read when drawing
  bool awaitsVertices = false;           // arcs write theirs late

 private:
  uint32_t layerColor() const;

  const uint64_t key_;
  std::pmr::memory_resource* const forFullPools_;
  std::array<Bucket, kLineWeightBuckets> buckets_;
};

// One class serves all vertex types, so each is its own base.
using QvGLVBOMemPoolBase = QvGLVBOMemPool;
using QvGLVBOMemPoolsBase = QvGLVBOMemPools;

// Draw all pools of a block for its instances. Always true; nothing is drawn without a renderer's context.
bool drawInstancePoolSetsPass0(Frame& frame, std::span<const std::unique_ptr<QvGLVBOMemPools>> sets);
bool drawInstancePoolSetsPass2(Frame& frame, std::span<const std::unique_ptr<QvGLVBOMemPools>> sets);

// All pool sets of one display.
class PoolRegistry {
 public:
  // A set keeps the colour reference that it was made with.
  QvGLVBOMemPools& getPoolSet(VertexType type, uint64_t key, uint32_t colorWord,
                              const uint32_t* colorReference) {
    QvGLVBOMemPools*& last = last_[type];
    if (!last || last->GetKey() != key || last->colorWord != colorWord)
      last = &find(type, key, colorWord, colorReference);
    return *last;
  }
  // In the order of their making.
  const std::vector<std::unique_ptr<QvGLVBOMemPools>>& sets() const { return sets_; }
  // Deletes all pools. No range of theirs may be in use.
  void clear();

 private:
  QvGLVBOMemPools& find(VertexType type, uint64_t key, uint32_t colorWord, const uint32_t* colorReference);

  std::pmr::monotonic_buffer_resource forFullPools_{platform::largePages()};
  std::vector<std::unique_ptr<QvGLVBOMemPools>> sets_;
  std::map<std::tuple<VertexType, uint64_t, uint32_t>, QvGLVBOMemPools*> byKey_;
  std::array<QvGLVBOMemPools*, kVertexTypes> last_{};
};

Vertices Range::vertices() const { return pool->verticesOf(*this); }
const VertexFormat& QvGLVBOMemPool::format() const { return kVertexFormats[set.type]; }

}  // namespace QvVBO
