#pragma once

#include "entities/curves/curve.h"

// A curve that answers questions about a point or a distance by way of its parameter there, and fails as the
// search for that parameter does.
class QvParametricCurve : public KyDbCurve {
 public:
  Kyad::ErrorStatus getDistAtPoint(const KyGePoint3d& point, double& distance) const override;
  Kyad::ErrorStatus getPointAtDist(double distance, KyGePoint3d& point) const override;
  using KyDbCurve::getFirstDeriv;
  Kyad::ErrorStatus getFirstDeriv(const KyGePoint3d& point, KyGeVector3d& derivative) const override;
  using KyDbCurve::getSplitCurves;
  Kyad::ErrorStatus getSplitCurves(const QvPointArray& points, QvNewEntities& curves) const override;

 protected:
  using KyDbCurve::KyDbCurve;
};
