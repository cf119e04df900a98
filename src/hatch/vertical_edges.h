#pragma once

#include "hatch/types.h"

// Says which of the vertical triangle edges of a fill lie on its boundary.
//
// The sweep knows no vertical segments, so the trapezoids of a fill don't tell whether their left and right
// sides are boundary or lie inside. But where the fill lies on both sides of a vertical line, two triangle
// edges cover each other; at the boundary there is only one. An edge is named by its index in the shell's
// `edgeVisibility`.
namespace QvCodeHatch {

// Makes visible what just one of the edges covers. They all lie on one vertical line.
void markVerticalBoundaryEdges(HatchShellData& shell, const std::vector<int32_t>& edges);

// Cuts a triangle in two, so that its vertical edge is visible below `y` and above it as told. Afterwards
// `edge` names the part above. When `y` is an end of the edge, the triangle stays whole.
void splitVerticalTriangleEdge(HatchShellData& shell, int32_t edge, double y, bool visibleBelow,
                               bool visibleAbove);

}  // namespace QvCodeHatch
