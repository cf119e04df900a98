#include "text/layout/line_spacing.h"

namespace QvMText {

// The height of a line reaches from the base line before it to its own:
//
//     ---------------------------------------  base line before, or top of the text
//       the gap that the line before leaves   |
//       the line's own part                   |  lineHeight
//     ---------------------------------------  base line
//       belowGap, the gap for the next line
//
// A first line has no gap above it. The line's own part is as high as its tallest letter or stack, or as much
// as its spacing grants.
//
// Whatever the spacing, lines in the text's own height stand 5/3 of that height apart, times the factor. The
// modes differ in what a stack, or letters of another height, do to that. A text has one of two:
//
//     kExactly   Nothing.
//     kAtLeast   The line is as high as the tallest of them, and its gap grows and shrinks with them.
//
// A paragraph may have a spacing of its own, which then counts instead:
//
//     kExactly   Only a taller stack moves its line down. With a factor above 1, letters that are taller
//                than the spacing pull the next line up.
//     kAtLeast   Taller ones get more room where they need it. A factor below 1 doesn't bring lines in the
//                text's own height closer together.
//     kMultiple  The line is as high as the tallest of them, and its gap grows with the factor.

namespace {

void takeOffSideGaps(MTextLine& line) {
  const TextProps* first = line.segments.empty() ? nullptr : &line.segments.front().first();
  line.leadingSpace = first && !first->isStacked ? first->leadingSpace() : 0;
  line.penAdvance -= line.trailingSide + line.leadingSpace;
  line.visibleWidth = line.rightExtent - line.leadingSpace;
}

// The own part of a line in a paragraph with kAtLeast.
double heightAtLeast(const MTextLine& line, double height, double factor) {
  const double spaced = factor * height, font = line.fontHeight;
  if (line.stackedHeight > font) return std::max(line.stackedHeight, spaced * 4 / 3);
  if (font >= spaced) return font;
  return font > height ? (spaced - font) * 4 / 3 + font
                       : (height - font) / 3 + (spaced - height) * 4 / 3 + height;
}

// Vertical lines follow each other to the right: their height is the distance to the next one.
void spaceVerticalLine(MTextLine& line, const MTextRendererData& data) {
  constexpr double kSideGap = 0.9;  // in text heights
  const double height = data.textHeight;
  double distance = kSideGap * height + line.verticalExtent;
  if (data.lineSpacingStyle == MTextRendererData::kExactly) {
    distance = 2 * height;
  } else if (isTiny(line.stackedHeight) &&
             (isTiny(line.penAdvance) || line.verticalExtent <= line.penAdvance + kTextZero)) {
    line.leadingSpace = std::min(line.leadingSpace, -height / 3);
    distance = std::abs(line.leadingSpace) + line.verticalTop + height / 3 + line.verticalBottom;
  }
  line.lineHeight = distance * data.lineSpacingFactor;
}

}  // namespace

void computeLineSpacing(MTextLine& line, bool isFirstLine, const MTextRendererData& data,
                        const MTextLine* previous, const TextIndent& paragraph, bool adjustLeading) {
  if (paragraph.lineSpacingType() == TextIndent::kNoSpacing) {
    return computeDefaultLineSpacing(line, isFirstLine, data, previous, adjustLeading);
  }
  if (isFirstLine) previous = nullptr;
  if (adjustLeading) takeOffSideGaps(line);
  const double height = data.textHeight, factor = paragraph.lineSpacing();
  const double gapAbove = previous ? previous->lineGap(height) : 0;
  line.keepTrailingSpaces = data.keepTrailingSpaces;
  line.spacingFactor = factor;
  line.spacingType = paragraph.lineSpacingType();
  line.spacingMode = MTextRendererData::kAtLeast;
  if (line.spacingType == TextIndent::kExactly) {
    line.lineHeight = std::max(line.stackedHeight, factor * height) + gapAbove;
    line.belowGap = factor * height * 2 / 3;
  } else if (line.spacingType == TextIndent::kAtLeast) {
    line.lineHeight = heightAtLeast(line, height, factor) + gapAbove;
    line.belowGap = height / 3 * (factor + 1);
  } else {
    const double tallest = std::max(line.ascent, line.stackedHeight);
    const bool followsGap = previous && (previous->spacingType != TextIndent::kNoSpacing ||
                                         previous->spacingMode != MTextRendererData::kExactly);
    line.lineHeight = tallest + (followsGap ? previous->belowGap : 0);
    line.belowGap = tallest * (factor - 1) + line.fontHeight * 2 / 3 * factor;
  }
}

void computeDefaultLineSpacing(MTextLine& line, bool isFirstLine, const MTextRendererData& data,
                               const MTextLine* previous, bool adjustLeading) {
  line.keepTrailingSpaces = data.keepTrailingSpaces;
  if (data.isVerticalLayout) return spaceVerticalLine(line, data);
  if (isFirstLine) previous = nullptr;
  if (adjustLeading) takeOffSideGaps(line);
  const double height = data.textHeight, factor = data.lineSpacingFactor;
  line.spacingMode = data.lineSpacingStyle;
  if (data.lineSpacingStyle == MTextRendererData::kExactly) {
    const bool followsGap = previous && previous->spacingType != TextIndent::kNoSpacing;
    line.lineHeight =
        (isFirstLine ? height : factor * height * 5 / 3) + (followsGap ? previous->belowGap : 0);
    line.belowGap = (line.fontHeight + height) * ((factor - 1) / 2 + 1.0 / 3);
  } else {
    line.lineHeight = std::max(line.ascent, line.stackedHeight) + (previous ? previous->belowGap : 0);
    line.belowGap = height / 3 * factor + line.extraGap(factor);
  }
}

}  // namespace QvMText
