#pragma once

#include <vector>

#include "database/tables/symbol_table.h"
#include "foundation/scoped.h"

class KyDbAbstractViewTable;
class QvLayoutViewportComponent;

struct KyGiViewportTraits {
  enum DefaultLightingType : int32_t {};  // kept as it is given
};

// VALUE(type, kind in a filer, getter, setter, first value), in the order in which views are filed.
#define KY_VIEW_VALUES(VALUE)                                                                     \
  VALUE(double, Real, width, setWidth, 100)                                                       \
  VALUE(double, Real, height, setHeight, 100)                                                     \
  VALUE(KyGePoint2d, Point2d, centerPoint, setCenterPoint, {})                                    \
  VALUE(double, Real, viewTwist, setViewTwist, 0)                                                 \
  VALUE(KyGePoint3d, Point3d, target, setTarget, {})                                              \
  VALUE(KyGeVector3d, Vector3d, viewDirection, setViewDirection, KyGeVector3d::kZAxis)            \
  VALUE(double, Real, lensLength, setLensLength, 50)                                              \
  VALUE(double, Real, frontClipDistance, setFrontClipDistance, 0)                                 \
  VALUE(double, Real, backClipDistance, setBackClipDistance, 0)                                   \
  VALUE(bool, OrZero<&QvFields::Boolean>, perspectiveEnabled, setPerspectiveEnabled, false)       \
  VALUE(bool, OrZero<&QvFields::Boolean>, frontClipEnabled, setFrontClipEnabled, false)           \
  VALUE(bool, OrZero<&QvFields::Boolean>, backClipEnabled, setBackClipEnabled, false)             \
  VALUE(bool, OrZero<&QvFields::Boolean>, frontClipAtEye, setFrontClipAtEye, false)               \
  VALUE(RenderMode, OrZero<&QvFields::Int>, renderMode, setRenderMode, {})                        \
  VALUE(bool, OrZero<&QvFields::Boolean>, isDefaultLightingOn, setDefaultLightingOn, true)        \
  VALUE(DefaultLightingType, OrZero<&QvFields::Int>, defaultLightingType, setDefaultLightingType, \
        DefaultLightingType{1})                                                                   \
  VALUE(double, Real, brightness, setBrightness, 0)                                               \
  VALUE(double, Real, contrast, setContrast, 0)                                                   \
  VALUE(KyCmColor, Color, ambientLightColor, setAmbientLightColor, KyCmColor(255, 0, 0))

struct KyDbAbstractViewTableRecordImp : KyDbSymbolTableRecordImp {
  enum RenderMode : int32_t {};  // kept as it is given
  using DefaultLightingType = KyGiViewportTraits::DefaultLightingType;
  // What made a view that one can go back to; 0 for a change of the record.
  enum PrvDisplayDataType : int32_t { kRecordChanged = 0 };

#define KY_VIEW_VALUE(Type, Kind, getter, setter, first) \
  Type getter() const { return getter##_; }              \
  Kyad::ErrorStatus setter(const Type& value) { return keep(getter##_, value); }
  KY_VIEW_VALUES(KY_VIEW_VALUE)
#undef KY_VIEW_VALUE
  Kyad::ErrorStatus getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const;
  Kyad::ErrorStatus setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis);
  double elevation() const { return elevation_; }
  Kyad::ErrorStatus setElevation(double value) { return keep(elevation_, value); }

  KyDbObjectId layout;                // the one whose display shows this view
  bool isUpDisplay = false;           // the next close shows the view
  bool isAutoRegenWhenClose = true;   // and draws everything anew where the zoom asks for it
  bool checksCurrentViewport = true;  // but only in the drawing's current viewport
  bool recordsPreviousViews = true;
  bool isSavePrvDataing = false;  // a previous view is coming back, or a group of changes counts as one

  void fields(QvFields& f) override;
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) { return QvFields::read(*filer, *this); }
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const { return QvFields::write(*filer, *this); }

  void SetIsAutoRegenWhenClose(bool on) { isAutoRegenWhenClose = on; }
  void SetIsUpDisplay(bool show) { isUpDisplay = show; }
  void SetLayoutViewport(const QvLayoutViewportComponent* component);
  bool IsSavePrvDataing() const { return isSavePrvDataing; }

  // Null without a layout that is displayed.
  void* GetDisplayHandle() const;
  // eUnsupported when there is nothing to show, or nobody who could.
  Kyad::ErrorStatus UpDisplay();

  // The last views before this one, eleven at most. Of several with the same type in a row only the first is
  // kept, unless `force` is set.
  bool PushData(PrvDisplayDataType type, bool force);
  // False, and the outputs untouched, when there is none.
  bool PopData(KyGePoint2d& center, double& width, double& height, double& twist);
  // Changes in between leave one previous view.
  bool BeginSavePrvData(PrvDisplayDataType type, bool force);
  void EndSavePrvData() { isSavePrvDataing = false; }

  // These do nothing for an id that is no view record.

  // Goes back to the previous view.
  static void PrvView(KyDbObjectId record);
  static void RecordPrvViweData(KyDbObjectId record, bool on);
  // Tells the record what its display shows. Neither a change nor undone.
  static void SetData(KyDbObjectId record, double width, double height, const KyGePoint2d& center,
                      const double* twist);

 private:
  struct PreviousView {
    KyGePoint2d center;
    double height, width, twist;
    PrvDisplayDataType type;
  };
  std::vector<PreviousView> previousViews_;
#define KY_VIEW_VALUE(Type, Kind, getter, setter, first) Type getter##_ = first;
  KY_VIEW_VALUES(KY_VIEW_VALUE)
#undef KY_VIEW_VALUE
  KyGePoint3d ucsOrigin_;
  KyGeVector3d ucsXAxis_ = KyGeVector3d::kXAxis, ucsYAxis_ = KyGeVector3d::kYAxis;
  double elevation_ = 0;
};

// Which part of a drawing is seen, and how.
class KyDbAbstractViewTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbAbstractViewTableRecord)
  using Table = KyDbAbstractViewTable;
  using RenderMode = KyDbAbstractViewTableRecordImp::RenderMode;
  using DefaultLightingType = KyDbAbstractViewTableRecordImp::DefaultLightingType;
  KyDbAbstractViewTableRecord();

  // double width() const, Kyad::ErrorStatus setWidth(double), and so on. No value is checked.
#define KY_VIEW_VALUE(Type, Kind, getter, setter, first)                    \
  Type getter() const { return getAbstractViewTableRecordImp()->getter(); } \
  Kyad::ErrorStatus setter(const Type& value) {                             \
    assertWriteEnabled();                                                   \
    return getAbstractViewTableRecordImp()->setter(value);                  \
  }
  KY_VIEW_VALUES(KY_VIEW_VALUE)
#undef KY_VIEW_VALUE
  Kyad::ErrorStatus getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const;
  Kyad::ErrorStatus setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis);
  double elevation() const { return getAbstractViewTableRecordImp()->elevation(); }
  Kyad::ErrorStatus setElevation(double value) {
    assertWriteEnabled();
    return getAbstractViewTableRecordImp()->setElevation(value);
  }
  // Closing the record shows the view. Works without an open for write.
  void setIsUpDisplay(bool show) { getAbstractViewTableRecordImp()->isUpDisplay = show; }

  // Both make its view the previous one. The first comes before the first change of each open.
  virtual void openedForModify(const KyDbObject* object);
  virtual void unappended(const KyDbObject* object) { openedForModify(object); }
  void OnObjectAttributeModiftEvent(uint32_t flags) override;
  void objectClose(const KyDbObject* object) override;

  KyDbAbstractViewTableRecordImp* getAbstractViewTableRecordImp() const {
    return static_cast<KyDbAbstractViewTableRecordImp*>(imp());
  }

 protected:
  explicit KyDbAbstractViewTableRecord(std::unique_ptr<KyDbAbstractViewTableRecordImp> imp);
};

class KyDbAbstractViewTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbAbstractViewTable)
};
using KyDbAbstractViewTableIterator = KyDbSymbolTableIterator;

// The record shows itself when closed even if it isn't the drawing's current viewport.
class CNoCheckViewportWhenUpDisplayForKyDbAbstractViewTableRecord {
 public:
  explicit CNoCheckViewportWhenUpDisplayForKyDbAbstractViewTableRecord(KyDbAbstractViewTableRecordImp* record)
      : check_(record->checksCurrentViewport, false) {}

 private:
  Scoped<bool> check_;
};

// For clients that follow the closing of view records. What the records show is up to
// CNoAutoUpdateGraphicsManager alone.
class CTempDisableKyDbAbstractViewTableRecordCloseEvent {
 public:
  static bool IsDisable() { return isDisabled_; }

 private:
  static inline bool isDisabled_ = false;
  Scoped<bool> disable_{isDisabled_, true};
};
