#include "dimension/layout/radial_layout.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace QvDim {

// The layout of a radial or diametric dimension. The text finds its place on a line through `center_` (+) and
// the chord point, which is the right one of the two parentheses that stand for the circle:
//
//     (        +--- R5 --->)                  on the line, which is cut around the text
//     (<------ %%c10 ----->)                  a diameter too, from one side to the other
//     (        +           )<---- R5          outside
//       R5 ----+---------->)                  across the center, when the arc has no place on the text's side
//     (        +           )<--------- R5     on a leader, as far away as the text was put
//
// Where the line slopes and the text is horizontal, the text stands on or after a level landing at the end.
//
// The steps:
//  1. The constructor measures the text.
//  2. `run` chooses by DIMFIT. With 0 to 3 `turnChordPoint` first turns the chord point towards the text, as
//     far as the arc reaches. Then one of the ways above is tried, and the next where that has no room.
//  3. `cutAroundText` takes out of all lines what would still run through the letters.
//  4. `addRadialDimensionEntities` adds all that no variable suppresses to the block.
//
// `text_` is the position in the dimension's data, and the chord point stands there too: the builder goes on
// with what the layout has made of them.

namespace {

// From 15 degrees on a line is steep, and a horizontal text gets a landing before it.
constexpr double kSteepAngle = 0.2617993877991494;

// Shorter lines aren't drawn.
constexpr double kShortestPiece = 1e-4;

// How far a line at this angle is from a level one.
double slope(double angle) { return std::abs(std::remainder(angle, kHalfTurn)); }
bool isSteep(double angle) { return slope(angle) >= kSteepAngle - kSameDirection; }
// The direction that is upwards for a text along a line at this angle.
double above(double angle) { return angle + (readsBackwards(angle) ? -kQuarterTurn : kQuarterTurn); }

// What is to be drawn.
struct RadialDimLayout {
  struct Tip {
    KyGePoint3d point;
    double direction;
  };
  std::vector<Segment> lines;
  std::vector<Segment> centerMark;
  std::optional<Tip> farTip, chordTip;
  double textAngle = 0;
};

// All points get the height of the center.
class RadialLayouter {
 public:
  explicit RadialLayouter(MakeDimensions& builder)
      : v_(builder.variables),
        data_(builder.data),
        isDiametric_(data_.kind == Kind::kDiametric),
        center_(data_.point1),
        radius_(pointDistance3d(center_, data_.point3)),
        arrow_(v_.scaled(v_.dimasz)),
        size_(isDiametric_ ? builder.makeText(2 * radius_, Measured::kDiameter)
                           : builder.makeText(radius_, Measured::kRadius)),
        width_(size_.widthAt(data_.textRotation)),
        angle_(pointAngle2d(center_, data_.point3)),
        text_(data_.textPosition) {}

  RadialDimLayout run() {
    if (!data_.isTextPositionGiven) text_ = at(radius_ / 2);
    text_.z = center_.z;
    if (kBothLeave <= v_.dimfit && v_.dimfit <= kTextLeavesFirst) {
      radialFitLayout();
    } else if (v_.dimfit == kTextLeavesOnLeader) {
      radialLeaderLayout();
    } else if (v_.dimfit == kTextLeavesFreely) {
      radialMoveTextLayout();
    } else {
      radialBestLayout();
    }
    cutAroundText(layout_.lines, letters());
    return layout_;
  }

 private:
  // The place on the line so far from the center, towards the chord point.
  KyGePoint3d at(double distance) const { return polarPoint(center_, angle_, distance); }
  KyGePoint3d chord() const { return at(radius_); }
  // A distance that is larger than what rounding does to points of the circle.
  double noise() const { return roundingAt(center_) + kDimensionZero * radius_; }
  bool isOnLine(const KyGePoint3d& point) const {
    return std::abs((point - center_).crossProduct(directionOf(angle_)).z) <= noise();
  }

  double radialTextAngle(bool isHorizontal, double angle) const {
    if (!isZero(data_.textRotation)) return data_.textRotation;
    return isHorizontal ? 0 : foldAngle(angle + (readsBackwards(angle) ? kHalfTurn : 0));
  }
  TextBox boxOnLine() const { return {size_, text_, radialTextAngle(v_.dimtih, angle_)}; }

  void addLine(const KyGePoint3d& start, const KyGePoint3d& end) { layout_.lines.push_back({start, end}); }
  void placeChordTip(bool isInside) { layout_.chordTip = {chord(), angle_ + (isInside ? 0 : kHalfTurn)}; }
  void placeFarTip(bool isInside) { layout_.farTip = {at(-radius_), angle_ + (isInside ? kHalfTurn : 0)}; }

  // Whether the chord point may lie in this direction. Equal angles allow the whole circle.
  bool isInArcRange(double angle) const {
    const double start = data_.extArcStartAngle, end = data_.extArcEndAngle;
    return start == end || Arc{{}, 1, start, end}.covers(polarPoint({}, angle, 1));
  }

  // Moves the chord point to this direction. One that lies that way already stays as it is, to the last
  // digit.
  void turnTo(double angle) {
    if (polarPoint(center_, angle, radius_).distanceTo(chord()) <= noise()) return;
    angle_ = foldAngle(angle);
    data_.point3 = chord();
    if (isDiametric_) data_.defPoint = at(-radius_);
  }

  void snapToArcEnd() {
    const auto distanceAt = [this](double angle) {
      return text_.distanceTo(polarPoint(center_, angle, radius_));
    };
    const double start = data_.extArcStartAngle, end = data_.extArcEndAngle;
    turnTo(distanceAt(end) <= distanceAt(start) ? end : start);
  }

  enum class Facing { kText, kAwayFromText, kArcEnd };
  // Towards the text, else to the opposite side, else to the nearer end of the arc.
  Facing turnChordPoint() {
    const double toText = text_.distanceTo(center_) <= noise() ? angle_ : pointAngle2d(center_, text_);
    if (isInArcRange(toText)) {
      turnTo(toText);
      return Facing::kText;
    }
    if (isInArcRange(toText + kHalfTurn)) {
      turnTo(toText + kHalfTurn);
      return Facing::kAwayFromText;
    }
    snapToArcEnd();
    return Facing::kArcEnd;
  }

  // DIMFIT 0 to 2: the text goes where it fits.
  void radialFitLayout() {
    const Facing facing = turnChordPoint();
    if (facing == Facing::kAwayFromText) return radialAcrossLayout();
    if (facing == Facing::kText) {
      text_ = at(isDiametric_ ? 0 : radius_ / 2);
      if (const std::optional<Segment> covered = radialTextFits()) return placeOnLine(*covered);
    }
    text_ = at(radius_ + 2 * arrow_);
    addLine(at(radius_ + arrow_), text_);
    placeChordTip(false);
    placeOutsideTail();
    placeTextBeside(angle_);
  }

  // The dimension line inside the circle: between the arrowheads of a diameter, or from the center to that of
  // a radius.
  Segment innerLine() const { return {at(isDiametric_ ? arrow_ - radius_ : 0), at(radius_ - arrow_)}; }

  // What the text covers of the inner line; nothing when text and arrowheads don't fit there.
  std::optional<Segment> radialTextFits() const {
    const std::optional<Segment> covered = segmentCrossesTextBox(boxOnLine(), innerLine());
    const bool fits =
        covered && width_ <= radius_ &&
        2 * arrow_ + covered->start.distanceTo(covered->end) <= (isDiametric_ ? 2 : 1) * radius_;
    return fits ? covered : std::nullopt;
  }

  void placeOnLine(const Segment& covered) {
    const Segment line = innerLine();
    const bool isCut = v_.dimtad == kOnLine || v_.dimtih;
    const bool showsFarPart = !isCut || !v_.dimsd1, showsChordPart = !isCut || !isDiametric_ || !v_.dimsd2;
    if (!isCut) {
      addLine(line.end, line.start);
      text_ = polarPoint(text_, above(angle_), rise_);
    }
    if (isCut && showsFarPart) addLine(line.start, covered.start);
    if (isCut && showsChordPart) addLine(line.end, covered.end);
    if (isDiametric_ && showsFarPart) placeFarTip(true);
    if (showsChordPart) placeChordTip(true);
    layout_.textAngle = radialTextAngle(v_.dimtih, angle_);
  }

  // From the chord point through the center to the text.
  void radialAcrossLayout() {
    addLine(at(radius_ - arrow_), text_);
    placeChordTip(true);
    placeTextBeside(angle_ + kHalfTurn);
  }

  // Puts the text after the end of a line that runs in this direction. `text_` is that end.
  void placeTextBeside(double direction) {
    const double ahead = !v_.dimtoh ? direction : readsBackwards(direction) ? kHalfTurn : 0;
    const double stub = v_.dimtad == kOnLine && v_.dimtoh && isSteep(direction) ? arrow_ : 0;
    addLine(text_, polarPoint(text_, ahead, v_.dimtad != kOnLine ? width_ : stub));
    text_ = polarPoint(text_, ahead, width_ / 2 + stub);
    if (v_.dimtad != kOnLine) text_ = polarPoint(text_, above(ahead), rise_);
    layout_.textAngle = radialTextAngle(v_.dimtoh, direction);
  }

  // What else is drawn when the chord point's arrowhead stands outside: the other end of a diameter, and a
  // line inside the circle or a mark at its center.
  void placeOutsideTail() {
    if (isDiametric_) {
      placeFarTip(false);
      addLine(at(-radius_ - arrow_), at(-radius_ - 2 * arrow_));
    }
    if (v_.dimtofl) {
      addLine(chord(), at(isDiametric_ ? -radius_ : 0));
    } else {
      addCentreMark();
    }
  }

  void addCentreMark() {
    const double size = std::abs(v_.scaled(v_.dimcen));
    const auto add = [this](const KyGeVector3d& axis, double from, double to) {
      layout_.centerMark.push_back({center_ + axis * from, center_ + axis * to});
    };
    for (const KyGeVector3d& axis : {KyGeVector3d::kXAxis, KyGeVector3d::kYAxis}) add(axis, -size, size);
    if (v_.dimcen >= 0 || 2 * size > radius_ + kDimensionZero) return;
    for (const KyGeVector3d& axis : {KyGeVector3d(-1, 0, 0), {1, 0, 0}, {0, 1, 0}, {0, -1, 0}}) {
      add(axis, 2 * size, radius_ + size);
    }
  }

  // DIMFIT 3: the chord point follows the text.
  void radialBestLayout() {
    if (turnChordPoint() == Facing::kAwayFromText) {
      radialAcrossLayout();
    } else {
      radialLeaderLayout();
    }
  }

  double distanceAlong(const KyGePoint3d& point) const {
    return (point - center_).dotProduct(directionOf(angle_));
  }

  // DIMFIT 4: a leader runs from the chord point to the text.
  void radialLeaderLayout() {
    double along = distanceAlong(text_);
    if (slope(angle_) <= kSameDirection) return radialHorizontalLeaderLayout(along);
    const bool isInCircle = along < radius_ - noise() && along > (isDiametric_ ? -radius_ : noise());
    if (!(isInCircle ? v_.dimtih : v_.dimtoh)) return placeAlongLeader(along, false);

    // Where the line reaches the height of the text.
    const std::optional<KyGePoint3d> bend =
        intersectLines({center_, at(1)}, {text_, text_ + KyGeVector3d::kXAxis}, false);
    if (bend && !isOnLine(text_)) along = distanceAlong(*bend);
    const double sense = startLeader(along);
    const KyGePoint3d end = at(radius_ + sense * std::max(std::abs(along - radius_), 2 * arrow_));
    addLine(at(radius_ + sense * arrow_), end);
    if (!isOnLine(text_) && placeOnLanding(end, end.x > text_.x ? -1 : 1)) return;
    // Ahead of the leader, which would run through the text.
    text_ = end;
    placeOnLanding(end, readsBackwards(sense < 0 ? angle_ + kHalfTurn : angle_) ? -1 : 1);
  }

  // Draws the chord point's end for a text so far along the line. Answers 1 when the leader runs outwards,
  // else -1.
  double startLeader(double along) {
    const bool isInside = along < radius_ - noise();
    placeChordTip(isInside);
    if (!isInside) placeOutsideTail();
    return isInside ? -1 : 1;
  }

  // Puts the text on a level line from the bend of its leader, to the right for a `sense` of 1, to the left
  // for -1. False, with no line added, when the leader runs through the text there.
  bool placeOnLanding(const KyGePoint3d& bend, double sense) {
    const bool isUnderlined = v_.dimtad != kOnLine, hasLanding = isUnderlined || isSteep(angle_);
    const double nearest = width_ / 2 + (!isUnderlined && hasLanding ? arrow_ : 0);
    if (nearest > text_.distanceTo(bend)) text_.x = bend.x + sense * nearest;
    text_.y = bend.y;
    const KyGeVector3d toFarEdge(sense * width_ / 2, 0, 0);
    const Segment landing{bend, isUnderlined ? text_ + toFarEdge : text_ - toFarEdge};
    if (isUnderlined) text_.y += rise_;
    layout_.textAngle = radialTextAngle(true, angle_);
    if (partInTextBox(letters(), {chord(), bend})) return false;
    if (hasLanding) addLine(landing.start, landing.end);
    return true;
  }
  TextBox textBox() const { return {size_, text_, layout_.textAngle}; }
  // The box of the letters, without the gap around them. It is a little smaller than they are: a line that
  // only grazes them stays whole.
  TextBox letters() const {
    constexpr double kCore = 0.9;
    const double gaps = 2 * std::abs(v_.scaled(v_.dimgap));
    return {{kCore * (size_.width - gaps), kCore * (size_.height - gaps)}, text_, layout_.textAngle};
  }
  // Takes the part inside the text box out of each line that runs through `core`.
  void cutAroundText(std::vector<Segment>& lines, const TextBox& core) const {
    for (size_t i = 0, count = lines.size(); i < count; ++i) {
      const std::optional<Segment> covered = partInTextBox(textBox(), lines[i]);
      if (!covered || !partInTextBox(core, lines[i])) continue;
      lines.push_back({covered->end, lines[i].end});
      lines[i].end = covered->start;
    }
  }

  void placeAlongLeader(double along, bool isHorizontal) {
    const double sense = startLeader(along),
                 distance = std::max(std::abs(along - radius_), 2 * arrow_ + width_ / 2);
    const double reach = distance + (v_.dimtad != kOnLine ? width_ : -width_) / 2;
    addLine(at(radius_ + sense * arrow_), at(radius_ + sense * reach));
    text_ = at(radius_ + sense * distance);
    if (v_.dimtad != kOnLine) text_ = polarPoint(text_, above(angle_), rise_);
    layout_.textAngle = radialTextAngle(isHorizontal, angle_);
  }
  void radialHorizontalLeaderLayout(double along) { placeAlongLeader(along, v_.dimtoh); }

  // DIMFIT 5: the text stays where it is, and the line gives way.
  void radialMoveTextLayout() {
    const bool coversFarEnd = isDiametric_ ? coversArrow(-radius_, arrow_ - radius_) : coversArrow(0, arrow_);
    const bool coversChord =
        isDiametric_ ? coversArrow(radius_, radius_ - arrow_) : boxOnLine().contains(chord());
    const bool isInside = arrow_ + width_ <= radius_ && !coversChord && !coversFarEnd;
    placeChordTip(isInside);
    layout_.textAngle = radialTextAngle(isInside ? v_.dimtih : v_.dimtoh, angle_);
    if (isInside) {
      addLine(innerLine().start, innerLine().end);
      if (isDiametric_) placeFarTip(true);
    } else {
      addLine(at(radius_ + arrow_), at(radius_ + 2 * arrow_));
      placeOutsideTail();
    }
    cutAroundText(layout_.lines, textBox());
    cutAroundText(layout_.centerMark, textBox());
  }

  bool coversArrow(double tip, double base) const {
    const TextBox box = boxOnLine();
    return box.contains(at(tip)) || box.contains(at(base)) || segmentCrossesTextBox(box, {at(tip), at(base)});
  }

  const EffectiveVariables& v_;
  DimDrawData& data_;
  const bool isDiametric_;
  const KyGePoint3d center_;
  const double radius_, arrow_;
  const TextSize size_;
  const double rise_ = v_.textLineOffset(size_.height);  // of a text that stands on a line
  const double width_;
  double angle_;  // from the center to the chord point
  KyGePoint3d& text_;
  RadialDimLayout layout_;
};

void addRadialDimensionEntities(MakeDimensions& builder, const RadialDimLayout& layout) {
  for (const Segment& line : layout.centerMark) builder.addExtensionLine(line);
  if (!builder.variables.dimsd1 || !builder.variables.dimsd2) {
    for (const Segment& line : layout.lines) {
      if (line.start.distanceTo(line.end) > kShortestPiece) builder.addDimensionLine(line);
    }
    if (layout.farTip) builder.addArrowhead(0, layout.farTip->point, foldAngle(layout.farTip->direction));
    if (layout.chordTip)
      builder.addArrowhead(1, layout.chordTip->point, foldAngle(layout.chordTip->direction));
  }
  builder.addText(layout.textAngle);
  builder.addDefinitionPoint(builder.data.defPoint);
  builder.addDefinitionPoint(builder.data.point3);
  builder.addTextFrame(layout.textAngle);
}

}  // namespace

void makeRadialDimension(MakeDimensions& builder) {
  addRadialDimensionEntities(builder, RadialLayouter(builder).run());
}

}  // namespace QvDim
