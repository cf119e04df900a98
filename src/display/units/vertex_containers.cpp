/*
 * Fills vertex containers, hands their vertices to the draw lists and answers hit tests on them. A
 * QvVBOObjectAssistSetValue first sets the shared context, then a range is reserved through it and
 * the write methods fill that range, reading view and depth from the context. Hit tests work on
 * shape(), a view of the reserved vertices and their indices, while arcs and endless lines
 * calculate from their own geometry. Arcs reserve and write their vertices only when a draw list
 * or the pools are asked for.
 */
#include "display/units/vertex_containers.h"

#include "display/frames/view_data.h"
#include "display/units/spatial_index.h"

using namespace QvVBO;

namespace {

// Default target of colorReference, so that the pointer in the context is never null.
constexpr uint32_t kNoColor = 0;

struct WritingContext {
  const QvViewData* viewData = nullptr;
  float depth = 0;
  const uint32_t* colorReference = &kNoColor;
  uint8_t bucket = 0;
};
// One context serves all containers, so only one can be filled at a time, and from one thread.
constinit WritingContext context;

// The first float among the others of a vertex is its depth, made from the depth of the context
// and the z of the point.
void write(const Vertices& memory, size_t i, const KyGePoint3d& small) {
  memory.places[i] = small.convertXYPlanar2d();
  *memory.othersOf(i) = vertexDepth(context.depth, small.z);
}

using Shape = QvVertexShape;
// The two indexed kinds are declared as a run; QvIndexedVBOObject::shape turns that into pairs
// once there are indices.
constexpr QvContainerKind kPoint{_qvV3F_POINT, Shape::kPoints, 7, false, true},
    kLines{_qvV3F_LINE, Shape::kPairs, 4, true, true},
    kLinesFill{_qvV3F_LINE_FILL, Shape::kPairs, 6, false, false},
    kIndexedLines{_qvV3F_LINE, Shape::kRun, 4, true, false},
    kIndexedLinesFill{_qvV3F_LINE_FILL, Shape::kRun, 4, true, false},
    kTriangles{_qvV3F_TRIANGLE, Shape::kTriangles, 5, false, true},
    kImage{_qvV3F_T2F, Shape::kTriangles, 8, false, true}, kXline{_qvV3F_XLINE, Shape::kPairs, 9, true, true};

}  // namespace

const QvContainerKind& QvVBOV3F_POINT::kind() const { return kPoint; }
const QvContainerKind& QvVBOV3F_LINES::kind() const { return kLines; }
const QvContainerKind& QvVBOV3F_LINES_FILL::kind() const { return kLinesFill; }
const QvContainerKind& QvVBOV3F_LINES_INDICES::kind() const { return kIndexedLines; }
const QvContainerKind& QvVBOV3F_LINES_FILL_INDICES::kind() const { return kIndexedLinesFill; }
const QvContainerKind& QvVBOV3F_TRIANGLE::kind() const { return kTriangles; }
const QvContainerKind& QvVBOV3F_T2F_IMAGE::kind() const { return kImage; }
const QvContainerKind& QvVBOV3F_XLINE::kind() const { return kXline; }
const QvContainerKind& QvVBOV3F_ARC::kind() const { return kIndexedLines; }

QvVBOObjectAssistSetValue::QvVBOObjectAssistSetValue(const QvViewData& viewData, QvVBOObject* container,
                                                     float depth, const uint32_t* colorReference,
                                                     uint8_t bucket)
    : container_(container) {
  // Without a color reference the one already in the context stays. The view is kept by address
  // and has to outlive the writing.
  context = {&viewData, depth, colorReference ? colorReference : context.colorReference, bucket};
}

// Puts depth, color and bucket back to their defaults, and drops the view if vertices were
// reserved. Helpers therefore must not be nested: the end of the inner one would wipe the values
// of the outer one.
QvVBOObjectAssistSetValue::~QvVBOObjectAssistSetValue() { context = {set_ ? nullptr : context.viewData}; }

Vertices QvVBOObjectAssistSetValue::ReserveThroughContext(size_t count, SpaceData& index, uint32_t colorWord,
                                                          uint64_t key) {
  // One successful reservation per helper. After that, or without a container, the caller gets
  // empty memory and must not write to it.
  return set_ || !container_ ? Vertices() : container_->ReserveInPool(count, index, colorWord, key, set_);
}

QvVBOObject::~QvVBOObject() {
  // The range goes back to its pool, so the pool has to live longer than the container.
  if (range_) range_->pool->releasePoolRange(*range_);
  while (next) next = std::move(next->next);  // one by one: chains can be longer than the stack is deep
}

Vertices QvVBOObject::ReserveInPool(size_t count, SpaceData& index, uint32_t colorWord, uint64_t key,
                                    QvGLVBOMemPools*& set) {
  // A container keeps its first range for life; a second request gets nothing and leaves the
  // vertices as they are.
  if (range_) return {};
  const QvContainerKind& own = kind();
  QvGLVBOMemPools& found = index.pools().getPoolSet(own.vertexType, key, colorWord, context.colorReference);
  // Kinds without line weight use bucket 0, whatever the context says.
  range_ = found.reservePoolVertices(count, own.hasLineWeight ? context.bucket : 0);
  if (!range_) return {};
  // Set only on success, so after a failure the helper can still try again.
  set = &found;
  return range_->vertices();
}

// Needs a context with a view, so the helper must still be alive.
void QvVBOObject::WriteVertexD(const Vertices& memory, size_t i, double x, double y, double z) {
  write(memory, i, context.viewData->DToS({x, y, z}));
}

// All points share one z, so the depth is worked out once. The memory must have room for as many
// vertices as there are points.
void QvVBOObject::WriteVerticesD(const Vertices& memory, std::span<const KyGePoint2d> points, double z) {
  const QvViewData& view = *context.viewData;
  const float depth = vertexDepth(context.depth, z);
  for (size_t i = 0; i < points.size(); ++i) {
    memory.places[i] = view.DToS({points[i].x, points[i].y, z}).convertXYPlanar2d();
    *memory.othersOf(i) = depth;
  }
}

// Takes logic coordinates, which need the additional step through LToD.
void QvVBOObject::WriteIndexVertexD(const Vertices& memory, size_t i, double x, double y, double z) {
  write(memory, i, context.viewData->DToS(context.viewData->LToD({x, y, z})));
}

// Without a range the shape has no points. The points are a view into the pool and not a copy, so
// a shape shouldn't be kept.
QvVertexShape QvVBOObject::shape() const {
  return {kind().shape, range_ ? range_->vertices().places : std::span<KyGePoint2d>(), {}};
}

double QvVBOObject::GetFirstVertexDepth() const {
  if (!range_ || !kind().tellsDepth) return 0;
  const QvVertexShape own = shape();
  // Triangles are drawn by index, so their first vertex is the one that the first index names,
  // which needn't be vertex 0.
  if (own.kind != Shape::kTriangles) return *range_->vertices().others;
  return own.indices.empty() ? 0 : *range_->vertices().othersOf(own.indices[0]);
}

void QvVBOObject::UpdateDrawList(bool onlyIfChanged, Pass pass, uint32_t clipId) {
  // Has to come first: an arc has no range until its pending vertices are written, and would be
  // left out of the list.
  writePendingVertices();
  if (range_ && (!onlyIfChanged || range_->pool->isChanged))
    range_->pool->appendDrawIndices(*range_, shape().drawIndices(), pass, clipId);
}

void QvVBOObject::CollectPool(std::unordered_set<QvGLVBOMemPool*>& pools) {
  // Without this, the pool of an arc that hasn't been drawn yet would be missing.
  writePendingVertices();
  if (range_) pools.insert(range_->pool);
}

void QvVBOObject::MarkPoolChanged() {
  // Makes the next UpdateDrawList append the container even when only changes are asked for.
  if (range_) range_->pool->isChanged = true;
}

bool QvVBOObject::HitCrossing(const QvRect& rect, const KyGeMatrix2d* matrix) const {
  return shape().crosses(rect, matrix);
}
bool QvVBOObject::HitWindow(const QvRect& rect, const KyGeMatrix2d* matrix) const {
  return shape().liesIn(rect, matrix);
}
bool QvVBOObject::HitFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const {
  return shape().meetsFence(fence, matrix);
}
bool QvVBOObject::HitPoint(double x, double y, double tolerance, const KyGeMatrix2d* matrix) const {
  return shape().isNear({x, y}, tolerance, matrix);
}
bool QvVBOObject::HitPolygon(std::span<const KyGePoint2d> polygon) const {
  return shape().meetsPolygon(polygon);
}

void rescaleContainerChain(QvVBOObject* chain, double factor) {
  for (; chain; chain = chain->next.get()) chain->RescaleStrokeWidth(factor);
}

void QvIndexedVBOObject::AdoptIndexBuffer(std::vector<uint16_t> indices) {
  // The first buffer that isn't empty stays; later ones are ignored.
  if (indices_.empty()) indices_ = std::move(indices);
}

QvVertexShape QvIndexedVBOObject::shape() const {
  QvVertexShape shape = QvVBOObject::shape();
  if (!range_ || indices_.empty()) return shape;
  // A run joins each vertex to the next. With indices, each two of them name a line, so 0, 1, 2, 3
  // gives 0-1 and 2-3 but nothing between 1 and 2.
  if (shape.kind == Shape::kRun) shape.kind = Shape::kIndexedPairs;
  shape.indices = indices_;
  return shape;
}

void QvVBOV3F_TRIANGLE_STOKELINE::RescaleStrokeWidth(double factor) {
  // Clamped before the cast, because converting a double out of range to an integer is undefined.
  // The fraction is cut off: 5 times 0.5 gives 2. Widths of 0 and below, such as the special -2,
  // aren't scaled.
  if (width_ > 0 && !std::isnan(factor))
    width_ = static_cast<int32_t>(std::clamp<double>(width_ * factor, INT32_MIN, INT32_MAX));
}

// The first side of each triangle.
void QvVBOV3F_TRIANGLE_STOKELINE::UpdateStrokeDrawList(bool onlyIfChanged, uint32_t clipId) {
  // Indices are only given when there is a range, so the test for empty also covers a missing
  // range_.
  const std::span<const uint16_t> triples = shape().indices;
  if (triples.empty() || triples.size() % 3 != 0 || (onlyIfChanged && !range_->pool->isChanged)) return;
  for (size_t i = 0; i < triples.size(); i += 3)
    range_->pool->appendDrawIndices(*range_, triples.subspan(i, 2), kStrokePass, clipId);
}

QvVBOChain newTriangleContainer(int32_t strokeWidth) {
  // The width -2 is kept as a stroke too, while 0, -1 and the rest below 1 give plain triangles.
  if (strokeWidth < 1 && strokeWidth != -2) return std::make_unique<QvVBOV3F_TRIANGLE>();
  return std::make_unique<QvVBOV3F_TRIANGLE_STOKELINE>(strokeWidth);
}

void QvVBOV3F_T2F_IMAGE::SetTexCoord(const Vertices& memory, size_t i, double u, double v) {
  // Slot 0 holds the depth, so the texture coordinates begin at 1.
  memory.othersOf(i)[1] = static_cast<float>(u);
  memory.othersOf(i)[2] = static_cast<float>(v);
}

// Writes the same direction to both vertices, so the memory must hold two. The last slot tells
// them apart: 0 for the first, and for the second 2 on a ray or 1 on a line without ends. The
// direction is also kept here for the hit tests.
void QvVBOV3F_XLINE::setDirection(const Vertices& memory, const KyGeVector3d& direction, bool isRay) {
  direction_ = {direction.x, direction.y};
  isRay_ = isRay;
  for (const size_t i : {0, 1}) {
    float* others = memory.othersOf(i);
    others[1] = static_cast<float>(direction.x);
    others[2] = static_cast<float>(direction.y);
    others[3] = vertexDepth(0, direction.z);
    others[4] = i == 0 ? 0 : isRay ? 2 : 1;
  }
}

// Describes the line as base + along * t and narrows the range of t on each axis. From (0, 0)
// along (1, 1), a rectangle of 2 to 4 by 1 to 3 allows t from 2 to 4 and from 1 to 3, so 2 to 3
// remains, from (2, 2) to (3, 3). The two points mean something only when the answer is true.
bool QvVBOV3F_XLINE::cutTo(const QvRect& rect, const KyGeMatrix2d* matrix, KyGePoint2d& start,
                           KyGePoint2d& end) const {
  if (!range_) return false;
  const KyGeMatrix2d& map = matrix ? *matrix : KyGeMatrix2d::kIdentity;
  const KyGePoint2d base = map * shape().points[0];
  const KyGeVector2d along = map * direction_;
  // Finite, because infinity times a zero direction would be NaN in start and end.
  constexpr double kFarthest = 1e300;
  double from = isRay_ ? 0 : -kFarthest, to = kFarthest;
  for (const int axis : {0, 1}) {
    const double low = rect.min()[axis] - base[axis], high = rect.max()[axis] - base[axis];
    if (along[axis] == 0) {
      // A line parallel to these sides can't be divided by its direction; it either lies between
      // them or misses. In this form NaN counts as a miss.
      if (!(low <= 0 && high >= 0)) return false;
      continue;
    }
    // When the line runs backwards on this axis, it enters at the high side and leaves at the low
    // one.
    from = std::max(from, (along[axis] > 0 ? low : high) / along[axis]);
    to = std::min(to, (along[axis] > 0 ? high : low) / along[axis]);
  }
  start = base + along * from;
  end = base + along * to;
  return from <= to;
}

bool QvVBOV3F_XLINE::HitCrossing(const QvRect& rect, const KyGeMatrix2d* matrix) const {
  KyGePoint2d start, end;
  return cutTo(rect, matrix, start, end);
}

// Each side is cut to the half of the plane that a ray looks at, and must then not stay on one side.
bool QvVBOV3F_XLINE::HitFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const {
  if (!range_) return false;
  const KyGeMatrix2d& map = matrix ? *matrix : KyGeMatrix2d::kIdentity;
  const KyGePoint2d base = map * shape().points[0];
  // Given unit length so that the own axes measure true distances. A zero direction describes no
  // line and hits nothing.
  const KyGeVector2d along = (map * direction_).normal();
  if (along.lengthSqrd() == 0) return false;
  const auto inOwnAxes = [&](const KyGePoint2d& p) {
    return KyGePoint2d(along.dotProduct(p - base), along.crossProduct(p - base));
  };
  // In its own axes the line is a flat rectangle at y = 0. For a ray from (0, 0) along (1, 0), a
  // side from (-1, -1) to (-1, 1) crosses at x = -1 and is missed, while a line without ends is
  // hit.
  const QvRect line{isRay_ ? 0 : -HUGE_VAL, 0, HUGE_VAL, 0};
  return std::adjacent_find(fence.begin(), fence.end(), [&](const KyGePoint2d& a, const KyGePoint2d& b) {
           return segmentCrossesRect(inOwnAxes(a), inOwnAxes(b), line);
         }) != fence.end();
}

bool QvVBOV3F_XLINE::HitPoint(double x, double y, double, const KyGeMatrix2d* matrix) const {
  if (!range_) return false;
  const KyGeMatrix2d& map = matrix ? *matrix : KyGeMatrix2d::kIdentity;
  // The second point only gives the direction, as the line goes on past it. The tolerance of the
  // caller isn't used.
  const KyGePoint2d a = map * shape().points[0], b = a + map * direction_ * 100;
  // A negative product means that the point lies behind the start of the ray.
  return isPointOnXline(a.x, a.y, b.x, b.y, x, y) &&
         !(isRay_ && (b - a).dotProduct(KyGePoint2d(x, y) - a) < 0);
}

// Set, bucket and depth are stored because the writing context may be gone when the vertices are
// written. The set is held by reference and has to outlive the arc.
QvVBOV3F_ARC::QvVBOV3F_ARC(const QvDisplayArc& arc, int16_t stepDegrees, bool isCircle, QvGLVBOMemPools& set,
                           uint8_t bucket, float depth)
    : arc_(arc), set_(set), depth_(depth), stepDegrees_(stepDegrees), bucket_(bucket), isCircle_(isCircle) {
  set.awaitsVertices = true;
}

std::vector<KyGePoint2d> QvVBOV3F_ARC::chords() const {
  std::vector<KyGePoint2d> points;
  appendChords(arc_, stepDegrees_, isCircle_ ? QvChords::kDispersed : QvChords::kPlain, points);
  return points;
}

void QvVBOV3F_ARC::writePendingVertices() {
  // Writes once. If the pool gave no range, the next call tries again.
  if (range_) return;
  const std::vector<KyGePoint2d> points = chords();
  range_ = set_.reservePoolVertices(points.size(), bucket_);
  if (!range_) return;
  const Vertices memory = range_->vertices();
  std::copy(points.begin(), points.end(), memory.places.begin());
  // These vertices carry one float each besides their place, so the depths lie side by side.
  std::fill_n(memory.others, points.size(), depth_);
}

// Tests the arc itself and not its chords, so the answer doesn't depend on the step or on whether
// vertices exist yet.
bool QvVBOV3F_ARC::HitCrossing(const QvRect& rect, const KyGeMatrix2d* matrix) const {
  return arcCrossesRect(arc_, rect, matrix);
}
bool QvVBOV3F_ARC::HitWindow(const QvRect& rect, const KyGeMatrix2d* matrix) const {
  return arcLiesInRect(arc_, rect, matrix);
}
bool QvVBOV3F_ARC::HitFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const {
  return arcMeetsFence(arc_, fence, matrix);
}
bool QvVBOV3F_ARC::HitPoint(double x, double y, double tolerance, const KyGeMatrix2d* matrix) const {
  // The chords are a temporary that lives to the end of this statement, so the shape must be used
  // within it. They are calculated anew, so an arc that was never drawn can be hit too.
  return Shape{Shape::kRun, chords(), {}}.isNear({x, y}, tolerance, matrix);
}
bool QvVBOV3F_ARC::HitPolygon(std::span<const KyGePoint2d> polygon) const {
  return Shape{Shape::kRun, chords(), {}}.meetsPolygon(polygon);
}
