/*
 * Keeps a polyline's vertices and files them. KyDbPolyline is the public side: its setters assert
 * write access and pass the work to KyDbPolylineImp, which checks indices and drops the cached
 * extents and curve data before vertices change. Values that are set on a vertex go through
 * newVertexRecord, so that its kind agrees with its bulge and widths. The kind matters because it
 * decides which numbers are filed after a point. Reading rebuilds the list through the same
 * addVertexAt that callers use.
 */
#include "entities/polylines/polyline.h"

#include <algorithm>
#include <utility>

#include "entities/polylines/polyline_cache.h"

using Kyad::ErrorStatus;

// The list of vertices, and how it is filed.

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kVersionWithType = 7;

// What follows the kind of a vertex.
void vertexFields(QvFields& f, QvPolylineVertex& vertex) {
  // The order here is the filed layout, and the kind must be set before the call: when reading, it
  // alone tells which numbers follow.
  f.Real(vertex.point.x);
  f.Real(vertex.point.y);
  f.Real(vertex.point.z);
  if (vertex.hasBulge()) f.Real(vertex.bulge);
  if (!vertex.hasWidths()) return;
  f.Real(vertex.startWidth);
  f.Real(vertex.endWidth);
}

// Files a float as a double. When reading, the variable starts at 0 and the result is rounded back
// to single precision.
void singleField(QvFields& f, float& value) {
  double real = f.reading() ? 0 : value;
  f.Real(real);
  value = static_cast<float>(real);
}

}  // namespace

// Defaulted here and not in the header, where PolylineCurveCache is only declared: the unique_ptr
// needs the complete type to delete it.
KyDbPolylineImp::KyDbPolylineImp() = default;
KyDbPolylineImp::~KyDbPolylineImp() = default;

// Either width above 1e-5 makes the vertex wide. Widths 0.5 and -1 are kept as 0.5 and 0, while
// 1e-6 and 1e-6 both become 0 and the vertex counts as having none.
QvPolylineVertex KyDbPolylineImp::newVertexRecord(const KyGePoint3d& point, double bulge, double startWidth,
                                                  double endWidth) {
  constexpr double kNoWidth = 1e-5;
  const bool hasBulge = !QvT::IsZero(bulge, KyGe::kNoBulge);
  const bool hasWidths = startWidth > kNoWidth || endWidth > kNoWidth;
  const auto kept = [hasWidths](double width) { return hasWidths && width > 0 ? width : 0; };
  return {point, hasBulge ? bulge : 0, kept(startWidth), kept(endWidth),
          QvPolylineVertex::kindOf(hasBulge, hasWidths)};
}

void KyDbPolylineImp::dropCaches() {
  dropExtents();
  cache_.reset();
}

// Made on first use, even from const queries. A reference from here dies with the next
// dropCaches().
PolylineCurveCache& KyDbPolylineImp::cache() const {
  if (!cache_) cache_ = std::make_unique<PolylineCurveCache>();
  return *cache_;
}

// The caches are dropped once, before the caller writes. Whoever holds the span must not run
// queries that fill them again and then go on writing, nor use it after a vertex is added or
// removed.
std::span<QvPolylineVertex> KyDbPolylineImp::changeVertices() {
  dropCaches();
  return vertices_.all();
}

ErrorStatus KyDbPolylineImp::addVertexAt(uint32_t index, const KyGePoint3d& point, double bulge,
                                         double startWidth, double endWidth) {
  // An index equal to the count is allowed and appends.
  if (index > numVerts()) return Kyad::eNoSuchIndex;
  // Replaces kNoOwnWidth by the constant width. Each width is looked at alone, so with a constant
  // width of 2, the widths -1 and 5 give 2 and 5.
  const auto own = [this](double width) {
    return width == KyDbPolyline::kNoOwnWidth ? constantWidth_ : width;
  };
  dropCaches();
  vertices_.insert(index, newVertexRecord(point, bulge, own(startWidth), own(endWidth)));
  return Kyad::eOk;
}

ErrorStatus KyDbPolylineImp::removeVertexAt(uint32_t index) {
  if (index >= numVerts()) return Kyad::eNoSuchIndex;
  dropCaches();
  vertices_.remove(index);
  return Kyad::eOk;
}

ErrorStatus KyDbPolylineImp::setPointAt(uint32_t index, const KyGePoint3d& point) {
  if (index >= numVerts()) return Kyad::eNoSuchIndex;
  changeVertices()[index].point = point;
  return Kyad::eOk;
}

ErrorStatus KyDbPolylineImp::setBulgeAt(uint32_t index, double bulge) {
  if (index >= numVerts()) return Kyad::eNoSuchIndex;
  QvPolylineVertex& vertex = changeVertices()[index];
  // Built anew and not just assigned, because a bulge that appears or vanishes changes the kind.
  // The widths pass through as they are.
  vertex = newVertexRecord(vertex.point, bulge, vertex.startWidth, vertex.endWidth);
  return Kyad::eOk;
}

ErrorStatus KyDbPolylineImp::setWidthsAt(uint32_t index, double startWidth, double endWidth) {
  if (index >= numVerts()) return Kyad::eNoSuchIndex;
  QvPolylineVertex& vertex = changeVertices()[index];
  vertex = newVertexRecord(vertex.point, vertex.bulge, startWidth, endWidth);
  return Kyad::eOk;
}

void KyDbPolylineImp::clearVertices() {
  dropCaches();
  vertices_ = {};
}

void KyDbPolylineImp::setClosed(bool closed) {
  dropCaches();
  set(kClosedPolyline, closed);
}

// The vertices get the rounded single precision value, so they equal what constantWidth() returns.
// With 2, a vertex of widths 1 and 3 gets 2 and 2; with 0 it loses its widths and its kind changes
// too.
void KyDbPolylineImp::setConstantWidth(double width) {
  constantWidth_ = static_cast<float>(width);
  for (QvPolylineVertex& vertex : changeVertices()) {
    if (constantWidth_ > 0 && vertex.hasWidths()) {
      vertex.startWidth = vertex.endWidth = constantWidth_;
    } else {
      vertex = newVertexRecord(vertex.point, vertex.bulge, constantWidth_, constantWidth_);
    }
  }
}

// Kinds are not worked out again: a wide vertex stays wide even if its widths shrink below 1e-5.
void KyDbPolylineImp::sclaeWidth(double factor) {
  constantWidth_ *= static_cast<float>(factor);
  for (QvPolylineVertex& vertex : changeVertices()) {
    if (!vertex.hasWidths()) continue;
    vertex.startWidth *= factor;
    vertex.endWidth *= factor;
  }
}

// One routine for both directions, so the order of the calls is the file format. The constant
// width has to come before the vertices, since reading them may fall back on it.
void KyDbPolylineImp::polylineFields(QvFields& f) {
  if (f.status() != Kyad::eOk) return;
  int8_t closed = !f.reading() && isClosed();
  f.Int8(closed);
  singleField(f, constantWidth_);
  singleField(f, elevation_);
  if (f.reading()) {
    setClosed(closed == 1);
    readVertices(f);
  } else {
    // Taken by copy, so the kind changed for filing doesn't touch the stored vertex.
    for (QvPolylineVertex vertex : vertices()) {
      // Filed without widths, a vertex would come back with the constant one.
      if (constantWidth_ > 0) vertex.kind = QvPolylineVertex::kindOf(vertex.hasBulge(), true);
      f.As<&QvFields::Int8>(vertex.kind);
      vertexFields(f, vertex);
    }
    // A kind of 0 ends the list; no count is filed.
    int8_t end = 0;
    f.Int8(end);
  }
  // With lower versions no type is filed, and reading leaves the present one.
  if (f.filer().getEntityFileVersion() >= kVersionWithType) f.As<&QvFields::Int>(type_);
}

void KyDbPolylineImp::readVertices(QvFields& f) {
  clearVertices();
  while (true) {
    // Widths start as kNoOwnWidth, so a vertex filed without them gets the constant width from
    // addVertexAt.
    QvPolylineVertex vertex{{}, 0, KyDbPolyline::kNoOwnWidth, KyDbPolyline::kNoOwnWidth, {}};
    f.As<&QvFields::Int8>(vertex.kind);
    if (vertex.kind == 0) return;
    vertexFields(f, vertex);
    // Leaves before a half-read vertex is added, and keeps a failing filer from looping on. The
    // vertices read so far stay.
    if (f.status() != Kyad::eOk) return;
    // A vertex of a kind outside this range is read past but not added.
    if (vertex.kind >= QvPolylineVertex::kPlain && vertex.kind <= QvPolylineVertex::kBulgedWide)
      addVertexAt(numVerts(), vertex.point, vertex.bulge, vertex.startWidth, vertex.endWidth);
  }
}

KyDbPolyline::KyDbPolyline() : QvParametricCurve(std::make_unique<KyDbPolylineImp>()) {}

void KyDbPolyline::modified(const KyDbObject*) { getKyDbPolylineImp()->dropCaches(); }
void KyDbPolyline::fields(QvFields& f) { getKyDbPolylineImp()->polylineFields(f); }

uint32_t KyDbPolyline::numVerts() const { return getKyDbPolylineImp()->numVerts(); }

ErrorStatus KyDbPolyline::addVertexAt(const KyGePoint3d& point, double bulge, double startWidth,
                                      double endWidth) {
  return addVertexAt(numVerts(), point, bulge, startWidth, endWidth);
}

ErrorStatus KyDbPolyline::addVertexAt(uint32_t index, const KyGePoint3d& point, double bulge,
                                      double startWidth, double endWidth) {
  assertWriteEnabled();
  return getKyDbPolylineImp()->addVertexAt(index, point, bulge, startWidth, endWidth);
}

ErrorStatus KyDbPolyline::removeVertexAt(uint32_t index) {
  assertWriteEnabled();
  return getKyDbPolylineImp()->removeVertexAt(index);
}

ErrorStatus KyDbPolyline::getPointAt(uint32_t index, KyGePoint2d& point) const {
  if (index >= numVerts()) return Kyad::eNoSuchIndex;
  point = getKyDbPolylineImp()->vertices()[index].place();
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::getPointAt(uint32_t index, KyGePoint3d& point) const {
  if (index >= numVerts()) return Kyad::eNoSuchIndex;
  point = getKyDbPolylineImp()->vertices()[index].point;
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::setPointAt(uint32_t index, const KyGePoint3d& point) {
  assertWriteEnabled();
  return getKyDbPolylineImp()->setPointAt(index, point);
}

ErrorStatus KyDbPolyline::getBulgeAt(uint32_t index, double& bulge) const {
  if (index >= numVerts()) return Kyad::eInvalidInput;
  bulge = getKyDbPolylineImp()->vertices()[index].bulge;
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::setBulgeAt(uint32_t index, double bulge) {
  assertWriteEnabled();
  return getKyDbPolylineImp()->setBulgeAt(index, bulge);
}

ErrorStatus KyDbPolyline::getWidthsAt(uint32_t index, double& startWidth, double& endWidth) const {
  if (index >= numVerts()) return Kyad::eInvalidInput;
  const QvPolylineVertex& vertex = getKyDbPolylineImp()->vertices()[index];
  startWidth = vertex.startWidth;
  endWidth = vertex.endWidth;
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::setWidthsAt(uint32_t index, double startWidth, double endWidth) {
  assertWriteEnabled();
  return getKyDbPolylineImp()->setWidthsAt(index, startWidth, endWidth);
}

bool KyDbPolyline::getAllData(std::vector<KyGePoint3d>& points, std::vector<double>& bulges,
                              std::vector<double>& startWidths, std::vector<double>& endWidths) const {
  for (const QvPolylineVertex& vertex : getKyDbPolylineImp()->vertices()) {
    points.push_back(vertex.point);
    bulges.push_back(vertex.bulge);
    startWidths.push_back(vertex.startWidth);
    endWidths.push_back(vertex.endWidth);
  }
  return true;
}

ErrorStatus KyDbPolyline::getConstantWidth(double& width) const {
  width = getKyDbPolylineImp()->constantWidth();
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::setConstantWidth(double width) {
  assertWriteEnabled();
  getKyDbPolylineImp()->setConstantWidth(width);
  return Kyad::eOk;
}

ErrorStatus KyDbPolyline::sclaeWidth(double factor) {
  constexpr double kLeastFactor = 1e-7;
  assertWriteEnabled();
  // Written as a negation so that NaN is refused as well.
  if (!(factor >= kLeastFactor)) return Kyad::eInvalidInput;
  getKyDbPolylineImp()->sclaeWidth(factor);
  return Kyad::eOk;
}

bool KyDbPolyline::isClosed() const { return getKyDbPolylineImp()->isClosed(); }

void KyDbPolyline::setClosed(bool closed) {
  assertWriteEnabled();
  getKyDbPolylineImp()->setClosed(closed);
}

KyDbPolyline::PolylineType KyDbPolyline::getType() const {
  return static_cast<PolylineType>(getKyDbPolylineImp()->type());
}

void KyDbPolyline::setType(PolylineType type) {
  assertWriteEnabled();
  // Narrowing wraps round: 130 comes back as -126.
  getKyDbPolylineImp()->setType(static_cast<int8_t>(type));
}

void KyDbPolyline::reverse() {
  assertWriteEnabled();
  const std::span<QvPolylineVertex> vertices = getKyDbPolylineImp()->changeVertices();
  // Needed because front() and end() - 1 below require a vertex.
  if (vertices.empty()) return;
  // Each segment's values go to the vertex where it has ended; the closing one stays last.
  const KyGePoint3d first = vertices.front().point;
  // Going forwards, each point is read from the next vertex before that one is overwritten; the
  // first is overwritten at once, hence its copy. Points A, B, C with bulges a, b, c become B, C,
  // A with -a, -b, -c.
  for (size_t i = 0; i < vertices.size(); ++i) {
    QvPolylineVertex& vertex = vertices[i];
    vertex.point = i + 1 < vertices.size() ? vertices[i + 1].point : first;
    vertex.flipBulge();
    std::swap(vertex.startWidth, vertex.endWidth);
  }
  // The example ends as C, B, A with -b, -a, -c: C to B has -b, B to A has -a, and the closing
  // segment A to C has -c.
  std::reverse(vertices.begin(), vertices.end() - 1);
}
