#pragma once

#include "hatch/pattern_line.h"

// The pattern of a hatch as plain segments, for `explode`. It crosses each line with the boundary, without
// the sweep by which the display draws patterns.

using HatchPolyline = std::vector<KyGePoint2d>;

// A loop of a hatch as a closed ring of points.
struct KyDbHatchTessLoop {
  HatchPolyline points;
  bool leads = false;
};

// What generating may cost, and how it went.
struct HatchExplodeLimits {
  QvCodeHatch::HatchBudget budget = QvCodeHatch::HatchBudget::standard();
  // Whether lines or dashes are missing: there are at most 50,001 lines of a family, 100 lengths in a dash
  // list and 80,001 segments in all.
  bool isCutShort = false;
};

// Makes the segments of all families in `definitions`. The lines are cut by the even-odd rule against
// `pieces`, open polylines that together close the loops. Text boxes, closed rings, are taken out.
// (x1, y1) and (x2, y2) are the corners of a box around it all. A dot is a segment without length. With
// `transform`, points are taken at `elevation` and transformed; with `cross`, each family comes a second
// time, turned by a quarter.
//
// True when a family was made to its end. Without loops, or with a flat box, `segments` is left untouched;
// otherwise it is replaced.
bool generateHatchPatternLines(const std::vector<KyDbHatchTessLoop>& loops,
                               const std::vector<HatchPolyline>& pieces,
                               const std::vector<HatchPolyline>& textBoxes, double x1, double y1, double x2,
                               double y2, const std::vector<KyDbHatchPatternLine>& definitions,
                               std::vector<QvCodeHatch::HatchLineSeg2d>& segments,
                               const KyGeMatrix3d* transform, bool cross, double elevation,
                               HatchExplodeLimits* limits = nullptr);
