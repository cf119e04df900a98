/*
 * Gives the segments of measured lines their places and appends them to the output as fragments.
 * Each line of a paragraph gets its own `LineEmitter`, which chooses between vertical, plain and
 * spread placement and turns the segments into runs, stacks, words or letters. The pen passes by
 * reference from line to line, while the emitter works on a copy. The emitter remembers where its
 * line begins in the output, since merging, undecorating and marking the end work on that line's
 * fragments alone, after the whole line is out.
 */
#include "text/layout/emission.h"

#include "text/layout/escapes.h"

namespace QvMText {

namespace {

void emitStack(const TextProps& stack, FragmentOutput& out) {
  MTextFragmentData parts[2];
  stack.getStackedFragments(parts[0], parts[1]);
  for (MTextFragmentData& part : parts) {
    // A stack may lack its upper or lower part; an empty part makes no fragment.
    if (!part.text.isEmpty()) out.push_back(std::move(part));
  }
}

void measureAs(TextProps& fragment, QvString text) {
  fragment.text = std::move(text);
  // The slice must view the fragment's own copy of the text, so the text is moved in first, and
  // measuring comes last because it works on the slice.
  fragment.setSlice(fragment.text.view());
  fragment.calculateSize();
}

void emitText(MTextWord& segment, FragmentOutput& out, bool isLastSegment) {
  TextProps& first = segment.first();
  MTextFragmentData& run = out.emplace_back(first);
  run.text = segment.joinedText();
  // The fragments were measured one by one. For slanted text in several fragments the joined text
  // is measured again, and `place` then moves the pen by this width.
  if (segment.fragments.size() > 1 && first.obliquingAngle() != 0) {
    measureAs(first, run.text);
    segment.width = first.advanceWidth;
  }
  if (!first.isDecorated() || (run.text.isEmpty() && !first.isTab)) return;
  // At the end of a line the decorations are measured without the trailing spaces, though the run
  // keeps them in its text. If nothing but spaces was there, no text is left after trimming and
  // the lines are switched off below.
  measureAs(first, isLastSegment ? QvString(run.text).trimRight(' ') : run.text);
  if (first.isHasText() || first.isTab) return run.makeDecorations(&first);
  run.setUnderlined(false);
  run.setOverlined(false);
  run.setStriked(false);
}

// Emits a text in the format of `first`, with the decorations of `decorated` if there is one. The pen goes
// after it.
void emitPiece(const TextProps& first, const TextProps* decorated, std::u16string_view text, GePoint3d& pen,
               FragmentOutput& out) {
  // The format comes from the segment's first fragment even when the text comes from later ones;
  // only the decorations may come from another fragment.
  MTextFragmentData& piece = out.emplace_back(first);
  piece.position = pen;
  piece.text = text;
  if (decorated) {
    // Measuring changes the text and size of what it measures, so it works on a copy and the
    // segment stays as it was.
    TextProps measured = *decorated;
    measured.position = pen;
    measureAs(measured, piece.text);
    piece.setExtentsFrom(&measured);
    piece.makeDecorations(&measured);
  } else {
    piece.calculateExtents();
  }
  pen.x += piece.advance;
}

// Slices are collected until one ends in spaces, so a word may span fragments: "ab" and "c " give
// the one piece "abc ". Spaces inside a slice are not looked for, so the gaps rely on a slice
// ending where a word does.
void emitWords(const MTextWord& segment, GePoint3d& pen, double extra, FragmentOutput& out) {
  std::u16string word;
  const TextProps* ending = &segment.first();
  bool isDecorated = false;
  for (const TextProps* fragment : segment.fragments) {
    word += fragment->slice();
    isDecorated |= fragment->isDecorated();
    const size_t spaces = fragment->slice().size() - withoutTrailing(fragment->slice(), u" ").size();
    if (spaces == 0) continue;
    ending = fragment;
    emitPiece(segment.first(), isDecorated ? ending : nullptr, std::exchange(word, {}), pen, out);
    // Each space widens by `extra`, so two spaces with an `extra` of 3 move the pen by 6 beyond
    // the piece's own advance.
    pen.x += static_cast<double>(spaces) * extra;
  }
  // What follows the last space has no gap after it.
  if (!word.empty()) emitPiece(segment.first(), isDecorated ? ending : nullptr, word, pen, out);
}

void emitLetters(const MTextWord& segment, GePoint3d& pen, double extra, FragmentOutput& out) {
  const TextProps& first = segment.first();
  const QvString text = segment.joinedText();
  for (std::u16string_view rest = text.view(); !rest.empty(); pen.x += extra) {
    // A character written as several units stays whole: "%%176" is one piece of five units, and a
    // surrogate pair is one of two.
    const size_t length = firstCharacterLength(rest);
    emitPiece(first, first.isDecorated() ? &first : nullptr, rest.substr(0, length), pen, out);
    rest.remove_prefix(length);
  }
}

// Gives the segments of one line their places. As a rule they follow each other from where the alignment puts
// the start of the line (`emitPlain`). In a justified line, what stands after the last tab is spread over
// the width: with equal gaps between words, or between letters when it is distributed (`emitSpread`).
class LineEmitter {
 public:
  LineEmitter(MTextLine& line, bool isFirstLine, FragmentOutput& out)
      : line_(line), isFirstLine_(isFirstLine), out_(out), start_(out.size()) {}

  void emitVertical(GePoint3d pen, bool middle, bool bottom) {
    // Moves the pen up by half or all of the line's length without its trailing side. With a
    // `penAdvance` of 10 and a `trailingSide` of 2, that is 4 for the middle and 8 for the bottom.
    pen.y += (line_.penAdvance - line_.trailingSide) * (middle ? 0.5 : bottom ? 1 : 0);
    for (size_t i = 0; i < line_.segments.size(); ++i) {
      MTextWord& segment = line_.segments[i];
      // The direction has to be set before measuring, and `emitSegment` reads it again for stacks.
      segment.isVertical = true;
      segment.measure(i == 0);
      emit(i, {pen.x - segment.leadingSpace, pen.y, pen.z});
      pen.y -= segment.width;
    }
    endLine(u" ");
  }

  void emitHorizontal(GePoint3d pen, bool centered, bool right, const TextIndent& paragraph, double width) {
    const double anchor = pen.x, length = line_.visibleWidth,
                 rightGap = paragraph.paragraphRightIndentation();
    const double leftGap = isFirstLine_ ? paragraph.firstLineIndentation() : paragraph.paragraphIndentation();
    // The text is centered between the two indentations. With the anchor at 50, a right gap of 4,
    // a left gap of 6 and a length of 20, it starts at 50 - 2 - 7 = 41.
    const double centeredStart = anchor - rightGap / 2 - (length - leftGap) / 2;
    const bool isDistributed = paragraph.isAligned(TextIndent::kDistributed);
    // The last line of a justified paragraph is placed plainly, but a distributed one is spread
    // even there.
    if (!isDistributed && !(paragraph.isAligned(TextIndent::kJustified) && !line_.isLastLine)) {
      pen.x = right ? anchor - rightGap - length : centered ? centeredStart : anchor + line_.startX;
      origin_ = pen.x - (centered && !right && !paragraph.isBullet() ? 0 : line_.startX);
      return emitPlain(pen);
    }

    pen.x = anchor + (right ? -width : centered ? -width / 2 : line_.startX);
    origin_ = pen.x - line_.startX;
    unsigned spaces;
    size_t afterTab;
    const unsigned characters = countJustifyGaps(line_, spaces, afterTab);
    // Five characters have four gaps between them. The maximum keeps the unsigned subtraction from
    // wrapping when there are none.
    const unsigned gaps = !isDistributed ? spaces : std::max(characters, 1u) - 1;
    const double available = width - rightGap;
    // What stands before the last tab keeps its place, so the used width then runs up to the tab
    // stop and on from there over the rest.
    const double used =
        afterTab == 0 ? leftGap + length : stopBefore(afterTab) + line_.visibleWidthFrom(afterTab);
    // With 100 available, 88 used and 4 gaps, each gap grows by 3. A line that is too long gives a
    // negative value and is placed plainly, as is one without gaps.
    const double extra = gaps > 0 ? (available - used) / gaps : 0;
    if (extra > kTextZero) return emitSpread(pen, afterTab, extra, paragraph.alignment());
    // A distributed line that can't be spread is centered in the available width instead: with 100
    // available and a length of 20, it starts 40 after the pen.
    if (isDistributed && (gaps == 0 || length > available)) {
      const bool hangs = paragraph.isBullet() && !centered && !right;
      pen.x = available / 2 + (hangs ? centeredStart : pen.x - length / 2);
    }
    emitPlain(pen);
  }

 private:
  bool startsParagraph(size_t segment) const { return isFirstLine_ && segment == 0; }
  bool isLast(size_t segment) const { return segment + 1 == line_.segments.size(); }
  // The `advance` of a tab is the distance of its stop from `origin_`. The index must be above 0,
  // which the callers check.
  double stopBefore(size_t segment) const { return line_.segments[segment - 1].first().advance; }
  void emit(size_t i, const GePoint3d& place) {
    emitSegment(line_.segments[i], place, out_, startsParagraph(i), isLast(i));
  }

  // Lifts a segment that is lower than its line: with a line height of 12 and a segment height of
  // 8, by 2 when centered, by 4 at the top, and otherwise not at all.
  double riseOf(const MTextWord& segment) const {
    const double room = line_.lineHeightFor(line_.spacingMode) - segment.height;
    return segment.verticalAlignment == TextProps::kAlignCenter ? room / 2
           : segment.verticalAlignment == TextProps::kAlignTop  ? room
                                                                : 0;
  }

  // Emits the first `count` segments, each where the one before has ended.
  void place(size_t count, GePoint3d& pen, bool isSpread) {
    for (size_t i = 0; i < count; ++i) {
      MTextWord& segment = line_.segments[i];
      segment.measure(i == 0);
      if (!isSpread) segment.width += segment.leftOverhang;
      if (i > 0 && line_.segments[i - 1].isTab()) {
        // The last fragment in the output is the tab itself, which is moved to its stop.
        if (!isSpread) out_.back().position.x = origin_ + stopBefore(i);
        // Taking off `inkMin.x` makes the ink, not the pen, begin at the stop: with the origin at
        // 10, a stop at 40 and ink from 1 on, the pen goes to 49.
        pen.x = origin_ + stopBefore(i) - segment.first().inkMin.x;
      }
      emit(i, {pen.x - segment.leadingSpace, pen.y + riseOf(segment), pen.z});
      // The width is read after emitting, since `emitText` may have replaced it.
      pen.x += segment.width;
    }
  }

  void emitPlain(GePoint3d pen) {
    place(line_.segments.size(), pen, false);
    // Merging must come before `endLine`: it takes over the text and the ends of the decorations,
    // but no line break mark, so a mark set earlier would be lost.
    mergeEqualRuns();
    if (!line_.keepTrailingSpaces) undecorateTrailingBlanks();
    endLine(u" ");
  }

  // The runs are not merged here, as joining their texts would close the gaps that were just
  // opened.
  void emitSpread(GePoint3d pen, size_t afterTab, double extra, TextIndent::Alignment alignment) {
    place(afterTab, pen, true);
    if (afterTab > 0) pen.x = origin_ + stopBefore(afterTab);
    for (size_t i = afterTab; i < line_.segments.size(); ++i) {
      emitJustifiedSegment(line_.segments[i], pen, out_, startsParagraph(i), isLast(i), extra, alignment);
    }
    endLine(kBlanks);
  }

  void mergeEqualRuns() {
    // With nothing emitted, the `resize` below would add an empty fragment.
    if (out_.size() - start_ < 2) return;
    size_t last = start_;
    for (size_t i = start_ + 1; i < out_.size(); ++i) {
      MTextFragmentData &run = out_[last], &next = out_[i];
      if (run.isTab || run.isField || next.isTab || next.isField || !run.isEqualToProperty(next, false)) {
        // Runs are packed in place, with `last` as the slot written last. Of A, A, B the second A
        // joins the first and B moves to the second slot. The test avoids moving a run onto
        // itself.
        if (++last != i) out_[last] = std::move(next);
        continue;
      }
      run.text += next.text;
      if (run.hasUnderline) run.underlineEnd.x = next.underlineEnd.x;
      if (run.hasOverline) run.overlineEnd.x = next.overlineEnd.x;
      if (run.hasStrike) run.strikeEnd.x = next.strikeEnd.x;
    }
    out_.resize(last + 1);
  }

  // Goes back from the line's end: blank runs lose underline and overline, and the first run with
  // visible text ends the search. A tab counts as visible.
  void undecorateTrailingBlanks() {
    for (size_t i = out_.size(); i-- > start_;) {
      MTextFragmentData& run = out_[i];
      const std::u16string_view shown = withoutTrailing(run.text.view(), kBlanks);
      if (shown.empty() && !run.isTab) {
        run.hasUnderline = run.hasOverline = false;
        continue;
      }
      // The very last run needs nothing, because `emitText` has already left the trailing spaces
      // out of its decorations.
      if (i + 1 == out_.size() || shown == run.text.view() || !(run.hasUnderline || run.hasOverline)) return;
      run.text.trimRight();
      // The advance must be computed anew from the trimmed text before the lines are ended by it.
      run.calculateExtents();
      // The line of a stack is its bar.
      if (run.isStackTop || run.isStackBottom) return;
      if (run.hasUnderline) run.underlineEnd.x = run.position.x + run.advance;
      if (run.hasOverline) run.overlineEnd.x = run.position.x + run.advance;
      return;
    }
  }

  void endLine(std::u16string_view blanks) {
    // A line without fragments gets no mark; otherwise it would land on the line before.
    if (out_.size() == start_) return;
    MTextFragmentData& last = out_.back();
    last.isLineBreak = true;
    if (!line_.keepTrailingSpaces) blanks == kBlanks ? last.text.trimRight() : last.text.trimRight(' ');
  }

  MTextLine& line_;
  const bool isFirstLine_;
  FragmentOutput& out_;
  const size_t start_;
  double origin_ = 0;  // from where tab stops count
};

void emitLines(MTextParagraph& paragraph, GePoint3d& pen, bool centered, bool right, double width,
               FragmentOutput& out) {
  for (MTextLine& line : paragraph.lines) {
    emitLine(line, pen, centered, right, &line == &paragraph.lines.front(), paragraph.properties, out, width);
  }
}

void markParagraphStart(FragmentOutput& out, size_t first, bool startsParagraph) {
  // The flag is written even when false, so that none copied from the source fragment stays on.
  if (first < out.size()) out[first].isParagraphBreak = startsParagraph;
}

}  // namespace

void emitSegment(MTextWord& segment, const GePoint3d& pen, FragmentOutput& out, bool startsParagraph,
                 bool isLastSegment) {
  const size_t start = out.size();
  TextProps& first = segment.first();
  // The position has to be set before emitting, because the fragments are made from `first`.
  first.position = pen;
  if (first.isLineBreak) {
    out.push_back(first);
  } else if (first.isStacked) {
    if (segment.isVertical) first.position.y -= first.advanceWidth;
    emitStack(first, out);
  } else {
    emitText(segment, out, isLastSegment);
  }
  markParagraphStart(out, start, startsParagraph);
}

void emitJustifiedSegment(MTextWord& segment, GePoint3d& pen, FragmentOutput& out, bool startsParagraph,
                          bool isLastSegment, double extra, TextIndent::Alignment alignment) {
  // With any other alignment nothing is emitted.
  if (alignment != TextIndent::kJustified && alignment != TextIndent::kDistributed) return;
  if (segment.isLineBreak() || segment.first().isStacked) {
    // `emitSegment` leaves the pen alone, so it is moved here.
    emitSegment(segment, pen, out, startsParagraph, isLastSegment);
    if (segment.isLineBreak()) return;
    // Between words no gap was counted for a stack: it would push the line over its edge.
    pen.x += segment.first().advanceWidth + (alignment == TextIndent::kDistributed ? extra : 0);
    return;
  }
  const size_t start = out.size();
  (alignment == TextIndent::kJustified ? emitWords : emitLetters)(segment, pen, extra, out);
  markParagraphStart(out, start, startsParagraph);
}

unsigned countJustifyGaps(const MTextLine& line, unsigned& spaces, size_t& tabIndex) {
  unsigned characters = spaces = 0;
  tabIndex = 0;
  for (size_t i = 0; i < line.segments.size(); ++i) {
    const MTextWord& segment = line.segments[i];
    const bool isLast = i + 1 == line.segments.size();
    unsigned own = 0;
    characters += segment.countSpaces(own, isLast);
    spaces += own;
    // Blanks at the line's end are taken off the characters, so that distributing leaves no gap
    // after the last visible one.
    if (isLast && !segment.first().isStacked && !segment.isLineBreak()) {
      const QvString text = segment.joinedText();
      characters -= static_cast<unsigned>(text.view().size() - withoutTrailing(text.view(), kBlanks).size());
    }
    // Resets after the tab has been counted, so it doesn't count itself. A tab in last place gives
    // counts of 0, and the line is then placed plainly.
    if (segment.isTab()) characters = spaces = 0, tabIndex = i + 1;
  }
  return characters;
}

void emitLine(MTextLine& line, GePoint3d& pen, bool centered, bool right, bool isFirstLine,
              const TextIndent& paragraph, FragmentOutput& out, double width) {
  LineEmitter emitter(line, isFirstLine, out);
  if (line.isVertical) {
    emitter.emitVertical(pen, centered, right);
    pen.x += line.lineHeight;
  } else {
    // The pen goes down before the line is emitted, so the line stands on it. In vertical text it
    // moves on afterwards.
    pen.y -= line.lineHeight;
    emitter.emitHorizontal(pen, centered, right, paragraph, width);
  }
}

void alignParagraph(const TextIndent& paragraph, double width, double& penX, bool& centered, bool& right) {
  // Justified and distributed paragraphs keep the anchor of the text.
  if (!paragraph.isAlignment() || paragraph.alignment() > TextIndent::kRight) return;
  const auto distanceFromLeft = [&] { return centered ? width / 2 : right ? width : 0; };
  const double before = distanceFromLeft();
  centered = paragraph.alignment() == TextIndent::kCenter;
  right = paragraph.alignment() == TextIndent::kRight;
  // The lambda reads the changed flags. In a width of 100, going from centered to right moves the
  // pen by 100 - 50 = 50, and from centered to left by -50.
  penX += distanceFromLeft() - before;
}

void emitParagraph(MTextParagraph& paragraph, GePoint3d& pen, bool centered, bool right, double width,
                   FragmentOutput& out) {
  pen.y -= paragraph.properties.spaceBefore();
  // The flags change in this call's copies, but the shift of `pen.x` remains after the return.
  alignParagraph(paragraph.properties, width, pen.x, centered, right);
  emitLines(paragraph, pen, centered, right, width, out);
  pen.y -= paragraph.properties.spaceAfter();
}

void emitVerticalParagraph(MTextParagraph& paragraph, GePoint3d& pen, bool middle, bool bottom, double width,
                           FragmentOutput& out) {
  // Neither the paragraph's spacing nor its own alignment is applied in vertical text.
  emitLines(paragraph, pen, middle, bottom, width, out);
}

}  // namespace QvMText
