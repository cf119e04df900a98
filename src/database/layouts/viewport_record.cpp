#include "database/layouts/viewport_record.h"

void KyDbViewportTableRecordImp::fields(QvFields& f) {
  KyDbAbstractViewTableRecordImp::fields(f);
  if (f.filer().filerType() != KyDb::kUndoFiler) return;
#define KY_VIEWPORT_VALUE(Type, Kind, getter, setter, first) f.Kind(getter);
  KY_VIEWPORT_VALUES(KY_VIEWPORT_VALUE)
#undef KY_VIEWPORT_VALUE
}

KyDbViewportTableRecord::KyDbViewportTableRecord()
    : KyDbAbstractViewTableRecord(std::make_unique<KyDbViewportTableRecordImp>()) {}

KyDbViewportTableRecord* Qv::FastGetCurrentViewportRecord(KyDbDatabase* database) {
  return peekAs<KyDbViewportTableRecord>(database->getCurrentViewportId());
}
