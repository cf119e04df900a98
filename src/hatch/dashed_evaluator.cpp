/*
 * Fills the loops of a hatch with the dashes of its pattern and hands them to a taker one by one.
 * evaluate copies the input into a Work, drops unusable loops, sets the tolerance, and estimates
 * the density before anything is drawn. Then each family of parallel lines is treated in its own
 * frame, where its lines run along y: collectStrokes cuts them at the loops, and handOverDashes
 * lays the dashes and turns them back. The budget in Work is shared by all steps, and running out
 * of it ends the evaluation as too dense.
 */
#include "hatch/dashed_evaluator.h"

#include <set>

#include "hatch/line_family.h"
#include "hatch/scratch.h"
#include "hatch/strokes.h"

namespace QvCodeHatch {
namespace {

// Dashes that repeat within less than this are estimated as a continuous line.
constexpr double kShortestCountedPeriod = 1e-6;
// With more loops than this, too many lines give `kHatchLimitExceeded` instead of `kHatchTooDense`.
constexpr size_t kFewLoops = 10;

HatchPoint2d operator-(const HatchPoint2d& a, const HatchPoint2d& b) { return {a.x - b.x, a.y - b.y}; }

// The box of each loop: of each run of segments with the same index.
std::vector<HatchExtents2d> loopBoxes(const std::vector<HatchLineSeg2d>& segments,
                                      const std::vector<int>& loopIndices) {
  // Needs one index for each segment, which checkHatchDensity makes sure of. An index that comes
  // back after another one begins a new box: 0, 0, 1, 0 gives three.
  std::vector<HatchExtents2d> boxes;
  for (size_t i = 0; i < segments.size(); ++i) {
    if (i == 0 || loopIndices[i] != loopIndices[i - 1]) boxes.emplace_back();
    boxes.back().add(segments[i].start);
    boxes.back().add(segments[i].end);
  }
  return boxes;
}

struct Estimate {
  double lines = 0, dashes = 0;
  HatchExtents2d box;  // around all loops, each with the size that it has for a family
};

Estimate estimatePatternLineCount(const std::vector<HatchPatternLine>& pattern,
                                  const std::vector<HatchExtents2d>& boxes) {
  Estimate estimate;
  for (const HatchPatternLine& line : pattern) {
    const LineFamily family(line);
    if (!family.hasLines()) continue;
    const bool isDashed = family.period() > kShortestCountedPeriod && family.marksPerPeriod() > 0;
    for (const HatchExtents2d& box : boxes) {
      const HatchPoint2d center = box.center(), size = family.sizeInFrame(box.width(), box.height());
      for (const double half : {-0.5, 0.5})
        estimate.box.add({center.x + half * size.x, center.y + half * size.y});
      const double lines = std::ceil(size.x / family.spacing());
      estimate.lines += lines / 2;
      estimate.dashes +=
          lines * (isDashed ? std::ceil(size.y / family.period() * family.marksPerPeriod()) : 1);
    }
  }
  return estimate;
}

// The shoelace formula, measured from the first point to keep the products small, and their
// rounding with them, when the hatch lies far from the origin. The direction of the loop doesn't
// matter, as the sign is dropped at the end.
double enclosedArea(const std::vector<HatchLineSeg2d>& segments) {
  double twice = 0;
  for (const HatchLineSeg2d& segment : segments) {
    const HatchPoint2d start = segment.start - segments[0].start, end = segment.end - segments[0].start;
    twice += end.y * start.x - start.y * end.x;
  }
  return std::abs(twice) / 2;
}

// Takes out the lines that only touch the boundary, at its left and its right end.
void dropExtremeStrokes(std::vector<HatchLineSeg2d>& strokes, const HatchExtents2d& box, bool keepsBoth) {
  if (strokes.empty()) return;
  constexpr double kSamePlace = 1e-15, kTouching = 1e-10;
  const auto liesAt = [](const HatchLineSeg2d& stroke, double x, double tolerance) {
    return std::abs(stroke.start.x - x) <= tolerance;
  };
  // With `keepsBoth`, strokes on both ends are kept, but only as a pair. In a box from 0 to 10,
  // strokes at 0, 5 and 10 all stay, while of those at 0, 3, 6 and 9 the first goes. The test
  // reads just the first and last stroke, so it counts on their order along x.
  if (keepsBoth && liesAt(strokes.front(), box.minX, kSamePlace) &&
      liesAt(strokes.back(), box.maxX, kSamePlace))
    return;
  std::erase_if(strokes, [&](const HatchLineSeg2d& stroke) {
    return liesAt(stroke, box.minX, kTouching) || liesAt(stroke, box.maxX, kTouching);
  });
}

}  // namespace

// What one evaluation may change: copies, so that turning, shifting and filtering leave the
// evaluator's own input as it was for the next call. `turned` and `strokes` are filled anew for
// each family.
struct DashedHatchEvaluator::Work {
  std::vector<HatchLineSeg2d> segments;
  std::vector<int> loopIndices;
  std::vector<HatchPatternLine> pattern;
  HatchBudget budget;
  Scratch<HatchLineSeg2d> turned, strokes;  // in the frame of the present family
};

void rotatePatternLine(HatchPatternLine& line, double angle, double scale, const HatchPoint2d& center) {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  const auto turn = [&](const HatchPoint2d& v) {
    return HatchPoint2d{v.x * cosine - v.y * sine, v.x * sine + v.y * cosine};
  };
  // The base is a place and turns about `center`, while the offset is a step and only turns.
  // `scale` applies to the offset and the dashes, not to the distance of the base from the center.
  const HatchPoint2d base = turn(line.base - center), offset = turn(line.offset);
  line.base = {center.x + base.x, center.y + base.y};
  line.offset = {offset.x * scale, offset.y * scale};
  for (double& dash : line.dashes) dash *= scale;
  // Going through atan2 brings the angle back to between -pi and pi: 3 + 1 radians become about
  // -2.28.
  line.angle = std::atan2(std::sin(line.angle + angle), std::cos(line.angle + angle));
}

HatchResult DashedHatchEvaluator::evaluate(DashTaker& taker) {
  hatchTooDense_ = false;
  extents_ = {};
  // A limit of 0 means none. With 100, more than 50 loops or more than 100 segments are refused
  // before the taker hears anything. The results cleared above don't keep the values of an earlier
  // run then.
  if (!evaluateHatchArea_ && maxPointsToDraw_ != 0 &&
      (loopTypes_.size() > maxPointsToDraw_ / 2 || segments_.size() > maxPointsToDraw_)) {
    return kHatchLimitExceeded;
  }
  Work work{segments_, loopIndices_, pattern_, budget_, {}, {}};
  takeUsableLoops(work);
  extents_ = extentsOfStartPoints(work.segments);
  effectiveTolerance_ = HatchTol::forExtents(extents_);
  constexpr double kFineEnough = 1e-10;
  // Without a deviation, a tolerance coarser than 1e-10 is made ten times finer: 1e-8 becomes
  // 1e-9.
  if (effectiveTolerance_.equalPoint() > kFineEnough && deviation_ == 0) {
    effectiveTolerance_.setEqualPoint(effectiveTolerance_.equalPoint() / 10);
  }
  taker.setCurveDeviation(samplingHint());

  // Has to come before the density check, which measures the loops in the frames of the turned
  // lines.
  if (viewRotation_ != 0) {
    for (HatchPatternLine& line : work.pattern) rotatePatternLine(line, -viewRotation_, 1, {});
  }
  HatchResult result = solidFill_ ? kHatchSuccess : checkHatchDensity(work);
  if (result == kHatchSuccess) result = generatePatternDashes(work, taker);
  stepsSpent_ = work.budget.stepsSpentOf(budget_);
  // A taker that stops early also sets this flag, but kHatchLimitExceeded doesn't.
  hatchTooDense_ = result == kHatchTooDense || result == kHatchStopped;
  return result;
}

void DashedHatchEvaluator::takeUsableLoops(Work& work) const {
  // Without an index for each segment no loop can be told from another, so the copies stay whole.
  // checkHatchDensity then refuses them, unless the fill is solid.
  if (segments_.size() != loopIndices_.size()) return;
  std::set<int> unusable;
  for (size_t i = 0; i < segments_.size(); ++i) {
    if (!segments_[i].start.isUsable() || !segments_[i].end.isUsable()) unusable.insert(loopIndices_[i]);
  }
  if (unusable.empty()) return;
  work.segments.clear();
  work.loopIndices.clear();
  for (size_t i = 0; i < segments_.size(); ++i) {
    // One bad end takes out the whole loop, since what remained of it would no longer be closed.
    if (unusable.contains(loopIndices_[i])) continue;
    work.segments.push_back(segments_[i]);
    work.loopIndices.push_back(loopIndices_[i]);
  }
}

double DashedHatchEvaluator::samplingHint() const {
  const double diagonal = std::hypot(extents_.width(), extents_.height());
  // A deviation above 0.5 percent of the diagonal gives no hint. For extents of 300 by 400, the
  // diagonal is 500: a deviation of 3 gives 0, and one of 2 passes and is then cut to 0.2.
  if (diagonal != 0 && deviation_ / diagonal > 0.005) return 0;
  const double hint = std::min({extents_.height(), extents_.width(), deviation_});
  return hint > 1 ? hint / 10 : hint;
}

HatchResult DashedHatchEvaluator::checkHatchDensity(Work& work) const {
  if (work.segments.empty() || work.segments.size() != work.loopIndices.size()) return kHatchLimitExceeded;
  const std::vector<HatchExtents2d> boxes = loopBoxes(work.segments, work.loopIndices);
  if (!work.budget.steps.spend(static_cast<double>(boxes.size() * work.pattern.size())))
    return kHatchTooDense;

  const Estimate estimate = estimatePatternLineCount(work.pattern, boxes);
  const double limit = maxHatchDensity_;
  if (loopTypes_.size() > kFewLoops && estimate.lines > limit) return kHatchLimitExceeded;
  // Only a single loop with very many dashes goes on to the finer test below; otherwise the number
  // of lines decides.
  if (loopTypes_.size() != 1 || estimate.dashes <= 10 * limit) {
    return estimate.lines > limit ? kHatchTooDense : kHatchSuccess;
  }
  const double boxArea = estimate.box.width() * estimate.box.height();
  // Scales the count to the part of the box that the loop really fills. With a limit of 1,000,
  // 12,000 dashes and a loop filling half the box, 6,000 remain: fine in general, where 10,000 are
  // allowed, but too dense with `isMPolygon_`.
  const double dashes = boxArea > 0 ? estimate.dashes * enclosedArea(work.segments) / boxArea : 0;
  return dashes > (isMPolygon_ ? limit : 10 * limit) ? kHatchTooDense : kHatchSuccess;
}

HatchResult DashedHatchEvaluator::generatePatternDashes(Work& work, DashTaker& taker) const {
  const HatchPoint2d center = extents_.center();
  // Works around the center from here on, as small coordinates lose less to rounding. The taker
  // must learn the origin before its first dash, because the dashes come relative to it.
  for (HatchLineSeg2d& segment : work.segments) segment = {segment.start - center, segment.end - center};
  taker.setOrigin(center);
  // `center` and the bases are still in the same coordinates here; the loop below shifts each
  // base.
  beginNear(center, work.pattern);
  for (HatchPatternLine& line : work.pattern) {
    line.base = line.base - center;
    const LineFamily family(line);
    if (!family.hasLines()) continue;
    if (!collectStrokes(family, work)) return kHatchTooDense;
    if (!line.dashes.empty()) taker.setDashedFamily(true);
    // False has two causes, a spent budget or a taker that wants no more, and only the budget
    // tells them apart.
    if (!handOverDashes(family, work, taker)) return work.budget.isSpent() ? kHatchTooDense : kHatchStopped;
  }
  return kHatchSuccess;
}

bool DashedHatchEvaluator::collectStrokes(const LineFamily& family, Work& work) const {
  if (!work.budget.steps.spend(static_cast<double>(work.segments.size()))) return false;
  HatchExtents2d box;
  work.turned.resize(work.segments.size());
  for (size_t i = 0; i < work.segments.size(); ++i) {
    work.turned[i] = {family.toFrame(work.segments[i].start), family.toFrame(work.segments[i].end)};
    box.add(work.turned[i].start);
    box.add(work.turned[i].end);
  }
  if (!collectPatternStrokes(work.turned, work.loopIndices, loopTypes_,
                             EqualStepHatchStrokes(family.nearLine(), family.spacing()), islandStyle_,
                             work.strokes, effectiveTolerance_, work.budget)) {
    return false;
  }
  // The box is in the family's frame too, so its left and right ends are the outermost places
  // where a line can touch the loops.
  dropExtremeStrokes(work.strokes, box, isDBRO_);
  return true;
}

bool DashedHatchEvaluator::handOverDashes(const LineFamily& family, Work& work, DashTaker& taker) const {
  const double tolerance = effectiveTolerance_.equalPoint();
  const bool isContinuous = family.period() <= tolerance;
  if (!isContinuous) {
    // A dashed family without marks draws nothing, which counts as success.
    if (family.marksPerPeriod() == 0) return true;
    // Too many dashes are refused before the first of them is made.
    double periods = 0;
    for (const HatchLineSeg2d& stroke : work.strokes) {
      periods += std::floor((stroke.end.y - stroke.start.y) / family.period());
    }
    // Whole periods only, so this never exceeds what the strokes hold: a stroke 10.5 long with a
    // period of 2 and 3 marks counts 15. The refusal goes through the budget, where
    // generatePatternDashes looks for the cause.
    const double atLeast = periods * family.marksPerPeriod();
    if (atLeast > work.budget.pieces.left) return work.budget.pieces.spend(atLeast);
  }
  // Stops at the first stroke that is refused. Continuous strokes go to the taker whole, the
  // others through layDashes, which gets the budget along with `take`.
  return std::all_of(work.strokes.begin(), work.strokes.end(), [&](const HatchLineSeg2d& stroke) {
    const double x = stroke.start.x;
    const auto take = [&](double from, double to) {
      return taker.takeDash(family.fromFrame(x, from), family.fromFrame(x, to));
    };
    return isContinuous ? take(stroke.start.y, stroke.end.y)
                        : family.layDashes(x, stroke.start.y, stroke.end.y, tolerance, work.budget, take);
  });
}

}  // namespace QvCodeHatch
