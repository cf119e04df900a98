/*
 * Builds the script object "Database" from a table of methods and a table of accessors, which the
 * definition at the end ties together. A call from a script lands in a lambda, a free function or
 * a member of KyDbDatabase, and most work is passed straight on to the drawing. Drawing variables
 * and names of records go through KrxDbgUtils instead, which gets the drawing or one of its tables
 * as an argument. Reading a file, merging, inserting and setting a variable reduce the engine's
 * status to a boolean, so a script learns whether it worked but not why it failed.
 */
#include "bindings/drawing_wrapper.h"
#include "bindings/enumerations.h"
#include "bindings/value_list.h"
#include "database/drawing/variable_access.h"
#include "database/tables/object_names.h"

// "Database": a whole drawing.
namespace js {
namespace {

// Id is a member function that returns an object id. The AsObject wrapper sets these rows apart
// from accessors such as "zeroLayerId", which pass the id on as it is.
template <auto Id>
constexpr auto object = method<[](const KyDbDatabase& self) { return AsObject{(self.*Id)()}; }>;

// Variables by their names. The method says which type the script expects.
template <class Value>
constexpr auto variable = method<[](KyDbDatabase& self, QvStringA name) {
  // Value-initialised because the outcome of getSysVar isn't looked at. If the call leaves the
  // variable alone, a script gets 0 from the double and int32_t rows and not an indeterminate
  // number.
  Value value{};
  KrxDbgUtils::getSysVar(name.c_str(), value, &self);
  return value;
}>;
// Value is the type in which the variable is set, Given the one taken from the script. They differ
// only for "SetSysVarLong", which takes KeptBits and sets an int32_t.
template <class Value, class Given = Value>
constexpr auto setVariable = method<[](KyDbDatabase& self, QvStringA name, Given value) {
  return KrxDbgUtils::setSysVar<Value>(name.c_str(), value, &self) == Kyad::eOk;
}>;

// Made when there is none yet, like that of the receiver.
KyDbDatabase* drawingOf(const QvJSDatabase* argument) {
  // The cast is needed because arguments arrive as pointers to const, while asking for the drawing
  // may have to create it. The argument is dereferenced unchecked, so it must not be null.
  return const_cast<QvJSDatabase*>(argument)->value.database();
}

// The texts of the list name layers, whatever their codes; without any, all count.
bool merge(KyDbDatabase& self, const QvJSDatabase* source, const QvJSResbuf* list) {
  std::vector<QvStringA> layers;
  for (int32_t i = 0; i < list->value.GetCount(); ++i) {
    // Reset for each item, so that the flag of an earlier text can't make a later number count as
    // a layer. A list of "A", 7, "B" gives the layers "A" and "B".
    bool isText = false;
    const QvStringA name = list->value.AtString(i, &isText);
    if (isText) layers.push_back(name);
  }
  return self.Marge(drawingOf(source), nullptr, &layers) == Kyad::eOk;
}

bool insert(KyDbDatabase& self, QvStringA name, const QvJSDatabase* source) {
  // The call needs somewhere to put the id of the block, but the script is told only whether the
  // insertion worked.
  KyDbObjectId block;
  return self.insert(block, name.c_str(), drawingOf(source)) == Kyad::eOk;
}

constexpr MethodRow drawingMethods[] = {
    {"getBlockTable", object<&KyDbDatabase::blockTableId>},
    {"getDimStyleTable", object<&KyDbDatabase::dimStyleTableId>},
    {"getLayerTable", object<&KyDbDatabase::layerTableId>},
    {"getLineTypeTable", object<&KyDbDatabase::linetypeTableId>},
    {"getTextStyleTable", object<&KyDbDatabase::textStyleTableId>},
    {"free", method<&ScriptDrawing::free>},
    {"currentSpace", object<&KyDbDatabase::currentSpaceId>},
    {"modelSpace", object<&KyDbDatabase::modelSpace>},
    {"readDwgFile",
     method<[](KyDbDatabase& self, QvPathArgument path) { return self.readFile(path) == Kyad::eOk; }>},
    {"getUselessLayer", method<[](const KyDbDatabase&) { return std::vector<int32_t>(); }>},
    {"handleToObjectId", method<[](const KyDbDatabase& self, QvStringA handle) {
       KyDbObjectId id;
       // The outcome isn't checked. The script gets whatever the id holds after the call, which is
       // a default-constructed one if nothing was written to it.
       KrxDbgUtils::handleStrToObjId(&self, handle, id);
       return id;
     }>},
    {"marge", method<merge>},
    {"insert", method<insert>},
    {"GetSysVarString", variable<QvStringA>},
    {"SetSysVarString", setVariable<QvStringA>},
    {"GetSysVarDouble", variable<double>},
    {"SetSysVarDouble", setVariable<double>},
    {"GetSysVarLong", variable<int32_t>},
    {"SetSysVarLong", setVariable<int32_t, KeptBits>},
    {"GetSysVarPoint", variable<KyGePoint3d>},
    {"SetSysVarPoint", setVariable<KyGePoint3d>},
};

// The current layer, linetype ... by name. A name that the drawing lacks changes nothing.
template <auto Table, auto Get, auto Set>
constexpr AccessorRow currentRecord(const char* name) {
  return property<[](const KyDbDatabase& self) {
    return KrxDbgUtils::getSymbolTableRecordName((self.*Get)(), true);
  },
                  [](KyDbDatabase& self, QvStringA name) {
                    // Set takes an id, so the name is first looked up in the receiver's own table.
                    // Setting "currentlyLayerName" to "Walls" searches layerTableId() for "Walls"
                    // and hands the id found to setClayer.
                    const KyDbObjectId record = KrxDbgUtils::getSymbolTableRecordId((self.*Table)(), name);
                    if (!record.isNull()) (self.*Set)(record);
                  }>(name);
}

int32_t colorIndex(const KyDbDatabase& self) { return self.cecolor().colorIndex(); }
// Replaces the whole current colour, the same one that "currentlyTrueColor" sets. Whichever of the
// two is assigned last wins.
void setColorIndex(KyDbDatabase& self, KeptInt index) { self.setCecolor(indexedColor(index)); }

constexpr AccessorRow drawingAccessors[] = {
    property<colorIndex, setColorIndex>("currentlyColorIndex"),
    currentRecord<&KyDbDatabase::dimStyleTableId, &KyDbDatabase::dimstyle, &KyDbDatabase::setDimstyle>(
        "currentlyDimstyleName"),
    currentRecord<&KyDbDatabase::layerTableId, &KyDbDatabase::clayer, &KyDbDatabase::setClayer>(
        "currentlyLayerName"),
    currentRecord<&KyDbDatabase::linetypeTableId, &KyDbDatabase::celtype, &KyDbDatabase::setCeltype>(
        "currentlyLineTypeName"),
    property<&KyDbDatabase::celtscale, &KyDbDatabase::setCeltscale>("currentlyLineTypeScale"),
    currentRecord<&KyDbDatabase::textStyleTableId, &KyDbDatabase::textstyle, &KyDbDatabase::setTextstyle>(
        "currentlyTextStyle"),
    property<&KyDbDatabase::cecolor, &KyDbDatabase::setCecolor>("currentlyTrueColor"),
    property<&KyDbDatabase::insbase, &KyDbDatabase::setInsbase>("insbase"),
    property<&KyDbDatabase::ltscale, &KyDbDatabase::setLtscale>("lineTypeScale"),
    readOnly<&KyDbDatabase::zeroLayerId>("zeroLayerId"),
    readOnly<&KyDbDatabase::textstyle>("currentlyTextStyleId"),
};

const Definition drawing{
    "Database",
    {.methods = drawingMethods, .accessors = drawingAccessors, .empty = makeNative<QvJSDatabase>}};

}  // namespace
}  // namespace js
