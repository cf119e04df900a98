#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

class QvStringA;

// Small operations on text. All work on bytes, whatever their encoding; letters are folded in ASCII only.
// Text of a drawing is passed as its `bytes()`.
namespace QvT {

// Writes to the debug output, not to the log.
void Bug(const char* text);
void BugEx(const char* pattern, ...) __attribute__((format(printf, 1, 2)));

// A new decimal name; no two calls of a process give the same.
std::string CreateGUID();

// The first or last `count` bytes; a negative count gives the whole text on the left and nothing on the
// right.
std::string left(const std::string& text, int32_t count);
std::string right(const std::string& text, int32_t count);

std::string& toLower(std::string& text);

// Appends the pieces between the delimiters. One at the very end adds no empty piece. True when `pieces`
// holds anything afterwards.
bool splitString(std::string_view text, char delimiter, std::vector<std::string>& pieces);
// The first character of the text is the delimiter.
inline bool splitString(std::string_view text, const std::string& delimiter,
                        std::vector<std::string>& pieces) {
  return splitString(text, delimiter[0], pieces);
}

void replaceAll(std::string& text, std::string_view search, std::string_view replacement);

// "?" stands for one character, which is a byte in the first form, and "*" for any run. Letter case counts.
bool wildcardMatch(std::string_view text, std::string_view pattern);
bool wildcardMatch(std::u32string_view text, std::u32string_view pattern);

// Whether a text is a number, as `isNumberText` tells; null counts as empty.
bool isNumber(const char* text);
bool isHttpUrl(std::string_view text);

// Look up a parameter. False, with the value untouched, when there is no map or no such key. Only the exact
// text "true" is true.
using Parameters = std::map<std::string, std::string>;
bool getBoolParam(const Parameters* parameters, const char* key, int32_t& value);
bool getBoolParam(const Parameters* parameters, const char* key, bool& value);
bool getStringParam(const Parameters* parameters, const char* key, std::string& value);
bool getStringParam(const Parameters* parameters, const char* key, QvStringA& value);

}  // namespace QvT

class QvStringUtils {
 public:
  static std::string Format(const char* pattern, ...) __attribute__((format(printf, 1, 2)));

  // Each byte as "%" and two capital digits, and back; a "%" without two bytes after it ends the text.
  static std::string strToHex(std::string_view text);
  static std::string hexToStr(std::string_view text);
  // Each byte as two capital digits without "%", and back. Text of odd length gives nothing.
  static std::string stringToHex(std::string_view text);
  static std::string hexToString(std::string_view text);

  // True when the first `count` bytes are blanks.
  static bool strIsEmpty(const char* text, int32_t count);
};

std::string& stringToUpper(std::string& text);

// Looks up a text for the user by its id. There are no translations, so the answer is the default.
inline const char* returnSecondArgStub(const char* /*id*/, const char* byDefault) { return byDefault; }

// Null gives an empty text.
std::string toStdString(const char* text);

// Take characters off the text in place, and return it.
std::string& trimLeftChar(std::string& text, char c);
std::string& trimLeftSpaces(std::string& text);
std::string& trimRightChar(std::string& text, char c);

// A negative start counts as 0, a negative count takes the rest.
std::string subString(const std::string& text, int32_t start, int32_t count);

// Digits with at most one "." and a "-" in front, blanks around them. Blanks alone are a number too.
bool isNumberText(std::string_view text);

// The two escapes for characters that a code page lacks, each at the start of the text: \U+XXXX, and \M+NXXXX
// with the code of a character in the double-byte page that N selects. False leaves the outputs untouched.
bool parseUnicodeEscape(std::string_view text, uint16_t& code);
bool parseMultiByteEscape(std::string_view text, uint16_t& code, uint32_t& codePage);
