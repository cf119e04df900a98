#include "text/layout/line_spacing.h"

namespace QvMText {

namespace {

void takeOffSideGaps(MTextLine& line) {
  const TextProps* first = line.segments.empty() ? nullptr : &line.segments.front().first();
  line.leadingSpace = first && !first->isStacked ? first->leadingSpace() : 0;
  line.penAdvance -= line.trailingSide + line.leadingSpace;
  line.visibleWidth = line.rightExtent - line.leadingSpace;
}

double heightAtLeast(const MTextLine& line, double height, double factor) {
  const double spaced = factor * height, font = line.fontHeight;
  if (line.stackedHeight > font) return std::max(line.stackedHeight, spaced * 4 / 3);
  if (font >= spaced) return font;
  return font > height ? (spaced - font) * 4 / 3 + font
                       : (height - font) / 3 + (spaced - height) * 4 / 3 + height;
}

void spaceVerticalLine(MTextLine& line, const MTextRendererData& data) {
  const double height = data.textHeight;
  double distance = 0.9 * height + line.verticalExtent;
  if (data.lineSpacingStyle == MTextRendererData::kExactly) {
    distance = 2 * height;
  } else if (isTiny(line.stackedHeight) &&
             (isTiny(line.penAdvance) || line.verticalExtent <= line.penAdvance + kTiny)) {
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
