#pragma once

#include "database/objects/object.h"

struct KyDbXrecordImp : KyDbObjectImp {
  QvResbufChain data;
};

// A chain of values that a program keeps in the drawing, under a key of some dictionary.
class KyDbXrecord : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbXrecord)
  KyDbXrecord();

  // `chain` becomes a copy, which the caller releases; null when the record holds nothing.
  Kyad::ErrorStatus rbChain(resbuf** chain, KyDbDatabase* = nullptr) const;
  // The record keeps a copy of the chain.
  Kyad::ErrorStatus setFromRbChain(const resbuf& chain, KyDbDatabase* = nullptr);
  // The chain itself, which stays the record's.
  const resbuf* GetInnerData() const { return getKyDbXrecordImp()->data.get(); }
  // The record owns the chain from then on.
  void SetInnerData(resbuf* chain);

  // File the chain for undo only. A copy of an xrecord is empty, and drawing files store the chain apart from
  // the fields.
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;

  KyDbXrecordImp* getKyDbXrecordImp() const { return static_cast<KyDbXrecordImp*>(imp()); }
};
