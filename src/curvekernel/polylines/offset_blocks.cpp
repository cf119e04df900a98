#include <utility>

#include "curvekernel/polylines/polyline_offset.h"

// Moved farther than it is long, each step of a rough path leaves a loop as long as the distance. Crossed
// with each other, these loops would take a time that grows with the square of their number.
//
// But what is too near to a path is too near to one of its parts. So the border is cut into blocks, each
// closed along the path. The outlines of a block have few loops left. Those of some blocks together have
// fewer still, and so on.
//
//      border    +----------+--+----------+
//                |  block   |  |   block  |    Two blocks overlap, so that no gap is left between them.
//      path      +----------+--+----------+

namespace {

constexpr size_t kCurvesOfBlock = 16, kJoined = 8;
// A block ends where the path has gone farther than this, in distances.
constexpr double kLongestBlock = 0.75;

// Closed paths that run clockwise around an area.
using Region = std::vector<QvRing>;

// A curve of the border with which a block begins, and the one before it ends.
struct Cut {
  size_t first, last;  // corners
  QvBulgeSegment foot;
};

// Whether a straight line from a corner of the border back to the path keeps to what is too near. An arc that
// was moved inwards and lengthened to a sharp corner may end far around its circle: then the line would cross
// that.
bool leadsBack(const QvRing& border, size_t corner, const KyGePoint2d& vertex, const QvFootOfCurve& footOf,
               double distance) {
  const auto isMovedInwards = [&](size_t step) {
    const uint32_t curve = border[step % border.size()].curve;
    return curve != QvRingCorner::kNoCurve && footOf(curve).bulge > 0;
  };
  return border[corner % border.size()].point.distanceTo(vertex) <= 1.001 * distance ||
         !(isMovedInwards(corner) || isMovedInwards(corner + border.size() - 1));
}

// None where a curve is too short to begin a block with, or the blocks would be: then there is little to
// gain.
std::vector<Cut> cutsOf(const QvRing& border, const QvFootOfCurve& footOf, double distance, double shortest) {
  std::vector<Cut> cuts;
  KyGePoint2d from;  // the last cut's place on the path, at first that of the border's start
  size_t curves = 0, curvesOfBlock = 0;
  for (size_t first = 0, last = 0; first < border.size(); first = last) {
    const uint32_t curve = border[first].curve;
    for (last = first + 1; last < border.size() && border[last].curve == curve;) ++last;
    if (curve == QvRingCorner::kNoCurve) continue;
    const QvBulgeSegment foot = footOf(curve);
    if (curves++ == 0) from = foot.start;
    // An arc may end near its start, and still go far.
    const bool isFar =
        !isNear({from, from}, kLongestBlock * distance, {foot.start, foot.pointAt(0.5), foot.end});
    if (!cuts.empty() && !isFar && ++curvesOfBlock < kCurvesOfBlock) continue;
    if (border[first].point.distanceTo(border[last % border.size()].point) > shortest &&
        leadsBack(border, first, foot.start, footOf, distance) &&
        leadsBack(border, last, foot.end, footOf, distance)) {
      cuts.push_back({first, last, foot});
      from = foot.start;
      curvesOfBlock = 0;
    } else if (isFar) {
      return {};
    }
  }
  return cuts.size() < 4 || 4 * cuts.size() > curves ? std::vector<Cut>() : cuts;
}

// Appends a segment in straight steps that stay near to it.
void appendSteps(const QvBulgeSegment& segment, double distance, QvRing& path,
                 uint32_t curve = QvRingCorner::kNoCurve) {
  const double longest = std::sqrt(distance * std::abs(segment.curvature()));  // an angle
  const int parts = segment.isArc() ? static_cast<int>(std::abs(segment.sweep()) / longest) + 1 : 1;
  path.push_back({segment.start, curve});
  for (int part = 1; part <= parts; ++part) path.push_back({segment.pointAt(double(part) / parts), curve});
}

// Appends a step of the border, without its end. It may be the chord of an arc that rises higher than the
// distance. That would lie across the path, so such an arc gets shorter ones.
void appendStep(const QvRing& border, size_t corner, const QvFootOfCurve& footOf, double distance,
                QvRing& block) {
  const auto& [start, curve] = border[corner % border.size()];
  const KyGePoint2d& end = border[(corner + 1) % border.size()].point;
  const double bend = curve == QvRingCorner::kNoCurve ? 0 : footOf(curve).curvature();
  const double sine = start.distanceTo(end) / 2 * bend / (1 - distance * bend);  // of half the sweep
  appendSteps({start, end, sine / (1 + std::sqrt(1 - sine * sine))}, distance, block, curve);
  block.pop_back();
}

// Whether a closed path encloses no more than a strip of a width would.
bool isThin(const QvRing& ring, double width) {
  double area = 0, length = 0;
  for (size_t i = 0; i < ring.size(); ++i) {
    const KyGePoint2d &start = ring[i].point, &end = ring[(i + 1) % ring.size()].point;
    area += (start - ring[0].point).crossProduct(end - start) / 2;
    length += start.distanceTo(end);
  }
  return std::abs(area) <= width * length / 2;
}

Region outlinesOf(Region region, double shake) {
  Region outlines = outlinesByWinding(region, 0, shake);
  // Where blocks run along each other, the shaking parts them.
  std::erase_if(outlines, [shake](const QvRing& ring) { return isThin(ring, 4 * shake); });
  return outlines.empty() ? region : outlines;
}

std::vector<Region> joined(std::vector<Region> regions, double shake) {
  std::vector<Region> groups;
  for (size_t i = 0; i < regions.size(); ++i) {
    if (i % kJoined == 0) groups.emplace_back();
    std::move(regions[i].begin(), regions[i].end(), std::back_inserter(groups.back()));
  }
  for (Region& group : groups) group = outlinesOf(std::move(group), shake);
  return groups;
}

size_t cornersOf(const std::vector<Region>& regions) {
  size_t count = 0;
  for (const Region& region : regions) {
    for (const QvRing& ring : region) count += ring.size();
  }
  return count;
}

}  // namespace

std::vector<QvRing> withoutLoops(const QvRing& border, const QvFootOfCurve& footOf, double distance,
                                 double shake) {
  const std::vector<Cut> cuts = cutsOf(border, footOf, distance, 50 * shake);
  if (cuts.empty()) return {border};
  QvRing path;
  std::vector<Region> regions;
  for (size_t i = 0; i < cuts.size(); ++i) {
    const Cut &from = cuts[i], &to = cuts[(i + 1) % cuts.size()];
    appendSteps(from.foot, distance, path);
    QvRing block, back;
    const size_t last = to.last + (i + 1 < cuts.size() ? 0 : border.size());
    for (size_t corner = from.first; corner < last; ++corner)
      appendStep(border, corner, footOf, distance, block);
    block.push_back({border[last % border.size()].point});
    appendSteps(from.foot, distance, back);
    appendSteps(to.foot, distance, back);
    block.insert(block.end(), back.rbegin(), back.rend());
    regions.push_back(outlinesOf({std::move(block)}, shake));
  }
  // As long as it helps.
  for (size_t before = SIZE_MAX, count = cornersOf(regions); regions.size() > 1 && count < before / 4 * 3;) {
    regions = joined(std::move(regions), shake);
    before = std::exchange(count, cornersOf(regions));
  }
  std::vector<QvRing> all{std::move(path)};
  for (Region& region : regions) std::move(region.begin(), region.end(), std::back_inserter(all));
  return all;
}
