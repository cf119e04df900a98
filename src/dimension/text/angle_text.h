#pragma once

#include "dimension/text/number_text.h"
#include "foundation/drawing_text.h"

// Angles as text. They come in radians. Every form rounds first, so none shows 60 minutes or 60 seconds.
namespace QvDim {

enum AngularUnit : int32_t {
  kDegrees = 0,
  kDegreesMinutesSeconds = 1,
  kGrads = 2,
  kRadians = 3,
  kSurveyors = 4,  // N 45d E
};

enum AngleFlag : uint32_t {
  kIgnoreAngleBase = 1,  // the drawing's ANGBASE and ANGDIR
  kDegreeSign = 2,       // in place of the letter
  kKeepFullTurn = 4,     // which otherwise is 0
};

struct AngleFormat {
  uint32_t flags = kIgnoreAngleBase | kDegreeSign;
  int32_t unit = kDegrees;  // below 0: the drawing's AUNITS
  int32_t precision = 0;    // below 0: its AUPREC
  bool suppressesZeros = true;
  int32_t zeroSuppression = 0;  // 1 the leading one, 2 trailing ones, 3 both; others: the drawing's DIMZIN
  char separator = 0;           // of the decimal units; 0 for the point
};

// An angle as the format asks. Decimal degrees have no degree sign. The drawing may be null.
QvStringA formatAngularValue(double angle, const AngleFormat& format, const KyDbDatabase* drawing);
// An angle as 12d30'15.5". A precision of 0 gives degrees alone, 1 and 2 add minutes, 3 and 4 seconds, and
// from 5 on there are decimals of seconds.
std::string formatDegMinSec(double angle, int32_t precision);
// Turns each letter d into the degree sign, if the flags ask for that.
QvStringA degreeLettersToSymbol(uint32_t flags, const std::string& text);

}  // namespace QvDim
