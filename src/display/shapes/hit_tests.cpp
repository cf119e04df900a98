/*
 * Answers whether segments, vertex shapes and arcs touch a rectangle, fence, polygon or point. A
 * vertex shape is reduced to pairs of ends, each pair is mapped by the matrix if there is one, and
 * plain segment tests decide; the first hit ends the search. Where no edge is hit, a triangle may
 * still surround what is tested, so one point of that is looked up inside the triangles. Arcs are
 * solved as curves, not cut into chords, with each side of a rectangle or fence taken as a
 * segment.
 */
#include "display/shapes/hit_tests.h"

#include <numeric>

#include "geometry/figures/point_runs.h"
#include "geometry/figures/segments.h"

bool clipSegmentToRectXY(double x0, double y0, double x1, double y1, double px0, double py0, double px1,
                         double py1, double* qx0, double* qy0, double* qx1, double* qy1) {
  KyGePoint2d start, end;
  if (!clipSegmentToRect({px0, py0}, {px1, py1}, {x0, y0}, {x1, y1}, start, end)) return false;
  *qx0 = start.x;
  *qy0 = start.y;
  *qx1 = end.x;
  *qy1 = end.y;
  return true;
}

bool xlineCrossesRect(double x0, double y0, double x1, double y1, double ax, double ay, double bx,
                      double by) {
  // The sign tells on which side of the line a corner lies, and zero means on it. For corners (0,
  // 0) and (2, 2) and a line through (0, 1) and (1, 1), the values run from -1 to 1, so the line
  // crosses.
  const auto side = [=](double x, double y) { return (by - ay) * (x - ax) - (bx - ax) * (y - ay); };
  const auto [least, most] = std::minmax({side(x0, y0), side(x1, y0), side(x1, y1), side(x0, y1)});
  return least <= 0 && most >= 0;
}

bool isPointNearSegment(double ax, double ay, double bx, double by, double px, double py, double tolerance) {
  const KyGePoint2d a(ax, ay), b(bx, by), p(px, py);
  // Needed because a point far beyond an end, but on the same line, has a cross product of zero.
  if (!QvRect::between(a, b).widened(tolerance).holds(p)) return false;
  const double longestSide = std::max({a.distanceTo(b), a.distanceTo(p), b.distanceTo(p)});
  // The cross product is twice the triangle's area, thus its longest side times its smallest
  // height. Comparing products avoids a division by zero when all three points coincide. For (0,
  // 0), (10, 0) and (5, 0.4) with tolerance 0.5, 4 <= 5 holds.
  return std::abs((b - a).crossProduct(p - a)) <= tolerance * longestSide;
}

bool isPointOnXline(double ax, double ay, double bx, double by, double px, double py) {
  constexpr double kNone = 1e-10;
  const KyGeVector2d along(bx - ax, by - ay), toPoint(px - ax, py - ay);
  // Without a direction there is no angle to compare, so the point must coincide with a.
  if (along.length() < kNone) return std::abs(toPoint.x) <= kNone && std::abs(toPoint.y) <= kNone;
  return toPoint.length() < kNone ||
         std::abs(along.crossProduct(toPoint)) <= kNone * along.length() * toPoint.length();
}

bool segmentCrossesRect(const KyGePoint2d& a, const KyGePoint2d& b, const QvRect& rect) {
  if (!rect.touches(QvRect::between(a, b))) return false;
  KyGePoint2d start, end;
  return rect.holds(a) || rect.holds(b) || clipSegmentToRect(a, b, rect.min(), rect.max(), start, end);
}

// A piece that stays in the box of a segment, and doesn't stay on one side of its line, meets it.
bool segmentsMeet(const KyGePoint2d& a, const KyGePoint2d& b, const KyGePoint2d& c, const KyGePoint2d& d) {
  // Taken from a and b alone: the other segment is clipped to their box before its coordinates
  // enter a cross product, so its length can't spoil the result.
  const double rounding = roundingAt({a, b});
  const QvRect box = QvRect::between(a, b).widened(rounding);
  KyGePoint2d start, end;
  if (!box.touches(QvRect::between(c, d)) || !clipSegmentToRect(c, d, box.min(), box.max(), start, end))
    return false;
  const KyGeVector2d along = b - a;
  const double first = along.crossProduct(start - a), second = along.crossProduct(end - a);
  // The most that a cross product changes when both coordinates of a point are off by the
  // rounding. If a equals b this is 0, as are both products, so the clipping alone decides;
  // MappedArc::meets relies on that to test single points.
  const double none = rounding * (std::abs(along.x) + std::abs(along.y));
  return std::min(first, second) <= none && std::max(first, second) >= -none;
}

namespace {

KyGePoint2d mapped(const KyGeMatrix2d* matrix, const KyGePoint2d& point) {
  return matrix ? *matrix * point : point;
}

// Whether the test holds for the numbers of the two ends of some segment or edge.
template <class Test>
bool anyEnds(const QvVertexShape& shape, const Test& test) {
  const bool isIndexed =
      shape.kind == QvVertexShape::kIndexedPairs || shape.kind == QvVertexShape::kTriangles;
  const size_t count = isIndexed ? shape.indices.size() : shape.points.size();
  const auto ends = [&](size_t i, size_t k) {
    return isIndexed ? test(shape.indices[i], shape.indices[k]) : test(i, k);
  };
  if (shape.kind == QvVertexShape::kTriangles) {
    for (size_t i = 0; i + 2 < count; i += 3) {
      if (ends(i, i + 1) || ends(i + 1, i + 2) || ends(i + 2, i)) return true;
    }
  } else if (shape.kind != QvVertexShape::kPoints) {
    // A run shares each inner point between two segments, so it advances by one; pairs advance by
    // two, and an odd last point is ignored.
    for (size_t i = 0; i + 1 < count; i += shape.kind == QvVertexShape::kRun ? 1 : 2) {
      if (ends(i, i + 1)) return true;
    }
  }
  return false;
}

template <class Test>
bool anySegment(const QvVertexShape& shape, const KyGeMatrix2d* matrix, const Test& test) {
  return anyEnds(shape, [&](size_t i, size_t k) {
    return test(mapped(matrix, shape.points[i]), mapped(matrix, shape.points[k]));
  });
}

template <class Test>
bool anyVertex(const QvVertexShape& shape, const KyGeMatrix2d* matrix, const Test& test) {
  return std::any_of(shape.points.begin(), shape.points.end(),
                     [&](const KyGePoint2d& point) { return test(mapped(matrix, point)); });
}

template <class Test>
bool anySide(std::span<const KyGePoint2d> run, const Test& test) {
  return std::adjacent_find(run.begin(), run.end(), test) != run.end();
}

bool isInsideTriangle(const QvVertexShape& shape, const KyGeMatrix2d* matrix, const KyGePoint2d& point) {
  if (shape.kind != QvVertexShape::kTriangles) return false;
  for (size_t i = 0; i + 2 < shape.indices.size(); i += 3) {
    const auto corner = [&](size_t k) { return mapped(matrix, shape.points[shape.indices[i + k]]); };
    const KyGePoint2d triangle[] = {corner(0), corner(1), corner(2)};
    if (isPointInPolygon(triangle, point.x, point.y)) return true;
  }
  return false;
}

}  // namespace

std::vector<uint16_t> QvVertexShape::drawIndices() const {
  if (kind == kIndexedPairs || kind == kTriangles) return {indices.begin(), indices.end()};
  // The check for no points keeps the unsigned subtraction from wrapping round.
  if (kind == kRun) return makeSegmentIndexBuffer(points.empty() ? 0 : points.size() - 1);
  std::vector<uint16_t> all(points.size());
  std::iota(all.begin(), all.end(), 0);
  return all;
}

std::vector<uint16_t> makeSegmentIndexBuffer(size_t segments) {
  std::vector<uint16_t> pairs(2 * segments);
  // Halving rounds down, so i = 3 and i = 4 both give 2: the end of one segment and the start of
  // the next.
  for (size_t i = 0; i < pairs.size(); ++i) pairs[i] = static_cast<uint16_t>((i + 1) / 2);
  return pairs;
}

bool QvVertexShape::crosses(const QvRect& rect, const KyGeMatrix2d* matrix) const {
  if (kind == kPoints) return anyVertex(*this, matrix, [&](const KyGePoint2d& p) { return rect.holds(p); });
  // If no edge meets the rectangle, it lies wholly inside or wholly outside each triangle, so a
  // single corner settles it.
  return anySegment(*this, matrix,
                    [&](const auto& a, const auto& b) { return segmentCrossesRect(a, b, rect); }) ||
         isInsideTriangle(*this, matrix, rect.min());
}

bool QvVertexShape::meetsFence(std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) const {
  // One point makes no side, and fence[0] below needs a point to exist.
  if (fence.size() < 2) return false;
  const auto meets = [fence](const KyGePoint2d& a, const KyGePoint2d& b) {
    return anySide(fence, [&](const auto& c, const auto& d) { return segmentsMeet(a, b, c, d); });
  };
  return anySegment(*this, matrix, meets) || isInsideTriangle(*this, matrix, fence[0]);
}

bool QvVertexShape::liesIn(const QvRect& rect, const KyGeMatrix2d* matrix) const {
  // A rectangle is convex, so vertices inside it keep everything between them inside too.
  return !points.empty() && !anyVertex(*this, matrix, [&](const KyGePoint2d& p) { return !rect.holds(p); });
}

bool QvVertexShape::isNear(const KyGePoint2d& point, double tolerance, const KyGeMatrix2d* matrix) const {
  if (kind == kPoints) return crosses(QvRect::between(point, point).widened(tolerance), matrix);
  // Only edges count here: a point deep inside a triangle is not near it.
  return anySegment(*this, matrix, [&](const KyGePoint2d& a, const KyGePoint2d& b) {
    return isPointNearSegment(a.x, a.y, b.x, b.y, point.x, point.y, tolerance);
  });
}

bool QvVertexShape::meetsPolygon(std::span<const KyGePoint2d> polygon) const {
  if (polygon.empty()) return false;
  const auto isInside = [polygon](const KyGePoint2d& p) { return isPointInPolygon(polygon, p.x, p.y); };
  if (kind == kPoints) return anyVertex(*this, nullptr, isInside);
  return anySegment(*this, nullptr, [&](const KyGePoint2d& a, const KyGePoint2d& b) {
    const auto meets = [&](const KyGePoint2d& c, const KyGePoint2d& d) { return segmentsMeet(a, b, c, d); };
    // A segment wholly inside touches no side, hence the tests of its ends. The side from the last
    // point back to the first is not among the neighbours that anySide visits, so it is added
    // here.
    return isInside(a) || isInside(b) || anySide(polygon, meets) || meets(polygon.back(), polygon.front());
  });
}

namespace {

// An arc under a matrix: center + u cos t + v sin t.
class MappedArc {
 public:
  MappedArc(const QvDisplayArc& arc, const KyGeMatrix2d* matrix)
      : arc_(arc), center_(mapped(matrix, arc.center)), u_(arc.radius, 0), v_(0, arc.radius) {
    if (!matrix) return;
    u_.transformBy(*matrix);
    v_.transformBy(*matrix);
  }

  KyGePoint2d at(double t) const { return center_ + u_ * std::cos(t) + v_ * std::sin(t); }
  // The box of the whole ellipse that the arc is a part of.
  QvRect roughBox() const {
    // The sum u cos t + v sin t reaches at most hypot(u, v) on each axis: 3 and 4 give 5.
    const KyGeVector2d half(std::hypot(u_.x, v_.x), std::hypot(u_.y, v_.y));
    return QvRect::between(center_ - half, center_ + half);
  }
  QvRect box() const {
    QvRect box = QvRect::between(at(arc_.start), at(arc_.end));
    for (const int axis : {0, 1}) {
      for (const double sign : {-1.0, 1.0}) {
        // Along one axis the curve is farthest out at this angle, and with both signs flipped at
        // the opposite one. It widens the box only if the arc gets there.
        const double t = std::atan2(sign * v_[axis], sign * u_[axis]);
        if (arc_.sweeps(t)) box.add(at(t));
      }
    }
    return box;
  }

  bool meets(const KyGePoint2d& start, const KyGePoint2d& end) const {
    const QvRect rough = roughBox();
    const double rounding = roundingAt({rough.min(), rough.max()});
    // Cuts a very long segment down to the surroundings of the ellipse, to keep the later
    // differences small. The margin leaves every possible meeting point inside.
    const QvRect near = rough.widened(rough.x1 - rough.x0 + rough.y1 - rough.y0 + rounding);
    KyGePoint2d a, b;
    if (!clipSegmentToRect(start, end, near.min(), near.max(), a, b)) return false;
    for (const double t : {arc_.start, arc_.end}) {
      if (segmentsMeet(at(t), at(t), a, b)) return true;
    }
    const double length = a.distanceTo(b);
    const KyGeVector2d along = length > 0 ? (b - a) / length : KyGeVector2d::kXAxis,
                       across = along.perpVector();
    // Across the segment the arc swings like a cosine.
    const double p = across.dotProduct(u_), q = across.dotProduct(v_), swing = std::hypot(p, q);
    const double distance = across.dotProduct(a - center_);
    // Written as a negation so that NaN also ends here. A swing of zero would be divided by below.
    if (!(swing > 0 && std::abs(distance) <= swing + rounding)) return false;
    // A line that just touches may have a distance slightly above swing, and without the clamp
    // acos would give NaN.
    const double peak = std::atan2(q, p), spread = std::acos(std::clamp(distance / swing, -1.0, 1.0));
    for (const double t : {peak - spread, peak + spread}) {
      const double place = along.dotProduct(at(t) - a);
      // The angles solve for the endless line, so the point must also lie between a and b, and on
      // the swept part of the ellipse.
      if (place >= -rounding && place <= length + rounding && arc_.sweeps(t)) return true;
    }
    return false;
  }

 private:
  // Only a reference, so the arc must outlive this object.
  const QvDisplayArc& arc_;
  KyGePoint2d center_;
  KyGeVector2d u_, v_;
};

}  // namespace

bool arcCrossesRect(const QvDisplayArc& arc, const QvRect& rect, const KyGeMatrix2d* matrix) {
  const MappedArc curve(arc, matrix);
  // With both ends outside, the arc can reach the rectangle only through a side.
  if (rect.holds(curve.at(arc.start)) || rect.holds(curve.at(arc.end))) return true;
  // Only sides that pass through its box can be crossed.
  const QvRect rough = curve.roughBox(), r = rect.cutTo(rough);
  if (r.isEmpty()) return false;
  // Each side keeps its own line but is shortened to the arc's rough box. For a rectangle from 0
  // to 100 both ways and a rough box from (40, 90) to (60, 110), only the side from (40, 100) to
  // (60, 100) touches that box and is solved.
  const QvRect sides[] = {{rect.x0, r.y0, rect.x0, r.y1},
                          {rect.x1, r.y0, rect.x1, r.y1},
                          {r.x0, rect.y0, r.x1, rect.y0},
                          {r.x0, rect.y1, r.x1, rect.y1}};
  return std::any_of(std::begin(sides), std::end(sides), [&](const QvRect& side) {
    return rough.touches(side) && curve.meets(side.min(), side.max());
  });
}

bool arcLiesInRect(const QvDisplayArc& arc, const QvRect& rect, const KyGeMatrix2d* matrix) {
  return rect.holds(matrix ? MappedArc(arc, matrix).box() : arc.box());
}

bool arcMeetsFence(const QvDisplayArc& arc, std::span<const KyGePoint2d> fence, const KyGeMatrix2d* matrix) {
  const MappedArc curve(arc, matrix);
  // A fence of fewer than two points has no sides and gives false.
  return anySide(fence, [&](const KyGePoint2d& a, const KyGePoint2d& b) { return curve.meets(a, b); });
}
