/*
 * Turns the loops of a hatch into rings of points, and works out what a loop counts as when its
 * stored type doesn't tell. `ringsOf` first asks `loopTypesOf` for the types, then lets the
 * sampler hand over a run of points for each edge or vertex and joins the runs into a ring.
 * `loopTypesOf` may sample the loops coarsely with a sampler of its own, sort them by area and
 * test which lies in which. A sampler adds up its curve points over the loops it is given, so a
 * new one is made for each hatch.
 */
#include "entities/hatches/hatch_rings.h"

#include "display/builders/unit_options.h"

namespace {

// The samplers take sines from tables of six decimals. Times the radius of a nearly straight arc, that would
// put points far off it.
constexpr double kLeastSampledSweep = kgeTurn / 360;

bool areSame(const KyGePoint2d& a, const KyGePoint2d& b) { return a.isEqualTo(b, KyGeContext::gLowTol); }

// The area of a loop, and a point within.
class LoopPlace {
 public:
  // The area is summed from triangles that fan out from the first point. For the point within, the
  // level line through the middle of the box is cut by the ring, and the middle of the widest
  // stretch inside is taken: the rectangle from (0, 0) to (4, 2) is cut at y = 1 in x = 0 and x =
  // 4, which gives (2, 1).
  LoopPlace(size_t loop, std::vector<KyGePoint2d> ring) : loop(loop), ring_(std::move(ring)) {
    for (const KyGePoint2d& point : ring_) box_.add(point);
    for (size_t i = 1; i + 1 < ring_.size(); ++i)
      area += (ring_[i] - ring_[0]).crossProduct(ring_[i + 1] - ring_[0]) / 2;
    area = std::abs(area);
    const double y = (box_.min.y + box_.max.y) / 2;
    std::vector<double> crossings = crossingsAt(y);
    std::sort(crossings.begin(), crossings.end());
    double widest = 0;
    // Sorted crossings pair up as entry and exit, so steps of two visit the stretches inside and
    // pass over the gaps between them.
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
      const double width = crossings[i + 1] - crossings[i];
      if (width > widest) inside_ = {crossings[i] + width / 2, y};
      widest = std::max(widest, width);
    }
    constexpr double kJustInside = 1e-6;
    // The farthest point in each direction is pulled a millionth of the way towards the inner
    // point, so that a ring touching the border of a larger one still counts as within it. With
    // (2, 1) inside, the corner (4, 2) becomes (3.999998, 1.999999).
    for (int i = 0; i < 8; ++i) {
      const KyGeVector2d way = KyGeVector2d(1, 0).rotateBy(i * kgeTurn / 8);
      const KyGePoint2d end = *std::ranges::max_element(
          ring_, {}, [&way](const KyGePoint2d& p) { return way.dotProduct(p.asVector()); });
      outermost_[i] = end + (inside_ - end) * kJustInside;
    }
  }

  bool holdsMiddleOf(const LoopPlace& other, QvAllowance& steps) const { return holds(other.inside_, steps); }

  bool holdsAllOf(const LoopPlace& other, QvAllowance& steps) const {
    return std::ranges::all_of(other.outermost_, [&](const KyGePoint2d& p) { return holds(p, steps); });
  }

  size_t loop;
  double area = 0;

 private:
  // An odd number of crossings to the right of the point means inside. The box test comes first,
  // since it spares points outside the box the walk round the ring, which costs as many steps as
  // the ring has points.
  bool holds(const KyGePoint2d& p, QvAllowance& steps) const {
    steps.spend();
    if (p.x < box_.min.x || p.x > box_.max.x || p.y < box_.min.y || p.y > box_.max.y) return false;
    steps.spend(static_cast<double>(ring_.size()));
    return std::ranges::count_if(crossingsAt(p.y), [&p](double x) { return x > p.x; }) % 2 == 1;
  }

  // Where a level line meets the ring.
  std::vector<double> crossingsAt(double y) const {
    std::vector<double> crossings;
    for (size_t i = 0; i < ring_.size(); ++i) {
      const KyGePoint2d &a = ring_[i], &b = ring_[i + 1 < ring_.size() ? i + 1 : 0];
      // A point on the level counts as below it. So a ring that passes through a vertex at that
      // height is cut once, not twice, and level edges are never cut, which keeps the divisor from
      // being zero.
      if ((a.y <= y) != (b.y <= y)) crossings.push_back(a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x));
    }
    return crossings;
  }

  std::vector<KyGePoint2d> ring_;
  KgeBox2d box_;
  KyGePoint2d inside_;
  std::array<KyGePoint2d, 8> outermost_;  // in eight directions
};

std::vector<LoopPlace> placesOf(const KyDbHatchImp& hatch) {
  constexpr double kStepInDegrees = 10;
  constexpr uint32_t kSpecial = QvCodeHatch::kLoopTextBox | QvCodeHatch::kLoopNotClosed |
                                QvCodeHatch::kLoopDuplicate | QvCodeHatch::kLoopTextIsland;
  std::vector<LoopPlace> places;
  HatchSampler sampler(kStepInDegrees);
  for (size_t i = 0; i < hatch.loops.size(); ++i) {
    const KyDbHatchLoopRecord& loop = hatch.loops[i];
    std::vector<KyGePoint2d> ring;
    // A loop left out here gets no place: it keeps its stored type, and isn't counted as lying
    // around others.
    if (loop.has(kSpecial) || !loop.isUsable()) continue;
    sampler.sample(loop,
                   [&ring](HatchSampler::Run run, bool) { ring.insert(ring.end(), run.begin(), run.end()); });
    if (!ring.empty()) places.emplace_back(i, std::move(ring));
  }
  return places;
}

}  // namespace

// A run refers to `points_`, which the next piece overwrites, so `take` must copy what it wants to
// keep. The piece that overspends the allowance is still handed on, but none after it. Straight
// pieces cost nothing.
void HatchSampler::sample(const KyDbHatchLoopRecord& loop, const std::function<void(Run, bool)>& take) {
  loop.walk([&](const auto& piece) {
    if (isSpent()) return;
    points_.setLogicalLength(0);
    const bool isCurve = sample(piece);
    if (isCurve) curvePoints_.spend(points_.length());
    if (!points_.isEmpty()) take({points_.begin(), points_.end()}, isCurve);
  });
}

bool HatchSampler::sample(const QvBulgeSegment& span) {
  // A bulge is the tangent of a quarter of the sweep, so 0.004 makes about 0.92 degrees, which is
  // below the limit. Such a span gives just its start, as the next vertex brings its end.
  if (std::abs(span.sweep()) < kLeastSampledSweep) {
    points_.append(span.start);
    return false;
  }
  sample(KyGeCircArc2d(span.start, span.end, span.bulge));
  if (points_.length() >= 2) {
    // The vertices replace the sampled ends, which may be slightly off, so that neighbouring runs
    // meet exactly.
    points_[0] = span.start;
    points_[points_.length() - 1] = span.end;
  }
  return true;
}

bool HatchSampler::sample(const KyGeLineSeg2d& line) {
  points_.append(line.startPoint());
  points_.append(line.endPoint());
  return false;
}

bool HatchSampler::sample(const KyGeCircArc2d& arc) {
  if (arc.endAng() - arc.startAng() < kLeastSampledSweep)
    return sample(KyGeLineSeg2d(arc.startPoint(), arc.endPoint()));
  KyGePoint2d min, max;
  view_ ? view_->DisperseArc(arc, points_, min, max) : disperseArcForHatch(arc, points_, step_);
  return true;
}

bool HatchSampler::sample(const KyGeEllipArc2d& arc) {
  KyGePoint2d min, max;
  view_ ? view_->DisperseEllipse(arc, points_, min, max, 0) : disperseEllipseForHatch(arc, points_, step_);
  return true;
}

bool HatchSampler::sample(const KyGeNurbCurve2d& spline) {
  if (spline.numControlPoints() == 0) return false;
  KyGePoint2d min, max;
  view_ ? view_->DisperseCurve(spline, points_, min, max) : disperseCurveForHatch(spline, points_, step_);
  return true;
}

std::vector<KyDbHatchCalc::stuLoopPoints> KyDbHatchCalc::ringsOf(const KyDbHatchImp& hatch,
                                                                 HatchSampler& sampler) {
  std::vector<stuLoopPoints> rings;
  std::vector<KyGePoint2d> points;
  const std::vector<uint32_t> types = loopTypesOf(hatch);
  for (size_t i = 0; i < types.size(); ++i) {
    const KyDbHatchLoopRecord& loop = hatch.loops[i];
    if (!loop.isUsable()) continue;
    points.clear();
    sampler.sample(loop, [&](HatchSampler::Run run, bool) {
      // Neighbouring edges repeat the point they share. Four lines round a square leave 2 + 1 + 1
      // + 1 points here, and the fifth, equal to the first, is dropped below. `run[0]` exists
      // because empty runs aren't handed on.
      const bool joins = !points.empty() && areSame(points.back(), run[0]);
      points.insert(points.end(), run.begin() + joins, run.end());
    });
    // The points may be incomplete by now, so the hatch gives no rings at all rather than some of
    // them.
    if (sampler.isSpent()) return {};
    if (points.size() <= 2) continue;
    if (areSame(points.back(), points.front())) points.pop_back();
    stuLoopPoints& ring = rings.emplace_back();
    ring.loopType = static_cast<int32_t>(types[i]);
    ring.points.setLogicalLength(static_cast<int32_t>(points.size()));
    std::copy(points.begin(), points.end(), ring.points.begin());
  }
  return rings;
}

// A null hatch or a spent sampler adds nothing. Rings that were in the list before still make the
// answer 0.
int KyDbHatchCalc::getKyDbHatchLoopPoints(const KyDbHatch* hatch, std::vector<stuLoopPoints*>& rings,
                                          double dispersion) {
  if (hatch) {
    HatchSampler sampler(dispersion);
    for (stuLoopPoints& ring : ringsOf(*hatch->getKyDbHatchImp(), sampler))
      rings.push_back(new stuLoopPoints(std::move(ring)));
  }
  return rings.empty() ? 1 : 0;
}

std::vector<uint32_t> KyDbHatchCalc::loopTypesOf(const KyDbHatchImp& hatch) {
  std::vector<uint32_t> types;
  uint32_t all = 0;
  for (const KyDbHatchLoopRecord& loop : hatch.loops) all |= types.emplace_back(loop.loopType);
  const bool asks = hatch.hatchStyle == KyDbHatch::kOuter || hatch.hatchStyle == KyDbHatch::kIgnore;
  if (!asks || (all & QvCodeHatch::kLoopExternal)) return types;

  std::vector<LoopPlace> places = placesOf(hatch);
  // With the largest first, a loop need only be tested against those before it. Three nested
  // squares of areas 100, 25 and 4 get 0, 1 and 2 loops around them.
  std::ranges::stable_sort(places, std::greater(), &LoopPlace::area);
  // Bounds the work for hatches with very many loops or points. Loops not reached by then keep
  // their stored types.
  QvAllowance steps{1e8};
  for (size_t i = 0; i < places.size() && !steps.isSpent(); ++i) {
    int around = 0;
    for (size_t larger = 0; larger < i && around < 2; ++larger) {
      // For the first loop around, holding the middle is enough; a second must hold the outermost
      // points too. An island that merely overlaps another, with its middle in it, thus stays at
      // one loop around and isn't taken for nested.
      around += places[larger].holdsMiddleOf(places[i], steps) &&
                (around == 0 || places[larger].holdsAllOf(places[i], steps));
    }
    uint32_t& type = types[places[i].loop];
    // Where islands overlap, both take away.
    type |= around == 0 ? QvCodeHatch::kLoopExternal : QvCodeHatch::kLoopTextBox;
    if (around == 1 && places[i].loop == 0) type |= QvCodeHatch::kLoopOutermost;
    if (around == 2) type &= ~uint32_t{QvCodeHatch::kLoopOutermost};
  }
  return types;
}
