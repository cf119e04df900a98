#pragma once

#include "entities/curves/circular_curve.h"

// A whole circle. It starts at angle 0.
class KyDbCircle : public QvCircularCurve {
 public:
  KY_RUNTIME_CLASS(KyDbCircle)
  KyDbCircle() = default;
  KyDbCircle(const KyGePoint2d& center, double radius) : QvCircularCurve(center, radius) {}
  KyDbCircle(const KyGePoint3d& center, const KyGeVector3d& normal, double radius);

  KyGeCircArc2d planeCurve() const override { return wholeCircle(); }

  // Draws nothing, and answers true, unless it lies flat.
  bool worldDraw(KyGiWorldDraw* draw) override;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  Kyad::ErrorStatus getArea(double& area) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;

  // The four quadrant points: right, left, top, bottom; then the center, unless the radius is 0.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus getGripBasePointsIndex(QvIntegerArray& indices) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                      const KyGePoint3d& sidePoint) const override;
  // Of each point only the direction from the center counts.
  Kyad::ErrorStatus getSplitCurves(const QvPointArray& points, QvNewEntities& curves) const override;
  // Gives arcs that make up the circle. The last one begins at the first parameter.
  Kyad::ErrorStatus getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const override;
};
