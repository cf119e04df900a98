#include "hatch/pattern_line.h"

namespace {

template <class Pair>
void narrow(const Pair& value, float& x, float& y) {
  x = static_cast<float>(value.x);
  y = static_cast<float>(value.y);
}

}  // namespace

KyDbHatchPatternLine KyDbHatchPatternLine::narrowed(const QvCodeHatch::HatchPatternLine& line) {
  KyDbHatchPatternLine stored{.angle = line.angle, .dashes = {line.dashes.begin(), line.dashes.end()}};
  narrow(line.base, stored.baseX, stored.baseY);
  narrow(line.offset, stored.offsetX, stored.offsetY);
  return stored;
}

QvCodeHatch::HatchPatternLine KyDbHatchPatternLine::widened() const {
  return {angle, {baseX, baseY}, {offsetX, offsetY}, {dashes.begin(), dashes.end()}};
}

void KyDbHatchPatternLine::scaleBy(float factor) {
  for (float* value : {&baseX, &baseY, &offsetX, &offsetY}) *value *= factor;
  for (float& dash : dashes) dash *= factor;
}

void KyDbHatchPatternLine::turnAndScale(float turn, float factor) {
  const KyGeVector2d offset = KyGeMatrix2d::rotation(turn) * KyGeVector2d(offsetX, offsetY) * factor;
  angle += turn;
  scaleBy(factor);
  narrow(offset, offsetX, offsetY);
}

void KyDbHatchPatternLine::transformBy(const KyGeMatrix2d& matrix) {
  narrow(matrix * KyGePoint2d(baseX, baseY), baseX, baseY);
  narrow(matrix * KyGeVector2d(offsetX, offsetY), offsetX, offsetY);
  const KyGeVector2d direction = matrix * KyGeVector2d(std::cos(angle), std::sin(angle));
  angle = direction.angle();
  for (float& dash : dashes) dash = static_cast<float>(dash * direction.length());
}
