/*
 * Reads and sets a drawing's system variables by name. Both entry points fold the name and look it
 * up in a constant table of getter and setter pairs; a name that isn't there goes to `SysVar()`,
 * which keeps it as a named value. Templates make most table entries from member pointers or
 * names, so that one pair of lambdas serves a whole kind of variable. A getter fills a temporary
 * node, which `Qv::SetResBufNode` then carries over to the caller's node.
 */
#include "database/drawing/variable_access.h"

#include <algorithm>
#include <iterator>
#include <type_traits>

#include "database/drawing/system_variables.h"
#include "database/layouts/layout.h"
#include "database/objects/dictionary.h"
#include "database/tables/symbol_table.h"

namespace {

using Variables = QvDabebaseSystemVariable;
using Drawing = KyDbDatabaseImp;

// How to read and set a variable that is no named value. The functions answer false for every failure.
struct SpecialVariable {
  // Must be spelled the way `foldDrawingText` leaves a name, because `findSpecial` compares it
  // with a folded one.
  const char* name;
  bool (*get)(Drawing& drawing, resbuf& out);  // `out` borrows its text
  // `kyedSetVar` has ruled out a null node, but its type is still unchecked here.
  bool (*set)(Drawing& drawing, const resbuf& value, const char* name);
};

// The type is set by hand, so a point is reported as kPointValue whatever type `qvVariableNode`
// gives it.
resbuf pointNode(const KyGePoint3d& point) {
  resbuf node = qvVariableNode(point);
  node.type = kPointValue;
  return node;
}

// A variable that `QvDabebaseSystemVariable` keeps as a number in a field.
template <auto get, auto set>
constexpr SpecialVariable setting(const char* name) {
  using Value = std::invoke_result_t<decltype(get), const Variables&>;
  // The getter's return type decides how the value travels: real numbers as double, all else as
  // int32_t. The setter accepts the matching node type only.
  constexpr bool isReal = std::is_floating_point_v<Value>;
  using Held = std::conditional_t<isReal, double, int32_t>;
  // The member pointers are template arguments, so the lambdas capture nothing and can turn into
  // plain function pointers.
  return {name,
          [](Drawing& drawing, resbuf& out) {
            // The braces forbid narrowing: a getter whose result might not fit into `Held` doesn't
            // compile.
            out = qvVariableNode(Held{(drawing.SysVar()->*get)()});
            return true;
          },
          [](Drawing& drawing, const resbuf& value, const char*) {
            Held held;
            // The type must match exactly. A whole number in a kShortValue node is refused, and so
            // is a kLongValue node for a real variable. `held` has no value before
            // `qvReadVariable` succeeds, so the setter may run only after both tests.
            if (value.type != (isReal ? kRealValue : kLongValue) || !qvReadVariable(value, held))
              return false;
            (drawing.SysVar()->*set)(static_cast<Value>(held));
            return true;
          }};
}

// A variable that says which layer, linetype or text style is current. Here it goes by the record's name.
template <auto table, auto get, auto set>
constexpr SpecialVariable currentRecord(const char* name) {
  return {name,
          [](Drawing& drawing, resbuf& out) {
            const auto* record = peekAs<KyDbSymbolTableRecord>((drawing.SysVar()->*get)());
            // The node only points to the characters of the name. Without a record `out` stays as
            // it was.
            if (record) out = qvVariableNode(record->name().c_str());
            return record != nullptr;
          },
          [](Drawing& drawing, const resbuf& value, const char*) {
            // The table comes from the same drawing, so the id that is stored below can't belong
            // to another one.
            const auto* records = peekAs<KyDbSymbolTable>(drawing.ids().*table);
            KyDbObjectId record;
            // `value.string` has a meaning in a text node only, so the type is tested before the
            // lookup reads it.
            if (!records || value.type != kTextValue) return false;
            // The record must exist already. An unknown name creates nothing and leaves the
            // current record in place.
            if (records->getAt(value.value.string, record) != Kyad::eOk) return false;
            (drawing.SysVar()->*set)(record);
            return true;
          }};
}

bool getLayout(Drawing& drawing, resbuf& out) {
  const auto* layout = peekAs<KyDbLayout>(drawing.SysVar()->GetCurLayoutId());
  // This name comes from the layout itself, while `setLayout` looks for a key of the dictionary. A
  // name read here can be set again only as long as the two agree.
  if (layout) out = qvVariableNode(layout->getLayoutImp()->name.c_str());
  return layout != nullptr;
}

bool setLayout(Drawing& drawing, const resbuf& value, const char*) {
  const auto* layouts = peekAs<KyDbDictionary>(drawing.ids().layouts);
  KyDbObjectId layout;
  if (!layouts || value.type != kTextValue) return false;
  if (layouts->getAt(value.value.string, layout) != Kyad::eOk) return false;
  drawing.SysVar()->SetCurLayoutId(layout);
  return true;
}

// A variable that the current viewport keeps. It reads as zero when there is no viewport.
template <class Value, const char* const& name>
constexpr SpecialVariable drawingAid() {
  return {name,
          [](Drawing& drawing, resbuf& out) {
            // The answer of `GetSysVar` isn't looked at, so the value must start as zero for the
            // case that nothing is written to it.
            Value value{};
            drawing.SysVar()->GetSysVar(name, value);
            if constexpr (std::is_same_v<Value, bool>) {
              out = qvVariableNode(value);
            } else {
              out = pointNode(value);
            }
            return true;
          },
          [](Drawing& drawing, const resbuf& value, const char*) {
            // No type is tested here: the node goes on as it is, and the answer of `SetSysVar`
            // counts.
            return drawing.SysVar()->SetSysVar(name, value);
          }};
}

bool getColor(Drawing& drawing, resbuf& out) {
  // This is the colour as a whole, not its index, so it corresponds to the kLongValue form of
  // `setColor`.
  out = qvVariableNode(static_cast<int32_t>(drawing.SysVar()->GetCurColor().color()));
  return true;
}

// The colour comes as a whole, in a node of the type kLongValue, or as an index, in one of the type
// kShortValue.
bool setColor(Drawing& drawing, const resbuf& value, const char*) {
  KyCmColor color;
  // Only the node's type tells the two forms apart: a 1 in a kShortValue node is the index 1, but
  // in a kLongValue node it is a whole colour.
  if (value.type == kLongValue) {
    color.setColor(value.value.longValue);
  } else if (value.type == kShortValue) {
    color.setColorIndex(value.value.shortValue);
  } else {
    return false;
  }
  drawing.SysVar()->SetCurColor(color);
  return true;
}

bool getLineWeight(Drawing& drawing, resbuf& out) {
  out = qvVariableNode(int32_t{drawing.SysVar()->GetLineWeight()});
  return true;
}

bool setLineWeight(Drawing& drawing, const resbuf& value, const char*) {
  // The cast below would take any number, so `isLineWeight` has to keep out those that are no line
  // weight. The type comes first, because `longValue` counts only in a kLongValue node.
  if (value.type != kLongValue || !KyDb::isLineWeight(value.value.longValue)) return false;
  drawing.SysVar()->SetLineWeight(static_cast<KyDb::LineWeight>(value.value.longValue));
  return true;
}

bool getInsertionBase(Drawing& drawing, resbuf& out) {
  out = pointNode(drawing.SysVar()->GetINSBASE());
  return true;
}

bool setInsertionBase(Drawing& drawing, const resbuf& value, const char*) {
  KyGePoint3d point;
  // A point of two coordinates is accepted too, though reading always answers kPointValue.
  if ((value.type != kPoint2dValue && value.type != kPointValue) || !qvReadVariable(value, point))
    return false;
  drawing.SysVar()->SetINSBASE(point);
  return true;
}

using Ids = Drawing::FixedIds;

// An entry here takes precedence over a named value in `SysVar()`, since both entry points search
// this table first.
constexpr SpecialVariable kSpecialVariables[] = {
    setting<&Variables::celtscale, &Variables::setCeltscale>(Variables::kCELTSCALE),
    setting<&Variables::GetLTSCALE, &Variables::SetLTSCALE>(Variables::kLTSCALE),
    {Variables::kCELWEIGHT, getLineWeight, setLineWeight},
    setting<&Variables::GetOSmode, &Variables::SetOSmode>(Variables::kOSMODE),
    currentRecord<&Ids::linetypeTable, &Variables::GetCurLineTypeId, &Variables::SetCurLineTypeId>(
        Variables::kCELTYPE),
    currentRecord<&Ids::layerTable, &Variables::GetCurLayerId, &Variables::SetCurLayerId>(Variables::kCLAYER),
    currentRecord<&Ids::textStyleTable, &Variables::GetCurTextStyleId, &Variables::SetCurTextStyleId>(
        Variables::kTEXTSTYLE),
    drawingAid<bool, Variables::kGRIDMODE>(),
    drawingAid<bool, Variables::kSNAPMODE>(),
    drawingAid<KyGePoint3d, Variables::kGRIDUNIT>(),
    drawingAid<KyGePoint3d, Variables::kSNAPUNIT>(),
    {Variables::kCLAYOUTNAME, getLayout, setLayout},
    {Variables::kCECOLOR, getColor, setColor},
    {Variables::kINSBASE, getInsertionBase, setInsertionBase},
};

// Expects a folded name, as both callers pass it.
const SpecialVariable* findSpecial(const QvStringA& name) {
  const auto* found = std::find_if(std::begin(kSpecialVariables), std::end(kSpecialVariables),
                                   [&](const SpecialVariable& variable) { return name == variable.name; });
  return found != std::end(kSpecialVariables) ? found : nullptr;
}

// The parts of the drawing, or of the working one when it is null. Null when there is no working drawing.
Drawing* drawingOf(KyDbDatabase* database) {
  if (!database) database = Qv::kydbCurDwg();
  return database ? database->GetInteriorData() : nullptr;
}

}  // namespace

int CQvSysVar::kyedGetVar(const char* name, resbuf* out, KyDbDatabase* database) {
  if (!out) return kBufferError;
  *out = {};
  // The reset above releases nothing and comes before the first lookup, so an unknown name leaves
  // an empty kShortValue node instead of the caller's old content.
  out->type = kShortValue;
  Drawing* drawing = drawingOf(database);
  if (!drawing) return kBufferError;

  const QvStringA capitals = foldDrawingText(name);
  const SpecialVariable* special = findSpecial(capitals);
  if (!special) {
    const resbuf* value = drawing->SysVar()->GetSysVar(capitals);
    return value && Qv::SetResBufNode(value, out) ? RTNORM : kBufferError;
  }
  // The getter may put borrowed text into this node, so it is never released here. The caller gets
  // the value only through `SetResBufNode`.
  resbuf value{};
  return special->get(*drawing, value) && Qv::SetResBufNode(&value, out) ? RTNORM : kBufferError;
}

int CQvSysVar::kyedSetVar(const char* name, const resbuf* value, KyDbDatabase* database) {
  Drawing* drawing = drawingOf(database);
  if (!value || !drawing) return kBufferError;
  const QvStringA capitals = foldDrawingText(name);
  const SpecialVariable* special = findSpecial(capitals);
  const bool isSet = special ? special->set(*drawing, *value, special->name)
                             : drawing->SysVar()->SetSysVar(capitals, *value);
  return isSet ? RTNORM : kBufferError;
}
