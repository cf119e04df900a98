#include "database/drawing/seams.h"

#include "database/ids/id_list.h"
#include "database/layouts/layout.h"
#include "database/values/memory_filer.h"

namespace {

// The object that works until a later room puts its own in place.
template <class Seam>
Seam* theDefault() {
  // Each `Seam` type has its own static, made at the first call.
  static Seam* const seam = new Seam;
  return seam;
}

CoreSeams makeDefaults() {
  return {
      .makeRecorder = [](KyDbDatabase&, bool) { return std::make_unique<ChangeRecorder>(); },
      .makeShare = [](KyDbDatabase&) { return std::make_unique<ChangeShare>(); },
      .makeLayoutViewport =
          [](KyDbLayoutImp& layout, KyDbObjectId viewRecord, KyDbObjectId layoutBackground,
             KyDbObjectId dwgBackground) {
            return std::make_unique<QvUndisplayedViewport>(layout, viewRecord, layoutBackground,
                                                           dwgBackground);
          },
      .display = theDefault<EntityDisplay>(),
      .working = theDefault<WorkingDrawing>(),
      .geometry = theDefault<EntityGeometry>(),
      .files = theDefault<FileModules>(),
  };
}

}  // namespace

void ChangeRecorder::goneForGood(QvIdRecord* record, const KyDbHandle&, KyDbObjectId, QvFiledValues,
                                 const KyRxClass*) {
  // Nothing here keeps the snapshot, so the record isn't needed for a return of the object.
  QvIdRecordStore::release(record);
}

// Never destroyed: objects that scripts hold go later than everything else.
CoreSeams& coreSeams() {
  static CoreSeams& seams = *new CoreSeams(makeDefaults());
  return seams;
}
