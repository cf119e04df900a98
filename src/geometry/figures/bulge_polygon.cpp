#include "geometry/figures/bulge_polygon.h"

#include "geometry/basics/turns.h"
#include "geometry/figures/bulge_segment.h"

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

// Adds up the angles under which the segments are seen from the point. The sum is a whole number of turns,
// odd for a point inside.
bool isPointInBulgePolygon(std::span<const KyGePoint2d> vertices, std::span<const double> bulges,
                           const KyGePoint2d& point, const KyGeTol& tol) {
  double seen = 0;
  for (size_t i = 0; i < vertices.size(); ++i) {
    const QvBulgeSegment segment = segmentAt(vertices, bulges, i);
    if (segment.closestPointTo(point).isEqualTo(point, tol)) return true;
    const KyGeVector2d toStart = segment.start - point, toEnd = segment.end - point;
    const double overChord = std::atan2(toStart.crossProduct(toEnd), toStart.dotProduct(toEnd));
    // From the arc itself its chord is seen under half the sweep less half a turn; from behind, under more.
    const double sweep = segment.sweep(), sense = sweep < 0 ? -1 : 1;
    const bool isUnderArc = sweep != 0 && sense * overChord < (std::abs(sweep) - kgeTurn) / 2;
    seen += isUnderArc ? overChord + sense * kgeTurn : overChord;
  }
  return std::abs(std::fmod(std::round(seen / kgeTurn), 2)) == 1;
}
