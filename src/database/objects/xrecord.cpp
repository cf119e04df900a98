/*
 * Keeps a chain of values in a record and hands it out or takes it in, by copy through the
 * `RbChain` methods and by ownership through `SetInnerData`. The filing methods add the chain to
 * the fields of the base for an undo filer alone.
 */
#include "database/objects/xrecord.h"

KyDbXrecord::KyDbXrecord() : KyDbObject(std::make_unique<KyDbXrecordImp>()) {}

Kyad::ErrorStatus KyDbXrecord::rbChain(resbuf** chain, KyDbDatabase*) const {
  *chain = Qv::DuplicateResBuf(GetInnerData());
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbXrecord::setFromRbChain(const resbuf& chain, KyDbDatabase*) {
  // Going through `SetInnerData` brings the check for write access with it.
  SetInnerData(Qv::DuplicateResBuf(&chain));
  return Kyad::eOk;
}

void KyDbXrecord::SetInnerData(resbuf* chain) {
  assertWriteEnabled();
  // The record's own chain may be passed in again; a reset to it could release the very chain that
  // is to stay.
  if (chain != GetInnerData()) getKyDbXrecordImp()->data.reset(chain);
}

// For undo the chain is filed as if it were extended data of an application without a name.

Kyad::ErrorStatus KyDbXrecord::dwgInFields(KyDbDwgFiler* filer) {
  const Kyad::ErrorStatus status = KyDbObject::dwgInFields(filer);
  if (status != Kyad::eOk || filer->filerType() != KyDb::kUndoFiler) return status;
  QvExtendedData data;
  const Kyad::ErrorStatus read = filer->readXdata(data);
  getKyDbXrecordImp()->data = std::move(data[""]);
  return read;
}

Kyad::ErrorStatus KyDbXrecord::dwgOutFields(KyDbDwgFiler* filer) const {
  const Kyad::ErrorStatus status = KyDbObject::dwgOutFields(filer);
  if (status != Kyad::eOk || filer->filerType() != KyDb::kUndoFiler) return status;
  QvExtendedData data;
  // `data` owns what is put into it, so it gets a duplicate and not the record's chain.
  data[""].reset(Qv::DuplicateResBuf(GetInnerData()));
  return filer->writeXdata(data);
}
