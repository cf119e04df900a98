/*
 * Implements straight curves on a base point and a step, with parameters counted in steps rather
 * than in length. A segment keeps its two ends, while a ray and an xline keep the step itself in
 * second_, so moving, transforming and projecting treat that field as a vector there. The xline
 * adds an interval, start_ to end_, and behaves as a segment once both are finite. Methods answer
 * with a status where 0 is success, and many build on evalPoint and getEndPoints, so a failure
 * there passes through. The last class follows a row of points and finds where it crosses a line.
 */
#include "curvekernel/curves/line.h"

#include <utility>

#include "curvekernel/basics/plane.h"
#include "curvekernel/curves/visitor.h"

KyGeVector3d QvBaseGeoLine::unitDirection() const {
  // Normalizing fails for a line without length, which then gets the x axis.
  KyGeVector3d unit = direction();
  return qvBaseVecNormalize(unit) ? KyGeVector3d::kXAxis : unit;
}

int QvBaseGeoLine::getEndPoints(KyGePoint3d* start, KyGePoint3d* end) const {
  // Both ends are asked for even if the first fails, so an end that exists is still filled in. The
  // status of the start goes first.
  const int startStatus = startPoint(start), endStatus = endPoint(end);
  return startStatus ? startStatus : endStatus;
}

int QvBaseGeoLine::evalPointTangentCurvature(double t, KyGePoint3d* p, KyGeVector3d* unitTangent,
                                             double* curvature) const {
  if (const int status = evalPointAndDeriv(t, p, unitTangent)) return status;
  *curvature = 0;
  // Normalizing comes last: a line without length answers with a failure, but its point and
  // curvature are set by then.
  return qvBaseVecNormalize(*unitTangent);
}

bool QvBaseGeoLine::isZeroLength() const { return qvBasePointsEqual(first_, second_, QvBase::kSmall); }

bool QvBaseGeoLine::flattenZ() {
  first_.z = second_.z = 0;
  return true;
}

// A horizontal line passes anywhere. A vertical one passes only if noVertical is false and it
// stands at 0 or at `x`: with x = 5, one at 5 passes and one at 3 doesn't. A line without length
// counts as horizontal.
bool QvBaseGeoLine::isAxisParallel(bool noVertical, double x) const {
  if (QvT::IsZero(direction().y, QvBase::kTiny)) return true;
  return !noVertical && QvT::IsZero(direction().x, QvBase::kTiny) &&
         (QvT::IsZero(first_.x, QvBase::kTiny) || QvT::IsEqual(first_.x, x, QvBase::kTiny));
}

int QvBaseGeoLine::evalPoint(double t, KyGePoint3d* p) const {
  *p = pointAt(t);
  return kQvOk;
}

int QvBaseGeoLine::evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const {
  if (const int status = evalPoint(t, p)) return status;
  *deriv = direction();
  return kQvOk;
}

// Fills n + 1 entries: the point itself, the step, then zeros, as a straight line has no higher
// derivatives.
int QvBaseGeoLine::evalDerivs(double t, int n, KyGeVector3d* out) const {
  KyGePoint3d p;
  if (const int status = evalPoint(t, &p)) return status;
  for (int order = 0; order <= n; ++order)
    out[order] = order == 0 ? p.asVector() : order == 1 ? direction() : KyGeVector3d();
  return kQvOk;
}

int QvBaseGeoLine::startPoint(KyGePoint3d* p) const {
  *p = first_;
  return kQvOk;
}

int QvBaseGeoLine::endPoint(KyGePoint3d* p) const {
  *p = second_;
  return kQvOk;
}

int QvBaseGeoLine::extendExtents(int, bool skipStart, QvBaseGeoExtents* extents,
                                 const QvBaseGeoTransform* transform) const {
  if (!skipStart) extents->addPoint(first_, transform);
  extents->addPoint(second_, transform);
  return kQvOk;
}

int QvBaseGeoLine::length(double* length) const {
  KyGePoint3d start, end;
  const int status = getEndPoints(&start, &end);
  *length = status ? QvBase::kInfinite : start.distanceTo(end);
  return status;
}

// The distance of two points is the length here, so it is positive in either order of the
// parameters.
int QvBaseGeoLine::lengthBetween(double t0, double t1, double* length) const {
  KyGePoint3d from, to;
  if (const int status = evalPoint(t0, &from)) return status;
  if (const int status = evalPoint(t1, &to)) return status;
  *length = from.distanceTo(to);
  return kQvOk;
}

// Turns the parameter into a share of the whole length: 0.3 on a segment 10 long gives 3. Shares
// within the slack of an end, on either side, give exactly 0 or the whole, so no distance is
// negative or beyond the length.
int QvBaseGeoLine::distAtParam(double t, double* distance) const {
  double whole;
  if (const int status = length(&whole)) return status;
  const double fraction = (t - startParam()) / (endParam() - startParam());
  const double slack = qvBaseGetTol().intersectTol;
  // Written as a negation so that a NaN, as from an interval of no length, fails too.
  if (!(fraction >= -slack && fraction <= 1 + slack)) return kQvFailed;
  *distance = fraction <= slack ? 0 : fraction >= 1 - slack ? whole : fraction * whole;
  return kQvOk;
}

// The inverse of distAtParam, but without limits: 15 along a segment 10 long gives 1.5. A line
// without ends or length gives 0 and still counts as success.
int QvBaseGeoLine::paramAtDist(double distance, double* t) const {
  double whole;
  const bool hasLength = !length(&whole) && whole > QvBase::kTiny;
  *t = hasLength ? startParam() + distance / whole * (endParam() - startParam()) : 0;
  return kQvOk;
}

int QvBaseGeoLine::pointAtDist(double distance, double* t, KyGePoint3d* p) const {
  double whole;
  if (const int status = length(&whole)) return status;
  // Only points strictly between the ends count; the ends themselves are refused.
  if (!(distance > 0 && distance < whole)) return kQvFailed;
  paramAtDist(distance, t);
  return evalPoint(*t, p);
}

// Adds this line's share to a running sum, which the caller must have set before the first call. A
// line without ends makes the sum kInfinite.
int QvBaseGeoLine::addSignedArea(double* sum, const KyGeVector3d* normal) const {
  KyGePoint3d start, end;
  const int status = getEndPoints(&start, &end);
  *sum = status ? QvBase::kInfinite : *sum + qvBaseVecTriple(start.asVector(), end - start, normal);
  return status;
}

// Considers only the foot of the perpendicular and never falls back to an end. A foot at
// excludedParam is refused as well; the point and parameter are written by then, the distance
// isn't.
int QvBaseGeoLine::closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double,
                                double excludedParam) const {
  if (const int status = perpendicularFoot(q, nullptr, p, t)) return status;
  if (QvT::IsEqual(*t, excludedParam, QvBase::kSmall)) return kQvNothing;
  *dist = q.distanceTo(*p);
  return kQvOk;
}

int QvBaseGeoLine::perpendicularFoot(const KyGePoint3d& q, const KyGePoint3d*, KyGePoint3d* foot,
                                     double* t) const {
  const KyGeVector3d step = direction();
  // A line without length would divide by 0. It takes its own point as the foot and accepts it for
  // any `q`.
  const bool isPoint = step.lengthSqrd() <= QvBase::kTiny;
  *t = isPoint ? 0 : step.dotProduct(q - first_) / step.lengthSqrd();
  // Foot and parameter are written even when the foot lies outside. For the segment from (0, 0) to
  // (4, 0) and q at (6, 3), t is 24 / 16 = 1.5 and the foot (6, 0), with the answer kQvNothing.
  const bool isInside = isPoint || qvBaseReaches(*this, *t);
  *foot = pointAt(*t);
  return isInside ? kQvOk : kQvNothing;
}

bool QvBaseGeoLine::projectedParamOf(const KyGePoint3d& q, const QvBaseGeoVector& normal, double,
                                     double* t) const {
  // The plane goes through `q`, and the image stays in space coordinates, so `q` can be compared
  // with it directly. Projection keeps the shares along a line, so the parameter found on the
  // image holds for this line too.
  const QvCurvePtr seen = projectOntoPlane(QvBaseGeoPlane(q, normal, nullptr), nullptr, false);
  KyGePoint3d foot;
  return seen && !seen->perpendicularFoot(q, nullptr, &foot, t);
}

// Solves for the two parameters at which line and ray meet. The segment from (0, -1) to (0, 1) and
// a ray from (-3, 0) with step (1, 0) give area -2, onRay 3 and t 0.5. A miss answers kQvOk
// without counting; kQvNothing means that the ray can't decide, being parallel or passing through
// an end.
int QvBaseGeoLine::rayCrossings(const QvBaseGeoLine& ray, int* count) const {
  const double area = qvBaseVecTriple(direction(), ray.direction());
  if (std::abs(area) <= QvBase::kTiny) return kQvNothing;
  const KyGeVector3d toRay = ray.basePoint() - first_;
  double onRay = qvBaseVecTriple(toRay, direction()) / area,
         t = qvBaseVecTriple(toRay, ray.direction()) / area;
  if (!ray.normalizeParam(onRay) || !normalizeParam(t)) return kQvOk;
  // An end is shared with the neighbour in a chain, where the same crossing could be counted
  // twice.
  if (t == startParam() || t == endParam()) return kQvNothing;
  ++*count;
  return kQvOk;
}

int QvBaseGeoLine::sampleRange(double t0, double t1, double, const QvBaseGeoTransform* transform,
                               QvBaseGeoCacheObject* out) const {
  const auto add = [&](double t) { return out->addPoint(qvBaseTransformed(transform, pointAt(t)), t); };
  // Output that already has points is being continued, so the start is left out. Two points
  // describe a straight line exactly, whatever the tolerance.
  if (const int status = out->hasPoints() ? kQvOk : add(t0)) return status;
  return add(t1);
}

int QvBaseGeoLine::toNurbs(double, QvCurvePtr* out) const {
  *out = clone();
  return kQvOk;
}

// Gives at most one vertex, the start with bulge 0; the end is only used to leave out a line too
// short to count. The second entries stay untouched.
int QvBaseGeoLine::getBulgeVertices(KyGePoint3d points[2], double bulges[2], int* count) const {
  KyGePoint3d end;
  const int status = getEndPoints(&points[0], &end);
  bulges[0] = 0;
  *count = !status && end.distanceTo(points[0]) > QvBase::kSmall;
  return status;
}

int QvBaseGeoLine::setEndPoint(int which, const KyGePoint3d& p) {
  // Only -1 means the start; any other value means the end, which a ray doesn't have.
  if (which != -1 && curveType() == kQvRay) return kQvFailed;
  which == -1 ? setFirstPoint(p) : setSecondPoint(p);
  return kQvOk;
}

int QvBaseGeoLine::trimmedTo(double t0, double t1, QvCurvePtr&) {
  if (!(t0 <= t1)) return kQvBadArgument;
  // Both points must be found before first_ changes, because pointAt starts from it. Trimming (0,
  // 0) to (10, 0) from 0.2 to 0.5 leaves (2, 0) to (5, 0).
  const KyGePoint3d start = pointAt(t0);
  second_ = pointAt(t1);
  first_ = start;
  return kQvOk;
}

int QvBaseGeoLine::nextSimpleCurve(int* index, QvCurvePtr& self, QvCurvePtr* out) {
  // Takes over what `self` owns until the return, so the xline can still be made from this line
  // even if `self` held it.
  const QvCurvePtr segment = std::move(self);
  ++*index;
  *out = std::make_unique<QvBaseGeoXline>(*this);
  return kQvNothing;
}

// Lengthens this line to the other's end if that lies on the same straight line and the other runs
// the same way. After (0, 0) to (2, 0), a line from (2, 0) to (5, 0) is joined, but one back to
// (1, 0) isn't. Whether the two touch isn't tested here, so the caller must know it.
bool QvBaseGeoLine::joinCollinear(const QvBaseCurve* other) {
  const QvBaseGeoLine* line = qvBaseAsLine(other);
  KyGePoint3d start, end;
  if (!line || line->getEndPoints(&start, &end)) return false;
  if (!qvBasePointNearLine(first_, second_, end, QvBase::kSmall) || direction().dotProduct(end - start) < 0)
    return false;
  setSecondPoint(end);
  return true;
}

int QvBaseGeoLine::reverse() {
  std::swap(first_, second_);
  return kQvOk;
}

int QvBaseGeoLine::translate(const KyGeVector3d& v) {
  first_ += v;
  second_ += v;
  return kQvOk;
}

int QvBaseGeoLine::transformBy(const QvBaseGeoTransform& transform) {
  if (!transform.isAffine()) return kQvFailed;
  transform.transformPoint(first_, first_);
  return transform.transformPoint(second_, second_);
}

int QvBaseGeoLine::offsetCurve(double distance, QvCurvePtr* out, const KyGeVector3d* normal) const {
  out->reset();
  const double unit = direction().length();
  if (!(unit > QvBase::kSmall)) return kQvNoDirection;
  *out = clone();
  // The step is scaled to the distance before it is turned: step (3, 4) and distance 10 give (6,
  // 8). A negative distance therefore moves the copy to the other side.
  return (*out)->translate(qvBaseLeftOf(direction() * (distance / unit), normal));
}

QvCurvePtr QvBaseGeoLine::projectOntoPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* direction,
                                           bool toPlaneCoordinates) const {
  auto image = std::make_unique<QvBaseGeoLine>(first_, second_);
  // Works on the ends of the copy, so a failed projection gives null and leaves this line
  // unchanged.
  for (KyGePoint3d* p : {&image->first_, &image->second_}) {
    if (plane.projectAlong(*p, plane.directionOrDown(direction), *p, toPlaneCoordinates)) return nullptr;
  }
  image->projected = toPlaneCoordinates;
  return image;
}

int QvBaseGeoLine::acceptStore(QvBaseCurveVisitor& visitor) const { return visitor.visitSegment(*this); }

int QvBaseGeoLine::writeBinary(unsigned char** cursor) const {
  // The kind comes first and then both points, an order that whatever reads the data has to
  // follow.
  qvBaseWrite<int32_t>(kQvSegment, cursor);
  qvBaseWritePoint(first_, cursor);
  return qvBaseWritePoint(second_, cursor);
}

int QvBaseGeoRay::evalPointDirCurvature(double t, KyGePoint3d* p, KyGeVector3d* direction,
                                        double* curvature) const {
  if (const int status = evalPointAndDeriv(t, p, direction)) return status;
  *curvature = 0;
  return kQvOk;
}

int QvBaseGeoRay::evalPoint(double t, KyGePoint3d* p) const {
  // A ray has no point at infinity. The comparison is false for a NaN as well, so that is refused
  // too.
  return std::abs(t) < QvBase::kInfinite ? QvBaseGeoLine::evalPoint(t, p) : kQvBadArgument;
}

int QvBaseGeoRay::extendExtents(int, bool skipStart, QvBaseGeoExtents* extents,
                                const QvBaseGeoTransform* transform) const {
  if (!skipStart) extents->addPoint(pointAt(startParam()), transform);
  extents->addPoint(pointAt(endParam()), transform);
  return kQvOk;
}

int QvBaseGeoRay::addToExtents(bool skipStart, QvBaseGeoExtents* extents,
                               const QvBaseGeoTransform* transform) const {
  // An endless ray would make the extents infinite, so only its first step counts.
  return QvBaseGeoLine(first_, pointAt(1)).addToExtents(skipStart, extents, transform);
}

int QvBaseGeoRay::sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                              QvBaseGeoCacheObject* out) const {
  if (t1 < QvBase::kInfinite) return QvBaseGeoLine::sampleRange(t0, t1, tol, transform, out);
  // The endless part can't be sampled: the base goes in with parameter 0, followed by the
  // direction in place of a last point.
  const KyGePoint3d base = qvBaseTransformed(transform, first_);
  if (const int status = out->hasPoints() ? kQvOk : out->addPoint(base, 0)) return status;
  return out->addRayEnd(base, qvBaseTransformed(transform, direction()));
}

int QvBaseGeoRay::trimmedTo(double t0, double t1, QvCurvePtr&) {
  // Only the start of a ray can move, so a finite end is refused.
  return t1 >= QvBase::kInfinite ? moveStartTo(t0) : kQvFailed;
}

int QvBaseGeoRay::translate(const KyGeVector3d& v) {
  first_ += v;
  return kQvOk;
}

int QvBaseGeoRay::transformBy(const QvBaseGeoTransform& transform) {
  if (!transform.isAffine()) return kQvFailed;
  // The step is transformed as a vector, so a shift in the transform moves the base alone.
  second_ = qvBaseTransformed(&transform, direction()).asPoint();
  return transform.transformPoint(first_, first_);
}

QvCurvePtr QvBaseGeoRay::projectOntoPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* along,
                                          bool toPlaneCoordinates) const {
  // A clone keeps the class and, for an xline, its interval, which a newly made ray would lose.
  QvCurvePtr copy = clone();
  auto& image = static_cast<QvBaseGeoRay&>(*copy);
  QvBaseGeoVector step;
  if (plane.projectAlong(first_, plane.directionOrDown(along), image.first_, toPlaneCoordinates))
    return nullptr;
  plane.projectVectorAlong(direction(), plane.directionOrDown(along), step, toPlaneCoordinates);
  image.second_ = step.asPoint();
  image.projected = toPlaneCoordinates;
  return copy;
}

int QvBaseGeoXline::addToExtents(bool skipStart, QvBaseGeoExtents* extents,
                                 const QvBaseGeoTransform* transform) const {
  return isBounded() ? QvBaseGeoRay::extendExtents(1, skipStart, extents, transform)
                     : QvBaseGeoRay::addToExtents(skipStart, extents, transform);
}

int QvBaseGeoXline::sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                                QvBaseGeoCacheObject* out) const {
  if (t0 > -QvBase::kInfinite && t1 < QvBase::kInfinite)
    return QvBaseGeoLine::sampleRange(t0, t1, tol, transform, out);
  // The range asked for is endless on at least one side. A bounded line then gives its whole own
  // interval; an unbounded one gives its base with a direction each way.
  if (isBounded()) return QvBaseGeoLine::sampleRange(start_, end_, tol, transform, out);
  const KyGePoint3d base = qvBaseTransformed(transform, first_);
  const KyGeVector3d step = qvBaseTransformed(transform, direction());
  if (const int status = out->addRayEnd(base, step)) return status;
  return out->addRayEnd(base, -step);
}

int QvBaseGeoXline::setInterval(double t0, double t1) {
  // The interval must be longer than kTiny, and a NaN is refused. Moving a single end below is
  // less strict and lets both ends meet.
  if (!(t1 - QvBase::kTiny > t0)) return kQvFailed;
  start_ = t0;
  end_ = t1;
  return kQvOk;
}

int QvBaseGeoXline::moveStartTo(double t) {
  if (!(t <= end_)) return kQvFailed;
  start_ = t;
  return kQvOk;
}

int QvBaseGeoXline::moveEndTo(double t) {
  if (!(t >= start_)) return kQvFailed;
  end_ = t;
  return kQvOk;
}

int QvBaseGeoXline::reverse() {
  second_ *= -1;
  // The base stays and the step turns round, so the point at t is now at -t. An interval from 2 to
  // 5 becomes -5 to -2, which keeps start_ the smaller one.
  start_ = -std::exchange(end_, -start_);
  return kQvOk;
}

int QvBaseGeoXline::acceptGeneral(QvBaseCurveVisitor& visitor) const {
  return isBounded() ? visitor.visitCurve(*this) : kQvOk;
}

int QvBaseGeoXline::acceptStore(QvBaseCurveVisitor& visitor) const {
  // A bounded xline is handed on as a plain segment between its ends, so the visitor doesn't learn
  // of the interval.
  return isBounded() ? visitor.visitSegment({pointAt(start_), pointAt(end_)})
                     : visitor.visitUnboundedLine(*this);
}

QvBaseGeoIntercept::QvBaseGeoIntercept(const QvBaseGeoLine* line, int* status)
    : base_(line->basePoint()), direction_(line->direction()) {
  qvBaseReport(status, direction_.lengthSqrd() >= QvBase::kTiny ? kQvOk : kQvNoDirection);
}

// Must be called with the points in order, as each is compared with the one before. A change of
// sign means that the line lies between them, and the weight is the share of the previous point in
// the crossing: sides -1 and then 3 give 3 / 4, a quarter of the way from the previous point. When
// both lie almost on the line, the middle is taken instead of a quotient of tiny numbers.
bool QvBaseGeoIntercept::next(const KyGePoint3d& p, double* lineParam, double* previousWeight) {
  const double side = sideOf(p), gap = std::abs(side - previousSide_);
  const bool crosses = side * previousSide_ < 0;
  *previousWeight = !crosses ? 0 : gap <= QvBase::kTiny ? 0.5 : std::abs(side) / gap;
  *lineParam = crosses ? paramOf(p + (previous_ - p) * *previousWeight) : 0;
  // Kept whether or not there was a crossing, and only after the old values have been used.
  previous_ = p;
  previousSide_ = side;
  return crosses;
}
