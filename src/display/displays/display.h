#pragma once

#include <map>
#include <memory>
#include <vector>

#include "database/ids/object_id.h"
#include "display/displays/display_sources.h"
#include "display/frames/view_data.h"
#include "display/units/spatial_index.h"
#include "foundation/kernel_data.h"

class QvDocBase;

// What a display needs to know of the view in which it is shown.
struct QvViewSurface {
  int32_t width, height;       // in pixels
  uint32_t background;         // 0x00BBGGRR
  QvViewBase* view = nullptr;  // only handed on
};

// What one layout, or one block, looks like in a view. It may be stale, so ask `upToDateDisplay` for it.
struct QvDisplayHandle {
  explicit QvDisplayHandle(const QvViewSurface& surface)
      : viewData(surface.width, surface.height, surface.background, surface.view) {}

  QvViewData viewData;
  SpaceData index{viewData};
  QvDisplayState state;
  GraphUnitCounts held;
  Qv::stuLineGraphProperty record;  // written before each primitive
};

// What other rooms do with a display. Coordinates are the drawing's unless they are called logic; an infinite
// one counts as very far. The queries are those of `SpaceData`, and bring nothing up to date.
class QvDisplay {
 public:
  using Unit = SpaceData::stuGraphUnit;
  using Units = SpaceData::Units;
  using GetFlag = SpaceData::GetFlag;

  // The caller owns it until `Release`. Without a view it is 1000 pixels wide and high.
  static QvDisplayHandle* InitDisplay(const QvViewSurface* view);
  static void Release(QvDisplayHandle* display) { delete display; }

  static QvViewBase* TraitsView(QvDisplayHandle* display) {
    return display ? display->viewData.getViewBase() : nullptr;
  }
  static SpaceData* TraitsSearchSpace(QvDisplayHandle* display) { return &display->index; }
  static QvViewData* TraitsViewData(QvDisplayHandle* display) { return &display->viewData; }
  static Qv::stuLineGraphProperty* TraitsTempOpenGLLineGraphProperty(QvDisplayHandle* display) {
    return &display->record;
  }

  static bool ReSetSpaceData(QvDisplayHandle* display) {
    if (display) display->held = {};
    return display && display->index.resetIndex();
  }
  static bool RebuildSearchSpace(QvDisplayHandle* display, const KyGeMatrix2d& matrix) {
    return display && display->index.rebuildByMatrix(matrix);
  }
  // Removes the whole chain of a unit, or marks all of it as highlighted or not. Do nothing for null.
  static bool RemoveSpaceData(Unit* unit, QvDisplayHandle* display);
  static bool SetEntityDisplayDataVirtualFalg(Unit* unit, bool isVirtual);

  // With `useViewAngle`, the view's angle takes the place of one that is 0.
  static std::unique_ptr<SpaceDataForGet> GetFastSelectData(double x0, double y0, double x1, double y1,
                                                            QvDisplayHandle* display, GetFlag kind,
                                                            bool useViewAngle, uint32_t kindFilter = 0,
                                                            double angle = 0);
  // The rectangle is cut to whole logic units.
  static std::unique_ptr<SpaceDataForGet> GetSubEntityData(double x0, double y0, double x1, double y1,
                                                           QvDisplayHandle* display, GetFlag kind,
                                                           bool useViewAngle, uint32_t kindFilter);
  // One unit for each entity that an open fence meets.
  static std::unique_ptr<SpaceDataForGet> GetFenceSelectData(std::span<const KyGePoint2d> fence,
                                                             QvDisplayHandle* display);
  // Appends the entities, and answers whether the list holds any.
  static bool GetFastSelect(std::vector<KyDbObjectId>& ids, double x0, double y0, double x1, double y1,
                            QvDisplayHandle* display, GetFlag kind, bool useViewAngle);
  static bool GetFastSelectDataForFastExitWhenMessage(double x0, double y0, double x1, double y1,
                                                      QvDisplayHandle* display, GetFlag kind,
                                                      const SpaceData::ExitCheck& exit,
                                                      const SpaceData::HitCallback& hit, bool wholeEntity,
                                                      uint32_t kindFilter);
  // In a square around the point. A tolerance that isn't positive is ten pixels.
  static bool GetDataFromPointForFastExitWhenMessage(double x, double y, QvDisplayHandle* display,
                                                     const SpaceData::ExitCheck& exit,
                                                     const SpaceData::HitCallback& hit, double tolerance,
                                                     bool wholeEntity, uint32_t kindFilter, GetFlag kind);
  // Wants the smaller coordinates first.
  static bool GetFastSelectData_ForStaticObject(double x0, double y0, double x1, double y1,
                                                QvDisplayHandle* display, const SpaceData::HitCallback& hit,
                                                bool newStamp);
  static bool IsAllInRect(double x0, double y0, double x1, double y1, QvDisplayHandle* display,
                          QvWindowsSelectResult* result, double angle);
  static bool IsAllFenceSelect(const KyGeMatrix2d& matrix, const KyArray<KyGePoint3d>& fence,
                               QvDisplayHandle* display);

  // The units of the logic square. It holds no static objects, so their list stays as it is.
  static bool GetAllDisplayDataAndVirtual(Units& units, Units& virtualUnits, Units& staticObjects,
                                          QvDisplayHandle* display);
  // The units that are seen. The static objects are added only when more than the logic square is seen.
  static bool GetDisplayDataAndVirtual(Units& units, Units& virtualUnits, Units& staticObjects,
                                       QvDisplayHandle* display);
  // The units between two logic points.
  static bool GetDisplayDataAndVirtual(const KyGePoint3d& min, const KyGePoint3d& max, Units& units,
                                       Units& virtualUnits, QvDisplayHandle* display);
  static bool GetAllStaticObjectDisplayData(Units& staticObjects, QvDisplayHandle* display);

  // Show one frame, for which a stale display of the current layout is drawn first. False for a document
  // whose view has nothing to render with. Defined in view/rendering/frame.cpp.
  static bool UpdateDisplay(QvDocBase* document, QvDisplayHandle* display, const qv_cocos2d::Mat4& view,
                            const qv_cocos2d::Mat4& projection, bool fullRedraw);
  static bool UpdateDynmicDrawDisplay(QvDocBase* document, QvDisplayHandle* display, bool flag);
  // No renderer holds anything that these would have to tell.
  static bool UpdateEmptyDisplay(QvDocBase*) { return true; }
  static void invalidVboVaoEbo(QvDocBase*, QvDisplayHandle*) {}
  static void rendererRecreated(QvDocBase*) {}
};

// The displays of a document, most of them under the id of what they show.
class QvDispalyTable {
 public:
  // A new display that can't be found by an id. The table owns it.
  QvDisplayHandle& NewDisplay(const QvViewSurface& surface);
  // Null when there is none.
  QvDisplayHandle* FindDisplay(KyDbObjectId shown);
  QvDisplayHandle& GetOrCreateDisplay(KyDbObjectId shown, const QvViewSurface& surface);

  // While a display is set here it stands in for that of the current layout. Answers the one before.
  QvDisplayHandle* SetCurrentDisplay(QvDisplayHandle* display) { return std::exchange(current_, display); }
  QvDisplayHandle* currentDisplay() const { return current_; }

  void ReleaseDisplay(KyDbObjectId shown) { ReleaseDisplay(FindDisplay(shown)); }
  // Releases also a display that the table doesn't hold.
  void ReleaseDisplay(QvDisplayHandle* display);
  void Clear();
  // Releases the displays of blocks. Layouts keep theirs.
  void ClearMap();

  template <class Visit>
  void forEachDisplay(const Visit& visit) {
    for (auto& [shown, display] : displays_) visit(shown, *display);
  }

 private:
  std::map<KyDbObjectId, std::unique_ptr<QvDisplayHandle>> displays_;
  std::vector<std::unique_ptr<QvDisplayHandle>> unnamed_;
  QvDisplayHandle* current_ = nullptr;
};
