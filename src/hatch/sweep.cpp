#include "hatch/sweep.h"

#include <limits>
#include <queue>
#include <tuple>
#include <utility>

namespace QvCodeHatch {
namespace {

using Entry = SwLnEvent::Entry;
using enum SwLnEventKind;

constexpr int32_t kNone = -1;
// An event with more entries than this may start a stack of equal edges.
constexpr size_t kCrowdedEvent = 10;

// How two edges lie to each other, judged by the gaps between them at both ends of the stretch that they
// share. So a pair changes places once at most, at one abscissa, however the numbers were rounded, and
// exchanging neighbours that are out of order always comes to an end.
class EdgePair {
 public:
  EdgePair(const SwLnEdge& lower, const SwLnEdge& upper, double tolerance) {
    const auto gapAt = [&](double x) {
      const double gap = upper.at(x) - lower.at(x);
      return std::abs(gap) <= tolerance ? 0 : gap;
    };
    from_ = std::max(lower.xLow, upper.xLow);
    to_ = std::min(lower.xHigh, upper.xHigh);
    left_ = gapAt(from_);
    right_ = gapAt(to_);
  }

  bool crosses() const { return (left_ > 0 && right_ < 0) || (left_ < 0 && right_ > 0); }
  double crossing() const { return from_ + (to_ - from_) * (left_ / (left_ - right_)); }
  // Just right of `x`. Edges that lie on each other are in order either way.
  bool isOutOfOrder(double x) const {
    return (!crosses() ? left_ + right_ : x < crossing() ? left_ : right_) < 0;
  }

 private:
  double from_, to_, left_, right_;
};

// Where two edges will cross that are neighbours now.
struct SwLnCrossing {
  double x;
  int32_t lower, upper;

  bool operator>(const SwLnCrossing& other) const {
    return std::tie(x, lower) > std::tie(other.x, other.lower);
  }
};

// Runs the line over the edges. At each abscissa where anything happens it
//
//  1. gathers all ends and crossings there (`gatherEvents`), and tells the catcher;
//  2. takes out the edges that end there and puts in those that start (`process`, `rebuildStatus`);
//  3. exchanges neighbours that are out of order, and notes where new neighbours will cross
//     (`repairSweepStatus`).
//
// The catchers walk the whole status anyway. So it is a plain vector, and all events at one abscissa change
// it together.
class Sweep {
 public:
  Sweep(std::vector<SwLnEdge>& edges, double tolerance, HatchBudget& budget)
      : edges_(edges),
        tolerance_(tolerance),
        eventTolerance_(tolerance / 10),
        budget_(budget),
        places_(edges.size(), kNone) {}

  bool run(SwLnEventCatcher& catcher) {
    buildSweepEvents();
    snapEventAbscissae();
    while (nextEnd_ < ends_.size()) {
      gatherEvents();
      for (const SwLnEvent& event : queue_.here) {
        if (!catcher.onSweepEvent(event.point, status_, event, queue_)) return false;
      }
      for (const SwLnEvent& event : queue_.here) process(event);
      if (!rebuildStatus() || !repairSweepStatus()) return false;
    }
    return true;
  }

 private:
  // An end of an edge, to come.
  struct End {
    double x;
    int32_t edge;
    SwLnEventKind kind;
  };

  void buildSweepEvents() {
    ends_.reserve(2 * edges_.size());
    for (int32_t i = 0; i < std::ssize(edges_); ++i) {
      const SwLnEdge& edge = edges_[i];
      if (!std::isfinite(edge.slope + edge.xLow + edge.xHigh + edge.yLow + edge.yHigh)) continue;
      ends_.push_back({edge.xLow, i, kStart});
      ends_.push_back({edge.xHigh, i, kEnd});
    }
    // The edges of a boundary come in long runs that rise or fall. Merging is quickest at these.
    std::stable_sort(ends_.begin(), ends_.end(), [](const End& a, const End& b) { return a.x < b.x; });
  }

  // Makes ends one abscissa that are hardly apart, also in the edges.
  void snapEventAbscissae() {
    for (size_t i = 1; i < ends_.size(); ++i) {
      End& end = ends_[i];
      if (end.x == ends_[i - 1].x || end.x - ends_[i - 1].x > eventTolerance_) continue;
      end.x = ends_[i - 1].x;
      (end.kind == kStart ? edges_[end.edge].xLow : edges_[end.edge].xHigh) = end.x;
    }
  }

  // Whether both edges are still neighbours. If not, the crossing is queued again when they meet.
  bool isStillDue(const SwLnCrossing& crossing) const {
    return places_[crossing.lower] != kNone && places_[crossing.upper] == places_[crossing.lower] + 1;
  }

  void gatherEvents() {
    while (!crossings_.empty() && !isStillDue(crossings_.top())) crossings_.pop();
    x_ = ends_[nextEnd_].x;
    if (!crossings_.empty() && crossings_.top().x + eventTolerance_ < x_) x_ = crossings_.top().x;

    entries_.clear();
    for (; nextEnd_ < ends_.size() && ends_[nextEnd_].x == x_; ++nextEnd_) {
      const End& end = ends_[nextEnd_];
      entries_.push_back(
          {end.kind == kStart ? edges_[end.edge].yLow : edges_[end.edge].yHigh, end.edge, end.kind});
    }
    gatherCrossings();
    groupEntriesByPoint();
    queue_.isLastAbscissa = nextEnd_ == ends_.size();
  }

  void gatherCrossings() {
    for (int32_t last = kNone; !crossings_.empty() && crossings_.top().x <= justRight(); crossings_.pop()) {
      const SwLnCrossing& crossing = crossings_.top();
      if (!isStillDue(crossing) || crossing.lower == last) continue;
      last = crossing.lower;
      const SwLnEdge &lower = edges_[crossing.lower], &upper = edges_[crossing.upper];
      const double y = (std::abs(lower.slope) < std::abs(upper.slope) ? lower : upper).at(x_);
      entries_.push_back({y, crossing.lower, kCrossing});
      entries_.push_back({y, crossing.upper, kCrossing});
    }
  }

  void groupEntriesByPoint() {
    std::sort(entries_.begin(), entries_.end(),
              [](const Entry& a, const Entry& b) { return std::tie(a.y, a.edge) < std::tie(b.y, b.edge); });
    queue_.here.clear();
    for (size_t first = 0, last = 0; first < entries_.size(); first = last) {
      ++last;
      while (last < entries_.size() && entries_[last].y - entries_[first].y <= eventTolerance_) ++last;
      queue_.here.push_back({{x_, entries_[first].y}, {&entries_[first], last - first}});
    }
  }

  // Crossings up to this abscissa count as passed.
  double justRight() const { return x_ + eventTolerance_; }

  void process(const SwLnEvent& event) {
    if (handOver(event)) return;
    const size_t firstNew = starting_.size();
    for (const Entry& entry : event.entries) {
      if (entry.kind == kCrossing) {
        unsettled_.push_back(entry.edge);
      } else if (entry.kind == kEnd) {
        remove(entry.edge);
      } else if (edges_[entry.edge].xHigh > x_) {
        starting_.push_back(entry.edge);
      }
    }
    if (event.entries.size() > kCrowdedEvent) thinCoincidentEdges(firstNew);
    std::sort(starting_.begin() + firstNew, starting_.end(), [&](int32_t a, int32_t b) {
      return std::tie(edges_[a].slope, a) < std::tie(edges_[b].slope, b);
    });
  }

  // At most vertices one edge ends and the next one starts. It takes the place of the other in the status,
  // without a search. False for any other event.
  bool handOver(const SwLnEvent& event) {
    if (event.entries.size() != 2) return false;
    const bool endsFirst = event.entries[0].kind == kEnd;
    const Entry &end = event.entries[endsFirst ? 0 : 1], &start = event.entries[endsFirst ? 1 : 0];
    if (end.kind != kEnd || start.kind != kStart) return false;
    if (places_[end.edge] == kNone || edges_[start.edge].xHigh <= x_) return false;
    put(start.edge, places_[end.edge]);
    places_[end.edge] = kNone;
    unsettled_.push_back(start.edge);
    return true;
  }

  // Leaves of each stack of equal edges one, or two if their number is even. That is enough to say what is
  // inside.
  void thinCoincidentEdges(size_t first) {
    std::sort(starting_.begin() + first, starting_.end(), [&](int32_t a, int32_t b) {
      return std::tie(edges_[a].xHigh, edges_[a].yHigh, a) < std::tie(edges_[b].xHigh, edges_[b].yHigh, b);
    });
    const auto endsAlike = [&](const SwLnEdge& a, const SwLnEdge& b) {
      return a.xHigh == b.xHigh && b.yHigh - a.yHigh <= eventTolerance_;
    };
    size_t kept = first;
    for (size_t last = first; first < starting_.size(); first = last) {
      while (last < starting_.size() && endsAlike(edges_[starting_[first]], edges_[starting_[last]])) ++last;
      starting_[kept++] = starting_[first];
      if ((last - first) % 2 == 0) starting_[kept++] = starting_[first + 1];
    }
    starting_.resize(kept);
  }

  void put(int32_t edge, size_t place) {
    status_[place] = edge;
    places_[edge] = static_cast<int32_t>(place);
  }

  // Takes an edge out of the status, which has a hole in its place until `closeHoles`.
  void remove(int32_t edge) {
    if (places_[edge] == kNone) return;
    firstHole_ = std::min<size_t>(firstHole_, places_[edge]);
    status_[places_[edge]] = kNone;
    places_[edge] = kNone;
  }

  bool rebuildStatus() {
    const size_t moved = closeHoles();
    return budget_.visits.spend(static_cast<double>(moved + insertStartingEdges()));
  }

  // Moves edges down into the holes, and answers how many.
  size_t closeHoles() {
    if (firstHole_ == kNoHole) return 0;
    size_t kept = firstHole_;
    bool followsHole = false;
    for (size_t place = firstHole_; place < status_.size(); ++place) {
      const int32_t edge = status_[place];
      if (edge != kNone) {
        if (followsHole) unsettled_.push_back(edge);
        put(edge, kept++);
      }
      followsHole = edge == kNone;
    }
    status_.resize(kept);
    return kept - std::exchange(firstHole_, kNoHole);
  }

  // Puts the new edges in, and answers how many edges it moved.
  size_t insertStartingEdges() {
    if (starting_.empty()) return 0;
    // Until it has one, the place of a new edge holds the number of old ones below it.
    size_t below = 0;
    for (const int32_t edge : starting_) {
      below = countLeading(status_, below,
                           [&](int32_t old) { return !pair(old, edge).isOutOfOrder(justRight()); });
      places_[edge] = static_cast<int32_t>(below);
      unsettled_.push_back(edge);
    }
    size_t from = status_.size(), to = from + starting_.size();
    status_.resize(to);
    for (; !starting_.empty(); starting_.pop_back()) {
      const size_t stay = places_[starting_.back()];
      while (from > stay) put(status_[--from], --to);
      put(starting_.back(), --to);
    }
    return status_.size() - to;
  }

  EdgePair pair(int32_t lower, int32_t upper) const { return {edges_[lower], edges_[upper], tolerance_}; }

  // Brings all neighbours into order. It looks at every edge that has new neighbours or is due to pass one.
  bool repairSweepStatus() {
    while (!unsettled_.empty()) {
      const int32_t place = places_[unsettled_.back()];
      unsettled_.pop_back();
      if (place == kNone) continue;
      const bool moved = (place > 0 && checkEdgePairCrossing(place - 1)) ||
                         (place + 1 < std::ssize(status_) && checkEdgePairCrossing(place));
      if (moved && !budget_.crossings.spend()) return false;
    }
    return true;
  }

  // Exchanges the edge at this place and the one above if they are out of order, and says whether it did.
  // Otherwise their crossing is queued, if they have one ahead.
  bool checkEdgePairCrossing(size_t place) {
    const int32_t lower = status_[place], upper = status_[place + 1];
    const EdgePair edges = pair(lower, upper);
    if (!edges.isOutOfOrder(justRight())) {
      if (edges.crosses() && edges.crossing() > justRight())
        crossings_.push({edges.crossing(), lower, upper});
      return false;
    }
    put(upper, place);
    put(lower, place + 1);
    unsettled_.push_back(lower);
    unsettled_.push_back(upper);
    return true;
  }

  static constexpr size_t kNoHole = std::numeric_limits<size_t>::max();

  std::vector<SwLnEdge>& edges_;
  const double tolerance_, eventTolerance_;
  HatchBudget& budget_;

  Scratch<End> ends_;  // by ascending x
  size_t nextEnd_ = 0;
  std::priority_queue<SwLnCrossing, std::vector<SwLnCrossing>, std::greater<>> crossings_;

  double x_ = 0;
  std::vector<Entry> entries_;
  SwLnEventQueue queue_;

  SwLnStatus status_;
  Scratch<int32_t> places_;  // of each edge in the status
  size_t firstHole_ = kNoHole;
  std::vector<int32_t> starting_;   // new edges, from the bottom
  std::vector<int32_t> unsettled_;  // edges whose neighbours may be out of order
};

}  // namespace

SwLnBoundary segmentsToSweepEdges(const std::vector<HatchLineSeg2d>& segments,
                                  const std::vector<int>& loopIndices, const HatchTol& tolerance,
                                  std::vector<double>* verticals) {
  const double narrow = tolerance.equalPoint();
  const size_t count = std::min(segments.size(), loopIndices.size());
  SwLnBoundary boundary;
  std::vector<SwLnEdge>& edges = boundary.edges;
  edges.reserve(count);
  boundary.loops.reserve(count);

  bool bridges = false;  // the next edge begins where a narrow segment did that has no edge before it
  for (size_t i = 0; i < count; ++i) {
    HatchPoint2d left = segments[i].start, right = segments[i].end;
    if (std::exchange(bridges, false) && std::abs(left.x - segments[i - 1].start.x) < narrow) {
      left.x = segments[i - 1].start.x;
    }
    if (left.x > right.x) std::swap(left, right);
    const double width = right.x - left.x;
    if (width >= narrow && width > 0) {
      edges.push_back({left.x, left.y, right.x, right.y, (right.y - left.y) / width});
      boundary.loops.push_back(loopIndices[i]);
      continue;
    }
    double x = (left.x + right.x) / 2;
    if (width > 0 && edges.empty()) {
      bridges = i + 1 < count && loopIndices[i + 1] == loopIndices[i];
    } else if (width > 0 && loopIndices[i - 1] == loopIndices[i] &&
               std::abs(edges.back().xHigh - segments[i].end.x) < narrow) {
      x = edges.back().xHigh = segments[i].end.x;
    }
    if (verticals && std::isfinite(x)) verticals->push_back(x);
  }
  return boundary;
}

bool runSweepLine(SwLnEventCatcher& catcher, std::vector<SwLnEdge>& edges, const HatchTol& tolerance,
                  HatchBudget& budget) {
  return Sweep(edges, std::max(0.0, tolerance.equalPoint()), budget).run(catcher);
}

}  // namespace QvCodeHatch
