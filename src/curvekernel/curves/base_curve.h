#pragma once

#include "curvekernel/basics/extents.h"
#include "curvekernel/basics/interval.h"
#include "curvekernel/curves/sample_caches.h"

class QvBaseCurve;
class QvBaseCurveVisitor;
class QvBaseGeoKnots;
class QvBaseGeoLine;
class QvBaseGeoPlane;

using QvCurvePtr = std::unique_ptr<QvBaseCurve>;

enum QvCurveType : int {
  kQvSegment = 0,
  kQvRay = 1,
  kQvXline = 2,
  kQvEllipArc = 4,
  kQvNurbs = 5,
  kQvTransformedCurve = 8,
  kQvCompositeCurve = 9,
  kQvMappedCurve = 10,
  kQvOtherCurve = 11,
};

// A curve in space over a range of parameters. One that can evaluate itself can do nearly all the rest by the
// bodies given here. Operations answer a status of curvekernel/basics/status.h. A normal may be null, for the
// Z axis; so may a transform. A curve that is handed out is null after a failure.
//
// What is sampled, measured and asked for crossings with itself is in curvekernel/algorithms/: sampling.cpp,
// measuring.cpp and pair.cpp.
class QvBaseCurve : public QvBaseGeoObject {
 public:
  // Whether this came from `projectOntoPlane` in the plane's own coordinates.
  bool projected = false;
  // A number for the caller's own use.
  int32_t tag = 0;

  virtual QvCurvePtr clone() const = 0;
  virtual QvCurveType curveType() const { return kQvOtherCurve; }
  virtual int costEstimate() const { return 10000000; }
  // Whether the curve defines one plane that it lies in.
  virtual bool isPlanar() const { return false; }
  virtual bool isRational() const { return false; }
  virtual bool isDegenerate() const { return startParam() + QvBase::kTiny > endParam(); }
  virtual bool isClosed() const;
  virtual bool isBounded() const;
  // A straight curve that is horizontal, or vertical at 0 or at `x`.
  virtual bool isAxisParallel(bool /*noVertical*/, double /*x*/) const { return false; }

  // Parameters. An end that isn't there is `QvBase::kInfinite`.
  virtual double startParam() const = 0;
  virtual double endParam() const = 0;
  // The period of the parameters; 0 unless the curve is periodic.
  virtual double period() const = 0;
  // Moves `t` by periods into the range, and onto an end within 1e-9. False, with `t` as it was, if it lies
  // outside.
  virtual bool normalizeParam(double& t) const;
  // Appends parameters at which searches begin. A bound that is null is the curve's.
  virtual int appendSampleParams(QvBaseDoubleArray* out, const double* from = nullptr,
                                 const double* to = nullptr) const;
  // Replaces `out` by the ends and the places where the curve has fewer than `level` continuous derivatives.
  virtual int getBreakParams(int level, QvBaseDoubleArray* out) const;
  // The next corner; `kQvNothing`, with the end, when there is none.
  virtual int nextBreakParam(double t, double* next) const;

  // Evaluation.
  virtual int evalPoint(double /*t*/, KyGePoint3d*) const { return kQvFailed; }
  virtual int evalPointAndDeriv(double /*t*/, KyGePoint3d*, KyGeVector3d*) const { return kQvFailed; }
  // `out[0]` becomes the point, `out[k]` the derivative of order k, up to `n`.
  virtual int evalDerivs(double /*t*/, int /*n*/, KyGeVector3d* /*out*/) const { return kQvFailed; }
  // The point is multiplied by the weight.
  virtual int evalPointAndWeight(double t, KyGePoint3d* p, double* weight) const;
  // The curvature is positive in a left turn, and infinite where the curve stands still. `speed` may be null.
  virtual int evalTangentAndCurvature(double t, KyGePoint3d* p, KyGeVector3d* unitTangent, double* curvature,
                                      double* speed = nullptr, const KyGeVector3d* normal = nullptr) const;
  virtual int curvatureAt(double t, double* curvature, const KyGeVector3d* normal = nullptr) const;
  virtual int startPoint(KyGePoint3d* p) const { return evalPoint(startParam(), p); }
  virtual int endPoint(KyGePoint3d* p) const { return evalPoint(endParam(), p); }

  // Boxes. With mode 0 the box may be larger than the curve.
  virtual int extendExtents(int /*mode*/, bool /*skipStart*/, QvBaseGeoExtents*,
                            const QvBaseGeoTransform*) const {
    return kQvFailed;
  }
  virtual int addToExtents(bool skipStart, QvBaseGeoExtents* extents,
                           const QvBaseGeoTransform* transform = nullptr) const {
    return extendExtents(1, skipStart, extents, transform);
  }
  // Empty for a curve that knows no box. Answers `out`.
  QvBaseGeoExtents* getExtents(QvBaseGeoExtents* out) const;

  // Measuring.
  virtual int integrate(const QvBaseInterval& function, double t0, double t1, double* result) const;
  virtual int length(double* length) const;
  virtual int lengthBetween(double t0, double t1, double* length) const;
  virtual int distAtParam(double t, double* length) const;
  virtual int paramAtDist(double /*distance*/, double* /*t*/) const { return kQvNothing; }
  virtual int pointAtDist(double distance, double* t, KyGePoint3d* p) const;
  // Adds twice the area that the curve sweeps as seen from the origin, positive counter-clockwise.
  virtual int addSignedArea(double* sum, const KyGeVector3d* normal = nullptr) const;
  // Replaces `points` and `params` by the n - 1 places between n equal steps, and the end if the curve is
  // closed. `params` may be null.
  virtual int divideByParam(int n, QvBasePointArray* points, QvBaseDoubleArray* params) const;
  virtual int divideByLength(int n, QvBasePointArray* points, QvBaseDoubleArray* params) const;
  // The piece between two parameters, with its length for a parameter. It refers to this curve.
  virtual int reparamByLength(double t0, double t1, QvCurvePtr* out) const;

  // Searching.

  // The nearest point of the curve but for the one at `excludedParam`. Any within `tol` will do. Lines and
  // arcs know only feet of perpendiculars: beyond their ends they answer `kQvNothing`.
  virtual int closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist,
                           double tol = QvBase::kTiny, double excludedParam = QvBase::kInfinite) const;
  // The nearest point around a parameter.
  virtual int closestParamFrom(const KyGePoint3d& q, double seed, KyGePoint3d* p, double* t,
                               double* distSquared, double tol = QvBase::kTiny) const;
  // The nearest point, ends included.
  virtual int closestPointTo(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist,
                             bool skipStart = false) const;
  virtual bool isOn(const KyGePoint3d& q, double tol) const;
  // The parameter at which the curve covers `q`, seen along `normal`. Lines and arcs give the one that comes
  // nearest to that.
  virtual bool projectedParamOf(const KyGePoint3d& q, const QvBaseGeoVector& normal, double tol,
                                double* t) const;
  // A place near `seed` whose tangent runs through `q`.
  virtual int tangentParam(const KyGePoint3d& q, double seed, double* t) const;
  // The foot of a perpendicular from `q`; of several the one near `hint`, which may be null. A curve that
  // doesn't know writes nothing.
  virtual int perpendicularFoot(const KyGePoint3d& /*q*/, const KyGePoint3d* /*hint*/, KyGePoint3d* /*foot*/,
                                double* /*t*/) const {
    return kQvOk;
  }

  // Crossings.

  // Sorts both parameters of each crossing of the curve with itself into `out`. A loop no larger than `tol`
  // is no crossing.
  virtual int selfIntersectParams(QvBaseDoubleArray* out, double tol) const;
  // Finds where the curve crosses itself when it is seen along a direction. `origin` may be null.
  virtual int selfIntersectAlong(QvBaseDoubleArray* out, double tol, const QvBaseGeoVector& direction,
                                 const KyGePoint3d* origin) const;
  // Calls `updateParamBounds` with every parameter of `other` at which it meets this curve.
  virtual int intersectionParamBounds(const QvBaseCurve* other, bool keepZero, double* minPos, double* maxPos,
                                      double* maxNeg, double* minNeg) const;
  // Adds the crossings with a ray to `count`. `kQvNothing` when the ray touches the curve or runs through an
  // end.
  virtual int rayCrossings(const QvBaseGeoLine& /*ray*/, int* /*count*/) const { return kQvFailed; }

  // Approximations.

  // Gives points whose chords stay within `tol` of the curve.
  virtual int sample(double tol, const QvBaseGeoTransform* transform, QvBaseGeoCacheObject* out) const {
    return sampleRange(startParam(), endParam(), tol, transform, out);
  }
  // Samples the piece between two parameters. The body given here seeds `qvRandom`.
  virtual int sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                          QvBaseGeoCacheObject* out) const;
  // The knots of a cubic that can follow the curve within `tol`. Empty after a failure.
  virtual int approxKnots(double tol, QvBaseGeoKnots* out) const;
  // How far the piece from `t0` to `t0 + h` is from being a cubic; `kQvNothing` above `tol`. The caller gives
  // the first of nine points along it.
  virtual int flatnessError(double t0, double h, double tol, KyGePoint3d window[9], double* error) const;
  // A spline that follows the curve within `tol`. Lines and arcs give a clone of themselves: look at the
  // `curveType`.
  virtual int toNurbs(double tol, QvCurvePtr* out) const;
  // The curve as none, one or two vertices of a polyline, without its end.
  virtual int getBulgeVertices(KyGePoint3d[2], double /*bulges*/[2], int* /*count*/) const {
    return kQvFailed;
  }

  // Changes.

  // Moves the start when `which` is -1, else the end.
  virtual int setEndPoint(int /*which*/, const KyGePoint3d&) { return kQvOk; }
  virtual int setInterval(double /*t0*/, double /*t1*/) { return kQvFailed; }
  // Cut the curve off at a parameter. On segments and rays every point has another parameter afterwards.
  virtual int moveStartTo(double /*t*/) { return kQvFailed; }
  virtual int moveEndTo(double /*t*/) { return kQvFailed; }
  // Leaves the piece between two parameters. `self` owns this curve, and afterwards the piece, which may be
  // another object. A failure changes nothing.
  virtual int trimmedTo(double t0, double t1, QvCurvePtr& /*self*/) { return setInterval(t0, t1); }
  // Takes the curve up to its first corner out of `self`, which owns it, and counts it in `index`.
  // `kQvNothing` says that this piece is the last: `self` is then null.
  virtual int nextSimpleCurve(int* index, QvCurvePtr& self, QvCurvePtr* out);
  // Extends a segment to the end of a straight curve that goes on in its direction.
  virtual bool joinCollinear(const QvBaseCurve* /*other*/) { return false; }
  virtual int reverse() { return kQvFailed; }
  virtual int translate(const KyGeVector3d&) { return kQvFailed; }
  virtual bool canTransformInPlace() const { return false; }
  virtual int transformBy(const QvBaseGeoTransform&) { return kQvFailed; }

  // Other curves.

  // A transformed copy. Unless the curve can be transformed in place, that refers to this curve and to the
  // transform.
  virtual int transformedCopy(const QvBaseGeoTransform* transform, QvCurvePtr* out) const;
  // The curve at a distance: to the left when that is positive. But for lines and circles the result refers
  // to this curve.
  virtual int offsetCurve(double distance, QvCurvePtr* out, const KyGeVector3d* normal = nullptr) const;
  // `kQvOffsetTooLarge` when the offset would pass a center of curvature.
  virtual int offsetDistanceCheck(double /*distance*/, double /*tol*/, const KyGeVector3d* /*normal*/) const {
    return kQvFailed;
  }
  // The projection of the curve onto a plane: straight down when `direction` is null.
  virtual QvCurvePtr projectOntoPlane(const QvBaseGeoPlane&, const QvBaseGeoVector* /*direction*/,
                                      bool /*toPlaneCoordinates*/) const {
    return nullptr;
  }

  // Storing.
  virtual int acceptGeneral(QvBaseCurveVisitor& visitor) const;
  virtual int acceptStore(QvBaseCurveVisitor&) const { return kQvFailed; }
  virtual int writeBinary(unsigned char** /*cursor*/) const { return kQvFailed; }
  virtual int binarySize() const { return 0; }

  // The questions of the public curves, in the plane. `ok` may be null; without an answer they give 0.
  KyGePoint2d evalPoint(double t, bool* ok) const;
  KyGeVector2d getFirstDeriv(double t, bool* ok) const;
  double paramOf(const KyGePoint2d& point, bool* ok) const;
  double paramOfDis(double distance, bool* ok) const;
  double distanceOfParam(double t, bool* ok) const;
  // The length along the curve to its point nearest to `point`.
  double distanceTo(const KyGePoint2d& point, bool* ok) const;
  // Sets the two bounds, and nothing else of the interval.
  void getInterval(KyGeInterval& interval) const { interval.set(startParam(), endParam()); }
  // Append points, whose chords stay within `tol` of the curve, and their parameters.
  int getSamplePoints(double tol, KyArray<KyGePoint3d>& points, KyArray<double>& params) const;
  int getSamplePoints(double from, double to, double tol, KyArray<KyGePoint3d>& points,
                      KyArray<double>& params) const;

 protected:
  // `reparamByLength` for a curve of constant speed, and for one that is measured between these parameters.
  int reparamEvenly(double t0, double t1, double speed, QvCurvePtr* out) const;
  int reparamThrough(const QvBaseDoubleArray& params, QvCurvePtr* out) const;
  // How far from `q` the curve passes, seen along `normal`, and where. Infinite when the search finds
  // nothing.
  double nearestSeenAlong(const KyGePoint3d& q, const QvBaseGeoVector& normal, double tol, double* t) const;
};

// A place somewhere between 8 and 88 percent of the range, by the next draw of `qvRandom`.
int qvBaseCurveRandomInnerPoint(const QvBaseCurve* curve, double* t, KyGePoint3d* p, KyGeVector3d* deriv);

// Makes `t1` equal to `t0` if the curve between them is no longer than about `tol`, and says whether it did.
bool qvBaseCurveCollapseShortSpan(const QvBaseCurve* curve, double t0, double tol, double* t1);

// How near two points of this curve can be expected to agree when they are computed in different ways.
double qvBaseRoundingOf(const QvBaseCurve& curve);

// Moves `t` into the range of the curve as `normalizeParam` does. But a parameter that misses an end by a
// length of `slack` is that end too.
bool qvBaseReaches(const QvBaseCurve& curve, double& t, double slack);
inline bool qvBaseReaches(const QvBaseCurve& curve, double& t) {
  return curve.normalizeParam(t) || qvBaseReaches(curve, t, qvBaseRoundingOf(curve));
}
