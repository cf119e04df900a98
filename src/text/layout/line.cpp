/*
 * Turns the measures of single fragments into those of words and lines. A word collects fragments
 * and sums them up; `addWordToLine` regroups them into segments and passes the ones it keeps to
 * `addFragmentToLine`, which moves the line's pen and raises its heights. From these running
 * values the line answers its visible width and gaps. Words and segments point to the same
 * fragments, which must outlive both and be measured before they go to a line.
 */
#include "text/layout/line.h"

#include "text/layout/escapes.h"

namespace QvMText {

namespace {

bool isPlainText(const TextProps& fragment) {
  return fragment.isHasText() && !fragment.isTab && !fragment.isStacked;
}

// Whether a fragment can join a segment, which is drawn by its first fragment: one that begins with a stack,
// a tab or a break would lose the text.
bool takesMore(const MTextWord& segment, const TextProps& fragment) {
  const bool isText = !segment.first().isStacked && !segment.isTab() && !segment.isLineBreak();
  return (isText || !fragment.isHasText()) &&
         segment.fragments.back()->getFont()->isEqual(fragment.getFont());
}

void addVerticalExtents(MTextLine& line, const TextProps& fragment) {
  const double size = fragment.textSize(), scale = fragment.xScale(), length = fragment.getActualHeight(true);
  line.fontHeight = std::max(line.fontHeight, scale * size);
  const bool addsUp = fragment.getFont()->getFlags() & QvFont::kByTypeface;
  line.verticalExtent = addsUp ? line.verticalExtent + length : std::max(line.verticalExtent, length);
  if (size / 6 > line.verticalExtent && !fragment.showsNothing()) line.verticalExtent += size / 3;
  line.leadingSpace = std::min(line.leadingSpace, fragment.verticalLead);
  if (scale > 1) {
    const double middle = fragment.actualHeight + fragment.verticalLead;
    line.verticalTop = std::max(line.verticalTop, (fragment.inkMax.x - middle) / scale + middle);
    line.verticalBottom = (fragment.verticalWidth - middle) / scale;
  } else {
    line.verticalTop = std::max(line.verticalTop, fragment.inkMax.x);
    // Needs the top that was raised just before. Each fragment overwrites it, so the last one
    // decides.
    line.verticalBottom = fragment.verticalWidth - line.verticalTop;
  }
  if (isTiny(line.verticalTop) && isTiny(line.verticalBottom)) line.verticalTop = size;
  if (isTiny(fragment.trailingSpace) || fragment.showsNothing()) line.verticalBottom = 0;
}

}  // namespace

unsigned countCharacters(std::u16string_view text) {
  unsigned count = 0;
  // The loop relies on a length of at least 1 for a text that isn't empty.
  for (; !text.empty(); ++count) text.remove_prefix(firstCharacterLength(text));
  return count;
}

QvString MTextWord::joinedText() const {
  size_t length = 0;
  for (const TextProps* fragment : fragments) length += fragment->slice().size();
  std::u16string text;
  text.reserve(length);
  for (const TextProps* fragment : fragments) text += fragment->slice();
  return text;
}

void MTextWord::addFragment(TextProps* fragment, void* context) {
  TextProps* last = fragments.empty() ? nullptr : fragments.back();
  if (!last || fragment->noMerge || !isPlainText(*last) || !isPlainText(*fragment) ||
      fragment->slice().starts_with(' ')) {
    return fragments.push_back(fragment);
  }
  // The fragment may show only a part of its string. The string is cut to that part first, or the
  // new text would follow characters that don't belong to it.
  if (last->textStart != last->text.c_str() || last->textLength != last->text.getLength()) {
    last->text = last->slice();
  }
  // The slice is set again because the string has grown and may have moved. Without a context the
  // measures of `last` stay as they were, and the caller has to measure it later.
  last->setSlice(last->text.append(fragment->slice()).view());
  isMerged = true;
  if (context) last->calculateSize(context);
}

void MTextWord::measure(bool startsLine) {
  width = visibleWidth = height = leadingSpace = leftOverhang = 0;
  if (fragments.empty()) return;
  if (!first().isStacked && !isVertical) {
    if (startsLine) leadingSpace = first().leadingSpace();
    if (!startsLine) leftOverhang = std::max(0.0, -first().inkMin.x);
  }
  height = first().getHeightForAligned(isVertical);
  verticalAlignment = first().verticalAlignment;
  double trailing = 0;
  for (const TextProps* fragment : fragments) {
    width += fragment->advanceWidth - (isVertical && fragment->isStacked ? fragment->textAdvance : 0);
    if (isVertical) leadingSpace = std::min(leadingSpace, fragment->verticalLead);
    // A lone tab leaves `trailing` at 0, so all of its width is visible. Otherwise the last
    // fragment that isn't a tab decides: an advance of 12 with 2 of trailing space leaves 10.
    if (fragment->isTab) continue;
    const bool endsInSpaces = !isVertical && !isTiny(fragment->trailingSpace);
    trailing = endsInSpaces ? fragment->trailingSpace : fragment->advanceWidth - fragment->inkWidth;
  }
  visibleWidth = width - trailing;
}

unsigned MTextWord::countSpaces(unsigned& spaces, bool trimRight) const {
  // `spaces` isn't written here either, so the caller has to set it beforehand.
  if (fragments.empty() || isLineBreak()) return 0;
  if (first().isStacked) return 1;
  const QvString text = joinedText();
  // Trimming changes the number of spaces only; the answer still counts trailing blanks.
  const std::u16string_view counted = trimRight ? withoutTrailing(text.view(), kBlanks) : text.view();
  spaces = static_cast<unsigned>(std::count(counted.begin(), counted.end(), ' '));
  return countCharacters(text.view());
}

// Takes what belongs before the stop off its position. Centred at 50 with a width of 20, the word
// starts at 40; if the pen is at 45 already, it starts there.
double MTextWord::alignedPosition(double pen, double stop, double alignedWidth, int type) const {
  const double before = type == Tabulation::kCenter         ? alignedWidth / 2
                        : type == Tabulation::kRight        ? alignedWidth
                        : type == Tabulation::kDecimalPoint ? decimalWidth('.')
                        : type == Tabulation::kDecimalComma ? decimalWidth(',')
                                                            : width;
  return stop - before - pen > kTextZero ? stop - before : pen;
}

double MTextWord::decimalWidth(char16_t separator) const {
  if (fragments.empty() || isLineBreak() || first().isStacked) return 0;
  double before = 0;
  for (const TextProps* fragment : fragments) {
    const size_t place = fragment->slice().find(separator);
    if (place == std::u16string_view::npos) {
      before += fragment->advanceWidth;
      continue;
    }
    TextProps piece = *fragment;
    // Where the fragment begins with the separator, nothing stands before it, so the separator
    // itself is measured for the gap before its ink.
    piece.setSlice(fragment->slice().substr(0, std::max<size_t>(place, 1)));
    piece.calculateSize();
    if (place == 0) return before - piece.inkMin.x;
    return before + piece.advanceWidth - (piece.inkMin.x > kTextZero ? piece.inkMin.x : 0);
  }
  return before;
}

double MTextLine::visibleWidthFrom(size_t firstSegment) const {
  if (segments.empty()) return 0;
  double length = firstSegment == 0 ? -leadingSpace : 0;
  for (size_t i = firstSegment; i < segments.size(); ++i) {
    for (const TextProps* fragment : segments[i].fragments) length += fragment->advanceWidth;
  }
  // Going back from the end, blanks lose their whole advance, and the first fragment with ink only
  // what lies behind the ink. Advances of 10 (ink up to 9) and 3 (a blank) give 13 - 3 - 1 = 9.
  for (auto segment = segments.rbegin(); segment != segments.rend(); ++segment) {
    for (auto each = segment->fragments.rbegin(); each != segment->fragments.rend(); ++each) {
      const TextProps& last = **each;
      if (last.isTab && firstSegment == 0) return length;
      if (last.showsNothing()) {
        length -= last.advanceWidth;
      } else if (last.isHasText() || last.isStacked) {
        return length - std::max(0.0, last.advanceWidth - last.inkMax.x);
      }
    }
  }
  return length;
}

double MTextLine::lineHeightFor(int mode) const {
  return mode == MTextRendererData::kAtLeast ? std::max({fontHeight, stackedHeight, ascent}) : fontHeight;
}

double MTextLine::extraGap(double factor) const {
  const double tallest = std::max(ascent, fontHeight), added = factor - 1;
  // A stack fills part of the gap, and only the rest is added. With a factor of 1, and 3 for the
  // ascent and both text sizes, a stack of 3.5 leaves 0.5 and one of 5 leaves nothing.
  if (stackedHeight > tallest) {
    const double underAscent = (ascentHeight / 3 - (stackedHeight - ascent)) * factor;
    const double underFont = (fontHeight * 4 / 3 - stackedHeight) * factor;
    return (underAscent > 0 && underFont > 0 ? std::max(underAscent, underFont) : 0) + added * stackedHeight;
  }
  // Font height and gap together make 4/3 of the font height times the factor: for 3 and a factor
  // of 2 the gap is 2 + 3 = 5, and the sum 8.
  const double ofFont = fontHeight / 3 * factor + fontHeight * added;
  if (ascent <= fontHeight) return ofFont;
  const double ofAscent = ascent * added + ascentHeight / 3 * factor;
  return fontHeight <= stackedHeight ? ofAscent : std::max(ofAscent, ofFont - (ascent - fontHeight));
}

double MTextLine::lineGap(double textHeight) const {
  const double spaced = spacingFactor * textHeight;
  if (spacingType == TextIndent::kExactly) {
    const double tallest = std::max(stackedHeight, fontHeight);
    // The first case holds `tallest` and the gap together at 5/3 of `spaced`: for 9 and 6 the gap
    // is 10 - 9 = 1. Where the two are equal, both cases give 2/3 of `spaced`.
    return spaced <= tallest && spacingFactor > 1 + kTextZero ? spaced * 5 / 3 - tallest : spaced * 2 / 3;
  }
  if (spacingType != TextIndent::kAtLeast) return belowGap;
  if (stackedHeight > fontHeight) return spaced * 4 / 3 <= stackedHeight ? stackedHeight / 4 : spaced / 3;
  if (fontHeight >= spaced) return fontHeight * 2 / 3;
  if (fontHeight <= textHeight) return (spaced + fontHeight) / 3;
  // Apart from rounding this is (spaced + fontHeight) / 3 as well: 6 and 4 give 10 - 4 - 8/3 =
  // 10/3.
  return spaced * 5 / 3 - fontHeight - (spaced - fontHeight) * 4 / 3;
}

void addWordToLine(MTextLine& line, const MTextWord& word) {
  // Whether the line's last segment was begun by this word and goes on, and whether an older one may.
  bool isOpen = false, mayJoin = true;
  for (TextProps* fragment : word.fragments) {
    const bool startsAnew = fragment->noMerge || fragment->isStacked;
    // Such a fragment begins a segment. The rest of the word may follow into it after text with
    // `noMerge`, but after a stack `isOpen` stays false and the next fragment begins another.
    if (startsAnew) isOpen = mayJoin = false;
    const bool isMarker =
        fragment->isLineBreak || fragment->isTab || fragment->isParagraphBreak || fragment->isColumnBreak;
    if (!fragment->isHasText() && !isMarker && !fragment->isStacked) continue;
    if (!isOpen && !(mayJoin && !line.segments.empty() && takesMore(line.segments.back(), *fragment))) {
      line.segments.emplace_back().isMerged = true;
      isOpen = !fragment->isStacked && !fragment->isTab;
    }
    line.segments.back().fragments.push_back(fragment);
    addFragmentToLine(line, *fragment);
  }
}

void addFragmentToLine(MTextLine& line, const TextProps& fragment) {
  const double size = fragment.textSize();
  if (line.isVertical) {
    addVerticalExtents(line, fragment);
  } else {
    line.fontHeight = std::max(line.fontHeight, size);
  }
  if (fragment.isStacked) line.stackedHeight = std::max(line.stackedHeight, fragment.getActualHeight(false));
  if (fragment.isHasText()) {
    line.lastTextHeight = size;
    if (!fragment.isStacked) line.descent = std::min(line.descent, fragment.inkMin.y);
    line.trailingSide = fragment.advanceWidth - (line.isVertical ? fragment.inkWidth : fragment.inkMax.x);
    if (line.isVertical && fragment.showsNothing()) line.trailingSide = 0;
  }
  // Has to come before `ascent` is raised, or no fragment would be found to reach higher.
  if (fragment.inkMax.y > line.ascent) line.ascentHeight = size;
  // Counting the size too gives an ascent even to a line that holds only a break.
  line.ascent = std::max({line.ascent, fragment.inkMax.y, size});
  // Measured from the pen before this fragment moves it. Blanks other than tabs move only the pen:
  // after an advance of 10 with ink up to 9, a blank of 3 leaves the extent at 9 and the pen at
  // 13.
  if (fragment.isStacked) {
    line.rightExtent = line.penAdvance + fragment.inkWidth;
  } else if (!fragment.showsNothing()) {
    line.rightExtent = line.penAdvance + fragment.inkMax.x;
  } else if (fragment.isTab) {
    line.rightExtent = line.penAdvance + fragment.advanceWidth;
  }
  line.penAdvance += fragment.advanceWidth;
  // Overwritten each time, so a column break counts only as the last fragment.
  line.isColumnEnd = fragment.isColumnBreak;
}

}  // namespace QvMText
