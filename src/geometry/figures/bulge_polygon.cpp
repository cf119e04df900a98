#include "geometry/figures/bulge_polygon.h"

#include "geometry/basics/turns.h"

namespace {

QvBulgeSegment segmentAt(std::span<const KyGePoint2d> vertices, std::span<const double> bulges, size_t i) {
  return {vertices[i], vertices[(i + 1) % vertices.size()], i < bulges.size() ? bulges[i] : 0};
}

// Adds area and moment of what a segment sweeps, seen from the origin.
void addBulgeSegmentMoments(const QvBulgeSegment& segment, double lengthTol, double bulgeTol, double& area,
                            KyGeVector2d& moment) {
  const KyGeVector2d start = segment.start.asVector(), end = segment.end.asVector(), chord = end - start;
  const double triangle = start.crossProduct(end) / 2, bulge = segment.bulge;
  area += triangle;
  moment += (start + end) * (triangle / 3);
  if (!std::isfinite(bulge) || std::abs(bulge) <= bulgeTol ||
      std::abs(bulge) * chord.length() / 2 <= lengthTol)
    return;

  // About the middle of the chord. On flat arcs the two terms cancel, and a parabola is as good.
  const double overChord = segment.areaOverChord();
  const double outwards = std::abs(bulge) < 1e-3
                              ? overChord * bulge / 5
                              : chord.lengthSqrd() / 12 - overChord * (1 / bulge - bulge) / 4;
  area += overChord;
  moment += (start + end) * (overChord / 2) - chord.perpVector() * outwards;
}

}  // namespace

bool bulgePolygonCentroid(std::span<const KyGePoint2d> vertices, std::span<const double> bulges,
                          KyGePoint2d& centroid, const KyGeTol& tol) {
  const KgeBox2d box(vertices);
  const double size = box.longestSide();
  const double lengthTol = std::max(std::max(size, 1.0) * 0x1p-46, std::abs(tol.equalPoint()));
  const double bulgeTol = std::max(0x1p-46, std::abs(tol.equalVector()));
  if (!(lengthTol < size)) return false;

  const KyGeVector2d middle = box.min.asVector() + (box.max - box.min) / 2;
  double area = 0;
  KyGeVector2d moment;
  int counted = 0;
  for (size_t i = 0; i < vertices.size(); ++i) {
    const QvBulgeSegment segment = segmentAt(vertices, bulges, i);
    if (segment.start.distanceTo(segment.end) <= lengthTol) continue;
    addBulgeSegmentMoments({segment.start - middle, segment.end - middle, segment.bulge}, lengthTol, bulgeTol,
                           area, moment);
    ++counted;
  }
  if (counted < 2 || !(std::abs(area) > std::max(size * size * 0x1p-45, lengthTol * size))) return false;
  const KyGePoint2d found = KyGePoint2d::kOrigin + middle + moment / area;
  if (!std::isfinite(found.x + found.y + area)) return false;
  centroid = found;
  return true;
}

double distanceLeftOf(const QvBulgeSegment& segment, const KyGePoint2d& point) {
  const KyGeVector2d toStart = segment.start - point, toEnd = segment.end - point;
  const double square = segment.bulge * segment.bulge;
  return (toStart.crossProduct(toEnd) * (1 - square) - 2 * segment.bulge * toStart.dotProduct(toEnd)) /
         ((1 + square) * segment.start.distanceTo(segment.end));
}

// By a ray to the left that crosses the chord, and by whether the point lies between the arc and the chord.
// Both take a point on the chord's line to lie a hair above it, or right of an upright one.
int turnsAround(const QvBulgeSegment& segment, const KyGePoint2d& point) {
  const KyGeVector2d toStart = segment.start - point, toEnd = segment.end - point, chord = toEnd - toStart;
  const double aside = toStart.crossProduct(toEnd);
  const bool isLeft = aside != 0 ? aside > 0 : chord.x != 0 ? chord.x > 0 : chord.y < 0;
  const bool startsAbove = toStart.y > 0, endsAbove = toEnd.y > 0;
  const int acrossRay = startsAbove != endsAbove && startsAbove == isLeft ? (isLeft ? 1 : -1) : 0;
  if (segment.bulge == 0 || isLeft != (segment.bulge < 0)) return acrossRay;
  const bool isUnderArc = distanceLeftOf(segment, point) * segment.bulge > 0;
  return acrossRay + isUnderArc * (segment.bulge > 0 ? 1 : -1);
}
