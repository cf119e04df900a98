#include "entities/texts/text_mirror.h"

#include <cmath>
#include <memory>
#include <numbers>

#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "geometry/figures/arc_angles.h"

namespace {

constexpr double kNoLength = 1e-11;

class MirrorLine {
 public:
  MirrorLine(const KyGePoint3d& first, const KyGePoint3d& second)
      : point_(first), across_((second - first).perpVector()) {
    exists_ = across_.normalizeGetLength(kNoLength) > 0;
  }

  bool exists() const { return exists_; }
  bool isSteep() const { return std::abs(across_.x) > std::abs(across_.y); }
  KyGeVector3d image(const KyGeVector3d& v) const { return v - across_ * (2 * v.dotProduct(across_)); }
  KyGePoint3d image(const KyGePoint3d& point) const { return point_ + image(point - point_); }

 private:
  KyGePoint3d point_;
  KyGeVector3d across_;
  bool exists_;
};

double inFirstTurn(double angle) {
  QvT::normalizeAngle(angle);
  return angle;
}

KyGeVector3d unitAt(double angle) { return {std::cos(angle), std::sin(angle), 0}; }
double angleOf(const KyGeVector3d& v) { return KyGeVector2d(v.x, v.y).angle(); }

bool measureUnturned(const KyDbText& text, KyGeVector3d& size) {
  const std::unique_ptr<KyDbText> copy(static_cast<KyDbText*>(text.clone()));
  if (!copy) return false;
  copy->setRotation(0);
  KyDbExtents box;
  if (copy->getGeomExtents(box, false) != Kyad::eOk) return false;
  size = box.maxPoint() - box.minPoint();
  return true;
}

// In widths along the text: how far the alignment point moves when the text is turned round.
double endShift(KyDb::TextHorzMode mode) {
  if (mode == KyDb::kTextLeft) return -1;
  return mode == KyDb::kTextRight || mode == KyDb::kTextAlign || mode == KyDb::kTextFit ? 1 : 0;
}

}  // namespace

void mirrorTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbText* text) {
  const MirrorLine line(first, second);
  KyGeVector3d size;
  if (!line.exists() || !measureUnturned(*text, size)) return;

  const double oldAngle = inFirstTurn(text->rotation());
  double angle = angleOf(line.image(unitAt(oldAngle)));
  const bool turnsRound = std::cos(angle) * std::cos(oldAngle) < 0;
  if (turnsRound) angle = inFirstTurn(angle + std::numbers::pi);

  KyGePoint3d position = line.image(text->position()), alignment = line.image(text->alignmentPoint());
  if (turnsRound) {
    const KyGeVector3d along = unitAt(angle) * (text->isMirroredInY() ? -size.x : size.x);
    position -= along;
    alignment += along * endShift(text->horizontalMode());
  } else {
    const KyGeVector3d up = unitAt(angle).perpVector();
    const double rise = (text->alignmentPoint() - text->position()).dotProduct(unitAt(oldAngle).perpVector());
    position -= up * size.y;
    alignment += up * (2 * rise - size.y);
  }
  text->setAlignmentPoint(text->getKyDbTextImp()->standsAtPosition() ? KyGePoint3d() : alignment);
  text->setPosition(position);
  text->setRotation(angle);
}

void mirrorMTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbMText* text) {
  const MirrorLine line(first, second);
  if (!line.exists()) return;
  KyGeVector3d direction = line.image(text->direction());
  int32_t attachment = text->attachment();
  if (line.isSteep()) {
    attachment += attachment % 3 == 0 ? -2 : attachment % 3 == 1 ? 2 : 0;
    direction.negate();
  } else {
    attachment += attachment < KyDbMText::kMiddleLeft ? 6 : attachment > KyDbMText::kMiddleRight ? -6 : 0;
  }
  text->setLocation(line.image(text->location()));
  text->setRotation(angleOf(direction));
  text->setAttachment(static_cast<KyDbMText::AttachmentPoint>(attachment));
}
