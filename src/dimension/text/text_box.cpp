/*
 * Sizes a dimension's text and tests lines and segments against the box it stands in.
 * `measureText` gives the size, and a `TextBox` adds middle and angle. The tests turn points into
 * the box's own directions with `seenFrom`, where each side is a plain comparison against half a
 * width or height. Both segment functions first cut the endless line with `lineCrossesTextBox` and
 * then look at where the cut lies on the segment.
 */
#include "dimension/text/text_box.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "entities/texts/mtext.h"

namespace QvDim {

namespace {

// The vector in the box's own directions: along its text, and upwards.
KyGeVector2d seenFrom(const TextBox& box, const KyGeVector3d& vector) {
  const KyGeVector3d along = directionOf(box.angle);
  return {vector.dotProduct(along), vector.dotProduct(along.perpVector())};
}

}  // namespace

// Adds what both sides cast onto the line: a text 10 wide and 2 high reaches 10 at angle 0, but 2
// at a right angle.
double TextSize::widthAt(double angle) const {
  return std::abs(width * std::cos(angle)) + std::abs(height * std::sin(angle));
}

TextSize measureText(const QvStringA& contents, double height, KyDbObjectId style, double gap) {
  KyDbMText text;
  text.setAttachment(KyDbMText::kBottomLeft);
  text.setContents(contents);
  text.setTextHeight(height);
  text.setTextStyle(style);
  KyDbMTextImp& imp = *text.getKyDbMTextImp();
  imp.RecomputeMText(&text, 0, false);
  KyDbExtents box;
  const bool isMeasured = imp.getGeomExtents(box, style, 1, true, true) == Kyad::eOk;
  KyGeVector3d size = box.maxPoint() - box.minPoint();
  // The sum is finite only if both sides are, so one test covers both. A failed measurement leaves
  // just the gaps, twice the gap each way.
  if (!isMeasured || !std::isfinite(size.x + size.y)) size = {};
  return {size.x + 2 * std::abs(gap), size.y + 2 * std::abs(gap)};
}

std::array<KyGePoint3d, 4> TextBox::corners() const {
  const KyGeVector3d along = directionOf(angle);
  const KyGeVector3d right = along * (size.width / 2), up = along.perpVector() * (size.height / 2);
  return {center - right + up, center + right + up, center - right - up, center + right - up};
}

bool TextBox::contains(const KyGePoint3d& point) const {
  const KyGeVector2d place = seenFrom(*this, point - center);
  return std::abs(place.x) <= size.width / 2 && std::abs(place.y) <= size.height / 2;
}

// Cuts the line by the box's two pairs of sides in turn and keeps the stretch inside both. With a
// box 10 wide about the origin and a line from (-20, 0) along x, `middle` is 20 and `reach` 5, so
// it enters at 15 and leaves at 25.
std::optional<Segment> lineCrossesTextBox(const TextBox& box, const Segment& line) {
  const KyGeVector3d direction = (line.end - line.start).normal();
  const KyGeVector2d start = seenFrom(box, line.start - box.center), step = seenFrom(box, direction);
  const KyGeVector2d half(box.size.width / 2, box.size.height / 2);
  double enters = -std::numeric_limits<double>::infinity(), leaves = -enters;
  for (const int axis : {0, 1}) {
    // A line parallel to these sides never meets them, and dividing by its step would fail. It is
    // either outside for good or not limited by this pair.
    if (isZero(step[axis])) {
      if (std::abs(start[axis]) > half[axis] + kDimensionZero) return {};
      continue;
    }
    const double middle = -start[axis] / step[axis], reach = std::abs(half[axis] / step[axis]);
    enters = std::max(enters, middle - reach);
    leaves = std::min(leaves, middle + reach);
  }
  // `enters` is still infinite if both axes were skipped, as for a line without a direction. The
  // negated comparison also turns away NaN.
  if (!(enters <= leaves) || std::isinf(enters)) return {};
  return Segment{line.start + direction * enters, line.start + direction * leaves};
}

std::optional<Segment> partInTextBox(const TextBox& box, const Segment& segment) {
  const std::optional<Segment> covered = lineCrossesTextBox(box, segment);
  if (!covered) return {};
  const KyGeVector3d whole = segment.end - segment.start, along = whole.normal();
  // Distances run from the segment's start. If the line is covered from 8 to 14 and the segment is
  // 10 long, 8 to 10 remains.
  const double from = std::max(0.0, (covered->start - segment.start).dotProduct(along));
  const double to = std::min(whole.length(), (covered->end - segment.start).dotProduct(along));
  if (to - from <= roundingAt(segment.start)) return {};
  return Segment{segment.start + along * from, segment.start + along * to};
}

std::optional<Segment> segmentCrossesTextBox(const TextBox& box, const Segment& segment) {
  const std::optional<Segment> covered = lineCrossesTextBox(box, segment);
  // Not normalized, since only the signs of the products count. An end exactly on the box's edge
  // still passes.
  const KyGeVector3d along = segment.end - segment.start;
  const bool isWithin = covered && (covered->start - segment.start).dotProduct(along) >= 0 &&
                        (segment.end - covered->end).dotProduct(along) >= 0;
  return isWithin ? covered : std::nullopt;
}

}  // namespace QvDim
