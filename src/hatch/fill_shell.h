#pragma once

#include "hatch/types.h"

namespace QvCodeHatch {

// Covers the inside of a boundary with clockwise triangles, two for each trapezoid between a pair of edges.
// The shell is left empty without `solidFill`, and when the budget runs out: the answer is false then.
bool buildFillShell(const std::vector<HatchLineSeg2d>& segments, const std::vector<int>& loopIndices,
                    const std::vector<int>& loopFlags, IslandStyle style, bool solidFill,
                    HatchShellData& shell, const HatchTol& tolerance, HatchBudget& budget);

}  // namespace QvCodeHatch
