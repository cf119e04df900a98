#include "curvekernel/bridge/bridge.h"
#include "entities/blocks/block_reference.h"
#include "entities/curves/line.h"
#include "entities/curves/spline.h"
#include "entities/polylines/polyline_intersection.h"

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
  if (const KyDbSpline* spline = KyDbSpline::cast(&entity))
    return Bridge::KyGeNurbCurve2dToKoGe(&spline->planeCurve());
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

}  // namespace

ErrorStatus KyDbSpline::intersectWith(const KyDbEntity* other, KyDb::Intersect type, KyDbPointArray& points,
                                      int64_t, int64_t, int32_t extendFlags) const {
  if (KyDbBlockReference::cast(other))
    return other->intersectWith(this, Qv::ReverseIntersectType(type), points, 0, 0,
                                Qv::ReverseExtendDirection(extendFlags));
  KyArray<double> params, otherParams;
  if (other == this)
    return Bridge::KyGeNurbCurve2dSelfIntersect(&planeCurve(), points, params) ? Kyad::eOk
                                                                               : Kyad::eInvalidInput;
  const Bridge::Wrapped own = Bridge::KyGeNurbCurve2dToKoGe(&planeCurve());
  if (!own || !other) return Kyad::eInvalidInput;
  const KgeBox2d box = boxAround(planeCurve());
  if (const KyDbPolyline* polyline = KyDbPolyline::cast(other)) {
    const auto meet = [&](const KyGeCurve2d& segment, const KyDbEntity*, KyDbPointArray& found, bool, bool,
                          int32_t) {
      Bridge::Curve2dIntersect(Bridge::KyGeCurve2dToKoGe(&segment).get(), own.get(), found, otherParams,
                               params);
    };
    return forEachPolylineSegment(*polyline->getKyDbPolylineImp(), this, points, meet,
                                  Qv::ReverseExtendDirection(extendFlags), &box);
  }
  const Bridge::Wrapped curve =
      kernelCurveOf(*other, type == KyDb::kExtendArg || type == KyDb::kExtendBoth, box);
  if (!curve) return Kyad::eInvalidInput;
  Bridge::Curve2dIntersect(own.get(), curve.get(), points, params, otherParams);
  return points.isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}

ErrorStatus KyDbSpline::getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                       const KyGePoint3d& last, const KyGeMatrix3d& view,
                                       KyDbPointArray& points, KyDbIntArray& geometryIds) const {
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

ErrorStatus KyDbSpline::getOffsetCurvesEx(double distance, KyDbVoidPtrArray& curves,
                                          const KyGePoint3d& sidePoint) const {
  curves.setLogicalLength(0);
  if (!std::isfinite(distance + sidePoint.x + sidePoint.y)) return Kyad::eInvalidInput;
  const double fine = planeCurve().kernelCurve().length() * 2e-5, tolerance = std::max(1e-6, fine);
  KyGeNurbCurve2d* offset = nullptr;
  if (Bridge::KyGeNurbCurve2dOffset(&planeCurve(), distance, sidePoint.convertXYPlanar2d(), offset,
                                    tolerance)) {
    curves.append(newSpline(offset));
    return Kyad::eOk;
  }

  // Small splines need finer chords to keep their distance.
  KyDbPointArray samples;
  KyArray<double> params;
  const ErrorStatus status = getSamplePoints(std::min(0.01, fine), samples, params);
  if (status != Kyad::eOk) return status;
  KyDbPolyline chords;
  for (const KyGePoint3d& sample : samples) chords.addVertexAt(sample);
  return chords.getOffsetCurvesEx(distance, curves, sidePoint);
}

ErrorStatus KyDbSpline::getSplitCurves(const KyArray<double>& params, KyDbVoidPtrArray& curves) const {
  curves.setLogicalLength(0);
  const auto isFinite = [](double param) { return std::isfinite(param); };
  if (planeCurve().numControlPoints() == 0 || !std::all_of(params.begin(), params.end(), isFinite))
    return Kyad::eInvalidInput;
  std::vector<KyGeNurbCurve2d*> pieces;
  Bridge::KyGeNurbCurve2dSplitCurves(&planeCurve(), params, pieces);
  for (KyGeNurbCurve2d* piece : pieces) curves.append(newSpline(piece));
  return curves.isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}
