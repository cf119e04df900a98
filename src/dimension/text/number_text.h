#pragma once

#include <cstdint>
#include <string>

class KyDbDatabase;

// Numbers as text, for lengths and for angles. They are ASCII, so they are plain strings.
namespace QvDim {

// The value of DIMZIN, DIMALTZ, DIMALTTZ or DIMTZIN: which zeros are left out.
struct ZeroSuppression {
  int32_t value = 0;

  bool dropsLeadingZero() const { return (4 <= value && value <= 7) || value >= 12; }
  bool dropsTrailingZeros() const { return value >= 8; }
  // The two lowest bits are for zero feet and zero inches. A value without a meaning neither keeps nor drops
  // them.
  bool isKnown() const { return 0 <= value && value < 16; }
  bool keepsZeroFeet() const { return isKnown() && (value % 4 == 1 || value % 4 == 2); }
  bool dropsZeroFeet() const { return isKnown() && !keepsZeroFeet(); }
};

// The number with so many decimals, 30 at most, and without an exponent. Halves are rounded away from zero,
// as are numbers that fall short of one by no more than measuring may cost.
std::string fixedText(double value, int decimals = 0);
// The same with one digit before the point, and an exponent: "1.25e+01". The value is finite.
std::string scientificText(double value, int decimals);
// The number that `fixedText` writes.
double rounded(double value, int decimals = 0);
// Takes away the zero before the point: "-0.5" becomes "-.5".
void dropLeadingZero(std::string& number);
// Takes away the zeros that end the decimals, and the point with the last decimal. Where no digit is left,
// the number becomes "0".
void dropTrailingZeros(std::string& number);
// Puts the separator in place of the first point. A separator of 0 leaves the point.
void useSeparator(std::string& text, char separator);

// A whole-number variable of the drawing, or `otherwise` without a drawing.
int32_t drawingSetting(const KyDbDatabase* drawing, const char* name, int32_t otherwise = 0);

}  // namespace QvDim
