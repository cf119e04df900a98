/*
 * Supplies the answers of a curve that can't do something: each query, offset or split not
 * overridden returns an error. The only real work is cutsAt, which turns raw parameters into
 * ordered places to cut. It knows the curve only through getStartParam, getEndParam and
 * getPointAtParam, so a kind of curve must override these before its splits can use it.
 */
#include "entities/curves/curve.h"

#include <algorithm>

#include "geometry/figures/segments.h"

using Kyad::ErrorStatus;

namespace {

// Whether the curve gets away from a point between two parameters.
bool hasPieceBetween(const KyDbCurve& curve, double from, double to) {
  // No simple fraction: half-way a curve may come by again.
  constexpr double kBetween = 0.382;
  KyGePoint3d start, between, end;
  curve.getPointAtParam(from, start);
  curve.getPointAtParam(std::lerp(from, to, kBetween), between);
  curve.getPointAtParam(to, end);
  // Far from the origin coordinates round more coarsely than the tolerance, so the larger of the
  // two decides.
  const double none = 10 * std::max(KyGeContext::gTol.equalPoint(), roundingAt({start.convertXYPlanar2d()}));
  // The point between is needed for closed curves: over a whole circle of radius 1 start and end
  // coincide, but the point at 0.382 of the turn is about 1.86 away. Equal parameters never have a
  // piece between them.
  return from < to && std::max(start.distanceTo(between), start.distanceTo(end)) > none;
}

}  // namespace

ErrorStatus KyDbCurve::getStartParam(double&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getEndParam(double&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getStartPoint(KyGePoint3d&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getEndPoint(KyGePoint3d&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getPointAtParam(double, KyGePoint3d&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getParamAtPoint(const KyGePoint3d&, double&) const { return Kyad::eUnsupported; }

ErrorStatus KyDbCurve::getDistAtParam(double, double&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getParamAtDist(double, double&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getDistAtPoint(const KyGePoint3d&, double&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getPointAtDist(double, KyGePoint3d&) const { return Kyad::eUnsupported; }

ErrorStatus KyDbCurve::getFirstDeriv(const KyGePoint3d&, KyGeVector3d&) const { return Kyad::eUnsupported; }
ErrorStatus KyDbCurve::getFirstDeriv(double, KyGeVector3d&) const { return Kyad::eUnsupported; }

ErrorStatus KyDbCurve::getClosestPointTo(const KyGePoint3d&, const KyGeVector3d&, KyGePoint3d&, bool) const {
  return Kyad::eUnsupported;
}

ErrorStatus KyDbCurve::getClosestPointTo(const KyGePoint3d&, KyGePoint3d&, bool) const {
  return Kyad::eUnsupported;
}

ErrorStatus KyDbCurve::getSamplePoints(double, QvPointArray&, KyArray<double>&) const {
  return Kyad::eUnsupported;
}

ErrorStatus KyDbCurve::getOffsetCurves(double, QvNewEntities&) const { return Kyad::eInvalidInput; }

ErrorStatus KyDbCurve::getOffsetCurvesEx(double, QvNewEntities&, const KyGePoint3d&) const {
  return Kyad::eInvalidInput;
}

ErrorStatus KyDbCurve::getSplitCurves(const QvPointArray&, QvNewEntities&) const {
  return Kyad::eInvalidInput;
}

ErrorStatus KyDbCurve::getSplitCurves(const KyArray<double>&, QvNewEntities&) const {
  return Kyad::eInvalidInput;
}

std::optional<KyArray<double>> KyDbCurve::cutsAt(const KyArray<double>& params) const {
  constexpr double kSlack = 1e-9;
  double start = 0, end = 0;
  getStartParam(start);
  getEndParam(end);
  KyArray<double> cuts;
  for (const double param : params) {
    // An empty optional refuses the whole call, while an empty array only says that no parameter
    // fell on the curve.
    if (!std::isfinite(param)) return {};
    // On a range from 0 to 10, a parameter of 12 is dropped, but one that misses 10 by less than
    // kSlack is taken as 10.
    if (param >= start - kSlack && param <= end + kSlack) cuts.append(std::clamp(param, start, end));
  }
  std::sort(cuts.begin(), cuts.end());
  for (double& cut : cuts) {
    // Distance between points decides, not the difference of parameters, whose length on the curve
    // varies by kind. Cuts become exactly the end or the start, so callers can compare them with
    // ==.
    if (!hasPieceBetween(*this, cut, end)) cut = end;
    if (!hasPieceBetween(*this, start, cut)) cut = start;
  }
  const auto isSame = [this](double a, double b) { return !hasPieceBetween(*this, a, b); };
  // std::unique compares neighbours only, so this relies on the sorting above: 4, 4 and 10 leave 4
  // and 10.
  cuts.setLogicalLength(static_cast<int32_t>(std::unique(cuts.begin(), cuts.end(), isSame) - cuts.begin()));
  return cuts;
}
