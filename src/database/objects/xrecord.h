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

  // A copy that the caller releases; null when the record holds nothing.
  Kyad::ErrorStatus rbChain(resbuf** chain, KyDbDatabase* = nullptr) const;
  // Takes a copy.
  Kyad::ErrorStatus setFromRbChain(const resbuf& chain, KyDbDatabase* = nullptr);
  // The chain itself, which stays the record's.
  const resbuf* GetInnerData() const { return getKyDbXrecordImp()->data.get(); }
  // Takes the chain over.
  void SetInnerData(resbuf* chain);

  // The data is known to undo alone: copies are empty, and files keep the chain apart.
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;

  KyDbXrecordImp* getKyDbXrecordImp() const { return static_cast<KyDbXrecordImp*>(imp()); }
};
