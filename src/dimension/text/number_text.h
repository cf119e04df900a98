#pragma once

#include <cstdint>
#include <string>

class KyDbDatabase;

// What the texts of lengths and of angles share. Numbers are ASCII, so they are plain strings.
namespace QvDim {

// A value of DIMZIN and its like.
struct ZeroSuppression {
  int32_t value = 0;

  bool dropsLeadingZero() const { return (4 <= value && value <= 7) || value >= 12; }
  bool dropsTrailingZeros() const { return value >= 8; }
  // The two lowest bits are for feet and inches. Values without a meaning count as neither of these.
  bool isKnown() const { return 0 <= value && value < 16; }
  bool keepsZeroFeet() const { return isKnown() && (value % 4 == 1 || value % 4 == 2); }
  bool dropsZeroFeet() const { return isKnown() && !keepsZeroFeet(); }
};

// As "%.*f", for up to 30 decimals.
std::string fixedText(double value, int decimals = 0);
// The zero before the point, behind a sign.
void dropLeadingZero(std::string& number);
// Of the decimals, and the point with the last of them. Where no digit is left, the number is "0".
void dropTrailingZeros(std::string& number);
// In place of the first point, unless it is 0.
void useSeparator(std::string& text, char separator);

// A whole-number variable of the drawing, which may be null.
int32_t drawingSetting(const KyDbDatabase* drawing, const char* name, int32_t otherwise = 0);

}  // namespace QvDim
