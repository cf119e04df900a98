#include "entities/curves/curve.h"

using Kyad::ErrorStatus;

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

ErrorStatus KyDbCurve::getSamplePoints(double, KyDbPointArray&, KyArray<double>&) const {
  return Kyad::eUnsupported;
}

ErrorStatus KyDbCurve::getOffsetCurves(double, KyDbVoidPtrArray&) const { return Kyad::eInvalidInput; }

ErrorStatus KyDbCurve::getOffsetCurvesEx(double, KyDbVoidPtrArray&, const KyGePoint3d&) const {
  return Kyad::eInvalidInput;
}

ErrorStatus KyDbCurve::getSplitCurves(const KyDbPointArray&, KyDbVoidPtrArray&) const {
  return Kyad::eInvalidInput;
}

ErrorStatus KyDbCurve::getSplitCurves(const KyArray<double>&, KyDbVoidPtrArray&) const {
  return Kyad::eInvalidInput;
}
