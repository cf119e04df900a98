/*
 * Hands the kernel curves of both arguments to one intersector and appends its points to the
 * caller's array; a null curve leaves its slot unset.
 */
#include "geometry/curves/ellipse_intersection.h"

#include "geometry/kernel/curves_intersect.h"

bool KyGeUtils::intersectCurveCurve(const KyGeCurve2d* curve1, const KyGeCurve2d* curve2,
                                    KyArray<KyGePoint3d>& points, const KyGeTol& tol) {
  KgeCurvesIntersect intersector;
  if (curve1) intersector.setCurve(0, &curve1->kernelCurve());
  if (curve2) intersector.setCurve(1, &curve2->kernelCurve());
  intersector.setTolerance(tol);
  intersector.intersect();
  points.appendAll(intersector.points());
  return !points.isEmpty();
}
