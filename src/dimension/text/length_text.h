#pragma once

#include "dimension/text/number_text.h"

// Lengths as text. Every form rounds first, so none shows 12 inches or a minus sign before zero.
namespace QvDim {

enum LinearUnit : int32_t {
  kScientific = 1,
  kDecimal = 2,
  kEngineering = 3,    // 1'-3.25"
  kArchitectural = 4,  // 1'-3 1/4"
  kFractional = 5,     // 15 1/4
  // The units from here on are for dimensions alone. Other lengths are written as with kFractional instead.
  kArchitecturalUnstacked = 6,
  kFractionalUnstacked = 7,
  kDesktopDecimal = 8,  // 1,234.50
};

// What is written. Any other number is like kPlainLength, but leaves all decimals as they are.
enum LengthMode : int32_t { kPlainLength = 0, kArea = 1, kDimensionLength = 2 };

struct LengthFormat {
  int32_t unit = kDecimal;  // below 1: the drawing's LUNITS
  int32_t precision = 0;    // below 0: its LUPREC
  int32_t mode = kDimensionLength;
  int32_t zeroSuppression = 0;  // -1 to -4: its DIMZIN, DIMALTZ, DIMALTTZ, DIMTZIN
  char separator = 0;           // of decimal units; 0 for the point
};

// Empty for an unknown unit, and for a number that isn't finite. The drawing may be null.
std::string formatLinearValue(double value, const LengthFormat& format, const KyDbDatabase* drawing);
// A decimal number without zeros that it is to suppress, and without a sign before zero.
std::string formatDecimal(double value, int32_t precision, int32_t mode, ZeroSuppression zeros);

}  // namespace QvDim
