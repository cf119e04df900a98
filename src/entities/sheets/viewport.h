#pragma once

#include <optional>
#include <vector>

#include "database/objects/entity.h"
#include "database/objects/with_fields.h"
#include "display/frames/extents.h"

namespace KyDb {
// Kept as it is given.
enum RenderMode : int32_t {};
}  // namespace KyDb

// The fields of a viewport, in the order of files. The last two stand in files from version 2 on.
//   VALUE(type, kind in a filer, getter, setter, first value)
//   SWITCH(getter, what turns it on, what turns it off, first value)
//   OTHER(type, kind in a filer, field, first value)
#define KY_PAPER_VIEWPORT_FIELDS(VALUE, SWITCH, OTHER)                                  \
  VALUE(double, Double, height, setHeight, 0)                                           \
  VALUE(double, Double, width, setWidth, 0)                                             \
  VALUE(KyGePoint3d, Point3d, centerPoint, setCenterPoint, {})                          \
  VALUE(KyGePoint3d, Point3d, viewTarget, setViewTarget, {})                            \
  VALUE(KyGeVector3d, Vector3d, viewDirection, setViewDirection, KyGeVector3d::kZAxis)  \
  VALUE(double, Double, viewHeight, setViewHeight, 0)                                   \
  VALUE(KyGePoint2d, Point2d, viewCenter, setViewCenter, {})                            \
  VALUE(double, Double, twistAngle, setTwistAngle, 0)                                   \
  SWITCH(isNonRectClipOn, setNonRectClipOn, setNonRectClipOff, false)                   \
  VALUE(KyDbObjectId, SoftOwnershipId, nonRectClipEntityId, setNonRectClipEntityId, {}) \
  OTHER(KyGePoint3d, Point3d, ucsOrigin, {})                                            \
  OTHER(KyGeVector3d, Vector3d, ucsXAxis, KyGeVector3d::kXAxis)                         \
  OTHER(KyGeVector3d, Vector3d, ucsYAxis, KyGeVector3d::kYAxis)                         \
  VALUE(KyGePoint2d, Point2d, snapBasePoint, setSnapBasePoint, {})                      \
  VALUE(KyGeVector2d, Vector2d, snapIncrement, setSnapIncrement, KyGeVector2d(1, 1))    \
  VALUE(KyGeVector2d, Vector2d, gridIncrement, setGridIncrement, KyGeVector2d(1, 1))    \
  VALUE(double, Double, lensLength, setLensLength, 0)                                   \
  SWITCH(isFrontClipOn, setFrontClipOn, setFrontClipOff, false)                         \
  SWITCH(isBackClipOn, setBackClipOn, setBackClipOff, false)                            \
  SWITCH(isFrontClipAtEyeOn, setFrontClipAtEyeOn, setFrontClipAtEyeOff, false)          \
  VALUE(double, Double, frontClipDistance, setFrontClipDistance, 0)                     \
  VALUE(double, Double, backClipDistance, setBackClipDistance, 0)                       \
  SWITCH(isPerspectiveOn, setPerspectiveOn, setPerspectiveOff, false)                   \
  SWITCH(isUcsFollowModeOn, setUcsFollowModeOn, setUcsFollowModeOff, false)             \
  SWITCH(isUcsIconVisible, setUcsIconVisible, setUcsIconInvisible, false)               \
  SWITCH(isUcsIconAtOrigin, setUcsIconAtOrigin, setUcsIconAtCorner, true)               \
  SWITCH(isFastZoomOn, setFastZoomOn, setFastZoomOff, false)                            \
  VALUE(int32_t, Int, circleSides, setCircleSides, 1)                                   \
  SWITCH(isSnapOn, setSnapOn, setSnapOff, false)                                        \
  SWITCH(isSnapIsometric, setSnapIsometric, setSnapStandard, false)                     \
  VALUE(double, Double, snapAngle, setSnapAngle, 0)                                     \
  SWITCH(isGridOn, setGridOn, setGridOff, false)                                        \
  SWITCH(hiddenLinesRemoved, removeHiddenLines, showHiddenLines, false)                 \
  SWITCH(isLocked, setLocked, setUnlocked, false)                                       \
  SWITCH(isOn, setOn, setOff, false)                                                    \
  OTHER(QvStringA, String, plotStyleSheet, {})                                          \
  VALUE(KyDb::RenderMode, OrZero<&QvFields::UInt16>, renderMode, setRenderMode, {})     \
  VALUE(double, Double, brightness, setBrightness, 0)                                   \
  VALUE(double, Double, contrast, setContrast, 0)                                       \
  VALUE(bool, OrZero<&QvFields::Boolean>, isValid, setIsValid, true)
#define KY_PAPER_VIEWPORT_SCALES(VALUE)                 \
  VALUE(double, Double, customScale, setCustomScale, 1) \
  VALUE(StandardScaleType, OrZero<&QvFields::UInt16>, standardScale, setStandardScale, StandardScaleType{2})

struct KyDbViewportImp : KyDbEntityImp {
  // Kept as it is given.
  enum StandardScaleType : int32_t {};

#define KY_OTHER(Type, Kind, field, first) Type field = first;
#define KY_VALUE(Type, Kind, getter, setter, first) Type getter = first;
#define KY_SWITCH(getter, on, off, first) bool getter = first;
  KY_PAPER_VIEWPORT_FIELDS(KY_VALUE, KY_SWITCH, KY_OTHER)
  KY_PAPER_VIEWPORT_SCALES(KY_VALUE)
#undef KY_OTHER
#undef KY_VALUE
#undef KY_SWITCH

  // How model space lies on the paper.
  struct Placement {
    KyGeMatrix3d toPaper, toModel;
    double scale;
    QvRect window;  // around all of the model that can be seen
  };
  // Nothing unless the viewport is usable: valid, in a drawing, with a size and a view height, and all of it
  // finite.
  std::optional<Placement> placement() const;
  // The corners on the paper: lower left, upper left, upper right, lower right.
  std::array<KyGePoint2d, 4> corners() const;
  // The layers that are frozen in this viewport: their names, as its extended data has them, and the ids of
  // those that exist.
  std::vector<QvStringA> frozenLayerNames() const;
  std::vector<KyDbObjectId> frozenLayers() const;

  // False unless the viewport is usable.
  bool getViewportBound(KyGePoint3d& min, KyGePoint3d& max) const;
  // eUnsupported without a finite size and view height, and when it isn't valid.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents) const;
  // Shows the box of these points of the model, upright, its height filling the viewport. False, and nothing
  // changed, for a box without area.
  bool endEdit(const QvPointArray& points);

  // Draws what is seen of the model. Always true. Does nothing unless the viewport is usable, on, and stands
  // on a sheet. Defined in view/viewport_drawing.cpp.
  bool worldDraw(KyGiWorldDraw* draw) const;
  // For blocks that are drawn once for all their references: sets the matrix from the model to the paper, and
  // appends the block references that are seen and the corners. Always true. Does nothing unless the viewport
  // is usable and stands on a sheet. Defined in view/viewport_drawing.cpp.
  bool prepareInstanceDrawingData(KyGeMatrix3d& toPaper, std::vector<KyDbObjectId>& references,
                                  std::vector<KyGePoint2d>& clip) const;
};

// A rectangle on a paper layout through which model space is seen. It has no frame of its own, and shows
// nothing while it is off. What is seen through it is found as the viewport.
class KyDbViewport : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbViewport)
  using StandardScaleType = KyDbViewportImp::StandardScaleType;
  KyDbViewport() : QvWithFields(std::make_unique<KyDbViewportImp>()) {}

  // double height() const, setHeight(double); bool isOn() const, setOn(), setOff(); and so on. No value is
  // checked. The view centre counts from the target, in the plane that the twist has turned.
#define KY_OTHER(Type, Kind, field, first)
#define KY_VALUE(Type, Kind, getter, setter, first) KY_PLAIN_FIELD(Type, getter, setter)
#define KY_SWITCH(getter, on, off, first)                       \
  bool getter() const { return data().getter; }                 \
  Kyad::ErrorStatus on() { return store(data().getter, true); } \
  Kyad::ErrorStatus off() { return store(data().getter, false); }
  KY_PAPER_VIEWPORT_FIELDS(KY_VALUE, KY_SWITCH, KY_OTHER)
  KY_PAPER_VIEWPORT_SCALES(KY_VALUE)
#undef KY_OTHER
#undef KY_VALUE
#undef KY_SWITCH
  Kyad::ErrorStatus getUcs(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis) const;
  Kyad::ErrorStatus setUcs(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis);
  // The pointer is valid until the name changes.
  const char* plotStyleSheet() const { return data().plotStyleSheet.c_str(); }
  Kyad::ErrorStatus setPlotStyleSheet(const char* name) {
    return store(data().plotStyleSheet, name ? name : "");
  }

  // Appends the corners of the viewport on the paper.
  bool getBoundaryPoints(QvPointArray& points) const;
  // The identity unless the viewport is usable.
  KyGeMatrix3d getLayoutToModelCoordMatrix() const;
  // Neither knows the model: the point comes back as it is, and no entities are found.
  KyGePoint3d LayoutToModelCoord(KyGePoint3d point) const { return point; }
  bool getEntitys(KyArray<KyDbObjectId>&, bool) const { return false; }

  // eInvalidInput when it isn't valid.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // What it shows counts as the contents of blocks do: once a build has had enough of them, it is drawn as
  // its rectangle.
  bool worldDraw(KyGiWorldDraw* draw) override { return data().worldDraw(draw); }
  void joinedDrawing() override;

  KyDbViewportImp* getViewportImp() const { return static_cast<KyDbViewportImp*>(imp()); }

 protected:
  void fields(QvFields& f) override;

 private:
  KyDbViewportImp& data() const { return *getViewportImp(); }
};
