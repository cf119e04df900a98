#pragma once

#include <memory>
#include <span>
#include <unordered_set>
#include <vector>

#include "display/appearance/build_limits.h"
#include "display/shapes/chords.h"
#include "display/shapes/hit_tests.h"
#include "display/units/vertex_pools.h"

class QvViewData;
class SpaceData;

class QvVBOObject;
// The first container of a chain, which owns the others.
using QvVBOChain = std::unique_ptr<QvVBOObject>;

// What a vertex keeps as its depth: the draw order, or its height while a space is built in three dimensions.
inline float vertexDepth(float drawOrder, double z) {
  return unitInsertionMode == QvUnitInsertion::kStaticOnly ? static_cast<float>(z) : drawOrder;
}

// What all containers of a class have in common.
struct QvContainerKind {
  QvVBO::VertexType vertexType;
  QvVertexShape::Kind shape;
  uint8_t primitiveType;
  bool hasLineWeight, tellsDepth;
};

// What a graph unit shows: a range of vertices in a pool, in small coordinates, and how they are joined. A
// unit that shows more than one container holds has a chain of them.
//
// A container is filled in three steps, which `QvContainerChain` does for the builders:
//   QvVBOObjectAssistSetValue context(...);       the view data, depth, colour and line width to come
//   context.ReserveThroughContext(count, ...);    the range of vertices in a pool
//   WriteVerticesD(...), AdoptIndexBuffer(...);   their places, and how they are joined
//
// The `Hit` tests apply their matrix to the vertices; it may be null.
class QvVBOObject : public platform::InObjectMemory {
 public:
  // Gives the range back, and destroys the chain after it.
  virtual ~QvVBOObject();
  QvVBOObject(const QvVBOObject&) = delete;
  QvVBOObject& operator=(const QvVBOObject&) = delete;

  virtual const QvContainerKind& kind() const = 0;
  uint32_t GetPrimitiveType() const { return kind().primitiveType; }
  virtual int32_t GetStrokeWidth() const { return 0; }
  virtual void RescaleStrokeWidth(double /*factor*/) {}
  double GetFirstVertexDepth() const;

  // Takes the container's range of vertices from a pool, by the colour reference and line width of the
  // context. Nothing for a container that has its range already, or a count that no pool takes.
  QvVBO::Vertices ReserveInPool(size_t count, SpaceData& index, uint32_t colorWord, uint64_t key,
                                QvVBO::QvGLVBOMemPools*& set);
  // Write a vertex: `WriteVertexD` from the drawing's coordinates, `WriteIndexVertexD` from logic ones. The
  // view data of the context turns them into small ones.
  static void WriteVertexD(const QvVBO::Vertices& memory, size_t i, double x, double y, double z);
  static void WriteIndexVertexD(const QvVBO::Vertices& memory, size_t i, double x, double y, double z);
  // Writes all vertices of a range, from the drawing's coordinates and at one height.
  static void WriteVerticesD(const QvVBO::Vertices& memory, std::span<const KyGePoint2d> points, double z);
  static void WriteVertexF(const QvVBO::Vertices& memory, size_t i, float x, float y, float z) {
    WriteVertexD(memory, i, x, y, z);
  }
  static void WriteIndexVertexF(const QvVBO::Vertices& memory, size_t i, float x, float y, float z) {
    WriteIndexVertexD(memory, i, x, y, z);
  }
  // Takes the list of indices that joins the vertices. Only the first such list counts, and only in a
  // container that has indices.
  virtual void AdoptIndexBuffer(std::vector<uint16_t> /*indices*/) {}
  void CopyIndexBuffer(std::span<const uint16_t> indices) {
    AdoptIndexBuffer({indices.begin(), indices.end()});
  }

  // Writes the vertices of an arc, which has none until somebody wants to draw them.
  virtual void writePendingVertices() {}
  // Null while the container has no vertices.
  const QvVBO::Range* range() const { return range_; }
  virtual QvVertexShape shape() const;
  // A box, in small coordinates, that holds all that the container shows.
  virtual QvRect box() const { return QvRect::around(shape().points); }

  void UpdateDrawList(bool onlyIfChanged, QvVBO::Pass pass, uint32_t clipId);
  virtual void UpdateStrokeDrawList(bool /*onlyIfChanged*/, uint32_t /*clipId*/) {}
  void CollectPool(std::unordered_set<QvVBO::QvGLVBOMemPool*>& pools);
  void MarkPoolChanged();

  virtual bool HitCrossing(const QvRect& rect, const KyGeMatrix2d* matrix) const;
  virtual bool HitWindow(const QvRect& rect, const KyGeMatrix2d* matrix) const;
  // The fence is an open run of points.
  virtual bool HitFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const;
  virtual bool HitPoint(double x, double y, double tolerance, const KyGeMatrix2d* matrix) const;
  // The polygon is a ring, whose last point joins its first.
  virtual bool HitPolygon(std::span<const KyGePoint2d> polygon) const;

  QvVBOChain next;

 protected:
  QvVBOObject() = default;
  QvVBO::Range* range_ = nullptr;
};

void rescaleContainerChain(QvVBOObject* chain, double factor);

// Single points.
class QvVBOV3F_POINT final : public QvVBOObject {
 public:
  const QvContainerKind& kind() const override;
};

// Segments of lines, each by its two vertices.
class QvVBOV3F_LINES final : public QvVBOObject {
 public:
  const QvContainerKind& kind() const override;
};
// Segments on the edges of fills, each by its two vertices.
class QvVBOV3F_LINES_FILL final : public QvVBOObject {
 public:
  const QvContainerKind& kind() const override;
};

// Vertices that are joined by a list of indices.
class QvIndexedVBOObject : public QvVBOObject {
 public:
  void AdoptIndexBuffer(std::vector<uint16_t> indices) override;
  QvVertexShape shape() const override;

 private:
  std::vector<uint16_t> indices_;
};

// Segments of lines, each by two indices. Without indices the vertices are one run.
class QvVBOV3F_LINES_INDICES final : public QvIndexedVBOObject {
 public:
  const QvContainerKind& kind() const override;
};
inline QvVBOChain newLinesIndicesContainer() { return std::make_unique<QvVBOV3F_LINES_INDICES>(); }
// Segments on the edges of fills, each by two indices. Without indices the vertices are one run.
class QvVBOV3F_LINES_FILL_INDICES final : public QvIndexedVBOObject {
 public:
  const QvContainerKind& kind() const override;
};

class QvVBOV3F_TRIANGLE : public QvIndexedVBOObject {
 public:
  const QvContainerKind& kind() const override;
};

// Triangles that are stroked too, so that they don't vanish when they are thin.
class QvVBOV3F_TRIANGLE_STOKELINE final : public QvVBOV3F_TRIANGLE {
 public:
  explicit QvVBOV3F_TRIANGLE_STOKELINE(int32_t width) : width_(width) {}
  int32_t GetStrokeWidth() const override { return width_; }
  void RescaleStrokeWidth(double factor) override;
  void UpdateStrokeDrawList(bool onlyIfChanged, uint32_t clipId) override;

 private:
  int32_t width_;
};

// A container for triangles. They are stroked for a positive width, and for -2, which means "always".
QvVBOChain newTriangleContainer(int32_t strokeWidth);

// The two triangles of an image. Its id stands in the colour word.
class QvVBOV3F_T2F_IMAGE final : public QvIndexedVBOObject {
 public:
  const QvContainerKind& kind() const override;
  static void SetTexCoord(const QvVBO::Vertices& memory, size_t i, double u, double v);
};

// A line without ends, or a ray: two vertices on its base.
class QvVBOV3F_XLINE final : public QvVBOObject {
 public:
  const QvContainerKind& kind() const override;
  void setDirection(const QvVBO::Vertices& memory, const KyGeVector3d& direction, bool isRay);
  const KyGeVector2d& direction() const { return direction_; }
  bool isRay() const { return isRay_; }
  // The piece of the line that lies in a rectangle; false when there is none.
  bool cutTo(const QvRect& rect, const KyGeMatrix2d* matrix, KyGePoint2d& start, KyGePoint2d& end) const;

  QvRect box() const override { return QvRect::everything(); }
  bool HitCrossing(const QvRect& rect, const KyGeMatrix2d* matrix) const override;
  bool HitWindow(const QvRect&, const KyGeMatrix2d*) const override { return false; }
  bool HitFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const override;
  bool HitPoint(double x, double y, double tolerance, const KyGeMatrix2d* matrix) const override;
  bool HitPolygon(std::span<const KyGePoint2d>) const override { return false; }

 private:
  KyGeVector2d direction_;  // that of the vertices is too coarse far from the base
  bool isRay_ = false;
};

// A plain arc or circle. It is tested as what it is, and becomes a run of chords when somebody wants to show
// it.
class QvVBOV3F_ARC final : public QvVBOObject {
 public:
  QvVBOV3F_ARC(const QvDisplayArc& arc, int16_t stepDegrees, bool isCircle, QvVBO::QvGLVBOMemPools& set,
               uint8_t bucket, float depth);
  const QvContainerKind& kind() const override;
  const QvDisplayArc& arc() const { return arc_; }

  void writePendingVertices() override;
  QvRect box() const override { return arc_.box(); }
  bool HitCrossing(const QvRect& rect, const KyGeMatrix2d* matrix) const override;
  bool HitWindow(const QvRect& rect, const KyGeMatrix2d* matrix) const override;
  bool HitFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const override;
  bool HitPoint(double x, double y, double tolerance, const KyGeMatrix2d* matrix) const override;
  bool HitPolygon(std::span<const KyGePoint2d> polygon) const override;

 private:
  std::vector<KyGePoint2d> chords() const;

  QvDisplayArc arc_;
  QvVBO::QvGLVBOMemPools& set_;
  float depth_;
  int16_t stepDegrees_;
  uint8_t bucket_;
  bool isCircle_;  // unlike an arc it may have fewer than ten chords
};

// Says for a scope how the vertices of one container are reserved and written.
class QvVBOObjectAssistSetValue {
 public:
  // A null colour reference keeps the present one.
  QvVBOObjectAssistSetValue(const QvViewData& viewData, QvVBOObject* container, float depth,
                            const uint32_t* colorReference, uint8_t bucket);
  ~QvVBOObjectAssistSetValue();
  QvVBOObjectAssistSetValue(const QvVBOObjectAssistSetValue&) = delete;
  QvVBOObjectAssistSetValue& operator=(const QvVBOObjectAssistSetValue&) = delete;

  // Reserves the container's vertices. Nothing when that was done before.
  QvVBO::Vertices ReserveThroughContext(size_t count, SpaceData& index, uint32_t colorWord, uint64_t key);

 private:
  QvVBOObject* const container_;
  QvVBO::QvGLVBOMemPools* set_ = nullptr;
};

// A plain line has no container, only its two vertices in a pool. This stands in for one while it is asked.
class QvGraphUnitBaseSimplify_Line {
 public:
  explicit QvGraphUnitBaseSimplify_Line(const QvVBO::Range& range) : range_(range) {}

  QvVertexShape shape() const { return {QvVertexShape::kPairs, range_.vertices().places, {}}; }
  void UpdateDrawList(bool onlyIfChanged, QvVBO::Pass pass, uint32_t clipId) const {
    if (!onlyIfChanged || range_.pool->isChanged) range_.pool->appendDrawRange(range_, pass, clipId);
  }
  void MarkPoolChanged() const { range_.pool->isChanged = true; }
  double GetFirstVertexDepth() const { return *range_.vertices().others; }

  bool HitCrossing(const QvRect& rect, const KyGeMatrix2d* matrix) const {
    return shape().crosses(rect, matrix);
  }
  bool HitWindow(const QvRect& rect, const KyGeMatrix2d* matrix) const {
    return shape().liesIn(rect, matrix);
  }
  bool HitFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const {
    return shape().meetsFence(fence, matrix);
  }
  bool HitPoint(double x, double y, double tolerance, const KyGeMatrix2d* matrix) const {
    return shape().isNear({x, y}, tolerance, matrix);
  }
  bool HitPolygon(std::span<const KyGePoint2d> polygon) const { return shape().meetsPolygon(polygon); }

 private:
  const QvVBO::Range& range_;
};
// Any unit without a container. Only lines are such.
using QvGraphUnitBaseSimplify = QvGraphUnitBaseSimplify_Line;
