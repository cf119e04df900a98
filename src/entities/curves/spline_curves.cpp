#include "curvekernel/bridge/bridge.h"
#include "entities/blocks/block_reference.h"
#include "entities/curves/line.h"
#include "entities/curves/spline.h"
#include "entities/curves/unbounded_line.h"
#include "entities/polylines/polyline_intersection.h"
#include "geometry/figures/segments.h"

using Kyad::ErrorStatus;
using Bridge = QvBaseExQvGeo;

// What a spline leaves to the second kernel: crossings, tangents, offsets; and its pieces.

namespace {

KgeBox2d boxAround(const KyGeNurbCurve2d& curve) {
  KgeBox2d box;
  for (const KyGePoint3d& point : curve.kernelCurve().curve3d().definition().points)
    box.add(point.convertXYPlanar2d());
  return box;
}

// A line without ends, as far as it can meet what lies in the box.
KyGeLineSeg2d across(const KgeBox2d& box, const KyDbLine& line) {
  const QvBulgeSegment own{line.startPoint().convertXYPlanar2d(), line.endPoint().convertXYPlanar2d()};
  const KyGePoint2d foot = own.pointAt(own.fractionOf(box.min + (box.max - box.min) / 2));
  const KyGeVector2d reach = own.tangentAt(0) * box.longestSide();
  return {foot - reach, foot + reach};
}

Bridge::Wrapped kernelCurveOf(const KyDbEntity& entity, bool isExtended, const KgeBox2d& near) {
  if (const KyDbLine* line = KyDbLine::cast(&entity); line && isExtended) {
    const KyGeLineSeg2d segment = across(near, *line);
    return Bridge::KyGeCurve2dToKoGe(&segment);
  }
  return Bridge::KyGeCurve2dToKoGe(KyDbEntityToGe::KyDbEntityToCurve2d(&entity, isExtended).get());
}

// The caller's pointer is the owner.
KyDbSpline* newSpline(KyGeNurbCurve2d* curve) {
  return new KyDbSpline(std::move(*std::unique_ptr<KyGeNurbCurve2d>(curve)));
}

// A fit tells nothing of other parts of the source that come near. So this looks at points a quarter of the
// distance apart: they may lie a hundredth of it too near to the source's chords, or too far.
bool keepsDistance(const KyGeNurbCurve2d& offset, const std::vector<KyGePoint2d>& source, double distance,
                   double approximation) {
  std::vector<KgeBox2d> boxes;
  for (size_t i = 0; i + 1 < source.size(); ++i) boxes.push_back(KgeBox2d({&source[i], 2}));
  const QvCurveBoxes tree(std::move(boxes), QvCurveBoxes::kChain);
  const auto isAtDistance = [&](const KyGePoint2d& point) {
    const QvCurveBoxes::Nearest nearest = tree.nearest(point, [&](int32_t index) {
      const QvBulgeSegment chord{source[index], source[index + 1]};
      return (chord.closestPointTo(point) - point).lengthSqrd();
    });
    return std::abs(std::sqrt(nearest.distanceSqrd) - distance) <= distance / 100 + approximation;
  };
  std::vector<KyGePoint2d> samples;
  offset.getSamplePoints(approximation, samples);
  for (size_t i = 0; i + 1 < samples.size(); ++i) {
    const QvBulgeSegment chord{samples[i], samples[i + 1]};
    const double steps = std::ceil(std::min(100.0, 1 + 4 * chord.length() / distance));
    for (double step = 0; step <= steps; ++step) {
      if (!isAtDistance(chord.pointAt(step / steps))) return false;
    }
  }
  return true;
}

// Where chords turn by more than this, the corner of their offset lies a hundredth too far. Short ones that
// turn by more than the other would count as flaws of the source.
constexpr double kGreatestTurn = 0.28, kGreatestShortTurn = 0.05;

// Samples whose chords turn little, but for true corners and bends that are tiny for the distance.
std::vector<KyGePoint2d> smoothSamples(const KyGeNurbCurve2d& curve, double approximation, double distance) {
  const double shortChord = std::min(0.01, 5e-4 * distance);
  KyArray<KyGePoint2d> samples;
  KyArray<double> sampleParams;
  curve.getSamplePoints(approximation, samples, sampleParams);
  std::vector<KyGePoint2d> points(samples.begin(), samples.end());
  std::vector<double> params(sampleParams.begin(), sampleParams.end());
  for (int round = 0; round < 12; ++round) {
    std::vector<bool> isHalved(points.size());
    for (size_t i = 1; i + 1 < points.size(); ++i) {
      const KyGeVector2d in = points[i] - points[i - 1], out = points[i + 1] - points[i];
      const double length = std::min(in.length(), out.length());
      if (length > shortChord / 25 && std::abs(std::atan2(in.crossProduct(out), in.dotProduct(out))) >
                                          (length > shortChord ? kGreatestTurn : kGreatestShortTurn))
        isHalved[i] = isHalved[i + 1] = true;
    }
    std::vector<KyGePoint2d> finer;
    std::vector<double> finerParams;
    for (size_t i = 0; i < points.size(); ++i) {
      if (isHalved[i]) {
        finerParams.push_back((params[i - 1] + params[i]) / 2);
        finer.push_back(curve.evalPoint(finerParams.back()));
      }
      finerParams.push_back(params[i]);
      finer.push_back(points[i]);
    }
    if (finer.size() == points.size()) break;
    points = std::move(finer);
    params = std::move(finerParams);
  }
  return points;
}

// A point close to the curve may lie on the other side of its chords. This moves it on to `distance`.
KyGePoint2d awayFrom(const KyGeNurbCurve2d& curve, const KyGePoint3d& side, double distance) {
  const KyGePoint2d point = side.convertXYPlanar2d();
  double param = 0;
  curve.kernelCurve().closestParam(point, param, nullptr);
  const KyGePoint2d closest = curve.evalPoint(param);
  const double present = closest.distanceTo(point);
  return present > 0 && present < distance ? closest + (point - closest) * (distance / present) : point;
}

}  // namespace

const KoGeCurve2d* KyDbSplineImp::kernelCurve() const {
  if (!kernelCurve_) kernelCurve_ = Bridge::KyGeNurbCurve2dToKoGe(&curve_);
  return kernelCurve_.get();
}

ErrorStatus KyDbSpline::intersectWith(const KyDbEntity* other, KyDb::Intersect type, QvPointArray& points,
                                      int64_t, int64_t, int32_t extendFlags) const {
  if (KyDbBlockReference::cast(other) || dynamic_cast<const QvUnboundedLine*>(other))
    return other->intersectWith(this, Qv::ReverseIntersectType(type), points, 0, 0,
                                Qv::ReverseExtendDirection(extendFlags));
  KyArray<double> params, otherParams;
  if (other == this)
    return Bridge::KyGeNurbCurve2dSelfIntersect(&planeCurve(), points, params) ? Kyad::eOk
                                                                               : Kyad::eInvalidInput;
  const KoGeCurve2d* own = getKyDbSplineImp()->kernelCurve();
  if (!own || !other) return Kyad::eInvalidInput;
  const KgeBox2d box = boxAround(planeCurve());
  if (const KyDbPolyline* polyline = KyDbPolyline::cast(other)) {
    const auto meet = [&](const KyGeCurve2d& segment, const KyDbEntity*, QvPointArray& found, bool, bool,
                          int32_t) {
      Bridge::Curve2dIntersect(Bridge::KyGeCurve2dToKoGe(&segment).get(), own, found, otherParams, params);
    };
    return forEachPolylineSegment(*polyline->getKyDbPolylineImp(), this, points, meet,
                                  Qv::ReverseExtendDirection(extendFlags), &box, type & KyDb::kExtendOther);
  }
  const KyDbSpline* spline = KyDbSpline::cast(other);
  const Bridge::Wrapped made =
      spline ? nullptr : kernelCurveOf(*other, type == KyDb::kExtendOther || type == KyDb::kExtendBoth, box);
  const KoGeCurve2d* curve = spline ? spline->getKyDbSplineImp()->kernelCurve() : made.get();
  if (!curve) return Kyad::eInvalidInput;
  Bridge::Curve2dIntersect(own, curve, points, params, otherParams);
  return points.isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}

ErrorStatus KyDbSpline::getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                       const KyGePoint3d& last, const KyGeMatrix3d& view,
                                       QvPointArray& points, QvIntegerArray& geometryIds) const {
  const KyGeNurbCurve2d& curve = planeCurve();
  if (mode == KyDb::kSnapNearest)
    return QvPlanarCurve::getOsnapPoints(mode, marker, pick, last, view, points, geometryIds);
  if (mode == KyDb::kSnapEnd) {
    points.append(curve.startPoint());
    points.append(curve.endPoint());
  } else if (mode == KyDb::kSnapTangent) {
    const KyGePoint3d hint = pick.convertXYPlanar2d();
    KyGePoint3d touch;
    double param = 0;
    if (Bridge::GetTangentPoint(&curve, last.convertXYPlanar2d(), touch, param, &hint)) points.append(touch);
  } else if (KyGePoint2d centroid; mode == KyDb::kSnapCentroid && curve.centroid(centroid)) {
    points.append(centroid);
  }
  return Kyad::eOk;
}

ErrorStatus KyDbSpline::getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                          const KyGePoint3d& sidePoint) const {
  curves.setLogicalLength(0);
  if (!std::isfinite(distance + sidePoint.x + sidePoint.y)) return Kyad::eInvalidInput;
  // So far from the origin the coordinates can't tell the offset from the curve.
  const KgeBox2d box = wholeBox();
  if (distance != 0 && !(std::abs(distance) > 2 * roundingAt({box.min, box.max}))) return Kyad::eInvalidInput;
  // A small part of the length, and of the distance, but not of one that hardly shows.
  const double fine = planeCurve().kernelCurve().length() * 2e-5;
  constexpr double kFinestFit = 1e-6;
  const double finest = distance == 0 ? fine : std::max(std::abs(distance) / 400, fine / 1000);
  const double approximation = std::min({0.01, fine, finest});
  const std::vector<KyGePoint2d> samples = smoothSamples(planeCurve(), approximation, std::abs(distance));
  KyGeNurbCurve2d* fitted = nullptr;
  Bridge::KyGeNurbCurve2dOffset(&planeCurve(), distance, sidePoint.convertXYPlanar2d(), fitted,
                                std::min(std::max(kFinestFit, fine), finest));
  std::unique_ptr<KyGeNurbCurve2d> offset(fitted);
  const auto closes = [same =
                           std::max(1e-6, 2 * roundingAt({box.min, box.max}))](const KyGeNurbCurve2d& curve) {
    return curve.startPoint().distanceTo(curve.endPoint()) <= same;
  };
  // Where a closed spline has a corner, only a polyline can fill it.
  if (offset && (closes(*offset) || !closes(planeCurve())) &&
      (distance == 0 || keepsDistance(*offset, samples, std::abs(distance), finest))) {
    curves.append(newSpline(offset.release()));
    return Kyad::eOk;
  }

  KyDbPolyline chords;
  for (const KyGePoint2d& sample : samples) chords.addVertexAt(sample);
  return chords.getOffsetCurvesEx(distance, curves, awayFrom(planeCurve(), sidePoint, 4 * approximation));
}

ErrorStatus KyDbSpline::getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const {
  curves.setLogicalLength(0);
  const std::optional<KyArray<double>> cuts = cutsAt(params);
  if (planeCurve().numControlPoints() == 0 || !cuts) return Kyad::eInvalidInput;
  std::vector<KyGeNurbCurve2d*> pieces;
  Bridge::KyGeNurbCurve2dSplitCurves(&planeCurve(), *cuts, pieces);
  for (KyGeNurbCurve2d* piece : pieces) curves.append(newSpline(piece));
  return curves.isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}
