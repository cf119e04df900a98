#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "display/world/world_draw.h"
#include "entities/curves/parametric_curve.h"
#include "entities/polylines/polyline_vertices.h"
#include "geometry/nurbs/knot_vector.h"

class KyDbPolylineCompute;
class KyDbPolylineImp;
class KyGePolyline2d;
struct PolylineCurveCache;

// A chain of straight segments and circular arcs, open or closed, with widths. Every vertex keeps a height,
// but queries see the polyline from above. Its parameter grows by 1 along a straight segment and by the
// included angle along an arc.
//
// Numbers are stored as they come. With fewer than two distinct vertices, or with a number that isn't finite,
// there is no curve, and queries give eInvalidInput.
class KyDbPolyline : public QvParametricCurve {
 public:
  KY_RUNTIME_CLASS(KyDbPolyline)
  // Means nothing here; it is kept for those who set it.
  enum PolylineType : int32_t {};
  // Given as a width, this stands for the polyline's constant width.
  static constexpr double kNoOwnWidth = -1;

  KyDbPolyline();
  KyDbPolylineImp* getKyDbPolylineImp() const;

  // An index that doesn't exist gives eNoSuchIndex, but eInvalidInput for reading bulges and widths. A point
  // of the plane stands for one at height 0.
  uint32_t numVerts() const;
  size_t heldMemory() const override { return numVerts() * sizeof(QvPolylineVertex); }
  Kyad::ErrorStatus addVertexAt(const KyGePoint3d& point, double bulge = 0, double startWidth = kNoOwnWidth,
                                double endWidth = kNoOwnWidth);
  // The new vertex gets this index.
  Kyad::ErrorStatus addVertexAt(uint32_t index, const KyGePoint3d& point, double bulge = 0,
                                double startWidth = kNoOwnWidth, double endWidth = kNoOwnWidth);
  Kyad::ErrorStatus removeVertexAt(uint32_t index);
  Kyad::ErrorStatus getPointAt(uint32_t index, KyGePoint2d& point) const;
  Kyad::ErrorStatus getPointAt(uint32_t index, KyGePoint3d& point) const;
  Kyad::ErrorStatus setPointAt(uint32_t index, const KyGePoint3d& point);
  // A bulge up to 1e-10 counts as none, and so do widths when neither is above 1e-5.
  Kyad::ErrorStatus getBulgeAt(uint32_t index, double& bulge) const;
  Kyad::ErrorStatus setBulgeAt(uint32_t index, double bulge);
  Kyad::ErrorStatus getWidthsAt(uint32_t index, double& startWidth, double& endWidth) const;
  Kyad::ErrorStatus setWidthsAt(uint32_t index, double startWidth, double endWidth);
  // Appends one entry for each vertex. Always true.
  bool getAllData(std::vector<KyGePoint3d>& points, std::vector<double>& bulges,
                  std::vector<double>& startWidths, std::vector<double>& endWidths) const;

  // The constant width is kept in single precision. Setting it gives every vertex this width, or none.
  Kyad::ErrorStatus getConstantWidth(double& width) const;
  Kyad::ErrorStatus setConstantWidth(double width);
  // Multiplies all widths. eInvalidInput for a factor below 1e-7.
  Kyad::ErrorStatus sclaeWidth(double factor);
  bool isClosed() const;
  void setClosed(bool closed);
  // Only the low 8 bits of a type are kept.
  PolylineType getType() const;
  void setType(PolylineType type);
  void reverse();

  bool worldDraw(KyGiWorldDraw* draw) override;
  void modified(const KyDbObject*) override;
  // The box of the center line, without the widths.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // The area inside. For an open polyline it lies between that and the horizontal through its start.
  Kyad::ErrorStatus getArea(double& area) const override;
  // Moves the vertices in the plane, and nothing else: bulges and widths stay even when the matrix mirrors or
  // scales.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  // Moves the vertices, and lets widths and bulges follow.
  Kyad::ErrorStatus placeBy(const KyGeMatrix3d& transform) override;
  Kyad::ErrorStatus Mirror(const KyGePoint3d& first, const KyGePoint3d& second) override;
  // Gives lines and arcs at height 0, in place of what the array held.
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override;

  // The vertices, with the middle of each arc between them; none for the closing segment.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus getGripBasePointsIndex(QvIntegerArray& indices) const override;
  // The arcs at a vertex keep running through their middles.
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  // Gives no parameters.
  Kyad::ErrorStatus getSamplePoints(double approximation, QvPointArray& points,
                                    KyArray<double>& params) const override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  // A point off the polyline stands for the nearest one on it, unless it lies beyond an end. The ends and the
  // closest point keep the caller's z.
  Kyad::ErrorStatus getStartParam(double& param) const override;
  Kyad::ErrorStatus getEndParam(double& param) const override;
  Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getPointAtParam(double param, KyGePoint3d& point) const override;
  Kyad::ErrorStatus getParamAtPoint(const KyGePoint3d& point, double& param) const override;
  Kyad::ErrorStatus getDistAtParam(double param, double& distance) const override;
  Kyad::ErrorStatus getParamAtDist(double distance, double& param) const override;
  using QvParametricCurve::getFirstDeriv;
  Kyad::ErrorStatus getFirstDeriv(double param, KyGeVector3d& derivative) const override;
  using KyDbCurve::getClosestPointTo;
  Kyad::ErrorStatus getClosestPointTo(const KyGePoint3d& given, KyGePoint3d& closest,
                                      bool extend = false) const override;

  // A loose copy of what is seen of a polyline in another plane, with its coordinates in the drawing's own.
  // Null where they are that already.
  std::unique_ptr<KyDbPolyline> seenFromAbove() const;

  // Offsets and pieces, see polyline_pieces.h. The offset lies on the side of the point, whatever the sign of
  // the distance.
  Kyad::ErrorStatus getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                      const KyGePoint3d& sidePoint) const override;
  Kyad::ErrorStatus getSplitCurves(const QvPointArray& points, QvNewEntities& curves) const override;
  Kyad::ErrorStatus getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const override;

 protected:
  void fields(QvFields& f) override;
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;
};

// The data of a polyline. Nothing here checks that it may be written; every change drops what is cached.
class KyDbPolylineImp : public KyDbEntityImp, public KyDbEntityImpExtentsCache, public QvDrawnPolyline {
 public:
  KyDbPolylineImp();
  ~KyDbPolylineImp() override;

  // A vertex whose kind follows from the values. Where it has widths, one that isn't above 0 becomes 0.
  static QvPolylineVertex newVertexRecord(const KyGePoint3d& point, double bulge, double startWidth,
                                          double endWidth);

  std::span<const QvPolylineVertex> vertices() const { return vertices_.all(); }
  std::span<QvPolylineVertex> changeVertices();
  uint32_t numVerts() const { return static_cast<uint32_t>(vertices().size()); }
  // Null without vertices.
  const QvPolylineVertex* findLastVertexRecord() const { return numVerts() ? &vertices().back() : nullptr; }
  Kyad::ErrorStatus addVertexAt(uint32_t index, const KyGePoint3d& point, double bulge, double startWidth,
                                double endWidth);
  Kyad::ErrorStatus removeVertexAt(uint32_t index);
  Kyad::ErrorStatus setPointAt(uint32_t index, const KyGePoint3d& point);
  Kyad::ErrorStatus setBulgeAt(uint32_t index, double bulge);
  Kyad::ErrorStatus setWidthsAt(uint32_t index, double startWidth, double endWidth);
  void clearVertices();
  void reserveVertices(size_t count) { vertices_.reserve(count); }

  bool isClosed() const { return has(kClosedPolyline); }
  void setClosed(bool closed);
  float constantWidth() const { return constantWidth_; }
  void setConstantWidth(double width);
  void sclaeWidth(double factor);
  // The height where the vertices give none.
  float elevation() const { return elevation_; }
  void setElevation(double elevation) { elevation_ = static_cast<float>(elevation); }
  int8_t type() const { return type_; }
  void setType(int8_t type) { type_ = type; }

  // The closing segment comes last. A single vertex makes none.
  uint32_t numSegments() const { return numVerts() < 2 ? 0 : numVerts() - !isClosed(); }
  QvPolylineSegment segmentAt(uint32_t index) const {
    const std::span<const QvPolylineVertex> all = vertices();
    const QvPolylineVertex &from = all[index], &to = all[index + 1 < all.size() ? index + 1 : 0];
    return {{from.place(), to.place(), from.bulge}, from, to, index, !isClosed() && index == 0,
            !isClosed() && index + 2 == all.size()};
  }
  template <class Visit>
  void forEachSegment(const Visit& visit) const {
    for (uint32_t index = 0, count = numSegments(); index < count; ++index) visit(segmentAt(index));
  }
  // Whether all coordinates, all bulges and the length are finite.
  bool isFinite() const;

  // Append the vertices with the bulges of their segments; a closed polyline ends with its first point again.
  // Of vertices that lie within `pointTolerance`, at least 1e-7, the first gives the point and the last the
  // bulge. Arcs that include less than `angleTolerance` become straight. False unless two points result.
  // `records` gets the index of the vertex that gave each bulge.
  bool collectPointsAndBulges(KyArray<KyGePoint2d>& points, KyGeKnotVector& bulges, double angleTolerance = 0,
                              double pointTolerance = 0, std::vector<uint32_t>* records = nullptr) const;
  // Append every vertex with its bulge. False when that makes an index above `maxIndex`, or no segment.
  bool collectPointsAndBulgesLimited(std::vector<KyGePoint2d>& points, std::vector<double>& bulges,
                                     int32_t maxIndex) const;
  // Visits the segments between the points that `collectPointsAndBulges` gives, numbered as the curve numbers
  // them. eInvalidInput for a polyline that isn't finite, eUnsupported without a segment.
  using VisitCollected = std::function<void(const QvBulgeSegment& segment, int32_t index)>;
  Kyad::ErrorStatus forEachCollectedSegment(const VisitCollected& visit) const;
  Kyad::ErrorStatus computeGeomExtents(KyDbExtents& extents) const;
  // The curve through the points that `collectPointsAndBulges` gives; null when there is none. It lives until
  // the next change. With `extend` the ends of an open polyline go on: a line by 1e10, an arc round its
  // circle.
  const KyGePolyline2d* getGePolyline(bool extend = false, double angleTolerance = 0,
                                      double pointTolerance = 0, bool reversed = false) const;
  // The height of the polyline where it is nearest to the point, between the heights of two vertices.
  double zAtPoint(const KyGePoint3d& point, const KyDbPolylineCompute* = nullptr) const;

  // Add the polyline to a display. The matrix may be null; `widthScale` is what it does to lengths.
  // `drawPline3d` keeps the heights of thin straight segments, and wants a matrix that has the normal in it.
  void drawPline(KyGiWorldDraw* draw, GraphUnitOpt* options, bool, const KyGeMatrix3d* ecs, bool arcsStayArcs,
                 double widthScale) const override;
  void drawPline3d(KyGiWorldDraw*, GraphUnitOpt* options, bool, const KyGeMatrix3d* matrix, bool arcsStayArcs,
                   double widthScale) const;

  PolylineCurveCache& cache() const;
  void dropCaches();
  void polylineFields(QvFields& f);

 private:
  void readVertices(QvFields& f);

  QvPolylineVertices vertices_;
  mutable std::unique_ptr<PolylineCurveCache> cache_;
  float constantWidth_ = 0, elevation_ = 0;
  int8_t type_ = 0;
};

inline KyDbPolylineImp* KyDbPolyline::getKyDbPolylineImp() const {
  return static_cast<KyDbPolylineImp*>(imp());
}

// The vertices of a polyline for a caller that holds it open for write and changes many: no setter checks,
// and nobody is told.
class KyDbPolylineCompute {
 public:
  explicit KyDbPolylineCompute(KyDbPolyline* polyline) : polyline_(polyline) {}
  // Does nothing: this object always sees the vertices as they are.
  void reInit() {}

  uint32_t numVerts() const { return polyline_->numVerts(); }
  Kyad::ErrorStatus getPointAt(uint32_t index, KyGePoint3d& point) const {
    return polyline_->getPointAt(index, point);
  }
  Kyad::ErrorStatus getBulgeAt(uint32_t index, double& bulge) const {
    return polyline_->getBulgeAt(index, bulge);
  }
  Kyad::ErrorStatus getWidthsAt(uint32_t index, double& startWidth, double& endWidth) const {
    return polyline_->getWidthsAt(index, startWidth, endWidth);
  }
  Kyad::ErrorStatus setPointAt(uint32_t index, const KyGePoint3d& point) {
    return polyline_->getKyDbPolylineImp()->setPointAt(index, point);
  }
  Kyad::ErrorStatus setWidthsAt(int32_t index, double startWidth, double endWidth) {
    return polyline_->getKyDbPolylineImp()->setWidthsAt(index, startWidth, endWidth);
  }

 private:
  KyDbPolyline* polyline_;
};
