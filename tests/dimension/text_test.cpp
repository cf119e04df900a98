/*
 * Checks how lengths, angles and whole dimension texts are written. Two sweeps format many values
 * in many units, precisions and zero settings, then parse the text back and compare numbers, so
 * they need no list of expected strings. The remaining tests compare exact strings for rounding,
 * forms, settings taken from the drawing, and the parts put around the measured value. The parser
 * eats its text from the left, so marks must be asked for in the order in which they are written.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <optional>

#include "database/drawing/database.h"
#include "database/drawing/system_variables.h"
#include "dimension/layout/plane_geometry.h"
#include "dimension/text/angle_text.h"
#include "dimension/text/dimension_text.h"
#include "dimension/text/length_text.h"

using namespace QvDim;

namespace {

constexpr double kDegree = kHalfTurn / 180;

// Reads texts as a person would, from left to right.
class Reader {
 public:
  explicit Reader(std::string text) : text_(std::move(text)) {}

  // Removes the mark only if it comes next, so the result can choose a branch and an absent
  // optional mark costs nothing.
  bool take(const std::string& mark) {
    const bool isThere = text_.starts_with(mark);
    if (isThere) text_.erase(0, mark.size());
    return isThere;
  }
  double number() {
    size_t length = 0;
    // Only leading digits and dots reach stod, so it cannot take a sign or an exponent. Where none
    // lead, it gets an empty string and throws, which fails the test.
    const double value = std::stod(text_.substr(0, text_.find_first_not_of("0123456789.")), &length);
    text_.erase(0, length);
    return value;
  }
  // "3", "3 1/4" or "1/4".
  double mixedNumber() {
    // "3 1/4" gives 3, finds no slash, takes the space and calls itself; that call reads 1, the
    // slash and 4, making 3.25. "1/4" takes the slash at once.
    const double first = number();
    if (take("/")) return first / number();
    return take(" ") ? first + mixedNumber() : first;
  }
  bool isDone() const { return text_.empty(); }

 private:
  std::string text_;
};

// Gives inches for texts with feet: "1'-3 1/4\"" is 12 * 1 + 3.25 = 15.25. Commas go first, since
// they only group thousands in the texts read here.
double readLength(std::string text) {
  std::erase(text, ',');
  // An exponent marks the scientific form, which stod reads whole, sign included.
  if (text.find('E') != std::string::npos) return std::stod(text);
  Reader reader(text);
  const double sign = reader.take("-") ? -1 : 1;
  double value = reader.mixedNumber();
  if (reader.take("'")) {
    const double inches = reader.take("-") ? reader.mixedNumber() : 0;
    // Inches that round up to 12 must be carried into the feet, so "0'-12\"" fails although its
    // value would be right.
    EXPECT_LT(inches, 12) << text;
    value = 12 * value + inches;
  } else if (text.ends_with('"')) {
    // The same carry is due where no feet are written: 12 inches must appear as a foot.
    EXPECT_LT(value, 12) << text;
  }
  reader.take("\"");
  EXPECT_TRUE(reader.isDone()) << text;
  // A negative value that rounds to nothing must lose its sign; "-0" fails.
  EXPECT_FALSE(sign < 0 && value == 0) << text;
  return sign * value;
}

double readDegrees(Reader& reader) {
  double value = reader.number();
  reader.take("d");
  // Minutes and seconds may each be missing. The end of the text stops the loop, and so does the
  // space before a closing E or W.
  for (const auto& [mark, parts] : {std::pair("'", 60), {"\"", 3600}}) {
    if (reader.isDone() || reader.take(" ")) break;
    const double amount = reader.number();
    EXPECT_TRUE(reader.take(mark));
    EXPECT_LT(amount, 60);
    value += amount / parts;
  }
  // When minutes and seconds were both read, the loop ended without taking the space before the
  // closing letter.
  reader.take(" ");
  return value;
}

// Returns radians. A decimal text tells its unit by its suffix: "g" is 0.9 of a degree, "r" is a
// radian, and none means degrees.
double readAngle(const std::string& text, int32_t unit) {
  Reader reader(text);
  if (unit == kDegreesMinutesSeconds) return readDegrees(reader) * kDegree;
  if (unit != kSurveyors)
    return reader.number() * (reader.take("g") ? 0.9 * kDegree : reader.take("r") ? 1 : kDegree);
  // A single letter is a direction along an axis, and its index counts quarter turns: E is 0, N is
  // 90, W is 180 and S is 270 degrees.
  if (text.size() == 1) return static_cast<double>(std::string("ENWS").find(text)) * kQuarterTurn;
  const bool isNorth = reader.take("N ");
  reader.take("S ");
  const double amount = readDegrees(reader);
  // Bearings lean away from north or south. From north, west adds and east subtracts; from south
  // it is the other way round. So "N 23d E" is 90 - 23 = 67 degrees and "S 30d E" is 270 + 30 =
  // 300.
  return ((isNorth ? 90 : 270) + (reader.take("W") == isNorth ? amount : -amount)) * kDegree;
}

TEST(DimensionText, EveryLengthReadsBackWithinHalfItsLastPlace) {
  // Many sizes lie just below a whole unit, such as 0.99999, 11.999 and 143.9999, so that rounding
  // has to carry into the next digit, inch or foot.
  const double sizes[] = {0,      0.004, 0.25,  0.49,   0.999, 0.99999,  3.25,        10.5, 11.25,
                          11.999, 12,    12.25, 23.999, 60,    143.9999, 1234567.891, 1e13};
  for (int32_t unit = kScientific; unit <= kDesktopDecimal; ++unit) {
    for (int32_t precision = 0; precision <= 8; ++precision) {
      for (int32_t zeros = 0; zeros <= 16; ++zeros) {
        for (const double size : sizes) {
          // The sign alternates with the settings, which covers negative values without doubling
          // the runs.
          const double value = (zeros + precision) % 2 ? -size : size;
          const std::string text =
              formatLinearValue(value, {unit, precision, kDimensionLength, zeros}, nullptr);
          const bool hasFractions = kArchitectural <= unit && unit <= kFractionalUnstacked;
          // The value of the last written place: 1/4 for a fraction of precision 2, 0.01 for a
          // decimal. In scientific form it grows with the number; since the mantissa is at least
          // 1, multiplying by the size never makes it too small.
          const double place =
              std::pow(hasFractions ? 0.5 : 0.1, precision) * (unit == kScientific ? size : 1);
          // Beyond half a place, the size term allows for the spacing of doubles: near 1e13 they
          // lie about 0.002 apart, and the term gives 0.01.
          ASSERT_NEAR(readLength(text), value, place / 2 + size * 1e-15 + 1e-12)
              << text << " of unit " << unit << ", zeros " << zeros;
        }
      }
    }
  }
}

TEST(DimensionText, EveryAngleReadsBackWithinHalfItsLastPlace) {
  const double degrees[] = {0,  0.004,  0.999, 29.99999,    30.5, 44.999999999, 57.2957,
                            90, 135.51, 180,   225.0166666, 270,  359.9,        -30};
  for (int32_t unit = kDegrees; unit <= kSurveyors; ++unit) {
    for (int32_t precision = 0; precision <= 8; ++precision) {
      // The precision picks the smallest part written: 0 stops at degrees, 1 and 2 at minutes, 3
      // and 4 at seconds, and higher ones add decimals of a second, so 6 means 0.01 seconds.
      const double sexagesimal = precision < 1   ? 1
                                 : precision < 3 ? 1.0 / 60
                                                 : std::pow(0.1, std::max(precision - 4, 0)) / 3600;
      const bool isDecimal = unit != kDegreesMinutesSeconds && unit != kSurveyors;
      // Radians are already in the unit compared; the rest is scaled from degrees. For grads this
      // is slightly generous, as one is only 0.9 of a degree.
      const double place =
          (isDecimal ? std::pow(0.1, precision) : sexagesimal) * (unit == kRadians ? 1 : kDegree);
      for (int32_t zeros = 0; zeros <= 3; ++zeros) {
        for (const double value : degrees) {
          const std::string text =
              formatAngularValue(value * kDegree, {kIgnoreAngleBase, unit, precision, true, zeros}, nullptr)
                  .bytes();
          // Compared modulo a turn because -30 degrees has to come back as 330: the reader accepts
          // no minus sign.
          ASSERT_TRUE(anglesEqualModTurn(readAngle(text, unit), value * kDegree, place / 2 + 1e-12))
              << text << " for " << value;
        }
      }
    }
  }
}

TEST(DimensionText, HalvesAreRoundedAwayFromZero) {
  const struct {
    double value;
    LengthFormat format;
    const char* text;
  } lengths[] = {
      {12.5, {kDecimal, 0}, "13"},
      {13.5, {kDecimal, 0}, "14"},
      {-12.5, {kDecimal, 0}, "-13"},
      {12.4999999999, {kDecimal, 0}, "13"},  // as a measured 12.5 may be
      {12.49999, {kDecimal, 0}, "12"},
      {-99.95, {kDecimal, 1}, "-100.0"},
      {2.675, {kDecimal, 2}, "2.68"},
      {1.00000000000005, {kDecimal, 13}, "1.0000000000001"},
      {12345.678901235, {kDecimal, 8}, "12345.67890124"},
      {12345678901.5, {kDesktopDecimal, 0}, "12,345,678,902"},
      {0.125, {kDecimal, 2, kDimensionLength, -4}, "0.13"},
      {1.25, {kScientific, 1}, "1.3E+00"},
      {-99.5, {kScientific, 1}, "-1.0E+02"},
      {9.5e22, {kScientific, 0}, "1E+23"},
      {12.125, {kEngineering, 2}, "1'-0.13\""},
      {23.995, {kEngineering, 2}, "2'"},
      {12.1249999999, {kArchitectural, 2}, "1'-0 1/4\""},
      {2.5, {kFractional, 0}, "3"},
  };
  for (const auto& each : lengths) {
    EXPECT_EQ(formatLinearValue(each.value, each.format, nullptr), each.text) << each.value;
  }
  // Each value is a half in its own unit: 20.25 degrees are 22.5 grads, and 67.5 degrees lie 22.5
  // from north towards east, hence "N 23d E".
  const struct {
    double degrees;
    int32_t unit, precision;
    const char* text;
  } angles[] = {
      {22.5, kDegrees, 0, "23"},
      {22.25, kDegrees, 1, "22.3"},
      {20.25, kGrads, 0, "23g"},
      {22.5, kDegreesMinutesSeconds, 0, "23d"},
      {22 + 1.5 / 60, kDegreesMinutesSeconds, 1, "22d2'"},
      {22 + 0.5 / 3600, kDegreesMinutesSeconds, 3, "22d0'1\""},
      {67.5, kSurveyors, 0, "N 23d E"},
      {0.125 / kDegree, kRadians, 2, "0.13r"},
  };
  for (const auto& each : angles) {
    const AngleFormat format{.flags = kIgnoreAngleBase, .unit = each.unit, .precision = each.precision};
    EXPECT_EQ(formatAngularValue(each.degrees * kDegree, format, nullptr), each.text) << each.degrees;
  }
}

TEST(DimensionText, LengthsHaveTheirForms) {
  // The fourth value of a format controls zeros: 4 drops the leading one, 8 the trailing ones, 1
  // keeps zero feet and inches, and 2 keeps zero feet alone. Areas keep their trailing zeros, and
  // their feet are square: 150 is 144 + 6, written 1'-6". Without a drawing, the units 0 and 9
  // give an empty text.
  const struct {
    double value;
    LengthFormat format;
    const char* text;
  } cases[] = {
      {0, {kDecimal, 2, kDimensionLength, 12}, "0"},
      {-0.5, {kDecimal, 1, kDimensionLength, 4}, "-.5"},
      {-0.001, {kDecimal, 2, kDimensionLength, 12}, "0"},
      {1.5, {kDecimal, -1, kDimensionLength, 0, ','}, "2"},
      {1.5, {kDecimal, 3, kDimensionLength, 8, ','}, "1,5"},
      {1.5, {kDecimal, 3, kArea, 8}, "1.500"},
      {2e15, {kDecimal, 1}, "2.0E+15"},
      {15, {kScientific, 4}, "1.5000E+01"},
      {-1234567.5, {kDesktopDecimal, 2, kDimensionLength, 0, ';'}, "-1,234,567.50"},
      {60, {kEngineering, 2, kDimensionLength, 1}, "5'-0.00\""},
      {23.999, {kEngineering, 2}, "2'"},
      {10.5, {kEngineering, 2, kDimensionLength, 8}, "10.5\""},
      {0.5, {kEngineering, 2, kDimensionLength, 4}, ".50\""},
      {3, {kEngineering, 0, kDimensionLength, 2}, "0'-3\""},
      {150, {kEngineering, 0, kArea}, "1'-6\""},
      {15.25, {kArchitectural, 2}, "1'-3 1/4\""},
      {12, {kArchitectural, 2}, "1'"},
      {12, {kArchitectural, 2, kDimensionLength, 1}, "1'-0\""},
      {12.25, {kArchitectural, 2}, "1'-0 1/4\""},
      {12.25, {kArchitecturalUnstacked, 2}, "1'-0 1/4\""},
      {0.25, {kArchitectural, 2, kDimensionLength, 1}, "0'-0 1/4\""},
      {-3.25, {kArchitectural, 2}, "-3 1/4\""},
      {0.49, {kArchitectural, 2}, "1/2\""},
      {3.25, {kArchitectural, 2, kPlainLength}, "0'-3 1/4\""},
      {2.5, {kFractional, 3}, "2 1/2"},
      {1.9999, {kFractional, 2}, "2"},
      {2.5, {kDesktopDecimal, 3, kPlainLength}, "2 1/2"},
      {1, {9, 2}, ""},
      {1, {0, 2}, ""},
  };
  for (const auto& each : cases) EXPECT_EQ(formatLinearValue(each.value, each.format, nullptr), each.text);
}

TEST(DimensionText, TheDrawingHasWhatTheFormatLeavesOpen) {
  KyDbDatabase drawing;
  QvDabebaseSystemVariable& variables = *drawing.GetInteriorData()->SysVar();
  const QvDabebaseSystemVariableAutoCreateSysVar created(variables);
  // These values differ from what the formats below state, so the results show which of the two
  // was used.
  for (const auto& [name, value] : {std::pair("UNITMODE", 1),
                                    {"DIMSS", 1},
                                    {"DIMSSPOS", 2},
                                    {"LUNITS", 5},
                                    {"LUPREC", 3},
                                    {"DIMTZIN", 4},
                                    {"AUNITS", 4},
                                    {"ANGDIR", 1}}) {
    variables.SetSysVar(name, value);
  }
  variables.SetSysVar("ANGBASE", kQuarterTurn);
  // Unit 0 and precision -1 defer to the drawing, here to fractions with three halvings.
  EXPECT_EQ(formatLinearValue(2.5, {0, -1}, &drawing), "2-1/2");
  // Digits past the second place become small ones. The next line has only zeros there, so nothing
  // is added.
  EXPECT_EQ(formatLinearValue(12.3456, {kDecimal, 4}, &drawing), "12.34{\\A0;\\H0.5x;\\S56^ ;}");
  EXPECT_EQ(formatLinearValue(12.34, {kDecimal, 4}, &drawing), "12.34");
  EXPECT_EQ(formatLinearValue(0.3456, {kDecimal, 4, kDimensionLength, -4}, &drawing), ".3456");
  // The base of 90 degrees and the clockwise direction turn 60 into 90 - 60 = 30, whose bearing is
  // 60 degrees from north towards east.
  EXPECT_EQ(formatAngularValue(60 * kDegree, {0, -1, -1}, &drawing), "N60dE");
  EXPECT_EQ(formatAngularValue(kQuarterTurn, {.unit = kSurveyors}, nullptr), utf8ToAnsi("N 0° W"));
  EXPECT_EQ(formatAngularValue(kgeTurn, {kKeepFullTurn}, nullptr), "360");
}

TEST(DimensionText, TheWholeTextHasToleranceAlternateUnitsAndTheUsersWords) {
  using V = EffectiveVariables;
  // Makes a change that switches on either tolerances or limits, never both. The minus value is
  // subtracted, so -0.2 is shown as +0.2.
  const auto tolerance = [](double plus, double minus, bool asLimits = false) {
    return [=](V& v) { v.dimtol = !asLimits, v.dimlim = asLimits, v.dimtp = plus, v.dimtm = minus; };
  };
  // Some results by number: rounding 10 to multiples of 4 gives 12, as 2.5 goes up to 3; the
  // alternate value 10 * 2.54 = 25.4 rounds to 26 in steps of 2; limits of 1 and 32 around 30
  // degrees are 31 and -2. A template without "<>" follows the value, and one of 2049 bytes is
  // ignored.
  const struct {
    std::function<void(V&)> change;
    std::string text;  // after the code that centers it
    double value = 10;
    Measured what = Measured::kLength;
  } cases[] = {
      {[](V& v) { v.dimlfac = -2.5; }, "25.0"},
      {[](V& v) { v.dimrnd = 4; }, "12.0"},
      {[](V& v) { v.dimrnd = -3.5; }, "10.5"},
      {[](V& v) { v.dimzin = 4; }, "R.5", 0.5, Measured::kRadius},
      {[](V& v) { v.dimpost = "mm%s"; }, "%%c10.0mm%s", 10, Measured::kDiameter},
      {[](V& v) { v.dimpost = "M<>x1"; }, "M10.0x1", 10, Measured::kDiameter},
      {[](V& v) { v.dimpost = QvStringA::fromBytes(std::string(2049, 'x')); }, "10.0"},
      {tolerance(0.1, 0.1), "10.0%%p0.1"},
      {tolerance(0.1, -0.2), "10.0\\S+0.1^+0.2;"},
      {tolerance(-0.1, 0.2), "10.0\\S-0.1^-0.2;"},
      {tolerance(0.1, 0.2, true), "R\\S10.1^9.8;", 10, Measured::kRadius},
      {[&](V& v) { tolerance(0.1, 0.2)(v), v.dimtfac = 0.5; }, "10.0{\\H1.000000;\\S+0.1^-0.2;}"},
      {[](V& v) { v.dimalt = true, v.dimaltf = 2.54, v.dimaltrnd = 2, v.dimapost = "~[]cm"; },
       "10.0 [~26.00cm]"},
      // The second bytes of these two look like brackets.
      {[](V& v) { v.dimalt = true, v.dimaltf = 2, v.dimapost = "\x81[\x81]"; }, "10.0 [20.00\x81[\x81]]"},
      {[&](V& v) { tolerance(0.1, 0.2, true)(v), v.dimalt = true, v.dimaltf = 2; },
       "\\S10.1^9.8; {\\o\\l\\H4.800000;[}\\S20.20^19.60;{\\o\\l\\H4.800000;]}"},
      {[](V& v) { v.dimunit = kArchitectural; }, "1'-3{\\H1.000000x;\\S1/2;}\"", 15.5},
      {[](V& v) { v.dimunit = kArchitectural, v.dimaltu = kFractional; }, "1'-0{\\H1.000000x;\\S1/2;}\"",
       12.5},
      {[](V& v) { v.dimunit = kFractional, v.dimtfac = 0.5; }, "2{\\H1.000000;\\S1/2;}", 2.5},
      {[](V& v) { v.dimunit = kFractional; }, "R{\\H1.000000x;\\S1/2;}", 0.5, Measured::kRadius},
      {[](V& v) { v.dimunit = kFractionalUnstacked; }, "2 1/2", 2.5},
      {[&](V& v) { tolerance(0.5, 1)(v), v.dimunit = kFractional; }, "10\\S+1\\/2^-1;"},
      {[&](V& v) { tolerance(0.5, 0.5)(v), v.dimunit = kFractional; }, "10%%p1/2"},
      {[&](V& v) { tolerance(0.5, 0.5)(v), v.dimunit = kArchitectural; }, "10\"%%p1/2\""},
      {[&](V& v) { tolerance(0.5, 0.5, true)(v), v.dimunit = kArchitecturalUnstacked; },
       "\\S1'-0 1\\/2\"^11 1\\/2\";", 12},
      {[](V& v) { v.dimadec = -1, v.dimpost = "(<>)"; }, "(30.0%%d)", 30 * kDegree, Measured::kAngle},
      {tolerance(-1, 2), "30%%d\\S-1^-2;", 30 * kDegree, Measured::kAngle},
      {tolerance(1, 32, true), "\\S31^-2;", 30 * kDegree, Measured::kAngle},
      {[&](V& v) { tolerance(1, 1)(v), v.dimaunit = kGrads; }, "100g%%p1g", kQuarterTurn, Measured::kAngle},
  };
  V plain;
  // The text height of 2 explains the heights in the expected codes: a factor of 0.5 gives
  // 1.000000.
  plain.dimdsep = '.', plain.dimdec = plain.dimtdec = 1, plain.dimtxt = 2;
  for (const auto& each : cases) {
    // Each case starts from a fresh copy, so no change leaks into the next.
    V variables = plain;
    each.change(variables);
    EXPECT_EQ(formatDimensionText(each.value, each.what, {}, variables, nullptr).bytes(),
              "\\A1;" + each.text);
  }
  // The user's own text takes the measured value at its first "<>" only. Without that mark it
  // stays as it is, without the centering code, and an overlong one gives way to the measured
  // text.
  const auto with = [&](const QvStringA& own) {
    return formatDimensionText(10, Measured::kLength, own, plain, nullptr);
  };
  EXPECT_EQ(with("%n <> of <>"), "\\A1;%n 10.0 of <>");
  EXPECT_EQ(with("about < > 10"), "about < > 10");
  EXPECT_EQ(with(QvStringA::fromBytes(std::string(2049, 'x'))), "\\A1;10.0");
}

}  // namespace
