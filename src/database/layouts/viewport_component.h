#pragma once

#include "database/ids/object_id.h"

struct KyDbLayoutImp;

// How a layout is shown: its viewport record, its two backgrounds, and its display. The layout owns this
// object. The class with a display is in a later room, see `CoreSeams::makeLayoutViewport`.
class QvLayoutViewportComponent {
 public:
  virtual ~QvLayoutViewportComponent() = default;

  virtual void CreateDisplayHandle() = 0;
  virtual void ClearDisplayHandle() = 0;
  virtual void ReCreateDisplayHandle() = 0;
  virtual void* DisplayHandle() const = 0;
  virtual KyDbObjectId ActiveViewRecordId() const = 0;
  virtual KyDbObjectId LayoutBackgroundId() const = 0;
  virtual KyDbObjectId DwgBackgroundId() const = 0;
  virtual KyDbObjectId getBlockTableRecordId() const = 0;
  virtual KyDbObjectId GeLayoutId() const = 0;
};

// The component without a display.
class QvUndisplayedViewport : public QvLayoutViewportComponent {
 public:
  QvUndisplayedViewport(const KyDbLayoutImp& layout, KyDbObjectId viewRecord, KyDbObjectId layoutBackground,
                        KyDbObjectId dwgBackground)
      : layout_(layout),
        viewRecord_(viewRecord),
        layoutBackground_(layoutBackground),
        dwgBackground_(dwgBackground) {}

  void CreateDisplayHandle() override {}
  void ClearDisplayHandle() override {}
  void ReCreateDisplayHandle() override {}
  void* DisplayHandle() const override { return nullptr; }
  KyDbObjectId ActiveViewRecordId() const override { return viewRecord_; }
  KyDbObjectId LayoutBackgroundId() const override { return layoutBackground_; }
  KyDbObjectId DwgBackgroundId() const override { return dwgBackground_; }
  KyDbObjectId getBlockTableRecordId() const override;
  KyDbObjectId GeLayoutId() const override;

 protected:
  const KyDbLayoutImp& layout_;

 private:
  const KyDbObjectId viewRecord_, layoutBackground_, dwgBackground_;
};
