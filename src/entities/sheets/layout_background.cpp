/*
 * Fits a sheet of paper around a window and reports the box of the sheet.
 */
#include "entities/sheets/layout_background.h"

#include <algorithm>
#include <cmath>

void KyDbLayoutBackground::FitToWindow(double x1, double y1, double x2, double y2) {
  const auto factorFor = [](double printable, double side) {
    return QvT::IsZero(side, KyGe::kNoLength) ? HUGE_VAL : printable / side;
  };
  const double dx = x2 - x1, dy = y2 - y1;
  // The smaller factor wins, so both sides fit. The default paper has 269 by 174 between its
  // margins; a window of 538 by 174 gives 0.5 and 1, and dividing by 0.5 makes the sheet 594 wide.
  const double factor = std::min(factorFor(paper_.width - paper_.left - paper_.right, dx),
                                 factorFor(paper_.height - paper_.top - paper_.bottom, dy));
  if (!std::isfinite(dx + dy + factor) || factor <= 0) return;
  QvPaperData& p = paper_;
  for (double* length : {&p.width, &p.height, &p.left, &p.right, &p.top, &p.bottom}) *length /= factor;
  p.origin.x = x1 + dx / 2 - p.width / 2;
  p.origin.y = y1 + dy / 2 - p.height / 2;
}

Kyad::ErrorStatus KyDbLayoutBackground::getGeomExtents(KyDbExtents& extents, bool) const {
  const KyGePoint3d origin(paper_.origin.x, paper_.origin.y, 0);
  const KyGeVector3d diagonal(paper_.width, paper_.height, 0);
  return extents.set(origin - diagonal * 0.1, origin + diagonal * 1.1);
}
