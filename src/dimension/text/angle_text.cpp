/*
 * Turns an angle in radians into text. formatAngularValue fills in what the format leaves to the
 * drawing, applies the angle base, folds the result into the first turn and only then picks a
 * form: decimal, degrees with minutes and seconds, or a bearing. The folding must follow the base,
 * whose subtraction can leave an angle below 0, and it needs the final precision for its
 * tolerance. Bearings take their amount from formatDegMinSec.
 */
#include "dimension/text/angle_text.h"

#include <algorithm>
#include <cmath>

#include "database/drawing/database.h"
#include "database/drawing/system_variables.h"
#include "dimension/layout/plane_geometry.h"
#include "geometry/figures/arc_angles.h"

namespace QvDim {

namespace {

constexpr double kDegreesPerRadian = 57.29577951308232, kGradsPerDegree = 1.1111111111111112;

// A precision from the first of these on counts as the second.
constexpr int32_t kTooPrecise = 16, kUsualPlaces = 10;

// A bearing this near to the east is due east.
constexpr double kDueEast = 1e-10;

// Without a drawing or a readable ANGBASE the angle stays as it is. With a base of 90 degrees, 120
// becomes 30, or 330 if ANGDIR is 1.
double fromAngleBase(double angle, const KyDbDatabase* drawing) {
  double base = 0;
  if (!drawing || !drawing->GetInteriorData()->SysVar()->GetSysVar("ANGBASE", base)) return angle;
  return drawingSetting(drawing, "ANGDIR") == 1 ? kgeTurn - (angle - base) : angle - base;
}

double intoFirstTurn(double angle, uint32_t flags, int32_t precision) {
  // Adding 0.0 turns a negative zero into a plain one.
  if ((flags & kKeepFullTurn) && std::isfinite(angle)) return foldParam(angle, 0, kgeTurn) + 0.0;
  QvT::normalizeAngle(angle);
  // Up to 10 places the slack is 1e-10 radians; 12 places narrow it to 1e-12. An angle that close
  // below a full turn becomes 0.
  const double slack = std::pow(10.0, -std::max(precision, kUsualPlaces));
  return angle < slack || kgeTurn - angle < slack ? 0 : angle;
}

std::string bearing(double angle, int32_t precision, bool isCompact) {
  const auto between = [isCompact](const char* from, const std::string& amount, const char* towards) {
    const char* blank = isCompact ? "" : " ";
    return from + (blank + amount) + blank + towards;
  };
  const bool isShort = precision != 0;
  if (angle <= kDueEast || kgeTurn - angle <= kDueEast) return isShort ? "E" : between("N", "90d", "E");
  if (angle == kQuarterTurn) return isShort ? "N" : between("N", "0d", "W");
  if (angle == kHalfTurn) return isShort ? "W" : between("S", "90d", "W");
  if (angle == 3 * kQuarterTurn) return isShort ? "S" : between("S", "0d", "E");
  const bool isNorth = angle < kHalfTurn, isWest = kQuarterTurn < angle && angle < 3 * kQuarterTurn;
  // Counted from north or south, whichever lies in the angle's half: 30 degrees gives 60 from
  // north towards the east, 200 gives 70 from south towards the west.
  const double amount = std::abs(angle - (isNorth ? 1 : 3) * kQuarterTurn);
  return between(isNorth ? "N" : "S", formatDegMinSec(amount, precision), isWest ? "W" : "E");
}

std::string decimalAngle(double angle, int32_t unit, int32_t precision, const AngleFormat& format,
                         const KyDbDatabase* drawing) {
  if (unit != kRadians) angle *= kDegreesPerRadian;
  if (unit == kGrads) angle *= kGradsPerDegree;
  std::string text = fixedText(angle, precision);
  if (format.suppressesZeros) {
    const int32_t selector = format.zeroSuppression;
    // 1, 2 and 3 become 4, 8 and 12, the bits that DIMZIN uses for leading and trailing zeros.
    const int32_t zeros = 0 <= selector && selector <= 3 ? 4 * selector : drawingSetting(drawing, "DIMZIN");
    if (zeros & 4) dropLeadingZero(text);
    if (zeros & 8) dropTrailingZeros(text);
  }
  useSeparator(text, format.separator);
  return text + (unit == kGrads ? "g" : unit == kRadians ? "r" : "");
}

}  // namespace

std::string formatDegMinSec(double angle, int32_t precision) {
  if (angle > kgeTurn) angle = std::fmod(angle, kgeTurn);
  // The angle is counted in steps of its last place. With 13 decimals of seconds a turn has fewer than 2 to
  // the 64.
  constexpr int32_t kMostSecondDecimals = 13;
  const int32_t decimals = std::clamp(precision - 4, 0, kMostSecondDecimals);
  uint64_t perSecond = 1;
  for (int32_t i = 0; i < decimals; ++i) perSecond *= 10;
  // For 12d30'15.5" at precision 5 a second has 10 steps, a minute 600 and a degree 36000. The
  // angle is then 450155 steps, and the divisions below give 12, 30, 15 and 5.
  const uint64_t perMinute = precision < 3 ? 1 : 60 * perSecond;
  const uint64_t perDegree = precision < 1 ? 1 : 60 * perMinute;
  // A negative angle or NaN counts as 0.
  const double degrees = angle > 0 ? angle * kDegreesPerRadian : 0;
  const auto steps = static_cast<uint64_t>(rounded(degrees * static_cast<double>(perDegree)));

  std::string text = std::to_string(steps / perDegree) + "d";
  if (precision >= 1) text += std::to_string(steps % perDegree / perMinute) + "'";
  if (precision < 3) return text;
  text += std::to_string(steps % perMinute / perSecond);
  // The added perSecond keeps leading zeros: 5 of 100 steps make 105, and without its first digit
  // that is 05.
  if (decimals > 0) text += "." + std::to_string(perSecond + steps % perSecond).substr(1);
  return text + '"';
}

QvStringA degreeLettersToSymbol(uint32_t flags, const std::string& text) {
  constexpr const char* kSign = "\xA1\xE3";  // in code page 936
  QvStringA result;
  for (const char letter : text) {
    if ((flags & kDegreeSign) && (letter == 'd' || letter == 'D')) {
      result.bytes() += kSign;
    } else {
      result.bytes() += letter;
    }
  }
  return result;
}

QvStringA formatAngularValue(double angle, const AngleFormat& format, const KyDbDatabase* drawing) {
  const int32_t unit =
      std::clamp<int32_t>(format.unit < 0 ? drawingSetting(drawing, "AUNITS") : format.unit, 0, kSurveyors);
  int32_t precision = format.precision < 0 ? drawingSetting(drawing, "AUPREC") : format.precision;
  // A precision of 16 or more falls back to 10 places, not to 15.
  precision = precision >= kTooPrecise ? kUsualPlaces : std::max(precision, 0);
  if (!(format.flags & kIgnoreAngleBase)) angle = fromAngleBase(angle, drawing);
  angle = intoFirstTurn(angle, format.flags, precision);

  if (unit == kDegreesMinutesSeconds) {
    return degreeLettersToSymbol(format.flags, formatDegMinSec(angle, precision));
  }
  if (unit == kSurveyors) {
    const bool isCompact = drawingSetting(drawing, "UNITMODE") != 0;
    return degreeLettersToSymbol(format.flags, bearing(angle, precision, isCompact));
  }
  return QvStringA::fromBytes(decimalAngle(angle, unit, precision, format, drawing));
}

}  // namespace QvDim
