#include "curvekernel/polylines/polyline_offset.h"

// Arcs of one circle that reach over the gaps between them, as those of a gear do, lie on each other. Shaken,
// their chords would cross all along, each with each. One of them is enough there: what they bound is too
// near to the path for each of them. So the others leave it, and come back where it ends:
//
//           .-----------------.            .---------------- - .
//        .-`  both           | `.       .-`  `` - . _ _ . - `  |  `.
//      .`                    |           `                     |

namespace {

// What lies on a part of the border, from one fraction of it to another.
struct Cover {
  int32_t part;
  double from, to;
};

QvBulgeSegment partOf(const QvBulgeSegment& segment, double from, double to) {
  return {segment.pointAt(from), segment.pointAt(to), segment.bulgeOfPart(to - from)};
}

// Finds what of an arc lies on another one.
bool isCovered(const QvBulgeSegment& arc, const QvBulgeSegment& by, const QvOffsetMeasures& measures,
               double& from, double& to) {
  const bool follows = by.end.x == arc.start.x && by.end.y == arc.start.y;
  if (arc.bulge * by.bulge <= 0 || follows) return false;
  const auto isOn = [most = measures.slack / 16](const QvBulgeSegment& other, const KyGePoint2d& point) {
    return std::abs(distanceLeftOf(other, point)) <= 2 * most &&
           other.closestPointTo(point).distanceTo(point) <= most;
  };
  const bool isStartOn = isOn(by, arc.start);
  if (!isStartOn && !isOn(arc, by.start)) return false;
  const bool isEndOn = isOn(by, arc.end);
  if (!isEndOn && !isOn(arc, by.end)) return false;
  from = isStartOn ? 0 : std::clamp(arc.fractionOf(by.start), 0.0, 1.0);
  to = isEndOn ? 1 : std::clamp(arc.fractionOf(by.end), 0.0, 1.0);
  return (to - from) * arc.length() > measures.slack && isOn(by, arc.pointAt((from + to) / 2));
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
    double from = 0, to = 0;
    if (isCovered(arcs[k], arcs[i], measures, from, to)) covers.push_back({parts[k], from, to});
  });
  std::sort(covers.begin(), covers.end(), [](const Cover& a, const Cover& b) {
    return a.part != b.part ? a.part < b.part : a.from < b.from;
  });
  return covers;
}

// In place of an arc, straight steps on its right. They leave it so flatly that they don't cross what ends
// there.
void appendSunk(const QvBulgeSegment& arc, uint32_t curve, double distance,
                std::vector<QvOffsetStep>& border) {
  const double longest = std::min(kgeTurn / 32, std::sqrt(distance * std::abs(arc.curvature())));
  const int count = static_cast<int>(std::abs(arc.sweep()) / longest) + 1;
  for (int i = 0; i < count; ++i) {
    const auto [start, end, bulge] = partOf(arc, double(i) / count, double(i + 1) / count);
    if (bulge < 0) {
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
    while (isHere()) {
      const double from = cover->from;
      double to = cover->to;
      for (++cover; isHere() && cover->from <= to; ++cover) to = std::max(to, cover->to);
      if (from > at) sunk.push_back({partOf(segment, at, from), curve});
      appendSunk(partOf(segment, from, to), curve, measures.distance, sunk);
      at = to;
    }
    if (at < 1) sunk.push_back({partOf(segment, at, 1), curve});
  }
  border = std::move(sunk);
}
