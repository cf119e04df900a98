/*
 * Reads and writes dimension variables by group code, takes them from the drawing's system
 * variables and files them, all by one walk over the table of variables. `eachVariable` calls a
 * generic function with each value in its own type, so such a function has to compile for all
 * types in the table and picks at compile time those it handles. Access by code visits the whole
 * table and acts where the code fits. Ints are the common form for flags, colours, lineweights and
 * the decimal separator, converted by `wholeNumber` and `setWholeNumber`.
 */
#include "database/tables/dimension_variables.h"

#include <type_traits>

#include "database/drawing/system_variables.h"

namespace {

constexpr int kDimalt = 170, kDimfxlon = 290;

// Whether the type can be handled as a whole number: integers, flags, lineweights and the decimal separator.
template <class T>
constexpr bool isWhole = std::is_integral_v<T> || std::is_enum_v<T>;

int32_t wholeNumber(const KyCmColor& color) { return color.colorIndex(); }
template <class T>
int32_t wholeNumber(const T& value) {
  // By way of `int8_t` a char gives the same number whether plain `char` is signed or not: 0xE9
  // becomes -23.
  if constexpr (std::is_same_v<T, char>) return static_cast<int8_t>(value);
  if constexpr (isWhole<T>) return static_cast<int32_t>(value);
  return 0;
}

void setWholeNumber(KyCmColor& color, int32_t index) { color.setColorIndex(static_cast<uint16_t>(index)); }
void setWholeNumber(bool& flag, int32_t number) { flag = number == 1; }
template <class T>
void setWholeNumber(T& value, int32_t number) {
  // Doubles, ids and texts stay as they are, which makes `SetDimVarInt` do nothing for their
  // codes.
  if constexpr (isWhole<T>) value = static_cast<T>(number);
}

// Calls `use` for each variable, in the order of the table, with its value, its group code, and the name of
// the drawing's variable from which `ReadSysVar` takes it. The code is 0 for names of blocks. The name is
// null for what stays as it is.
template <class Variables, class Use>
void eachVariable(Variables& variables, Use use) {
#define KY_VARIABLE(name, code, Type, initial, fromDrawing) \
  use(variables.dim##name, code, fromDrawing ? "dim" #name : nullptr);
#define KY_BLOCK_NAME(name) use(variables.dim##name##Name, 0, nullptr);
  KY_DIMENSION_VARIABLES(KY_VARIABLE, KY_BLOCK_NAME)
#undef KY_VARIABLE
#undef KY_BLOCK_NAME
}

template <class Variables, class Use>
void useVariable(Variables& variables, int searched, Use use) {
  eachVariable(variables, [=](auto& value, int code, const char*) {
    // All four names of blocks carry the code 0. Without the second test, setting a text by code 0
    // would overwrite them all.
    if (code == searched && code != 0) use(value);
  });
}

template <class T>
T get(const QvDimensionVariables& variables, int code) {
  T found{};
  useVariable(variables, code, [&found](const auto& value) {
    // The types must match exactly. An int isn't turned into a double, and for the code of another
    // type `found` keeps its empty value.
    if constexpr (std::is_same_v<decltype(value), const T&>) found = value;
  });
  return found;
}

template <class T>
void set(QvDimensionVariables& variables, int code, const T& newValue) {
  useVariable(variables, code, [&newValue](auto& value) {
    if constexpr (std::is_same_v<decltype(value), T&>) value = newValue;
  });
}

template <class T>
void readVariable(const QvDabebaseSystemVariable& drawing, const QvStringA& name, T& value) {
  constexpr bool isSameKind = std::is_same_v<T, int32_t> || std::is_same_v<T, bool> ||
                              std::is_same_v<T, double> || std::is_same_v<T, KyDbObjectId>;
  if constexpr (isSameKind) {
    drawing.GetSysVar(name, value);
  } else if (int32_t number; drawing.GetSysVar(name, number)) {
    // Reached for colours, lineweights and the decimal separator. If the drawing gives no number
    // for the name, the value stays.
    setWholeNumber(value, number);
  }
}

void file(QvFields& fields, int, double& value) { fields.Real(value); }
void file(QvFields& fields, int, QvStringA& value) { fields.String(value); }
void file(QvFields& fields, int, KyDbObjectId& value) { fields.ObjectId(value); }
void file(QvFields& fields, int, KyCmColor& value) { fields.Color(value); }
template <class T>
void file(QvFields& fields, int, T& value) {
  int32_t number = wholeNumber(value);
  fields.Int(number);
  // Takes over the number that `Int` may have put in.
  setWholeNumber(value, number);
}
void file(QvFields& fields, int code, bool& flag) {
  if (code == kDimfxlon) return fields.Boolean(flag);
  int32_t number = flag;
  fields.Int(number);
  // DIMALT is on for any number but 0, the other flags here only for 1. So a filed 2 turns DIMALT
  // on and DIMTOL off.
  flag = number == 1 || (number != 0 && code == kDimalt);
}

}  // namespace

double QvDimensionVariables::GetDimVarDouble(int code) const { return get<double>(*this, code); }
KyDbObjectId QvDimensionVariables::GetDimVarObjectId(int code) const {
  return get<KyDbObjectId>(*this, code);
}
QvStringA QvDimensionVariables::GetDimVarString(int code) const { return get<QvStringA>(*this, code); }
int32_t QvDimensionVariables::GetDimVarInt(int code) const {
  int32_t number = 0;
  useVariable(*this, code, [&number](const auto& value) { number = wholeNumber(value); });
  return number;
}

void QvDimensionVariables::SetDimVarDouble(int code, double value) { set(*this, code, value); }
void QvDimensionVariables::SetDimVarObjectId(int code, KyDbObjectId value) { set(*this, code, value); }
void QvDimensionVariables::SetDimVarString(int code, const QvStringA& value) { set(*this, code, value); }
void QvDimensionVariables::SetDimVarInt(int code, int32_t number) {
  // 40000 would turn into -25536 in 16 bits, so it is refused here and the old value stays.
  if (number != static_cast<int16_t>(number)) return;
  useVariable(*this, code, [number](auto& value) { setWholeNumber(value, number); });
}

void QvDimensionVariables::ReadSysVar(const QvDabebaseSystemVariable& variables) {
  eachVariable(*this, [&variables](auto& value, int, const char* name) {
    if (name) readVariable(variables, foldDrawingText(name), value);
  });
  // DIMFIT and DIMUNIT are older forms of other variables, and the drawing has no variables of these names.
  const QvDimensionVariables fresh;
  // Whatever the style held before, these two become 3 and 2.
  dimfit = fresh.dimfit;
  dimunit = fresh.dimunit;
}

void QvDimensionVariables::fields(QvFields& fields) {
  eachVariable(*this, [&fields](auto& value, int code, const char*) { file(fields, code, value); });
}
