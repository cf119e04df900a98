#include "dimension/layout/linear_layout.h"

#include <algorithm>
#include <cmath>

namespace QvDim {

// The layout of a rotated or aligned dimension:
//
//          |                                     |      extension lines, which end DIMEXE beyond the tips
//      tip |<--- piece --- 12.5 --- piece ------>| tip  the dimension line, through `defPoint`
//          |                                     |
//          |     v                               |
//          |     ^                               |
//          |     +--> u                          |      they begin DIMEXO from the points
//
//          x point1                              x point2
//
// Where there is no room, the arrowheads stand outside with a piece after each, and the text may follow
// them:
//
//          |            |
//   piece  |   inner    |  piece
//   ------>|------------|<------- 12.5
//          |            |
//
// The steps:
//  1. `findFrame` settles which way the dimension line runs. A text that is dragged takes `defPoint` along.
//  2. `placeExtensionLines` finds the tips.
//  3. A text that moves with the line gets its place by the variables (`placeWithLine`): `decideFit` says
//     what stands outside, `resolveStraddle` moves a text off the extension line that it would cover, and
//     then the lines are drawn around it, beside it or under it. Any other text stays where it was put, and
//     the line leaves a gap for it or sends it a leader (`placeMovedText`).
//  4. `addLinearDimensionEntities` adds all that no variable suppresses to the block.

namespace {

// How a leader leaves the dimension line: at 75 degrees.
constexpr double kLeaderAngle = 1.3089969389958334;

// In lengths of an arrowhead: a line up to this length has no room for two of them, and a text that would
// have covered an extension line keeps this distance from it.
constexpr double kShortLine = 2.5, kTextDistance = 1.25;

// The directions in which a layout works: u runs along the dimension line, from the side of `point1` to that
// of `point2`, and v across it, from `point1` towards the line.
struct Frame {
  KyGePoint3d origin;
  double angle = 0;
  KyGeVector3d along, across;
  bool isMirrored = false;  // v runs to the right of u, not to the left

  Frame(const DimDrawData& data, double direction) : origin(data.point1), angle(foldAngle(direction)) {
    along = directionOf(angle);
    if (isZero(along.x)) along.x = 0;
    if (isZero(along.y)) along.y = 0;
    if ((data.point2 - origin).dotProduct(along) < 0) {
      angle = foldAngle(angle + kHalfTurn);
      along.negate();
    }
    across = along.perpVector();
  }

  // Turns v towards the point.
  void face(const KyGePoint3d& point) {
    isMirrored = local(point).y < -roundingAt(origin);
    if (isMirrored) across.negate();
  }
  KyGePoint2d local(const KyGePoint3d& point) const {
    return {(point - origin).dotProduct(along), (point - origin).dotProduct(across)};
  }
  KyGePoint3d world(double u, double v) const { return origin + (along * u + across * v); }
  bool isLevel() const { return std::abs(along.y) <= kSameDirection; }
  bool isUpright() const { return std::abs(along.x) <= kSameDirection; }
};

// The angle or its opposite: that at which a text reads from below or from the right.
double upright(double angle) { return readsBackwards(angle) ? angle - kHalfTurn : angle; }

// What is to be drawn, in drawing coordinates. Lines without a length aren't drawn.
struct LinearDimLayout {
  // One end of the dimension. DIMSE1 or DIMSE2 suppresses its extension line, DIMSD1 or DIMSD2 all the rest.
  struct Side {
    Segment extensionLine;
    KyGePoint3d tip;
    Segment piece;  // of the dimension line, from the arrowhead on
    Segment tail;   // to a text outside, when the arrowheads are inside
  };
  Side sides[2];
  double direction = 0;  // from the first tip to the second
  bool arrowsInside = true;
  bool isSplit = true;             // else the two pieces are one line
  bool suppressesOutside = false;  // no pieces and no arrowheads, as DIMSOXD asks
  Segment inner;                   // between the tips, when the arrowheads are outside
  Segment extra;                   // what is left of `inner` after a text, or a line from there to the text
  Segment landing;                 // goes on where a leader in `extra` ends
  KyGePoint3d textCenter;
  double textAngle = 0;
};

// Whether a rotated dimension is to measure across its direction, not along it. `defPoint` asks for that when
// it lies beside both measured points, at a height between theirs. On an extension line it doesn't, wherever
// rounding puts it.
bool asksForQuarterTurn(const Frame& frame, const DimDrawData& data) {
  const KyGePoint2d second = frame.local(data.point2), line = frame.local(data.defPoint);
  const double noise =
      std::max({roundingAt(data.point1), roundingAt(data.point2), roundingAt(data.defPoint)});
  const auto isWithin = [](double value, double end, double margin) {
    return std::min(0.0, end) + margin < value && value < std::max(0.0, end) - margin;
  };
  return isWithin(line.y, second.y, noise) && !isWithin(line.x, second.x, -noise);
}

// Settles the rotation, and what dragging does to the text position and to `defPoint`.
Frame findFrame(DimDrawData& data, const EffectiveVariables& v) {
  const bool isPlacedByUser = v.dimupt && !v.isTextOverExtensionLine(), follows = data.textFollowsLine(v);
  const bool dragsLine = isPlacedByUser || data.dimDragMode == kTextDragsLine;
  if (follows && isPlacedByUser) data.textPosition = data.defPoint;
  data.isTextPositionGiven |= dragsLine;

  const auto frameAt = [&](double direction) {
    Frame frame(data, direction);
    if (follows && dragsLine) {
      data.defPoint = frame.world(frame.local(data.defPoint).x, frame.local(data.textPosition).y);
    }
    frame.face(data.defPoint);
    return frame;
  };
  if (data.kind == Kind::kAligned) return frameAt(pointAngle2d(data.point1, data.point2));
  const Frame frame = frameAt(data.rotation);
  if (!asksForQuarterTurn(frame, data)) return frame;
  data.rotation = foldAngle(data.rotation + kQuarterTurn);
  return frameAt(data.rotation);
}

// At first the frame has its origin at `point1`. Once the extension lines stand, u counts from the first tip
// and v from the dimension line.
class LinearLayouter {
 public:
  explicit LinearLayouter(MakeDimensions& builder)
      : v_(builder.variables),
        data_(builder.data),
        frame_(findFrame(builder.data, v_)),
        arrow_(v_.scaled(v_.dimasz)),
        gap_(std::abs(v_.scaled(v_.dimgap))),
        size_(builder.makeText(frame_.local(data_.point2).x, Measured::kLength)),
        width_(isTextTurned() ? size_.widthAt(data_.textRotation - frame_.angle) : size_.width) {}

  LinearDimLayout run() {
    placeExtensionLines();
    if (data_.textFollowsLine(v_)) {
      placeWithLine();
    } else {
      placeMovedText();
    }
    return layout_;
  }

 private:
  KyGePoint3d at(double u, double v = 0) const { return frame_.world(u, v); }
  Segment onLine(double from, double to) const { return {at(from), at(to)}; }
  // The u of a place so far outside of one of the tips, or inside when the distance is negative.
  double beyond(int side, double distance) const { return side == 0 ? -distance : length_ + distance; }
  KyGeVector3d outwards(int side) const { return side == 0 ? -frame_.along : frame_.along; }

  bool isTextTurned() const { return !isZero(data_.textRotation); }
  bool isTextHorizontal() const { return isTextInside_ ? v_.dimtih : v_.dimtoh; }
  bool isUnderlined() const { return v_.dimtad != kOnLine || !isZero(v_.dimtvp); }
  bool isTick(int side) const {
    if (v_.dimsah) return isTickArrowBlock(side == 0 ? v_.dimblk1Name : v_.dimblk2Name);
    return v_.dimblkName.empty() ? !isZero(v_.dimtsz) : isTickArrowBlock(v_.dimblkName);
  }
  double overhang(int side) const { return isTick(side) ? v_.scaled(v_.dimdle) : 0; }
  double tailLength(int side) const { return isTick(side) ? overhang(side) : arrow_; }
  // How far outside of its tip the line there begins: after the arrowhead, if that stands outside.
  double tailStart(int side) const { return layout_.arrowsInside || isTick(side) ? 0 : arrow_; }
  double tailEnd(int side) const { return tailStart(side) + tailLength(side); }

  void placeExtensionLines() {
    const KyGePoint2d origins[] = {{}, frame_.local(data_.point2)};
    const double height = frame_.local(data_.defPoint).y, sine = std::sin(data_.oblique);
    const double lean = isZero(sine) ? 0 : std::cos(data_.oblique) / sine;
    for (const int side : {0, 1}) {
      const KyGePoint2d origin = origins[side];
      const double rise = height - origin.y, sense = rise < -roundingAt(data_.point1) ? -1 : 1;
      const auto reach = [&](double way) { return at(origin.x + way * lean, origin.y + way); };
      layout_.sides[side].extensionLine = {reach(sense * v_.scaled(v_.dimexo)),
                                           reach(rise + sense * v_.scaled(v_.dimexe))};
      layout_.sides[side].tip = reach(rise);
    }
    frame_.origin = layout_.sides[0].tip;
    length_ = origins[1].x - origins[1].y * lean;
    // Leaning lines may cross before they reach the dimension line.
    if (length_ < 0) {
      frame_.angle = foldAngle(frame_.angle + kHalfTurn);
      frame_.along.negate();
      frame_.isMirrored = !frame_.isMirrored;
      length_ = -length_;
    }
    layout_.direction = frame_.angle;
  }

  // The box of a text that stands between the extension lines.
  TextBox boxAt(const KyGePoint3d& center) const {
    return {size_, center, !v_.dimtih ? frame_.angle : isTextTurned() ? data_.textRotation : 0};
  }
  // From which u to which the dimension line runs through a text with that middle.
  std::optional<std::pair<double, double>> coveredBy(const KyGePoint3d& center) const {
    const KyGeVector3d offset = center - frame_.origin;
    const auto covered = lineCrossesTextBox(boxAt(offset.asPoint()), {{}, frame_.along.asPoint()});
    if (!covered) return {};
    return std::pair(covered->start.asVector().dotProduct(frame_.along),
                     covered->end.asVector().dotProduct(frame_.along));
  }

  // A text that moves with the line.

  void placeWithLine() {
    half_ = coveredBy(at(0)).value_or(std::pair(0.0, 0.0)).second;
    const KyGePoint2d wanted = frame_.local(data_.textPosition);
    const bool isGiven = data_.isTextPositionGiven, isDragged = data_.dimDragMode == kTextDragsLine;
    const bool isJustified = v_.isTextAtExtensionLine() && !(isDragged && v_.dimupt);
    u_ = isJustified ? justified(v_.dimjust - kAtFirstLine) : isGiven ? wanted.x : length_ / 2;
    decideFit();
    if (isGiven || isJustified) resolveStraddle();
    const bool isKept =
        isGiven && kTextSlidesOnLine <= data_.dimDragMode && data_.dimDragMode <= kLastKeepingText;
    if (isKept) keepUserPosition(wanted.x);

    layout_.textCenter = at(u_);
    if (v_.isTextOverExtensionLine() && !isDragged && !v_.dimupt)
      return placeOverExtensionLine(v_.dimjust - kOverFirstLine);
    if (isTextInside_) {
      placeInside();
    } else {
      placeOutside();
    }
    if (isKept && data_.dimDragMode != kTextSlidesOnLine) layout_.textCenter = at(wanted.x, wanted.y);
    layout_.textAngle = textAngle();
  }

  double justified(int side) const {
    return beyond(side, length_ <= 2 * arrow_ && v_.dimtih ? arrow_ : -half_);
  }

  void decideFit() {
    const bool textFits = length_ > 2 * half_;
    if (length_ > 2 * arrow_ + 2 * half_) return;
    layout_.arrowsInside = false;
    if (((v_.dimtad != kAwayFromOrigins && !v_.dimtih) || v_.dimfit == kArrowsLeaveFirst) && textFits) return;
    const bool bothLeave = length_ <= kShortLine * arrow_ || v_.isTextAtExtensionLine();
    if (!bothLeave && (v_.dimtix || (v_.dimfit >= kBestFit && textFits))) return;
    layout_.arrowsInside = !bothLeave;
    isTextInside_ = false;
  }

  // A text that was put somewhere leaves the extension line that it would cover.
  void resolveStraddle() {
    isTextPlaced_ = true;
    const double slack = roundingAt(data_.point1) + kDimensionZero * length_;
    const bool coversFirst = u_ - half_ <= slack;
    if (!coversFirst && u_ + half_ < length_ - slack) {
      isTextInside_ = true;
      return;
    }
    const int side = coversFirst ? 0 : 1;
    const double out = side == 0 ? -u_ : u_ - length_;
    if (side == 0 && std::abs(out) <= slack) {
      u_ = beyond(1, arrow_ + half_);
      isTextInside_ = false;
    } else if (out < -slack) {
      u_ = isTextInside_ ? beyond(side, -kTextDistance * arrow_ - half_) : length_ / 2;
      isTextInside_ = true;
    } else {
      if (out - half_ <= arrow_) u_ = beyond(side, arrow_ + (hasLanding() ? width_ / 2 : half_));
      isTextInside_ = false;
    }
  }

  void keepUserPosition(double u) {
    u_ = u;
    isTextInside_ = 0 <= u && u <= length_;
  }

  // With the arrowheads inside, the pieces run from those to the text; with the arrowheads outside, away from
  // them.
  void placePieces(double textStart, double textEnd, bool isSplit) {
    const bool hasTick = isTick(0) || isTick(1);
    for (const int side : {0, 1}) {
      Segment& piece = layout_.sides[side].piece;
      if (!layout_.arrowsInside) {
        piece = onLine(beyond(side, tailStart(side)), beyond(side, tailEnd(side)));
        continue;
      }
      const double start = beyond(side, hasTick ? overhang(side) : -arrow_);
      piece = onLine(start, side == 0 ? std::max(start, textStart) : std::min(start, textEnd));
    }
    layout_.isSplit = isSplit || !layout_.arrowsInside;
    layout_.suppressesOutside = v_.dimsoxd && !layout_.arrowsInside;
  }
  // The dimension line for a text that doesn't stand on it.
  void placeUnbrokenLine() {
    placePieces(length_ / 2, length_ / 2, false);
    if (!layout_.arrowsInside && v_.dimtofl) layout_.inner = onLine(0, length_);
  }

  void placeInside() {
    const bool isRaised = raiseText() || moveOffSlopingLine();
    const bool isSplit = !isRaised && !isBlank_ && !v_.isTextOverExtensionLine();
    placePieces(u_ - half_, u_ + half_, isSplit);
    const bool fitDrawsLine =
        !v_.dimtix && !v_.dimsoxd && v_.dimfit != kArrowsLeaveFirst && v_.dimfit != kBestFit;
    if (layout_.arrowsInside || !(v_.dimtofl || fitDrawsLine)) return;
    layout_.inner = onLine(0, isSplit ? std::max(u_ - half_, 0.0) : length_);
    if (isSplit) layout_.extra = onLine(length_, std::min(u_ + half_, length_));
  }

  // Moves the text off its line: upwards as it is read, or with DIMTAD 2 away from the measured points. False
  // when the text stays on the line.
  bool raiseText() {
    const bool runsAlong = !isTextInside_ || !v_.dimtih;
    const double extra = v_.scaled(v_.dimtvp);
    if (v_.dimtad != kOnLine ? !runsAlong && !frame_.isLevel() : !runsAlong || extra <= 0) return false;
    KyGeVector3d up = frame_.along.perpVector() * (readsBackwards(frame_.angle) ? -1 : 1);
    if (v_.dimtad == kAwayFromOrigins) up = frame_.across;
    if (isTextHorizontal() && !frame_.isLevel())
      up = {0, v_.dimtad == kAwayFromOrigins && frame_.isMirrored ? -1.0 : 1.0, 0};
    layout_.textCenter += up * (rise_ + (v_.dimtad == kOnLine ? extra : 0));
    return true;
  }

  // Moves a horizontal text off a sloping line, until its nearest corner is clear of that.
  bool moveOffSlopingLine() {
    if ((v_.dimtad != kAwayFromOrigins && v_.dimtad != kClearAboveLine) || isTextTurned()) return false;
    const bool goesInwards = data_.kind == Kind::kAligned && v_.dimtad == kClearAboveLine &&
                             readsBackwards(frame_.angle) != frame_.isMirrored;
    const double distance = size_.widthAt(frame_.angle + kQuarterTurn) / 2 + gap_;
    layout_.textCenter += frame_.across * (goesInwards ? -distance : distance);
    return true;
  }

  // A horizontal text beside a sloping line stands on a line of its own.
  bool hasLanding() const { return v_.dimtoh && !frame_.isLevel(); }

  void placeOutside() {
    const int side = u_ >= 0 ? 1 : 0;
    placeUnbrokenLine();
    if (v_.dimfit == kTextLeavesOnLeader && hasLanding()) return placeHorizontalFitLeader(side);
    if (v_.dimfit == kTextLeavesOnLeader && !v_.dimtoh) {
      placeFitLeader();
    } else if (hasLanding()) {
      placeOnLanding(side);
    } else {
      placeBehindTail(side);
    }
    raiseText();
  }

  double distanceOutside(int side) const { return side == 0 ? -u_ : u_ - length_; }
  void stretchTail(int side, double distance) {
    Segment& tail = layout_.arrowsInside ? layout_.sides[side].tail : layout_.sides[side].piece;
    tail = onLine(beyond(side, tailStart(side)), beyond(side, std::max(distance, tailStart(side))));
  }

  void placeBehindTail(int side) {
    double distance = isTextPlaced_ ? distanceOutside(side) : tailEnd(side) + width_ / 2;
    if (isTextPlaced_ && layout_.arrowsInside) distance = std::max(distance, width_ / 2 + arrow_);
    const bool runsUnder = !layout_.arrowsInside && (isTextPlaced_ ? v_.dimtad != kOnLine : isUnderlined());
    stretchTail(side, distance + (runsUnder ? width_ : -width_) / 2);
    layout_.textCenter = at(beyond(side, distance));
  }

  // To the left or to the right, whichever leads away from the dimension.
  KyGeVector3d landingDirection(int side) const {
    const double x = frame_.isUpright() ? frame_.across.x : outwards(side).x;
    return {x < 0 ? -1.0 : 1.0, 0, 0};
  }

  void placeOnLanding(int side) {
    const double distance = std::max(tailEnd(side), isTextPlaced_ ? distanceOutside(side) : 0);
    stretchTail(side, distance);
    const KyGePoint3d bend = at(beyond(side, distance));
    const KyGeVector3d direction = landingDirection(side);
    layout_.extra = {bend, bend + direction * (isUnderlined() ? size_.width : arrow_)};
    layout_.textCenter = bend + direction * (size_.width / 2 + (isUnderlined() ? 0 : arrow_));
  }

  // The leader leaves the middle of the dimension line at this angle, from u towards v. Then it goes on in
  // the direction, where the text stands.
  void placeLeader(double angle, const KyGeVector3d& direction) {
    const double length = v_.scaled(v_.dimexe + v_.dimdli + v_.dimexo);
    const KyGePoint3d bend = at(length_ / 2 + length * std::cos(angle), length * std::sin(angle));
    if (!layout_.arrowsInside) layout_.inner = onLine(0, length_);
    layout_.extra = {at(length_ / 2), bend};
    layout_.landing = {bend, bend + direction * (v_.dimtad != kOnLine ? size_.width : gap_)};
    layout_.textCenter = bend + direction * (size_.width / 2 + (v_.dimtad != kOnLine ? 0 : gap_));
  }
  void placeFitLeader() { placeLeader(kLeaderAngle, frame_.along); }
  void placeHorizontalFitLeader(int side) {
    const bool goesRight = frame_.isMirrored != (side == 1 && frame_.angle > kHalfTurn);
    placeLeader(kQuarterTurn, {goesRight ? 1.0 : -1.0, 0, 0});
    if (v_.dimtad != kOnLine) layout_.textCenter.y += rise_;
  }

  void placeOverExtensionLine(int side) {
    placeUnbrokenLine();
    const LinearDimLayout::Side& own = layout_.sides[side];
    const double sense =
        (own.extensionLine.end - own.extensionLine.start).dotProduct(frame_.across) < 0 ? -1 : 1;
    layout_.textCenter = own.extensionLine.end + frame_.across * (sense * size_.width / 2);
    layout_.textAngle = upright(foldAngle(frame_.angle + kQuarterTurn));
  }

  double textAngle() const {
    if (!isTextTurned()) return isTextHorizontal() ? 0 : upright(frame_.angle);
    const bool isAlong =
        !isTextHorizontal() && anglesEqualModTurn(data_.textRotation, frame_.angle, kDimensionZero);
    return isAlong ? upright(frame_.angle) : data_.textRotation;
  }

  // A text that stays where it was put.

  void placeMovedText() {
    const KyGePoint2d center = frame_.local(data_.textPosition);
    layout_.textCenter = at(center.x, center.y);
    isTextInside_ = 0 < center.x && center.x < length_;
    layout_.textAngle = textAngle();
    const auto covered = isTextInside_ ? coveredBy(layout_.textCenter) : std::nullopt;
    const bool coversArrow = covered && (covered->first < arrow_ || covered->second > length_ - arrow_);
    layout_.arrowsInside = kShortLine * arrow_ <= length_ && !coversArrow;
    if (covered && layout_.arrowsInside) {
      const bool isRaised = v_.dimtad != kOnLine && (!v_.dimtih || frame_.isLevel());
      const bool isWhole = (isRaised && (!data_.isTextPositionGiven || v_.dimtad > kAboveLine)) ||
                           v_.isTextOverExtensionLine();
      return placePieces(covered->first, covered->second, !isWhole);
    }
    placeUnbrokenLine();
    if (!covered && layout_.arrowsInside && v_.dimtmove == kGetsLeader) placeMovedTextLeader(center);
  }

  void placeMovedTextLeader(const KyGePoint2d& center) {
    const double along = center.x < length_ / 2 ? -1 : 1, across = center.y < 0 ? -1 : 1;
    const KyGePoint3d corner = at(center.x - along * size_.width / 2, center.y - across * size_.height / 2);
    layout_.extra = {at(length_ / 2), corner};
    layout_.landing = {corner, corner + frame_.along * (along * (v_.dimtad != kOnLine ? size_.width : gap_))};
  }

  const EffectiveVariables& v_;
  const DimDrawData& data_;
  Frame frame_;
  const double arrow_, gap_;
  const TextSize size_;
  const double rise_ = v_.textLineOffset(size_.height);  // of a text that stands on a line
  const double width_;                                   // of the text, along the line
  const bool isBlank_ = size_.width <= 2 * gap_;
  double length_ = 0;  // from tip to tip
  double u_ = 0;       // of the text's middle
  double half_ = 0;    // half of what a text on the line covers of it
  bool isTextInside_ = true;
  bool isTextPlaced_ = false;  // `u_` was asked for, and isn't just the middle
  LinearDimLayout layout_;
};

void addLinearDimensionEntities(MakeDimensions& builder, const LinearDimLayout& layout) {
  const EffectiveVariables& v = builder.variables;
  builder.addDefinitionPoint(builder.data.point1);
  builder.addDefinitionPoint(builder.data.point2);
  if (!v.dimse1) builder.addExtensionLine(layout.sides[0].extensionLine);
  if (!v.dimse2) builder.addExtensionLine(layout.sides[1].extensionLine);

  const bool isOneLine = !layout.isSplit && !v.dimsd1 && !v.dimsd2;
  if (isOneLine) builder.addDimensionLine({layout.sides[0].piece.start, layout.sides[1].piece.start});
  for (const int end : {0, 1}) {
    const LinearDimLayout::Side& side = layout.sides[end];
    if (layout.suppressesOutside || (end == 0 ? v.dimsd1 : v.dimsd2)) continue;
    if (!isOneLine) builder.addDimensionLine(side.piece);
    builder.addDimensionLine(side.tail);
    const bool pointsBack = (end == 0) == layout.arrowsInside;
    builder.addArrowhead(end, side.tip, foldAngle(layout.direction + (pointsBack ? kHalfTurn : 0)));
  }
  for (const Segment& line : {layout.inner, layout.extra, layout.landing}) builder.addDimensionLine(line);

  builder.data.textPosition = layout.textCenter;
  builder.addText(layout.textAngle);
  builder.addTextFrame(layout.textAngle);
}

}  // namespace

void makeLinearDimension(MakeDimensions& builder) {
  addLinearDimensionEntities(builder, LinearLayouter(builder).run());
}

}  // namespace QvDim
