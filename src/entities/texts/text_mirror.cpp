/*
 * Reflects texts in a line and turns them so that they still read forward. A line without a
 * direction leaves the text as it is. For a single-line text the new angle is set first, then its
 * box is measured again and the text is moved by what separates the two middles, so this order
 * matters. A multiline text isn't measured: its location and direction are reflected and its
 * attachment changes sides.
 */
#include "entities/texts/text_mirror.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "geometry/figures/arc_angles.h"

namespace {

class MirrorLine {
 public:
  MirrorLine(const KyGePoint3d& first, const KyGePoint3d& second)
      : point_(first), across_((second - first).perpVector()) {
    constexpr double kSamePoint = 1e-11;
    // `image` takes away twice the part along `across_`, which is right just for a vector of
    // length 1.
    exists_ = across_.normalizeGetLength(kSamePoint) > 0;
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

std::optional<KyGePoint3d> middleOf(const KyDbText& text) {
  KyDbExtents box;
  if (text.getGeomExtents(box, false) != Kyad::eOk) return std::nullopt;
  return box.minPoint() + (box.maxPoint() - box.minPoint()) / 2;
}

}  // namespace

// The text is turned about its position, and then moved until its box has its middle where it belongs.
void mirrorTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbText* text) {
  const MirrorLine line(first, second);
  if (!line.exists()) return;
  const std::optional<KyGePoint3d> middle = middleOf(*text);
  const KyGePoint3d position = text->position(), alignment = text->alignmentPoint();
  const bool hasAlignment = !text->getKyDbTextImp()->standsAtPosition();

  // The angle at which a text is seen: one whose normal points down runs the other way.
  const auto seen = [liesOver = text->normal().z < 0](double angle) {
    return liesOver ? std::numbers::pi - angle : angle;
  };
  const double oldAngle = inFirstTurn(text->rotation());
  double angle = seen(angleOf(line.image(unitAt(seen(oldAngle)))));
  // For a vertical line and a text at 30 degrees the image runs at 150; the cosines differ in
  // sign, so half a turn makes it 330.
  if (std::cos(angle) * std::cos(oldAngle) < 0) angle += std::numbers::pi;
  text->setRotation(inFirstTurn(angle));

  KyGeVector3d arm = alignment - position;
  text->setAlignmentPoint(position + arm.rotateBy(angle - oldAngle, KyGeVector3d::kZAxis));
  const std::optional<KyGePoint3d> turned = middle ? middleOf(*text) : std::nullopt;
  const KyGeVector3d way = turned ? line.image(*middle) - *turned : KyGeVector3d();
  // Without a box both points are simply reflected, each by itself.
  text->setPosition(turned ? position + way : line.image(position));
  const KyGePoint3d mirrored = turned ? text->alignmentPoint() + way : line.image(alignment);
  text->setAlignmentPoint(hasAlignment ? mirrored : KyGePoint3d());
}

int32_t attachmentAcross(int32_t attachment) {
  // Attachments count in rows of three: 1 becomes 3, 3 becomes 1 and 2 stays.
  return attachment + (attachment % 3 == 0 ? -2 : attachment % 3 == 1 ? 2 : 0);
}

void mirrorMTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbMText* text) {
  const MirrorLine line(first, second);
  if (!line.exists()) return;
  KyGeVector3d direction = line.image(text->direction());
  int32_t attachment = text->attachment();
  if (line.isSteep()) {
    attachment = attachmentAcross(attachment);
    direction.negate();
  } else {
    // A flatter line swaps top and bottom instead, which lie two rows, so six numbers, apart.
    attachment += attachment < KyDbMText::kMiddleLeft ? 6 : attachment > KyDbMText::kMiddleRight ? -6 : 0;
  }
  text->setLocation(line.image(text->location()));
  text->setRotation(angleOf(direction));
  text->setAttachment(static_cast<KyDbMText::AttachmentPoint>(attachment));
}
