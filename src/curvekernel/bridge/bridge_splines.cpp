/*
 * Turns lists of points into splines, either as a control polygon or as a cubic that passes
 * through them. A fit first thins the points into `Stations`, whose chord lengths become both
 * parameters and knots. It then fills a banded system, with two equations at either end and one
 * for each station between, and solves it for the control points. The fit also serves public
 * splines, through the hook that `installCurveAlgorithms` sets.
 */
#include "curvekernel/algorithms/fitting.h"
#include "curvekernel/bridge/bridge.h"
#include "geometry/seams.h"

// Splines made from lists of points.

using Bridge = QvBaseExQvGeo;

namespace {

constexpr int kCubic = 3;

// Compares by ratio, so the tolerance grows with the coordinates: 1000 and 1000.000000001 differ
// by 1e-12 of their size and count as equal. An axis where `last` is about zero is compared by
// absolute value, as the ratio would mean nothing there.
bool repeats(const KyGePoint3d& last, const KyGePoint3d& first) {
  constexpr double kTol = 1e-11;
  for (const int axis : {0, 1, 2}) {
    const bool isZero = std::abs(last[axis]) <= kTol;
    if (!(isZero ? std::abs(first[axis]) <= kTol : std::abs(first[axis] / last[axis] - 1) < kTol))
      return false;
  }
  return true;
}

// The points that a fit runs through, and the parameters at which it does.
struct Stations {
  QvBaseGeoControlPoint points;
  std::vector<double> params;

  Stations(const Bridge::Points3d& given, double tolerance) {
    for (const KyGePoint3d& point : given) {
      const double chord = params.empty() ? 0 : point.distanceTo(points[points.count() - 1]);
      // Measured from the last point kept, not the last one given. The negated test also drops a
      // point whose distance is NaN. Points at x = 0, 3, 3, 7 leave the parameters 0, 3, 7.
      if (!params.empty() && !(chord > tolerance)) continue;
      points.append(point);
      params.push_back(params.empty() ? 0 : params.back() + chord);
    }
  }

  // The parameters, with the first one `repeats` times more; the last one is the period.
  int makeKnots(int repeats, QvBaseGeoKnots& knots) const {
    int status = kQvOk;
    knots = QvBaseGeoKnots(kCubic, points.count() - 1 + repeats, &status);
    for (int i = 0; status == kQvOk && i < points.count(); ++i) knots.setKnotAt(i + repeats, params[i]);
    return status;
  }
};

bool findClosedTangent(const Stations& stations, KyGeVector3d& tangent) {
  QvBaseGeoKnots knots;
  QvNurbsPtr closed;
  KyGePoint3d start;
  return stations.makeKnots(0, knots) == kQvOk && fitClosedCubic(knots, stations.points, &closed) == kQvOk &&
         closed->evalPointAndDeriv(closed->startParam(), &start, &tangent) == kQvOk;
}

// The equation for the control point next to an end. `inwards` is 1 at the start and -1 at the end; `near`
// and `far` are the parameters from the end to the next two knots.
KyGePoint3d setEndRow(QvDzSz& system, int end, int inwards, double near, double far,
                      const KyGeVector3d& tangent) {
  const int row = end + inwards;
  system.entry(end, end) = system.entry(row, row) = 1;
  // With a tangent, the neighbour lies a third of the first span along it: tangent (3, 0) and
  // `near` 2 put it (2, 0) from the start.
  if (tangent.length() > QvBase::kTiny) {
    system.entry(row, end) = -1;
    return (tangent * (inwards * near * QvBase::kThird)).asPoint();
  }
  // Without one, the second derivative is zero at the end: `near` 1 and `far` 2 give 2/3 of the
  // end point plus 1/3 of the next control point but one.
  system.entry(row, end) = -far / (near + far);
  system.entry(row, row + inwards) = -near / (near + far);
  return KyGePoint3d::kOrigin;
}

class Fitting : public CurveAlgorithms {
  bool fitSpline(const KyArray<KyGePoint3d>& points, double tolerance, const KyGeVector3d& startTangent,
                 const KyGeVector3d& endTangent, KyArray<KyGePoint3d>& controlPoints,
                 KyArray<double>& knots) override {
    return Bridge::GetFittingSpline(kCubic, points, tolerance, startTangent, endTangent, false, controlPoints,
                                    knots);
  }
};

}  // namespace

void installCurveAlgorithms() {
  // Made once and kept for the life of the program, so repeated calls install the same object.
  static CurveAlgorithms* const fitting = new Fitting;
  curveAlgorithms = fitting;
}

int qvBaseBuildControlPolygonSpline(int count, const KyGePoint3d* points, int option, QvNurbsPtr* out) {
  out->reset();
  const bool isClosed = count > 0 && repeats(points[count - 1], points[0]);
  // The repeated last point is dropped, as the period brings the curve back to the first. A single
  // point repeats itself and so leaves none.
  count -= isClosed;
  if (count < 3 || option < 1) return kQvBadArgument;
  const int degree = std::min(count - 1, kCubic);
  KyArray<KyGePoint3d> controlPoints;
  KyArray<double> knots;
  for (int i = 0; i < count; ++i) controlPoints.append(points[i]);
  // Five points give 0 0 0 0 1 2 when open, and 0 to 5 when closed, with 5 as the period.
  for (int i = 0; i <= count; ++i) knots.append(isClosed ? i : std::max(i - degree, 0));
  return qvBaseBuildNurbs(degree, knots, controlPoints, KyArray<double>(), out);
}

bool Bridge::GetBezierSpline(const Points2d& points, Points3d& controlPoints, KyArray<double>& knots) {
  const std::vector<KyGePoint3d> polygon(points.begin(), points.end());
  QvNurbsPtr curve;
  if (qvBaseBuildControlPolygonSpline(points.length(), polygon.data(), 8, &curve) != kQvOk) return false;
  for (int i = 0; i < curve->controlPointCount(); ++i) controlPoints.append(curve->controlPointAt(i));
  for (int i = 0; i <= curve->controlPointCount() + kCubic; ++i) knots.append(curve->knots().knotAt(i));
  return true;
}

bool Bridge::GetFittingSpline(int, const Points3d& fitPoints, double tolerance, KyGeVector3d startTangent,
                              KyGeVector3d endTangent, bool periodicTangents, Points3d& controlPoints,
                              KyArray<double>& knots) {
  if (fitPoints.length() < 2) return false;
  controlPoints.setLogicalLength(0);
  knots.setLogicalLength(0);
  // The floor on the tolerance keeps parameters strictly rising, even when the caller passes 0.
  const Stations stations(fitPoints, std::max(tolerance, QvBase::kTiny));
  const int count = stations.points.count(), last = count + 1;
  const double length = stations.params.back();
  QvBaseGeoKnots k;
  if (count < 2 || !std::isfinite(length) || stations.makeKnots(kCubic, k) != kQvOk) return false;
  if (periodicTangents) {
    if (!findClosedTangent(stations, startTangent)) return false;
    endTangent = startTangent;
  }

  QvDzSz system(last + 1, 2);
  QvBasePointArray solution(last + 1, nullptr);
  solution[0] = stations.points[0];
  solution[1] = setEndRow(system, 0, 1, k.knotAt(4), k.knotAt(5), startTangent);
  for (int row = 2; row < count; ++row) {
    double shares[kCubic + 1];
    // Station `row - 1` sits at the end of knot span `row + 1`. Its shares fall on the columns
    // from `row - 2` to `row + 1`, within the band of 2.
    if (k.basisFunctions(row + 1, stations.params[row - 1], shares) != kQvOk) return false;
    for (int i = 0; i <= kCubic; ++i) system.entry(row, row - 2 + i) = shares[i];
    solution[row] = stations.points[row - 1];
  }
  solution[count] =
      setEndRow(system, last, -1, length - k.knotAt(last), length - k.knotAt(count), endTangent);
  solution[last] = stations.points[count - 1];
  if (system.factorize() != kQvOk || system.solvePoints(solution) != kQvOk) return false;

  controlPoints.appendAll(solution);
  // Reads past the knots that `makeKnots` set, to reach four more than there are control points.
  for (int i = 0; i <= last + kCubic + 1; ++i) knots.append(k.knotAt(i));
  return true;
}
