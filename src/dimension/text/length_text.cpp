/*
 * Turns a length or an area into text in the unit style asked for. formatLinearValue replaces what
 * the format leaves open by the drawing's settings, packs the result into a Request and calls one
 * function for the style. The styles with feet or fractions work on the absolute value, round and
 * carry before they write, and only then ask for the sign, so that a value rounded to zero has no
 * minus.
 */
#include "dimension/text/length_text.h"

#include <algorithm>
#include <cmath>

namespace QvDim {

namespace {

constexpr int32_t kMostDecimals = 15, kMostDecimalsBelowOne = 30;
// In place of a precision that is too large for a number with suppressed zeros.
constexpr int32_t kUsualDecimals = 10;
// A larger decimal number has an exponent.
constexpr double kLargestDecimal = 1e15;

// Fractions are counted in steps of an inch halved so many times at most.
constexpr int32_t kMostHalvings = 30;

// The values of `LengthFormat::zeroSuppression` that name DIMALTTZ and DIMTZIN.
constexpr int32_t kAlternateToleranceZeros = -3, kToleranceZeros = -4;

// A format with all that it leaves to the drawing filled in.
struct Request {
  double value;
  // Counts decimals, or for fractions the halvings of the unit; formatLinearValue keeps it from
  // falling below 0.
  int32_t precision, mode;
  ZeroSuppression zeros;
  const KyDbDatabase* drawing;

  // UNITMODE asks for lengths as they would be typed: without blanks.
  bool isCompact() const { return drawingSetting(drawing, "UNITMODE") != 0; }
  const char* afterFeet() const { return isCompact() ? "'" : "'-"; }
  // An area has square inches and square feet.
  double inchesPerFoot() const { return mode == kArea ? 144 : 12; }
  std::string sign(bool roundsToZero) const { return value < 0 && !roundsToZero ? "-" : ""; }
};

ZeroSuppression zeroSuppression(int32_t selector, const KyDbDatabase* drawing) {
  // -1 picks the first name and -4 the last, so the order must fit the two constants above. Other
  // selectors are the value itself.
  constexpr const char* kNames[] = {"DIMZIN", "DIMALTZ", "DIMALTTZ", "DIMTZIN"};
  const bool isName = kToleranceZeros <= selector && selector < 0;
  return {isName ? drawingSetting(drawing, kNames[-selector - 1]) : selector};
}

std::string scientific(double value, int32_t precision) {
  std::string text = scientificText(value + 0.0, std::min(precision, kMostDecimals));
  std::ranges::replace(text, 'e', 'E');
  return text;
}

void groupThousands(std::string& number) {
  const size_t first = number.starts_with('-');
  // Goes left from the point, or from the end without one: -1234567.5 gets a comma before 567,
  // then one before 234, and stops as no more than three digits are left.
  for (size_t place = std::min(number.find('.'), number.size()); place > first + 3;) {
    number.insert(place -= 3, 1, ',');
  }
}

// The decimals after the first DIMSSPOS ones are raised and small.
void stackSubUnits(std::string& number, int32_t decimals, const KyDbDatabase* drawing) {
  if (drawingSetting(drawing, "DIMSS") == 0) return;
  const int32_t kept = std::max(drawingSetting(drawing, "DIMSSPOS"), 0);
  const size_t point = number.rfind('.');
  if (kept >= decimals || point == std::string::npos || number.size() <= point + 1 + kept) return;
  // 12.3456 with DIMSSPOS 2 keeps 12.34 and raises 56. A rest of nothing but zeros disappears, so
  // 12.3400 becomes 12.34.
  std::string raised = number.substr(point + 1 + kept);
  number.resize(point + 1 + kept);
  raised.erase(raised.find_last_not_of('0') + 1);
  if (!raised.empty()) number += "{\\A0;\\H0.5x;\\S" + raised + "^ ;}";
}

std::string decimal(const Request& request, int32_t unit, const LengthFormat& format) {
  const double size = std::abs(request.value);
  if (size > kLargestDecimal) return scientific(request.value, request.precision);
  const int32_t decimals = std::min(request.precision, size < 1 ? kMostDecimalsBelowOne : kMostDecimals);
  std::string text = formatDecimal(request.value, decimals, request.mode, request.zeros);
  if (unit == kDesktopDecimal) groupThousands(text);
  // Only the selector in the format tells a tolerance; request.zeros holds the settled value by
  // now.
  const bool isTolerance =
      format.zeroSuppression == kToleranceZeros || format.zeroSuppression == kAlternateToleranceZeros;
  if (request.mode == kDimensionLength && !isTolerance) stackSubUnits(text, decimals, request.drawing);
  // stackSubUnits looks for the point, so the separator must come after it.
  if (unit == kDecimal) useSeparator(text, format.separator);
  return text;
}

struct FeetAndInches {
  double feet, inches;
};
FeetAndInches splitAtFeet(const Request& request) {
  const double size = std::abs(request.value), inches = std::fmod(size, request.inchesPerFoot());
  // The sign is gone from here on. 30 inches give 2 feet and 6, an area of 300 gives 2 and 12.
  return {std::round((size - inches) / request.inchesPerFoot()), inches};
}

std::string engineering(const Request& request) {
  const int32_t decimals = std::min(request.precision, kMostDecimals), zeros = request.zeros.value;
  auto [feet, inches] = splitAtFeet(request);
  inches = rounded(inches, decimals);
  // Rounding can fill the foot: 23.996 at 2 decimals is 1 foot and 12 inches, which becomes 2
  // feet.
  if (inches >= request.inchesPerFoot()) ++feet, inches = 0;

  std::string text = request.sign(feet == 0 && inches == 0);
  // Whole feet stand alone, 24 giving 2', unless zeros is 1 or 3, which keep the inches.
  if (feet > 0 && inches == 0 && zeros != 1 && zeros != 3) return text + fixedText(feet) + "'";
  if (feet > 0 || (inches > 0 && request.zeros.keepsZeroFeet()))
    text += fixedText(feet) + request.afterFeet();

  std::string inchText = fixedText(inches, decimals);
  if (request.zeros.isKnown() && request.zeros.dropsTrailingZeros()) dropTrailingZeros(inchText);
  if ((request.zeros.isKnown() && zeros >= 12) || (feet == 0 && (zeros == 4 || zeros == 7))) {
    dropLeadingZero(inchText);
  }
  return text + inchText + '"';
}

// A whole number and a reduced fraction whose denominator is a power of two.
struct MixedNumber {
  double whole;
  int64_t numerator, denominator;

  // The size must not be negative, since floor would go away from zero; callers pass absolute
  // values. At precision 4, 5.375 is 6 sixteenths past 5 and reduces to 3/8, while 5.99 rounds to
  // 16 sixteenths and becomes 6.
  MixedNumber(double size, int32_t precision)
      : whole(std::floor(size)), denominator(int64_t{1} << std::min(precision, kMostHalvings)) {
    numerator = static_cast<int64_t>(rounded((size - whole) * static_cast<double>(denominator)));
    if (numerator == denominator) ++whole, numerator = 0;
    while (numerator != 0 && numerator % 2 == 0) numerator /= 2, denominator /= 2;
  }

  bool isZero() const { return whole == 0 && numerator == 0; }
  // Ask for it only when the numerator is not 0; a zero keeps the unreduced denominator.
  std::string fraction() const { return std::to_string(numerator) + "/" + std::to_string(denominator); }
  std::string text(bool isCompact) const {
    return fixedText(whole) + (numerator == 0 ? "" : (isCompact ? "-" : " ") + fraction());
  }
};

// The inches of a dimension after its feet. Empty when they are zero and the feet say it all.
std::string dimensionInches(const MixedNumber& inches, bool showsFeet, ZeroSuppression zeros) {
  if (inches.whole > 0 || !zeros.isKnown()) return inches.text(false) + '"';
  if (inches.numerator != 0) return (showsFeet ? "0 " : "") + inches.fraction() + '"';
  // For 2 feet and known zeros an odd value gives 2'-0", an even one an empty text and so 2'.
  // Without feet the zero stays, or nothing would be shown.
  return zeros.value % 2 == 1 || !showsFeet ? "0\"" : "";
}

std::string architectural(const Request& request) {
  auto [feet, rest] = splitAtFeet(request);
  MixedNumber inches(rest, request.precision);
  // The rest is below a foot, so only rounding leads here, and the numerator is 0 already.
  if (inches.whole >= request.inchesPerFoot()) ++feet, inches.whole = 0;

  std::string text = request.sign(feet == 0 && inches.isZero());
  // Outside dimensions zeros plays no part: a plain length of 24 is 2'-0", or 2'0" when compact.
  if (request.mode != kDimensionLength) {
    if (feet > 0 || inches.whole > 0) text += fixedText(feet) + request.afterFeet();
    return text + inches.text(request.isCompact()) + '"';
  }
  const bool showsFeet = feet > 0 || !request.zeros.dropsZeroFeet();
  const std::string inchText = dimensionInches(inches, showsFeet, request.zeros);
  if (showsFeet) text += fixedText(feet) + (inchText.empty() ? "'" : "'-");
  return text + inchText;
}

std::string fractional(const Request& request) {
  const MixedNumber number(std::abs(request.value), request.precision);
  const bool isBareFraction = number.whole == 0 && number.numerator != 0;
  return request.sign(number.isZero()) +
         (isBareFraction ? number.fraction() : number.text(request.isCompact()));
}

}  // namespace

std::string formatDecimal(double value, int32_t precision, int32_t mode, ZeroSuppression zeros) {
  const bool suppresses = zeros.value >= 4 && (mode == kPlainLength || mode == kDimensionLength);
  if (suppresses && precision > kMostDecimals) precision = kUsualDecimals;
  std::string text = fixedText(value, std::clamp(precision, 0, kMostDecimalsBelowOne));
  // -0.001 at 2 decimals may come as -0.00 and then loses its minus.
  if (text[0] == '-' && text.find_first_not_of("-0.") == std::string::npos) text.erase(0, 1);
  if (suppresses && zeros.dropsLeadingZero()) dropLeadingZero(text);
  if (suppresses && zeros.dropsTrailingZeros()) dropTrailingZeros(text);
  return text;
}

std::string formatLinearValue(double value, const LengthFormat& format, const KyDbDatabase* drawing) {
  // Infinity or NaN has no split into feet, nor a numerator that fits an integer.
  if (!std::isfinite(value)) return {};
  int32_t unit = format.unit < 1 ? drawingSetting(drawing, "LUNITS", format.unit) : format.unit;
  // Outside dimensions a unit numbered above kFractional counts as kFractional.
  if (format.mode != kDimensionLength) unit = std::min<int32_t>(unit, kFractional);
  const int32_t precision = format.precision < 0 ? drawingSetting(drawing, "LUPREC") : format.precision;
  const Request request{value, std::max(precision, 0), format.mode,
                        zeroSuppression(format.zeroSuppression, drawing), drawing};
  switch (unit) {
    case kScientific:
      return scientific(value, request.precision);
    case kDecimal:
    case kDesktopDecimal:
      return decimal(request, unit, format);
    case kEngineering:
      return engineering(request);
    case kArchitectural:
    // Both give the same text here; dimension_text.cpp puts the halves of the fraction over each
    // other for kArchitectural.
    case kArchitecturalUnstacked:
      return architectural(request);
    case kFractional:
    case kFractionalUnstacked:
      return fractional(request);
    default:
      return {};
  }
}

}  // namespace QvDim
