#pragma once

#include <span>

#include "hatch/scratch.h"
#include "hatch/types.h"

// The sweep behind fills and patterns: a vertical line that moves from left to right over the edges of a
// boundary, and knows which of them it cuts, from the bottom to the top.
//
// It stops wherever an edge begins, ends or crosses another. Between two stops lies a strip, in which all
// edges run from side to side and none crosses another. So a strip is known by the list of its edges:
//
//           :          :          :
//       e3  +----------:----------:-----
//           |          :      __--|
//           |          :  __--  e2|       The hatch lies between e0 and e3. It has a hole between e1 and e2.
//           |          <--        |       First strip: e0 e3, inside between e0 and e3.
//           |          :  --__  e1|       Second strip: e0 e1 e2 e3, inside between e0 and e1 and between
//           |          :      --__|       e2 and e3.
//       e0  +----------:----------:-----
//           :          :          :
//
// A hatch is computed in these steps:
//
//  1. The loops become straight segments, and `segmentsToSweepEdges` makes edges of those that aren't
//     vertical.
//  2. `runSweepLine` moves the line, and hands each strip to a catcher.
//  3. The catcher asks `InsideIntervals` (inside_intervals.h) which parts of the strip are to be hatched.
//  4. For a fill (fill_evaluator.h, fill_shell.h) each part is a trapezoid, which grows over the next strips
//     while its two edges stay. Two triangles are made of it, and vertical_edges.h finds the vertical pieces
//     of their outline.
//  5. For a pattern (dashed_evaluator.h) there is one sweep for each family of lines, with the boundary
//     turned so that the lines run upwards (line_family.h). The catcher in strokes.h cuts them by the parts
//     of each strip, and the evaluator lays the dashes along what is left.
namespace QvCodeHatch {

// A segment of the boundary that isn't vertical.
struct SwLnEdge {
  double xLow, yLow, xHigh, yHigh;  // the left and the right end
  double slope;                     // infinite for an edge that takes no part

  // The height of the edge at `x`; beyond an end, that of the end.
  double at(double x) const { return x >= xHigh ? yHigh : x <= xLow ? yLow : yLow + (x - xLow) * slope; }
};

// The edges of a boundary, each with the index of its loop.
struct SwLnBoundary {
  Scratch<SwLnEdge> edges;
  Scratch<int> loops;
};

// Makes edges of the segments, which come loop after loop. One that is narrower than the tolerance counts as
// vertical: it becomes no edge, and its neighbours are drawn together. `verticals`, when given, gets the
// abscissae of all vertical ones.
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

// What else a catcher may want to know when it is told of an event.
struct SwLnEventQueue {
  std::vector<SwLnEvent> here;  // all events at the present abscissa, from the bottom
  bool isLastAbscissa = false;
};

// Indices of the edges that the line cuts, from the bottom.
using SwLnStatus = std::vector<int32_t>;

// Whoever uses the sweep is told of its events here.
class SwLnEventCatcher {
 public:
  virtual ~SwLnEventCatcher() = default;
  // Called for each event. `status` is that of the strip which ends at the event's abscissa. False ends the
  // sweep.
  virtual bool onSweepEvent(const HatchPoint2d& point, const SwLnStatus& status, const SwLnEvent& event,
                            const SwLnEventQueue& queue) = 0;
};

// Tells the catcher of every end point and every crossing, by ascending x and then y. Abscissae within a
// tenth of the tolerance become one, also in `edges`. False when the catcher or the budget ended the sweep.
bool runSweepLine(SwLnEventCatcher& catcher, std::vector<SwLnEdge>& edges, const HatchTol& tolerance,
                  HatchBudget& budget);

// How many elements from the first on pass a test; `atLeast` are known to. Unlike the standard searches this
// may be given a test with a tolerance, by which the elements are only nearly in order.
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
