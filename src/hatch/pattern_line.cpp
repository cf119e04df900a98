/*
 * Changes the numbers of a pattern line family in place when it is scaled, turned or mapped by a
 * matrix.
 */
#include "hatch/pattern_line.h"

void KyDbHatchPatternLine::scaleBy(double factor) {
  for (double* value : {&base.x, &base.y, &offset.x, &offset.y}) *value *= factor;
  for (double& dash : dashes) dash *= factor;
}

void KyDbHatchPatternLine::turnAndScale(double turn, double factor) {
  const KyGeVector2d turned = KyGeMatrix2d::rotation(turn) * KyGeVector2d(offset.x, offset.y);
  angle += turn;
  offset = {turned.x, turned.y};
  scaleBy(factor);
}

void KyDbHatchPatternLine::transformBy(const KyGeMatrix2d& matrix) {
  const KyGePoint2d movedBase = matrix * KyGePoint2d(base.x, base.y);
  const KyGeVector2d turned = matrix * KyGeVector2d(offset.x, offset.y);
  // The mapped unit vector gives the new angle and the stretch of the dashes: when x is doubled,
  // dashes at angle 0 double and those of upright lines stay.
  const KyGeVector2d direction = matrix * KyGeVector2d(std::cos(angle), std::sin(angle));
  angle = direction.angle();
  base = {movedBase.x, movedBase.y};
  offset = {turned.x, turned.y};
  for (double& dash : dashes) dash *= direction.length();
}
