/*
 * Lays out multiline text as one horizontal column, as several, or as vertical lines.
 * explodeFragments sets up the base style and picks one of three routes, and each builds a Layout,
 * which parses the contents into fragments and groups these into paragraphs and lines. A first
 * pass over the lines fixes their spacing and writes the resulting sizes to the data; a second
 * moves a pen and emits fragments. The second needs the sizes of the first, and Layout::finish
 * comes last because it turns what has been emitted.
 */
#include "text/layout/layout.h"

#include "platform/large_pages.h"
#include "text/layout/emission.h"
#include "text/layout/line_breaking.h"
#include "text/layout/line_spacing.h"
#include "text/layout/tokeniser.h"

namespace QvMText {

namespace {

using QvCodeGe::GeMatrix3d;

constexpr std::u16string_view kJoiningSpace(&kNoBreakSpace, 1);

// What the three layouts share: from contents to lines, and from placed fragments into the text's plane.
class Layout {
 public:
  Layout(MTextRendererData& data, const QvString& contents, const TextProps& base, FragmentOutput& out)
      : data_(data),
        properties_(1, base),
        reader_(contents, properties_.back().getFont(), properties_.back().getBigFont()),
        out_(out),
        start_(out.size()) {
    reader_.fieldSpans = data.fieldSpans;
    reader_.boldItalicCodes = data.boldItalicCodes || data.isVerticalLayout;
    reader_.cjkBreaking = !data.isVerticalLayout || data.hasUsableWidth();
    ParagraphList indents;
    parseFragments(reader_, fragments_, properties_, indents);
    properties_.resize(1);
    buildParagraphs(this, data, fragments_, indents, paragraphs);

    // Relies on buildParagraphs giving at least one paragraph with a line, even for empty
    // contents.
    data.firstLineAscent = paragraphs.front().lines.front().ascent;
    data.lastLineDescent = std::abs(lastLine().descent);
    data.columnsUsed = 1;
  }

  const MTextLine& lastLine() const { return paragraphs.back().lines.back(); }

  // `visit(paragraph, line, previous)`; the first line has none before it.
  template <class Visit>
  void forEachLine(Visit visit) {
    const MTextLine* previous = nullptr;
    for (MTextParagraph& paragraph : paragraphs) {
      for (MTextLine& line : paragraph.lines) visit(paragraph, line, std::exchange(previous, &line));
    }
  }

  void finish() {
    // Fragments that were in the output before start_ belong to others and are neither changed nor
    // turned.
    if (out_.size() > start_) out_.back().isLineBreak = false;
    GeVector3d x, y, z;
    getTextAxes(data_, x, y, z);
    // Text is laid out level, then turned about its location, which stays in place. With a
    // direction of (0, 1, 0) and a normal of (0, 0, 1), a fragment 3 to the right of the location
    // ends 3 above it.
    const GeMatrix3d turn = GeMatrix3d().setCoordSystem(data_.location, x, y, z) *
                            GeMatrix3d::translation(-data_.location.asVector());
    if (turn.isIdentity()) return;
    for (size_t i = start_; i < out_.size(); ++i) out_[i].tranformBy(turn);
  }

  std::vector<MTextParagraph> paragraphs;

 private:
  const MTextRendererData& data_;
  std::deque<TextProps> properties_;
  MTextIterator reader_;
  // Declared before fragments_, which takes its memory from here, and so destroyed after it.
  std::pmr::monotonic_buffer_resource memory_{platform::largePages()};
  FragmentList fragments_{&memory_};
  FragmentOutput& out_;
  const size_t start_;
};

// How much of the text's width lies left of its location.
double shareAtLeft(const MTextRendererData& data) { return static_cast<int>(data.horizontalMode()) / 2.0; }

// What a text has below its last base line.
double depthBelow(const MTextParagraph& last, const MTextRendererData& data) {
  constexpr double kFullGap = 0.8, kLeastSpacing = 0.25;
  const MTextLine& line = last.lines.back();
  const double height = data.textHeight, spacing = last.properties.lineSpacing();
  const TextIndent::LineSpacing type = last.properties.lineSpacingType();
  double gap = 0;
  // A third of the text height. Below a spacing of 0.8 it shrinks evenly, through nothing at 0.6.
  if (type == TextIndent::kAtLeast || type == TextIndent::kMultiple) {
    // At a height of 3, a spacing of 0.7 gives 0.5 and one of 0.5 gives -0.5; from 0.25 down it
    // stays at -1.75.
    gap = spacing < kFullGap ? (std::max(kLeastSpacing, spacing) * 10 - 6) * height / 6 : height / 3;
  }
  if (type == TextIndent::kExactly) return line.spacingFactor - 1 > kTextZero ? 0 : line.belowGap;
  if (data.lineSpacingStyle == MTextRendererData::kExactly) return gap + height / 3;
  return isTiny(gap) ? gap + std::max(0.0, -line.descent) : gap;
}

// Shares the lines out among the columns, and marks the first of each later column.
class ColumnFiller {
 public:
  ColumnFiller(MTextRendererData& data, ColumnsData& columns)
      : data_(data),
        columns_(columns),
        isDynamic_(columns.type == ColumnsData::kDynamic),
        hasOwnHeights_(isDynamic_ && !columns.autoHeight),
        limit_(hasOwnHeights_ && !columns.heights.empty() ? heightOf(0) : data.height) {
    constexpr uint32_t kMostBreaks = 65535;
    const uint32_t byCount = std::max(columns.count, 1u) - 1;
    // Fixed columns break at most count - 1 times. Dynamic ones break freely when heights are
    // automatic, never for fullness when no heights are given, and otherwise by count, or freely
    // if that is one or less.
    mostBreaks_ = !isDynamic_               ? byCount
                  : columns.autoHeight      ? kMostBreaks
                  : columns.heights.empty() ? 0
                  : byCount > 0             ? byCount
                                            : kMostBreaks;
    data.actualHeight = limit_;
    columns.usedWidths.clear();
    columns.usedHeights.clear();
  }

  void add(const MTextParagraph& paragraph, MTextLine& line, const MTextLine* previous) {
    if (&line == &paragraph.lines.front()) height_ += paragraph.properties.spaceBefore();
    computeLineSpacing(line, !previous, data_, previous, paragraph.properties, true);
    const bool mayBreak = breaks() < mostBreaks_;
    // On entry isColumnEnd says that a column break follows this line; afterwards it says that the
    // line opens a new column. followsBreakCode_ hands the break on to the next line.
    const bool isForced = std::exchange(followsBreakCode_, line.isColumnEnd) && (isDynamic_ || mayBreak);
    // A negative limit means none. At a limit of 10, with 7 filled, a line of 2 with a descent of
    // -1 reaches 10 and counts as full.
    const bool isFull =
        limit_ >= -kTextZero && height_ + line.lineHeight - line.descent - limit_ >= -kTextZero;
    // The first line of the text stays put however tall it is, or an empty column would be closed
    // before it.
    line.isColumnEnd = isForced || (isFull && mayBreak && previous);
    if (line.isColumnEnd) {
      closeColumn();
      // The spacing found above was for a line below another; this one now stands at the top of a
      // column.
      computeLineSpacing(line, true, data_, previous, paragraph.properties, false);
      // breaks() already counts the column just closed, so it is the index of the new one.
      if (hasOwnHeights_) limit_ = heightOf(breaks());
      data_.actualHeight = std::max(data_.actualHeight, limit_);
    }
    height_ += line.lineHeight;
    width_ = std::max(width_, line.visibleWidthFrom(0));
    if (line.isLastLine) height_ += paragraph.properties.spaceAfter();
  }

  void finish(const MTextLine& last) {
    // An index, not a count; fixed columns all count, filled or not. With index 2, a width of 10
    // and a gutter of 1, the actual width is 2 + 30 = 32.
    const uint32_t lastColumn = isDynamic_ ? breaks() : mostBreaks_;
    const bool isExact = data_.lineSpacingStyle == MTextRendererData::kExactly;
    columns_.totalHeight = height_ + (isExact ? data_.textHeight / 3 : std::max(0.0, -last.descent));
    data_.columnsUsed = static_cast<int32_t>(lastColumn);
    data_.actualWidth =
        lastColumn > 0 ? lastColumn * columns_.gutter + (lastColumn + 1.0) * columns_.width : width_;
    if (lastColumn == 0) data_.actualHeight = columns_.totalHeight;
    if (isDynamic_) columns_.count = lastColumn + 1;
    // Comes last, since it resets height_ and width_ and adds to breaks().
    closeColumn();
  }

 private:
  uint32_t breaks() const { return static_cast<uint32_t>(columns_.usedHeights.size()); }
  double heightOf(size_t column) const {
    constexpr double kNoLimit = -1;
    return column < columns_.heights.size() && columns_.heights[column] != 0 ? columns_.heights[column]
                                                                             : kNoLimit;
  }
  void closeColumn() {
    columns_.usedWidths.push_back(std::exchange(width_, 0));
    columns_.usedHeights.push_back(std::exchange(height_, 0));
  }

  MTextRendererData& data_;
  ColumnsData& columns_;
  const bool isDynamic_, hasOwnHeights_;
  double limit_;
  uint32_t mostBreaks_;
  double width_ = 0, height_ = 0;  // of the present column
  bool followsBreakCode_ = false;
};

}  // namespace

QvString prepareContents(const QvString& contents) {
  // From the left. The joining space may be written with one backslash or two; four are no part of it.
  static constexpr std::pair<std::u16string_view, std::u16string_view> kReplacements[] = {
      {u"\\\\\\\\", u"\\\\\\\\"}, {u"\\\\~", kJoiningSpace}, {u"\\~", kJoiningSpace}};
  if (contents.find(u'~') < 0) return contents;
  std::u16string prepared;
  for (std::u16string_view rest = contents.view(); !rest.empty();) {
    std::pair step(rest.substr(0, 1), rest.substr(0, 1));
    for (const auto& replacement : kReplacements) {
      // At one position at most one entry can match, so their order is free. Three backslashes and
      // a tilde give one backslash and the space; after four the tilde is copied as it stands.
      if (rest.starts_with(replacement.first)) step = replacement;
    }
    prepared += step.second;
    rest.remove_prefix(step.first.size());
  }
  return prepared;
}

void getTextAxes(const MTextRendererData& data, GeVector3d& xAxis, GeVector3d& yAxis, GeVector3d& zAxis) {
  xAxis = data.direction;
  zAxis = data.normal();
  // The direction must not be parallel to the normal, or their product has no length.
  yAxis = zAxis.crossProduct(xAxis).normalize();
}

void MTextRenderer::explodeFragments(MTextRendererData& data, ColumnsData& columns, TextProps* base,
                                     std::vector<MTextFragmentData>* out) {
  constexpr uint8_t kByStyle = 5;
  // Directions 1 and 2 are horizontal and the others below 5 vertical; from 5 on the base keeps
  // the flag it came with.
  if (data.flowDirection < kByStyle) base->setVertical(data.flowDirection != 1 && data.flowDirection != 2);
  base->setUpsideDown(false);
  base->setBackward(false);
  base->setTextSize(data.textHeight);
  if (base->isVertical()) return drawVMText(data, base, out);
  if (columns.type == ColumnsData::kNoColumns) return drawHMText(data, base, out);
  drawMultiColumnsHMText(data, columns, base, out);
}

void MTextRenderer::drawHMText(MTextRendererData& data, TextProps* base,
                               std::vector<MTextFragmentData>* out) {
  // Set before the Layout is built, because its constructor already works with the data.
  data.isVerticalLayout = data.isWrapping = false;
  Layout layout(data, prepareContents(data.contents), *base, *out);
  double height = 0, width = 0, blankWidth = 0;
  size_t segments = 0;
  layout.forEachLine([&](const MTextParagraph& paragraph, MTextLine& line, const MTextLine* previous) {
    computeLineSpacing(line, !previous, data, previous, paragraph.properties, true);
    height += line.lineHeight;
    if (line.isLastLine) height += paragraph.properties.spaceBefore() + paragraph.properties.spaceAfter();
    width = std::max(width, line.visibleWidthFrom(0));
    // Used only if no line shows anything, so that a text of spaces can still have a width.
    blankWidth = std::max({blankWidth, line.penAdvance, line.trailingSide});
    segments += line.segments.size();
  });
  const MTextLine& last = layout.lastLine();
  // An empty last line adds no height, unless it is the only line of its paragraph.
  if (layout.paragraphs.back().lines.size() > 1 && isTiny(last.visibleWidthFrom(0)))
    height -= last.lineHeight;
  data.actualHeight = height + depthBelow(layout.paragraphs.back(), data);
  data.actualWidth = isTiny(width) ? blankWidth : width;

  if (out->empty()) platform::reserveInLargePages(*out, segments);
  GePoint3d pen = data.location;
  addjustColumn(pen, data.actualHeight, data.attachment);
  for (MTextParagraph& paragraph : layout.paragraphs) {
    pen.x = data.location.x;
    emitParagraph(paragraph, pen, data.horizontalMode() == QvDb::kTextCenter,
                  data.horizontalMode() == QvDb::kTextRight, data.width, *out);
  }
  layout.finish();
}

GePoint3d MTextRenderer::getFirstColumnPos(const MTextRendererData& data, const ColumnsData& columns) {
  // Three columns of 10 with gutters of 2 give 24 here; at a share of 0.5 the first column starts
  // 12 to the left. The count must be final, so ColumnFiller::finish has to run before.
  const double others = (columns.count - 1.0) * (columns.width + columns.gutter);
  return data.location - GeVector3d(others * shareAtLeft(data), 0, 0);
}

void MTextRenderer::addjustColumn(GePoint3d& point, double columnHeight, int attachment) {
  // Attachments 4 to 6 centre the column on the point and 7 to 9 stand it on the point: at a
  // height of 8 the top rises by 4 or by 8. Others leave the point at the top.
  if (attachment >= 4 && attachment <= 9) point.y += attachment < 7 ? columnHeight / 2 : columnHeight;
}

void MTextRenderer::drawMultiColumnsHMText(MTextRendererData& data, ColumnsData& columns, TextProps* base,
                                           std::vector<MTextFragmentData>* out) {
  QvString contents = data.contents;
  contents.replace(u"\\~", kJoiningSpace);
  const bool lacksWidth =
      columns.type == ColumnsData::kDynamic && !columns.autoHeight && isTiny(columns.width);
  // The text height stands in as the width to wrap at; columns.width itself is unchanged.
  data.width = lacksWidth ? data.textHeight : columns.width;
  data.isVerticalLayout = false;
  data.isWrapping = true;
  Layout layout(data, contents, *base, *out);
  ColumnFiller filler(data, columns);
  layout.forEachLine([&filler](const MTextParagraph& paragraph, MTextLine& line, const MTextLine* previous) {
    filler.add(paragraph, line, previous);
  });
  filler.finish(layout.lastLine());

  const GePoint3d first = getFirstColumnPos(data, columns);
  size_t nextColumn = 0;
  GePoint3d column;
  layout.forEachLine([&](const MTextParagraph& paragraph, MTextLine& line, const MTextLine* previous) {
    // Since ColumnFiller::add, isColumnEnd marks the line that opens a column. There are as many
    // of these, with the first line, as entries in usedHeights, so the index stays in range.
    if (!previous || line.isColumnEnd) {
      column = first + GeVector3d(static_cast<double>(nextColumn) * (columns.width + columns.gutter), 0, 0);
      addjustColumn(column, columns.usedHeights[nextColumn++], data.attachment);
    }
    const bool isFirstLine = &line == &paragraph.lines.front();
    if (isFirstLine) column.y -= paragraph.properties.spaceBefore();
    // A copy, so that the shift of one line in x does not reach the next; only y is taken back.
    GePoint3d pen = column;
    bool centered = data.horizontalMode() == QvDb::kTextCenter,
         right = data.horizontalMode() == QvDb::kTextRight;
    alignParagraph(paragraph.properties, columns.width, pen.x, centered, right);
    emitLine(line, pen, centered, right, isFirstLine, paragraph.properties, *out, columns.width);
    column.y = pen.y - (line.isLastLine ? paragraph.properties.spaceAfter() : 0);
  });
  layout.finish();
}

void MTextRenderer::drawVMText(MTextRendererData& data, TextProps* base,
                               std::vector<MTextFragmentData>* out) {
  data.isVerticalLayout = true;
  data.isWrapping = false;
  Layout layout(data, prepareContents(data.contents), *base, *out);
  data.actualWidth = data.actualHeight = 0;
  layout.forEachLine([&](const MTextParagraph&, MTextLine& line, const MTextLine* previous) {
    computeDefaultLineSpacing(line, !previous, data, previous, false);
    data.actualHeight = std::max(data.actualHeight, line.penAdvance - line.trailingSide);
    // Lines stand side by side: each counts its line height, but the last only its own extent.
    data.actualWidth += &line == &layout.lastLine() ? line.verticalExtent : line.lineHeight;
  });

  GePoint3d pen = data.location;
  // Text with exact spacing and no usable width starts at the location whatever its horizontal
  // mode.
  if (data.hasUsableWidth() || data.lineSpacingStyle != MTextRendererData::kExactly) {
    pen.x -= data.actualWidth * shareAtLeft(data);
  }
  for (MTextParagraph& paragraph : layout.paragraphs) {
    emitVerticalParagraph(paragraph, pen, data.verticalMode() == QvDb::kTextHalfHeight,
                          data.verticalMode() == QvDb::kTextBottom, data.width, *out);
  }
  layout.finish();
}

}  // namespace QvMText
