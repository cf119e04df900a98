#include "entities/polylines/wide_segments.h"

#include <numbers>
#include <optional>

#include "display/appearance/linetype_patterns.h"
#include "geometry/curves/line2d.h"

namespace {

bool isNothing(double length) { return QvT::IsZero(length, KyGe::kNoLength); }

KyGePoint2d placed(const KyGeMatrix2d* matrix, const KyGePoint2d& point) {
  return matrix ? *matrix * point : point;
}

// Across a band, from one of its sides to the other.
struct Rung {
  KyGePoint2d left, right;
};

// A straight segment with its widths.
struct Band {
  KyGePoint2d start, end;
  double startWidth, endWidth;

  Band reversed() const { return {end, start, endWidth, startWidth}; }
  Rung rungAt(const KyGePoint2d& point, double width) const {
    const KyGeVector2d half = (end - start).normal().perpVector() * (width / 2);
    return {point + half, point - half};
  }
  // The sides, from the start through the end and on.
  KyGeRay2d left() const { return {rungAt(start, startWidth).left, rungAt(end, endWidth).left}; }
  KyGeRay2d right() const { return {rungAt(start, startWidth).right, rungAt(end, endWidth).right}; }
};

Band bandBetween(const QvPolylineVertex& from, const QvPolylineVertex& to) {
  return {from.place(), to.place(), from.startWidth, from.endWidth};
}

// A wide segment that leaves the end of a band.
struct Neighbour {
  Band band;
  double bulge;
};

// Sharper turns would give mitres without end.
constexpr double kSharpTurn = 0.262;

std::optional<Rung> whereSidesMeet(const Band& band, const KyGeCurve2d& left, const KyGeCurve2d& right) {
  Rung rung;
  const bool meet =
      band.left().intersectWith(left, rung.left) && band.right().intersectWith(right, rung.right);
  return meet ? std::optional(rung) : std::nullopt;
}

// Where the sides of a band meet those of its neighbour; nothing where the end is square.
std::optional<Rung> jointAtEnd(const Band& band, const Neighbour& neighbour) {
  constexpr double kNoTurn = 0.052;
  const Band& next = neighbour.band;
  if (next.start == next.end) return std::nullopt;
  if (neighbour.bulge != 0) {
    const KyGeCircArc2d arc(next.start, next.end, neighbour.bulge);
    const KyGeLine2d radial(next.start, arc.center());
    const KyGeTol sharp(kSharpTurn, KyGeContext::gTol.equalPoint());
    if (isNothing(arc.radius()) || radial.isParallelTo(band.left(), sharp) ||
        radial.isParallelTo(band.right(), sharp)) {
      return std::nullopt;
    }
    return whereSidesMeet(band, radial, radial);
  }
  const double angle = (next.end - next.start).angleTo(band.start - band.end);
  if (isNothing(next.startWidth) || angle < kSharpTurn || QvT::IsEqual(angle, std::numbers::pi, kNoTurn)) {
    return std::nullopt;
  }
  return whereSidesMeet(band, next.reversed().right(), next.reversed().left());
}

// Appends the left and then the right corner of a band's end, or one corner where it ends in a point.
void addEnd(const Band& band, const std::optional<Neighbour>& neighbour, std::vector<KyGePoint2d>& corners) {
  const std::optional<Rung> joint = neighbour ? jointAtEnd(band, *neighbour) : std::nullopt;
  const Rung end = joint.value_or(band.rungAt(band.end, band.endWidth));
  corners.push_back(end.left);
  if (joint || !isNothing(band.endWidth)) corners.push_back(end.right);
}

bool finish(QvWideOutline& outline, const KyGeMatrix2d* matrix) {
  for (KyGePoint2d& point : outline.points) point = placed(matrix, point);
  outline.box = QvRect::around(outline.points);
  return outline.points.size() >= 3;
}

// An arc with its widths, at the ends of its chords: the part on the arc's side of its center, or what a
// width above the diameter covers beyond.
struct CurvedBand {
  struct Sample {
    KyGePoint2d middle, outer, inner;
  };

  CurvedBand(const KyGeCircArc2d& arc, double startWidth, double endWidth, double tolerance, bool isBeyond) {
    const double radius = arc.radius();
    constexpr double kNothing = 1e-6;  // rounding would tangle an inner side that is smaller beside the arc
    if (isNothing(radius) || (isBeyond && std::max(startWidth, endWidth) / 2 <= radius)) return;
    KyArray<KyGePoint2d> points;
    KyArray<double> params;
    arc.getSamplePoints(tolerance, points, params);
    if (points.length() < 2 || params.length() != points.length()) return;
    const KyGePoint2d center = arc.center();
    const double first = params[0], span = params[params.length() - 1] - first;
    for (int32_t index = 0; index < points.length(); ++index) {
      const double part = span > 0 ? (params[index] - first) / span : index;
      const double half = std::lerp(startWidth, endWidth, part) / 2, rest = 1 - half / radius;
      const KyGePoint2d point = points[index];
      const KyGeVector2d aside = (point - center).normal() * half;
      const KyGePoint2d end = (isBeyond ? -rest : rest) > kNothing ? point - aside : center;
      samples.push_back(isBeyond ? Sample{point, end, center} : Sample{point, point + aside, end});
    }
  }

  std::vector<Sample> samples;
};

// Dashes have their lengths in the drawing.
double patternScale(const KyGeMatrix2d* matrix) {
  constexpr double kFlat = 1e-9;
  return matrix && matrix->scale() > kFlat ? 1 / matrix->scale() : 1;
}

void addQuad(const std::array<KyGePoint2d, 4>& corners, const LinetypeSegment& dash,
             const KyGeMatrix2d* matrix, QvWideDashes& dashes) {
  WideDashQuad& quad = dashes.quads.emplace_back();
  for (size_t index = 0; index < corners.size(); ++index)
    quad.corners[index] = placed(matrix, corners[index]);
  const QvRect box = QvRect::around(quad.corners);
  quad.min = box.min();
  quad.max = box.max();
  quad.start = placed(matrix, dash.start);
  quad.end = placed(matrix, dash.end);
  dashes.box.add(box);
}

}  // namespace

bool buildWideLineOutline(const QvPolylineVertex& from, const QvPolylineVertex& to,
                          const QvPolylineVertex* previous, const QvPolylineVertex* next,
                          const KyGeMatrix2d* matrix, QvWideOutline& outline) {
  outline.points.clear();
  const Band band = bandBetween(from, to);
  if (band.start == band.end) return false;
  std::optional<Neighbour> before, after;
  if (previous && previous->hasWidths()) before = {bandBetween(*previous, from).reversed(), -previous->bulge};
  if (next && to.hasWidths()) after = {bandBetween(to, *next), to.bulge};

  // Seen backwards the right side is the left one. The outline begins on the left of the start.
  std::vector<KyGePoint2d>& corners = outline.points;
  addEnd(band.reversed(), before, corners);
  const bool hasTwoAtStart = corners.size() == 2;
  addEnd(band, after, corners);
  if (hasTwoAtStart) std::rotate(corners.begin(), corners.begin() + 1, corners.end());
  return finish(outline, matrix);
}

bool buildWideArcOutline(const KyGeCircArc2d& arc, double startWidth, double endWidth, double tolerance,
                         const KyGeMatrix2d* matrix, bool isBeyond, QvWideOutline& outline) {
  const CurvedBand band(arc, startWidth, endWidth, tolerance, isBeyond);
  outline.points.clear();
  for (const CurvedBand::Sample& sample : band.samples) outline.points.push_back(sample.outer);
  for (size_t i = band.samples.size(); i-- > 0;) outline.points.push_back(band.samples[i].inner);
  return finish(outline, matrix);
}

bool buildDashedWideLine(KyGePoint2d start, KyGePoint2d end, double startWidth, double endWidth,
                         const CDisplayParam& pattern, const KyGeMatrix2d* matrix, QvWideDashes& dashes) {
  dashes = {};
  if (start == end) return false;
  // An even band with plain dashes is cut in the drawing, where an uneven scale can't stretch them.
  if (matrix && !pattern.dashes.empty() && isNothing(endWidth - startWidth)) {
    startWidth = endWidth = (*matrix * ((end - start).normal().perpVector() * startWidth)).length();
    start.transformBy(*matrix);
    end.transformBy(*matrix);
    matrix = nullptr;
  }
  LinetypeSegments pieces;
  if (!pattern.dashes.empty()) {
    applyLinetypeDashesToSegmentPath(start, end, pattern.dashes, pieces, true, patternScale(matrix));
  } else if (!pattern.elements.empty()) {
    applyLinetypeToSegmentPath(start, end, pattern.elements, pieces, dashes.strokes, true, matrix,
                               patternScale(matrix));
  }

  const Band band{start, end, startWidth, endWidth};
  const double length = start.distanceTo(end);
  const auto rungAt = [&](const KyGePoint2d& point) {
    return band.rungAt(point, std::lerp(startWidth, endWidth, start.distanceTo(point) / length));
  };
  for (const LinetypeSegment& piece : pieces) {
    const Rung first = rungAt(piece.start), last = rungAt(piece.end);
    addQuad({last.left, last.right, first.right, first.left}, piece, matrix, dashes);
  }
  dashes.box.add(QvRect::between(placed(matrix, start), placed(matrix, end)));
  return !dashes.quads.empty() || !dashes.strokes.empty();
}

bool buildDashedWideArc(const KyGeCircArc2d& arc, double startWidth, double endWidth, double tolerance,
                        const CDisplayParam& pattern, const KyGeMatrix2d* matrix, double remaining,
                        QvWideDashes& dashes) {
  dashes = {};
  const CurvedBand band(arc, startWidth, endWidth, tolerance, false);
  const CurvedBand beyond(arc, startWidth, endWidth, tolerance, true);
  LinetypeState state;
  LinetypeSegments pieces;
  for (size_t index = 1; index < band.samples.size(); ++index) {
    const CurvedBand::Sample &from = band.samples[index - 1], &to = band.samples[index];
    const bool isLast = index + 1 == band.samples.size();
    pieces.clear();
    if (pattern.dashes.empty() && !pattern.elements.empty()) {
      applyLinetypeToLine(from.middle, to.middle, pattern.elements, pieces, dashes.strokes, state, isLast,
                          matrix, isLast, patternScale(matrix), remaining);
    } else {
      applyLinetypeDashesToLine(from.middle, to.middle, pattern.dashes, pieces, state, isLast,
                                patternScale(matrix));
    }
    dashes.box.add(QvRect::between(placed(matrix, from.middle), placed(matrix, to.middle)));

    const double length = from.middle.distanceTo(to.middle);
    for (const LinetypeSegment& piece : pieces) {
      const double start = from.middle.distanceTo(piece.start) / length;
      const double end = from.middle.distanceTo(piece.end) / length;
      for (const CurvedBand* side : {&band, &beyond}) {
        if (side->samples.empty()) continue;
        const CurvedBand::Sample &first = side->samples[index - 1], &last = side->samples[index];
        const KyGeVector2d outer = last.outer - first.outer, inner = last.inner - first.inner;
        addQuad({first.outer + outer * start, first.inner + inner * start, first.inner + inner * end,
                 first.outer + outer * end},
                piece, matrix, dashes);
      }
    }
  }
  return !dashes.quads.empty() || !dashes.strokes.empty();
}
