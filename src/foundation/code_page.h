#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/drawing_text.h"

// Code pages by the numbers that drawings give them: 28 to 42 come from the table file "qviconv.data".
// Text of our own drawings is always page 39 and has its own two ways in drawing_text.h; these are for
// whoever is given a page number, as fonts and outside file modules are.
namespace CodePage {
inline constexpr int32_t kJapanese = 38;
inline constexpr int32_t kSimplifiedChinese = 39;
inline constexpr int32_t kKorean = 40;
inline constexpr int32_t kTraditionalChinese = 41;
inline constexpr int32_t kJohab = 42;
inline constexpr int32_t kUtf8 = 45;
inline constexpr int32_t kDefault = 46;  // so does 0: the page set by `setDefaultCodePage`

// The double-byte pages with their other numbers, in the order of the digit that names them in \M+NXXXX.
struct DoubleBytePage {
  int32_t number, otherNumber;
};
inline constexpr DoubleBytePage kDoubleBytePages[] = {
    {kJapanese, 22}, {kTraditionalChinese, 24}, {kKorean, 25}, {kJohab, 26}, {kSimplifiedChinese, 31}};
}  // namespace CodePage

// 22, 24, 25, 26 and 31 are other numbers for five of the pages.
int32_t normalizeCodePage(int32_t codePage);
bool isDoubleByteCodePage(int32_t codePage);

// The page that 0 and 46 stand for, one for the process.
class CCharCodePage {
 public:
  int32_t getDefaultCodePage() const { return page_; }
  // Sets the page for 0 and 46; 46 itself changes nothing.
  void setDefaultCodePage(int32_t codePage) {
    if (codePage != CodePage::kDefault) page_ = codePage;
  }
  int32_t resolve(int32_t codePage) const {
    return codePage == 0 || codePage == CodePage::kDefault ? page_ : codePage;
  }

 private:
  int32_t page_ = CodePage::kSimplifiedChinese;
};
void setDefaultCodePage(int32_t codePage);
int32_t getDefaultCodePage();

// The page of text that comes from the machine: the same as that of drawing text, whatever the locale.
inline int32_t getSystemDrawingCodePage() { return CodePage::kSimplifiedChinese; }

// What one code page maps. A code is one byte, or a lead byte above a second one; 0 is the answer for what
// the page lacks.
class QvCodePageTable {
 public:
  // Maps ASCII alone.
  explicit QvCodePageTable(int32_t codePage);

  void addLeadBytes(uint8_t first, uint8_t last);
  // Maps a code to a unit and back. In both directions the first entry stays. The lead byte has to be known.
  void add(uint16_t code, char16_t unit);

  char16_t toUnicode(uint16_t code) const { return units_[code]; }
  uint16_t fromUnicode(char16_t unit) const { return codes_[unit]; }
  bool lacks(char16_t unit) const { return unit != 0 && codes_[unit] == 0; }
  // How many bytes the character at a position takes: 2 for a lead byte with its second one, else 1.
  size_t characterLength(std::string_view bytes, size_t position) const;

  // Reads an escape at the start of the text: how many bytes it takes, 0 when there is none.
  using EscapeReader = size_t (*)(std::string_view text, char16_t& unit);

  // A byte that the page lacks becomes the unit of its value, a double code the escape \M+NXXXX.
  std::u16string toWide(std::string_view bytes, EscapeReader readEscape) const;
  // A unit that the page lacks becomes the escape \U+XXXX.
  std::string fromWide(std::u16string_view text) const;

 private:
  int32_t codePage_;
  uint8_t lowestSecondByte_;
  bool isLead_[256] = {};
  char16_t units_[65536] = {};
  uint16_t codes_[65536] = {};
};

// Page 39 as it is compiled in, so that a missing table file harms no text.
const QvCodePageTable& drawingCodePage();

// The pages of the table file, each read when it is first used.
class QvIconv {
 public:
  static QvIconv& getInstance();
  // Tables taken from the instance end with it; the next one knows no pages.
  static void releaseInstance();

  // Reads which pages the file has, unless pages are known already. False when none are known then; the log
  // says why a file that is there can't be used.
  bool loadTableFile(const std::string& path);

  // Null for a page that the file lacks; only page 39 is always there. Without `load` a page that nobody has
  // used maps ASCII alone.
  const QvCodePageTable* getCodePage(int32_t codePage, bool load);
  // The table of a page, read when it is first used. For a page that the file lacks it maps ASCII alone.
  const QvCodePageTable& tableOf(int32_t codePage);

  // The character of a code, and the code of a character; 0 for what the page lacks.
  char16_t charToUnicode(uint16_t code, int32_t codePage) { return tableOf(codePage).toUnicode(code); }
  uint16_t unicodeToChar(char16_t unit, int32_t codePage) { return tableOf(codePage).fromUnicode(unit); }
  // Convert one character and answer a status, 0 or -1. They use the caller's table if one is given. A single
  // byte of a known page never fails.
  int charToUnicode(uint16_t code, int32_t codePage, uint16_t& out, const QvCodePageTable* table = nullptr);
  int unicodeToChar(uint16_t unit, int32_t codePage, uint16_t& out, const QvCodePageTable* table = nullptr);

  // Text up to its first zero. The escapes \U+XXXX and \M+NXXXX become the characters they stand for when
  // `decodeEscapes` is set; they are written for characters that can't be converted.
  std::u16string multiByteToWide(int32_t codePage, std::string_view bytes, bool decodeEscapes);
  std::string wideToMultiByte(int32_t codePage, std::u16string_view text);
  // `multiByteToWide` and `wideToMultiByte` with arrays for the texts.
  void multiByteToWide(int32_t codePage, const char* bytes, size_t count, std::vector<uint16_t>& out,
                       bool decodeEscapes);
  void wideToMultiByte(int32_t codePage, const uint16_t* text, size_t count, std::vector<char>& out);

 private:
  struct Page {
    uint32_t blockOffset;
    std::unique_ptr<const QvCodePageTable> table;  // null until the page is used
  };
  std::unique_ptr<QvCodePageTable> readTable(int32_t codePage, uint32_t blockOffset) const;

  std::map<int32_t, Page> pages_;
  std::string path_;
};

// Text in any code page, the default one for 0 and 46. An empty result gives false and leaves `out` alone.
bool codePageToWide(const QvStringA& text, std::u16string& out, int32_t codePage, bool decodeEscapes = true);
bool wideToCodePage(std::u16string_view text, QvStringA& out, int32_t codePage);
inline void wideToCodePage(QvStringA& out, const char16_t* text, int32_t codePage) {
  if (text) wideToCodePage(text, out, codePage);
}
std::u16string codePageToWideString(const QvStringA& text, int32_t codePage);
QvStringA wideToCodePageString(std::u16string_view text, int32_t codePage);

// UTF-8 and UTF-16. A lone surrogate takes three bytes and comes back. False when a byte was no part of a
// character; such bytes become units of their own value.
bool utf8ToWide(std::string_view utf8, std::u16string& wide);
std::string wideToUtf8(std::u16string_view text);
