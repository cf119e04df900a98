#include "entities/polylines/wide_segments.h"

#include <optional>

#include "display/appearance/linetype_patterns.h"
#include "entities/polylines/polyline.h"

namespace {

bool isNothing(double length) { return QvT::IsZero(length, KyGe::kNoLength); }

KyGePoint2d placed(const KyGeMatrix2d* matrix, const KyGePoint2d& point) {
  return matrix ? *matrix * point : point;
}

// A wide segment, as it is seen from one of its ends.
struct WideEnd {
  KyGeVector2d inwards;  // the unit direction into the segment
  double length, half;   // of the width
  double widening;       // of the half, for each unit inwards
  bool isArc;

  WideEnd(const QvPolylineSegment& segment, bool isStart)
      : inwards(isStart ? segment.tangentAt(0) : -segment.tangentAt(1)),
        length(segment.length()),
        half((isStart ? segment.from.startWidth : segment.from.endWidth) / 2),
        widening(((isStart ? segment.from.endWidth : segment.from.startWidth) / 2 - half) / length),
        isArc(segment.isArc()) {}
  // Out of the segment, along the side in this direction.
  KyGeVector2d outwards(const KyGeVector2d& aside) const { return -inwards - aside * widening; }
};

// Where a polyline turns from one wide segment into another, as seen from their vertex.
struct Corner {
  WideEnd first, second;

  // Below 15 degrees a mitre would have no end.
  static bool isSharp(const KyGeVector2d& a, const KyGeVector2d& b) {
    return std::abs(a.crossProduct(b)) < 0.268 * a.dotProduct(b);
  }

  // From the vertex to where the left sides meet; the right ones do so opposite to that, and both segments
  // can end on the line between. None unless they are straight and about even, and cover what it cuts off.
  std::optional<KyGeVector2d> sharedMitre() const {
    constexpr double kEven = 0.01;
    const KyGeVector2d left = -first.inwards.perpVector(), nextLeft = second.inwards.perpVector();
    const double cosine = left.dotProduct(nextLeft);
    const auto [narrower, wider] = std::minmax(first.half, second.half);
    if (first.isArc || second.isArc || isSharp(first.inwards, second.inwards) ||
        narrower < std::abs(cosine) * wider)
      return std::nullopt;
    KyGeVector2d mitre = (left + nextLeft) * ((first.half + second.half) / 2 / (1 + cosine));
    if (narrower < wider) mitre += (left - nextLeft) * ((first.half - second.half) / 2 / (1 - cosine));
    const double cut =
        std::max(std::abs(mitre.dotProduct(first.inwards)), std::abs(mitre.dotProduct(second.inwards)));
    const bool isEven = (std::abs(first.widening) + std::abs(second.widening)) * cut <= kEven * narrower;
    return isEven && cut <= std::min(first.length, second.length) / 2 ? std::optional(mitre) : std::nullopt;
  }

  // What two square ends leave open on the outer side. Nothing where the way goes straight on.
  std::vector<KyGeVector2d> gap() const {
    constexpr double kNoTurn = 1e-4;
    const double turn = first.inwards.crossProduct(second.inwards), side = turn > 0 ? 1 : -1;
    const double narrower = std::min(first.half, second.half);
    if (std::abs(turn) < kNoTurn || isNothing(narrower)) return {};
    const KyGeVector2d aside = first.inwards.perpVector() * -side;
    const KyGeVector2d nextAside = second.inwards.perpVector() * side;
    const KyGeVector2d end = aside * first.half, nextEnd = nextAside * second.half;
    if (const std::optional<KyGeVector2d> mitre = sharedMitre())
      return {{}, end, *mitre * (mitre->dotProduct(aside) > 0 ? 1 : -1), nextEnd};
    const KyGeVector2d way = first.outwards(aside), nextWay = second.outwards(nextAside);
    const double area = way.crossProduct(nextWay);
    const double ahead = (nextEnd - end).crossProduct(nextWay) / area;
    const double nextAhead = (nextEnd - end).crossProduct(way) / area;
    if (ahead > 0 && nextAhead > 0 && !isSharp(way, nextWay)) return {{}, end, end + way * ahead, nextEnd};
    return {{}, aside * narrower, nextAside * narrower};
  }
};

bool isDot(const QvPolylineSegment& segment) { return !segment.isArc() && segment.start == segment.end; }

// The next segment beyond the start or the end of one. Repeated points make no difference.
std::optional<QvPolylineSegment> neighbourOf(const QvPolylineSegment& segment, bool isAtStart,
                                             const KyDbPolylineImp& polyline) {
  const uint32_t count = polyline.numSegments();
  for (uint32_t index = segment.index;;) {
    if (!polyline.isClosed() && index == (isAtStart ? 0 : count - 1)) return std::nullopt;
    index = (index + (isAtStart ? count - 1 : 1)) % count;
    const QvPolylineSegment other = polyline.segmentAt(index);
    if (!isDot(other) || index == segment.index) return other;
  }
}

// The end of the first segment, from this one on, that leads farther than `reach` away from a vertex. Beyond
// an open end there is one without width or direction. None after too many steps.
std::optional<WideEnd> endLeadingAway(const KyGePoint2d& vertex, double reach, bool isStart,
                                      const QvPolylineSegment& segment, const KyDbPolylineImp& polyline,
                                      int mostSteps = 8) {
  WideEnd end(segment, isStart);
  if (end.isArc || vertex.distanceTo(isStart ? segment.end : segment.start) >= reach) return end;
  if (mostSteps == 0) return std::nullopt;
  if (const std::optional<QvPolylineSegment> further = neighbourOf(segment, !isStart, polyline))
    return endLeadingAway(vertex, reach, isStart, *further, polyline, mostSteps - 1);
  end.half = 0;
  end.inwards = {};
  return end;
}

// The corner at the end of a segment. Steps that are short against the width don't count, as where the last
// point of an outline nearly repeats the first: they would leave the corner open or give it a long spike.
std::optional<Corner> cornerAfter(const QvPolylineSegment& segment, const KyDbPolylineImp& polyline) {
  const std::optional<QvPolylineSegment> next = neighbourOf(segment, false, polyline);
  if (!next) return std::nullopt;
  const Corner corner{{segment, false}, {*next, true}};
  const double fold = corner.first.inwards.dotProduct(corner.second.inwards);
  if (fold < -0.8) return corner;  // the gentle bend of a curve in short pieces
  const double reach = 2 * std::min(corner.first.half, corner.second.half) * (fold > 0.8 ? 0.2 : 0.03);
  const std::optional<WideEnd> first = endLeadingAway(segment.end, reach, false, segment, polyline);
  const std::optional<WideEnd> second = endLeadingAway(segment.end, reach, true, *next, polyline);
  // The steps do count where there is nothing else, or where the way turns back with them.
  if (!first || !second || first->half + second->half == 0) return corner;
  return Corner::isSharp(first->inwards, second->inwards) ? corner : Corner{*first, *second};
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

bool buildWideLineOutline(const KyDbPolylineImp& polyline, const QvPolylineSegment& segment,
                          const KyGeMatrix2d* matrix, QvWideOutline& outline, QvWideOutline& corner) {
  outline.points.clear();
  corner.points.clear();
  if (isDot(segment)) return false;
  const auto mitreAt = [&](bool isStart) {
    const std::optional<QvPolylineSegment> other = neighbourOf(segment, isStart, polyline);
    if (!other) return std::optional<KyGeVector2d>();
    const WideEnd here(segment, isStart), there(*other, !isStart);
    return (isStart ? Corner{there, here} : Corner{here, there}).sharedMitre();
  };
  const std::optional<KyGeVector2d> startMitre = mitreAt(true), endMitre = mitreAt(false);
  const KyGeVector2d left = segment.tangentAt(0).perpVector() / 2;
  const KyGeVector2d start = startMitre.value_or(left * segment.from.startWidth);
  const KyGeVector2d end = endMitre.value_or(left * segment.from.endWidth);
  outline.points = {segment.start + start, segment.end + end, segment.end - end, segment.start - start};
  if (!endMitre) buildWideCorner(polyline, segment, matrix, corner);
  return finish(outline, matrix);
}

bool buildWideCorner(const KyDbPolylineImp& polyline, const QvPolylineSegment& segment,
                     const KyGeMatrix2d* matrix, QvWideOutline& corner) {
  corner.points.clear();
  if (isDot(segment)) return false;
  if (const std::optional<Corner> turn = cornerAfter(segment, polyline)) {
    for (const KyGeVector2d& point : turn->gap()) corner.points.push_back(segment.end + point);
  }
  return finish(corner, matrix);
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

  const KyGeVector2d left = (end - start).normal().perpVector() / 2;
  const double length = start.distanceTo(end);
  const auto leftAt = [&](const KyGePoint2d& point) {
    return left * std::lerp(startWidth, endWidth, start.distanceTo(point) / length);
  };
  for (const LinetypeSegment& piece : pieces) {
    const KyGeVector2d first = leftAt(piece.start), last = leftAt(piece.end);
    addQuad({piece.end + last, piece.end - last, piece.start - first, piece.start + first}, piece, matrix,
            dashes);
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
