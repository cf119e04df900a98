#include "dimension/kinds/effective_variables.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <type_traits>

#include "database/drawing/system_variables.h"
#include "database/objects/id_mapping.h"
#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/dimension_style.h"
#include "database/tables/object_names.h"
#include "database/tables/text_style_record.h"
#include "dimension/kinds/dimension.h"
#include "dimension/kinds/overrides.h"
#include "dimension/layout/plane_geometry.h"
#include "dimension/text/length_text.h"
#include "dimension/text/number_text.h"
#include "foundation/numbers.h"

namespace QvDim {

namespace {

using Variables = QvDimensionVariables;

// The row in which the code of an override is looked up.
struct DimVarEntry {
  int16_t groupCode;
  void (*apply)(EffectiveVariables& variables, int code, const resbuf& value, const KyDbDatabase* database);
};

struct Arrowhead {
  KyDbObjectId Variables::*id;
  QvStringA Variables::*name;
};

#define KY_BLOCK_NAME(name) {&Variables::dim##name, &Variables::dim##name##Name},
constexpr Arrowhead kArrowheads[] = {KY_DIMENSION_VARIABLES(KY_NO_VARIABLE, KY_BLOCK_NAME)};
#undef KY_BLOCK_NAME

template <class Record>
QvStringA liveName(KyDbObjectId id) {
  const Record* record = peekLive<Record>(id);
  return record ? record->name() : QvStringA();
}

void overrideTextStyle(EffectiveVariables& variables, const resbuf& value, const KyDbDatabase* database) {
  if (value.type != kHandleInDataCode) {
    variables.textStyleName = value.value.string;
    variables.dimtxsty.setNull();
    return;
  }
  const KyDbObjectId style = idOfHandle(value.value.string, database);
  if (peekLive<KyDbTextStyleTableRecord>(style)) variables.dimtxsty = style;
}

void overrideRecord(EffectiveVariables& variables, KyDbObjectId Variables::*id, const resbuf& value,
                    const KyDbDatabase* database) {
  if (id == &Variables::dimtxsty) return overrideTextStyle(variables, value, database);
  for (const Arrowhead& arrowhead : kArrowheads) {
    if (arrowhead.id != id || value.type != kHandleInDataCode) continue;
    QvStringA name = blockNameFromHandle(value.value.string, database);
    if (!name.empty()) variables.*arrowhead.name = std::move(name);
  }
}

// Writes the value of an override into its variable, unless it is of another type. A text can't be
// overridden.
template <class T, T Variables::*Variable>
void applyOverride(EffectiveVariables& variables, int code, const resbuf& value,
                   const KyDbDatabase* database) {
  const int itsClass = valueClass(value);
  if constexpr (std::is_same_v<T, double>) {
    if (itsClass == kRealValue) variables.*Variable = value.value.real;
  } else if constexpr (std::is_same_v<T, bool>) {
    if (itsClass == kShortValue) variables.*Variable = wholeValue(value) != 0;
  } else if constexpr (std::is_same_v<T, KyDbObjectId>) {
    if (itsClass == kTextValue) overrideRecord(variables, Variable, value, database);
  } else {
    if (itsClass == kShortValue) variables.SetDimVarInt(code, wholeValue(value));
  }
}

#define KY_VARIABLE(name, code, Type, initial, fromDrawing) \
  {code, &applyOverride<Type, &Variables::dim##name>},
constexpr DimVarEntry kEntries[] = {KY_DIMENSION_VARIABLES(KY_VARIABLE, KY_NO_BLOCK_NAME)};
#undef KY_VARIABLE

template <class T>
void setToZero(T& value) {
  value = T();
}
void setToZero(KyCmColor& color) { color.setColorIndex(0); }

EffectiveVariables zeroVariables() {
  EffectiveVariables variables;
#define KY_VARIABLE(name, code, Type, initial, fromDrawing) setToZero(variables.dim##name);
  KY_DIMENSION_VARIABLES(KY_VARIABLE, KY_NO_BLOCK_NAME)
#undef KY_VARIABLE
  return variables;
}

// The variables of a style. Its arrowheads are those that stand for them in the dimension's drawing.
Variables variablesOf(const KyDbDimStyleTableRecord& style, const KyDbCloneIdMapping* mapping) {
  Variables variables = style.getDimStyleTableRecordImp()->variables;
  for (const Arrowhead& arrowhead : kArrowheads) {
    if (mapping) variables.*arrowhead.id = mapping->translated(variables.*arrowhead.id);
  }
  return variables;
}

EffectiveVariables readDimVars(const KyDbDimStyleTableRecord& style, const KyDbCloneIdMapping* mapping) {
  EffectiveVariables variables{variablesOf(style, mapping), textStyleNameFromId(style.dimtxsty())};
  for (const auto& [id, name] : kArrowheads) {
    if (!(variables.*id).isNull()) variables.*name = blockNameFromId(variables.*id);
  }
  return variables;
}

void takePendingNames(EffectiveVariables& variables, const Variables& pending) {
  for (const Arrowhead& arrowhead : kArrowheads) {
    if (!(pending.*arrowhead.name).empty()) variables.*arrowhead.name = pending.*arrowhead.name;
  }
}

int32_t fitOf(const Variables& v) {
  if (v.dimtmove == kGetsLeader) return kTextLeavesOnLeader;
  return v.dimtmove == kMovesFreely ? kTextLeavesFreely : v.dimatfit;
}

// DIMLUNIT leaves stacking to DIMFRAC, and has a number of its own for the desktop's format.
int32_t unitOf(const Variables& v) {
  constexpr int32_t kNotStacked = 2, kDesktop = 6;
  if (v.dimlunit == kArchitectural && v.dimfrac == kNotStacked) return kArchitecturalUnstacked;
  if (v.dimlunit == kFractional && v.dimfrac == kNotStacked) return kFractionalUnstacked;
  return v.dimlunit == kDesktop ? kDesktopDecimal : v.dimlunit;
}

void derive(EffectiveVariables& v) {
  if (isZero(v.dimscale)) v.dimscale = 1;
  v.dimfit = fitOf(v);
  v.dimunit = unitOf(v);
}

template <class T>
bool isUsableValue(const T& value) {
  if constexpr (std::is_same_v<T, double>) return isUsableNumber(value);
  return true;
}

template <class T>
bool isAlike(const T& a, const T& b) {
  return a == b;
}
// Records of two drawings are alike when they have the same name.
bool isAlike(KyDbObjectId a, KyDbObjectId b) {
  return equalDrawingNames(liveName<KyDbSymbolTableRecord>(a), liveName<KyDbSymbolTableRecord>(b));
}

bool areAlike(const Variables& a, const Variables& b) {
#define KY_VARIABLE(name, code, Type, initial, fromDrawing) &&isAlike(a.dim##name, b.dim##name)
#define KY_BLOCK_NAME(name) &&isAlike(a.dim##name##Name, b.dim##name##Name)
  return true KY_DIMENSION_VARIABLES(KY_VARIABLE, KY_BLOCK_NAME);
#undef KY_VARIABLE
#undef KY_BLOCK_NAME
}

// Whether the drawings have the same values of the variables by which the text of a measurement is written.
bool writeNumbersAlike(const KyDbDatabase& drawing, const KyDbDatabase& other) {
  const auto angleBase = [](const KyDbDatabase& of) {
    double base = 0;
    of.GetInteriorData()->SysVar()->GetSysVar("ANGBASE", base);
    return base;
  };
  constexpr std::array kNames{"ANGDIR", "AUNITS", "AUPREC", "DIMSS",   "DIMSSPOS",
                              "DIMZIN", "LUNITS", "LUPREC", "UNITMODE"};
  return angleBase(drawing) == angleBase(other) && std::ranges::all_of(kNames, [&](const char* name) {
           return drawingSetting(&drawing, name) == drawingSetting(&other, name);
         });
}

// The variables of the style that a new drawing has.
Variables variablesAsNew(KyDbDatabase& drawing) {
  static const auto& asNew = *new Variables([&drawing] {
    Variables variables;
    variables.ReadSysVar(QvDabebaseSystemVariable(drawing));
    return variables;
  }());
  Variables variables = asNew;
  variables.dimtxsty = KrxDbgUtils::getSymbolTableRecordId(drawing.textStyleTableId(), "Standard");
  return variables;
}

}  // namespace

bool EffectiveVariables::isUsable() const {
#define KY_VARIABLE(name, code, Type, initial, fromDrawing) &&isUsableValue(dim##name)
  return true KY_DIMENSION_VARIABLES(KY_VARIABLE, KY_NO_BLOCK_NAME);
#undef KY_VARIABLE
}

EffectiveVariables readDimStyleOverrides(const KyDbDimension& dimension, StyleInUse style,
                                         const KyDbDatabase* database) {
  const auto* record = peekLive<KyDbDimStyleTableRecord>(style.id);
  if (!record) return zeroVariables();
  EffectiveVariables variables = readDimVars(*record, style.mapping);
  if (const resbuf* list = overrideList(dimension)) {
    eachOverride(list, [&](int code, const resbuf& value) {
      const auto* entry = std::ranges::find(kEntries, code, &DimVarEntry::groupCode);
      if (entry != std::end(kEntries)) entry->apply(variables, code, value, database);
    });
    if (const auto& pending = dimension.getKyDbDimensionImp()->texts) takePendingNames(variables, *pending);
  }
  derive(variables);
  return variables;
}

bool isSetUpOtherwise(const KyDbDimension& dimension, StyleInUse style, KyDbObjectId other) {
  const auto* record = peekLive<KyDbDimStyleTableRecord>(style.id);
  const auto* otherRecord = peekLive<KyDbDimStyleTableRecord>(other);
  if (!record || !otherRecord || record == otherRecord) return false;
  if (areAlike(variablesOf(*record, style.mapping), variablesOf(*otherRecord, nullptr)) &&
      writeNumbersAlike(*record->database(), *otherRecord->database()))
    return false;
  constexpr int kScale = 40, kTextHeight = 140;
  return findOverride(dimension, kScale, kRealValue) || findOverride(dimension, kTextHeight, kRealValue) ||
         !areAlike(variablesOf(*record, nullptr), variablesAsNew(*record->database()));
}

QvStringA blockNameFromId(KyDbObjectId id) { return liveName<KyDbBlockTableRecord>(id); }
QvStringA textStyleNameFromId(KyDbObjectId id) { return liveName<KyDbTextStyleTableRecord>(id); }
QvStringA blockNameFromHandle(const QvStringA& handle, const KyDbDatabase* database) {
  return blockNameFromId(idOfHandle(handle, database));
}

}  // namespace QvDim
