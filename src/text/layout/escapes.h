#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string_view>

#include "foundation/code_page.h"

// Characters that stand in a text as several, for all that reads texts.

// \U+XXXX, or \M+NXXXX with a double-byte code of the page that N, from 0 to 5, selects.
struct QvCharacterEscape {
  uint16_t value;
  int length;
  bool isUnicode;
  int32_t codePage;  // 0 for none

  // A double-byte code stays as it is where its page lacks it.
  uint16_t unicode() const {
    const char16_t unit = codePage != 0 ? QvIconv::getInstance().charToUnicode(value, codePage) : 0;
    return unit != 0 ? unit : value;
  }
};

constexpr bool isDecimalDigit(int unit) { return '0' <= unit && unit <= '9'; }
constexpr int lowerLetter(int unit) { return 'A' <= unit && unit <= 'Z' ? unit - 'A' + 'a' : unit; }

// The escape that the text begins with.
template <class Unit>
std::optional<QvCharacterEscape> readCharacterEscape(std::basic_string_view<Unit> text) {
  if (text.size() < 7 || text[0] != '\\' || text[2] != '+') return std::nullopt;
  QvCharacterEscape escape{0, 7, true, 0};
  if (lowerLetter(text[1]) == 'm' && text.size() >= 8 && '0' <= text[3] && text[3] <= '5') {
    constexpr int32_t kPages[] = {0,
                                  CodePage::kJapanese,
                                  CodePage::kTraditionalChinese,
                                  CodePage::kKorean,
                                  CodePage::kJohab,
                                  CodePage::kSimplifiedChinese};
    escape = {0, 8, false, kPages[text[3] - '0']};
  } else if (lowerLetter(text[1]) != 'u') {
    return std::nullopt;
  }
  for (const Unit unit : text.substr(escape.length - 4, 4)) {
    const int letter = lowerLetter(unit);
    if (!isDecimalDigit(letter) && (letter < 'a' || letter > 'f')) return std::nullopt;
    escape.value =
        static_cast<uint16_t>(escape.value * 16 + (letter <= '9' ? letter - '0' : letter - 'a' + 10));
  }
  return escape;
}

// Reads the up to three digits of a code such as "%%176", and answers how many there are.
template <class Unit>
int readPercentNumber(std::basic_string_view<Unit> digits, int& value) {
  int count = 0;
  for (value = 0; count < 3 && count < std::ssize(digits) && isDecimalDigit(digits[count]); ++count) {
    value = value * 10 + (digits[count] - '0');
  }
  return count;
}

// How many units the first character of a text takes. The codes before it that only switch lines on and off
// go with it.
inline size_t firstCharacterLength(std::u16string_view text) {
  constexpr std::u16string_view kSwitches = u"kou";
  size_t before = 0;
  const auto startsCode = [&] { return text.size() > before + 2 && text.substr(before, 2) == u"%%"; };
  while (startsCode() && kSwitches.find(lowerLetter(text[before + 2])) != kSwitches.npos) before += 3;

  const std::u16string_view rest = text.substr(before);
  if (rest.empty()) return before;
  if (const auto escape = readCharacterEscape(rest)) return before + escape->length;
  if (startsCode()) {
    int number;
    return before + 2 + std::max(readPercentNumber(rest.substr(2), number), 1);
  }
  const bool isPair = rest.size() > 1 && rest[0] >> 10 == 0xD800 >> 10 && rest[1] >> 10 == 0xDC00 >> 10;
  return before + (isPair ? 2 : 1);
}
