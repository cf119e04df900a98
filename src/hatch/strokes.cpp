/*
 * Cuts vertical pattern lines to the inside of a boundary in one pass of the sweep from left to
 * right. At an event the catcher handles the strip that ends there: it collects the inside
 * intervals of the status once, then lays the lines of the strip across them. The next position
 * carries over from event to event, so positions must ascend.
 */
#include "hatch/strokes.h"

#include <optional>

#include "hatch/inside_intervals.h"

namespace QvCodeHatch {
namespace {

// Cuts the lines that fall into each strip.
class StrokeEventCatcher : public SwLnEventCatcher {
 public:
  StrokeEventCatcher(const SwLnBoundary& boundary, const std::vector<int>& loopTypes, IslandStyle style,
                     const HatchStrokes& positions, std::vector<HatchLineSeg2d>& strokes, double tolerance,
                     HatchBudget& budget)
      : edges_(boundary.edges),
        inside_(boundary.loops, loopTypes, style, false),
        positions_(positions),
        strokes_(strokes),
        tolerance_(tolerance),
        budget_(budget) {}

  // The next line is kept from strip to strip, so none is lost between two of them, and none is taken by
  // both.
  bool onSweepEvent(const HatchPoint2d& point, const SwLnStatus& status, const SwLnEvent&,
                    const SwLnEventQueue& queue) override {
    if (!next_) next_ = positions_.startPosition(point.x - tolerance_);
    // A line within the tolerance of a corner waits for the strip to the right, but after the last
    // corner there is none. With corners at 0, 10 and 20 and tolerance 0.1, the strips take [-0.1,
    // 9.9) and [9.9, 20.1).
    const double end = queue.isLastAbscissa ? point.x + tolerance_ : point.x - tolerance_;
    // Further events at the same abscissa find no line left before `end`.
    return !isBefore(end) || emitStrokesBetweenEvents(status, end);
  }

 private:
  bool isBefore(double end) const { return *next_ < end && *next_ < HatchStrokes::kNoPosition; }

  bool emitStrokesBetweenEvents(const SwLnStatus& status, double end) {
    if (!budget_.visits.spend(static_cast<double>(status.size()))) return false;
    inside_.collect(status, intervals_);
    if (intervals_.empty()) {
      // Jumps over the whole strip, without a step for each line in it.
      next_ = positions_.startPosition(end);
      return true;
    }
    for (; isBefore(end); next_ = positions_.nextPosition(*next_)) {
      if (!budget_.steps.spend(static_cast<double>(intervals_.size())) || !emitStrokesAt(*next_))
        return false;
    }
    return true;
  }

  bool emitStrokesAt(double x) {
    for (const InsideInterval& interval : intervals_) {
      const double from = edges_[interval.lower].at(x), to = edges_[interval.upper].at(x);
      // Also drops intervals whose edges meet at this line.
      if (to - from <= tolerance_) continue;
      if (!budget_.pieces.spend()) return false;
      strokes_.push_back({{x, from}, {x, to}});
    }
    return true;
  }

  const std::vector<SwLnEdge>& edges_;
  InsideIntervals inside_;
  const HatchStrokes& positions_;
  std::vector<HatchLineSeg2d>& strokes_;
  const double tolerance_;
  HatchBudget& budget_;
  std::optional<double> next_;
  std::vector<InsideInterval> intervals_;
};

}  // namespace

bool collectPatternStrokes(const std::vector<HatchLineSeg2d>& segments, const std::vector<int>& loopIndices,
                           const std::vector<int>& loopTypes, const HatchStrokes& positions,
                           IslandStyle style, std::vector<HatchLineSeg2d>& strokes, const HatchTol& tolerance,
                           HatchBudget& budget) {
  strokes.clear();
  // Must outlive the catcher, which refers to its edges and loops; the sweep may still shift the
  // ends of these edges.
  SwLnBoundary boundary = segmentsToSweepEdges(segments, loopIndices, tolerance);
  StrokeEventCatcher catcher(boundary, loopTypes, style, positions, strokes, tolerance.equalPoint(), budget);
  return runSweepLine(catcher, boundary.edges, tolerance, budget);
}

}  // namespace QvCodeHatch
