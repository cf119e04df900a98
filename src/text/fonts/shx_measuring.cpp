// How wide a text is in shape fonts. `GetCharCode` reads its characters one by one, `GetData` finds the glyph
// of each or what stands in for it, and `ComputeShxTextWidthEx` adds the advances up.
#include <cstring>
#include <type_traits>

#include "foundation/code_page.h"
#include "text/fonts/characters.h"
#include "text/fonts/shx_registry.h"
#include "text/layout/escapes.h"

namespace {

using Version = QvShxFile::ShxFileVersion;

// The room for a character without strokes: half as wide as high.
const QvShxFile::stuShxData kBlank{5, 10, 0, 0, 0, nullptr};

// Works on two bytes joined as high << 8 | low, and both must be in range: 0xA24A passes, while
// 0x8130 fails because its low byte is under 0x40.
constexpr bool isDoubleByteCode(int code) { return (code & 0xFF) >= 0x40 && code >> 8 >= 0x81; }

// Where a font of this version has a character. Old fonts have degree, plus-minus and diameter at codes of
// their own.
int symbolCode(uint16_t code, Version version) {
  // The three signs get places 0, 1 and 2, and -1 marks every other code, which comes back
  // unchanged. The version test relies on the enum's order, in which all kinds but the two oldest
  // stand after kVersion11. Plus-minus, at place 1, thus becomes 128 in kVersion10 and 257 in
  // kVersion11.
  const int place = code == kDegreeSign ? 0 : code == kPlusMinusSign ? 1 : code == kDiameterSign ? 2 : -1;
  if (place < 0 || version > QvShxFile::kVersion11) return code;
  return (version == QvShxFile::kVersion10 ? 127 : 256) + place;
}

template <class Unit>
int codeOf(Unit unit) {
  // Without the unsigned step a char of 0xA2 would be -94 where char is signed, and joining bytes
  // or comparing codes would go wrong.
  return static_cast<std::make_unsigned_t<Unit>>(unit);
}

// The code of a text's first character, which is a single unit or a "%%" code.
template <class Unit>
int readPercentCodeOrUnit(std::basic_string_view<Unit> text, Version version, int& used) {
  // The text must not be empty, since its first unit is read unchecked. Both callers return at the
  // end of the text before they come here.
  used = 1;
  if (text.size() < 3 || text[0] != '%' || text[1] != '%') return codeOf(text[0]);
  used = 3;
  switch (lowerLetter(text[2])) {
    case 'c':
      return symbolCode(kDiameterSign, version);
    case 'd':
      return symbolCode(kDegreeSign, version);
    case 'p':
      return symbolCode(kPlusMinusSign, version);
    case 'o':
      return QvShxFilesManage::kOverlineToggle;
    case 'u':
      return QvShxFilesManage::kUnderlineToggle;
  }
  // With three digits, as in "%%065", five units are used and the code is 65. Without digits the
  // third unit stands for itself, so "%%%" is one percent sign from three units.
  int number;
  const int digits = readPercentNumber(text.substr(2), number);
  if (digits == 0) return codeOf(text[2]);
  used = 2 + digits;
  return number;
}

}  // namespace

// Tries a double-byte pair first, then an escape, then a "%%" code or a single byte. At the end of
// the text bytesUsed is still 1, so a caller must stop at kEndOfText before it steps on.
int QvShxFilesManage::GetCharCode(const char* text, Version version, int& bytesUsed, bool& isDoubleByte,
                                  bool convert) {
  isDoubleByte = false;
  bytesUsed = 1;
  if (!text || !*text) return kEndOfText;
  // Reading the second byte is allowed because the first isn't the terminator. If the second is
  // the terminator, the low byte is 0, the test fails, and the lead byte is read as a single one.
  if (const int code = codeOf(text[0]) << 8 | codeOf(text[1]); isDoubleByteCode(code)) {
    // Three signs for reinforcing steel, which text fonts have.
    constexpr int kFirstSteelSign = 0xA24A, kLastSteelSign = 0xA24C, kSteelSignsInFonts = 130;
    bytesUsed = 2;
    // Maps 0xA24A to 130, 0xA24B to 131 and 0xA24C to 132. As isDoubleByte stays false, the
    // callers treat these as ordinary characters of the text font.
    if (!convert && kFirstSteelSign <= code && code <= kLastSteelSign) {
      return code - kFirstSteelSign + kSteelSignsInFonts;
    }
    isDoubleByte = true;
    return convert ? QvIconv::getInstance().charToUnicode(static_cast<uint16_t>(code), getDefaultCodePage())
                   : code;
  }
  constexpr size_t kLongestCharacter = 8;
  // The bounded length keeps each call from scanning the whole rest of a long text for its end.
  const std::string_view start(text, strnlen(text, kLongestCharacter));
  const auto escape = readCharacterEscape(start);
  if (!escape) return readPercentCodeOrUnit(start, version, bytesUsed);
  bytesUsed = escape->length;
  isDoubleByte = isDoubleByteCode(escape->value);
  return escape->isUnicode ? symbolCode(escape->value, version) : escape->value;
}

int QvShxFilesManage::GetCharCode(std::u16string_view text, int& unitsUsed) {
  unitsUsed = 1;
  if (text.empty() || text[0] == 0) return kEndOfText;
  const auto escape = readCharacterEscape(text);
  // With the Unicode version symbolCode changes nothing, so "%%d" gives the degree sign's own code
  // here.
  if (!escape) return readPercentCodeOrUnit(text, QvShxFile::kVersionUnicode, unitsUsed);
  unitsUsed = escape->length;
  return escape->unicode();
}

QvStringA QvShxFilesManage::ProcUnicode(const QvStringA& text, int) {
  static constexpr std::pair<std::string_view, std::string_view> kReplacements[] = {
      {"\\U+00D7", ">"},        {"\\U+008C", ""},         {"\\U+008D", ""},
      {"\\U+2160", "\xA2\xF1"}, {"\\U+201C", "\xA1\xB0"}, {"\\U+201D", "\xA1\xB1"}};
  QvStringA result;
  for (std::string_view rest = text.bytes(); !rest.empty();) {
    // By default a character is copied as it is, so both halves of the step are the same. A
    // replacement puts the escape in the first half and its substitute in the second.
    std::pair step(rest.substr(0, drawingCharacterLength(rest, 0)), std::string_view());
    step.second = step.first;
    for (const auto& replacement : kReplacements) {
      if (rest.starts_with(replacement.first)) step = replacement;
    }
    result.bytes() += step.second;
    // Steps over what was read, not what was written: the escape for U+00D7 takes seven bytes and
    // leaves one.
    rest.remove_prefix(step.first.size());
  }
  return result;
}

const QvShxFilesManage::Glyph& QvShxFilesManage::standIn(const Glyph* found, uint16_t code) const {
  static const Glyph kWideBlank{1, 1, 0, 0, 0, nullptr};
  // A wide space is as wide as high. A glyph that exists without strokes, or a space, leaves a gap
  // of half the height, and only a missing character shows the question mark.
  return code == kDrawingWideSpace ? kWideBlank : found || code == ' ' ? kBlank : questionMark_;
}

bool QvShxFilesManage::GetData(QvShxFile* font, uint16_t code, double& advance, double& height,
                               const Stroke*& strokes, double& width, bool useMissing, double* left,
                               const Glyph** record) {
  // Answers before the glyph is looked up, so width, left and record keep what the caller put in
  // them.
  if (code == kDrawingWideSpace) {
    advance = height = QvShxFile::kDecodingScale * font->above();
    strokes = nullptr;
    return true;
  }
  bool isFound;
  strokes = font->GetCharData(code, advance, height, width, isFound, left, record);
  if (strokes || !useMissing) return true;
  const Glyph& glyph = glyphOrStandIn(*font, code);
  advance = glyph.advance, height = glyph.height, width = glyph.width, strokes = glyph.strokes.get();
  return true;
}

// The big font is asked first, even for single-byte codes, and wins if its glyph has strokes. The
// result may be null or have no strokes, which letterOf sorts out.
const QvShxFilesManage::Glyph* QvShxFilesManage::findInPair(QvShxFontId font, QvShxFontId bigFont,
                                                            uint16_t code, bool isDoubleByte) {
  QvShxFile &big = fontOr(bigFont, true), &text = fontOr(font, false);
  const char16_t unit = isDoubleByte ? drawingCodePage().toUnicode(code) : 0;
  // The sample font has its characters by Unicode.
  const Glyph* found = big.glyph(unit != 0 && isDefSamplexTxtShx(bigFont) ? unit : code);
  if (found && found->strokes) return found;
  if (!isDoubleByte) return text.glyph(code);
  // The code page has letters with accents, Greek and Cyrillic ones and signs too. Big fonts leave those to
  // text fonts, of which the older kinds have only three signs.
  const auto place = static_cast<uint16_t>(symbolCode(unit, text.version()));
  // In older fonts only the three signs get a place that differs from their Unicode value. Any
  // other letter is left out there, as its Unicode value would pick an unrelated glyph.
  const bool isThere = unit != 0 && (text.version() == QvShxFile::kVersionUnicode || place != unit);
  const Glyph* letter = isThere ? text.glyph(place) : nullptr;
  return letter ? letter : found;
}

QvShxFilesManage::Letter QvShxFilesManage::letterOf(const Glyph* found, QvShxFontId bigFont, uint16_t code,
                                                    bool isDoubleByte) const {
  if (isDoubleByte && code == kDrawingWideSpace) {
    const double size = QvShxFile::kDecodingScale * fontOr(bigFont, true).above();
    return {size, size, 0, nullptr};
  }
  // An ordinary glyph without strokes takes the question mark's advance and height but draws
  // nothing. A space is kept out of this and gets kBlank below.
  if (found && !found->strokes && !isDoubleByte && code != ' ') {
    return {questionMark_.advance, questionMark_.height, found->width, nullptr};
  }
  const Glyph& glyph = found && (found->strokes || isDoubleByte) ? *found
                       : code == ' '                             ? kBlank
                                                                 : questionMark_;
  return {glyph.advance, glyph.height, glyph.width, glyph.strokes.get()};
}

bool QvShxFilesManage::GetData(QvShxFontId font, QvShxFontId bigFont, uint16_t code, double& advance,
                               double& height, CharType& type, const Stroke*& strokes, double& width,
                               bool useMissing) {
  const bool isDoubleByte = isDoubleByteCode(code);
  type = isDoubleByte ? kDoubleByte : kOrdinary;
  const Glyph* found = findInPair(font, bigFont, code, isDoubleByte);
  const bool lacksStrokes = !found || !found->strokes;
  // Dropping the empty glyph makes letterOf choose the question mark, except for the wide space,
  // which it handles first.
  if (isDoubleByte && lacksStrokes && useMissing) found = nullptr;
  // Passing for a space leads letterOf to kBlank instead of the question mark's sizes.
  if (!isDoubleByte && lacksStrokes && found) code = ' ';
  const Letter letter = letterOf(found, bigFont, code, isDoubleByte);
  advance = letter.advance, height = letter.height, width = letter.width;
  strokes = lacksStrokes && !useMissing ? nullptr : letter.strokes;
  return true;
}

bool QvShxFilesManage::GetData(QvShxFontId font, QvShxFontId bigFont, const char* text, double& advance,
                               double& height, int& bytesUsed, CharType& type, const Stroke*& strokes,
                               double& width, int* codeOut, uint16_t) {
  bool isDoubleByte;
  const int code = GetCharCode(text, fontOr(font, false).version(), bytesUsed, isDoubleByte, false);
  if (codeOut) *codeOut = code;
  type = code == kOverlineToggle    ? kOverline
         : code == kUnderlineToggle ? kUnderline
         : isDoubleByte             ? kDoubleByte
                                    : kOrdinary;
  // Serves the negative codes, which have no glyph. It reads width, so the caller must have set it
  // before the call.
  Letter letter{questionMark_.advance, questionMark_.height, width, nullptr};
  if (code >= 0) {
    const auto unit = static_cast<uint16_t>(code);
    letter = letterOf(findInPair(font, bigFont, unit, isDoubleByte), bigFont, unit, isDoubleByte);
  }
  advance = letter.advance, height = letter.height, width = letter.width, strokes = letter.strokes;
  return code != kEndOfText;
}

// The font follows from the code alone, so a double-byte character whose glyph came from the text
// font still gets the big font's matrix. GetScale chooses likewise.
KyGeMatrix2d QvShxFilesManage::GetMat(QvShxFontId font, QvShxFontId bigFont, uint16_t code) {
  return (isDoubleByteCode(code) ? fontOr(bigFont, true) : fontOr(font, false)).GetCharMat(code);
}

double QvShxFilesManage::GetScale(QvShxFontId font, QvShxFontId bigFont, uint16_t code) {
  return (isDoubleByteCode(code) ? fontOr(bigFont, true) : fontOr(font, false)).GetCharScale(code);
}

bool QvShxFilesManage::ComputeShxTextWidthEx(const char* text, QvShxFontId font, QvShxFontId bigFont,
                                             double height, double widthFactor, double& width,
                                             double& tightWidth) {
  width = tightWidth = 0;
  double advance, glyphHeight, glyphWidth = 0;
  int bytesUsed;
  CharType type;
  const Stroke* strokes;
  while (GetData(font, bigFont, text, advance, glyphHeight, bytesUsed, type, strokes, glyphWidth)) {
    // Must come before the toggles are skipped, or the loop would read the same toggle forever.
    text += bytesUsed;
    if (type == kUnderline || type == kOverline) continue;
    // Each glyph is scaled by its own height, so fonts with different units can mix. A blank of 5
    // by 10 in a text of height 3 adds 1.5 at a width factor of 1.
    const double scale = height / glyphHeight * widthFactor;
    width += advance * scale;
    // Overwritten for each character, so only the last one loses the part of its advance beyond
    // its strokes. With advance 10, width 8 and scale 0.5 the tight width is 1 less.
    tightWidth = width - (advance - glyphWidth) * scale;
  }
  return true;
}

// A null or empty text gives 0 either way, as the loop then never runs.
double QvShxFilesManage::ComputeShxTextWidth(const char* text, QvShxFontId font, QvShxFontId bigFont,
                                             double height, double widthFactor, bool tight) {
  double width, tightWidth;
  ComputeShxTextWidthEx(text, font, bigFont, height, widthFactor, width, tightWidth);
  return tight ? tightWidth : width;
}
