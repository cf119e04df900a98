#include "curvekernel/polylines/polyline_offset.h"

// Arcs of one circle that reach over the gaps between them, as those of a gear do, lie on each other. Shaken,
// their chords would cross all along, each with each. One of them is enough there: what they bound is too
// near to the path for each of them. So the others leave it, and come back where it ends:
//
//           .-----------------.            .---------------- - .
//        .-`  both           | `.       .-`  `` - . _ _ . - `  |  `.
//      .`                    |           `                     |
//
// So do those of two parts of the path that are just twice the distance apart, as the turns of a coil are.
// They run in opposite directions, each within what is too near for the other. One of them goes farther into
// that.

namespace {

// What lies on a part of the border, from one fraction of it to another.
struct Cover {
  int32_t part;
  double from, to;
  bool isOpposite;
};

QvBulgeSegment partOf(const QvBulgeSegment& segment, double from, double to) {
  return {segment.pointAt(from), segment.pointAt(to), segment.bulgeOfPart(to - from)};
}

// Finds what of an arc lies on another one. Both must lie within what the other bounds if that runs in the
// opposite direction.
std::optional<Cover> coverOf(int32_t part, const QvBulgeSegment& arc, const QvBulgeSegment& other,
                             const QvOffsetMeasures& measures) {
  const bool isOpposite = arc.bulge * other.bulge < 0;
  const QvBulgeSegment by = isOpposite ? QvBulgeSegment{other.end, other.start, -other.bulge} : other;
  if (by.end.x == arc.start.x && by.end.y == arc.start.y) return {};
  // Each is a quarter of the slack farther off than the distance, so opposite ones overlap by half of it.
  const double most = measures.slack * (isOpposite ? 0.6 : 1.0 / 16);
  const auto isOn = [&](const QvBulgeSegment& on, const KyGePoint2d& point) {
    return std::abs(distanceLeftOf(on, point)) <= 2 * most &&
           on.closestPointTo(point).distanceTo(point) <= most;
  };
  const bool isStartOn = isOn(by, arc.start);
  if (!isStartOn && !isOn(arc, by.start)) return {};
  const bool isEndOn = isOn(by, arc.end);
  if (!isEndOn && !isOn(arc, by.end)) return {};
  const double from = isStartOn ? 0 : std::clamp(arc.fractionOf(by.start), 0.0, 1.0);
  const double to = isEndOn ? 1 : std::clamp(arc.fractionOf(by.end), 0.0, 1.0);
  const double middle = (from + to) / 2;
  if ((to - from) * arc.length() <= measures.slack || !isOn(by, arc.pointAt(middle))) return {};
  const auto overlaps = [&](double at) { return distanceLeftOf(by, arc.pointAt(at)) > measures.slack / 16; };
  if (isOpposite && !(overlaps(from) && overlaps(middle) && overlaps(to))) return {};
  return Cover{part, from, to, isOpposite};
}

// By rising parts, and along each of them.
std::vector<Cover> coversOf(const std::vector<QvOffsetStep>& border, const QvOffsetMeasures& measures) {
  std::vector<int32_t> parts;
  QvBulgePath arcs;
  for (size_t i = 0; i < border.size(); ++i) {
    if (border[i].segment.bulge == 0) continue;
    parts.push_back(static_cast<int32_t>(i));
    arcs.push_back(border[i].segment);
  }
  std::vector<Cover> covers;
  const QvCurveBoxes boxes = boxesOf(arcs, 0);
  boxes.visitOverlappingPairs(boxes, [&](int32_t i, int32_t k) {
    if (const auto cover = coverOf(parts[k], arcs[k], arcs[i], measures)) covers.push_back(*cover);
  });
  std::sort(covers.begin(), covers.end(), [](const Cover& a, const Cover& b) {
    return a.part != b.part ? a.part < b.part : a.from < b.from;
  });
  return covers;
}

// In place of an arc, straight steps on one side. They leave it so flatly that they don't cross what ends
// there.
void appendBeside(const QvBulgeSegment& arc, uint32_t curve, double distance, bool isLeft,
                  std::vector<QvOffsetStep>& border) {
  const double longest = std::min(kgeTurn / 32, std::sqrt(distance * std::abs(arc.curvature())));
  // A part of a flat arc may be straight.
  const int count = arc.isArc() ? static_cast<int>(std::abs(arc.sweep()) / longest) + 1 : 1;
  for (int i = 0; i < count; ++i) {
    const auto [start, end, bulge] = partOf(arc, double(i) / count, double(i + 1) / count);
    if ((bulge > 0) == isLeft) {
      border.push_back({{start, end}, curve});
      continue;
    }
    // Along the tangents.
    const KyGeVector2d half = (end - start) / 2;
    const KyGePoint2d outside = start + half - half.perpVector() * (2 * bulge / (1 - bulge * bulge));
    border.push_back({{start, outside}, curve});
    border.push_back({{outside, end}, curve});
  }
}

}  // namespace

void sinkCoveredArcs(std::vector<QvOffsetStep>& border, const QvOffsetMeasures& measures) {
  const std::vector<Cover> covers = coversOf(border, measures);
  if (covers.empty()) return;
  std::vector<QvOffsetStep> sunk;
  sunk.reserve(border.size() + 4 * covers.size());
  auto cover = covers.begin();
  for (int32_t i = 0; i < static_cast<int32_t>(border.size()); ++i) {
    const auto& [segment, curve] = border[i];
    const auto isHere = [&] { return cover != covers.end() && cover->part == i; };
    double at = 0;
    for (; isHere(); ++cover) {
      const double from = std::max(cover->from, at);
      if (cover->to <= from) continue;
      if (from > at) sunk.push_back({partOf(segment, at, from), curve});
      appendBeside(partOf(segment, from, cover->to), curve, measures.distance, cover->isOpposite, sunk);
      at = cover->to;
    }
    if (at < 1) sunk.push_back({partOf(segment, at, 1), curve});
  }
  border = std::move(sunk);
}
