#pragma once

#include "hatch/types.h"

namespace QvCodeHatch {

// Covers the inside of a boundary with clockwise triangles: two for each trapezoid between a pair of edges.
// `loopIndices` has the loop of each segment, `loopFlags` the flags of each loop. Without `solidFill` the
// shell is left empty. False when the budget ran out; the shell is empty then too.
bool buildFillShell(const std::vector<HatchLineSeg2d>& segments, const std::vector<int>& loopIndices,
                    const std::vector<int>& loopFlags, IslandStyle style, bool solidFill,
                    HatchShellData& shell, const HatchTol& tolerance, HatchBudget& budget);

}  // namespace QvCodeHatch
