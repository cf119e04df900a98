#include "database/seams.h"

#include "database/id_list.h"
#include "database/layout.h"
#include "database/memory_filer.h"

namespace {

// Knows what belongs to the layout's view, but shows nothing.
class HiddenLayoutViewport : public QvLayoutViewportComponent {
 public:
  HiddenLayoutViewport(const KyDbLayoutImp& layout, KyDbObjectId viewRecord, KyDbObjectId layoutBackground,
                       KyDbObjectId dwgBackground)
      : layout_(layout),
        viewRecord_(viewRecord),
        layoutBackground_(layoutBackground),
        dwgBackground_(dwgBackground) {}
  KyDbObjectId ActiveViewRecordId() const override { return viewRecord_; }
  KyDbObjectId LayoutBackgroundId() const override { return layoutBackground_; }
  KyDbObjectId DwgBackgroundId() const override { return dwgBackground_; }
  KyDbObjectId getBlockTableRecordId() const override { return layout_.blockTableRecordId; }
  KyDbObjectId GeLayoutId() const override { return layout_.GeLayoutId(); }

 private:
  const KyDbLayoutImp& layout_;  // which owns this
  KyDbObjectId viewRecord_, layoutBackground_, dwgBackground_;
};

// One for the process, which stays when a later room puts its own in place.
template <class Seam>
Seam* theDefault() {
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
            return std::make_unique<HiddenLayoutViewport>(layout, viewRecord, layoutBackground,
                                                          dwgBackground);
          },
      .display = theDefault<EntityDisplay>(),
      .working = theDefault<WorkingDrawing>(),
      .referenced = theDefault<ReferencedDrawings>(),
      .fonts = theDefault<ShapeFonts>(),
      .geometry = theDefault<EntityGeometry>(),
      .files = theDefault<FileModules>(),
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
