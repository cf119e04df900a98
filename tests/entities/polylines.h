/*
 * Builds test curves from short lists of corners and works out their lengths, points and distances
 * a second time from circle geometry. A Setting scales and moves the corners, so one shape can be
 * tried tiny, huge or far from the origin. For the second reckoning trueSegments reads just the
 * vertices, bulges and closed flag of a polyline, and TrueSegment derives the rest. Dice draws
 * random corners from a seed, so the order of its draws decides the shapes that follow.
 */
#pragma once

#include <gtest/gtest.h>

#include <random>

#include "entities/curves/intersection.h"
#include "entities/curves/spline.h"
#include "entities/made_curves.h"
#include "entities/polylines/polyline.h"
#include "geometry/basics/turns.h"

// Polylines and splines for tests, and the truth about them by plain formulas.

struct Corner {
  double x, y, bulge = 0;
};
using Corners = std::vector<Corner>;

// Where shapes of a size about 1 are put.
struct Setting {
  double size = 1;
  KyGePoint2d place;

  KyGePoint2d at(double x, double y) const { return place + KyGeVector2d(x, y) * size; }
  // The second part allows for doubles growing coarser far from the origin: at size 1 and y = -8e6
  // it adds 8e-8 to 1e-7. It reads y alone, so a place should not have an x larger than its y.
  double tolerance() const { return 1e-7 * size + 1e-14 * std::abs(place.y); }
  friend std::ostream& operator<<(std::ostream& out, const Setting& s) {
    return out << "size " << s.size << " at " << s.place.x;
  }
};
inline const Setting kSettings[] = {{1e-2, {}}, {1, {}}, {1e6, {}}, {1, {6e6, -8e6}}};

inline std::unique_ptr<KyDbPolyline> polylineOf(const Corners& corners, bool isClosed,
                                                const Setting& setting = {}) {
  auto polyline = std::make_unique<KyDbPolyline>();
  for (const Corner& corner : corners) polyline->addVertexAt(setting.at(corner.x, corner.y), corner.bulge);
  polyline->setClosed(isClosed);
  return polyline;
}

inline std::unique_ptr<KyDbSpline> splineThrough(const Corners& corners, const Setting& setting = {}) {
  installEntityGeometry();
  QvPointArray points;
  for (const Corner& corner : corners) points.append(setting.at(corner.x, corner.y));
  auto spline = std::make_unique<KyDbSpline>();
  spline->setFitData(points, 3, 0, {}, {});
  return spline;
}

// The same numbers on every machine.
class Dice {
 public:
  explicit Dice(uint32_t seed) : generator_(seed) {}
  // Scaled by hand because the standard fixes the numbers of mt19937 but not those of its
  // distributions. The divisor is 2 to the power 32, so the factor stays below 1.
  double between(double low, double high) { return low + (high - low) * (generator_() / 0x1p32); }
  int whole(int low, int high) { return static_cast<int>(std::floor(between(low, high + 1.0))); }

  // Anywhere in the square from -1 to 1, with arcs.
  Corners tangle(int count) {
    Corners corners;
    while (count-- > 0) corners.push_back({between(-1, 1), between(-1, 1), bulge(1.5)});
    return corners;
  }
  // Once round the origin.
  Corners star(int count) {
    Corners corners;
    for (int i = 0; i < count; ++i) {
      // Corner i keeps to the first 0.7 of its own slice, so the angles only grow. With a count of
      // 4 the first lies between 0 and 63 degrees, the second between 90 and 153.
      const double angle = (i + between(0, 0.7)) * kgeTurn / count, radius = between(0.4, 1);
      corners.push_back({radius * std::cos(angle), radius * std::sin(angle), bulge(0.5)});
    }
    return corners;
  }

 private:
  double bulge(double most) { return between(0, 1) < 0.6 ? 0 : between(-most, most); }

  std::mt19937 generator_;
};

// A segment by its center and angles.
struct TrueSegment {
  KyGePoint2d start, end;
  double bulge;

  double sweep() const { return 4 * std::atan(bulge); }
  KyGeVector2d fromCenter() const {
    // The center is off the middle of the chord by the chord's length times (1 / bulge - bulge) /
    // 4, which is 0 for a half circle of bulge 1. This divides by the bulge, so callers deal with
    // straight segments first.
    return (start - end) / 2 + (start - end).perpVector() * ((1 / bulge - bulge) / 4);
  }
  double length() const {
    return bulge == 0 ? start.distanceTo(end) : fromCenter().length() * std::abs(sweep());
  }
  KyGePoint2d at(double part) const {
    return bulge == 0 ? start + (end - start) * part
                      : start + (fromCenter().rotateBy(sweep() * part) - fromCenter());
  }
  double distanceTo(const KyGePoint2d& point) const {
    const double toEnds = std::min(point.distanceTo(start), point.distanceTo(end));
    const KyGeVector2d chord = end - start;
    if (bulge == 0) {
      const double part = (point - start).dotProduct(chord) / chord.lengthSqrd();
      return part > 0 && part < 1 ? point.distanceTo(at(part)) : toEnds;
    }
    const KyGeVector2d radius = fromCenter(), seen = (point - start) + radius;
    // The angle from the start to the point, counted the way the arc runs. For bulge 1 from (1, 0)
    // to (-1, 0), the point (0, 3) is seen at a quarter turn, within the half turn swept, and is 3
    // - 1 = 2 away. (0, -3) is seen at three quarters, so the nearer end counts.
    const double angle =
        std::atan2(radius.crossProduct(seen), radius.dotProduct(seen)) * (bulge < 0 ? -1 : 1);
    return (angle < 0 ? angle + kgeTurn : angle) < std::abs(sweep())
               ? std::abs(seen.length() - radius.length())
               : toEnds;
  }
};

inline std::vector<TrueSegment> trueSegments(const KyDbPolyline& polyline) {
  // An open polyline has one segment less than it has vertices, so it needs at least one vertex
  // here.
  std::vector<TrueSegment> segments(polyline.numVerts() - !polyline.isClosed());
  for (uint32_t i = 0; i < segments.size(); ++i) {
    polyline.getPointAt(i, segments[i].start);
    polyline.getPointAt((i + 1) % polyline.numVerts(), segments[i].end);
    polyline.getBulgeAt(i, segments[i].bulge);
  }
  return segments;
}

inline double trueDistance(const std::vector<TrueSegment>& segments, const KyGePoint2d& point) {
  double distance = INFINITY;
  for (const TrueSegment& segment : segments) distance = std::min(distance, segment.distanceTo(point));
  return distance;
}

inline double wholeLength(const KyDbCurve& curve) {
  double end = 0, length = 0;
  if (curve.getEndParam(end) == Kyad::eOk) curve.getDistAtParam(end, length);
  return length;
}

// At even steps of the parameter, both ends included.
inline std::vector<KyGePoint2d> pointsAlong(const KyDbCurve& curve, int steps) {
  double start = 0, end = 0;
  curve.getStartParam(start);
  curve.getEndParam(end);
  std::vector<KyGePoint2d> points;
  for (int i = 0; i <= steps; ++i) {
    KyGePoint3d point;
    // std::lerp gives exactly the end at the last step, so rounding cannot ask for a parameter
    // past the curve.
    EXPECT_EQ(curve.getPointAtParam(std::lerp(start, end, double(i) / steps), point), Kyad::eOk);
    points.push_back(point.convertXYPlanar2d());
  }
  return points;
}

inline QvPointArray snapPoints(const KyDbEntity& entity, int32_t mode, const KyGePoint3d& point = {}) {
  QvPointArray points;
  QvIntegerArray ids;
  EXPECT_EQ(entity.getOsnapPoints(mode, 0, point, point, {}, points, ids), Kyad::eOk);
  return points;
}

inline QvPointArray gripsOf(const KyDbEntity& entity) {
  QvPointArray points;
  entity.gripPoints(points);
  return points;
}

inline testing::AssertionResult areAt(const QvPointArray& points, const std::vector<KyGePoint2d>& expected,
                                      double tolerance = 1e-9) {
  const auto isNear = [=](const KyGePoint3d& a, const KyGePoint2d& b) {
    return a.distanceTo(b) <= tolerance;
  };
  // Lengths are compared too, so a missing or extra point fails, and the order counts.
  if (std::equal(points.begin(), points.end(), expected.begin(), expected.end(), isNear))
    return testing::AssertionSuccess();
  testing::AssertionResult failure = testing::AssertionFailure() << "they are at";
  for (const KyGePoint3d& point : points)
    failure << " (" << point.x << ", " << point.y << ", " << point.z << ")";
  return failure;
}
