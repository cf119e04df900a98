/*
 * Turns hatch loops into straight segments and has triangles made from them. Each loop is copied,
 * rid of coincident points, flattened from arcs to chords and thinned, and its segments are
 * appended to one list. A second list gives the loop of each segment, and a third the flags of
 * each loop; the three must stay in step, because the shell builder reads them together. The
 * tolerance for building comes from the size of the finished segments, so it can't be set earlier.
 * The polygon helpers at the end work on the caller's points and leave this state alone.
 */
#include "hatch/fill_evaluator.h"

#include <numbers>

#include "geometry/figures/bulge_segment.h"
#include "hatch/fill_shell.h"
#include "hatch/scratch.h"

namespace QvCodeHatch {
namespace {

// Points as near as this are the same in all but rounding.
constexpr double kSamePoint = 1e-15;

double distance(const HatchPoint2d& a, const HatchPoint2d& b) { return std::hypot(b.x - a.x, b.y - a.y); }

// One bad point or bulge makes the whole loop unusable, as leaving out just that point would
// change its shape.
bool isUsable(const HatchLoop& loop) {
  return std::all_of(loop.points.begin(), loop.points.end(),
                     [](const HatchPoint2d& p) { return p.isUsable(); }) &&
         std::all_of(loop.bulges.begin(), loop.bulges.end(), isUsableNumber);
}

// How many chords stand for an arc: one for every five degrees.
int arcSegmentCount(double angle) {
  // A quarter circle gets 18 chords and a full one 72. The minimum of 2 gives even a shallow arc
  // one point off its chord.
  return static_cast<int>(std::clamp(std::ceil(std::abs(angle) / (std::numbers::pi / 36)), 2.0, 256.0));
}

// Appends the points of an arc, all but its start. False, with nothing appended, for what is no arc.
bool appendBulgeArcPoints(const HatchPoint2d& from, const HatchPoint2d& to, double bulge,
                          const HatchTol& tolerance, std::vector<HatchPoint2d>& points) {
  const double least = std::max(0.0, tolerance.equalPoint());
  if (std::abs(bulge) <= least) return false;
  const QvBulgeSegment arc{{from.x, from.y}, {to.x, to.y}, bulge};
  // Without a distance between its ends an arc has no chord to bulge from. The second test refuses
  // a radius no longer than the tolerance: at 0.001, that is a curvature of 1000 or more. The
  // caller then draws a straight span.
  if (distance(from, to) <= least || std::abs(arc.curvature()) * least >= 1) return false;

  const int count = arcSegmentCount(arc.sweep());
  for (int i = 1; i < count; ++i) {
    const KyGePoint2d point = arc.pointAt(static_cast<double>(i) / count);
    points.push_back({point.x, point.y});
  }
  // The end is taken as given and not computed, so the next span starts on exactly the same point.
  points.push_back(to);
  return true;
}

// The points of a loop, with chords for its arcs. A closed loop ends on its first point again.
Scratch<HatchPoint2d> flatten(const HatchLoop& loop, const HatchTol& tolerance) {
  const size_t count = loop.points.size();
  Scratch<HatchPoint2d> points;
  points.reserve(count + 1);
  points.push_back(loop.points[0]);
  // A closed loop has one span more than an open one, from its last point back to the first: three
  // points give four here. The loop must have at least one point.
  for (size_t k = 0; k < (loop.isNotClosed() ? count - 1 : count); ++k) {
    const HatchPoint2d& end = loop.points[k + 1 < count ? k + 1 : 0];
    const double bulge = k < loop.bulges.size() ? loop.bulges[k] : 0;
    if (!appendBulgeArcPoints(loop.points[k], end, bulge, tolerance, points)) points.push_back(end);
  }
  return points;
}

// Whether a point can be left out because it lies close to the one before. It stays where the next one turns
// back or is much farther off.
bool isThinnedOut(const HatchPoint2d& previous, const HatchPoint2d& point, const HatchPoint2d& next,
                  double merge) {
  // With a merge distance of 0.1 and a point 0.05 away, the point goes if the next one is 0.5 from
  // the previous, as 0.4 is not above ten times 0.05. It stays if the next one is 1 away, where
  // leaving it out would tilt a long segment.
  if (!point.isWithin(merge, previous) || point.isWithin(kSamePoint, previous)) return false;
  const double toPoint = distance(previous, point), toNext = distance(previous, next);
  return !(toPoint - merge > toNext || toNext - merge > 10 * toPoint);
}

}  // namespace

// Settings stay, and so do the extents and tolerance of the last evaluation.
void HatchEvaluator::clearLoops() {
  loops_.clear();
  segments_.clear();
  segmentLoops_.clear();
  loopFlags_.clear();
}

HatchResult HatchEvaluator::evaluateShell(HatchShellData& shell) {
  shell.clear();
  if (loops_.empty()) return kHatchSuccess;
  // Checked before any loop is flattened, to refuse cheaply. The division drops the remainder, so
  // a limit of 7 allows three loops.
  if (maxPoints_ != 0 && loops_.size() > maxPoints_ / 2) return kHatchTooDense;
  processLoops();
  if (solidFill_ && segments_.size() < 3) return kHatchTooFewSegments;
  if (maxPoints_ != 0 && segments_.size() > maxPoints_) return kHatchTooDense;
  // Replaces the box gathered while the loops were processed.
  extents_ = extentsOfStartPoints(segments_);
  effectiveTolerance_ = HatchTol::forExtents(extents_);
  return buildShellLikeDrawHatchShell(shell);
}

HatchResult HatchEvaluator::evaluateShellForGL(HatchGLData& gl) {
  Scratch<int32_t> faces;
  Scratch<uint32_t> visibility;
  HatchShellData shell{std::move(gl.vertices), std::move(faces), std::move(visibility)};
  const HatchResult result = evaluateShell(shell);
  shell.moveToGLData(gl);
  faces.swap(shell.faces);
  // The swaps come last, because they take the faces and the visibility out of the shell.
  visibility.swap(shell.edgeVisibility);
  return result;
}

HatchResult HatchEvaluator::buildShellLikeDrawHatchShell(HatchShellData& shell) {
  // Works on a copy, so that each evaluation starts with the full budget and the amount spent can
  // be told from the difference.
  HatchBudget budget = budget_;
  const bool isBuilt = buildFillShell(segments_, segmentLoops_, loopFlags_, islandStyle_, solidFill_, shell,
                                      effectiveTolerance_, budget);
  stepsSpent_ = budget.stepsSpentOf(budget_);
  return isBuilt ? kHatchSuccess : kHatchTooDense;
}

void HatchEvaluator::processLoops() {
  segments_.clear();
  segmentLoops_.clear();
  loopFlags_.clear();
  extents_ = {};
  size_t pointCount = 0;
  for (const HatchLoop& loop : loops_) pointCount += loop.points.size();
  segments_.reserve(pointCount);

  for (const HatchLoop& given : loops_) {
    if (given.points.empty() || !isUsable(given)) continue;
    const ProcessedLoop loop = buildProcessedLoop(given);
    if (solidFill_ && !loop.isValidForSolidFill()) continue;
    // The index is the number of loops kept so far. If the second of three loops is skipped, the
    // third gets index 1, which is where its flags are then stored.
    loopToSegments(loop, static_cast<int>(loopFlags_.size()));
    loopFlags_.push_back(static_cast<int>(loop.flags));
  }
}

HatchEvaluator::ProcessedLoop HatchEvaluator::buildProcessedLoop(const HatchLoop& loop) const {
  // The filter changes points in place. It works on a copy, so `loops_` can be evaluated again
  // with another tolerance.
  ProcessedLoop processed = loop;
  filterCoincidentPointsAndBulges(processed.points, processed.bulges, !loop.isNotClosed());
  return processed;
}

// A run of equal points takes the bulge of its last one, whose span leads on.
void HatchEvaluator::filterCoincidentPointsAndBulges(std::vector<HatchPoint2d>& points,
                                                     std::vector<double>& bulges, bool isClosed) const {
  // Missing bulges become 0, for straight spans. The points are then moved together in place, each
  // compared with the last one kept and not with its neighbour, so a chain of tiny steps isn't
  // swallowed whole. There must be at least one point, or the final resize would add one.
  bulges.resize(points.size());
  size_t last = 0;
  for (size_t i = 1; i < points.size(); ++i) {
    if (!points[i].isWithin(tolerance_.equalPoint(), points[last])) points[++last] = points[i];
    bulges[last] = bulges[i];
  }
  if (isClosed && last > 0 && points[last].isWithin(tolerance_.equalPoint(), points[0])) --last;
  points.resize(last + 1);
  // A closed loop keeps a bulge for each point, the last for the span back to the start. An open
  // loop has one fewer.
  bulges.resize(isClosed && last > 0 ? last + 1 : last);
}

// With a deviation of 0.5, polyline points are merged within 0.05.
double HatchEvaluator::mergeToleranceOf(const ProcessedLoop& loop) const {
  if (!loop.isPolyline()) return tolerance_.equalPoint();
  return deviation_ > 0 ? deviation_ / 10 : HatchTol::gTol().equalPoint();
}

void HatchEvaluator::loopToSegments(const ProcessedLoop& loop, int index) {
  const Scratch<HatchPoint2d> points = flatten(loop, tolerance_);
  const double merge = mergeToleranceOf(loop);
  HatchPoint2d previous = points[0];
  extents_.add(previous);
  for (size_t k = 1; k < points.size(); ++k) {
    // `previous` stays when a point is left out, so the next segment starts there and the outline
    // has no gap. The last point is never left out, which keeps a closed loop closed.
    if (k + 1 < points.size() && isThinnedOut(previous, points[k], points[k + 1], merge)) continue;
    segments_.push_back({previous, points[k]});
    previous = points[k];
    extents_.add(previous);
  }
  // Only the new entries are filled with the index; those of earlier loops stay.
  segmentLoops_.resize(segments_.size(), index);
}

void HatchEvaluator::filterCoincidentPoints(std::vector<HatchPoint2d>& points) const {
  if (points.empty()) return;
  std::vector<double> bulges;
  // Filtered as an open run, because the loop below removes all points at the end that coincide
  // with the first, not just one.
  filterCoincidentPointsAndBulges(points, bulges, false);
  while (points.size() >= 2 && points.back().isWithin(tolerance_.equalPoint(), points[0])) points.pop_back();
}

void HatchEvaluator::applyOffset(std::vector<HatchPoint2d>& points) const {
  for (HatchPoint2d& point : points) point = {point.x + offset_.x, point.y + offset_.y};
}

bool HatchEvaluator::hasSelfIntersections(const std::vector<HatchPoint2d>& points) const {
  const size_t count = points.size();
  for (size_t i = 0; i + 2 < count; ++i) {
    // Neighbouring spans share a point and would always touch, so they are skipped. For the first
    // span that includes the last one. Of four points, only the pairs 0 and 2, and 1 and 3 are
    // tried; a triangle has none.
    for (size_t j = i + 2; j < (i == 0 ? count - 1 : count); ++j) {
      if (segmentsIntersect(points[i], points[i + 1], points[j], points[(j + 1) % count], tolerance_))
        return true;
    }
  }
  return false;
}

bool HatchEvaluator::segmentsIntersect(const HatchPoint2d& a0, const HatchPoint2d& a1, const HatchPoint2d& b0,
                                       const HatchPoint2d& b1, const HatchTol& tolerance) {
  bool touches = false;
  const auto side = [&](const HatchPoint2d& from, const HatchPoint2d& to, const HatchPoint2d& point) {
    const double cross = (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
    if (std::abs(cross) > tolerance.equalVector()) return cross > 0 ? 1 : -1;
    const auto isBetween = [&](double a, double value, double b) {
      return std::min(a, b) - tolerance.equalPoint() <= value &&
             value <= std::max(a, b) + tolerance.equalPoint();
    };
    touches |= isBetween(from.x, point.x, to.x) && isBetween(from.y, point.y, to.y);
    return 0;
  };
  // All four sides are worked out before `touches` is read, since `side` sets it. Spans on one
  // line without contact give products of 0 and no touch, so they don't intersect.
  const int ofB = side(a0, a1, b0) * side(a0, a1, b1), ofA = side(b0, b1, a0) * side(b0, b1, a1);
  return touches || (ofA < 0 && ofB < 0);
}

}  // namespace QvCodeHatch
