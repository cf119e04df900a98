/*
 * Straight curves meet through one helper, which asks whether the other kernel curve is linear and
 * leaves the crossing to `intersectLines`. Parallelism and mirroring are answered from the kernel
 * line too.
 */
#include "geometry/curves/line2d.h"

namespace {

bool meet(const KgeLinear& line, const KyGeCurve2d& other, KyGePoint2d& point, const KyGeTol& tol) {
  // Null when the other curve isn't straight; the answer is then false and `point` keeps its
  // value.
  const KgeLinear* otherLine = kgeAsLinear(other.kernelCurve());
  return otherLine && intersectLines(line, *otherLine, point, tol);
}

}  // namespace

bool KyGeLine2d::intersectWith(const KyGeCurve2d& other, KyGePoint2d& point, const KyGeTol& tol) const {
  return meet(kernel_, other, point, tol);
}

bool KyGeLine2d::isParallelTo(const KyGeCurve2d& other, const KyGeTol& tol) const {
  const KgeLinear* line = kgeAsLinear(other.kernelCurve());
  return line && kernel_.isParallelTo(*line, tol);
}

KyGeBoundBlock2d KyGeLineSeg2d::orthoBoundBlock() const {
  return KyGeBoundBlock2d().set(startPoint(), endPoint());
}

bool KyGeLineSeg2d::intersectWith(const KyGeLineSeg2d& other, KyGePoint2d& point, const KyGeTol& tol) const {
  // Set first, because `meet` leaves the point alone when the segments are parallel.
  point = KyGePoint2d::kOrigin;
  return meet(kernel_, other, point, tol);
}

bool KyGeRay2d::intersectWith(const KyGeCurve2d& other, KyGePoint2d& point, const KyGeTol& tol) const {
  return meet(kernel_, other, point, tol);
}

KyGeMatrix2d KyGeMatrix2d::mirroring(const KyGeLine2d& line) {
  return kgeMatrix2dMirroring(line.kernelCurve());
}
