#include "dimension/text/dimension_text.h"

#include <cmath>
#include <string_view>

#include "dimension/layout/plane_geometry.h"
#include "dimension/text/angle_text.h"
#include "dimension/text/length_text.h"

// The strings in this file are bytes of drawing text.
namespace QvDim {

namespace {

constexpr const char* kCentered = "\\A1;";
constexpr size_t kNowhere = std::string_view::npos;

// A text of the user or of a style as it goes into the dimension's: one that is too long counts as nothing.
std::string_view copyToTextBuffer(const QvStringA& text) {
  constexpr size_t kLongest = 2048;
  return static_cast<size_t>(text.length()) <= kLongest ? std::string_view(text.bytes()) : std::string_view();
}

size_t findMark(std::string_view text, std::string_view mark, size_t from = 0) {
  for (size_t place = from; place < text.size(); place += drawingCharacterLength(text, place)) {
    if (text.substr(place).starts_with(mark)) return place;
  }
  return kNowhere;
}

// What DIMPOST or DIMAPOST puts around a value, whose place is marked by "<>" or "[]". Without such a mark
// all of the text follows the value.
struct Affixes {
  std::string_view prefix, suffix;
  bool isUnclosed = false;

  Affixes(const QvStringA& pattern, const char* opening, const char* closing)
      : suffix(copyToTextBuffer(pattern)) {
    const size_t begin = findMark(suffix, opening);
    if (begin == kNowhere) return;
    const size_t end = findMark(suffix, closing, begin);
    isUnclosed = end == kNowhere;
    if (isUnclosed) return;
    prefix = suffix.substr(0, begin);
    suffix = suffix.substr(end + 1);
  }
};

// The nearest multiple of the step.
double roundedTo(double value, double step) { return isZero(step) ? value : rounded(value / step) * step; }

std::string withoutSign(std::string text) { return text.starts_with('-') ? text.substr(1) : text; }

// A slash would end the upper half of a stack.
std::string forStack(std::string text) {
  if (const size_t slash = text.find('/'); slash != kNowhere) text.insert(slash, 1, '\\');
  return text;
}

class Formatter {
 public:
  Formatter(const EffectiveVariables& variables, Measured what, const KyDbDatabase* drawing)
      : v_(variables),
        drawing_(drawing),
        sign_(what == Measured::kRadius     ? "R"
              : what == Measured::kDiameter ? "%%c"
                                            : "") {}

  std::string length(double measurement) const {
    const double exact = measurement * std::abs(v_.dimlfac), value = roundedTo(exact, v_.dimrnd);
    const Affixes affixes(v_.dimpost, "<", ">");
    const char* sign = affixes.prefix.empty() ? sign_ : "";
    std::string text = linear(value, v_.dimunit, v_.dimdec, v_.dimzin);
    // Limits take the place of the value.
    if (!v_.dimlim) applyUnitStacking(v_.dimunit, text, sign);
    appendToleranceText(text, value, 1, [this](double amount) {
      return tolerance(amount, v_.dimunit, v_.dimtdec, v_.dimtzin);
    });

    std::string whole = kCentered;
    whole.append(affixes.prefix).append(v_.dimlim ? sign : "").append(text).append(affixes.suffix);
    if (v_.dimalt) whole += alternate(exact, value);
    return whole;
  }

  std::string angle(double measurement) const {
    std::string text = angular(measurement) + (v_.dimaunit == kDegrees ? "%%d" : "");
    const double radiansPerUnit = v_.dimaunit == kRadians ? 1
                                  : v_.dimaunit == kGrads ? kHalfTurn / 200
                                                          : kHalfTurn / 180;
    appendToleranceText(text, measurement / radiansPerUnit, radiansPerUnit, [this](double amount) {
      return (amount < 0 ? "-" : "") + angular(std::abs(amount));
    });
    const Affixes affixes(v_.dimpost, "<", ">");
    if (affixes.isUnclosed) return text;
    return std::string(kCentered).append(affixes.prefix).append(text).append(affixes.suffix);
  }

 private:
  double toleranceTextHeight() const { return v_.scaled(v_.dimtxt) * v_.dimtfac; }
  bool hasOwnToleranceHeight() const { return !isZero(v_.dimtfac - 1); }
  static std::string heightCode(double height) { return "\\H" + fixedText(height, 6) + ";"; }

  std::string linear(double value, int32_t unit, int32_t precision, int32_t zeros) const {
    return formatLinearValue(value, {unit, precision, kDimensionLength, zeros, v_.dimdsep}, drawing_);
  }
  std::string tolerance(double amount, int32_t unit, int32_t precision, int32_t zeros) const {
    return linear(amount, unit, precision, zeros) + (unit == kFractionalUnstacked ? "\"" : "");
  }
  std::string angular(double value) const {
    const AngleFormat format{.unit = v_.dimaunit,
                             .precision = v_.dimadec == -1 ? v_.dimdec : v_.dimadec,
                             .zeroSuppression = v_.dimazin,
                             .separator = v_.dimdsep};
    return formatAngularValue(value, format, drawing_).bytes();
  }

  // Puts the sign before a number, and the halves of its fraction over each other.
  void applyUnitStacking(int32_t unit, std::string& text, const char* sign) const {
    if (text.empty()) return;
    const bool isSigned = text[0] != '-';
    if (unit == kArchitectural || unit == kFractional) stackFraction(text);
    if (isSigned) text.insert(0, sign);
  }

  void stackFraction(std::string& text) const {
    const size_t slash = text.find('/');
    if (slash == kNowhere) return;
    const size_t begin = text.find_last_not_of("0123456789", slash - 1) + 1;
    const size_t end = std::min(text.find('"'), text.size());
    const bool hasWhole = begin > 0;
    const std::string height =
        hasWhole && hasOwnToleranceHeight() ? heightCode(toleranceTextHeight()) : "\\H1.000000x;";
    text = text.substr(0, begin - (hasWhole && text[begin - 1] == ' ')) + "{" + height + "\\S" +
           text.substr(begin, end - begin) + ";}" + text.substr(end);
  }

  // Adds the tolerances DIMTP and DIMTM, or replaces the text by the limits. They count in the units of
  // `value`; `format` gets them times `factor`.
  template <class Format>
  void appendToleranceText(std::string& text, double value, double factor, Format format) const {
    if (!v_.dimtol && !v_.dimlim) return;
    const double upper = factor * v_.dimtp, lower = factor * v_.dimtm;
    const auto stack = [](const std::string& over, const std::string& under) {
      return "\\S" + forStack(over) + "^" + forStack(under) + ";";
    };
    std::string amounts;
    if (v_.dimlim) {
      text.clear();
      amounts = stack(format(factor * value + upper), format(factor * value - lower));
    } else if (upper == lower) {
      amounts = "%%p" + withoutSign(format(upper));
    } else {
      amounts = stack((upper < 0 ? "-" : "+") + withoutSign(format(upper)),
                      (lower < 0 ? "+" : "-") + withoutSign(format(lower)));
    }
    text += hasOwnToleranceHeight() ? "{" + heightCode(toleranceTextHeight()) + amounts + "}" : amounts;
  }

  std::string alternate(double exact, double rounded) const {
    std::string text =
        linear(roundedTo(exact * v_.dimaltf, v_.dimaltrnd), v_.dimaltu, v_.dimaltd, v_.dimaltz);
    applyUnitStacking(v_.dimaltu, text, sign_);
    appendToleranceText(text, rounded, v_.dimaltf, [this](double amount) {
      return tolerance(amount, v_.dimaltu, v_.dimalttd, v_.dimalttz);
    });
    const Affixes affixes(v_.dimapost, "[", "]");
    return (" " + bracket("[")).append(affixes.prefix).append(text).append(affixes.suffix) + bracket("]");
  }

  // A bracket around alternate units, as high as the stack of tolerances or limits that it holds.
  std::string bracket(const char* mark) const {
    constexpr double kStackHeight = 2.4;  // of two texts over each other, in heights of one
    const bool isStacked = v_.dimlim || (v_.dimtol && v_.dimtp != v_.dimtm);
    const double height = toleranceTextHeight() * (isStacked ? kStackHeight : 1);
    if (!(v_.dimtol || v_.dimlim) || height <= v_.dimtxt) return mark;
    return "{\\o\\l" + heightCode(height) + mark + "}";
  }

  const EffectiveVariables& v_;
  const KyDbDatabase* drawing_;
  const char* sign_;
};

}  // namespace

QvStringA formatDimensionText(double measurement, Measured what, const QvStringA& userText,
                              const EffectiveVariables& variables, const KyDbDatabase* drawing) {
  const std::string_view user = copyToTextBuffer(userText);
  const size_t mark = findMark(user, "<>");
  if (!user.empty() && mark == kNowhere) return userText;

  const Formatter formatter(variables, what, drawing);
  QvStringA text;
  text.bytes() = what == Measured::kAngle ? formatter.angle(measurement) : formatter.length(measurement);
  if (user.empty()) return text;
  // What stands before the value is centered along with it.
  const size_t start = text.bytes().starts_with(kCentered) ? std::string_view(kCentered).size() : 0;
  text.bytes().insert(start, user.substr(0, mark)).append(user.substr(mark + 2));
  return text;
}

}  // namespace QvDim
