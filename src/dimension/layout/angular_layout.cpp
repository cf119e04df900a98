#include "dimension/layout/angular_layout.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace QvDim {

// The layout of an angular dimension. The arc runs counter-clockwise around the vertex, from `start` to
// `end`:
//
//              /         extension line at the end
//             ^ .
//            /    .      piece
//           /       .
//          x        60   text
//         /           .
//        /             . piece
//       /              v
//      +-------x----------  extension line at the start
//    vertex
//
// The tips of the arrowheads (^ and v) lie at the ends of the arc. What is measured ends anywhere on the two
// sides (x), and the extension lines lead from there to the arc.
//
// The steps:
//  1. `findSector` finds the angle that is measured: of those between the sides, the one that has the arc
//     point. Parallel lines have none.
//  2. `run` puts the text in the middle of the arc, unless it is dragged or stays where it was put, and draws
//     the extension lines.
//  3. `placeArcAndText` settles what has room on the arc. Without room the arrowheads stand outside, each
//     with a short arc after it, or the text goes to a leader beyond the start.
//  4. `emitAngularDimension` adds all that no variable suppresses to the block.

namespace {

// The angle that is measured, with the arc through the arc point.
struct Sector {
  Arc arc;
  // Whether the first side lies at the arc's start, not at its end. With three points it is the side of the
  // first point. With two lines it is the start of the first three sectors, and the end of the last one.
  bool startsAtFirstSide = true;

  double sweep() const { return arc.end - arc.start; }
  // The arc's ends are counted like this: 0 is its start, 1 its end.
  double angleAt(int end) const { return end == 0 ? arc.start : arc.end; }
  // The side, 0 or 1, that lies at an end of the arc; also the end at which a side lies.
  int sideAt(int end) const { return startsAtFirstSide ? end : 1 - end; }
};

Segment firstLine(const DimDrawData& data) { return {data.point1, data.point2}; }
Segment secondLine(const DimDrawData& data) { return {data.point3, data.defPoint}; }

// The direction to the arc point, which is moved into the angle between the legs when it lies on one of them.
// `period` is half a turn for legs that go on behind the vertex, as lines do.
double moveOffLegs(double toArcPoint, const double (&legs)[2], double period) {
  // Coordinates are rounded, and what lies beside a leg by less than this is meant to be on it.
  const double slack = 1e-4 * std::abs(std::remainder(legs[1] - legs[0], period));
  for (const int index : {0, 1}) {
    const double beside = std::remainder(toArcPoint - legs[index], period);
    if (std::abs(beside) >= slack) continue;
    const double leg = toArcPoint - beside;
    // With the slack, rounding doesn't choose the side of a straight angle.
    return leg + std::remainder(legs[1 - index] - leg + slack, kgeTurn) / 2;
  }
  return toArcPoint;
}

Sector threePointSector(const DimDrawData& data, double toArcPoint) {
  const double first = pointAngle2d(data.point3, data.point1),
               second = pointAngle2d(data.point3, data.point2);
  const double sweep = foldAngle(second - first),
               place = foldAngle(moveOffLegs(toArcPoint, {first, second}, kgeTurn) - first);
  if (place < sweep) return {{data.point3, 0, first, first + sweep}, true};
  return {{data.point3, 0, second, second + (kgeTurn - sweep)}, false};
}

// The direction from the vertex to the farther end of a line, or to its end when both are equally far.
double legAngle(const KyGePoint3d& vertex, const Segment& line) {
  const double toStart = vertex.distanceTo(line.start), toEnd = vertex.distanceTo(line.end);
  return pointAngle2d(vertex, toStart > toEnd + roundingAt(vertex) ? line.start : line.end);
}

// The one of the four sectors between the lines in which the arc point lies. They are counted from the side
// on which the first line starts.
Sector twoLineSector(const DimDrawData& data, const KyGePoint3d& vertex, double toArcPoint) {
  const double legs[] = {legAngle(vertex, firstLine(data)), legAngle(vertex, secondLine(data))};
  toArcPoint = moveOffLegs(toArcPoint, legs, kHalfTurn);
  double first = pointAngle2d(data.point1, data.point2);
  const double fromStart = (vertex - data.point1).dotProduct(directionOf(first));
  if (fromStart > kDimensionZero * (1 + vertex.asVector().length())) first += kHalfTurn;
  const double opening = std::fmod(foldAngle(pointAngle2d(data.point3, data.defPoint) - first), kHalfTurn);
  const double sides[] = {0, opening, kHalfTurn, kHalfTurn + opening, kgeTurn};
  const double* end = std::upper_bound(sides + 1, sides + 4, foldAngle(toArcPoint - first));
  const double start = foldAngle(first + end[-1]);
  return {{vertex, 0, start, start + (end[0] - end[-1])}, end != sides + 4};
}

std::optional<Sector> findSector(const DimDrawData& data, const EffectiveVariables& v) {
  const bool isTwoLine = data.kind == Kind::kTwoLineAngular;
  KyGePoint3d vertex = data.point3;
  if (isTwoLine && intersectLines2d(firstLine(data), secondLine(data), vertex) == kParallel) return {};
  const KyGePoint3d arcPoint = isTwoLine ? data.point4 : data.defPoint;
  double toArcPoint = pointAngle2d(vertex, arcPoint);
  if (isTwoLine && pointsEqualRelative(vertex, arcPoint, kDimensionZero)) {
    toArcPoint =
        pointAngle2d(vertex, vertex + (data.point1 - vertex).normal() + (data.defPoint - vertex).normal());
  }
  Sector sector = isTwoLine ? twoLineSector(data, vertex, toArcPoint) : threePointSector(data, toArcPoint);
  const bool followsText =
      data.dimDragMode == kTextDragsLine && data.textFollowsLine(v) && !v.isTextOverExtensionLine();
  sector.arc.radius = pointDistance3d(vertex, followsText ? data.textPosition : arcPoint);
  return sector;
}

struct AngularDimLayout {
  Sector sector;
  // The first of each stands at the arc's start, the second at its end.
  double arrowDirections[2] = {};
  Segment extensionLines[2] = {};

  std::vector<Arc> pieces = {};  // of the dimension line
  Segment leader = {};           // to a text outside
  double textAngle = 0;
};

class AngularLayouter {
 public:
  AngularLayouter(MakeDimensions& builder, const Sector& sector)
      : v_(builder.variables),
        data_(builder.data),
        arc_(sector.arc),
        arrow_(v_.scaled(v_.dimasz)),
        size_(builder.makeText(sector.sweep(), Measured::kAngle)),
        nearTurn_(turnOfChord(arrow_)),
        farTurn_(turnOfChord(2 * arrow_)),
        text_(builder.data.textPosition),
        layout_{sector} {}

  AngularDimLayout run() {
    const bool isDragged = data_.dimDragMode == kTextDragsLine;
    toText_ = pointAngle2d(arc_.center, text_);
    if (!isDragged && data_.dimDragTextWithLine) {
      toText_ = foldAngle((arc_.start + arc_.end) / 2);
      text_ = arc_.pointAt(toText_);
    }
    layout_.textAngle = v_.dimtih ? 0 : readable(toText_ - kQuarterTurn);
    placeArrowheads(true);
    for (const int end : {0, 1}) layout_.extensionLines[end] = extensionLine(end);
    placeArcAndText(isDragged);
    return layout_;
  }

 private:
  // The angle or its opposite: that at which a text isn't upside down.
  static double readable(double angle) {
    if (angle > 3 * kQuarterTurn - kSameDirection) angle -= kgeTurn;
    return angle > kQuarterTurn + kSameDirection ? angle - kHalfTurn : angle;
  }

  bool isTextRaised() const { return kAboveLine <= v_.dimtad && v_.dimtad <= kClearAboveLine; }

  // The angle of the arc over a chord of this length. Half a turn where the circle has no chord that long.
  double turnOfChord(double length) const {
    return std::abs(length) < 2 * arc_.radius ? 2 * std::asin(std::abs(length) / (2 * arc_.radius))
                                              : kHalfTurn;
  }
  Arc part(double start, double end) const { return {arc_.center, arc_.radius, start, std::max(start, end)}; }
  // The arc without this angle at each end.
  Arc inner(double turn) const { return part(arc_.start + turn, arc_.end - turn); }

  // An arrowhead is straight: it lies on the chord from its tip to the place where the arc goes on.
  void placeArrowheads(bool areInside) {
    const double turn = areInside ? nearTurn_ / 2 - kQuarterTurn : kQuarterTurn - nearTurn_ / 2;
    layout_.arrowDirections[0] = foldAngle(arc_.start + turn);
    layout_.arrowDirections[1] = foldAngle(arc_.end - turn);
  }

  void placeArcAndText(bool isDragged) {
    const bool arrowsFit = layout_.sector.sweep() > 2 * nearTurn_,
               mayLeave = v_.dimtmove == kTakesLineAlong && !isDragged;
    const Arc free = inner(nearTurn_);
    const double freeChord = free.pointAt(free.start).distanceTo(free.pointAt(free.end));
    const bool textFits = isDragged || (v_.dimtih ? size_.height : size_.width) <= freeChord;
    if (!arrowsFit) {
      flipArrowheads(mayLeave);
      if (mayLeave) placeAngularTextOutside();
      return splitDimensionArcAtText(arc_, mayLeave || offsetAngularTextForTad());
    }
    // A text on the arc cuts it twice. It stands well when both cuts keep the length of an arrowhead from the
    // arrowheads.
    const size_t cuts = textFits ? cutsIn(inner(farTurn_)).size() : 0;
    if (cuts == 2) return splitDimensionArcAtText(free, offsetAngularTextForTad());
    if (isDragged && v_.dimtmove != kTakesLineAlong && cuts == 0) return splitDimensionArcAtText(free, false);
    // A text that comes nearer to the arrowheads sends them outside.
    if (textFits && (isDragged || cutsIn(free).size() == 2)) {
      flipArrowheads(false);
      if (offsetAngularTextForTad()) layout_.pieces.push_back(inner(-nearTurn_));
      return;
    }
    if (mayLeave) placeAngularTextOutside();
    splitDimensionArcAtText(free, mayLeave);
  }

  // Puts the arrowheads outside, each with a short arc after it. A text that leaves has its own line there.
  void flipArrowheads(bool textLeaves) {
    placeArrowheads(false);
    layout_.pieces.push_back(part(arc_.end + nearTurn_, arc_.end + farTurn_));
    if (!textLeaves) layout_.pieces.push_back(part(arc_.start - farTurn_, arc_.start - nearTurn_));
  }

  TextBox textBox() const { return {size_, text_, layout_.textAngle}; }

  // The angles at which the edges of the text cross the arc, in order.
  std::vector<double> cutsIn(const Arc& arc) const {
    std::vector<double> angles;
    for (const Crossings& edge : crossBoxWithArc(textBox(), arc)) {
      for (const int index : {0, 1}) {
        if (!edge.isOnBoth(index)) continue;
        angles.push_back(arc.start + foldAngle(pointAngle2d(arc.center, edge.points[index]) - arc.start));
      }
    }
    std::ranges::sort(angles);
    return angles;
  }

  // Adds what the text leaves to be seen of an arc: all of it when the text has gone elsewhere.
  void splitDimensionArcAtText(const Arc& arc, bool hasTextLeft) {
    if (hasTextLeft) return layout_.pieces.push_back(arc);
    std::vector<double> ends = cutsIn(arc);
    ends.push_back(arc.end);
    double start = arc.start;
    for (const double end : ends) {
      if (!textBox().contains(arc.pointAt((start + end) / 2))) layout_.pieces.push_back(part(start, end));
      start = end;
    }
  }

  // The text stands on a leader, after a short arc beyond the start.
  void placeAngularTextOutside() {
    const double footAngle = arc_.start - turnOfChord(std::sqrt(2.0) * arrow_);
    const KyGePoint3d foot = arc_.pointAt(footAngle);
    layout_.pieces.push_back(part(footAngle, arc_.start));

    const double level = foldAngle(arc_.start + nearTurn_) > kHalfTurn ? kHalfTurn : 0;
    const double direction = v_.dimtoh ? level : foldAngle(arc_.start - nearTurn_ / 2 - kQuarterTurn);
    const KyGePoint3d textStart = polarPoint(foot, direction, v_.dimtoh ? arrow_ : 0);
    const bool isUnderlined = isTextRaised();
    layout_.leader = {foot, polarPoint(textStart, direction, isUnderlined ? size_.width : 0)};
    layout_.textAngle = readable(direction);
    text_ = polarPoint(textStart, direction, size_.width / 2);
    if (!isUnderlined) return;
    const bool goesLeft =
        v_.dimtad == kAwayFromOrigins || (foldAngle(direction + kSameDirection) < kHalfTurn) == v_.dimtoh;
    text_ = polarPoint(text_, direction + (goesLeft ? kQuarterTurn : -kQuarterTurn), rise_);
  }

  // Moves the text off the arc, as DIMTAD asks. False when it stays there.
  bool offsetAngularTextForTad() {
    if (!isTextRaised()) return false;
    if (v_.dimtih) return offsetHorizontalText();
    const bool goesInwards = v_.dimtad != kAwayFromOrigins && directionOf(toText_).y < -kSameDirection;
    text_ = polarPoint(text_, toText_, goesInwards ? -rise_ : rise_);
    return !isZero(rise_);
  }

  bool offsetHorizontalText() {
    const KyGeVector3d out = directionOf(toText_);
    const bool goesInwards = v_.dimtad != kAwayFromOrigins && out.y < 0;
    if (std::abs(out.x) <= kSameDirection) {
      text_.y += out.y < 0 && !goesInwards ? -rise_ : rise_;
      return true;
    }
    if (v_.dimtad == kAboveLine) return false;
    if (std::abs(out.y) <= kSameDirection) {
      text_.x -= rise_;
      return true;
    }
    // The corner that is nearest to the arc keeps the gap from it.
    const double sense = goesInwards ? -1 : 1;
    const KyGeVector3d toCenter(std::copysign(size_.width, out.x), std::copysign(size_.height, out.y), 0);
    text_ = arc_.center + out * (arc_.radius + sense * std::abs(v_.dimgap)) + toCenter * (sense / 2);
    return true;
  }

  // The extension line at an end of the arc: along the side, from what is measured to the arc. Nothing where
  // a measured line crosses the arc itself.
  Segment extensionLine(int end) const {
    const double angle = layout_.sector.angleAt(end), offset = v_.scaled(v_.dimexo);
    const double tolerance = kDimensionZero * (1 + arc_.center.asVector().length() + arc_.radius);
    const auto from = [&](const KyGePoint3d& start, double overshoot) {
      const double reach = (start - arc_.center).dotProduct(directionOf(angle));
      const double sense = reach < arc_.radius - tolerance ? 1 : -1;
      return Segment{polarPoint(start, angle, sense * offset),
                     polarPoint(arc_.center, angle, arc_.radius + sense * overshoot)};
    };
    if (data_.kind == Kind::kThreePointAngular) {
      return from(layout_.sector.sideAt(end) == 0 ? data_.point1 : data_.point2, v_.scaled(v_.dimexe));
    }
    const Segment line = lineAlong(angle);
    const Curve2d arc{.kind = CurveKind2d::kArc, .arc = arc_};
    if (!crossCurves2d({.kind = CurveKind2d::kSegment, .line = line}, arc, tolerance).empty()) return {};
    const KyGePoint3d tip = arc_.pointAt(angle);
    const KyGePoint3d nearest = tip.distanceTo(line.start) < tip.distanceTo(line.end) ? line.start : line.end;
    const bool liesBehindVertex = (nearest - arc_.center).dotProduct(directionOf(angle)) < -tolerance;
    return liesBehindVertex ? from(arc_.center, offset) : from(nearest, v_.scaled(v_.dimexe));
  }

  // The one of the two measured lines that runs at this angle.
  Segment lineAlong(double angle) const {
    const auto slant = [angle](const Segment& line) {
      return std::abs(std::sin(pointAngle2d(line.start, line.end) - angle));
    };
    return slant(firstLine(data_)) <= slant(secondLine(data_)) ? firstLine(data_) : secondLine(data_);
  }

  const EffectiveVariables& v_;
  const DimDrawData& data_;
  const Arc arc_;
  const double arrow_;
  const TextSize size_;
  const double rise_ = v_.textLineOffset(size_.height);  // of a text that stands on a line
  const double nearTurn_, farTurn_;  // what one arrowhead takes of the arc, and what two do
  KyGePoint3d& text_;
  double toText_ = 0;  // from the vertex
  AngularDimLayout layout_;
};

void emitAngularDimension(MakeDimensions& builder, const AngularDimLayout& layout) {
  const EffectiveVariables& v = builder.variables;
  const DimDrawData& data = builder.data;
  const Sector& sector = layout.sector;
  const bool isTwoLine = data.kind == Kind::kTwoLineAngular;
  builder.addText(layout.textAngle);
  if (isTwoLine) builder.addDefinitionPoint(data.defPoint);
  builder.addDefinitionPoint(isTwoLine ? data.point1 : data.point2);
  builder.addDefinitionPoint(isTwoLine ? data.point2 : data.point1);
  builder.addDefinitionPoint(data.point3);

  for (const int side : {0, 1}) {
    const int end = sector.sideAt(side);
    if (end == 0 ? v.dimsd1 : v.dimsd2) continue;
    builder.addArrowhead(side, sector.arc.pointAt(sector.angleAt(end)), layout.arrowDirections[end]);
  }
  for (const int side : {0, 1}) {
    const int end = sector.sideAt(side);
    if (!((isTwoLine ? side : end) == 0 ? v.dimse1 : v.dimse2))
      builder.addExtensionLine(layout.extensionLines[end]);
  }
  for (const Arc& piece : layout.pieces) builder.addDimensionArc(piece);
  builder.addDimensionLine(layout.leader);
  builder.addTextFrame(layout.textAngle);
}

}  // namespace

bool makeAngularDimension(MakeDimensions& builder) {
  const std::optional<Sector> sector = findSector(builder.data, builder.variables);
  if (sector) emitAngularDimension(builder, AngularLayouter(builder, *sector).run());
  return sector.has_value();
}

}  // namespace QvDim
