#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>
#include <vector>

#include "text/layout/portable_geometry.h"
#include "text/layout/wide_string.h"

// What a layout is given: the properties of paragraphs, of columns and of the whole text.
namespace QvMText {

using QvCodeGe::GePoint3d;
using QvCodeGe::GeVector3d;

// Lengths in a text up to this count as none.
inline constexpr double kTextZero = 1e-10;
constexpr bool isTiny(double length) { return -kTextZero <= length && length <= kTextZero; }

namespace QvDb {

enum TextHorzMode : int32_t { kTextLeft, kTextCenter, kTextRight };
enum TextVertMode : int32_t { kTextBaseline, kTextBottom, kTextHalfHeight, kTextTop };

}  // namespace QvDb

struct Tabulation {
  enum Type : int32_t { kLeft, kCenter, kRight, kDecimalPoint, kDecimalComma, kDecimalSpace };

  double position = 0;  // from the start of the line
  int32_t type = kLeft;
  bool isExplicit = true;
};

// The properties of a paragraph.
class TextIndent {
 public:
  enum Alignment : int32_t { kNoAlignment, kLeft, kCenter, kRight, kJustified, kDistributed };
  enum LineSpacing : int32_t { kNoSpacing, kExactly, kAtLeast, kMultiple };

  TextIndent() = default;
  explicit TextIndent(double textHeight) : tabsStep_(4 * textHeight) {}

  // kNoAlignment leaves the paragraph to the text's own alignment; `alignment` still answers the last one.
  void setAlignment(Alignment alignment);
  Alignment alignment() const { return alignment_; }
  bool isAlignment() const { return isAligned_; }
  bool isAligned(Alignment alignment) const { return isAligned_ && alignment_ == alignment; }
  // kNoSpacing leaves the paragraph to the text's own spacing, whatever the value. Else the value is a
  // factor.
  void setLineSpacing(LineSpacing type, double value);
  LineSpacing lineSpacingType() const { return spacingType_; }
  double lineSpacing() const { return spacing_; }

  // The indentation of the first line is set relative to that of the paragraph, and answered from the edge.
  void setFirstLineIndentation(double value) { firstLine_ = value; }
  void setParagraphIndentation(double value) { left_ = value; }
  void setParagraphRightIndentation(double value) { right_ = value; }
  double firstLineIndentation() const { return isIndented_ ? std::max(0.0, firstLine_ + left_) : 0; }
  double paragraphIndentation() const { return isIndented_ ? std::max(0.0, left_) : 0; }
  double paragraphRightIndentation() const { return isIndented_ ? right_ : 0; }
  bool isBullet() const { return firstLine_ < 0; }
  void setUseIndentation(bool on) { isIndented_ = on; }
  bool useIndentation() const { return isIndented_; }
  // From now on format codes give indentations and tab stops in text heights.
  void setXIndent() { isXIndent_ = true; }
  bool isXIndent() const { return isXIndent_; }

  // The space above and below the paragraph. 0 stands for a quarter of the text height.
  void setSpaceBefore(bool on, double value) { hasSpaceBefore_ = on, spaceBefore_ = value; }
  void setSpaceAfter(bool on, double value) { hasSpaceAfter_ = on, spaceAfter_ = value; }
  double spaceBefore() const { return hasSpaceBefore_ ? spaceOf(spaceBefore_) : 0; }
  double spaceAfter() const { return hasSpaceAfter_ ? spaceOf(spaceAfter_) : 0; }

  double tabsStep() const { return tabsStep_; }
  int getTabSpaces(double) const { return 1; }
  void addTabulation(const Tabulation& stop);
  void clearTabs() { tabs_.reset(); }
  const std::vector<Tabulation>& getTabulations() const;
  // Gives the first tab stop after both positions, or a default one where the paragraph has none there.
  // Always true.
  bool getTabulation(double minPosition, double position, Tabulation& stop, bool defaultOnly) const;

 private:
  // Shared by the paragraphs that inherit them.
  struct Tabs {
    std::vector<Tabulation> stops;
    std::vector<double> farthest;  // of the stops up to each, to be searched
  };
  double spaceOf(double value) const { return isTiny(value) ? tabsStep_ / 16 : value; }

  std::shared_ptr<Tabs> tabs_;
  double firstLine_ = 0, left_ = 0, right_ = 0, tabsStep_ = 0, spacing_ = 0, spaceBefore_ = 0,
         spaceAfter_ = 0;
  Alignment alignment_ = kNoAlignment;
  LineSpacing spacingType_ = kNoSpacing;
  bool isAligned_ = false, hasSpaceBefore_ = false, hasSpaceAfter_ = false, isIndented_ = true;
  bool isXIndent_ = false;
};

struct ColumnsData {
  // Static columns have a fixed number; dynamic ones are added as the height runs out.
  enum Type : int32_t { kNoColumns, kStatic, kDynamic };

  uint32_t count = 0;
  int32_t type = kNoColumns;
  bool autoHeight = false, isFlowReversed = false;  // the layout doesn't read the second
  double gutter = 0, width = 0;
  std::vector<double> heights;  // of dynamic columns without `autoHeight`; 0 is no limit

  // Written by the layout.
  double totalHeight = 0;
  std::vector<double> usedWidths, usedHeights;
};

struct MTextRendererData {
  enum SpacingStyle : uint16_t { kAtLeast = 1, kExactly = 2 };

  uint8_t attachment = 1;     // 1 to 9: rows from the top, in each from the left
  uint8_t flowDirection = 1;  // 1 and 2 horizontal, from 5 on as the style says, else vertical
  bool fieldSpans = false;    // "%<" ... ">%" is a fragment of its own
  bool splitLongWords = false, keepTrailingSpaces = false, boldItalicCodes = true;
  double width = 0;   // 0 breaks no lines
  double height = 0;  // of columns
  double textHeight = 0, lineSpacingFactor = 1;
  uint16_t lineSpacingStyle = kAtLeast;
  GePoint3d location;
  GeVector3d direction{1, 0, 0}, planeNormal{0, 0, 1};
  QvString contents;

  // Written by the layout. The column layout counts from 0.
  bool isVerticalLayout = false, isWrapping = false;
  double actualHeight = 0, actualWidth = 0, firstLineAscent = 0, lastLineDescent = 0;
  int32_t columnsUsed = 1;

  // For the caller's own use.
  uint16_t keptWord = 1;
  double keptNumber = 0;
  GePoint3d keptPoints[2];

  const GeVector3d& normal() const { return planeNormal; }
  QvDb::TextHorzMode horizontalMode() const;
  QvDb::TextVertMode verticalMode() const;
  // A width of less than a tenth of the text height is taken as no width at all.
  bool hasUsableWidth() const { return textHeight < 10 * width; }
};

}  // namespace QvMText
