#pragma once

#include "database/layout.h"

class QvDocArx;

// Shows one layout in the document of its drawing. The display belongs to that document, and there is none
// before the drawing has one.
class QvLayoutViewport final : public QvLayoutViewportComponent {
 public:
  QvLayoutViewport(const KyDbLayoutImp& layout, KyDbObjectId viewRecord, KyDbObjectId layoutBackground,
                   KyDbObjectId dwgBackground)
      : layout_(layout),
        viewRecord_(viewRecord),
        layoutBackground_(layoutBackground),
        dwgBackground_(dwgBackground) {}
  ~QvLayoutViewport() override { ClearDisplayHandle(); }

  void CreateDisplayHandle() override;
  void ClearDisplayHandle() override;
  void ReCreateDisplayHandle() override;
  void* DisplayHandle() const override;
  KyDbObjectId ActiveViewRecordId() const override { return viewRecord_; }
  KyDbObjectId LayoutBackgroundId() const override { return layoutBackground_; }
  KyDbObjectId DwgBackgroundId() const override { return dwgBackground_; }
  KyDbObjectId getBlockTableRecordId() const override { return layout_.blockTableRecordId; }
  KyDbObjectId GeLayoutId() const override { return layout_.GeLayoutId(); }

 private:
  QvDocArx* document() const;

  const KyDbLayoutImp& layout_;
  const KyDbObjectId viewRecord_, layoutBackground_, dwgBackground_;
};
