/*
 * Reduces a curve to the straight line between the start and end point its derived class reports,
 * and gets plan view, pieces and parallels from those two points.
 */
#include "entities/curves/straight_curve.h"

#include "entities/curves/line.h"

KyGeLineSeg2d QvStraightCurve::planeCurve() const {
  KyGePoint3d start, end;
  getStartPoint(start);
  getEndPoint(end);
  return {start, end};
}

Kyad::ErrorStatus QvStraightCurve::getSplitCurves(const KyArray<double>& params,
                                                  QvNewEntities& curves) const {
  const std::optional<KyArray<double>> cuts = cutsAt(params);
  if (!cuts) return Kyad::eInvalidInput;
  KyGePoint3d from, end;
  getStartPoint(from);
  getEndPoint(end);
  // Each piece starts where the last one ended. Cuts at 0.25 and 0.5 on a line from x = 0 to x = 8
  // give 0 to 2, 2 to 4 and 4 to 8.
  for (const double param : *cuts) {
    KyGePoint3d cut;
    getPointAtParam(param, cut);
    curves.append(new KyDbLine(from, cut));
    from = cut;
  }
  curves.append(new KyDbLine(from, end));
  return Kyad::eOk;
}

bool QvStraightCurve::findOffset(double distance, const KyGePoint3d& sidePoint, KyGeVector3d& offset) const {
  const KyGeLineSeg2d line = planeCurve();
  KyGeVector2d side = (line.endPoint() - line.startPoint()).normal().perpVector();
  if (side.lengthSqrd() == 0) return false;
  // A point on the line itself gives 0 and keeps the side perpVector() chose.
  if ((sidePoint.convertXYPlanar2d() - line.startPoint()).dotProduct(side) < 0) side.negate();
  offset = side * distance;
  return true;
}
