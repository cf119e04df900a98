#include "hatch/vertical_edges.h"

#include <tuple>

namespace QvCodeHatch {
namespace {

// The corner of the edge's triangle that comes so many after the one where the edge starts, and the
// visibility of the edge that starts there.
int32_t& corner(HatchShellData& shell, size_t edge, size_t after) {
  return shell.faces[edge / 3 * 4 + 1 + (edge + after) % 3];
}
uint32_t& visibility(HatchShellData& shell, size_t edge, size_t after = 0) {
  return shell.edgeVisibility[edge / 3 * 3 + (edge + after) % 3];
}

// Moves the start (0) or the end (1) of an edge along it. The triangle's other edge at that corner turns, and
// then lies inside the fill.
void shorten(HatchShellData& shell, size_t edge, size_t end, int32_t vertex, bool visible) {
  corner(shell, edge, end) = vertex;
  visibility(shell, edge) = visible;
  visibility(shell, edge, end == 0 ? 2 : 1) = false;
}

// An end of an edge, on the vertical line.
struct LineRecord {
  double y;
  bool isEnd;
  int32_t edge;
};

std::vector<LineRecord> sortedEnds(HatchShellData& shell, const std::vector<int32_t>& edges) {
  std::vector<LineRecord> records;
  records.reserve(2 * edges.size());
  for (const int32_t edge : edges) {
    const double a = shell.vertices[corner(shell, edge, 0)].y, b = shell.vertices[corner(shell, edge, 1)].y;
    records.push_back({std::min(a, b), false, edge});
    records.push_back({std::max(a, b), true, edge});
  }
  std::sort(records.begin(), records.end(), [](const LineRecord& a, const LineRecord& b) {
    return std::tie(a.y, a.isEnd, a.edge) < std::tie(b.y, b.isEnd, b.edge);
  });
  return records;
}

}  // namespace

void markVerticalBoundaryEdges(HatchShellData& shell, const std::vector<int32_t>& edges) {
  int32_t openCount = 0;
  int32_t open = 0;  // the exclusive or of all open edges: the edge itself while there is just one
  double from = 0;
  for (const LineRecord& record : sortedEnds(shell, edges)) {
    if (openCount == 1 && record.y > from) {
      const bool wasVisible = visibility(shell, open);
      splitVerticalTriangleEdge(shell, open, from, wasVisible, true);
      splitVerticalTriangleEdge(shell, open, record.y, true, wasVisible);
    }
    openCount += record.isEnd ? -1 : 1;
    open ^= record.edge;
    from = record.y;
  }
}

void splitVerticalTriangleEdge(HatchShellData& shell, int32_t edge, double y, bool visibleBelow,
                               bool visibleAbove) {
  const HatchPoint3d a = shell.vertices[corner(shell, edge, 0)], b = shell.vertices[corner(shell, edge, 1)];
  if (y == a.y || y == b.y) {
    visibility(shell, edge) = y == std::min(a.y, b.y) ? visibleAbove : visibleBelow;
    return;
  }
  const int32_t vertex = shell.addVertex({a.x, y, a.z});
  const size_t first = edge / 3 * 3, copy = shell.edgeVisibility.size() + edge % 3;
  shell.addTriangle(corner(shell, first, 0), corner(shell, first, 1), corner(shell, first, 2),
                    visibility(shell, first, 0), visibility(shell, first, 1), visibility(shell, first, 2));
  const size_t lowerEnd = a.y < b.y ? 0 : 1;
  shorten(shell, copy, 1 - lowerEnd, vertex, visibleBelow);
  shorten(shell, edge, lowerEnd, vertex, visibleAbove);
}

}  // namespace QvCodeHatch
