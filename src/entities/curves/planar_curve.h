#pragma once

#include <memory>

#include "entities/curves/parametric_curve.h"
#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"
#include "geometry/curves/line2d.h"
#include "geometry/curves/nurbs_curve2d.h"

class KyDbArc;
class KyDbCircle;
class KyDbEllipse;
class KyDbLine;

// The base of curves that answer every query through a curve in the XY plane. That is made from their fields
// each time, or lent where `PlaneCurve` is a reference. Heights don't count: points made from it lie at
// height 0, and where only a place in the plane is written, the caller's z stays.
template <class PlaneCurve>
class QvPlanarCurve : public QvParametricCurve {
 public:
  virtual PlaneCurve planeCurve() const = 0;

  Kyad::ErrorStatus getStartParam(double& param) const override;
  Kyad::ErrorStatus getEndParam(double& param) const override;
  Kyad::ErrorStatus getPointAtParam(double param, KyGePoint3d& point) const override;
  Kyad::ErrorStatus getParamAtPoint(const KyGePoint3d& point, double& param) const override;

  Kyad::ErrorStatus getDistAtParam(double param, double& distance) const override;
  Kyad::ErrorStatus getParamAtDist(double distance, double& param) const override;
  // The distance of the curve's point that is nearest to the given one.
  Kyad::ErrorStatus getDistAtPoint(const KyGePoint3d& point, double& distance) const override;

  using QvParametricCurve::getFirstDeriv;
  Kyad::ErrorStatus getFirstDeriv(double param, KyGeVector3d& derivative) const override;
  using KyDbCurve::getClosestPointTo;
  Kyad::ErrorStatus getClosestPointTo(const KyGePoint3d& given, KyGePoint3d& closest,
                                      bool extend = false) const override;
  Kyad::ErrorStatus getSamplePoints(double approximation, QvPointArray& points,
                                    KyArray<double>& params) const override;

  // Knows two modes: the nearest point, and the foot of the perpendicular where the curve reaches it.
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

 protected:
  using QvParametricCurve::QvParametricCurve;
};
extern template class QvPlanarCurve<KyGeLineSeg2d>;
extern template class QvPlanarCurve<KyGeCircArc2d>;
extern template class QvPlanarCurve<KyGeEllipArc2d>;
extern template class QvPlanarCurve<const KyGeNurbCurve2d&>;

namespace KyDbEntityToGe {

// An entity as a curve in the XY plane. Null for any class but line, arc, circle and ellipse themselves. A
// `full` curve has no ends: it is a line without end, or the whole circle or ellipse.
std::unique_ptr<KyGeCurve2d> KyDbEntityToCurve2d(const KyDbEntity* entity, bool full);
std::unique_ptr<KyGeCurve2d> KyDbLineToCurve2d(const KyDbLine* line, bool full);
std::unique_ptr<KyGeCurve2d> KyDbArcToCurve2d(const KyDbArc* arc, bool full);
std::unique_ptr<KyGeCurve2d> KyDbCircleToCurve2d(const KyDbCircle* circle);
std::unique_ptr<KyGeCurve2d> KyDbEllipseToCurve2d(const KyDbEllipse* ellipse, bool full);

// Appends where a polyline or spline crosses itself. False for all other entities, which can't.
bool KyDbEntitySefIntersectWith(const KyDbEntity* entity, QvPointArray& points);

}  // namespace KyDbEntityToGe
