#include "database/sys_var_undo.h"

#include <algorithm>
#include <utility>

#include "database/database.h"
#include "database/system_variables.h"
#include "database/variable_access.h"

namespace {

using Variables = QvDabebaseSystemVariable;

// They follow the pointer.
bool isNeverUndone(const QvStringA& name) {
  const auto neverUndone = {Variables::kLASTPOINT, Variables::kGETPOINTESTATUS, Variables::kLASTMOVEPOINT};
  return std::find(neverUndone.begin(), neverUndone.end(), foldDrawingText(name)) != neverUndone.end();
}

// Empty when there is no such variable.
QvFiledValues presentValue(KyDbDatabase& database, const QvStringA& name) {
  QvResbufChain value(Qv::kyutNewRb(RTLONG));
  if (Qv::kyedGetVar(name.c_str(), value.get(), &database) != RTNORM) return {};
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
  if (!value.isEmpty()) drawing.recorder().edited(drawing.ids().sysVarUndo, std::move(value));
}

QvFiledValues KyDbSysVarUndoObject::exchangeValue(KyDbDatabase& database, QvFiledValues snapshot) {
  QvExtendedData variable;
  KyDbUndoFiler(std::move(snapshot)).readXdata(variable);
  if (variable.empty()) return {};
  const auto& [name, value] = *variable.begin();
  QvFiledValues present = presentValue(database, name);
  Qv::kyedSetVar(name.c_str(), value.get(), &database);
  // Only the first of the sixteen makes the matrix follow.
  if (name.bytes().starts_with("UCS")) database.GetInteriorData()->SysVar()->synchUcsMatrix();
  return present;
}
