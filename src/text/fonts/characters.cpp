#include "text/fonts/characters.h"

#include "text/layout/escapes.h"

namespace QvMText {

uint16_t mapSymbolCode(const QvFont* font, uint16_t code, bool& mapped) {
  const uint32_t flags = font ? font->getFlags() : 0;
  const bool isOld = flags & QvFont::kOldSymbols,
             isUnicode = flags & (QvFont::kUnicode | QvFont::kByTypeface);
  const auto firstOf = [font](std::initializer_list<uint16_t> codes, uint16_t otherwise) {
    for (const uint16_t candidate : codes) {
      if (font->hasCharacter(candidate)) return candidate;
    }
    return otherwise;
  };
  mapped = true;
  // Old fonts have degree, plus-minus and diameter from 127 or from 256 on. 248 and 237 are the places of the
  // first and the last in the code page of DOS.
  switch (symbolOf(code)) {
    case QvSymbol::kDegree:
      return isUnicode ? kDegreeSign : isOld ? firstOf({127}, 248) : 256;
    case QvSymbol::kPlusMinus:
      if (isOld && font->hasCharacter(code)) return code;
      return isUnicode ? kPlusMinusSign : isOld ? 128 : 257;
    case QvSymbol::kDiameter:
      return isUnicode ? firstOf({code, kDiameterSign}, kSlashedO) : isOld ? firstOf({129, 258}, 237) : 258;
    case QvSymbol::kSteelSign:
      return steelSignCode(code);
    case QvSymbol::kNone:
      break;
  }
  mapped = false;
  return code;
}

TextIterator::TextIterator(const QvString& contents, QvFont* currentFont, QvFont* currentBigFont)
    : text(contents),
      begin(text.c_str()),
      end(begin + text.getLength()),
      cursor(begin),
      charStart(begin),
      font(currentFont),
      bigFont(currentBigFont) {}

uint16_t TextIterator::readSpecialChar() {
  constexpr uint16_t kUnicodeWideSpace = 0x3000;  // counts as East Asian only when it is an escape
  charStart = cursor;
  const auto escape = readCharacterEscape(std::u16string_view(cursor, end));
  rawCode = escape ? escape->value : *cursor;
  cursor += escape ? escape->length : rawCode != 0;
  isCjk = isWideTextChar(rawCode) && (escape || rawCode != kUnicodeWideSpace);
  bool mapped;
  return accept(escape && !escape->isUnicode ? rawCode : mapSymbolCode(font, rawCode, mapped));
}

}  // namespace QvMText
