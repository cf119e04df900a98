/*
 * Works on text byte by byte: hex coding, wildcards, splitting and trimming, number tests,
 * parameter lookup and the escapes of drawings. The public functions lean on a few shared workers:
 * both wildcard forms run one template, the parameter getters share one lookup, and the escape
 * parsers share one reader of four hex digits. Trimming and case folding change the string in
 * place and return it, so that calls can be chained.
 */
#include "foundation/text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdlib>

#include "foundation/code_page.h"
#include "foundation/drawing_text.h"
#include "platform/clock.h"
#include "platform/numbers.h"
#include "platform/process.h"
#include "platform/random.h"

namespace {

std::string hexText(std::string_view text, const char* before) {
  static constexpr char kDigits[] = "0123456789ABCDEF";
  std::string result;
  // Read as unsigned, since a negative char would give an index outside the digits after the
  // shift.
  for (const unsigned char byte : text) {
    result += before;
    result += kDigits[byte >> 4];
    result += kDigits[byte & 15];
  }
  return result;
}

// Reads two bytes as `strtoul` does: blanks and signs are accepted, what is no digit counts as 0.
unsigned long hexPair(std::string_view text, size_t position) {
  // The caller makes sure that two bytes remain at the position. The 0 ends the copy for
  // `strtoul`, which a string_view does not promise to do.
  const char pair[] = {text[position], text[position + 1], 0};
  return std::strtoul(pair, nullptr, 16);
}

int hexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

// Exactly four digits at the start of the text, the first most significant.
bool parseCode(std::string_view text, uint16_t& code) {
  if (text.size() < 4) return false;
  int value = 0;
  for (const char c : text.substr(0, 4)) {
    const int digit = hexDigit(c);
    if (digit < 0) return false;
    value = value * 16 + digit;
  }
  code = static_cast<uint16_t>(value);
  return true;
}

// Walks both texts once and, on a mismatch, goes back to the last star and lets it take one more
// character. Earlier stars need no second try, as taking more there could only leave less text for
// the rest. For "aab" and "*ab" the first try fails at the second "a"; the star then takes one "a"
// and the rest fits.
template <class Text>
bool matches(Text text, Text pattern) {
  size_t t = 0, p = 0;
  size_t star = pattern.npos, starText = 0;  // the last star, and the text after what it has taken so far
  while (t < text.size()) {
    // A star comes first, since the text may have one too.
    if (p < pattern.size() && pattern[p] == '*') {
      star = p++;
      starText = t;
    } else if (p < pattern.size() && (pattern[p] == text[t] || pattern[p] == '?')) {
      ++t;
      ++p;
    } else if (star != pattern.npos) {
      p = star + 1;
      t = ++starText;
    } else {
      return false;
    }
  }
  // The text is used up, so what remains of the pattern may only be stars, which can stand for
  // nothing.
  return pattern.find_first_not_of('*', p) == pattern.npos;
}

// The result points into the map and holds only as long as that entry does.
const std::string* findParameter(const QvT::Parameters* parameters, const char* key) {
  if (!parameters) return nullptr;
  const auto found = parameters->find(key);
  return found == parameters->end() ? nullptr : &found->second;
}

}  // namespace

namespace QvT {

void Bug(const char* text) { platform::debugOutput(text); }

void BugEx(const char* pattern, ...) {
  if (!pattern) return;
  va_list arguments;
  va_start(arguments, pattern);
  Bug(platform::formatText(pattern, arguments).c_str());
  va_end(arguments);
}

std::string CreateGUID() {
  // The last part of the name, from 0 to 100 in steps of 0.000001, starts anywhere and counts up, so that
  // names made in one millisecond differ.
  static constexpr uint32_t kSteps = 100'000'000;
  // Drawn once, at the first call; later calls only count on from it.
  static uint32_t step = [] {
    uint32_t start;
    platform::randomBytes(&start, sizeof start);
    return start % kSteps;
  }();
  step = (step + 1) % kSteps;
  const platform::LocalTime now = platform::localTime();
  const auto milliseconds = static_cast<unsigned long long>(platform::getTickMs());
  // The step is split into whole part and fraction, and the padding keeps the zeros in front: step
  // 5 ends the name with 0.000005, step 12345678 with 12.345678.
  return QvStringUtils::Format("%d%d%d%llu%u.%06u", now.day, now.hour, now.minute, milliseconds,
                               step / 1'000'000, step % 1'000'000);
}

std::string left(const std::string& text, int32_t count) { return subString(text, 0, count); }

std::string right(const std::string& text, int32_t count) {
  // A negative count has to become 0 before the cast, or it would turn into a huge size and give
  // the whole text.
  const size_t wanted = static_cast<size_t>(std::max(count, 0));
  return wanted < text.size() ? text.substr(text.size() - wanted) : text;
}

std::string& toLower(std::string& text) {
  for (char& c : text)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return text;
}

bool splitString(std::string_view text, char delimiter, std::vector<std::string>& pieces) {
  while (!text.empty()) {
    const size_t length = text.find(delimiter);
    pieces.emplace_back(text.substr(0, length));
    // Skips the delimiter along with the piece, so "a,,b," gives "a", an empty piece and "b", and
    // the loop ends with nothing left after the last comma.
    text.remove_prefix(length == text.npos ? text.size() : length + 1);
  }
  return !pieces.empty();
}

void replaceAll(std::string& text, std::string_view search, std::string_view replacement) {
  if (search.empty()) return;
  std::string result;
  size_t copied = 0;
  // The search goes on behind each match in the old text, so a replacement that contains the
  // search text is not replaced again.
  for (size_t found; (found = text.find(search, copied)) != text.npos; copied = found + search.size()) {
    result.append(text, copied, found - copied);
    result += replacement;
  }
  // A match moves `copied` by at least one byte, so 0 means that none was found and the text can
  // stay as it is.
  if (copied == 0) return;
  text = result.append(text, copied);
}

bool wildcardMatch(std::string_view text, std::string_view pattern) { return matches(text, pattern); }
bool wildcardMatch(std::u32string_view text, std::u32string_view pattern) { return matches(text, pattern); }

bool isNumber(const char* text) { return isNumberText(text ? text : ""); }

bool isHttpUrl(std::string_view text) {
  std::string start(text.substr(0, 8));
  toLower(start);
  return start.starts_with("http://") || start == "https://";
}

bool getBoolParam(const Parameters* parameters, const char* key, bool& value) {
  const std::string* text = findParameter(parameters, key);
  if (text) value = *text == "true";
  return text != nullptr;
}

bool getBoolParam(const Parameters* parameters, const char* key, int32_t& value) {
  // Gets a value only when the key is found, so it must not be read before the lookup has
  // succeeded.
  bool flag;
  if (!getBoolParam(parameters, key, flag)) return false;
  value = flag;
  return true;
}

bool getStringParam(const Parameters* parameters, const char* key, std::string& value) {
  const std::string* text = findParameter(parameters, key);
  if (text) value = *text;
  return text != nullptr;
}

bool getStringParam(const Parameters* parameters, const char* key, QvStringA& value) {
  const std::string* text = findParameter(parameters, key);
  if (text) value = utf8ToAnsi(*text);
  return text != nullptr;
}

}  // namespace QvT

std::string QvStringUtils::Format(const char* pattern, ...) {
  va_list arguments;
  va_start(arguments, pattern);
  std::string text = platform::formatText(pattern, arguments);
  va_end(arguments);
  return text;
}

std::string QvStringUtils::strToHex(std::string_view text) { return hexText(text, "%"); }

std::string QvStringUtils::stringToHex(std::string_view text) { return hexText(text, ""); }

std::string QvStringUtils::hexToStr(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      result += text[i];
      continue;
    }
    // Both digits must exist: "%41" passes with 2 < 3 and gives "A", while "a%4" stops here and
    // gives "a".
    if (i + 2 >= text.size()) break;
    result += static_cast<char>(hexPair(text, i + 1));
    i += 2;
  }
  return result;
}

std::string QvStringUtils::hexToString(std::string_view text) {
  std::string result;
  if (text.size() % 2 != 0) return result;
  for (size_t i = 0; i < text.size(); i += 2) {
    const unsigned long value = hexPair(text, i);
    // Two digits reach 255 at most, but `strtoul` wraps a pair such as "-1" round to a huge
    // number. What was converted before it is still returned.
    if (value > 255) break;
    result += static_cast<char>(value);
  }
  return result;
}

bool QvStringUtils::strIsEmpty(const char* text, int32_t count) {
  // Null, and a count of 0 or less, are empty as well. A terminating 0 within the count is not a
  // blank and makes the answer false.
  return !text || std::all_of(text, text + std::max(count, 0), [](char c) { return c == ' '; });
}

std::string& stringToUpper(std::string& text) {
  for (char& c : text)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  return text;
}

std::string toStdString(const char* text) { return text ? text : ""; }

// When the text holds nothing but `c`, the search gives npos and the whole text is erased.
std::string& trimLeftChar(std::string& text, char c) { return text.erase(0, text.find_first_not_of(c)); }

std::string& trimLeftSpaces(std::string& text) { return trimLeftChar(text, ' '); }

// Here npos + 1 wraps to 0, which also erases a text made of `c` alone.
std::string& trimRightChar(std::string& text, char c) { return text.erase(text.find_last_not_of(c) + 1); }

std::string subString(const std::string& text, int32_t start, int32_t count) {
  const size_t from = static_cast<size_t>(std::max(start, 0));
  // `substr` throws for a start beyond the end, so such a start is answered here; a count that is
  // too large it cuts by itself.
  if (from >= text.size()) return {};
  return text.substr(from, count < 0 ? text.npos : static_cast<size_t>(count));
}

bool isNumberText(std::string_view text) {
  if (text.empty()) return false;
  const size_t first = text.find_first_not_of(' ');
  if (first == text.npos) return true;
  // From " -12.5 " this leaves "-12.5"; without the sign, digits and one point remain, so it is a
  // number.
  text = text.substr(first, text.find_last_not_of(' ') + 1 - first);
  if (text.front() == '-') text.remove_prefix(1);
  return text.find_first_not_of("0123456789.") == text.npos && std::count(text.begin(), text.end(), '.') <= 1;
}

bool parseUnicodeEscape(std::string_view text, uint16_t& code) {
  // The prefix test comes first, as it proves that the three bytes to be skipped exist.
  return (text.starts_with("\\U+") || text.starts_with("\\u+")) && parseCode(text.substr(3), code);
}

bool parseMultiByteEscape(std::string_view text, uint16_t& code, uint32_t& codePage) {
  if (!text.starts_with("\\M+") && !text.starts_with("\\m+")) return false;
  if (text.size() < 4 || text[3] < '1' || text[3] > '5') return false;
  // The code page is set only after the four digits were read, so that a failure leaves both
  // outputs alone.
  if (!parseCode(text.substr(4), code)) return false;
  codePage = CodePage::kDoubleBytePages[text[3] - '1'].number;
  return true;
}
