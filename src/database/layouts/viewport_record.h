#pragma once

#include "database/layouts/view_record.h"

// VALUE(type, kind in a filer, getter, setter, first value)
#define KY_VIEWPORT_VALUES(VALUE)                                                     \
  VALUE(KyGePoint2d, Point2d, lowerLeftCorner, setLowerLeftCorner, {})                \
  VALUE(KyGePoint2d, Point2d, upperRightCorner, setUpperRightCorner, {})              \
  VALUE(KyGePoint2d, Point2d, gridIncrements, setGridIncrements, KyGePoint2d(10, 10)) \
  VALUE(KyGePoint2d, Point2d, snapBase, setSnapBase, {})                              \
  VALUE(KyGePoint2d, Point2d, snapIncrements, setSnapIncrements, KyGePoint2d(10, 10)) \
  VALUE(double, Real, snapAngle, setSnapAngle, 0)                                     \
  VALUE(uint16_t, UInt16, circleSides, setCircleSides, 1000)                          \
  VALUE(int16_t, Int16, snapPair, setSnapPair, 0)                                     \
  VALUE(int16_t, Int16, gridMajor, setGridMajor, 5)                                   \
  VALUE(bool, Bool, ucsFollowMode, setUcsFollowMode, false)                           \
  VALUE(bool, Bool, fastZoomsEnabled, setFastZoomsEnabled, true)                      \
  VALUE(bool, Bool, iconEnabled, setIconEnabled, true)                                \
  VALUE(bool, Bool, iconAtOrigin, setIconAtOrigin, true)                              \
  VALUE(bool, Bool, gridEnabled, setGridEnabled, false)                               \
  VALUE(bool, Bool, snapEnabled, setSnapEnabled, false)                               \
  VALUE(bool, Bool, isometricSnapEnabled, setIsometricSnapEnabled, false)             \
  VALUE(bool, Bool, isUcsSavedWithViewport, setUcsPerViewport, false)                 \
  VALUE(bool, Bool, isGridBoundToLimits, setGridBoundToLimits, true)                  \
  VALUE(bool, Bool, isGridAdaptive, setGridAdaptive, true)                            \
  VALUE(bool, Bool, isGridSubdivisionRestricted, setGridSubdivisionRestricted, false) \
  VALUE(bool, Bool, isGridFollow, setGridFollow, false)

struct KyDbViewportTableRecordImp : KyDbAbstractViewTableRecordImp {
#define KY_VIEWPORT_VALUE(Type, Kind, getter, setter, first) Type getter = first;
  KY_VIEWPORT_VALUES(KY_VIEWPORT_VALUE)
#undef KY_VIEWPORT_VALUE

  // The view. The rest is known to undo alone: copies and files have the first values.
  void fields(QvFields& f) override;
};

// A view with the drawing aids that belong to it: snap, grid and the icon of the coordinate system.
class KyDbViewportTableRecord : public KyDbAbstractViewTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbViewportTableRecord)
  using Table = KyDbViewportTable;
  KyDbViewportTableRecord();

  // KyGePoint2d gridIncrements() const, Kyad::ErrorStatus setGridIncrements(const KyGePoint2d&), and so on.
  // No value is checked.
#define KY_VIEWPORT_VALUE(Type, Kind, getter, setter, first)          \
  Type getter() const { return getViewportTableRecordImp()->getter; } \
  Kyad::ErrorStatus setter(const Type& value) { return store(getViewportTableRecordImp()->getter, value); }
  KY_VIEWPORT_VALUES(KY_VIEWPORT_VALUE)
#undef KY_VIEWPORT_VALUE

  KyDbViewportTableRecordImp* getViewportTableRecordImp() const {
    return static_cast<KyDbViewportTableRecordImp*>(imp());
  }
};

class KyDbViewportTable : public KyDbAbstractViewTable {
 public:
  KY_RUNTIME_CLASS(KyDbViewportTable)
};
using KyDbViewportTableIterator = KyDbSymbolTableIterator;

namespace Qv {

// Without an open, for looking only.
KyDbViewportTableRecord* FastGetCurrentViewportRecord(KyDbDatabase* database);

}  // namespace Qv
