#pragma once

#include "database/layouts/view_record.h"

// The values that a viewport has beside its view:
//
//   VALUE(type, member of `QvFields`, getter, setter, first value)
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

  // Files the view, and for undo also the other values. In copies and files these have their first values.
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

// The current viewport's record, for looking only, without an open. Null when there is none.
KyDbViewportTableRecord* FastGetCurrentViewportRecord(KyDbDatabase* database);

}  // namespace Qv
