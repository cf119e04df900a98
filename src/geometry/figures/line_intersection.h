#pragma once

#include <cstdint>

#include "geometry/basics/values.h"

// Lines given by points. The public straight curves have their own `intersectWith`.

namespace KyGeUtils {

// True when the line meets the plane. `onPlane` tells that it lies in it, `result` being untouched; otherwise
// `result` is the one common point.
bool intersectLinePlane(const KyGePoint3d& planePoint, const KyGeVector3d& planeNormal,
                        const KyGePoint3d& linePoint, const KyGeVector3d& lineDir, bool& onPlane,
                        KyGePoint3d& result, const KyGeTol& tol);

}  // namespace KyGeUtils

namespace CQvGeometry {

// Which of two segments may be met beyond their ends.
enum class Intersect : int32_t { neither = 0, first = 1, second = 2, both = 3 };

// The ends beyond which segments may be met, as bits of one number.
enum Extend : int32_t {
  beyondFirstStart = 1,
  beyondFirstEnd = 2,
  beyondSecondStart = 4,
  beyondSecondEnd = 8,
  beyondAllEnds = 15,
};

// The crossing of the segments p1 to p2 and p3 to p4, or of the lines through them as far as `mode` and
// `extend` allow. A common end point is the answer in any mode. Only x and y count; z of `crossing` is
// written only when it is an end point. False, with `crossing` worth nothing, when there is none.
bool intersecLineAndLine(const KyGePoint3d& p1, const KyGePoint3d& p2, const KyGePoint3d& p3,
                         const KyGePoint3d& p4, Intersect mode, KyGePoint3d& crossing, int32_t extend);
// `intersecLineAndLine` for points of the plane. It leaves `crossing` untouched when there is none.
bool intersecLineAndLine(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3,
                         const KyGePoint2d& p4, Intersect mode, KyGePoint2d& crossing, int32_t extend);

// Whether a point on the line through `start` and `end` counts for that segment: it lies between them, or
// beyond an end that `extend` lets it pass.
bool IsAddIntersectPoint(const KyGePoint2d& start, const KyGePoint2d& end, const KyGePoint2d& point,
                         int32_t extend);
inline bool IsAddIntersectPoint(const KyGePoint3d& start, const KyGePoint3d& end, const KyGePoint3d& point,
                                int32_t extend) {
  return IsAddIntersectPoint(start.convertXYPlanar2d(), end.convertXYPlanar2d(), point.convertXYPlanar2d(),
                             extend);
}

// The foot of the perpendicular from (px, py) to the line through two points; the first one when they are
// equal.
void ClosestPointOnLine(double x1, double y1, double x2, double y2, double px, double py, double& outX,
                        double& outY);

inline double distanceTo(double x1, double y1, double x2, double y2) {
  return KyGePoint2d(x1, y1).distanceTo({x2, y2});
}

}  // namespace CQvGeometry
