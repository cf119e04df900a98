#pragma once

#include "hatch/types.h"

// Which of the vertical triangle edges of a fill lie on its boundary. An edge is named by its index in the
// shell's `edgeVisibility`.
namespace QvCodeHatch {

// The edges lie on one vertical line. Shows the stretches that just one of them covers, since there the fill
// lies on one side only.
void markVerticalBoundaryEdges(HatchShellData& shell, const std::vector<int32_t>& edges);

// Cuts the triangle in two unless `y` is an end of the edge. Afterwards `edge` names the part above.
void splitVerticalTriangleEdge(HatchShellData& shell, int32_t edge, double y, bool visibleBelow,
                               bool visibleAbove);

}  // namespace QvCodeHatch
