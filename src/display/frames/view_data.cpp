/*
 * Moves the camera of a display and makes the logic and small coordinates follow it when they have
 * to. The zooming methods change a copy of the camera and hand it to `show`, which adopts or
 * refuses it as a whole. `ZoomW` and `setViewSize` also let `CalcZoomW` move the logic range, and
 * report that through `changed`. `ReCalcData` lays both coordinate systems around the view of the
 * current camera, so the camera has to be in place before it is called.
 */
#include "display/frames/view_data.h"

#include <algorithm>
#include <utility>

#include "display/appearance/build_limits.h"
#include "foundation/constants.h"
#include "foundation/kernel_data.h"
#include "foundation/text.h"

namespace {

constexpr double kFarthest = 1e20;

// At a distance of 1e6 the smallest window is 1e-7 wide, which still leaves a double several
// hundred steps across it. The fixed floor serves a target at the origin, where the product is 0
// and a window of no size would make the scale 0.
double smallestWindowAt(double distance) { return std::max(1e-20, 1e-13 * distance); }

}  // namespace

QvViewData::QvViewData(int32_t width, int32_t height, uint32_t background, QvViewBase* view)
    : view_(view),
      background_{static_cast<uint8_t>(background), static_cast<uint8_t>(background >> 8),
                  static_cast<uint8_t>(background >> 16)} {
  constexpr double kFirstLogicSide = 250000, kFirstPixel = 20;
  // The camera comes before the small coordinates, since `centerSmallCoordinates` reads the
  // rectangle that it shows.
  camera_ = {{}, width * kFirstPixel, height * kFirstPixel, 1.0 * width, 1.0 * height};
  centerLogicRange({}, kFirstLogicSide);
  centerSmallCoordinates();
}

void QvViewData::copyTo(QvViewData* target) const {
  target->documentToLogic_ = documentToLogic_;
  target->documentToSmall_ = documentToSmall_;
  target->camera_ = camera_;
  target->background_ = background_;
  // The target works out its pixel length from the camera it has just received, so this comes
  // last.
  target->recalculatePointSize();
}

double QvViewData::SetDlongToLlongDoubleForViewPortLineType(double factor) {
  return std::exchange(viewportLinetypeFactor_, factor);
}

// A width is cut to whole logic units, so one below a single unit gives 0. The limit is applied
// before the cast because a double beyond the range of the integer can't be converted.
int32_t QvViewData::calcStokeLineSize(double width) const {
  if (width > 0) return static_cast<int32_t>(std::min(DlongToLlong(width), 1.0 * INT32_MAX));
  return width < -1.5 ? -2 : 0;
}

void QvViewData::GetViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const {
  // Pixels count downwards and the document upwards, so the smallest y lies at the largest pixel
  // row.
  min = VToD({0, camera_.viewportHeight, 0});
  max = VToD({camera_.viewportWidth, 0, 0});
}

void QvViewData::GetFullViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const {
  GetViewDocBound(min, max);
  const KyGeMatrix3d fromCube = getProjectionMat().inverse();
  // The projection negates heights: the far end of the cube, 1, is the lowest draw order, and -1
  // the highest.
  min.z = (fromCube * KyGePoint3d(0, 0, 1)).z;
  max.z = (fromCube * KyGePoint3d(0, 0, -1)).z;
}

void QvViewData::GetVisibleDocOrthRect(double& left, double& bottom, double& right, double& top,
                                       bool logic) const {
  KyGePoint3d min, max;
  GetViewDocBound(min, max);
  put(logic ? DToL(min) : min, left, bottom);
  put(logic ? DToL(max) : max, right, top);
}

bool QvViewData::IsCorrectDisplayOrder() const {
  KyGePoint3d min, max;
  GetFullViewDocBound(min, max);
  return QvT::IsEqual(min.z, -kMostDrawOrder, 0.01) && QvT::IsEqual(max.z, kMostDrawOrder, 0.01);
}

KyGeMatrix3d QvViewData::getProjectionMat() const {
  // The divisors are the width and height of the view in small units. From the camera's target to
  // an edge is half of that, which becomes 1.
  return KyGeMatrix3d::scaling(2 / VlongToSLong(GetVxlong()), 2 / VlongToSLong(GetVylong()),
                               -1 / kMostDrawOrder);
}

qv_cocos2d::Mat4 QvViewData::createProjectionView() const {
  return matrixToFloat(
      {{2 / GetVxlong(), 0, 0}, {0, 2 / GetVylong(), 0}, {0, 0, -1 / kMostDrawOrder}, {-1, -1, -0.0}});
}

int32_t QvViewData::whole(double value) {
  // No number is caught first, because clamping would let it through to a cast that has no defined
  // result for it.
  return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

void QvViewData::GetBakViewDocBound(KyGePoint3d& min, KyGePoint3d& max) const {
  min = keptMin_;
  max = keptMax_;
}

bool QvViewData::ZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite, bool& changed) {
  QvCamera camera = camera_;
  camera.lookAt(corner, opposite);
  // The camera is tried first, so that a refused one leaves the logic range alone too. `CalcZoomW`
  // can then fall back on the window just adopted.
  if (!show(camera)) return false;
  if (CalcZoomW(corner, opposite)) changed = true;
  return true;
}

bool QvViewData::ZoomScale(double x, double y, double factor) {
  if (!(factor > 0)) return true;
  // The way from the middle of the view to the pixel, in whole pixels.
  const double dx = std::trunc(x - std::floor(camera_.viewportWidth / 2 + 0.5));
  const double dy = std::trunc(y - std::floor(camera_.viewportHeight / 2 + 0.5));
  QvCamera camera = camera_;
  // The pixel is brought to the middle, enlarged there and moved back. With 20 units per pixel, dx
  // = 200 and factor 2, the target goes 4000 units right and, at 10 units per pixel, 2000 back.
  // The point 4000 units from the old target is then 2000 from the new one, again 200 pixels.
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
  // The scale divides by both sizes, so neither may be 0.
  if (width <= 0 || height <= 0) return false;
  const KyGePoint3d middle = VToD({width / 2.0, height / 2.0, 0});
  const KyGeVector3d half(VlongToDlong(width / 2.0), VlongToDlong(height / 2.0), 0);
  if (CalcZoomW(middle - half, middle + half)) changed = true;
  QvCamera camera = camera_;
  camera.viewportWidth = width;
  camera.viewportHeight = height;
  return show(camera);
}

void QvViewData::ReCalcData(double factor) {
  ReCalcData_SearchSpaceRebuild(factor);
  // Setting the window below doesn't alter the scale: 100 by 100 units in 200 by 100 pixels become
  // 200 by 100, still 1 unit per pixel. Both lengths are taken before either is stored, since each
  // depends on the whole window.
  centerSmallCoordinates();
  // The window becomes all that is seen.
  const double width = VlongToDlong(GetVxlong()), height = VlongToDlong(GetVylong());
  camera_.windowWidth = width;
  camera_.windowHeight = height;
  recalculatePointSize();
}

void QvViewData::ReCalcData_SearchSpaceRebuild(double factor) {
  constexpr double kUsualFactor = 32;
  // The default argument 0 ends here, as do negative factors and what is no number. A view 20000
  // units wide then gets a logic range with a side of 640000.
  if (!(factor > 0 && factor <= c_uiLlong)) factor = kUsualFactor;
  centerLogicRange(camera_.target, VlongToDlong(std::max(GetVxlong(), GetVylong())) * factor);
}

bool QvViewData::TestOutOfTheScopeRange() const {
  const auto isOutside = [](double value) { return value < c_uiLxy1 || value > c_uiLxy2; };
  // Two opposite corners are enough, because no mapping turns the rectangle.
  for (const KyGePoint3d& corner : {VToL({0, 0, 0}), VToL({GetVxlong(), GetVylong(), 0})}) {
    if (isOutside(corner.x) || isOutside(corner.y)) return true;
  }
  return false;
}

int32_t QvViewData::GetViewColorType() const {
  // In a paper space the background of this view plays no part.
  if (paperSpace_) return getKernelData().layoutViewColor != 0;
  if (background_.red != background_.green || background_.red != background_.blue) return 2;
  return background_.red == 0 ? 0 : background_.red == 255 ? 1 : 2;
}

// Every camera comes in here. Farther out than any drawing, or where coordinates are too coarse for the
// window, mappings would cease to be finite.
bool QvViewData::show(QvCamera camera) {
  const double distance = camera.target.asVector().length();
  const double smallest = smallestWindowAt(distance);
  camera.windowWidth = std::max(camera.windowWidth, smallest);
  camera.windowHeight = std::max(camera.windowHeight, smallest);
  // Written as a negation so that a target or window that is no number is refused as well. A
  // window that is merely too small has been widened above instead.
  if (!(distance + camera.windowWidth + camera.windowHeight <= kFarthest)) return false;
  recalculatePointSize();
  camera_ = camera;
  return true;
}

// The logic range becomes the square of the document with this middle and side.
void QvViewData::centerLogicRange(const KyGePoint2d& middle, double side) {
  constexpr double kMiddle = c_uiLlong / 2;
  // With middle 500 and side 1000, document 0 becomes logic 0, and 1000 becomes 2^30.
  documentToLogic_ = {middle, {kMiddle, kMiddle}, c_uiLlong / side, c_uiLlong / side};
}

bool QvViewData::CalcZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite) {
  constexpr double kRoomAround = 16;
  const KyGePoint3d a = DToL(corner), b = DToL(opposite);
  // The range has the same ends in x and y, so the extremes of all four coordinates can be tested
  // together.
  const auto [least, most] = std::minmax({a.x, a.y, b.x, b.y});
  if (least >= c_uiLxy1 && most <= c_uiLxy2) return false;
  // A rectangle that no camera could show gets the window of ours.
  const KyGeVector3d diagonal = opposite - corner;
  const double given = std::max(std::abs(diagonal.x), std::abs(diagonal.y));
  const bool isUsable = given >= smallestWindowAt(corner.asVector().length()) && given <= kFarthest;
  const double side = isUsable ? given : std::max(camera_.windowWidth, camera_.windowHeight);
  const KyGePoint2d middle = (corner + diagonal / 2).convertXYPlanar2d();
  if (!std::isfinite(middle.x + middle.y)) return false;
  // A rectangle 100 units wide gets a range of 1600, so later moves nearby stay inside it.
  centerLogicRange(middle, kRoomAround * side);
  return true;
}

void QvViewData::SetDToL(const KyGeMatrix3d& m) {
  // `LToD` divides by both factors. Their product shows at once whether one is 0, infinite or no
  // number. Entries off the diagonal are ignored.
  if (!std::isnormal(m(0, 0) * m(1, 1)) || !std::isfinite(m(0, 3) + m(1, 3))) return;
  documentToLogic_ = {{}, {m(0, 3), m(1, 3)}, m(0, 0), m(1, 1)};
}

void QvViewData::centerSmallCoordinates() {
  KyGePoint3d min, max;
  GetViewDocBound(min, max);
  ReCalcDocToSmallCoordinates(min, max);
}

void QvViewData::ReCalcDocToSmallCoordinates(const KyGePoint3d& min, const KyGePoint3d& max) {
  constexpr double kUsual = 1e4;
  if (unitInsertionMode == QvUnitInsertion::kStaticOnly) {
    documentToSmall_ = {};
    return;
  }
  // The former mapping stays when the rectangle isn't finite.
  if (!std::isfinite(max.x - min.x + max.y - min.y)) return;
  // The lower limit lets the first loop end even for a rectangle without size. A side of 0.05 is
  // multiplied six times, to 50000, which gives a factor of 1e6; a side of 5e17 gives 1e-14.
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
  // Near 1000000 single precision has steps of 1/16. A step of 0.01 is rounded away there, an
  // error of 0.01 where 0.001 is allowed, while a step of 20 passes.
  const double step = VlongToSLong(ofPixel);
  const auto isLost = [step](double from) {
    return std::abs(static_cast<float>(from + step) - from - step) > 0.1 * step;
  };
  const KyGePoint3d middle = DToS(camera_.target);
  return isLost(middle.x) || isLost(middle.y);
}

void QvViewData::printDebugData() const {
  const auto print = [](const char* first, const KyGePoint3d& a, const char* second, const KyGePoint3d& b) {
    QvT::BugEx("%s:%lf,%lf,%lf,%s:%lf,%lf,%lf", first, a.x, a.y, a.z, second, b.x, b.y, b.z);
  };
  QvT::BugEx("\nviewWidth:%lf", GetVxlong());
  QvT::BugEx("\nviewHeight:%lf", GetVylong());
  // Both matrices are inverted to go backwards, from the cube to the surroundings of the target
  // and from there to small coordinates.
  const KyGeMatrix3d fromCube = getProjectionMat().inverse(), toSmall = getModleViewMat().inverse();
  const KyGePoint3d low = fromCube * KyGePoint3d(-1, -1, -1), high = fromCube * KyGePoint3d(1, 1, 1);
  const KyGePoint3d smallLow = toSmall * low, smallHigh = toSmall * high;
  print("pt1", low, "pt2", high);
  print("pt1", smallLow, "pt2", smallHigh);
  KyGePoint3d min, max;
  GetViewDocBound(min, max);
  QvT::BugEx("\nViewDocBound:%lf,%lf,%lf,%lf,nViewSamllDocBound:%lf,%lf,%lf,%lf", min.x, min.y, max.x, max.y,
             smallLow.x, smallLow.y, smallHigh.x, smallHigh.y);
  QvT::BugEx("\nGetVisibleDocOrthRect  isRetLogicCoord:%lf,%lf,%lf,%lf,", DxToLxDouble(min.x),
             DyToLyDouble(min.y), DxToLxDouble(max.x), DyToLyDouble(max.y));
  print("\nSamllDDocDisplayBound1", smallLow, "SamllDDocDisplayBound1", smallHigh);
  print("\n DocOrthRect minPt", min, "maxPt", max);
}

void QvViewData::printTestOpenGLPoint(const KyGePoint3d& small) const {
  // The model view matrix has to act first, as the projection expects coordinates relative to the
  // target. A point in view gives x and y from -1 to 1.
  const KyGePoint3d p = getProjectionMat() * (getModleViewMat() * small);
  QvT::BugEx("\nptTest,SamllDDoc:%lf,%lf,%lf,OpenGLProjection:%lf,%lf,%lf", small.x, small.y, small.z, p.x,
             p.y, p.z);
}
