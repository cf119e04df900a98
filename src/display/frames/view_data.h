#pragma once

#include <cstdint>

#include "display/frames/camera.h"
#include "display/frames/extents.h"
#include "geometry/basics/renderer_matrix.h"

class QvViewBase;

struct QvPixel {
  uint8_t red, green, blue, alpha = 255;
};

// Where a display shows what, and how large. Everything drawn passes through four kinds of coordinates, and
// names say from which to which:
//   D  document: the drawing's own
//   L  logic: those of the display's spatial index, from 0 to 2^30 in x and y
//   S  small: near their origin, so that vertices need single precision only
//   V  view: pixels, counted from the top left corner
// Heights are the same in all. No coordinate that isn't a number ever gets in.
class QvViewData {
 public:
  static constexpr uint32_t c_uiLlong = 1u << 30;                // the logic range
  static constexpr uint32_t c_uiLxy1 = 0, c_uiLxy2 = c_uiLlong;  // its ends
  static constexpr double c_dMinLLenForOnView = 4;  // the fewest logic units that a pixel may span

  // The background is 0x00BBGGRR. The document's origin is in the middle, and a pixel spans 20 units.
  QvViewData(int32_t width, int32_t height, uint32_t background, QvViewBase* view = nullptr);
  // Another display gets the same view. Its settings stay: view angle, line widths, kind of space.
  void copyTo(QvViewData* target) const;

  KyGePoint3d DToL(const KyGePoint3d& p) const { return documentToLogic_(p); }
  KyGePoint3d DToL(double x, double y) const { return DToL({x, y, 0}); }
  KyGePoint3d LToD(const KyGePoint3d& p) const { return documentToLogic_.inverse()(p); }
  KyGePoint3d DToS(const KyGePoint3d& p) const { return documentToSmall_(p); }
  KyGePoint3d SToD(const KyGePoint3d& p) const { return documentToSmall_.inverse()(p); }
  KyGePoint3d DToV(const KyGePoint3d& p) const { return camera_.toViewport()(p); }
  KyGePoint2d DToV(const KyGePoint2d& p) const { return DToV(p.Point3d()).convertXYPlanar2d(); }
  KyGePoint3d VToD(const KyGePoint3d& p) const { return camera_.toViewport().inverse()(p); }
  KyGePoint3d SToV(const KyGePoint3d& p) const { return DToV(SToD(p)); }
  KyGePoint3d VToS(const KyGePoint3d& p) const { return DToS(VToD(p)); }
  KyGePoint3d VToL(const KyGePoint3d& p) const { return DToL(VToD(p)); }
  KyGePoint3d logicToSmallCoordinates(const KyGePoint3d& p) const { return DToS(LToD(p)); }
  KyGePoint2d logicToSmallCoordinates(const KyGePoint2d& p) const {
    return logicToSmallCoordinates(p.Point3d()).convertXYPlanar2d();
  }
  KyGePoint3d docToSmallCoordinates(const KyGePoint3d& p) const { return DToS(p); }
  // From the document too, in the plane. The corners of a rectangle stay in their order.
  KyGePoint2d pointInLogic(const KyGePoint2d& p) const { return DToL(p).convertXYPlanar2d(); }
  KyGePoint2d pointInSmall(const KyGePoint2d& p) const { return DToS(p).convertXYPlanar2d(); }
  QvRect rectInLogic(const QvRect& r) const {
    return {DxToLxDouble(r.x0), DyToLyDouble(r.y0), DxToLxDouble(r.x1), DyToLyDouble(r.y1)};
  }
  // In place.
  void DToLRef(KyGePoint3d& p) const { p = DToL(p); }
  void DToLDouble_Fast(double& x, double& y) const { put(DToL({x, y, 0}), x, y); }
  void LToDDouble_Fast(double& x, double& y) const { put(LToD({x, y, 0}), x, y); }
  template <class Number>
  void FastDocToSmallCoordinates(Number& x, Number& y) const {
    put(DToS({x, y, 0}), x, y);
  }
  template <class Number>
  void FastLToSmallCoordinates(Number& x, Number& y) const {
    put(logicToSmallCoordinates({x, y, 0}), x, y);
  }
  // Single coordinates; whole ones stay within their type.
  int32_t DxToLx(double x) const { return whole(DxToLxDouble(x)); }
  int32_t DyToLy(double y) const { return whole(DyToLyDouble(y)); }
  double DxToLxDouble(double x) const { return DToL({x, 0, 0}).x; }
  double DyToLyDouble(double y) const { return DToL({0, y, 0}).y; }
  double LxToDxDouble(double x) const { return LToD({x, 0, 0}).x; }
  double LyToDyDouble(double y) const { return LToD({0, y, 0}).y; }
  KyGeMatrix3d GetMatDToL() const { return documentToLogic_.matrix(); }
  KyGeMatrix3d GetMatLToD() const { return documentToLogic_.inverse().matrix(); }
  KyGeMatrix3d getDocToSmallCoordinates() const { return documentToSmall_.matrix(); }
  KyGeMatrix3d getSmallCoordinatesToDoc() const { return documentToSmall_.inverse().matrix(); }

  KyGeMatrix2d getMatrixSmallCoordinatesToLogic() const {
    return kgeMatrixProduct3d(GetMatDToL(), getSmallCoordinatesToDoc()).convertToLocalXYPlane();
  }
  KyGeMatrix2d getMatrixLogicToSmallCoordinates() const {
    return kgeMatrixProduct3d(getDocToSmallCoordinates(), GetMatLToD()).convertToLocalXYPlane();
  }
  // For a renderer: from small coordinates to the camera's, from those to the cube from -1 to 1, and from
  // pixels to that cube.
  KyGeMatrix3d getModleViewMat() const { return KyGeMatrix3d::translation(-DToS(camera_.target).asVector()); }
  KyGeMatrix3d getProjectionMat() const;
  qv_cocos2d::Mat4 getMatProjectionView() const { return createProjectionView(); }
  qv_cocos2d::Mat4 createProjectionView() const;
  QvViewBase* getViewBase() const { return view_; }

  // Lengths.
  double DlongToLlong(double length) const { return length * documentToLogic_.xFactor; }
  double LlongToDlong(double length) const { return length / documentToLogic_.xFactor; }
  double DlongToSDlong(double length) const { return length * documentToSmall_.xFactor; }
  double DlongToVlong(double length) const { return length / camera_.unitsPerPixel(); }
  double VlongToDlong(double length) const { return length * camera_.unitsPerPixel(); }
  double VlongToLlong(double length) const { return DlongToLlong(VlongToDlong(length)); }
  double LlongToVlong(double length) const { return DlongToVlong(LlongToDlong(length)); }
  double VlongToSLong(double length) const { return DlongToSDlong(VlongToDlong(length)); }
  double DlongToLlongDouble(double length) const { return DlongToLlong(length); }
  double LlongToDlongDouble(double length) const { return LlongToDlong(length); }
  double Display_LxlongToVvDouble(double length) const { return LlongToVlong(length); }
  // For linetypes inside a viewport of a paper space: by the viewport's own factor while one is set.
  double DlongToLlongDoubleForViewPortLineType(double length) const {
    return viewportLinetypeFactor_ >= 0 ? length * viewportLinetypeFactor_ : DlongToLlong(length);
  }
  // Answers the old factor; a negative one is none.
  double SetDlongToLlongDoubleForViewPortLineType(double factor);
  // A line's width in whole logic units. Widths that aren't positive stand for something else: -2 below -1.5,
  // else 0.
  int32_t calcStokeLineSize(double width) const;

  // The sizes, in document units, of points, of the shortest dash and of a pixel. They are one zoom behind
  // until they are asked to catch up.
  double getPointSize() const { return 10 * onePixelLength_; }
  double getMinLinetypeLen() const { return onePixelLength_; }
  double getOnePixelLen() const { return onePixelLength_; }
  void recalculatePointSize() { onePixelLength_ = VlongToDlong(1); }

  double GetVxlong() const { return camera_.viewportWidth; }
  double GetVylong() const { return camera_.viewportHeight; }
  // The rectangle of the document that is seen.
  void GetViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const;
  // The same as four numbers, in logic coordinates if that is asked.
  void GetVisibleDocOrthRect(double& left, double& bottom, double& right, double& top, bool logic) const;
  // With the heights between which things are seen.
  void GetFullViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const;
  // Those heights are the range of draw orders.
  bool IsCorrectDisplayOrder() const;
  // The one that was seen when someone last asked to keep it; the origin before.
  void BakViewDocBound() { GetViewDocBound(keptMin_, keptMax_); }
  void GetBakViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const;

  // The operations below answer false, and change nothing, where a view would not be finite. They set
  // `changed` when the logic coordinates have moved, so that the display must be drawn anew; they never clear
  // it.

  // Shows a rectangle of the document, given by two corners. One without size moves the view only.
  bool ZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite, bool& changed);
  bool ZoomWHelp(const KyGePoint3d& corner, const KyGePoint3d& opposite, bool& changed, bool = false) {
    return ZoomW(corner, opposite, changed);
  }
  // The point under the pixel stays there. A factor above 1 enlarges, one that isn't positive does nothing.
  bool ZoomScale(double x, double y, double factor);
  // What was seen at a pixel moves by that many pixels to the left and up.
  bool ZoomOffset(double dx, double dy);
  bool setViewSize(int32_t width, int32_t height, bool& changed);

  // Moves the logic range so that what is seen spans one `factor`th of it, 1/32 by default, and the small
  // coordinates to what is seen. Everything must be drawn anew.
  void ReCalcData(double factor = 0);
  // Moves the logic range alone.
  void ReCalcData_SearchSpaceRebuild(double factor = 0);
  // Matrices and scales are worked out whenever they are asked for, so none of these finds anything to do.
  bool syncFromeCamera() { return true; }
  bool recalculateScale() { return true; }
  void CorrectMax() {}
  void setCameraMat() {}
  // Moves the logic range when a rectangle of the document reaches out of it; false when it stays.
  bool CalcZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite);
  // Takes the factors and the translation; nothing from a matrix that can't be inverted.
  void SetDToL(const KyGeMatrix3d& matrix);
  // Small coordinates begin at the lower left corner of this rectangle. Their unit is that of the document,
  // unless it is so small or so large that single precision would not suit. In a space that is built
  // in three dimensions they are those of the document.
  void ReCalcDocToSmallCoordinates(const KyGePoint3d& min, const KyGePoint3d& max);

  // Reasons to do so: a pixel, or the tenth of one, is lost in single precision; a pixel spans too few logic
  // units; something is seen outside the logic range.
  bool TestFloatPrecisionOfTheScopeRange() const { return losesPart(1); }
  bool TestFloatPrecisionOfTheScopeRangeFromAutoRegen() const { return losesPart(0.1); }
  bool TestMaxScaleOfTheScopeRange() const { return VlongToLlong(1) < c_dMinLLenForOnView; }
  bool TestOutOfTheScopeRange() const;

  // The angle by which the user sees the drawing turned. No mapping turns.
  double GetViewAng() const { return viewAngle_; }
  void SetViewAng(double angle) { viewAngle_ = std::isfinite(angle) ? angle : 0; }
  bool IsShowWidth() const { return showWidth_; }
  void SetIsShowWidth(bool show) { showWidth_ = show; }
  bool isPaperSpace() const { return paperSpace_; }
  void setPaperSpace(bool paper) { paperSpace_ = paper; }
  QvPixel GetViewColor() const { return background_; }
  void SetViewColor(uint8_t red, uint8_t green, uint8_t blue) { background_ = {red, green, blue}; }
  // 0 for black, 1 for white or paper, 2 for other colours.
  int32_t GetViewColorType() const;

  // To the debug output.
  void printDebugData() const;
  void printTestOpenGLPoint(const KyGePoint3d& small) const;

 private:
  template <class Number>
  static void put(const KyGePoint3d& p, Number& x, Number& y) {
    x = static_cast<Number>(p.x);
    y = static_cast<Number>(p.y);
  }
  static int32_t whole(double value);
  bool show(QvCamera camera);
  void centerLogicRange(const KyGePoint2d& middle, double side);
  void centerSmallCoordinates();
  bool losesPart(double ofPixel) const;

  QvViewBase* view_;
  QvPlaneMapping documentToLogic_, documentToSmall_;
  QvCamera camera_;
  double onePixelLength_ = 1, viewportLinetypeFactor_ = -1, viewAngle_ = 0;
  KyGePoint3d keptMin_, keptMax_;
  QvPixel background_;
  bool showWidth_ = false, paperSpace_ = false;
};
