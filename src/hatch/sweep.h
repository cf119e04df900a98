#pragma once

#include <span>

#include "hatch/scratch.h"
#include "hatch/types.h"

// A vertical line that moves from left to right over straight edges and knows which of them it cuts, from the
// bottom to the top.
namespace QvCodeHatch {

struct SwLnEdge {
  double xLow, yLow, xHigh, yHigh;  // the left and the right end
  double slope;                     // infinite for an edge that takes no part

  // Level beyond the ends.
  double at(double x) const { return x >= xHigh ? yHigh : x <= xLow ? yLow : yLow + (x - xLow) * slope; }
};

// The segments of a boundary that aren't vertical, each with the index of its loop.
struct SwLnBoundary {
  Scratch<SwLnEdge> edges;
  Scratch<int> loops;
};

// A segment narrower than the tolerance counts as vertical, and its neighbours are drawn together.
// `verticals`, when given, gets the abscissae of all those.
SwLnBoundary segmentsToSweepEdges(const std::vector<HatchLineSeg2d>& segments,
                                  const std::vector<int>& loopIndices, const HatchTol& tolerance,
                                  std::vector<double>* verticals = nullptr);

enum class SwLnEventKind : int32_t { kStart = 0, kEnd = 1, kCrossing = 2 };

// What happens at one point.
struct SwLnEvent {
  struct Entry {
    double y;
    int32_t edge;
    SwLnEventKind kind;
  };

  HatchPoint2d point;
  std::span<Entry> entries;
};

// What a catcher sees of the events to come.
struct SwLnEventQueue {
  std::vector<SwLnEvent> here;  // all at the present abscissa, from the bottom
  bool isLastAbscissa = false;
};

// Indices of the edges that the line cuts, from the bottom.
using SwLnStatus = std::vector<int32_t>;

class SwLnEventCatcher {
 public:
  virtual ~SwLnEventCatcher() = default;
  // The status is that of the strip which ends at the event's abscissa: its edges span the strip and don't
  // cross in it. False ends the sweep.
  virtual bool onSweepEvent(const HatchPoint2d& point, const SwLnStatus& status, const SwLnEvent& event,
                            const SwLnEventQueue& queue) = 0;
};

// Tells the catcher of every end point and every crossing, by ascending x and then y. Abscissae within a
// tenth of the tolerance become one, also in `edges`. False when the catcher or the budget ended the sweep.
bool runSweepLine(SwLnEventCatcher& catcher, std::vector<SwLnEdge>& edges, const HatchTol& tolerance,
                  HatchBudget& budget);

// How many elements at the front pass a test. Unlike the standard searches it may be given a test with a
// tolerance, by which the elements are only nearly in order.
template <class T, class Test>
size_t countLeading(const std::vector<T>& elements, size_t atLeast, Test test) {
  size_t low = atLeast, high = elements.size();
  while (low < high) {
    const size_t middle = (low + high) / 2;
    if (test(elements[middle])) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

}  // namespace QvCodeHatch
