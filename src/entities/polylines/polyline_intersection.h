#pragma once

#include <array>
#include <functional>

#include "entities/polylines/polyline.h"
#include "geometry/curves/arc2d.h"
#include "geometry/curves/line2d.h"

class KyDbLine;

// Where polylines meet other curves. The polyline's segments are taken in their order, so a line through a
// vertex is met twice. Only the first and the last segment of an open polyline are ever extended. The answer
// is eOk when `points` holds any point afterwards, old ones included; eInvalidInput without a segment.
//
// `skipSharedEnds` leaves out the places where both curves end. The markers count for nothing.

Kyad::ErrorStatus intersectLineWithEntity(const KyDbPolylineImp& polyline, const KyDbLine& line, int32_t type,
                                          QvPointArray& points, int64_t thisMarker, int64_t otherMarker,
                                          bool skipSharedEnds, bool startMayExtend, bool endMayExtend,
                                          int32_t extendFlags);
Kyad::ErrorStatus intersectArcWithEntity(const KyDbPolylineImp& polyline, const KyGeCircArc2d& arc,
                                         int32_t type, QvPointArray& points, int64_t thisMarker,
                                         int64_t otherMarker, bool skipSharedEnds, bool arcMayExtend,
                                         int32_t extendFlags);
// The points come by the segments of `polyline`, and for each by those of `other`. A polyline meets itself
// twice at each crossing.
Kyad::ErrorStatus intersectPolylineWithEntity(const KyDbPolylineImp& polyline, const KyDbPolylineImp& other,
                                              int32_t type, QvPointArray& points, int64_t thisMarker,
                                              int64_t otherMarker, int32_t extendFlags);

// Whether a point lies inside, by the even-odd rule, or on the outline. An open polyline counts as closed by
// a line.
bool surrounds(const KyDbPolylineImp& polyline, const KyGePoint2d& point);

// A function that appends the points where a segment meets the other entity. The segment is a `KyGeLineSeg2d`
// or a `KyGeCircArc2d`. In the flags the other entity comes first.
using QvMeetSegment =
    std::function<void(const KyGeCurve2d& segment, const KyDbEntity* other, QvPointArray& points,
                       bool isFirst, bool isLast, int32_t extendFlags)>;
// Calls `meet` for each segment, or only for those that may reach into the box `near`. `isExtended` needs
// that box: the ends of an open polyline then go on until they have passed it.
Kyad::ErrorStatus forEachPolylineSegment(const KyDbPolylineImp& polyline, const KyDbEntity* other,
                                         QvPointArray& points, const QvMeetSegment& meet, int32_t extendFlags,
                                         const KgeBox2d* near = nullptr, bool isExtended = false);

// The points, two at most, that an arc shares with a line or another arc. They may end a little before each
// other: arcs by an angle.
class QvCommonPoints {
 public:
  QvCommonPoints() = default;
  QvCommonPoints(const KyGeCircArc2d& arc, const KyGeCurve2d& other);
  void add(const KyGePoint2d& point) { points_[count_++] = point; }

  bool isEmpty() const { return count_ == 0; }
  const KyGePoint2d* begin() const { return points_.data(); }
  const KyGePoint2d* end() const { return points_.data() + count_; }

 private:
  std::array<KyGePoint2d, 2> points_;
  int count_ = 0;
};

// The arc of a segment, counter-clockwise, and a little longer at both ends so that it meets what ends there.
KyGeCircArc2d makeWidenedBulgeArc(const KyGePoint2d& start, const KyGePoint2d& end, double bulge,
                                  bool isHeight = false);

// Whether a point on the line through `a` and `b` lies between them, or beyond an end that both its own
// switch and the flags let pass: those of this entity, or those of the other one.
bool onSegmentWithExtend(bool startMayExtend, bool endMayExtend, const KyGePoint2d& point,
                         const KyGePoint2d& a, const KyGePoint2d& b, int32_t extendFlags, bool isThisEntity);
inline bool onSegmentWithExtend3d(bool startMayExtend, bool endMayExtend, const KyGePoint3d& point,
                                  const KyGePoint3d& a, const KyGePoint3d& b, int32_t extendFlags,
                                  bool isThisEntity) {
  return onSegmentWithExtend(startMayExtend, endMayExtend, point.convertXYPlanar2d(), a.convertXYPlanar2d(),
                             b.convertXYPlanar2d(), extendFlags, isThisEntity);
}
inline bool isEndPointOf3d(const KyGePoint3d& a, const KyGePoint3d& b, const KyGePoint3d& point) {
  return point == a || point == b;
}
inline bool isEndPointOf(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint3d& point) {
  return isEndPointOf3d(a, b, point.convertXYPlanar2d());
}
