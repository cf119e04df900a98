#include "geometry/curves/nurbs_curve2d.h"

#include <algorithm>
#include <cmath>

#include "geometry/basics/quadrature.h"
#include "geometry/nurbs/bezier.h"
#include "geometry/seams.h"

namespace {

double inPlane(double value) { return value; }
KyGePoint2d inPlane(const KyGePoint3d& point) { return {point.x, point.y}; }
KyGeVector2d inPlane(const KyGeVector3d& vector) { return {vector.x, vector.y}; }

void append(auto& array, const auto& values) {
  for (const auto& value : values) array.append(inPlane(value));
}

struct SweptArea {
  double area;           // 0 when it is too small to count
  KyGePoint2d centroid;  // of a closed curve that has an area
};

// Between a piece of the curve and its chord: what the curve sweeps on its way, seen from where the piece
// starts.
SweptArea sweptArea(const KgeNurbCurve3d& curve, double from, double to, const KyGeTol& tol) {
  const double size = std::max(curve.boundBlockInRange(kgeRange(from, to)).longestSide(), tol.equalPoint());
  const KyGePoint3d start = curve.evalPoint(from);
  // With the size as unit: twice the area, and the moments that give the centroid when divided by that.
  KyGeVector3d sums;
  visitEvenPieces(curve.definition(), from, to, start, [&](const KgePiece& piece) {
    const auto sweep = [&](double param) {
      const auto derivatives = evalBezier(piece.points, param);
      const KyGeVector3d point = derivatives[0] / size, step = derivatives[1] / size;
      return KyGeVector3d(point.x * step.y - point.y * step.x, point.x * point.x * step.y,
                          -point.y * point.y * step.x);
    };
    sums += integrate(sweep, 0, 1, 1e-9);
    return true;
  });
  const double area = std::abs(sums.x) * size * size / 2;
  const double least = size * std::max(tol.equalPoint(), size * 0x1p-45);
  return {area <= least ? 0 : area, inPlane(start) + KyGeVector2d(sums.y, sums.z) * (size / sums.x)};
}

}  // namespace

void KgeNurbCurve::transformBy(const KyGeMatrix2d& matrix) {
  // Z keeps its length, so fit data survives turns and moves alone.
  curve_.transformBy({matrix * KyGeVector2d::kXAxis, matrix * KyGeVector2d::kYAxis, KyGeVector3d::kZAxis,
                      matrix * KyGePoint2d::kOrigin});
}

void KgeNurbCurve::evalPointAndDerivatives(double param, std::span<KyGeVector2d> out) const {
  std::array<KyGeVector3d, 4> few;
  std::vector<KyGeVector3d> many(out.size() > few.size() ? out.size() : 0);
  const std::span<KyGeVector3d> values = many.empty() ? std::span(few).first(out.size()) : std::span(many);
  curve_.evalPointAndDerivatives(param, values);
  for (size_t i = 0; i < out.size(); ++i) out[i] = inPlane(values[i]);
}

bool KgeNurbCurve::isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const {
  return other.type() == type() && curve_.isEqualTo(static_cast<const KgeNurbCurve&>(other).curve_, tol);
}

void KgeNurbCurve::getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint2d>& points,
                                   KyArray<double>* params) const {
  curve_.visitSamples(from, to, approximation, [&](const KyGePoint3d& point, double param) {
    points.append(inPlane(point));
    if (params) params->append(param);
  });
}

bool KgeNurbCurve::area(double from, double to, double& area, const KyGeTol& tol) const {
  if (!curve_.isDefined()) return false;
  const double start = curve_.startParam(), end = curve_.endParam();
  if (from == 0 && to == 0) {
    from = start;
    to = end;
  }
  if (from > to) std::swap(from, to);
  const double slack = std::max({kgeKnotTol, 0x1p-47 * std::abs(start), 0x1p-47 * std::abs(end)});
  if (!(from >= start - slack && to <= end + slack)) return false;
  const double swept = sweptArea(curve_, from, to, tol).area;
  if (!std::isfinite(swept)) return false;
  area = swept;
  return true;
}

bool KgeNurbCurve::closedArea(double& area, const KyGeTol& tol) const {
  return isClosed(tol) && this->area(curve_.startParam(), curve_.endParam(), area, tol);
}

bool KgeNurbCurve::centroid(KyGePoint2d& centroid, const KyGeTol& tol) const {
  if (!isClosed(tol) || curve_.numControlPoints() < 3 || curve_.numControlPoints() > 1000) return false;
  const SweptArea swept = sweptArea(curve_, curve_.startParam(), curve_.endParam(), tol);
  if (!(swept.area > 0) || !std::isfinite(swept.centroid.x) || !std::isfinite(swept.centroid.y)) return false;
  centroid = swept.centroid;
  return true;
}

bool KyGeNurbCurve2d::set(int32_t degree, const KyArray<double>& knots,
                          const KyArray<KyGePoint2d>& controlPoints, const KyArray<double>& weights,
                          bool isPeriodic) {
  return kernel_.curve3d().setDefinition(degree,
                                         {{knots.begin(), knots.end()},
                                          {controlPoints.begin(), controlPoints.end()},
                                          {weights.begin(), weights.end()}},
                                         isPeriodic);
}

void KyGeNurbCurve2d::getDefinitionData(int32_t& degree, bool& isRational, bool& isPeriodic,
                                        KyArray<double>& knots, KyArray<KyGePoint2d>& controlPoints,
                                        KyArray<double>& weights, double& knotTol) const {
  const KgeNurbCurve3d& curve = kernel_.curve3d();
  const KgeNurbsArrays& definition = curve.definition();
  degree = definition.knots.empty() ? 0 : curve.degree();
  isRational = !definition.weights.empty();
  isPeriodic = curve.isPeriodic();
  append(knots, definition.knots);
  append(controlPoints, definition.points);
  append(weights, definition.weights);
  knotTol = kgeKnotTol;
}

KyGeNurbCurve2d& KyGeNurbCurve2d::setFitData(const KyArray<KyGePoint2d>& fitPoints,
                                             const KyGeVector2d& startTangent, const KyGeVector2d& endTangent,
                                             const KyGeTol& fitTol, bool, bool refit) {
  KgeNurbCurve3d curve;
  if (refit) {
    KyArray<KyGePoint3d> points, controlPoints;
    KyArray<double> knots;
    for (const KyGePoint2d& point : fitPoints) points.append(point);
    if (!curveAlgorithms->fitSpline(points, fitTol.equalPoint(), startTangent, endTangent, controlPoints,
                                    knots) ||
        !curve.setDefinition(
            3, {{knots.begin(), knots.end()}, {controlPoints.begin(), controlPoints.end()}, {}}, false))
      return *this;
  }
  const KgeFitData fit{{fitPoints.begin(), fitPoints.end()}, startTangent, endTangent, fitTol};
  if (curve.setFitData(fit, refit)) kernel_.curve3d() = std::move(curve);
  return *this;
}

bool KyGeNurbCurve2d::getFitData(KyArray<KyGePoint2d>& fitPoints, KyGeTol& fitTol, bool& tangentsGiven,
                                 KyGeVector2d& startTangent, KyGeVector2d& endTangent) const {
  const KgeFitData& fit = kernel_.curve3d().fitData();
  append(fitPoints, fit.points);
  fitTol = fit.tolerance;
  tangentsGiven = true;
  startTangent = inPlane(fit.startTangent);
  endTangent = inPlane(fit.endTangent);
  return true;
}

KyGeBoundBlock2d KyGeNurbCurve2d::orthoBoundBlock() const {
  KyArray<KyGePoint2d> points;
  kernel_.getSamplePoints(5, points);
  const KgeBox2d box(std::span<const KyGePoint2d>(points.begin(), points.end()));
  return KyGeBoundBlock2d().set(box.min, box.max);
}

KgeBox2d KgeNurbCurve::boundBlockInRange(const KyGeInterval& range, const KyGeMatrix2d* frame) const {
  KyGeMatrix3d inSpace;
  if (frame) inSpace.copyFrom(*frame);
  const KgeBox3d found = curve_.boundBlockInRange(range, frame ? &inSpace : nullptr);
  KgeBox2d box;
  box.min = inPlane(found.min);
  box.max = inPlane(found.max);
  return box;
}
