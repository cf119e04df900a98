#include "entities/hatches/hatch_rings.h"

#include "display/builders/unit_options.h"

namespace {

// The samplers take sines from tables of six decimals. Times the radius of a nearly straight arc, that would
// put points far off it.
constexpr double kLeastSampledSweep = kgeTurn / 360;

bool areSame(const KyGePoint2d& a, const KyGePoint2d& b) { return a.isEqualTo(b, KyGeContext::gLowTol); }

}  // namespace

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
  if (std::abs(span.sweep()) < kLeastSampledSweep) {
    points_.append(span.start);
    return false;
  }
  sample(KyGeCircArc2d(span.start, span.end, span.bulge));
  if (points_.length() >= 2) {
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
  for (const KyDbHatchLoopRecord& loop : hatch.loops) {
    if (!loop.isUsable()) continue;
    points.clear();
    sampler.sample(loop, [&](HatchSampler::Run run, bool) {
      const bool joins = !points.empty() && areSame(points.back(), run[0]);
      points.insert(points.end(), run.begin() + joins, run.end());
    });
    if (sampler.isSpent()) return {};
    if (points.size() <= 2) continue;
    if (areSame(points.back(), points.front())) points.pop_back();
    stuLoopPoints& ring = rings.emplace_back();
    ring.loopType = loop.loopType;
    ring.points.setLogicalLength(static_cast<int32_t>(points.size()));
    std::copy(points.begin(), points.end(), ring.points.begin());
  }
  return rings;
}

int KyDbHatchCalc::getKyDbHatchLoopPoints(const KyDbHatch* hatch, std::vector<stuLoopPoints*>& rings,
                                          double dispersion) {
  if (hatch) {
    HatchSampler sampler(dispersion);
    for (stuLoopPoints& ring : ringsOf(*hatch->getKyDbHatchImp(), sampler))
      rings.push_back(new stuLoopPoints(std::move(ring)));
  }
  return rings.empty() ? 1 : 0;
}
