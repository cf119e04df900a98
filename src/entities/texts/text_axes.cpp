#include "entities/texts/text_axes.h"

#include <cmath>
#include <numbers>

#include "database/objects/entity.h"

namespace {

constexpr double kPi = std::numbers::pi;
// Angles and factors that differ by no more are the same but for rounding.
constexpr double kRounding = 1e-9;

}  // namespace

KyGeMatrix2d planeOfText(const KyGeVector3d& normal, const KyGePoint2d& base) {
  if (normal.x == 0 && normal.y == 0 && normal.z == 1) return {};
  KyGeMatrix2d plane = KyGeMatrix3d::planeToWorld(normal).convertToLocalXYPlane();
  return plane.setTranslation(base - plane * base);
}

float turnedBy(float angle, double turn) { return static_cast<float>(std::fmod(angle + turn, 2 * kPi)); }

QvTextAxes::QvTextAxes(double rotation, const KyGeMatrix2d& matrix)
    : before_(std::cos(rotation), std::sin(rotation)) {
  const KyGeVector2d base = matrix * before_, up = matrix * before_.perpVector();
  length = base.length();
  if (!(length > 0)) return;
  along = base / length;
  const double rise = along.crossProduct(up);
  upsideDown = rise < 0;
  height = std::abs(rise);
  slant = up.dotProduct(along);
  // A turn by no more than rounding is none, and not a whole one.
  turn = std::atan2(before_.crossProduct(along), before_.dotProduct(along));
  if (turn < -kRounding) turn += 2 * kPi;
}

QvTextAxes QvTextAxes::ofPlaced(KyDbEntityImp& text, double rotation, const KyGeMatrix2d& matrix,
                                bool liesOver) {
  const KyGeMatrix2d shown = kgeMatrixProduct2d(matrix, planeOfText(text.normal()));
  text.setNormal({0, 0, liesOver ? -1.0 : 1.0});
  // The plane of a normal that points straight up or down is its own inverse.
  return {rotation, kgeMatrixProduct2d(planeOfText(text.normal()), shown)};
}

bool QvTextAxes::areSlanted() const { return std::abs(slant) > kRounding * height; }

bool QvTextAxes::keepShape() const {
  return !areMirrored() && !areSlanted() && std::abs(length - height) <= kRounding * height;
}

void QvTextAxes::reverse() {
  along = -along;
  slant = -slant;
  backward = !backward;
  upsideDown = !upsideDown;
  turn += turn < kPi - kRounding ? kPi : -kPi;
}

bool QvTextAxes::areReadBackward() const {
  return along.x < -kRounding || (along.x <= kRounding && along.y < 0);
}
