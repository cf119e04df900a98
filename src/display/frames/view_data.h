#pragma once

#include <cstdint>

#include "display/frames/camera.h"
#include "display/frames/extents.h"
#include "geometry/basics/renderer_matrix.h"

class QvViewBase;

struct QvPixel {
  uint8_t red, green, blue, alpha = 255;
};

// The camera of a display, and the mappings between its four coordinate systems. The name of a mapping says
// from which to which it leads, as in `DToL`:
//   D  document: the drawing's own
//   L  logic: those of the spatial index. The logic range, from 0 to 2^30 in x and y, is laid around what is
//      seen; what lies elsewhere in the drawing has coordinates beyond it
//   S  small: those of the vertices. Their origin lies near what is seen, so that a renderer can do with
//      single precision
//   V  view: pixels, counted from the top left corner
// Mappings scale and move the plane, and never turn it. Heights are the same in all four. A change that would
// make a mapping infinite is refused.
//
// Logic and small coordinates stay where they are while the camera moves, so that nothing need be drawn anew,
// until it has gone too far. The tests that follow `ReCalcData` tell when that is due.
class QvViewData {
 public:
  static constexpr uint32_t c_uiLlong = 1u << 30;                // the length of the logic range
  static constexpr uint32_t c_uiLxy1 = 0, c_uiLxy2 = c_uiLlong;  // its ends
  static constexpr double c_dMinLLenForOnView = 4;  // the fewest logic units that a pixel may span

  // The background is 0x00BBGGRR. The document's origin is in the middle, and a pixel spans 20 units.
  QvViewData(int32_t width, int32_t height, uint32_t background, QvViewBase* view = nullptr);
  // Gives the target this camera, these mappings and this background. View angle, line widths and kind of
  // space stay the target's own.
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
  // From document coordinates, in the plane. A rectangle is mapped by its two corners.
  KyGePoint2d pointInLogic(const KyGePoint2d& p) const { return DToL(p).convertXYPlanar2d(); }
  KyGePoint2d pointInSmall(const KyGePoint2d& p) const { return DToS(p).convertXYPlanar2d(); }
  QvRect rectInLogic(const QvRect& r) const {
    return {DxToLxDouble(r.x0), DyToLyDouble(r.y0), DxToLxDouble(r.x1), DyToLyDouble(r.y1)};
  }
  // These overwrite the coordinates that they are given.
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
  // One coordinate at a time. `DxToLx` and `DyToLy` cut it to a whole number of 32 bits, and give 0 for what
  // is no number.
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
  // For a renderer. `getModleViewMat` leads from small coordinates to those around the camera's target, and
  // `getProjectionMat` from there to the cube from -1 to 1. The other two lead to that cube from pixels,
  // which are counted from the lower left corner here.
  KyGeMatrix3d getModleViewMat() const { return KyGeMatrix3d::translation(-DToS(camera_.target).asVector()); }
  KyGeMatrix3d getProjectionMat() const;
  qv_cocos2d::Mat4 getMatProjectionView() const { return createProjectionView(); }
  qv_cocos2d::Mat4 createProjectionView() const;
  QvViewBase* getViewBase() const { return view_; }

  // Lengths, by the letters of the coordinates.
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
  // From document to logic units, for linetypes. A layout viewport that is being drawn can have its own
  // factor.
  double DlongToLlongDoubleForViewPortLineType(double length) const {
    return viewportLinetypeFactor_ >= 0 ? length * viewportLinetypeFactor_ : DlongToLlong(length);
  }
  // Answers the factor that was set before. A negative one means that there is none.
  double SetDlongToLlongDoubleForViewPortLineType(double factor);
  // The stroke width of triangles, in whole logic units. A width below -1.5 gives -2, which stands for
  // "always stroked", and any other that isn't positive gives 0, for no strokes.
  int32_t calcStokeLineSize(double width) const;

  // The sizes, in document units, of points, of the shortest dash and of a pixel. After a zoom they are still
  // those before it, until `recalculatePointSize` or `ReCalcData`.
  double getPointSize() const { return 10 * onePixelLength_; }
  double getMinLinetypeLen() const { return onePixelLength_; }
  double getOnePixelLen() const { return onePixelLength_; }
  void recalculatePointSize() { onePixelLength_ = VlongToDlong(1); }

  double GetVxlong() const { return camera_.viewportWidth; }
  double GetVylong() const { return camera_.viewportHeight; }
  // The rectangle of the document that is seen.
  void GetViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const;
  // The rectangle that is seen as four numbers, in logic coordinates or in those of the document.
  void GetVisibleDocOrthRect(double& left, double& bottom, double& right, double& top, bool logic) const;
  // The rectangle that is seen, with the heights between which things are seen.
  void GetFullViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const;
  // Whether the heights between which things are seen are the range of draw orders.
  bool IsCorrectDisplayOrder() const;
  // Keeps the rectangle that is seen now, for `GetBakViewDocBound`. Until then that gives the origin.
  void BakViewDocBound() { GetViewDocBound(keptMin_, keptMax_); }
  void GetBakViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const;

  // These move the camera. They answer false, and change nothing, where the view would not be finite.
  // `changed` becomes true when the logic range has moved and all must be drawn anew. It never becomes false.

  // Shows a rectangle of the document, given by two corners. One without size is only moved to.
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
  // Moves the logic range as `ReCalcData` does, and leaves the small coordinates alone.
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
  // Puts the origin of the small coordinates at the lower left corner of this rectangle. Their unit is that
  // of the document, unless the rectangle is so small or so large that single precision would not suit. While
  // a space is built in three dimensions they are the document's own.
  void ReCalcDocToSmallCoordinates(const KyGePoint3d& min, const KyGePoint3d& max);

  // Reasons to call `ReCalcData`: a pixel, or the tenth of one, is lost in single precision; a pixel spans
  // too few logic units; something is seen outside the logic range.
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
  // 0 for black, 1 for white, 2 for other colours. In a paper space it is 0 or 1: whether the colour of
  // layouts is another than 0.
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
