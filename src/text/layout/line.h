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
  double leadingSpace = 0;  // the gap before the ink of its first letter
  double leftOverhang = 0;  // how far that ink reaches over the word before
  double height = 0;
  int32_t verticalAlignment = 0;
  bool isMerged = false, isVertical = false;

  TextProps& first() const { return *fragments.front(); }
  bool isTab() const { return !fragments.empty() && first().isTab; }
  bool isLineBreak() const { return !fragments.empty() && first().isLineBreak; }
  // The text of all fragments.
  QvString joinedText() const;

  // Adds a fragment, or joins its text to that of the last one where no property has changed. With a context
  // the joined fragment is measured again.
  void addFragment(TextProps* fragment, void* context);
  // Fills the measures above from those of the fragments. In a horizontal line a word at the start has a
  // leading space, and any other word an overhang.
  void measure(bool startsLine);
  // Answers how many characters the word has, and gives the number of its spaces. A stack counts as one
  // character and leaves `spaces` alone.
  unsigned countSpaces(unsigned& spaces, bool trimRight) const;
  // Where the word starts at a tab stop of that type; never before the pen.
  double alignedPosition(double pen, double stop, double alignedWidth, int type) const;
  // The width of what stands before the first separator, or of the whole word when it has none.
  double decimalWidth(char16_t separator) const;
};

// What is measured of a line while it is filled.
class LineStats {
 public:
  double penAdvance = 0, leadingSpace = 0, rightExtent = 0;
  double lineHeight = 0;     // from the base line before, or from the top
  double descent = 0;        // of the lowest letter, 0 or less
  double ascent = 0;         // of the highest letter, and no less than the largest text size
  double ascentHeight = 0;   // the text size of the fragment that reaches highest
  double fontHeight = 0;     // the largest text size
  double stackedHeight = 0;  // of the tallest stack
  double lastTextHeight = 0;

  // The height within which the segments of the line are aligned to its top or middle.
  virtual double lineHeightFor(int spacingMode) const = 0;
  // What the line adds to the gap below it when the text has the spacing kAtLeast.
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

  // The width of the line from a segment on, without trailing blanks.
  double visibleWidthFrom(size_t firstSegment) const;
  // The gap below the line, in place of `belowGap`, where the next line has a paragraph with the spacing
  // kExactly or kAtLeast.
  double lineGap(double textHeight) const;
  double lineHeightFor(int mode) const override;
  double extraGap(double factor) const override;
};

struct MTextParagraph {
  std::pmr::vector<MTextLine> lines{platform::largePages()};
  TextIndent properties;
};

void addWordToLine(MTextLine& line, const MTextWord& word);
// Counts a fragment in the measures of the line, without adding it to a segment.
void addFragmentToLine(MTextLine& line, const TextProps& fragment);

// How many characters a text has. An escape counts as one.
unsigned countCharacters(std::u16string_view text);

}  // namespace QvMText
