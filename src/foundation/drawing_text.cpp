#include "foundation/drawing_text.h"

#include <algorithm>
#include <cstdarg>

#include "foundation/code_page.h"
#include "foundation/text.h"
#include "platform/letters.h"
#include "platform/numbers.h"

namespace {

// Reads only an escape exactly as the way in writes it, for a unit that the page lacks: all other text stays
// as it was typed.
size_t readOwnEscape(std::string_view text, char16_t& unit) {
  const QvCodePageTable& page = drawingCodePage();
  uint16_t code;
  if (!parseUnicodeEscape(text, code) || !page.lacks(code)) return 0;
  unit = code;
  const std::string escape = page.fromWide({&unit, 1});
  return text.starts_with(escape) ? escape.size() : 0;
}

char foldLetter(char letter) { return 'a' <= letter && letter <= 'z' ? letter - 'a' + 'A' : letter; }

}  // namespace

QvStringA QvStringA::format(const char* pattern, ...) {
  QvStringA text;
  va_list arguments;
  va_start(arguments, pattern);
  text.bytes() = platform::formatText(pattern, arguments);
  va_end(arguments);
  return text;
}

QvStringA wideToAnsi(std::u16string_view text) {
  QvStringA ansi;
  ansi.bytes() = drawingCodePage().fromWide(text);
  return ansi;
}

std::u16string ansiToWide(const QvStringA& text) {
  return drawingCodePage().toWide(text.bytes(), readOwnEscape);
}

QvStringA utf8ToAnsi(std::string_view utf8) {
  std::u16string wide;
  utf8ToWide(utf8, wide);
  return wideToAnsi(wide);
}

std::string ansiToUtf8(const QvStringA& text) { return wideToUtf8(ansiToWide(text)); }

size_t drawingCharacterLength(std::string_view bytes, size_t position) {
  return drawingCodePage().characterLength(bytes, position);
}

QvStringA foldDrawingText(const QvStringA& text) {
  QvStringA folded = text;
  std::string& bytes = folded.bytes();
  for (size_t at = 0, length; at < bytes.size(); at += length) {
    length = drawingCharacterLength(bytes, at);
    if (length == 1) bytes[at] = foldLetter(bytes[at]);
  }
  return folded;
}

bool equalDrawingNames(const QvStringA& a, const QvStringA& b) {
  return a.length() == b.length() && foldDrawingText(a) == foldDrawingText(b);
}

std::u32string searchedCharacters(const QvStringA& text) {
  std::u32string characters;
  char32_t lead = 0;  // the first half of a pair
  for (const char32_t unit : ansiToWide(text)) {
    if (lead != 0 && unit >> 10 == 0xDC00 >> 10)
      characters.back() = 0x10000 + ((lead - 0xD800) << 10) + (unit - 0xDC00);
    else
      characters.push_back(unit);
    lead = unit >> 10 == 0xD800 >> 10 ? unit : 0;
  }
  std::transform(characters.begin(), characters.end(), characters.begin(), platform::inOneCase);
  return characters;
}

void ansiToWString(std::u16string& wide, const char* text) {
  if (!text) return;
  wide = ansiToWide(text);
  if (wide.starts_with(u'\uFEFF')) wide.erase(0, 1);
}
