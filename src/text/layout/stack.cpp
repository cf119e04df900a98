// Stacked fragments: fractions, tolerances, superscripts. They have a top and a bottom text, either of which
// may be empty, and a type:
//
//      1          +0.2         1 /
//     ---         -0.1          / 2
//      2
//     '/'         '^'           '#'
//
// `calculateSize` measures both texts and the room of the whole. `getStackedFragments` makes a fragment of
// each text; the bar belongs to the top one, or to the bottom one where there is no top.
#include "text/layout/fragment.h"

namespace QvMText {

// The measures of one of the two texts.
struct TextProps::Part {
  std::u16string_view units;
  double inkWidth, advance, size, inkLeft, inkRight, slantLeft, slantRight;
};

TextProps::Part TextProps::measurePart(std::u16string_view units) {
  inkWidth = advanceWidth = baseSize = slantLeft = slantRight = 0;
  inkMin = inkMax = {};
  setSlice(units);
  measurePlain();
  return {units, inkWidth, advanceWidth, baseSize, inkMin.x, inkMax.x, slantLeft, slantRight};
}

TextProps::Part TextProps::measureUpright(std::u16string_view units) {
  const double angle = obliquingAngle();
  setObliquingAngle(0);
  const Part part = measurePart(units);
  setObliquingAngle(angle);
  return part;
}

void TextProps::measureStack() {
  const bool wasVertical = isVertical();
  setVertical(false);
  const Part top = measurePart(topSlice()), bottom = measurePart(bottomSlice());
  topInkWidth = top.inkWidth, topAdvance = top.advance, topSize = top.size;
  topInkLeft = top.inkLeft, topInkRight = top.inkRight;
  bottomInkWidth = bottom.inkWidth, bottomAdvance = bottom.advance, bottomSize = bottom.size;
  bottomInkLeft = bottom.inkLeft;
  stackHeight = topSize + bottomSize;
  stackType == '#' ? sizeDiagonalStack(top, bottom) : sizeUprightStack(top, bottom);

  inkMin.x = std::min(topInkLeft, bottomInkLeft);
  slantLeft = slantRight = 0;
  if (top.units.starts_with(' ')) topInkLeft = 0;
  if (bottom.units.starts_with(' ')) bottomInkLeft = 0;
  setSlice({});
  setVertical(wasVertical);
  if (!wasVertical) return;
  actualHeight = std::max(topInkWidth, bottomInkWidth);
  trailingSpace = 0;
  baseSize = inkMax.x = std::max(topAdvance, bottomAdvance);
  advanceWidth = inkWidth = 1.5 * stackHeight - textSize() / 6 - bottomSize;
  textAdvance = advanceWidth - stackHeight - textSize() / 2;
}

// Brings the two alignment characters over each other. Answers how wide both texts are then; 0 when nothing
// has to move.
double TextProps::alignParts() {
  const size_t inTop = topSlice().find(stackAlignChar), inBottom = bottomSlice().find(stackAlignChar);
  if (stackAlignChar == 0 || inTop == std::u16string_view::npos || inBottom == std::u16string_view::npos)
    return 0;
  const double topLead = measurePart(topSlice().substr(0, inTop + 1)).advance;
  const double bottomLead = measurePart(bottomSlice().substr(0, inBottom + 1)).advance;
  alignOffset = topLead - bottomLead;
  if (isTiny(alignOffset)) return 0;
  return std::max(topAdvance - topLead, bottomAdvance - bottomLead) + std::max(topLead, bottomLead);
}

void TextProps::sizeUprightStack(const Part& top, const Part& bottom) {
  const double alignedWidth = alignParts(), slant = std::tan(obliquingAngle()) * textSize();
  const Part& wider = top.advance > bottom.advance ? top : bottom;
  stackWidth = inkWidth = std::max(top.inkWidth, bottom.inkWidth);
  advanceWidth = wider.advance - wider.inkLeft;
  inkMax.x = std::max(top.inkRight, bottom.inkRight);

  if (!isTiny(obliquingAngle()) && isShxFont()) {
    const Part upright = measureUpright(wider.units);
    advanceWidth = slant < 0 ? wider.advance - slant - std::min(top.inkLeft, bottom.inkLeft) -
                                   (upright.inkRight - wider.inkRight)
                             : wider.inkRight - upright.inkLeft;
  } else if (!isTiny(obliquingAngle())) {
    topInkWidth += top.slantRight - top.slantLeft, topInkLeft += top.slantLeft;
    bottomInkWidth += bottom.slantRight - bottom.slantLeft, bottomInkLeft += bottom.slantLeft;
    stackWidth = inkWidth = std::max(topInkWidth, bottomInkWidth);
    advanceWidth = std::abs(slant) + stackWidth;
  }
  const double widening = std::max(alignedWidth - wider.advance, 0.0);
  advanceWidth = std::max(advanceWidth, alignedWidth);
  inkWidth += widening, inkMax.x += widening;
  stackHeight += textSize() / 3;
}

void TextProps::sizeDiagonalStack(const Part& top, const Part& bottom) {
  constexpr double kSlantedGap = 1.4;  // the room beside a slanted bottom text, in gaps
  const double gap = textSize() / 3, slant = std::tan(obliquingAngle()) * textSize();
  double bottomRight = bottom.advance;
  if (!isTiny(obliquingAngle()) && isShxFont()) {
    bottomRight = bottom.inkRight;
    if (slant < 0) {
      const Part upright = measureUpright(bottom.units);
      bottomRight += upright.advance - slant - upright.inkRight;
    }
  } else if (!isTiny(obliquingAngle())) {
    topInkLeft += top.slantLeft, bottomInkLeft += bottom.slantLeft;
    if (slant >= 0) topInkRight += slant;
    bottomRight = bottom.inkRight + (slant < 0 ? kSlantedGap * gap : slant + kSlantedGap * gap / 4);
  }
  stackWidth = inkWidth = bottom.inkWidth + top.advance;
  advanceWidth = topInkRight - topInkLeft + gap + bottomRight - bottomInkLeft;
}

void TextProps::getStackedFragments(MTextFragmentData& top, MTextFragmentData& bottom) const {
  const double sixth = textSize() / 6, half = stackHeight / 2;
  GeVector3d topPlace, bottomPlace, barStart, barEnd;
  if (stackType == '#') {
    constexpr double kSlashAngle = 0.959931;  // 55 degrees
    const double topWidth = topInkRight - topInkLeft;
    topPlace = {-topInkLeft, half + (bottomLength == 0 ? sixth : 0)};
    bottomPlace = {topWidth + 2 * sixth - bottomInkLeft, topLength == 0 ? -sixth : 0};
    const GeVector3d middle(topWidth + sixth, half + (topLength == 0 || bottomLength == 0 ? sixth : 0));
    const GeVector3d arm = GeVector3d(std::cos(kSlashAngle), std::sin(kSlashAngle)) * textSize();
    barStart = middle - arm, barEnd = middle + arm;
  } else {
    double middle = half;
    if (verticalAlignment == kAlignTop && (isTiny(topInkWidth) || isTiny(bottomInkWidth))) middle = sixth;
    if (verticalAlignment == kAlignBottom && isTiny(topInkWidth)) middle = sixth + bottomSize;
    if (verticalAlignment == kAlignBottom && isTiny(bottomInkWidth)) middle = sixth;
    const auto left = [this](double partWidth, double inkLeft, double offset) {
      return (stackType == '/' ? (stackWidth - partWidth) / 2 : 0) - inkLeft +
             (offset > kTextZero ? offset : 0);
    };
    const bool isRaised = !isTiny(bottomSize) || verticalAlignment == kAlignCenter;
    topPlace = {left(topInkWidth, topInkLeft, -alignOffset), isRaised ? half + sixth : 2 * sixth};
    bottomPlace = {left(bottomInkWidth, bottomInkLeft, alignOffset), middle - sixth - bottomSize};
    barStart = {0, middle}, barEnd = {stackWidth, middle};
  }

  const auto makePart = [this](MTextFragmentData& part, std::u16string_view units, const GeVector3d& place,
                               double partWidth, double partHeight) {
    part = *this;
    part.setVertical(false);
    part.text = units;
    part.position += place;
    part.width = partWidth, part.height = partHeight;
    part.extentsDone = false;
  };
  makePart(top, topSlice(), topPlace, topAdvance, topSize);
  makePart(bottom, bottomSlice(), bottomPlace, bottomAdvance, bottomSize);
  top.isStackTop = bottom.isStackBottom = true;
  if (stackType == '^') return;
  if (topLength > 0) {
    top.hasUnderline = true;
    top.underlineStart = position + barStart, top.underlineEnd = position + barEnd;
  } else {
    bottom.hasOverline = true;
    bottom.overlineStart = position + barStart, bottom.overlineEnd = position + barEnd;
  }
}

}  // namespace QvMText
