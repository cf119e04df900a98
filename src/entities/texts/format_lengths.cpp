/*
 * Rewrites the format codes in a text so that its heights, widths and paragraph lengths grow by
 * given factors. The reader goes through the string once, moving each piece from the rest to the
 * end of the result; numbers that need scaling are replaced on the way. The letter after a
 * backslash chooses how the code is read. Reading uses up the input, so a reader serves one
 * string.
 */
#include "entities/texts/format_lengths.h"

#include <charconv>
#include <cmath>

#include "foundation/code_page.h"
#include "foundation/drawing_text.h"
#include "platform/numbers.h"

namespace {

constexpr double kRounding = 1e-9;

// The readers of format codes know no "+" in an exponent.
std::string written(double value) {
  // Going through float drops the noise of the multiplication: 0.1 * 3 is written as 0.3, not
  // 0.30000000000000004.
  char digits[128];
  const auto end =
      std::to_chars(digits, std::end(digits), static_cast<float>(value), std::chars_format::fixed);
  return end.ec == std::errc() ? std::string(digits, end.ptr) : "0";
}

class CodeReader {
 public:
  CodeReader(std::string_view contents, const QvTextGrowth& growth) : rest_(contents), growth_(growth) {}

  std::string run(double widthFactor) {
    // A leading absolute width is scaled when its code is read, so it needs no code before it.
    // Otherwise one is put in front: a width factor of 0.8 and a widening of 1.5 give "\W1.2;". A
    // leading relative width still needs this, since it multiplies the present one.
    const bool saysWidth = rest_.starts_with("\\W") && !isFactorAt(2);
    if (growth_.widens() && !saysWidth) grown_ = "\\W" + written(widthFactor * growth_.widening()) + ';';
    while (!rest_.empty()) {
      // Must be noted before the character is taken. An escaped backslash is used up as a pair, so
      // its second half starts no code.
      const bool isCode = rest_.front() == '\\';
      takeCharacter();
      if (isCode) takeCode();
    }
    return std::move(grown_);
  }

 private:
  void take(size_t length) {
    grown_ += rest_.substr(0, length);
    rest_.remove_prefix(length);
  }
  // Answers the first byte.
  char takeCharacter() {
    if (rest_.empty()) return 0;
    const char first = rest_.front();
    // Whole characters are taken, because in some double-byte code pages a second byte can equal a
    // backslash.
    take(drawingCharacterLength(rest_, 0));
    return first;
  }

  size_t endOfNumber(size_t start) const {
    return std::min(rest_.find_first_not_of("0123456789+-.eE", start), rest_.size());
  }
  // A value with an "x" after it is a factor of the present one.
  bool isFactorAt(size_t start) const {
    const size_t end = endOfNumber(start);
    return end < rest_.size() && (rest_[end] == 'x' || rest_[end] == 'X');
  }
  void takeNumber(double factor) {
    const size_t length = endOfNumber(0);
    if (length == 0) return;
    grown_ += written(platform::parseDouble(std::string(rest_.substr(0, length)).c_str()) * factor);
    rest_.remove_prefix(length);
  }

  // After the backslash.
  void takeCode() {
    const char letter = takeCharacter();
    if (letter == 'p') return takeParagraph();
    if (letter == 'f' || letter == 'F' || letter == 'S') return takeWords();
    const bool isHeight = letter == 'H' || letter == 'h';
    if (!isHeight && letter != 'W' && letter != 'w') return;
    while (rest_.starts_with(' ') || rest_.starts_with('\t')) take(1);
    // With a height growth of 2, "\H2.5;" becomes "\H5;", while "\H2.5x;" stays, as it follows a
    // height that has grown already.
    if (!isFactorAt(0)) takeNumber(isHeight ? growth_.height : growth_.widening());
  }

  // Font names and stacks, which may look like codes.
  void takeWords() {
    while (!rest_.empty() && rest_.front() != ';') {
      // Taking the next character along keeps an escaped semicolon from ending the words.
      if (takeCharacter() == '\\') takeCharacter();
    }
  }

  // Scales the numbers after those properties that are lengths and copies the others. With a
  // widening of 2, "\pxi-3,l4;" becomes "\pxi-6,l8;": the "x" chooses the widening as the factor
  // for both.
  void takeParagraph() {
    constexpr std::string_view kLengths = "ilrt", kBeforeUnit = "il,";
    bool mayNameUnit = true;
    for (char property = 0; !rest_.empty() && rest_.front() != ';';) {
      if (property != 0 && kLengths.find(property) != kLengths.npos && endOfNumber(0) > 0) {
        takeNumber(countsInHeights_ ? growth_.widening() : growth_.length);
        continue;
      }
      const char letter = takeCharacter();
      if (letter == 'x' && mayNameUnit) countsInHeights_ = true;
      // An "x" names the unit only while nothing but "i", "l", commas and their numbers came
      // before it.
      mayNameUnit = mayNameUnit && kBeforeUnit.find(letter) != kBeforeUnit.npos;
      // After "t" letters say how a stop aligns; a "D" has its decimal sign after it.
      if (property != 't' && letter != ',') property = letter;
      // The decimal sign is taken at once, so that it can't be read as part of the number after it
      // or as the end of the code.
      if (property == 't' && letter == 'D') takeCharacter();
    }
  }

  std::string_view rest_;
  const QvTextGrowth& growth_;
  std::string grown_;
  bool countsInHeights_ = false;  // to the end, once a code has said so
};

}  // namespace

bool QvTextGrowth::changesSizes() const {
  return std::abs(height - 1) > kRounding || std::abs(length - 1) > kRounding;
}
bool QvTextGrowth::widens() const { return std::abs(widening() - 1) > kRounding; }

QvStringA grownContents(const QvStringA& contents, const QvTextGrowth& growth, double widthFactor) {
  return QvStringA::fromBytes(CodeReader(contents.bytes(), growth).run(widthFactor));
}
