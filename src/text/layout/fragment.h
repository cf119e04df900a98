#pragma once

#include <deque>
#include <memory_resource>
#include <string_view>

#include "text/layout/layout_types.h"
#include "text/layout/text_style.h"

namespace QvMText {

class TextProps;

// A run of text in one format, as a layout hands it out.
class MTextFragmentData : public QvTextStyle {
 public:
  enum VerticalAlignment : int32_t { kAlignBottom, kAlignCenter, kAlignTop };

  bool isStackTop = false, isStackBottom = false;
  bool hasUnderline = false, hasOverline = false, hasStrike = false;  // their points are valid
  bool extentsDone = false;
  bool isLineBreak = false, isTab = false, isParagraphBreak = false, isColumnBreak = false;
  bool isField = false, isColorSet = false;
  int32_t verticalAlignment = kAlignBottom;
  GePoint3d position;  // where its base line starts
  double width = 0, height = 0;
  double advance = 0;  // to the next fragment; of a tab, its stop
  GePoint3d extMin, extMax;
  GePoint3d underlineStart, underlineEnd, overlineStart, overlineEnd, strikeStart, strikeEnd;
  QvString text;
  TextColor color;

  // Fills the sizes above by measuring `text`. A second call does nothing.
  void calculateExtents();
  void setExtentsFrom(const TextProps* measured);
  // Turns a decoration of the style into a line of its own: where `measured` has it, the ends of the line are
  // set and the flag of the style is cleared.
  void makeUnderline(const TextProps* measured);
  void makeOverline(const TextProps* measured);
  void makeStrike(const TextProps* measured);
  void makeDecorations(const TextProps* measured);
  // Moves the position and the lines, but not the box.
  void tranformBy(const QvCodeGe::GeMatrix3d& matrix);
  // Whether this fragment and another may be drawn as one. Decorations are compared by the flags of the
  // style, or by the lines that were made of them.
  bool isEqualToProperty(const MTextFragmentData& other, bool byStyleFlags) const;
};

// A fragment while it is laid out. Its slices point into the contents or into its own `text`.
class TextProps : public MTextFragmentData {
 public:
  bool isStacked = false;
  bool noMerge = false;   // a property may differ from that of the fragment before
  bool isCjkRun = false;  // a line may break before and after it

  // What `calculateSize` finds. In horizontal text:
  //
  //     position
  //     |     inkMin.x     inkMax.x
  //     |     | w  o  r  d |                     |
  //     |<----------- advanceWidth ------------->|
  //                          |<- trailingSpace ->|
  double advanceWidth = 0;  // with the slant
  double textAdvance = 0;
  double baseSize = 0, inkWidth = 0, actualHeight = 0, trailingSpace = 0, slantLeft = 0, slantRight = 0;
  double scoreFrom = 0, scoreTo = 0, overlineFrom = 0, overlineTo = 0;
  double verticalWidth = 0, verticalLead = 0;
  GeVector3d inkMin, inkMax;

  // Two texts over each other: "/" with a bar, "^" without, "#" with a slash.
  char16_t stackType = 0, stackAlignChar = 0;
  double topInkWidth = 0, bottomInkWidth = 0, topAdvance = 0, bottomAdvance = 0, topSize = 0, bottomSize = 0;
  double topInkLeft = 0, bottomInkLeft = 0, topInkRight = 0, alignOffset = 0, stackWidth = 0, stackHeight = 0;

  const char16_t *topText = nullptr, *bottomText = nullptr, *textStart = nullptr;
  const char16_t* sourceStart = nullptr;  // with its format codes
  int topLength = 0, bottomLength = 0, textLength = 0, sourceLength = 0;

  std::u16string_view slice() const { return viewOf(textStart, textLength); }
  std::u16string_view topSlice() const { return viewOf(topText, topLength); }
  std::u16string_view bottomSlice() const { return viewOf(bottomText, bottomLength); }
  void setSlice(std::u16string_view units) {
    textStart = units.data();
    textLength = static_cast<int>(units.size());
  }
  QvString getString() const { return slice(); }
  bool isHasText() const { return isStacked ? topLength > 0 || bottomLength > 0 : textLength > 0; }
  void setAsLineBreak() { isLineBreak = true; }

  // Measures the text of the slice, or both texts of a stack. The arguments change nothing.
  void calculateSize(void* context = nullptr, bool flag = true);
  void calculateScorePos();
  // The two texts of a stack, placed around the position of the stack.
  void getStackedFragments(MTextFragmentData& top, MTextFragmentData& bottom) const;

  double getActualHeight(bool fromMeasure) const {
    return fromMeasure ? actualHeight : isStacked ? stackHeight : std::max(textSize(), actualHeight);
  }
  double getHeightForAligned(bool fromMeasure) const {
    return fromMeasure ? actualHeight : isStacked ? stackHeight : textSize();
  }
  double leadingSpace() const { return isVertical() ? inkMin.x : std::max(0.0, inkMin.x); }
  double endingSpace() const { return isVertical() ? 0 : std::max(0.0, textAdvance - inkMax.x); }
  bool showsNothing() const { return isTiny(advanceWidth - trailingSpace); }

 private:
  struct Part;

  static std::u16string_view viewOf(const char16_t* start, int length) {
    return start && length > 0 ? std::u16string_view(start, length) : std::u16string_view();
  }
  void measurePlain();
  void measureStack();
  Part measurePart(std::u16string_view units);
  Part measureUpright(std::u16string_view units);
  double alignParts();
  void sizeUprightStack(const Part& top, const Part& bottom);
  void sizeDiagonalStack(const Part& top, const Part& bottom);
};

// Words point to fragments, so these never move.
using FragmentList = std::pmr::deque<TextProps>;

}  // namespace QvMText
