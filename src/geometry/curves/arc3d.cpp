#include "geometry/curves/arc3d.h"

bool KyGeTool::circularArcProc(const KyGePoint3d& center, double radius, const KyGeVector3d& normal,
                               const KyGeVector3d& refVec, double sweep, double approximation,
                               KyArray<KyGePoint3d>& points) {
  const KgeCircArc3d arc(center, normal, refVec, radius, 0, sweep);
  arc.getSamplePoints(arc.startParam(), arc.endParam(), approximation, points, nullptr);
  return true;
}
