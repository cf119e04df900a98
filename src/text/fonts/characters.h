#pragma once

#include <cstdint>

#include "text/layout/text_style.h"

// Whether a character is East Asian, so that a line may break before and after it.
constexpr bool isWideTextChar(uint16_t code) {
  const auto within = [code](uint16_t first, uint16_t last) { return first <= code && code <= last; };
  return code >= 0x3000 && (code == 0x3000 || within(0x3003, 0x30FF) || within(0x4E00, 0x9FFF) ||
                            within(0xAC00, 0xD7A3) || within(0xF900, 0xFAFF) || within(0xFF10, 0xFF19) ||
                            within(0xFF20, 0xFF3A) || within(0xFF40, 0xFF5A));
}

inline constexpr char16_t kNoBreakSpace = 0xA0;

// What is seen of a character within a line: a space for a tab or a line end, and 0 for nothing, as for a
// soft hyphen, a joiner, or a mark of direction, byte order or variants.
constexpr uint16_t seenCharacter(uint16_t code) {
  const auto within = [code](uint16_t first, uint16_t last) { return first <= code && code <= last; };
  if (within('\t', '\f') || within(0x2028, 0x2029)) return ' ';
  const bool isUnseen = code == '\r' || code == 0xAD || code == 0x34F || code == 0x61C ||
                        within(0x180B, 0x180E) || within(0x200B, 0x200F) || within(0x202A, 0x202E) ||
                        within(0x2060, 0x206F) || within(0xFE00, 0xFE0F) || code == 0xFEFF;
  return isUnseen ? 0 : code;
}

// The characters that some fonts have at other codes than Unicode.
enum class QvSymbol { kNone, kDegree, kPlusMinus, kDiameter, kSteelSign };
inline constexpr uint16_t kDegreeSign = 0xB0, kPlusMinusSign = 0xB1, kDiameterSign = 0x2205, kSlashedO = 0xD8;

constexpr QvSymbol symbolOf(uint16_t code) {
  if (code < kDegreeSign) return QvSymbol::kNone;
  if (code == kDegreeSign || code == 0xF8FE) return QvSymbol::kDegree;
  if (code == kPlusMinusSign || code == 0xF8FD) return QvSymbol::kPlusMinus;
  if (code == kDiameterSign || code == kSlashedO || code == 0xF8FC) return QvSymbol::kDiameter;
  return 0xE530 <= code && code <= 0xE532 ? QvSymbol::kSteelSign : QvSymbol::kNone;
}
constexpr uint16_t steelSignCode(uint16_t code) { return static_cast<uint16_t>(code - 0xE530 + 130); }

namespace QvMText {

// The code at which a font, which may be null, has a character. `mapped` says whether that is a symbol.
uint16_t mapSymbolCode(const QvFont* font, uint16_t code, bool& mapped);

// Reads contents character by character, escapes as one.
class TextIterator {
 public:
  TextIterator(const QvString& contents, QvFont* currentFont, QvFont* currentBigFont);
  virtual ~TextIterator() = default;

  // Answers the next character, at the code where the font has it. 0 at the end; a zero in the text is an end
  // too.
  uint16_t nextChar() {
    // Most characters stand for themselves.
    if (*cursor == 0 || *cursor == '\\' || *cursor >= kDegreeSign) return readSpecialChar();
    charStart = cursor;
    isCjk = false;
    rawCode = *cursor++;
    return accept(rawCode);
  }
  uint16_t currentChar() { return hasCurrent ? code : nextChar(); }
  // Goes back, so that the last character is read once more.
  void pushBack() { cursor = charStart; }
  void takeFontsOf(QvTextStyle& style) { font = style.getFont(), bigFont = style.getBigFont(); }

  const QvString text;
  const char16_t *const begin, *const end;
  const char16_t *cursor, *charStart;
  QvFont *font, *bigFont;
  // The last character as it is written (`rawCode`), and at the code where the font has it (`code`).
  uint16_t rawCode = 0, lastRawCode = 0, code = 0;
  bool hasCurrent = false, atEnd = false, isCjk = false;

 private:
  uint16_t readSpecialChar();
  uint16_t accept(uint16_t mappedCode) {
    lastRawCode = rawCode;
    hasCurrent = true;
    atEnd = *cursor == 0;
    return code = mappedCode;
  }
};

// Reads the contents of multiline text, and knows what its format codes go by.
class MTextIterator : public TextIterator {
 public:
  using TextIterator::TextIterator;

  double textHeight = 0;
  bool fieldSpans = false, cjkBreaking = true, boldItalicCodes = true;
};

}  // namespace QvMText
