/*
 * Reads the values that follow the format codes of a text and applies them to the running format,
 * the paragraph or the list of fragments. The handlers share the reader, whose `code` is the
 * character read last, and `current`, the format that later fragments are copied from. Numbers end
 * at the first character that doesn't belong to them, which is either used up or pushed back, so
 * each caller depends on what its reading function leaves behind. The handlers for breaks don't
 * store pending text themselves: `closeFragment` must run first, or that text would follow the
 * break.
 */
#include "text/layout/format_codes.h"

#include <limits>
#include <string>

#include "platform/numbers.h"
#include "text/layout/escapes.h"

namespace QvMText {

namespace {

bool isOneOf(uint16_t code, std::u16string_view units) {
  // The view has no terminating zero, so the 0 at the end of the text matches none of the units.
  return units.find(code) != std::u16string_view::npos;
}
// The end of the text counts as an end too, so that loops over an unclosed code stop.
bool endsCode(uint16_t code) { return code == 0 || code == ';'; }

double numberOf(std::u16string_view text) {
  // "0x1" is no hexadecimal number.
  text = text.substr(0, text.find_first_of(u"xX"));
  const double value = platform::parseDouble(std::string(text.begin(), text.end()).c_str());
  // Infinity and NaN become 0, so they never reach sizes or positions.
  return std::isfinite(value) ? value : 0;
}

// A value that ends in "x" is a factor of the present one.
double valueOf(const QvString& text, double present) {
  const bool isFactor = !text.isEmpty() && lowerLetter(text.view().back()) == 'x';
  // With a present value of 2, "1.5x" gives 3 and "1.5" gives 1.5.
  return numberOf(text.view()) * (isFactor ? present : 1);
}

// Uses up the ";" or "|" that closes a whole number. Any other character is read again.
void endWholeNumber(TextIterator& reader) {
  if (reader.code != ';' && reader.code != '|') reader.pushBack();
}

void markBreak(FragmentList& fragments, TextProps& current, const char16_t* sourceEnd,
               std::initializer_list<bool TextProps::*> flags) {
  current.setSlice({});
  // The marker is a copy, so the flags set on it below don't carry over to the text that follows.
  pushFragment(fragments, current);
  TextProps& marker = fragments.back();
  if (marker.sourceStart) marker.sourceLength = static_cast<int>(sourceEnd - marker.sourceStart);
  for (const auto flag : flags) marker.*flag = true;
  // The next fragment's source begins where the marker's ends, which leaves no gap between them.
  current.sourceStart = sourceEnd;
}

// Reads the name of a font, up to one of `enders` or the end of the text.
QvString readFontName(TextIterator& reader, std::u16string_view enders) {
  constexpr int kLongestName = 255;
  QvString name;
  while (reader.nextChar() != 0 && !isOneOf(reader.code, enders)) {
    // Reading goes on to the end of a name that is too long, dropping the rest, so that it isn't
    // taken for options. Line ends inside a name are dropped as well.
    if (!isOneOf(reader.code, u"\r\n") && name.getLength() < kLongestName) name += char16_t{reader.rawCode};
  }
  return name;
}

QvTtfDescriptor readFontOptions(TextIterator& reader) {
  QvTtfDescriptor options;
  // The first test sees a ";" that `readCodeInt` has used up; without it the loop would read on
  // into the text. In "|b1|i0;" the "|" is current at first, then "b" and "i" are read with their
  // numbers. The value of an unknown option is read and dropped.
  while (!endsCode(reader.code) && !endsCode(reader.nextChar())) {
    const uint16_t option = reader.code;
    const int32_t value = readCodeInt(reader);
    if (option == 'b') options.setBold(value != 0);
    if (option == 'i') options.setItalic(value != 0);
    if (option == 'c') options.setCharSet(value);
    if (option == 'p') options.setPitchAndFamily(value);
  }
  return options;
}

bool namesFontFile(const QvString& name) {
  // Only the last four characters count, in either case, so "txt.shx" names a file.
  const QvString ending = name.right(4).makeUpper();
  return ending == u".SHX" || ending == u".TTF" || ending == u".TTC" || ending == u".OTF";
}

void selectTypeface(TextProps& current, const QvString& typeface, const QvTtfDescriptor& options) {
  current.setFont(typeface, options.isBold(), options.isItalic(), options.charSet(),
                  options.pitchAndFamily());
}

// Reads the short form of the code for paragraphs: indentations and plain tab stops, in drawing units. False
// when the code goes on in its longer form.
bool readShortParagraphCode(TextIterator& reader, TextIndent& paragraph) {
  while (!endsCode(reader.nextChar())) {
    if (reader.code == 'i') {
      paragraph.setFirstLineIndentation(readCodeReal(reader));
    } else if (reader.code == 'l') {
      paragraph.setParagraphIndentation(readCodeReal(reader));
    } else if (reader.code == 't') {
      paragraph.clearTabs();
      // Tab stops end the short form, and each turn uses up one separator: "t4,8;" sets stops at 4
      // and 8.
      do {
        paragraph.addTabulation({readCodeReal(reader)});
      } while (!endsCode(reader.nextChar()));
      return true;
    } else if (reader.code != ',') {
      // An "x" is used up and switches the paragraph to lengths in text heights. Any other letter
      // belongs to the longer form and is pushed back for `handleParagraphProps`.
      reader.code == 'x' ? paragraph.setXIndent() : reader.pushBack();
      return false;
    }
  }
  return true;
}

// The place of the next character among `letters`, from 1 on; 0 for any other.
int readChoice(TextIterator& reader, std::u16string_view letters) {
  // For a character that isn't found, npos + 1 wraps around to 0.
  return static_cast<int>(letters.find(reader.nextChar()) + 1);
}

void readTabStops(TextIterator& reader, TextIndent& paragraph, double unit) {
  paragraph.clearTabs();
  Tabulation stop;
  do {
    const int kind = readChoice(reader, u"crD");
    // Without a letter the character already belongs to the number, so it has to be read again.
    if (kind == Tabulation::kLeft) reader.pushBack();
    if (kind <= Tabulation::kRight) {
      stop.type = kind;
    } else if (const int separator = readChoice(reader, u"., ")) {
      // A decimal stop is followed by its separator: ".", "," and the space give the three types
      // after `kRight`.
      stop.type = Tabulation::kRight + separator;
    }
    stop.position = readCodeReal(reader) * unit;
    paragraph.addTabulation(stop);
  } while (reader.nextChar() == ',');
}

void readLineSpacing(TextIterator& reader, TextIndent& paragraph) {
  const auto type = static_cast<TextIndent::LineSpacing>(readChoice(reader, u"eam"));
  const double value = type != TextIndent::kNoSpacing ? readCodeReal(reader) : 0;
  // Without a type no number is read, and a value of about 0 becomes 1, so the spacing factor is
  // never tiny.
  paragraph.setLineSpacing(type, isTiny(value) ? 1 : value);
}

void appendWithSymbols(QvString& text, std::u16string_view units, const QvFont& font) {
  while (!units.empty()) {
    // Needs a third unit. "%%d" becomes the degree sign and "%%%" a single "%", while for an
    // unknown letter one unit is copied and the search goes on from the next.
    const bool isCode = units.size() > 2 && units.starts_with(u"%%");
    const char16_t symbol = !isCode ? 0 : units[2] == '%' ? u'%' : percentSymbol(units[2], font);
    text += symbol != 0 ? symbol : units[0];
    units.remove_prefix(symbol != 0 ? 3 : 1);
  }
}

}  // namespace

char16_t percentSymbol(char16_t letter, const QvFont& font) {
  switch (lowerLetter(letter)) {
    case 'c':
      // The slashed O stands in where the font lacks the diameter sign.
      return font.hasCharacter(kDiameterSign) ? kDiameterSign : kSlashedO;
    case 'd':
      return kDegreeSign;
    case 'p':
      return kPlusMinusSign;
  }
  return 0;
}

// Collects the characters of a number without computing it, so that `valueOf` can still see an "x"
// at its end. "2.5x;" gives "2.5x" and uses up the ";", while after "3a" the "a" is read again.
QvString readCodeValueText(TextIterator& reader) {
  while (isOneOf(reader.nextChar(), u" \t")) continue;
  QvString text;
  bool takesPoint = true, takesFactor = true, takesExponent = true;
  for (;; reader.nextChar()) {
    const int letter = lowerLetter(reader.code);
    const bool belongs = letter == '.'   ? takesPoint
                         : letter == 'x' ? std::exchange(takesFactor, false)
                         : letter == 'e'
                             ? std::exchange(takesExponent, false)
                             : isDecimalDigit(letter) || letter == '-' || (letter == '+' && text.isEmpty());
    if (!belongs) break;
    // No point may follow an exponent, a factor or another point.
    if (isOneOf(letter, u".xe")) takesPoint = false;
    text += char16_t{reader.code};
  }
  if (reader.code != ';') reader.pushBack();
  return text;
}

double readCodeNumber(TextIterator& reader) { return numberOf(readCodeValueText(reader).view()); }

double readCodeReal(TextIterator& reader) {
  std::u16string text;
  for (bool takesPoint = true; isDecimalDigit(reader.nextChar()) || isOneOf(reader.code, u"+-e") ||
                               (reader.code == '.' && std::exchange(takesPoint, false));) {
    text += reader.code;
  }
  // Even a ";" is pushed back, unlike in `readCodeInt`, so callers find the end of the code with
  // their own `nextChar`. A second point also ends the number: "1.5.2" gives 1.5.
  reader.pushBack();
  return numberOf(text);
}

int32_t readCodeInt(TextIterator& reader) {
  using Range = std::numeric_limits<int32_t>;
  const bool isNegative = reader.nextChar() == '-';
  if (isNegative) reader.nextChar();
  int64_t value = 0;
  for (; isDecimalDigit(reader.code); reader.nextChar()) {
    // Capping at 2147483648 in each step keeps a long row of digits from overflowing, and still
    // lets the lowest negative value through. "99999999999" ends as 2147483647, with a minus as
    // -2147483648.
    value = std::min(value * 10 + (reader.code - '0'), -int64_t{Range::min()});
  }
  endWholeNumber(reader);
  return static_cast<int32_t>(std::min<int64_t>(isNegative ? -value : value, Range::max()));
}

// Answers the character to go on with, which is already read: the one after a ";", or else the one
// that ended the number.
uint16_t skipNumberCode(TextIterator& reader) {
  while (isDecimalDigit(reader.nextChar())) continue;
  return reader.code == ';' ? reader.nextChar() : reader.code;
}

void pushFragment(FragmentList& fragments, const TextProps& current) { fragments.push_back(current); }

void closeFragment(TextIterator& reader, FragmentList& fragments, TextProps& current) {
  if (!current.textStart) return;
  const std::u16string_view pending(current.textStart, reader.charStart);
  // Text that was already collected takes the pending characters at its end; otherwise the slice
  // views the source directly. `textStart` isn't moved here, so a second call would start from the
  // same place.
  current.setSlice(current.text.isEmpty() ? pending : current.text.append(pending).view());
  if (current.sourceStart) current.sourceLength = static_cast<int>(reader.charStart - current.sourceStart);
  pushFragment(fragments, current);
  // These marks hold for one fragment, so they are cleared once it is stored.
  current.noMerge = current.isCjkRun = false;
  current.text.empty();
  current.setSlice({});
  current.sourceStart = reader.charStart;
  current.sourceLength = 0;
}

void handleTab(TextIterator& reader, FragmentList& fragments, TextProps& current) {
  // Set before the marker is copied, so it holds for the tab and for the next text, until
  // `closeFragment` clears it.
  current.noMerge = true;
  markBreak(fragments, current, reader.charStart, {&TextProps::isTab});
}

void handleLineFeed(TextIterator& reader, FragmentList& fragments, TextProps& current) {
  markBreak(fragments, current, reader.cursor, {&TextProps::isLineBreak});
}

void handleColumnBreak(TextIterator& reader, FragmentList& fragments, TextProps& current,
                       ParagraphList& paragraphs) {
  markBreak(fragments, current, reader.cursor, {&TextProps::isLineBreak, &TextProps::isColumnBreak});
  // The new entry starts with the properties of the one before, so the list must not be empty.
  paragraphs.push_back(paragraphs.back());
}

void handleParagraph(TextIterator& reader, FragmentList& fragments, TextProps& current,
                     ParagraphList& paragraphs) {
  markBreak(fragments, current, reader.cursor, {&TextProps::isLineBreak, &TextProps::isParagraphBreak});
  paragraphs.push_back(paragraphs.back());
}

uint16_t handleAlignment(TextIterator& reader, TextProps& current) {
  std::u16string text;
  while (isDecimalDigit(reader.nextChar()) || reader.code == '-') text += reader.code;
  endWholeNumber(reader);
  // Clamping while still a double keeps the cast in range; "-3" becomes 0.
  current.verticalAlignment =
      static_cast<int32_t>(std::clamp<double>(numberOf(text), 0, std::numeric_limits<int32_t>::max()));
  return reader.code;
}

void handleHeight(TextIterator& reader, TextProps& current) {
  const QvString text = readCodeValueText(reader);
  // A height of 0, or text that is no number, leaves the size as it is. "2x" turns a size of 5
  // into 10.
  if (numberOf(text.view()) > 0) current.setTextSize(valueOf(text, current.textSize()));
}

void handleWidthFactor(TextIterator& reader, TextProps& current) {
  // A missing number reads as 0 and thus gives 0.1.
  current.setXScale(std::clamp(valueOf(readCodeValueText(reader), current.xScale()), 0.1, 10.0));
}

uint16_t handleFont(TextIterator& reader, TextProps& current, bool upperCase) {
  const QvString name = readFontName(reader, u",|;");
  const QvString bigName = reader.code == ',' ? readFontName(reader, u"|;") : QvString();
  // A name that runs to the end of the text changes nothing.
  if (reader.code == 0) return 0;
  QvTtfDescriptor options = readFontOptions(reader);

  // A copy, since the branches below overwrite the descriptor they read from.
  const QvTtfDescriptor before = current.ttfdescriptor();
  if (name.isEmpty()) {
    // A code without a name selects the present typeface again with its earlier options; those
    // just read are dropped.
    if (!before.typeface().isEmpty()) selectTypeface(current, before.typeface(), before);
  } else if (namesFontFile(name)) {
    current.setFileName(name);
    // The options just read apply, but typeface and file name stay those from before.
    options.setTypeface(before.typeface());
    options.setFileName(before.fileName());
    current.ttfdescriptor() = options;
  } else if (upperCase) {
    current.setFileName(name);
  } else {
    selectTypeface(current, name, options);
  }
  if (!bigName.isEmpty()) current.setBigFontFileName(bigName);
  current.setStyleName({});
  current.loadStyleRec();
  // Comes last, so that the reader takes the fonts as the steps above have left them.
  reader.takeFontsOf(current);
  return reader.code;
}

uint16_t handleParagraphProps(MTextIterator& reader, FragmentList&, TextProps&, TextIndent& paragraph) {
  // The short form is tried unless the paragraph already counts in text heights, a setting that
  // paragraphs copied from it inherit.
  if (!paragraph.isXIndent() && readShortParagraphCode(reader, paragraph)) return reader.code;
  // Computed after the short form, which may have met the "x". At a height of 2.5, "i2" then means
  // 5 instead of 2. Spacing before and after is multiplied by the height in both cases.
  const double height = reader.textHeight, unit = paragraph.isXIndent() ? height : 1;
  while (!endsCode(reader.nextChar())) {
    switch (reader.code) {
      case 'a':
        paragraph.setSpaceAfter(true, readCodeReal(reader) * height);
        break;
      case 'b':
        paragraph.setSpaceBefore(true, readCodeReal(reader) * height);
        break;
      case 'i':
        paragraph.setFirstLineIndentation(readCodeReal(reader) * unit);
        break;
      case 'l':
        paragraph.setParagraphIndentation(readCodeReal(reader) * unit);
        break;
      case 'r':
        paragraph.setParagraphRightIndentation(readCodeReal(reader) * unit);
        break;
      case 'q':
        paragraph.setAlignment(static_cast<TextIndent::Alignment>(readChoice(reader, u"lcrjd")));
        break;
      case 's':
        readLineSpacing(reader, paragraph);
        break;
      case 't':
        readTabStops(reader, paragraph, unit);
        // `readTabStops` has already read the character after its list. If that ended the code,
        // another turn would swallow text behind it.
        if (endsCode(reader.code)) return reader.code;
    }
  }
  return reader.code;
}

uint16_t handleStack(TextIterator& reader, FragmentList& fragments, TextProps& current) {
  pushFragment(fragments, current);
  // The stack is a copy in the list, so `current` doesn't become stacked.
  TextProps& stack = fragments.back();
  stack.isStacked = true;
  stack.stackType = '^';
  std::u16string written;
  size_t topEnd = std::u16string::npos;  // the last separator counts
  while (!endsCode(reader.nextChar())) {
    if (isOneOf(reader.code, u"/#^~")) {
      // Separators are left out of `written`, and a later one moves the split: "1/2#3" gives "12"
      // over "3" with the type "#".
      topEnd = written.size();
      stack.stackType = reader.code == '~' ? u'^' : reader.code;
      if (reader.code == '~') stack.stackAlignChar = reader.nextChar();
    } else if (reader.code != '\\' || reader.nextChar() != 0) {
      // A backslash is dropped and the character after it taken as it is, so even a ";" or a
      // separator can stand in a stack.
      written.append(reader.charStart, reader.cursor);
    }
  }
  // Without a separator the whole text is the top and the bottom stays empty.
  const std::u16string_view whole = written, top = whole.substr(0, topEnd);
  stack.text.empty();
  appendWithSymbols(stack.text, top, *stack.getFont());
  // Lengths are taken after symbols are replaced: a top of "%%d" has length 1.
  stack.topLength = stack.text.getLength();
  appendWithSymbols(stack.text, whole.substr(top.size()), *stack.getFont());
  stack.bottomLength = stack.text.getLength() - stack.topLength;
  // The pointers are taken after both parts are appended, since appending may move the text's
  // buffer.
  stack.topText = stack.text.c_str();
  stack.bottomText = stack.topText + stack.topLength;
  return reader.code;
}

}  // namespace QvMText
