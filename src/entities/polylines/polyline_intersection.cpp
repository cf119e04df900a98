/*
 * Finds where a polyline meets a line, an arc or another polyline, and whether a point lies inside
 * its outline. Each search first rejects polylines without segments or with non-finite values,
 * because the cached segment boxes rely on that. The polyline is then taken as seen from above,
 * the boxes pick the segments that may matter, and each of those is met exactly. Points are
 * appended to the caller's array, and the status depends only on whether that array is empty at
 * the end, so points already in it count as success.
 */
#include "entities/polylines/polyline_intersection.h"

#include <numbers>
#include <optional>

#include "curvekernel/bridge/bridge.h"
#include "entities/curves/line.h"
#include "entities/polylines/polyline_cache.h"
#include "foundation/constants.h"
#include "foundation/numbers.h"
#include "geometry/figures/bulge_polygon.h"
#include "geometry/figures/line_intersection.h"
#include "geometry/figures/segments.h"

using CQvGeometry::Intersect;
using Kyad::ErrorStatus;

namespace {

// The angle by which an arc is widened at each end. On a flat arc the tolerance itself would be a long way.
double wideningOf(double sweep) { return kIntersectionTolerance * std::min(1.0, std::abs(sweep)); }

KyGeCircArc2d wholeCircle(const KyGeCircArc2d& arc) { return {arc.center(), arc.radius()}; }

// The box of a segment, with its widening and with what rounding makes of its circle.
KgeBox2d reachOf(const QvBulgeSegment& segment) {
  if (!segment.isArc()) return segment.box();
  const double radius = 1 / std::abs(segment.curvature());
  // The widening is an angle, so the radius turns it into a distance. An arc of radius 10 and
  // sweep 0.5 grows by 5 tolerances, plus the rounding.
  return grownBy(segment.box(), radius * wideningOf(segment.sweep()) + 2 * roundingAt({{radius, 0}}));
}

KgeBox2d reachOf(const KyGeCircArc2d& arc) {
  // The tolerance is not reduced for flat arcs here, so this is never less than the widening would
  // need.
  const double beyond = kIntersectionTolerance * arc.radius() + 2 * roundingAt({{arc.radius(), 0}});
  return grownBy(arc.kernelCurve().boundBlock(), beyond);
}

// Straight curves meet when each ends ten tolerances before the other.
KgeBox2d withTolerance(const KgeBox2d& box) {
  // Ten tolerances on each side make 20, so 22 leaves a little room. A box too small would
  // silently lose a meeting point, while one too large only costs an extra test.
  return grownBy(box, 22 * std::max(KyGeContext::gTol.equalPoint(), kIntersectionTolerance) +
                          2 * roundingAt({box.min, box.max}));
}

const QvCurveBoxes& segmentBoxes(const KyDbPolylineImp& polyline) {
  std::optional<QvCurveBoxes>& boxes = polyline.cache().segmentBoxes;
  if (!boxes) {
    // There must be one box for every segment, in order, even for those skipped later, because the
    // index of a box is used as the index of its segment.
    std::vector<KgeBox2d> reaches;
    reaches.reserve(polyline.numSegments());
    polyline.forEachSegment([&](const QvPolylineSegment& segment) { reaches.push_back(reachOf(segment)); });
    boxes.emplace(std::move(reaches), QvCurveBoxes::kChain);
  }
  return *boxes;
}

// Whether the whole line through two points may meet what lies in a box.
bool mayMeetLine(const KyGePoint2d& start, const KyGePoint2d& end, const KgeBox2d& box) {
  const KgeBox2d around = withTolerance(box);
  const KyGeVector2d along = end - start, half = (around.max - around.min) / 2,
                     toMiddle = around.min + half - start;
  // The farther away, the more the line is off.
  const double rounding = 4 * roundingAt({start, end}) * (along.length() + toMiddle.length() + half.length());
  // The box is missed when its middle is farther from the line than its half sides reach. For a
  // line along (1, 0) and a half height of 2, a middle 3 above gives 3 > 2 and is rejected, while
  // 1.5 is accepted. The comparison is negated so that a NaN accepts the box, and a line of no
  // length accepts every box.
  return !(std::abs(along.crossProduct(toMiddle)) >
           std::abs(along.y) * half.x + std::abs(along.x) * half.y + rounding);
}

// Calls `visit` for the segments whose boxes `matters` accepts. If the polyline is extended, the ends of an
// open one may reach anywhere.
template <class Matters, class Visit>
void forEachSegmentThat(const KyDbPolylineImp& polyline, const Matters& matters, bool isExtended,
                        const Visit& visit) {
  const bool extendsEnds = isExtended && !polyline.isClosed();
  // There must be at least one segment, or the unsigned subtraction wraps around. `canMeet` makes
  // sure of it.
  const uint32_t last = polyline.numSegments() - 1;
  if (extendsEnds) visit(polyline.segmentAt(0));
  segmentBoxes(polyline).any(matters, [&](uint32_t index) {
    // The end segments are visited outside the search, whatever their boxes say, so they are left
    // out here to avoid giving their points twice.
    if (!extendsEnds || (index != 0 && index != last)) visit(polyline.segmentAt(index));
    return false;
  });
  // A single segment is both first and last, and has been visited already.
  if (extendsEnds && last > 0) visit(polyline.segmentAt(last));
}

template <class Visit>
void forEachSegmentNear(const KyDbPolylineImp& polyline, const KgeBox2d& box, bool isExtended,
                        const Visit& visit) {
  // The box is widened once, when the lambda is made, and not again for each segment box.
  const auto overlaps = [around = withTolerance(box)](const KgeBox2d& other) {
    return boxesOverlap(around, other);
  };
  forEachSegmentThat(polyline, overlaps, isExtended, visit);
}

bool canMeet(const KyDbPolylineImp& polyline) {
  // Boxes that exist already prove that the polyline is finite, which saves going over its
  // vertices again.
  return polyline.numSegments() > 0 && (polyline.cache().segmentBoxes || polyline.isFinite());
}

// A bulge between equal ends makes neither an arc nor a line.
bool isSkipped(const QvPolylineSegment& segment) { return segment.from.hasBulge() && !segment.isArc(); }
ErrorStatus statusOf(const QvPointArray& points) {
  return points.isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}

// A polyline as it is seen, whatever plane it lies in.
class Seen {
 public:
  explicit Seen(const KyDbPolylineImp& polyline)
      : placed_(static_cast<const KyDbPolyline*>(polyline.object())->seenFromAbove()),
        data_(placed_ ? *placed_->getKyDbPolylineImp() : polyline) {}
  const KyDbPolylineImp& operator*() const { return data_; }
  const KyDbPolylineImp* operator->() const { return &data_; }

 private:
  // Must stay declared before `data_`, which is initialized from it and may refer into it.
  const std::unique_ptr<KyDbPolyline> placed_;
  const KyDbPolylineImp& data_;
};

// What a polyline is met with.
struct Argument {
  KyGePoint2d start, end;
  std::optional<KyGeCircArc2d> arc;  // none for a line
  // The reach without any extension. An extended argument is searched for by its whole circle or
  // its whole line instead.
  KgeBox2d box;
  bool startMayExtend, endMayExtend;
};

// Where the usual way finds nothing between a line and an arc, it may have lost its digits.
QvCommonPoints secondTry(const QvBulgeSegment& segment, const KyGeCircArc2d& arc, const Argument& line) {
  QvCommonPoints found;
  // On an arc of less than a degree the center is far away compared with the arc, so the crossing
  // is computed from the segment itself and not from its circle.
  if (std::abs(segment.sweep()) < radiansOf(1)) {
    const QvBulgeSegment straight{line.start, line.end};
    const double near = 10 * std::max(KyGeContext::gTol.equalPoint(), kIntersectionTolerance) +
                        roundingAt({segment.start, segment.end, line.start, line.end});
    const auto isOn = [near](const QvBulgeSegment& curve, const KyGePoint2d& point) {
      return curve.closestPointTo(point).distanceTo(point) <= near;
    };
    KyGePoint2d crossings[2];
    for (int i = 0, count = segment.crossExtended(straight, crossings); i < count; ++i) {
      // The crossings are those of the extended curves, so each must prove to be near both the arc
      // and the line.
      if (isOn(segment, crossings[i]) && isOn(straight, crossings[i])) found.add(crossings[i]);
    }
    return found;
  }
  constexpr double kOffTheArc = 1e-6;
  QvPointArray onCircle;
  if (segment.bulge < 0.01)
    intersectLineSegWithCircle(line.start, line.end, arc.center(), arc.radius(), onCircle);
  for (const KyGePoint3d& point : onCircle) {
    // The search ran against the whole circle. Moving each point to the nearest one on the arc and
    // measuring the way drops those beyond the arc's ends, and the moved point is the one
    // reported.
    const KyGePoint2d onArc = arc.closestPointTo(point.convertXYPlanar2d());
    if (point.distanceTo(onArc) <= kOffTheArc) found.add(onArc);
  }
  return found;
}

// The segments of one polyline, in the role of this entity, against one argument after the other.
class Meeting {
 public:
  Meeting(const KyDbPolylineImp& polyline, int32_t type, QvPointArray& points, bool skipSharedEnds,
          int32_t extendFlags)
      : polyline_(polyline),
        type_(type),
        points_(points),
        skipSharedEnds_(skipSharedEnds),
        flags_(extendFlags) {}

  void with(const Argument& argument) {
    // An unknown type adds no points, so the callers report invalid input if the array was empty
    // before.
    if (type_ < KyDb::kExtendNeither || type_ > KyDb::kExtendBoth) return;
    const auto visit = [&](const QvPolylineSegment& segment) { meet(segment, argument); };
    const bool isExtended = type_ & KyDb::kExtendThis;
    // The box of the argument is enough only while it keeps its ends. An extended arc is looked
    // for in the box of its circle, and an extended line, which no box can hold, by its distance
    // from each segment box.
    if (!extends(argument)) return forEachSegmentNear(polyline_, argument.box, isExtended, visit);
    if (argument.arc)
      return forEachSegmentNear(polyline_, reachOf(wholeCircle(*argument.arc)), isExtended, visit);
    const auto mayMeet = [&](const KgeBox2d& box) { return mayMeetLine(argument.start, argument.end, box); };
    forEachSegmentThat(polyline_, mayMeet, isExtended, visit);
  }

 private:
  bool extends(const Argument& argument) const {
    return (type_ & KyDb::kExtendOther) && (argument.startMayExtend || argument.endMayExtend);
  }
  // An arc becomes its whole circle, so the flags must be asked first.
  bool extends(const QvPolylineSegment& segment) const {
    // Straight segments pass with all flags set, since `reaches` checks for each point found on
    // which side it lies.
    const int32_t flags = segment.isArc() ? flags_ : CQvGeometry::beyondAllEnds;
    return (type_ & KyDb::kExtendThis) && ((segment.isFirst && (flags & CQvGeometry::beyondFirstStart)) ||
                                           (segment.isLast && (flags & CQvGeometry::beyondFirstEnd)));
  }
  // Whether a point on the line through a segment or argument lies on it, or on its extension.
  bool reaches(const QvPolylineSegment& segment, const KyGePoint2d& point) const {
    // Without extension the curve was already bounded when it was met, so the point needs no
    // further test.
    return !extends(segment) || onSegmentWithExtend(segment.isFirst, segment.isLast, point, segment.start,
                                                    segment.end, flags_, true);
  }
  bool reaches(const Argument& line, const KyGePoint2d& point) const {
    return !extends(line) || onSegmentWithExtend(line.startMayExtend, line.endMayExtend, point, line.start,
                                                 line.end, flags_, false);
  }

  void meet(const QvPolylineSegment& segment, const Argument& argument) {
    if (isSkipped(segment)) return;
    if (!segment.isArc() && !argument.arc) return meetLines(segment, argument);
    for (const KyGePoint2d& point :
         argument.arc ? withArc(segment, argument) : arcWithLine(segment, argument)) {
      // Only straight partners are checked. For arcs the flags have already decided between the
      // arc and its whole circle.
      if ((!segment.isArc() && !reaches(segment, point)) || (!argument.arc && !reaches(argument, point)))
        continue;
      // A vertex between two segments can be found from both. Only the last point in the array is
      // compared, so the same place found again later is added again. With shared ends skipped,
      // the points at those ends are dropped instead.
      const bool isKnown = skipSharedEnds_
                               ? isAtSharedEnd(segment, argument, point)
                               : !points_.isEmpty() && points_[points_.length() - 1] == point.Point3d();
      if (!isKnown) points_.append(point);
    }
  }

  void meetLines(const QvPolylineSegment& segment, const Argument& line) {
    const KyGePoint2d &a = segment.start, &b = segment.end;
    // Two straight lines with a common end have no other single crossing, so the pair is dropped
    // before anything is computed.
    if (skipSharedEnds_ && (isEndPointOf(a, b, line.start) || isEndPointOf(a, b, line.end))) return;
    constexpr int32_t kAll = CQvGeometry::beyondAllEnds;
    // `first` extends only the first line passed. If just the segment is extended, the call below
    // therefore swaps the two, and in the other cases the argument goes first.
    const Intersect mode = !extends(line)     ? Intersect::neither
                           : extends(segment) ? Intersect::both
                                              : Intersect::first;
    KyGePoint2d point;
    const bool isFound =
        extends(segment) && !extends(line)
            ? CQvGeometry::intersecLineAndLine(a, b, line.start, line.end, Intersect::first, point, kAll)
            : CQvGeometry::intersecLineAndLine(line.start, line.end, a, b, mode, point, kAll);
    // Both directions were allowed in the search, so the crossing may lie beyond an end that must
    // not grow. These two tests remove it.
    if (isFound && reaches(segment, point) && reaches(line, point)) points_.append(point);
  }

  QvCommonPoints arcWithLine(const QvPolylineSegment& segment, const Argument& line) const {
    const KyGeCircArc2d arc(segment.start, segment.end, segment.bulge);
    const KyGeCircArc2d reach = extends(segment) ? wholeCircle(arc) : arc;
    if (extends(line)) return {reach, KyGeLine2d(line.start, line.end)};
    const QvCommonPoints found(reach, KyGeLineSeg2d(line.start, line.end));
    // The second try works with bounded curves only, so an extended segment keeps the empty
    // result.
    return !found.isEmpty() || extends(segment) ? found : secondTry(segment, arc, line);
  }

  QvCommonPoints withArc(const QvPolylineSegment& segment, const Argument& argument) const {
    const KyGePoint2d &a = segment.start, &b = segment.end;
    const KyGeCircArc2d other = extends(argument) ? wholeCircle(*argument.arc) : *argument.arc;
    if (!segment.isArc())
      return extends(segment) ? QvCommonPoints(other, KyGeLine2d(a, b))
                              : QvCommonPoints(other, KyGeLineSeg2d(a, b));
    // Two different circles have at most two common points, so arcs that share both ends have
    // nothing else to give. This also covers a segment met with itself when a polyline is
    // intersected with itself.
    if (skipSharedEnds_ && isEndPointOf(argument.start, argument.end, a) &&
        isEndPointOf(argument.start, argument.end, b))
      return {};
    const KyGeCircArc2d arc(a, b, segment.bulge);
    return extends(segment) ? QvCommonPoints(wholeCircle(arc), other) : QvCommonPoints(other, arc);
  }

  // Where an arc goes on smoothly, the common point is uncertain by far more than a coordinate.
  static bool isAtSharedEnd(const QvBulgeSegment& segment, const Argument& argument,
                            const KyGePoint2d& point) {
    const double own = segment.isArc() ? 1 / std::abs(segment.curvature()) : 0;
    const double radius = std::max(own, argument.arc ? argument.arc->radius() : 0);
    // Where circles touch, a small error across them becomes its square root along them. For a
    // radius of 100 and a rounding of 1e-14 the second term is 2 * sqrt(1e-12), or 2e-6.
    const double uncertain =
        radius * kIntersectionTolerance + 2 * std::sqrt(radius * roundingAt({point, {radius, 0}}));
    const double reach = KyGeContext::gTol.equalPoint() + uncertain;
    for (const KyGePoint2d& end : {segment.start, segment.end}) {
      // Being near an end is not enough. The end must belong to both curves, or a real crossing
      // close to a vertex would be lost.
      if (isEndPointOf(argument.start, argument.end, end) && end.distanceTo(point) <= reach) return true;
    }
    return false;
  }

  const KyDbPolylineImp& polyline_;
  const int32_t type_;
  QvPointArray& points_;
  const bool skipSharedEnds_;
  const int32_t flags_;
};

}  // namespace

QvCommonPoints::QvCommonPoints(const KyGeCircArc2d& arc, const KyGeCurve2d& other)
    : count_(
          arc.kernelCurve().meet(other.kernelCurve(), points_, KyGeContext::gTol, kIntersectionTolerance)) {}

KyGeCircArc2d makeWidenedBulgeArc(const KyGePoint2d& start, const KyGePoint2d& end, double bulge,
                                  bool isHeight) {
  const KyGeCircArc2d arc(start, end, bulge, isHeight);
  double from = 0, to = 0;
  arc.getAbsoluteAngles(from, to);
  // `reachOf` grows the segment boxes by this same angle. The two must change together, or a
  // widened arc could stick out of its box and be missed.
  const double widening = wideningOf(to - from);
  return {arc.center(), arc.radius(), from - widening, to + widening};
}

bool onSegmentWithExtend(bool startMayExtend, bool endMayExtend, const KyGePoint2d& point,
                         const KyGePoint2d& a, const KyGePoint2d& b, int32_t extendFlags, bool isThisEntity) {
  // The flags are written from the side of this entity, so they are turned round before the other
  // one reads them.
  const int32_t own = isThisEntity ? extendFlags : Qv::ReverseExtendDirection(extendFlags);
  const double toStart = point.distanceTo(a), toEnd = point.distanceTo(b);
  // The point is taken to be on the line already, so distances are enough. With ends at 0 and 10,
  // a point at 4 has its farther end 6 away and lies between them. A point at 13 is 13 from the
  // start, which is more than 10, and counts only if the end may grow.
  if (std::max(toStart, toEnd) <= a.distanceTo(b) + std::max(KyGe::kNoLength, roundingAt({a, b})))
    return true;
  return toEnd > toStart ? startMayExtend && (own & CQvGeometry::beyondFirstStart)
                         : endMayExtend && (own & CQvGeometry::beyondFirstEnd);
}

bool surrounds(const KyDbPolylineImp& polyline, const KyGePoint2d& point) {
  if (!canMeet(polyline) || !std::isfinite(point.x + point.y)) return false;
  const double near = std::max(KyGeContext::gTol.equalPoint(), roundingAt({point}));
  const auto isOnWay = [&](const KgeBox2d& box) {
    // Sides count along a ray towards smaller x, so a side matters only if its box spans the
    // height of the point and does not begin to the right of it.
    return box.min.y - near <= point.y && point.y <= box.max.y + near && box.min.x - near <= point.x;
  };
  int turns = 0;
  const auto runsThroughPoint = [&](const QvBulgeSegment& side) {
    // The count is a side effect of the search. A hit on the outline stops it early, and the
    // incomplete count is then not used.
    turns += turnsAround(side, point);
    return side.closestPointTo(point).distanceTo(point) <= near;
  };
  const bool isOnOutline = segmentBoxes(polyline).any(
      isOnWay, [&](uint32_t index) { return runsThroughPoint(polyline.segmentAt(index)); });
  const KyGePoint2d first = polyline.vertices().front().place(), last = polyline.vertices().back().place();
  // An open polyline is closed by a straight side from its last vertex to its first. That side
  // must be counted before the parity is read, which the order of the operands ensures. Points on
  // the outline count as inside, and the test against 0 also holds for negative odd counts.
  return isOnOutline || (!polyline.isClosed() && runsThroughPoint({last, first})) || turns % 2 != 0;
}

ErrorStatus intersectLineWithEntity(const KyDbPolylineImp& polyline, const KyDbLine& line, int32_t type,
                                    QvPointArray& points, int64_t, int64_t, bool skipSharedEnds,
                                    bool startMayExtend, bool endMayExtend, int32_t extendFlags) {
  if (!canMeet(polyline)) return Kyad::eInvalidInput;
  const QvBulgeSegment shape{line.startPoint().convertXYPlanar2d(), line.endPoint().convertXYPlanar2d()};
  const Seen seen(polyline);
  Meeting(*seen, type, points, skipSharedEnds, extendFlags)
      .with({shape.start, shape.end, {}, shape.box(), startMayExtend, endMayExtend});
  return statusOf(points);
}

ErrorStatus intersectArcWithEntity(const KyDbPolylineImp& polyline, const KyGeCircArc2d& arc, int32_t type,
                                   QvPointArray& points, int64_t, int64_t, bool skipSharedEnds,
                                   bool arcMayExtend, int32_t extendFlags) {
  if (!canMeet(polyline)) return Kyad::eInvalidInput;
  const Seen seen(polyline);
  Meeting(*seen, type, points, skipSharedEnds, extendFlags)
      .with({arc.startPoint(), arc.endPoint(), arc, reachOf(arc), arcMayExtend, arcMayExtend});
  return statusOf(points);
}

ErrorStatus intersectPolylineWithEntity(const KyDbPolylineImp& polyline, const KyDbPolylineImp& other,
                                        int32_t type, QvPointArray& points, int64_t, int64_t,
                                        int32_t extendFlags) {
  if (!canMeet(polyline) || !canMeet(other)) return Kyad::eInvalidInput;
  const Seen seen(polyline), seenOther(other);
  // The other polyline takes the role of this entity here, and the segments of the first are the
  // arguments. That is why both the type and the flags are reversed.
  Meeting meeting(*seenOther, Qv::ReverseIntersectType(static_cast<KyDb::Intersect>(type)), points,
                  &polyline == &other, Qv::ReverseExtendDirection(extendFlags));
  seen->forEachSegment([&meeting](const QvPolylineSegment& segment) {
    if (isSkipped(segment)) return;
    // Only the outer ends of the first and last segment may grow. Inner vertices stay fixed.
    Argument argument{segment.start, segment.end, {}, reachOf(segment), segment.isFirst, segment.isLast};
    if (segment.isArc()) argument.arc.emplace(segment.start, segment.end, segment.bulge);
    meeting.with(argument);
  });
  return statusOf(points);
}

ErrorStatus forEachPolylineSegment(const KyDbPolylineImp& polyline, const KyDbEntity* other,
                                   QvPointArray& points, const QvMeetSegment& meet, int32_t extendFlags,
                                   const KgeBox2d* near, bool isExtended) {
  if (!canMeet(polyline)) return Kyad::eInvalidInput;
  // These are for the callback, where the roles are swapped. The growth of the polyline itself is
  // decided by the flags as they were passed.
  const int32_t flags = Qv::ReverseExtendDirection(extendFlags);
  const auto visit = [&](const QvPolylineSegment& segment) {
    const bool growsAtStart = isExtended && segment.isFirst && (extendFlags & CQvGeometry::beyondFirstStart);
    const bool growsAtEnd = isExtended && segment.isLast && (extendFlags & CQvGeometry::beyondFirstEnd);
    if (segment.isArc()) {
      const KyGeCircArc2d arc(segment.start, segment.end, segment.bulge);
      meet(growsAtStart || growsAtEnd ? wholeCircle(arc) : arc, other, points, segment.isFirst,
           segment.isLast, flags);
    } else if (!isSkipped(segment)) {
      KyGeLineSeg2d line(segment.start, segment.end);
      if (growsAtStart || growsAtEnd) {
        // Reads `near`, so a caller that extends a straight end must pass a box. The added length
        // always gets past it: with a box of 3 by 4 whose lowest corner is 10 from the start, the
        // line grows by 10 + 8 = 18, while no point of the box is farther than 15.
        const KyGeVector2d beyond =
            segment.tangentAt(0) * (near->min.distanceTo(segment.start) + 2 * near->longestSide());
        line = {growsAtStart ? segment.start - beyond : segment.start,
                growsAtEnd ? segment.end + beyond : segment.end};
      }
      meet(line, other, points, segment.isFirst, segment.isLast, flags);
    }
  };
  const Seen seen(polyline);
  // Without a box every segment is handed to the callback, and the ends get no special treatment
  // in the order.
  if (near) {
    forEachSegmentNear(*seen, *near, isExtended, visit);
  } else {
    seen->forEachSegment(visit);
  }
  return statusOf(points);
}
