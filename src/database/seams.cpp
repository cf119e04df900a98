#include "database/seams.h"

#include "database/id_list.h"
#include "database/memory_filer.h"

namespace {

// Knows what belongs to the layout's view, but shows nothing.
class HiddenLayoutViewport : public QvLayoutViewportComponent {
 public:
  HiddenLayoutViewport(KyDbObjectId viewRecord, KyDbObjectId layoutBackground, KyDbObjectId dwgBackground)
      : viewRecord_(viewRecord), layoutBackground_(layoutBackground), dwgBackground_(dwgBackground) {}
  KyDbObjectId ActiveViewRecordId() const override { return viewRecord_; }
  KyDbObjectId LayoutBackgroundId() const override { return layoutBackground_; }
  KyDbObjectId DwgBackgroundId() const override { return dwgBackground_; }

 private:
  KyDbObjectId viewRecord_, layoutBackground_, dwgBackground_;
};

CoreSeams makeDefaults() {
  return {
      .makeRecorder = [](KyDbDatabase&, bool) { return std::make_unique<ChangeRecorder>(); },
      .makeShare = [](KyDbDatabase&) { return std::make_unique<ChangeShare>(); },
      .makeLayoutViewport =
          [](KyDbLayoutImp&, KyDbObjectId viewRecord, KyDbObjectId layoutBackground,
             KyDbObjectId dwgBackground) {
            return std::make_unique<HiddenLayoutViewport>(viewRecord, layoutBackground, dwgBackground);
          },
      .display = new EntityDisplay,
      .working = new WorkingDrawing,
      .referenced = new ReferencedDrawings,
      .fonts = new ShapeFonts,
      .geometry = new EntityGeometry,
      .files = new FileModules,
  };
}

}  // namespace

void ChangeRecorder::goneForGood(QvIdRecord* record, const KyDbHandle&, KyDbObjectId, QvFiledValues,
                                 const KyRxClass*) {
  QvIdRecordStore::release(record);
}

// Never destroyed: objects that scripts hold go later than everything else.
CoreSeams& coreSeams() {
  static CoreSeams& seams = *new CoreSeams(makeDefaults());
  return seams;
}
