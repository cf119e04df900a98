#include "dimension/text/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "database/drawing/database.h"
#include "database/drawing/system_variables.h"
#include "platform/numbers.h"

namespace QvDim {

namespace {

// A number is first written with so many decimals more than are wanted.
constexpr int kSpareDecimals = 6;

// Whether such a part of the last place makes a whole one. That is from a half on, less what may be lost when
// points far from the origin are measured, and less what numbers of this size can't hold. `size` counts last
// places.
bool roundsUp(double part, double size) {
  constexpr double kLostByMeasuring = 1e-6, kMostLost = 0.01, kLostByStoring = 1e-15;
  return part >= 0.5 - std::clamp(std::abs(size) * kLostByStoring, kLostByMeasuring, kMostLost);
}

std::string exactText(double value, std::chars_format format, int decimals) {
  char digits[350];  // a sign, up to 309 digits, the point and up to 36 decimals
  return {digits, std::to_chars(digits, std::end(digits), value, format, decimals).ptr};
}

void roundOffSpareDecimals(std::string& number, double size) {
  const size_t kept = number.size() - kSpareDecimals;
  const bool isRaised = roundsUp(platform::parseDouble(("." + number.substr(kept)).c_str()), size);
  number.resize(kept);
  if (number.back() == '.') number.pop_back();
  if (!isRaised) return;
  const size_t last = number.find_last_not_of("9.");
  const bool isAllNines = last == std::string::npos || number[last] == '-';
  for (size_t place = last + 1; place < number.size(); ++place) {
    if (number[place] == '9') number[place] = '0';
  }
  if (isAllNines) {
    number.insert(last + 1, 1, '1');
  } else {
    ++number[last];
  }
}

}  // namespace

std::string fixedText(double value, int decimals) {
  if (!std::isfinite(value)) return exactText(value, std::chars_format::fixed, 0);
  std::string text = exactText(value, std::chars_format::fixed, decimals + kSpareDecimals);
  roundOffSpareDecimals(text, value * std::pow(10.0, decimals));
  return text;
}

std::string scientificText(double value, int decimals) {
  const std::string exact = exactText(value, std::chars_format::scientific, decimals + kSpareDecimals);
  const size_t exponent = exact.find('e');
  std::string text = exact.substr(0, exponent);
  roundOffSpareDecimals(text, std::pow(10.0, decimals));
  text += exact.substr(exponent);
  // What is rounded up to ten gets the next exponent.
  if (text.find("10") > 1) return text;
  return exactText(platform::parseDouble(text.c_str()), std::chars_format::scientific, decimals);
}

double rounded(double value, int decimals) {
  return platform::parseDouble(fixedText(value, decimals).c_str());
}

void dropLeadingZero(std::string& number) {
  const size_t first = number.starts_with('-');
  if (number.compare(first, 2, "0.") == 0) number.erase(first, 1);
}

void dropTrailingZeros(std::string& number) {
  if (number.find('.') == std::string::npos) return;
  number.erase(number.find_last_not_of('0') + 1);
  if (number.back() == '.') number.pop_back();
  if (number.empty()) number = "0";
}

void useSeparator(std::string& text, char separator) {
  const size_t point = text.find('.');
  if (separator != 0 && point != std::string::npos) text[point] = separator;
}

int32_t drawingSetting(const KyDbDatabase* drawing, const char* name, int32_t otherwise) {
  if (drawing) drawing->GetInteriorData()->SysVar()->GetSysVar(name, otherwise);
  return otherwise;
}

}  // namespace QvDim
