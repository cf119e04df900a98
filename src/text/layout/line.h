#pragma once

#include <vector>

#include "platform/large_pages.h"
#include "text/layout/fragment.h"

namespace QvMText {

// Fragments that stay together: a word, or in a line a segment, which is drawn as one. They aren't owned.
class MTextWord {
 public:
  std::vector<TextProps*> fragments;
  double width = 0;
  double visibleWidth = 0;  // without what trails the last letter
  double leadingSpace = 0, leftOverhang = 0, height = 0;
  int32_t verticalAlignment = 0;
  bool isMerged = false, isVertical = false;

  TextProps& first() const { return *fragments.front(); }
  bool isTab() const { return !fragments.empty() && first().isTab; }
  bool isLineBreak() const { return !fragments.empty() && first().isLineBreak; }
  // The slices of all fragments.
  QvString joinedText() const;

  // Joins it to the last fragment where no property has changed. That is measured again if there is a
  // context.
  void addFragment(TextProps* fragment, void* context);
  void measure(bool startsLine);
  // Answers the number of characters; for a stack 1, and then `spaces` is left alone.
  unsigned countSpaces(unsigned& spaces, bool trimRight) const;
  // Where the word starts at a tab stop of that type; never before the pen.
  double alignedPosition(double pen, double stop, double alignedWidth, int type) const;
  double decimalWidth(char16_t separator) const;
};

class LineStats {
 public:
  double penAdvance = 0, leadingSpace = 0, rightExtent = 0;
  double lineHeight = 0;  // from the base line before, or from the top
  double descent = 0, ascent = 0, fontHeight = 0, stackedHeight = 0, lastTextHeight = 0;
  double ascentHeight = 0;  // the text size of the fragment that reaches highest

  virtual double lineHeightFor(int spacingMode) const = 0;
  virtual double extraGap(double factor) const = 0;

 protected:
  ~LineStats() = default;
};

class MTextLine final : public LineStats {
 public:
  std::vector<MTextWord> segments;
  double startX = 0, trailingSide = 0, visibleWidth = 0;
  double belowGap = 0;  // what it adds to the next line's height
  double verticalExtent = 0, verticalTop = 0, verticalBottom = 0;
  // The text's style of spacing, and what the paragraph has instead.
  uint16_t spacingMode = 0;
  int32_t spacingType = TextIndent::kNoSpacing;
  double spacingFactor = 0;
  bool isColumnEnd = false, isLastLine = false, isVertical = false, keepTrailingSpaces = false;

  // Without trailing blanks.
  double visibleWidthFrom(size_t firstSegment) const;
  // Below it, before a paragraph with a spacing of its own.
  double lineGap(double textHeight) const;
  double lineHeightFor(int mode) const override;
  double extraGap(double factor) const override;
};

struct MTextParagraph {
  std::pmr::vector<MTextLine> lines{platform::largePages()};
  TextIndent properties;
};

void addWordToLine(MTextLine& line, const MTextWord& word);
// To its statistics only.
void addFragmentToLine(MTextLine& line, const TextProps& fragment);

// An escape counts as one.
unsigned countCharacters(std::u16string_view text);

}  // namespace QvMText
