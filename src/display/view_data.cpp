/*
 * Keeps what a view shows as a camera, with two mappings of the document: to logic coordinates, a
 * square from 0 to `c_uiLlong`, and to small ones for single precision. Zooming, panning and
 * resizing change a copy of the camera and hand it to `show`, which takes it or keeps the old one.
 * The mappings don't follow by themselves: `keepInLogicRange` moves the logic range when a window
 * zoom or resize reaches out of it, and `ReCalcData` renews both. Coordinates computed before such
 * a change no longer match.
 */
#include "display/view_data.h"

#include <algorithm>
#include <utility>

#include "foundation/kernel_data.h"

QvViewData::QvViewData(int32_t width, int32_t height, uint32_t background)
    : background_{static_cast<uint8_t>(background), static_cast<uint8_t>(background >> 8),
                  static_cast<uint8_t>(background >> 16)} {
  constexpr double kFirstLogicSide = 250000, kFirstPixel = 20;
  camera_ = {{}, width * kFirstPixel, height * kFirstPixel, 1.0 * width, 1.0 * height};
  // The camera must be set by now, because the small coordinates start at the corner of what it
  // shows.
  centerLogicRange({}, kFirstLogicSide);
  centerSmallCoordinates();
}

void QvViewData::copyTo(QvViewData& target) const {
  target.documentToLogic_ = documentToLogic_;
  target.documentToSmall_ = documentToSmall_;
  target.camera_ = camera_;
  target.background_ = background_;
  target.recalculatePointSize();
}

double QvViewData::SetDlongToLlongDoubleForViewPortLineType(double factor) {
  // The former factor is returned, so that a caller can restore it.
  return std::exchange(viewportLinetypeFactor_, factor);
}

int32_t QvViewData::calcStokeLineSize(double width) const {
  // The limit comes before the cast, since a double beyond the range of int32_t can't be
  // converted. A width of -2 gives -2, while -1, 0 and positive widths under one logic unit give
  // 0.
  if (width > 0) return static_cast<int32_t>(std::min(DlongToLlong(width), 1.0 * INT32_MAX));
  return width < -1.5 ? -2 : 0;
}

void QvViewData::GetViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const {
  // Pixels count downwards, so the lower left corner has the full height as its y.
  min = VToD({0, camera_.viewportHeight, 0});
  max = VToD({camera_.viewportWidth, 0, 0});
}

void QvViewData::GetVisibleDocOrthRect(double& left, double& bottom, double& right, double& top,
                                       bool logic) const {
  KyGePoint3d min, max;
  GetViewDocBound(min, max);
  if (logic) {
    min = DToL(min);
    max = DToL(max);
  }
  left = min.x;
  bottom = min.y;
  right = max.x;
  top = max.y;
}

void QvViewData::GetBakViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const {
  min = keptMin_;
  max = keptMax_;
}

bool QvViewData::ZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite, bool& changed) {
  QvCamera camera = camera_;
  camera.lookAt(corner, opposite);
  if (!show(camera)) return false;
  // Read after `show`, which may have widened the window. `changed` is only ever set to true, so
  // the caller has to clear it.
  const double side = std::max(camera_.windowWidth, camera_.windowHeight);
  if (keepInLogicRange(corner, opposite, side)) changed = true;
  return true;
}

bool QvViewData::ZoomScale(double x, double y, double factor) {
  if (!(factor > 0)) return true;
  // In whole pixels.
  const double dx = std::trunc(x - std::floor(camera_.viewportWidth / 2 + 0.5));
  // In a viewport 801 high, y = 500.7 gives 500.7 - 401 = 99.7 and so 99. Panning by the offset,
  // zooming and panning back makes the zoom work about that pixel instead of the middle.
  const double dy = std::trunc(y - std::floor(camera_.viewportHeight / 2 + 0.5));
  QvCamera camera = camera_;
  camera.pan(dx, dy);
  camera.zoom(factor);
  camera.pan(-dx, -dy);
  return show(camera);
}

bool QvViewData::ZoomOffset(double dx, double dy) {
  QvCamera camera = camera_;
  camera.pan(dx, dy);
  return show(camera);
}

bool QvViewData::setViewSize(int32_t width, int32_t height, bool& changed) {
  if (width <= 0 || height <= 0) return false;
  // The camera still has its old viewport here, so the new size is measured at the present scale.
  const KyGePoint3d middle = VToD({width / 2.0, height / 2.0, 0});
  const KyGeVector3d half(VlongToDlong(width / 2.0), VlongToDlong(height / 2.0), 0);
  if (keepInLogicRange(middle - half, middle + half, 2 * std::max(half.x, half.y))) changed = true;
  QvCamera camera = camera_;
  camera.viewportWidth = width;
  camera.viewportHeight = height;
  return show(camera);
}

void QvViewData::ReCalcData(double factor) {
  ReCalcData_SearchSpaceRebuild(factor);
  centerSmallCoordinates();
  recalculatePointSize();
}

void QvViewData::ReCalcData_SearchSpaceRebuild(double factor) {
  constexpr double kUsualFactor = 32;
  // NaN fails this test too. With 32 the longer side of the view takes 1/32 of the logic range.
  if (!(factor > 0 && factor <= c_uiLlong)) factor = kUsualFactor;
  centerLogicRange(camera_.target, VlongToDlong(std::max(GetVxlong(), GetVylong())) * factor);
}

bool QvViewData::TestOutOfTheScopeRange() const {
  const auto isOutside = [](double value) { return value < 0 || value > c_uiLlong; };
  for (const KyGePoint3d& corner : {VToL({0, 0, 0}), VToL({GetVxlong(), GetVylong(), 0})}) {
    if (isOutside(corner.x) || isOutside(corner.y)) return true;
  }
  return false;
}

int32_t QvViewData::GetViewColorType() const {
  // 0 is black, 1 white and 2 anything else, such as a grey of 128. Paper space knows only 0 and
  // 1.
  if (paperSpace_) return getKernelData().layoutViewColor != 0;
  if (background_.red != background_.green || background_.red != background_.blue) return 2;
  return background_.red == 0 ? 0 : background_.red == 255 ? 1 : 2;
}

// Every camera comes in here. Farther out than any drawing, or where coordinates are too coarse for the
// window, mappings would cease to be finite.
bool QvViewData::show(QvCamera camera) {
  constexpr double kFarthest = 1e20, kSmallest = 1e-20, kFinest = 1e-13;
  const double distance = camera.target.asVector().length();
  // At a distance of 1e6 from the origin the window can't get smaller than 1e-7.
  const double smallest = std::max(kSmallest, kFinest * distance);
  camera.windowWidth = std::max(camera.windowWidth, smallest);
  camera.windowHeight = std::max(camera.windowHeight, smallest);
  // Written as a negation so that NaN is refused as well; `camera_` is then left as it was.
  if (!(distance + camera.windowWidth + camera.windowHeight <= kFarthest)) return false;
  recalculatePointSize();
  camera_ = camera;
  return true;
}

// The logic range becomes the square of the document with this middle and side.
void QvViewData::centerLogicRange(const KyGePoint2d& middle, double side) {
  constexpr double kMiddle = c_uiLlong / 2;
  // With a side of 250,000, a point 125,000 to the right of the middle lands on `c_uiLlong`, the
  // edge of the range.
  documentToLogic_ = {middle, {kMiddle, kMiddle}, c_uiLlong / side, c_uiLlong / side};
}

// Moves the logic range when a rectangle of the document reaches out of it; `side` is its larger one.
bool QvViewData::keepInLogicRange(const KyGePoint3d& corner, const KyGePoint3d& opposite, double side) {
  constexpr double kRoomAround = 16;
  const KyGePoint3d a = DToL(corner), b = DToL(opposite);
  // x and y share the same limits, so one least and one greatest value are enough, and the corners
  // may come in either order.
  const auto [least, most] = std::minmax({a.x, a.y, b.x, b.y});
  if (least >= 0 && most <= c_uiLlong) return false;
  centerLogicRange((corner + (opposite - corner) / 2).convertXYPlanar2d(), kRoomAround * side);
  return true;
}

// Small coordinates begin at the lower left corner of what is seen. Their unit is that of the document,
// unless so little or so much is seen that single precision would not suit.
void QvViewData::centerSmallCoordinates() {
  constexpr double kUsual = 1e4;
  KyGePoint3d min, max;
  GetViewDocBound(min, max);
  // The lower limit keeps the first loop finite, as 0 would never grow. A side of 0.05 takes six
  // steps to 50,000, which makes the factor 1e6; 2e16 takes thirteen to 2,000, which makes it
  // 1e-13.
  double side = std::max({max.x - min.x, max.y - min.y, 1e-14}), factor = 1;
  if (side < 0.1) {
    for (; side < kUsual; side *= 10) factor *= 10;
  } else if (side > 1e16) {
    for (; side > kUsual; side /= 10) factor /= 10;
  }
  documentToSmall_ = {min.convertXYPlanar2d(), {}, factor, factor};
}

// Whether a step of this part of a pixel, from the middle of the view, goes wrong by more than a tenth.
bool QvViewData::losesPart(double ofPixel) const {
  // Near 1e6 floats are 0.0625 apart: a step of 0.1 lands on 1,000,000.125, and the error of 0.025
  // is more than the 0.01 allowed, so it is lost.
  const double step = VlongToSLong(ofPixel);
  const auto isLost = [step](double from) {
    return std::abs(static_cast<float>(from + step) - from - step) > 0.1 * step;
  };
  const KyGePoint3d middle = DToS(camera_.target);
  return isLost(middle.x) || isLost(middle.y);
}
