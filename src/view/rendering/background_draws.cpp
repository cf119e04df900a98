/*
 * Turns the grid of the current viewport and the paper of a sheet into vertex lists for a
 * renderer. Both work in `prepareFrame` and return at once unless a flag asks for new lists; the
 * grid also raises its own flag when the view has moved away from the square it covers. Positions
 * are worked out in drawing coordinates and become small ones last, just before they are stored as
 * floats.
 */
#include "view/rendering/background_draws.h"

#include <algorithm>
#include <cmath>

#include "database/layouts/viewport_record.h"
#include "view/document.h"

namespace {

// The distances between the lines that are shown; nothing where there can be no grid.
std::optional<KyGePoint2d> shownSpacing(const KyGePoint2d& given, const QvViewData& view) {
  constexpr double kFinest = 1e-6, kPixelsBetweenLines = 21;
  const double finer = std::min(given.x, given.y), wanted = view.VlongToDlong(kPixelsBetweenLines);
  // These limits also keep the quotient below at 9e14 or less, which fits 64 bits.
  if (!std::isfinite(given.x + given.y) || finer < kFinest || wanted > 9e8 || wanted < 1e-7)
    return std::nullopt;
  if (wanted <= finer) return given;
  // Adding 4 and cutting to tens rounds up from 6. For a grid of 10 by 10, 160 wanted gives 16,
  // then 20 and a spacing of 200; 150 gives 15, then 10 and 100. Quotients below 6 come to 0,
  // which the next line raises to 1.
  const int64_t inTens = (static_cast<int64_t>(wanted / finer) + 4) / 10 * 10;
  const double spacing = static_cast<double>(std::max<int64_t>(inTens, 1)) * given.y;
  return KyGePoint2d(spacing, spacing);
}

// The lines of one direction. Line 0 goes through the origin.
struct GridRun {
  GridRun(double from, double length, double spacing, double (*toWhole)(double)) : spacing(spacing) {
    // Two directions of 15996 lines with two points each make 63984 points, which fit even if all
    // went into one list.
    constexpr double kMostGaps = 15995;  // indices have 16 bits
    const bool isOnALine = QvT::IsZero(std::fmod(from, spacing), 1e-10);
    first = isOnALine ? std::round(from / spacing) : toWhole(from / spacing);
    // Whole fives only: a length of 1234 at spacing 100 gives 10 gaps.
    gaps = static_cast<int>(std::min(std::floor(length / spacing / 5) * 5, kMostGaps));
  }
  double at(int line) const { return (first + line) * spacing; }
  // Counted from the origin and not from the first line shown, so the same lines stay major when
  // the view moves.
  bool isMajor(int line) const { return std::fmod(first + line, 10) == 0; }

  double spacing, first;
  int gaps;
};

std::array<float, 4> grey(int level) {
  const float share = static_cast<float>(level) / 255;
  return {share, share, share, 1};
}

void addOutline(QvVertexList& list, const KyGePoint3d& min, const KyGePoint3d& max) {
  const KyGePoint3d upperLeft(min.x, max.y, 0), lowerRight(max.x, min.y, 0);
  list.append({min, upperLeft, upperLeft, max, max, lowerRight, lowerRight, min});
}

void addFill(QvVertexList& list, const KyGePoint3d& min, const KyGePoint3d& max) {
  list.append({min, {min.x, max.y, 0}, max, min, {max.x, min.y, 0}, max});
}

}  // namespace

void QvVertexList::append(std::initializer_list<KyGePoint3d> points) {
  for (const KyGePoint3d& point : points) {
    indices.push_back(static_cast<uint16_t>(indices.size()));
    for (const double coordinate : {point.x, point.y, point.z})
      vertices.push_back(static_cast<float>(coordinate));
  }
}

QvGridDraw::Covered::Covered(const QvViewData& view)
    : viewWidth(view.GetVxlong()), viewHeight(view.GetVylong()) {
  // The square is centred on the view. For 1000 by 800 pixels it measures 6000, and its lower left
  // corner is at -2500, 3400, since y runs downwards in the view.
  const double pixels = 6 * std::max(viewWidth, viewHeight);
  corner = view.VToD({(viewWidth - pixels) / 2, (viewHeight + pixels) / 2, 0});
  side = view.VlongToDlong(pixels);
}

bool QvGridDraw::Covered::isLike(const Covered& other) const {
  const auto isNear = [](double a, double b) { return QvT::IsEqual(a, b, 0.001); };
  return isNear(corner.x, other.corner.x) && isNear(corner.y, other.corner.y) &&
         isNear(viewWidth, other.viewWidth) && isNear(viewHeight, other.viewHeight);
}

void QvGridDraw::prepareFrame(const QvViewData& view) {
  if (covered_ && !covered_->isLike(Covered(view))) resetSpaceBuildOptions();
  if (std::exchange(needsRebuild_, false)) rebuild(view);
}

void QvGridDraw::clear() {
  minorLines = majorLines = {};
  isBuilt = false;
}

void QvGridDraw::invalidate() {
  clear();
  resetSpaceBuildOptions();
}

void QvGridDraw::resetSpaceBuildOptions() {
  needsRebuild_ = true;
  covered_.reset();
}

void QvGridDraw::rebuild(const QvViewData& view) {
  clear();
  const KyDbViewportTableRecord* viewport = Qv::FastGetCurrentViewportRecord(document_.DataBase());
  isFrontClipAtEye = viewport && viewport->frontClipAtEye();
  // Set even when no grid follows, as the viewport has been read by then.
  isBuilt = true;
  const auto spacing = viewport ? shownSpacing(viewport->gridIncrements(), view) : std::nullopt;
  if (!spacing) return;
  const Covered& square = covered_.emplace(view);
  const bool isOnWhite = view.GetViewColorType() == 1;
  minorLines.color = grey(isOnWhite ? 210 : 40);
  majorLines.color = grey(isOnWhite ? 180 : 70);

  const GridRun x(square.corner.x, square.side, spacing->x, [](double lines) { return std::ceil(lines); });
  const GridRun y(square.corner.y, square.side, spacing->y, [](double lines) { return std::floor(lines); });
  const auto add = [&](bool isMajor, const KyGePoint3d& start, const KyGePoint3d& end) {
    (isMajor ? majorLines : minorLines).append({view.DToS(start), view.DToS(end)});
  };
  // Lines end on the outermost lines of the other direction, not on the edge of the square.
  for (int i = 0; i <= x.gaps; ++i) add(x.isMajor(i), {x.at(i), y.at(0), 0}, {x.at(i), y.at(y.gaps), 0});
  for (int i = 0; i <= y.gaps; ++i) add(y.isMajor(i), {x.at(0), y.at(i), 0}, {x.at(x.gaps), y.at(i), 0});
}

void QvLayoutBackground::prepareFrame(const QvViewData& view) {
  // The order matters: while the paper is disabled the flag stays set, so it is still prepared
  // once enabled.
  if (!isEnabled || !std::exchange(isDirty_, false)) return;
  const auto at = [&](double x, double y) { return view.DToS({origin.x + x, origin.y + y, 0}); };
  addOutline(outline, at(0, 0), at(width, height));
  addFill(sheet, at(0, 0), at(width, height));
  // A sheet of 420 by 297 has a shadow 2.394 wide, which begins 5.0274 from the left and ends as
  // far below the top.
  const double offset = 0.0057 * std::max(width, height), inset = 2.1 * offset;
  addFill(shadow, at(inset, -offset), at(width + offset, 0));
  addFill(shadow, at(width, -offset), at(width + offset, height - inset));
  addOutline(printable, at(left, bottom), at(width - right, height - top));
}

void QvLayoutBackground::clear() {
  outline = printable = sheet = shadow = {};
  // Goes together with emptying the lists, because preparing appends to them.
  isDirty_ = true;
}
