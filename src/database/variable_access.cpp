/*
 * Reads and writes the system variables of a drawing by name, with result buffers as the carrier.
 * Both entry points take the given database or else the working one, fold the name, and look it up
 * in a short table first. An entry there has a pair of functions that talk to the settings object
 * or to the database itself; a name without an entry goes, folded, to the settings object. The
 * helpers answer a failure with false, which the entry points turn into RTERROR.
 */
#include "database/variable_access.h"

#include <algorithm>
#include <iterator>
#include <type_traits>

#include "database/database.h"
#include "database/symbol_table.h"
#include "database/system_variables.h"

namespace {

using Variables = QvDabebaseSystemVariable;

// A variable that is no named value. Both answer false for every failure.
struct SpecialVariable {
  // Compared exactly with the folded name, so it has to be in folded form itself.
  const char* name;
  bool (*get)(KyDbDatabase& database, resbuf& out);  // a text stays where it was
  bool (*set)(KyDbDatabase& database, const resbuf& value);
};

Variables& variablesOf(KyDbDatabase& database) { return *database.GetInteriorData()->SysVar(); }

// Numbers among the settings.
template <int16_t type, auto get, auto set>
constexpr SpecialVariable setting(const char* name) {
  using Value = std::invoke_result_t<decltype(get), const Variables&>;
  using Held = std::conditional_t<std::is_floating_point_v<Value>, double, int32_t>;
  return {name,
          [](KyDbDatabase& database, resbuf& out) {
            // The braces make a getter that could lose digits fail to compile: an int16_t widens
            // to int32_t, an int64_t would be refused.
            out = qvVariableNode(Held{(variablesOf(database).*get)()});
            return true;
          },
          [](KyDbDatabase& database, const resbuf& value) {
            Held held;
            // The type has to match the listed one, so RTSHORT is refused for an RTLONG setting
            // although qvReadVariable reads both widths. `held` has a value once both tests pass.
            if (value.type != type || !qvReadVariable(value, held)) return false;
            (variablesOf(database).*set)(static_cast<Value>(held));
            return true;
          }};
}

// Current records, by name.
template <auto get, auto table, auto set>
constexpr SpecialVariable currentRecord(const char* name) {
  return {name,
          [](KyDbDatabase& database, resbuf& out) {
            const auto* record = peekAs<KyDbSymbolTableRecord>((database.*get)());
            if (record) out = qvVariableNode(record->name().c_str());
            return record != nullptr;
          },
          [](KyDbDatabase& database, const resbuf& value) {
            const auto* records = peekAs<KyDbSymbolTable>((database.*table)());
            KyDbObjectId record;
            // The tests run from left to right: the text is touched once the node is known to be
            // RTSTR, and the setter gets a record only if the table has that name.
            return records && value.type == RTSTR &&
                   records->getAt(value.value.string, record) == Kyad::eOk &&
                   (database.*set)(record) == Kyad::eOk;
          }};
}

bool getColor(KyDbDatabase& database, resbuf& out) {
  out = qvVariableNode(static_cast<int32_t>(database.cecolor().color()));
  return true;
}

// The width of the number decides its meaning. RTSHORT 1 sets the color index 1, while RTLONG 1
// goes to setColor as a whole color value.
bool setColor(KyDbDatabase& database, const resbuf& value) {
  KyCmColor color;
  if (value.type == RTLONG) {
    color.setColor(value.value.longValue);
  } else if (value.type == RTSHORT) {
    color.setColorIndex(value.value.shortValue);
  } else {
    return false;
  }
  return database.setCecolor(color) == Kyad::eOk;
}

bool getInsertionBase(KyDbDatabase& database, resbuf& out) {
  out = qvVariableNode(database.insbase());
  out.type = RT3DPOINT;
  return true;
}

bool setInsertionBase(KyDbDatabase& database, const resbuf& value) {
  KyGePoint3d point;
  if (value.type != RTPOINT && value.type != RT3DPOINT) return false;
  return qvReadVariable(value, point) && database.setInsbase(point) == Kyad::eOk;
}

// An entry here hides a variable of the same name in the settings object, for reading and for
// writing.
constexpr SpecialVariable kSpecialVariables[] = {
    setting<RTREAL, &Variables::celtscale, &Variables::setCeltscale>(Variables::kCELTSCALE),
    setting<RTREAL, &Variables::GetLTSCALE, &Variables::SetLTSCALE>(Variables::kLTSCALE),
    setting<RTLONG, &Variables::GetLineWeight, &Variables::SetLineWeight>(Variables::kCELWEIGHT),
    setting<RTLONG, &Variables::GetOSmode, &Variables::SetOSmode>(Variables::kOSMODE),
    currentRecord<&KyDbDatabase::celtype, &KyDbDatabase::linetypeTableId, &KyDbDatabase::setCeltype>(
        Variables::kCELTYPE),
    currentRecord<&KyDbDatabase::clayer, &KyDbDatabase::layerTableId, &KyDbDatabase::setClayer>(
        Variables::kCLAYER),
    currentRecord<&KyDbDatabase::textstyle, &KyDbDatabase::textStyleTableId, &KyDbDatabase::setTextstyle>(
        Variables::kTEXTSTYLE),
    {Variables::kCECOLOR, getColor, setColor},
    {Variables::kINSBASE, getInsertionBase, setInsertionBase},
};

const SpecialVariable* findSpecial(const QvStringA& name) {
  const auto* found = std::find_if(std::begin(kSpecialVariables), std::end(kSpecialVariables),
                                   [&](const SpecialVariable& variable) { return name == variable.name; });
  return found != std::end(kSpecialVariables) ? found : nullptr;
}

// Null comes back when there is no working database either, so both callers test the result.
KyDbDatabase* orWorking(KyDbDatabase* database) {
  return database ? database : coreSeams().working->database();
}

}  // namespace

namespace Qv {

int kyedGetVar(const char* name, resbuf* out, KyDbDatabase* database) {
  if (!out) return RTERROR;
  *out = {};
  // Set before the database and the name are looked up, so an unknown name leaves an empty RTSHORT
  // node and not what the caller had there.
  out->type = RTSHORT;
  database = orWorking(database);
  if (!database) return RTERROR;

  const QvStringA capitals = foldDrawingText(name);
  // Lives on the stack and may borrow its text from a record, so SetResBufNode has to take it over
  // before this function returns.
  resbuf special{};
  const resbuf* held = &special;
  if (const SpecialVariable* variable = findSpecial(capitals)) {
    if (!variable->get(*database, special)) return RTERROR;
  } else {
    held = variablesOf(*database).GetSysVar(capitals);
  }
  return held && SetResBufNode(held, out) ? RTNORM : RTERROR;
}

int kyedSetVar(const char* name, const resbuf* value, KyDbDatabase* database) {
  database = orWorking(database);
  if (!value || !database) return RTERROR;
  const QvStringA capitals = foldDrawingText(name);
  const SpecialVariable* variable = findSpecial(capitals);
  const bool isSet =
      variable ? variable->set(*database, *value) : variablesOf(*database).SetSysVar(capitals, *value);
  return isSet ? RTNORM : RTERROR;
}

}  // namespace Qv
