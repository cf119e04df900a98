#pragma once

#include <vector>

#include "database/tables/symbol_table.h"
#include "foundation/scoped.h"

class KyDbAbstractViewTable;
class QvLayoutViewportComponent;

struct KyGiViewportTraits {
  enum DefaultLightingType : int32_t {};  // only stored
};

// The values of a view, in the order in which they are filed:
//
//   VALUE(type, member of `QvFields`, getter, setter, first value)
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
  enum RenderMode : int32_t {};  // only stored
  using DefaultLightingType = KyGiViewportTraits::DefaultLightingType;
  // What replaced a view to which one can go back. The engine itself knows only changes of the record.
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

  KyDbObjectId layout;                // the layout whose display shows this view
  bool isUpDisplay = false;           // the display shows the view when the record is closed
  bool isAutoRegenWhenClose = true;   // it may then draw everything anew, where the zoom needs that
  bool checksCurrentViewport = true;  // it does so only for the drawing's current viewport
  bool recordsPreviousViews = true;
  bool isSavePrvDataing = false;  // changes don't leave a previous view at the moment

  void fields(QvFields& f) override;
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) { return QvFields::read(*filer, *this); }
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const { return QvFields::write(*filer, *this); }

  void SetIsAutoRegenWhenClose(bool on) { isAutoRegenWhenClose = on; }
  void SetIsUpDisplay(bool show) { isUpDisplay = show; }
  void SetLayoutViewport(const QvLayoutViewportComponent* component);
  bool IsSavePrvDataing() const { return isSavePrvDataing; }

  // The display of the layout that shows this view; null when there is none.
  void* GetDisplayHandle() const;
  // Shows the view in its display. eUnsupported when there is nothing to show, or no window.
  Kyad::ErrorStatus UpDisplay();

  // Adds the present view to the previous ones, of which eleven are kept. When the last one was added with
  // the same type, nothing is added, unless `force` is set.
  bool PushData(PrvDisplayDataType type, bool force);
  // Takes back the last previous view. False, and the outputs untouched, when there is none.
  bool PopData(KyGePoint2d& center, double& width, double& height, double& twist);
  // All changes between these two calls together leave one previous view.
  bool BeginSavePrvData(PrvDisplayDataType type, bool force);
  void EndSavePrvData() { isSavePrvDataing = false; }

  // The following functions do nothing for an id that is no view record.

  // Goes back to the previous view.
  static void PrvView(KyDbObjectId record);
  static void RecordPrvViweData(KyDbObjectId record, bool on);
  // Tells the record what its display shows. That doesn't count as a change of the drawing, and can't be
  // undone.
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
  // Whether the display shows the view when the record is closed. Works without an open for write.
  void setIsUpDisplay(bool show) { getAbstractViewTableRecordImp()->isUpDisplay = show; }

  // Make the present view a previous one. `openedForModify` is called before the first change after each
  // open. Nothing in the engine calls `unappended`.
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

// While it lives, a view record is shown on its close even if it isn't the drawing's current viewport.
class CNoCheckViewportWhenUpDisplayForKyDbAbstractViewTableRecord {
 public:
  explicit CNoCheckViewportWhenUpDisplayForKyDbAbstractViewTableRecord(KyDbAbstractViewTableRecordImp* record)
      : check_(record->checksCurrentViewport, false) {}

 private:
  Scoped<bool> check_;
};

// A mark for outside modules that follow the closing of view records: while it lives, they should not. The
// engine itself goes by `CNoAutoUpdateGraphicsManager`.
class CTempDisableKyDbAbstractViewTableRecordCloseEvent {
 public:
  static bool IsDisable() { return isDisabled_; }

 private:
  static inline bool isDisabled_ = false;
  Scoped<bool> disable_{isDisabled_, true};
};
