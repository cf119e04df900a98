/*
 * Writes to a dimension style by group codes and fills in its text style. The setters ask for
 * write access before they hand a value on, since the variables themselves check nothing.
 */
#include "database/tables/dimension_style.h"

KyDbDimStyleTableRecord::KyDbDimStyleTableRecord()
    : KyDbSymbolTableRecord(std::make_unique<KyDbDimStyleTableRecordImp>()) {}

void KyDbDimStyleTableRecord::SetDimVarDouble(int code, double value) {
  assertWriteEnabled();
  variables().SetDimVarDouble(code, value);
}
void KyDbDimStyleTableRecord::SetDimVarInt(int code, int32_t value) {
  assertWriteEnabled();
  variables().SetDimVarInt(code, value);
}
void KyDbDimStyleTableRecord::SetDimVarObjectId(int code, KyDbObjectId value) {
  assertWriteEnabled();
  variables().SetDimVarObjectId(code, value);
}
void KyDbDimStyleTableRecord::SetDimVarString(int code, const QvStringA& value) {
  assertWriteEnabled();
  variables().SetDimVarString(code, value);
}

void KyDbDimStyleTableRecord::ReadSysVar(const KyDbDatabase* database) {
  variables().ReadSysVar(*database->GetInteriorData()->SysVar());
}

void KyDbDimStyleTable::fillDefaults(KyDbSymbolTableRecord& record) const {
  auto* style = KyDbDimStyleTableRecord::cast(&record);
  // Only a null text style is replaced, so one that was chosen stays. `cast` gives null for a
  // record of another class, which is left alone.
  if (style && style->dimtxsty().isNull()) style->setDimtxsty(database()->textstyle());
}
