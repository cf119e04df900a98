/*
 * Gives scripts the font and lettering settings of text styles and the variables of dimension
 * styles. Text styles have an accessor for each setting and a pair of methods for the font as a
 * whole. Dimension styles have methods only, which take a group code and pass it to the getter or
 * setter for the type of the value. Some values are read straight from the implementation object,
 * but writing goes through the record's setters.
 */
#include "bindings/enumerations.h"
#include "bindings/object_wrapper.h"
#include "database/tables/dimension_style.h"
#include "database/tables/text_style_record.h"

// Text styles and dimension styles. Their methods answer nothing when they didn't run.
namespace js {
namespace {

// Answers the five values in the order in which setFont takes them, so a script can pass them on
// to another style. Keep the two in step.
auto fontInfo(const KyDbTextStyleTableRecord& self) {
  const KyDbTextStyleTableRecordImp& style = *self.getTextStyleTableRecordImp();
  return std::tuple(style.typeface, style.isBold, style.isItalic, style.charset, style.pitchAndFamily);
}
constexpr auto setFont = [](KyDbTextStyleTableRecord& self, QvStringA typeface, bool isBold, bool isItalic,
                            KeptInt charset, KeptInt pitchAndFamily) {
  return self.setFont(typeface, isBold, isItalic, charset, pitchAndFamily);
};
constexpr MethodRow textStyleMethods[] = {
    {"setFont", orUndefined<setFont>},
    {"getFontInfo", orUndefined<fontInfo>},
};

// Makes the row for a file name from a field and a setter. The field is named by a member pointer,
// so both font files share this one template.
template <QvStringA KyDbTextStyleTableRecordImp::*Name, auto Set>
constexpr AccessorRow fontFile(const char* name) {
  return property<
      [](const KyDbTextStyleTableRecord& self) { return self.getTextStyleTableRecordImp()->*Name; }, Set>(
      name);
}
constexpr AccessorRow textStyleAccessors[] = {
    property<&KyDbTextStyleTableRecord::isShapeFile, &KyDbTextStyleTableRecord::setIsShapeFile>("shapeFile"),
    property<&KyDbTextStyleTableRecord::isVertical, &KyDbTextStyleTableRecord::setIsVertical>("vertical"),
    property<&KyDbTextStyleTableRecord::textSize, setOrNone<&KyDbTextStyleTableRecord::setTextSize>>(
        "textSize"),
    property<&KyDbTextStyleTableRecord::xScale, &KyDbTextStyleTableRecord::setXScale>("scale"),
    property<&KyDbTextStyleTableRecord::obliquingAngle,
             setOrNone<&KyDbTextStyleTableRecord::setObliquingAngle>>("obliquingAngle"),
    fontFile<&KyDbTextStyleTableRecordImp::fileName, &KyDbTextStyleTableRecord::setFileName>("fileName"),
    fontFile<&KyDbTextStyleTableRecordImp::bigFontFileName, &KyDbTextStyleTableRecord::setBigFontFileName>(
        "bigFontFileName"),
};

const Definition textStyle{"TextStyleTableRecord",
                           {.methods = textStyleMethods,
                            .accessors = textStyleAccessors,
                            .engineClass = KyDbTextStyleTableRecord::desc}};

// Dimension variables by their group codes, each family of types with methods of its own. A code of another
// family is no failure.
template <class Value, auto Set>
bool setAndConfirm(KyDbDimStyleTableRecord& self, int32_t code, Value value) {
  // Only ids need this test, so it isn't compiled for the other types. An id that the style may
  // not refer to leaves the variable unchanged, and the script still gets true.
  if constexpr (std::is_same_v<Value, KyDbObjectId>) {
    if (!mayReferTo(self, value)) return true;
  }
  (self.*Set)(code, value);
  return true;
}
// Undefined is answered when the getter couldn't be run.
template <auto Get>
constexpr auto getVariable = method<Get, Undefined{}>;
// `Value` is named in each row because it decides how the script's argument is read and whether
// the reference test applies.
template <class Value, auto Set>
constexpr auto setVariable = method<setAndConfirm<Value, Set>, Undefined{}>;

// The type in a setter's name, its `Value` and the engine's member must agree within a row.
constexpr MethodRow dimensionStyleMethods[] = {
    {"getDimVarInt", getVariable<&KyDbDimStyleTableRecord::GetDimVarInt>},
    {"setDimVarInt", setVariable<KeptInt, &KyDbDimStyleTableRecord::SetDimVarInt>},
    {"getDimVarDouble", getVariable<&KyDbDimStyleTableRecord::GetDimVarDouble>},
    {"setDimVarDouble", setVariable<double, &KyDbDimStyleTableRecord::SetDimVarDouble>},
    {"getDimVarString", getVariable<&KyDbDimStyleTableRecord::GetDimVarString>},
    {"setDimVarString", setVariable<QvStringA, &KyDbDimStyleTableRecord::SetDimVarString>},
    {"getDimVarObjectId", getVariable<&KyDbDimStyleTableRecord::GetDimVarObjectId>},
    {"setDimVarObjectId", setVariable<KyDbObjectId, &KyDbDimStyleTableRecord::SetDimVarObjectId>},
};

const Definition dimensionStyle{
    "DimStyleTableRecord", {.methods = dimensionStyleMethods, .engineClass = KyDbDimStyleTableRecord::desc}};

}  // namespace
}  // namespace js
