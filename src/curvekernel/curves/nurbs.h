#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "curvekernel/basics/knots.h"
#include "curvekernel/curves/curve_pieces.h"
#include "geometry/nurbs/nurbs_arrays.h"

class QvBaseNurbsCurve;
using QvNurbsPtr = std::unique_ptr<QvBaseNurbsCurve>;

// A spline, open or periodic. Its range may be a part of its knots'. One whose constructor failed is empty,
// and every question fails. The questions are answered in nurbs_queries.cpp, and curves fitted in
// curvekernel/algorithms/fitting.cpp.
class QvBaseNurbsCurve : public QvBaseCurve {
 public:
  QvBaseNurbsCurve(QvBaseGeoKnots knots, QvBaseGeoControlPoint controlPoints, int* status)
      : QvBaseNurbsCurve(std::move(knots), std::move(controlPoints), {}, status) {}
  // The control points are multiplied by their weights already. There may be no weights.
  QvBaseNurbsCurve(QvBaseGeoKnots knots, QvBaseGeoControlPoint controlPoints, QvBaseDoubleArray weights,
                   int* status);
  // The range is that of the knots all the same.
  QvBaseNurbsCurve(QvBaseGeoKnots knots, QvBaseGeoControlPoint controlPoints, QvBaseDoubleArray weights,
                   double /*start*/, double /*end*/, double /*period*/, int* status)
      : QvBaseNurbsCurve(std::move(knots), std::move(controlPoints), std::move(weights), status) {}
  // A copy without `projected` and `tag`.
  QvBaseNurbsCurve(const QvBaseNurbsCurve& other, int* status);
  // Made from the numbers of the first kernel. Knots that aren't clamped get so.
  QvBaseNurbsCurve(const KgeNurbsArrays& arrays, int* status);
  // A cubic that follows a bounded curve within `tol`, with the same parameters.
  QvBaseNurbsCurve(const QvBaseCurve& source, double tol, int* status);

  int degree() const { return knots_.degree(); }
  const QvBaseGeoKnots& knots() const { return knots_; }
  int controlPointCount() const { return points_.count(); }
  // The control point as it is drawn, not multiplied by its weight. Points and weights take any index.
  KyGePoint3d controlPointAt(int index) const { return points_.pointAt(index) / weightAt(index); }
  double weightAt(int index) const { return isRational() ? weights_[weights_.wrappedIndex(index)] : 1; }
  // The piece between two parameters as the first kernel keeps it, clamped. Empty when there is none.
  KgeNurbsArrays arraysBetween(double t0, double t1) const;
  // The range in the two forms in which it is searched: the numbers of the first kernel, and pieces for
  // crossings. Each is made once, and good until the curve changes.
  const KgeNurbsArrays& arrays() const;
  const QvCurvePieces& pieces() const;
  // The size of the largest coordinate.
  double farthest() const;

  enum Side : int { kBefore = -1, kAfter = 1, kBothSides = 2 };
  // Cuts the whole range of the knots. Within 1e-6 of an end one side is a copy and the other null.
  int splitAt(double t, int side, QvNurbsPtr* before, QvNurbsPtr* after) const;
  int getSubCurve(double t0, double t1, QvNurbsPtr* out) const;
  // The curve at a distance on the side of a point, within `tol`. The sign of `distance` doesn't count.
  int offsetToSide(double distance, const KyGePoint3d& side, double tol, QvNurbsPtr* out,
                   const KyGeVector3d* normal = nullptr) const;
  // Inserts a knot as `QvBaseGeoKnots::insertKnot` does, and leaves the shape as it is.
  int insertKnotRefit(double* t, int continuity, int* index, int* inserted);
  void swapWith(QvBaseNurbsCurve* other);
  // Checks knots, points and weights against each other, drops weights that are all equal, and takes the
  // range from the knots.
  int validateMembers();
  // Leave the curve empty. `detachAll` empties its range too.
  void releaseMembers();
  void detachAll();

  QvCurvePtr clone() const override { return std::make_unique<QvBaseNurbsCurve>(*this, nullptr); }
  QvCurveType curveType() const override { return kQvNurbs; }
  int costEstimate() const override { return controlPointCount() * degree() * degree() * 12; }
  bool isPlanar() const override { return isPlanar_; }
  bool isRational() const override { return !weights_.isEmpty(); }
  bool isClosed() const override;
  double startParam() const override { return start_; }
  double endParam() const override { return end_; }
  double period() const override { return knots_.period(); }
  int appendSampleParams(QvBaseDoubleArray* out, const double* from = nullptr,
                         const double* to = nullptr) const override;
  int getBreakParams(int level, QvBaseDoubleArray* out) const override;
  int nextBreakParam(double t, double* next) const override;

  using QvBaseCurve::evalPoint;
  int evalPoint(double t, KyGePoint3d* p) const override;
  int evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const override;
  // Knows derivatives up to the second.
  int evalDerivs(double t, int n, KyGeVector3d* out) const override;
  int evalPointAndWeight(double t, KyGePoint3d* p, double* weight) const override;
  int extendExtents(int mode, bool skipStart, QvBaseGeoExtents* extents,
                    const QvBaseGeoTransform* transform) const override;

  int integrate(const QvBaseInterval& function, double t0, double t1, double* result) const override;
  int reparamByLength(double t0, double t1, QvCurvePtr* out) const override;

  int closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double tol = QvBase::kTiny,
                   double excludedParam = QvBase::kInfinite) const override;
  int perpendicularFoot(const KyGePoint3d& q, const KyGePoint3d* hint, KyGePoint3d* foot,
                        double* t) const override;
  int rayCrossings(const QvBaseGeoLine& ray, int* count) const override;

  // Always gives the start too, and fewer than 8,192 samples.
  int sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                  QvBaseGeoCacheObject* out) const override;
  int toNurbs(double tol, QvCurvePtr* out) const override;

  // Moves the first or the last control point.
  int setEndPoint(int which, const KyGePoint3d& p) override;
  int setInterval(double t0, double t1) override;
  int moveStartTo(double t) override { return t <= end_ ? setRange(t, end_) : kQvFailed; }
  int moveEndTo(double t) override { return t >= start_ ? setRange(start_, t) : kQvFailed; }
  int trimmedTo(double t0, double t1, QvCurvePtr& self) override;
  int nextSimpleCurve(int* index, QvCurvePtr& self, QvCurvePtr* out) override;
  int reverse() override;
  int translate(const KyGeVector3d& v) override;
  bool canTransformInPlace() const override { return true; }
  int transformBy(const QvBaseGeoTransform& transform) override;

  int offsetDistanceCheck(double distance, double tol, const KyGeVector3d* normal) const override;
  QvCurvePtr projectOntoPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* direction,
                              bool toPlaneCoordinates) const override;

  int acceptGeneral(QvBaseCurveVisitor& visitor) const override;
  int acceptStore(QvBaseCurveVisitor& visitor) const override;
  // Writes the control points as they are stored, and no weights.
  int writeBinary(unsigned char** cursor) const override;
  int binarySize() const override { return 28 + knots_.binarySize() + points_.binarySize(); }

  // Calls `visit` with the index and the ends of each part of the range that lies in one knot span, until
  // that fails.
  int forEachSpan(double t0, double t1, const std::function<int(int, double, double)>& visit) const;
  // Calls `visit` with the parameters at `steps(span)` equal steps through each such part, and last with
  // `t1`.
  int forEachStep(double t0, double t1, const std::function<int(int span)>& steps,
                  const std::function<int(double)>& visit) const;

 private:
  friend int interpolateAtGreville(QvBaseNurbsCurve&, const QvBaseCurve&, int, int);

  // Empties the curve unless the status is good.
  void finishConstruction(int status, int* out);
  int takeArrays(const KgeNurbsArrays& arrays);
  int approximate(const QvBaseCurve& source, double tol);
  int fitControlPoints(const QvBaseCurve& source);
  QvBaseGeoControlPoint drawnPoints() const;
  int setRange(double start, double end);
  void setControlPoint(int index, const KyGePoint3d& p);
  int pieceBetween(double t0, double t1, QvNurbsPtr* out) const;
  KgeNurbsArrays unrolled(double t0, double t1) const;
  int spanStepEstimate(int first, double tol) const;

  double start_ = 0, end_ = 0;
  bool isPlanar_ = true;
  QvBaseGeoKnots knots_;
  // Multiplied by their weights.
  QvBaseGeoControlPoint points_;
  QvBaseDoubleArray weights_;
  struct Searchable : KgeNurbsArrays {
    std::optional<QvCurvePieces> pieces;
    double farthest = 0;
  };
  // Made when it is needed, dropped by every change.
  mutable std::shared_ptr<Searchable> arrays_;
};

// Null unless the curve is a NURBS.
inline const QvBaseNurbsCurve* qvBaseAsNurbs(const QvBaseCurve* curve) {
  return curve->curveType() == kQvNurbs ? static_cast<const QvBaseNurbsCurve*>(curve) : nullptr;
}
