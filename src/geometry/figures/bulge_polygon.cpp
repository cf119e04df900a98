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

bool crossesRay(const QvBulgeSegment& segment, const KyGePoint2d& point) {
  const KyGePoint2d &start = segment.start, &end = segment.end;
  const KyGeVector2d toStart = start - point, toEnd = end - point;
  const double cross = toStart.crossProduct(toEnd), sweep = segment.sweep();
  // On the chord itself, the ray above the point decides.
  const bool isLeft = cross == 0 ? start.x < end.x : cross > 0;
  const bool rises = start.y <= point.y && point.y < end.y, falls = end.y <= point.y && point.y < start.y;
  // From the arc its chord is seen under half a turn less half the sweep; from between the two, under more.
  const bool isUnderArc =
      sweep != 0 && isLeft == (sweep < 0) &&
      std::abs(std::atan2(cross, toStart.dotProduct(toEnd))) > (kgeTurn - std::abs(sweep)) / 2;
  return (rises ? isLeft : falls && !isLeft) != isUnderArc;
}
