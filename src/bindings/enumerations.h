#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "bindings/conversion.h"
#include "database/runtime/status.h"

// Enumerations of the engine in scripts: names outwards, numbers inwards.
namespace js {

// The names of an enumeration's values from 0 on. Any other value is an "Other Error".
class EnumNames {
 public:
  template <class... Name>
  constexpr EnumNames(Name... names) : names_{names...} {}

  std::string operator()(int value) const {
    const bool isNamed = 0 <= value && value < static_cast<int>(names_.size()) && names_[value];
    return isNamed ? names_[value] : "Other Error";
  }

 private:
  std::array<const char*, 6> names_;
};

inline constexpr EnumNames errorStatusToJs{"eOk",           "eNotImplementedYet", "eNotApplicable",
                                           "eInvalidInput", "eOutOfMemory",       "eInvalidOpenState"};
inline constexpr EnumNames gradientTypeToJs{"kPreDefinedGradient", "kUserDefinedGradient"};
inline constexpr EnumNames hatchObjectTypeToJs{"kHatchObject", "kGradientObject", "kMaterialObject"};
inline constexpr EnumNames hatchPatternTypeToJs{"kUserDefined", "kPreDefined", "kCustomDefined"};
inline constexpr EnumNames hatchStyleToJs{"kNormal", "kOuter", "kIgnore"};

inline v8::Local<v8::Value> toJs(Script& script, Kyad::ErrorStatus status) {
  return toJs(script, errorStatusToJs(status));
}

// A number for an enumeration that runs from `First` to `Last`. Any other number counts as the last one.
template <int First, int Last>
struct EnumNumber {
  int value = First;

  bool read(Script& script, v8::Local<v8::Value> number) {
    double given;
    if (!fromJs(script, number, given)) return false;
    // Compared before it is narrowed, which would bring NaN and huge numbers into the range.
    given = std::trunc(given);
    value = First <= given && given <= Last ? static_cast<int>(given) : Last;
    return true;
  }

  template <class Enum>
  requires std::is_enum_v<Enum>
  operator Enum() const { return static_cast<Enum>(value); }
};

template <int First, int Last>
bool isSomewhere(const EnumNumber<First, Last>&) {
  return true;
}

#define JS_ENUM(name, Type, first, last)                                         \
  using Type = EnumNumber<first, last>;                                          \
  inline bool name(Script& script, v8::Local<v8::Value> value, Type& number) {   \
    return number.read(script, value);                                           \
  }                                                                              \
  inline bool fromJs(Script& script, v8::Local<v8::Value> value, Type& number) { \
    return name(script, value, number);                                          \
  }
JS_ENUM(jsToAttachmentPoint, AttachmentPoint, 1, 24)
JS_ENUM(jsToGradientPatternType, GradientType, 0, 1)
JS_ENUM(jsToHatchEnum, HatchEnum, 0, 2)  // of styles, object types and pattern types
JS_ENUM(jsToTextHorzMode, TextHorizontalMode, 0, 5)
JS_ENUM(jsToTextVertMode, TextVerticalMode, 0, 3)
#undef JS_ENUM

// The colour of an index, of which only the low 16 bits count.
inline KyCmColor indexedColor(int32_t index) {
  KyCmColor color;
  color.setColorIndex(static_cast<uint16_t>(index));
  return color;
}

// The lineweight of a number, of which only the whole part counts. `otherwise` when there is none.
inline KyDb::LineWeight lineWeightOr(double given, KyDb::LineWeight otherwise) {
  return KyDb::isLineWeight(std::trunc(given)) ? static_cast<KyDb::LineWeight>(given) : otherwise;
}

// A number that is no lineweight counts as the default one.
inline bool jsToLineWeight(Script& script, v8::Local<v8::Value> value, KyDb::LineWeight& weight) {
  double given;
  if (!fromJs(script, value, given)) return false;
  weight = lineWeightOr(given, KyDb::kDefaultWeight);
  return true;
}
inline bool fromJs(Script& script, v8::Local<v8::Value> value, KyDb::LineWeight& weight) {
  return jsToLineWeight(script, value, weight);
}

}  // namespace js
