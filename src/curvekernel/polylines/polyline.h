#pragma once

#include <optional>
#include <vector>

#include "curvekernel/curves/base_curve.h"
#include "geometry/figures/bulge_segment.h"
#include "geometry/figures/curve_boxes.h"
#include "geometry/nurbs/knot_vector.h"

class KyGePolyline2d;

// Segments, each beginning where the one before it ends. A closed path ends exactly at its start.
using QvBulgePath = std::vector<QvBulgeSegment>;

// A segment with its own parameter: from 0 to 1 when it is straight, else the angle from its start.
struct KoGePolyline2dCurveSeg : QvBulgeSegment {
  double localStart() const { return 0; }
  double span() const { return isArc() ? std::abs(sweep()) : 1; }
  KyGePoint2d evalPoint(double s) const { return pointAt(s / span()); }
  void evalPointAndDeriv(double s, KyGePoint3d* p, KyGeVector3d* deriv) const {
    *p = evalPoint(s);
    *deriv = isArc() ? tangentAt(s / span()) / std::abs(curvature()) : end - start;
  }
  // The parameter of the nearest point between the ends.
  double closestParam(const KyGePoint2d& point) const {
    return std::clamp(fractionOf(point), 0.0, 1.0) * span();
  }
  double distAtParam(double s) const { return length() * (s / span()); }
  double paramAtDist(double distance) const { return length() > 0 ? span() * (distance / length()) : 0; }
};

// A place on a polyline: a vertex, or a fraction below 1 of the segment that starts there.
struct QvPolylinePlace {
  int32_t index = 0;
  double fraction = 0;
};

// A vertex of a piece of a polyline.
struct KoGePolyline2dSplitRecord {
  KyGePoint2d point;
  double bulge;
  QvPolylinePlace place;
};

// Points in the plane, joined by lines and by arcs with the bulges of their first points. The parameter is
// the sum of the segments' own. An outline is closed by repeating its first point.
class KoGePolyline2d : public QvBaseCurve {
 public:
  using Piece = std::vector<KoGePolyline2dSplitRecord>;

  KoGePolyline2d() = default;
  // Missing bulges are 0.
  KoGePolyline2d(KyArray<double> bulges, KyArray<KyGePoint2d> vertices)
      : vertices_(std::move(vertices)), bulges_(std::move(bulges)) {}

  // Replaces what the arrays held. Always true.
  bool getData(KyArray<KyGePoint2d>& vertices, KyArray<double>& bulges) const;
  int32_t numSegments() const { return std::max(vertices_.length() - 1, 0); }
  // The segment with this index, if there is one.
  std::optional<KoGePolyline2dCurveSeg> segmentAt(int32_t index) const;

  QvCurvePtr clone() const override { return std::make_unique<KoGePolyline2d>(*this); }
  double startParam() const override { return 0; }
  double endParam() const override { return sums().params.back(); }
  double period() const override { return 0; }
  // Before the start the first segment goes on. At a vertex the derivative is that of the segment before.
  using QvBaseCurve::evalPoint;
  int evalPoint(double t, KyGePoint3d* p) const override;
  int evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const override;
  // `kQvNothing` beyond the ends.
  int distAtParam(double t, double* length) const override;
  int paramAtDist(double distance, double* t) const override;
  // The nearest point; of equally near segments, that of the first. `kQvNoValue` for a point that lies beyond
  // an end of an open polyline by more than `gTol`.
  int closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double tol = QvBase::kTiny,
                   double excludedParam = QvBase::kInfinite) const override;
  // The nearest point, with both ends of the polyline or only with the last one.
  virtual int closestPointOrVertex(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist,
                                   bool skipFirstVertex) const {
    return closestPointTo(q, p, t, dist, skipFirstVertex);
  }

  // The place of a parameter; none outside the range. A parameter within 1e-10 of a vertex is at it.
  std::optional<QvPolylinePlace> locateParam(double t) const;
  Piece getPieceBetween(const QvPolylinePlace& from, const QvPolylinePlace& to) const;
  // The piece between two parameters, as a polyline that the caller owns. False, and null, when they aren't
  // in order or one lies outside.
  bool getPieceBetween(double from, double to, KyGePolyline2d*& piece) const;
  // All pieces between the start, the parameters in rising order and each once, and the end. None when a
  // parameter lies outside.
  std::vector<Piece> piecesAt(const KyArray<double>& params) const;
  // Appends the pieces between the parameters as polylines that the caller owns. Without a parameter, one
  // copy.
  bool getSplitCurves(const KyArray<double>& params, std::vector<KyGePolyline2d*>& pieces) const;

  // Appends the outlines, which the caller owns; see `offsetPathCore`. False when there is none.
  bool getOffsetCurves(double distance, const KyGePoint3d& sidePoint, std::vector<KyGePolyline2d*>& outlines,
                       bool flip) const;
  // The polyline as a path, without the segments that are shorter than 1e-6. Ends as near as that close the
  // path.
  int toPath(QvBulgePath& path) const;
  static int appendPathAsPolyline(const QvBulgePath& path, std::vector<KyGePolyline2d*>& polylines);

 private:
  // Parameter and length from the start to each vertex.
  struct Sums {
    std::vector<double> params, lengths;
    double lengthTol;
  };

  KoGePolyline2dCurveSeg segment(int32_t index) const {
    return {{vertices_[index], vertices_[index + 1], index < bulges_.length() ? bulges_[index] : 0}};
  }
  const Sums& sums() const;
  const QvCurveBoxes& boxes() const;
  // The place of a parameter. At a vertex that is on the segment which ends there, not on the one that starts
  // there; the fraction may be 1.
  std::optional<QvPolylinePlace> placeOfParam(double t) const;
  bool liesBeyondAnEnd(const KyGePoint2d& point, const QvPolylinePlace& nearest) const;

  KyArray<KyGePoint2d> vertices_;
  KyArray<double> bulges_;
  // Made on first use.
  mutable std::optional<Sums> sums_;
  mutable std::optional<QvCurveBoxes> boxes_;
};

// The public face of such a polyline. `ok`, when given, tells whether there is an answer; without one a query
// gives 0 or the origin. The tolerances count for nothing.
class KyGePolyline2d {
 public:
  KyGePolyline2d() = default;
  explicit KyGePolyline2d(const KyArray<KyGePoint2d>& vertices) : kernel_(KyArray<double>(), vertices) {}
  KyGePolyline2d(const KyGeKnotVector& bulges, const KyArray<KyGePoint2d>& vertices)
      : kernel_(bulges.knots(), vertices) {}

  const KoGePolyline2d& kernelCurve() const { return kernel_; }
  bool GetData(KyArray<KyGePoint2d>& vertices, KyArray<double>& bulges) const {
    return kernel_.getData(vertices, bulges);
  }
  // Append polylines that the caller owns.
  bool GetOffsetCurves(double distance, const KyGePoint3d& sidePoint, std::vector<KyGePolyline2d*>& outlines,
                       bool flip) const {
    return kernel_.getOffsetCurves(distance, sidePoint, outlines, flip);
  }
  bool GetSplitCurves(const KyArray<double>& params, std::vector<KyGePolyline2d*>& pieces) const {
    return kernel_.getSplitCurves(params, pieces);
  }

  KyGePoint2d evalPoint(double param, bool* ok = nullptr) const { return kernel_.evalPoint(param, ok); }
  KyGeVector2d getFirstDeriv(double param, bool* ok = nullptr) const {
    return kernel_.getFirstDeriv(param, ok);
  }
  double paramOf(const KyGePoint2d& point, const KyGeTol& = KyGeContext::gTol, bool* ok = nullptr) const {
    return kernel_.paramOf(point, ok);
  }
  double paramOfDis(double distance, bool* ok = nullptr) const { return kernel_.paramOfDis(distance, ok); }
  double distanceOfParam(double param, bool* ok = nullptr) const {
    return kernel_.distanceOfParam(param, ok);
  }
  // The length along the polyline to its point nearest to `point`.
  double distanceTo(const KyGePoint2d& point, const KyGeTol& = KyGeContext::gTol, bool* ok = nullptr) const {
    return kernel_.distanceTo(point, ok);
  }
  void getInterval(KyGeInterval& interval) const { kernel_.getInterval(interval); }
  KyGePoint2d closestPointTo(const KyGePoint2d& point, const KyGeTol& = KyGeContext::gTol,
                             bool* ok = nullptr) const;
  // False, with `point` untouched, without a segment.
  bool hasStartPoint(KyGePoint2d& point) const;
  bool hasEndPoint(KyGePoint2d& point) const;

 private:
  KoGePolyline2d kernel_;
};
