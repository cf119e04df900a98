#pragma once

#include "entities/curves/planar_curve.h"

// What lines, rays and construction lines have in common. Each runs from its start point, at parameter 0, to
// its end point, at parameter 1.
class QvStraightCurve : public QvPlanarCurve<KyGeLineSeg2d> {
 public:
  KyGeLineSeg2d planeCurve() const override;

  using QvPlanarCurve::getSplitCurves;
  // Gives lines. A cut at an end leaves one without length there.
  Kyad::ErrorStatus getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const override;

 protected:
  // The vector that leads to a parallel curve on the side of a point. False when the curve is a mere point,
  // seen from above.
  bool findOffset(double distance, const KyGePoint3d& sidePoint, KyGeVector3d& offset) const;
};
