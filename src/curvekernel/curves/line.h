#pragma once

#include "curvekernel/curves/base_curve.h"

// A segment, with parameters from 0 to 1; also what the straight curves share.
class QvBaseGeoLine : public QvBaseCurve {
 public:
  QvBaseGeoLine(const KyGePoint3d& start, const KyGePoint3d& end) : first_(start), second_(end) {}

  // The point at parameter 0, and the step to that at 1.
  const KyGePoint3d& basePoint() const { return first_; }
  virtual KyGeVector3d direction() const { return second_ - first_; }
  // The X axis for a segment of no length. Rays and construction lines answer their `direction`.
  virtual KyGeVector3d unitDirection() const;
  // Writes the ends that the curve has; `kQvNothing` unless it has both.
  int getEndPoints(KyGePoint3d* start, KyGePoint3d* end) const;
  // `kQvNoDirection` for no length.
  int evalPointTangentCurvature(double t, KyGePoint3d* p, KyGeVector3d* unitTangent, double* curvature) const;
  virtual bool isZeroLength() const;

  void setBasePoint(const KyGePoint3d& p) { first_ = p; }
  void setFirstPoint(const KyGePoint3d& p) { first_ = p; }
  // The point at parameter 1.
  virtual void setSecondPoint(const KyGePoint3d& p) { second_ = p; }
  bool flattenZ();

  QvCurvePtr clone() const override { return std::make_unique<QvBaseGeoLine>(*this); }
  QvCurveType curveType() const override { return kQvSegment; }
  int costEstimate() const override { return 1; }
  bool isDegenerate() const override { return direction().length() < QvBase::kTiny; }
  bool isAxisParallel(bool noVertical, double x) const override;
  double startParam() const override { return 0; }
  double endParam() const override { return 1; }
  double period() const override { return 0; }
  int appendSampleParams(QvBaseDoubleArray* out, const double* = nullptr,
                         const double* = nullptr) const override {
    return out->append(0);
  }

  using QvBaseCurve::evalPoint;
  int evalPoint(double t, KyGePoint3d* p) const override;
  int evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const override;
  int evalDerivs(double t, int n, KyGeVector3d* out) const override;
  int startPoint(KyGePoint3d* p) const override;
  int endPoint(KyGePoint3d* p) const override;
  int extendExtents(int mode, bool skipStart, QvBaseGeoExtents* extents,
                    const QvBaseGeoTransform* transform) const override;

  int length(double* length) const override;
  int lengthBetween(double t0, double t1, double* length) const override;
  int distAtParam(double t, double* length) const override;
  int paramAtDist(double distance, double* t) const override;
  // Answers between the ends only.
  int pointAtDist(double distance, double* t, KyGePoint3d* p) const override;
  int addSignedArea(double* sum, const KyGeVector3d* normal = nullptr) const override;
  int divideByLength(int n, QvBasePointArray* points, QvBaseDoubleArray* params) const override {
    return divideByParam(n, points, params);
  }
  int reparamByLength(double t0, double t1, QvCurvePtr* out) const override {
    return reparamEvenly(t0, t1, direction().length(), out);
  }

  int closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double tol = QvBase::kTiny,
                   double excludedParam = QvBase::kInfinite) const override;
  bool projectedParamOf(const KyGePoint3d& q, const QvBaseGeoVector& normal, double tol,
                        double* t) const override;
  // Writes a foot beyond the ends too.
  int perpendicularFoot(const KyGePoint3d& q, const KyGePoint3d* hint, KyGePoint3d* foot,
                        double* t) const override;
  int selfIntersectParams(QvBaseDoubleArray*, double) const override { return kQvOk; }
  int selfIntersectAlong(QvBaseDoubleArray*, double, const QvBaseGeoVector&,
                         const KyGePoint3d*) const override {
    return kQvFailed;
  }
  int rayCrossings(const QvBaseGeoLine& ray, int* count) const override;

  int sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                  QvBaseGeoCacheObject* out) const override;
  int toNurbs(double tol, QvCurvePtr* out) const override;
  int getBulgeVertices(KyGePoint3d points[2], double bulges[2], int* count) const override;

  int setEndPoint(int which, const KyGePoint3d& p) override;
  int moveStartTo(double t) override { return evalPoint(t, &first_); }
  int moveEndTo(double t) override { return evalPoint(t, &second_); }
  int trimmedTo(double t0, double t1, QvCurvePtr& self) override;
  // A segment comes out as a construction line, which keeps its parameters when it is cut.
  int nextSimpleCurve(int* index, QvCurvePtr& self, QvCurvePtr* out) override;
  bool joinCollinear(const QvBaseCurve* other) override;
  int reverse() override;
  int translate(const KyGeVector3d& v) override;
  bool canTransformInPlace() const override { return true; }
  int transformBy(const QvBaseGeoTransform& transform) override;

  int offsetCurve(double distance, QvCurvePtr* out, const KyGeVector3d* normal = nullptr) const override;
  int offsetDistanceCheck(double, double, const KyGeVector3d*) const override { return kQvOk; }
  QvCurvePtr projectOntoPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* direction,
                              bool toPlaneCoordinates) const override;

  int acceptStore(QvBaseCurveVisitor& visitor) const override;
  // Writes the two stored points alone, whatever the class.
  int writeBinary(unsigned char** cursor) const override;
  int binarySize() const override { return 4 + 2 * qvBasePointBinarySize(); }

 protected:
  KyGePoint3d pointAt(double t) const { return first_ + direction() * t; }

  // `second_` is the end of a segment, but the direction of the others.
  KyGePoint3d first_, second_;
};

// A ray from a point along a direction, whose length is the unit of the parameter. It can't be given an end.
class QvBaseGeoRay : public QvBaseGeoLine {
 public:
  QvBaseGeoRay(const KyGePoint3d& base, const KyGeVector3d& direction)
      : QvBaseGeoLine(base, direction.asPoint()) {}

  int evalPointDirCurvature(double t, KyGePoint3d* p, KyGeVector3d* direction, double* curvature) const;

  KyGeVector3d direction() const override { return second_.asVector(); }
  KyGeVector3d unitDirection() const override { return direction(); }
  bool isZeroLength() const override { return false; }
  void setSecondPoint(const KyGePoint3d& p) override { second_ = (p - first_).asPoint(); }

  QvCurvePtr clone() const override { return std::make_unique<QvBaseGeoRay>(*this); }
  QvCurveType curveType() const override { return kQvRay; }
  bool isDegenerate() const override { return false; }
  double endParam() const override { return QvBase::kInfinite; }
  bool normalizeParam(double& t) const override { return t >= 0; }

  using QvBaseCurve::evalPoint;
  int evalPoint(double t, KyGePoint3d* p) const override;
  int endPoint(KyGePoint3d*) const override { return kQvNothing; }
  int extendExtents(int mode, bool skipStart, QvBaseGeoExtents* extents,
                    const QvBaseGeoTransform* transform) const override;
  // Adds only the points at 0 and 1.
  int addToExtents(bool skipStart, QvBaseGeoExtents* extents,
                   const QvBaseGeoTransform* transform = nullptr) const override;

  int length(double*) const override { return kQvFailed; }
  int addSignedArea(double*, const KyGeVector3d* = nullptr) const override { return kQvFailed; }
  int divideByParam(int, QvBasePointArray*, QvBaseDoubleArray*) const override { return kQvFailed; }
  int rayCrossings(const QvBaseGeoLine&, int*) const override { return kQvFailed; }
  int sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                  QvBaseGeoCacheObject* out) const override;
  int getBulgeVertices(KyGePoint3d[2], double[2], int*) const override { return kQvFailed; }

  int moveEndTo(double t) override { return t >= QvBase::kInfinite ? kQvOk : kQvFailed; }
  int trimmedTo(double t0, double t1, QvCurvePtr& self) override;
  int nextSimpleCurve(int* index, QvCurvePtr& self, QvCurvePtr* out) override {
    return QvBaseCurve::nextSimpleCurve(index, self, out);
  }
  bool joinCollinear(const QvBaseCurve*) override { return false; }
  int reverse() override { return kQvFailed; }
  int translate(const KyGeVector3d& v) override;
  int transformBy(const QvBaseGeoTransform& transform) override;
  QvCurvePtr projectOntoPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* direction,
                              bool toPlaneCoordinates) const override;

  int acceptGeneral(QvBaseCurveVisitor&) const override { return kQvFailed; }
  int acceptStore(QvBaseCurveVisitor&) const override { return kQvFailed; }
};

// A construction line, of which a window of parameters counts. Either end of that may be infinite.
class QvBaseGeoXline : public QvBaseGeoRay {
 public:
  QvBaseGeoXline(const KyGePoint3d& base, const KyGeVector3d& direction, double start = -QvBase::kInfinite,
                 double end = QvBase::kInfinite)
      : QvBaseGeoRay(base, direction), start_(start), end_(end) {}
  // The whole line of a segment, with the window from 0 to 1.
  explicit QvBaseGeoXline(const QvBaseGeoLine& line)
      : QvBaseGeoXline(line.basePoint(), line.direction(), 0, 1) {}

  bool isZeroLength() const override { return std::abs(end_ - start_) <= QvBase::kSmall; }

  QvCurvePtr clone() const override { return std::make_unique<QvBaseGeoXline>(*this); }
  QvCurveType curveType() const override { return kQvXline; }
  bool isDegenerate() const override { return QvBaseCurve::isDegenerate(); }
  double startParam() const override { return start_; }
  double endParam() const override { return end_; }
  bool normalizeParam(double& t) const override { return QvBaseCurve::normalizeParam(t); }

  int startPoint(KyGePoint3d* p) const override { return evalPoint(start_, p) ? kQvNothing : kQvOk; }
  int endPoint(KyGePoint3d* p) const override { return evalPoint(end_, p) ? kQvNothing : kQvOk; }
  int extendExtents(int mode, bool, QvBaseGeoExtents* extents,
                    const QvBaseGeoTransform* transform) const override {
    return QvBaseGeoRay::extendExtents(mode, false, extents, transform);
  }
  // Adds the window, if it is bounded.
  int addToExtents(bool skipStart, QvBaseGeoExtents* extents,
                   const QvBaseGeoTransform* transform = nullptr) const override;

  int length(double* length) const override { return QvBaseGeoLine::length(length); }
  int addSignedArea(double* sum, const KyGeVector3d* normal = nullptr) const override {
    return QvBaseGeoLine::addSignedArea(sum, normal);
  }
  int rayCrossings(const QvBaseGeoLine& ray, int* count) const override {
    return QvBaseGeoLine::rayCrossings(ray, count);
  }
  int sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                  QvBaseGeoCacheObject* out) const override;
  int getBulgeVertices(KyGePoint3d points[2], double bulges[2], int* count) const override {
    return QvBaseGeoLine::getBulgeVertices(points, bulges, count);
  }

  int setInterval(double t0, double t1) override;
  int moveStartTo(double t) override;
  int moveEndTo(double t) override;
  int trimmedTo(double t0, double t1, QvCurvePtr&) override { return setInterval(t0, t1); }
  int reverse() override;

  int acceptGeneral(QvBaseCurveVisitor& visitor) const override;
  int acceptStore(QvBaseCurveVisitor& visitor) const override;

 private:
  double start_, end_;
};

// Null unless the curve is a segment, a ray or a construction line.
inline const QvBaseGeoLine* qvBaseAsLine(const QvBaseCurve* curve) {
  const QvCurveType type = curve->curveType();
  return type >= kQvSegment && type <= kQvXline ? static_cast<const QvBaseGeoLine*>(curve) : nullptr;
}

// Finds where a run of points crosses a straight curve, extended, seen from above.
class QvBaseGeoIntercept {
 public:
  // `kQvNoDirection` for a line that has none.
  QvBaseGeoIntercept(const QvBaseGeoLine* line, int* status);

  // Positive to the left of the line.
  double sideOf(const KyGePoint3d& p) const { return qvBaseVecTriple(direction_, p - base_); }
  double paramOf(const KyGePoint3d& p) const {
    return direction_.dotProduct(p - base_) / direction_.lengthSqrd();
  }
  // Whether the step from the last point to this one crosses the line: where on the line, and how much the
  // last point counts for the crossing. Otherwise both are 0.
  bool next(const KyGePoint3d& p, double* lineParam, double* previousWeight);

 private:
  KyGePoint3d base_, previous_;
  KyGeVector3d direction_;
  double previousSide_ = 0;
};
