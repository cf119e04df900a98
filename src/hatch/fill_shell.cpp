#include "hatch/fill_shell.h"

#include <optional>

#include "hatch/inside_intervals.h"
#include "hatch/vertical_edges.h"

namespace QvCodeHatch {
namespace {

// A part of the fill between two edges and two abscissae.
struct Trapezoid {
  InsideInterval edges;
  double left, right;
};

// Cuts the inside into trapezoids. Each grows over the strips until one of its edges changes or something
// happens at its right side. They are kept in this short form until the sweep is over, so that a fill which
// is refused has taken little memory.
class EventCatcherImpl : public SwLnEventCatcher {
 public:
  EventCatcherImpl(const SwLnBoundary& boundary, const std::vector<int>& loopFlags, IslandStyle style,
                   double tolerance, HatchBudget& budget)
      : edges_(boundary.edges),
        inside_(boundary.loops, loopFlags, style, true),
        tolerance_(tolerance),
        budget_(budget),
        growing_(edges_.size(), {}) {
    trapezoids_.reserve(edges_.size());
  }

  bool onSweepEvent(const HatchPoint2d& point, const SwLnStatus& status, const SwLnEvent&,
                    const SwLnEventQueue& queue) override {
    if (!reached_) reached_ = point.x;
    if (point.x - *reached_ <= tolerance_) return true;  // a thin strip goes with the next one

    intervals_.swap(earlier_);
    inside_.collect(status, intervals_);
    growIntervals();
    closeVanishedIntervals();
    reached_ = point.x;
    for (const SwLnEvent& event : queue.here) closeIntervalsAt(event.point);
    return budget_.visits.spend(static_cast<double>(status.size() + intervals_.size())) && !budget_.isSpent();
  }

  const std::vector<Trapezoid>& finish() {
    for (const InsideInterval& interval : intervals_) close(interval.lower);
    return trapezoids_;
  }

 private:
  static constexpr int32_t kClosed = -1;
  // The trapezoid that grows above an edge.
  struct Growing {
    int32_t upper = kClosed;
    uint32_t lastStrip = 0;
    double left = 0;
  };

  void growIntervals() {
    ++strip_;
    for (const InsideInterval& interval : intervals_) {
      Growing& growing = growing_[interval.lower];
      if (growing.upper != interval.upper) {
        close(interval.lower);
        growing.upper = interval.upper;
        growing.left = *reached_;
      }
      growing.lastStrip = strip_;
    }
  }

  void closeVanishedIntervals() {
    for (const InsideInterval& interval : earlier_) {
      if (growing_[interval.lower].lastStrip != strip_) close(interval.lower);
    }
  }

  // Closes all trapezoids on whose right side this point lies, so that every corner of the boundary is a
  // corner of triangles too.
  void closeIntervalsAt(const HatchPoint2d& point) {
    size_t i = countLeading(intervals_, 0, [&](const InsideInterval& interval) {
      return edges_[interval.upper].at(point.x) + tolerance_ < point.y;
    });
    for (; i < intervals_.size() && edges_[intervals_[i].lower].at(point.x) - tolerance_ <= point.y; ++i) {
      if (!budget_.visits.spend()) return;
      close(intervals_[i].lower);
    }
  }

  void close(int32_t lower) {
    Growing& growing = growing_[lower];
    if (growing.upper == kClosed) return;
    trapezoids_.push_back({{lower, growing.upper}, growing.left, *reached_});
    budget_.pieces.spend();
    growing.upper = kClosed;
  }

  const std::vector<SwLnEdge>& edges_;
  InsideIntervals inside_;
  const double tolerance_;
  HatchBudget& budget_;

  std::optional<double> reached_;  // the right side of all growing trapezoids
  uint32_t strip_ = 0;
  std::vector<InsideInterval> intervals_, earlier_;
  Scratch<Growing> growing_;
  Scratch<Trapezoid> trapezoids_;
};

// A line with vertical pieces of the boundary, and the triangle edges that lie on it.
struct VerticalGroup {
  double x;
  std::vector<int32_t> edges;
};

// Makes triangles of trapezoids.
class ShellWriter {
 public:
  ShellWriter(HatchShellData& shell, std::vector<double> verticals, double tolerance)
      : shell_(shell), tolerance_(tolerance) {
    std::sort(verticals.begin(), verticals.end());
    for (const double x : verticals) {
      if (groups_.empty() || x - groups_.back().x > tolerance) groups_.push_back({x, {}});
    }
  }

  void emitTrapezoid(const SwLnEdge& lower, const SwLnEdge& upper, double left, double right) {
    const double lowerLeft = lower.at(left), upperLeft = upper.at(left);
    const double lowerRight = lower.at(right), upperRight = upper.at(right);
    const bool isLeftOpen = upperLeft - lowerLeft > tolerance_;
    const bool isRightOpen = upperRight - lowerRight > tolerance_;
    if (!isLeftOpen && !isRightOpen) return;

    const int ll = shell_.addVertex(left, lowerLeft),
              ul = isLeftOpen ? shell_.addVertex(left, upperLeft) : ll;
    const int lr = shell_.addVertex(right, lowerRight);
    if (isLeftOpen) {
      noteVerticalSide(left, 0);
      shell_.addTriangle(ll, ul, lr, false, !isRightOpen, true);
    }
    if (isRightOpen) {
      noteVerticalSide(right, 2);
      shell_.addTriangle(lr, ul, shell_.addVertex(right, upperRight), !isLeftOpen, true, false);
    }
  }

  void showVerticalBoundary() {
    for (const VerticalGroup& group : groups_) markVerticalBoundaryEdges(shell_, group.edges);
  }

 private:
  // Notes a vertical edge of the triangle that is added next, if a vertical piece of the boundary lies on its
  // line.
  void noteVerticalSide(double x, size_t side) {
    const size_t i =
        countLeading(groups_, 0, [&](const VerticalGroup& group) { return x - group.x > tolerance_; });
    if (i == groups_.size() || groups_[i].x - x > tolerance_) return;
    groups_[i].edges.push_back(static_cast<int32_t>(shell_.edgeVisibility.size() + side));
  }

  HatchShellData& shell_;
  const double tolerance_;
  std::vector<VerticalGroup> groups_;
};

}  // namespace

bool buildFillShell(const std::vector<HatchLineSeg2d>& segments, const std::vector<int>& loopIndices,
                    const std::vector<int>& loopFlags, IslandStyle style, bool solidFill,
                    HatchShellData& shell, const HatchTol& tolerance, HatchBudget& budget) {
  shell.clear();
  if (!solidFill) return true;
  std::vector<double> verticals;
  SwLnBoundary boundary = segmentsToSweepEdges(segments, loopIndices, tolerance, &verticals);
  EventCatcherImpl catcher(boundary, loopFlags, style, tolerance.equalPoint(), budget);
  if (!runSweepLine(catcher, boundary.edges, tolerance, budget)) return false;

  const std::vector<Trapezoid>& trapezoids = catcher.finish();
  const size_t splits = 2 * verticals.size();
  shell.reserve(4 * trapezoids.size() + splits, 2 * trapezoids.size() + splits);
  ShellWriter writer(shell, std::move(verticals), tolerance.equalPoint());
  for (const Trapezoid& trapezoid : trapezoids) {
    writer.emitTrapezoid(boundary.edges[trapezoid.edges.lower], boundary.edges[trapezoid.edges.upper],
                         trapezoid.left, trapezoid.right);
  }
  writer.showVerticalBoundary();
  return true;
}

}  // namespace QvCodeHatch
