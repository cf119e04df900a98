#include "database/drawing/sys_var_undo.h"

#include <algorithm>
#include <utility>

#include "database/drawing/database.h"
#include "database/drawing/system_variables.h"
#include "database/drawing/variable_access.h"

namespace {

using Variables = QvDabebaseSystemVariable;

// Whether undo leaves the variable alone. These three only say where the pointer was.
bool isNeverUndone(const QvStringA& name) {
  const auto neverUndone = {Variables::kLASTPOINT, Variables::kGETPOINTESTATUS, Variables::kLASTMOVEPOINT};
  return std::find(neverUndone.begin(), neverUndone.end(), foldDrawingText(name)) != neverUndone.end();
}

// The variables that say which layer, linetype and text style are current. Undo keeps them by id and not by
// name: by then another record may have the name, or none.
struct CurrentRecord {
  const char* name;
  KyDbObjectId (Variables::*get)() const;
  void (Variables::*set)(KyDbObjectId);
};
constexpr CurrentRecord kCurrentRecords[] = {
    {Variables::kCLAYER, &Variables::GetCurLayerId, &Variables::SetCurLayerId},
    {Variables::kCELTYPE, &Variables::GetCurLineTypeId, &Variables::SetCurLineTypeId},
    {Variables::kTEXTSTYLE, &Variables::GetCurTextStyleId, &Variables::SetCurTextStyleId},
};

const CurrentRecord* findCurrentRecord(const QvStringA& name) {
  const auto* found = std::find_if(std::begin(kCurrentRecords), std::end(kCurrentRecords),
                                   [&name](const CurrentRecord& record) { return name == record.name; });
  return found != std::end(kCurrentRecords) ? found : nullptr;
}

// The value as a chain of nodes; null when there is no such variable.
QvResbufChain getValue(KyDbDatabase& database, const QvStringA& name) {
  if (const CurrentRecord* record = findCurrentRecord(name)) {
    return QvResbufChain(qvCopyNode(qvVariableNode((database.GetInteriorData()->SysVar()->*record->get)())));
  }
  if (name == Variables::kCECOLOR) {
    // `kyedGetVar` would leave out the alpha, so that is a second node.
    const KyCmColor color = database.cecolor();
    return QvResbufChain(Qv::kyutBuildList(kLongValue, color.color(), kLongValue, int32_t{color.getN()}, 0));
  }
  QvResbufChain value(Qv::kyutNewRb(kLongValue));
  return Qv::kyedGetVar(name.c_str(), value.get(), &database) == RTNORM ? std::move(value) : nullptr;
}

void setValue(KyDbDatabase& database, const QvStringA& name, const resbuf& value) {
  if (const CurrentRecord* record = findCurrentRecord(name)) {
    KyDbObjectId id;
    qvReadVariable(value, id);
    (database.GetInteriorData()->SysVar()->*record->set)(id);
  } else if (name == Variables::kCECOLOR) {
    KyCmColor color;
    color.setColor(value.value.longValue);
    color.setN(value.next->value.longValue);
    database.setCecolor(color);
  } else {
    Qv::kyedSetVar(name.c_str(), &value, &database);
  }
}

// A snapshot of the variable's present value; empty when there is no such variable.
QvFiledValues presentValue(KyDbDatabase& database, const QvStringA& name) {
  QvResbufChain value = getValue(database, name);
  if (!value) return {};
  QvExtendedData variable;
  variable.emplace(name, std::move(value));
  KyDbUndoFiler filer;
  filer.writeXdata(variable);
  return filer.releaseValues();
}

}  // namespace

void KyDbSysVarUndoObject::keepValue(KyDbDatabase& database, const QvStringA& name) {
  KyDbDatabaseImp& drawing = *database.GetInteriorData();
  if (!drawing.IsEnableUndo() || isNeverUndone(name)) return;
  QvFiledValues value = presentValue(database, name);
  if (!value.isEmpty()) drawing.recorder().edited(drawing.sysVarUndoObjectId(), std::move(value));
}

QvFiledValues KyDbSysVarUndoObject::exchangeValue(KyDbDatabase& database, QvFiledValues snapshot) {
  QvExtendedData variable;
  KyDbUndoFiler(std::move(snapshot)).readXdata(variable);
  if (variable.empty()) return {};
  const auto& [name, value] = *variable.begin();
  QvFiledValues present = presentValue(database, name);
  setValue(database, name, *value);
  // The matrix is kept in sixteen variables, and only a change of UCS00 makes it follow by itself.
  if (name.bytes().starts_with("UCS")) database.GetInteriorData()->SysVar()->synchUcsMatrix();
  return present;
}
