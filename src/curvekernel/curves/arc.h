#pragma once

#include "curvekernel/curves/base_curve.h"

// An arc of an ellipse or a circle: center + major * cos t + minor * sin t. The angles always rise, so the
// sense is that from the major axis to the minor one. Either axis may be the longer.
class QvBaseEllipArc : public QvBaseCurve {
 public:
  QvBaseEllipArc(const KyGePoint3d& center, const KyGeVector3d& major, const KyGeVector3d& minor,
                 double startAngle, double endAngle)
      : start_(startAngle), end_(endAngle), center_(center), major_(major), minor_(minor) {}
  // Begins at angle 0. The points must differ and the bulge must not be 0.
  QvBaseEllipArc(const KyGePoint3d& from, const KyGePoint3d& to, double bulge, int* status,
                 const KyGeVector3d* normal = nullptr);
  // A whole circle, and an arc of one; a negative sweep goes clockwise. Both fail for a radius of 1e-6 or
  // less.
  QvBaseEllipArc(const KyGePoint3d& center, double radius, int* status);
  QvBaseEllipArc(double radius, const KyGePoint3d& center, double startAngle, double sweep, int* status);
  // An arc that leaves `from` along the tangent, turns towards `to`, and ends in its direction from the
  // center.
  QvBaseEllipArc(const KyGePoint3d& from, const KyGeVector3d& tangent, const KyGePoint3d& to, double radius,
                 int* status);

  const KyGePoint3d& center() const { return center_; }
  const KyGeVector3d& majorAxis() const { return major_; }
  const KyGeVector3d& minorAxis() const { return minor_; }
  double sweep() const { return end_ - start_; }
  // Whether the arc runs clockwise, seen from above.
  bool isClockwise() const { return qvBaseVecTriple(major_, minor_) < 0; }
  double maxRadius() const { return std::max(major_.length(), minor_.length()); }
  // Whether the axes differ by no more than 1e-6. `radius` becomes `maxRadius` in any case.
  bool isCircular(double* radius = nullptr) const;
  // The angle of a point from the major axis. On circles that is its parameter, but not yet in the range.
  // Fails at the center.
  int angleOfPoint(const KyGePoint3d& p, double* angle) const;
  // The parameter of a point of the whole ellipse, between -pi and pi.
  double eccentricAngleOf(const KyGePoint3d& p) const;
  QvBaseGeo3Vector unitNormal() const;
  bool isInXYPlane() const;
  bool isCoplanarWith(const QvBaseEllipArc& other) const;
  // Appends one parameter between the two at which the tangent is perpendicular to `direction`, by halving.
  int findTangentPerpendicular(double t0, double t1, const KyGeVector3d& direction, int depth,
                               QvBaseDoubleArray* out) const;

  // The minor axis becomes the major one.
  bool swapAxes();
  // Turns both angles and the minor axis round. The caller sees to it that the angles rise.
  void negateAngles();
  // Makes the axes perpendicular, and says whether they weren't. The caller takes `theta` off both angles.
  bool orthogonaliseAxes(double* theta);

  QvCurvePtr clone() const override { return std::make_unique<QvBaseEllipArc>(*this); }
  QvCurveType curveType() const override { return kQvEllipArc; }
  int costEstimate() const override { return 4; }
  bool isPlanar() const override { return true; }
  bool isClosed() const override { return std::abs(sweep() - QvBase::kArcFullTurn) <= QvBase::kTiny; }
  double startParam() const override { return start_; }
  double endParam() const override { return end_; }
  double period() const override { return QvBase::kArcFullTurn; }

  // Evaluation fails for parameters beyond 1000, with the values at 0.
  using QvBaseCurve::evalPoint;
  int evalPoint(double t, KyGePoint3d* p) const override;
  int evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const override;
  int evalDerivs(double t, int n, KyGeVector3d* out) const override;
  int extendExtents(int mode, bool skipStart, QvBaseGeoExtents* extents,
                    const QvBaseGeoTransform* transform) const override;

  int length(double* length) const override;
  int distAtParam(double t, double* length) const override;
  // Knows the lengths along circles only.
  int paramAtDist(double distance, double* t) const override;
  int addSignedArea(double* sum, const KyGeVector3d* normal = nullptr) const override;
  int reparamByLength(double t0, double t1, QvCurvePtr* out) const override;

  int closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double tol = QvBase::kTiny,
                   double excludedParam = QvBase::kInfinite) const override;
  bool projectedParamOf(const KyGePoint3d& q, const QvBaseGeoVector& normal, double tol,
                        double* t) const override {
    return nearestSeenAlong(q, normal, tol, t) < QvBase::kInfinite;
  }
  int tangentParam(const KyGePoint3d& q, double seed, double* t) const override;
  int perpendicularFoot(const KyGePoint3d& q, const KyGePoint3d* hint, KyGePoint3d* foot,
                        double* t) const override;
  int selfIntersectParams(QvBaseDoubleArray*, double) const override { return kQvOk; }
  int selfIntersectAlong(QvBaseDoubleArray*, double, const QvBaseGeoVector&,
                         const KyGePoint3d*) const override {
    return kQvFailed;
  }
  int rayCrossings(const QvBaseGeoLine& ray, int* count) const override;

  // The samples stand at equal angles, and are no more than 4,096.
  int sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                  QvBaseGeoCacheObject* out) const override;
  int approxKnots(double tol, QvBaseGeoKnots* out) const override;
  int toNurbs(double tol, QvCurvePtr* out) const override;
  // Knows circles only. A whole one gives two halves.
  int getBulgeVertices(KyGePoint3d points[2], double bulges[2], int* count) const override;

  int setInterval(double t0, double t1) override;
  int moveStartTo(double t) override;
  int moveEndTo(double t) override;
  int reverse() override;
  int translate(const KyGeVector3d& v) override;
  bool canTransformInPlace() const override { return true; }
  int transformBy(const QvBaseGeoTransform& transform) override;

  // The radius of a circle may become negative: ask `offsetDistanceCheck` first.
  int offsetCurve(double distance, QvCurvePtr* out, const KyGeVector3d* normal = nullptr) const override;
  int offsetDistanceCheck(double distance, double tol, const KyGeVector3d* normal) const override;
  // Seen from its edge an arc gives a segment.
  QvCurvePtr projectOntoPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* direction,
                              bool toPlaneCoordinates) const override;

  // Shows an arc, but no whole ellipse.
  int acceptGeneral(QvBaseCurveVisitor& visitor) const override;
  int acceptStore(QvBaseCurveVisitor& visitor) const override;

 private:
  KyGePoint3d pointAt(double t) const;
  bool isWhole() const { return sweep() > QvBase::kArcFullTurn - QvBase::kTiny; }
  void setCircle(const KyGePoint3d& center, double radius);
  void shiftAngles(double by);
  // Calls `visit` with the parameters in the range at which the arc reaches farthest along and against it.
  template <class Visit>
  void forEachExtreme(const KyGeVector3d& direction, const Visit& visit) const;
  int footOnEllipse(const KyGePoint3d& q, KyGePoint3d* p, double* t) const;
  QvCurvePtr projectEdgeOn(const QvBaseGeoPlane& plane, const QvBaseGeoVector& direction,
                           bool toPlaneCoordinates) const;

  double start_ = 0, end_ = 0;
  KyGePoint3d center_;
  KyGeVector3d major_, minor_;
};

// A whole ellipse or circle.
class QvBaseEllip : public QvBaseEllipArc {
 public:
  QvBaseEllip(const KyGePoint3d& center, double radius, int* status)
      : QvBaseEllipArc(center, radius, status) {}
  explicit QvBaseEllip(const QvBaseEllipArc& whole) : QvBaseEllipArc(whole) {}

  QvCurvePtr clone() const override { return std::make_unique<QvBaseEllip>(*this); }
  // The piece is a plain arc.
  int trimmedTo(double t0, double t1, QvCurvePtr& self) override;
  int acceptStore(QvBaseCurveVisitor& visitor) const override;
};

// Null unless the curve is an arc.
inline const QvBaseEllipArc* qvBaseAsArc(const QvBaseCurve* curve) {
  return curve->curveType() == kQvEllipArc ? static_cast<const QvBaseEllipArc*>(curve) : nullptr;
}

// Moves `angle` by whole turns as near to `reference` as it gets.
void qvBaseWrapAngleNear(double reference, double* angle);

// The none, one or two angles at which x * cos + y * sin + c = 0. Fails when x and y are both 0.
int qvBaseSolveCosSin(double x, double y, double c, int* count, double* t1, double* t2);
