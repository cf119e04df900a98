/*
 * Checks how a view maps between document, logic, pixel and small single-precision coordinates. A
 * test builds a view, zooms or resizes it and compares the mappings with values worked out by
 * hand. ZoomW moves the logic range when a window falls outside it and reports that through its
 * flag. ReCalcData then fits the range and the small coordinates to what is shown, so several
 * tests look at the view before and after that call.
 */
#include "display/frames/view_data.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "display/appearance/build_limits.h"
#include "foundation/scoped.h"

namespace {

constexpr double kNan = std::numeric_limits<double>::quiet_NaN();
constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kRange = QvViewData::c_uiLlong;

QvViewData makeView() { return {1700, 1200, 0}; }

void expectNear(const KyGePoint3d& a, const KyGePoint3d& b, double tolerance) {
  EXPECT_NEAR(a.x, b.x, tolerance);
  EXPECT_NEAR(a.y, b.y, tolerance);
  EXPECT_NEAR(a.z, b.z, tolerance);
}

// Everything that a view answers is derived from these.
std::vector<double> stateOf(const QvViewData& view) {
  // Uses points off the origin, so a change of either scale or offset shows up when two states are
  // compared.
  const KyGePoint3d corner = view.VToD({0, 0, 0}), logic = view.DToL({1, 2, 0}), small = view.DToS({1, 2, 0});
  return {corner.x, corner.y, logic.x, logic.y, small.x, small.y, view.VlongToDlong(1), view.getPointSize()};
}

TEST(ViewData, ANewViewShowsTheOriginInItsMiddle) {
  const QvViewData view = makeView();
  expectNear(view.DToV({0, 0, 7}), {850, 600, 7}, 1e-9);
  // A pixel spans 20 units and pixel rows count downwards, so 40 units up means two rows less.
  expectNear(view.DToV({20, 40, 0}), {851, 598, 0}, 1e-9);
  expectNear(view.DToL({0, 0, 0}), {kRange / 2, kRange / 2, 0}, 1e-6);
  EXPECT_DOUBLE_EQ(view.VlongToDlong(1), 20);
  EXPECT_DOUBLE_EQ(view.DlongToLlong(250000), kRange);
}

TEST(ViewData, AWindowIsShownWholeAndAllMappingsAgree) {
  for (const double size : {1e-2, 1.0, 1e6}) {
    for (const double place : {0.0, 123456.0, -1e9}) {
      QvViewData view = makeView();
      const KyGePoint3d min(place, -place, 0), max(place + 2 * size, -place + size, 0);
      bool changed = false;
      // The corners are passed in reverse, which must make no difference.
      ASSERT_TRUE(view.ZoomW(max, min, changed));
      // Half a millionth of a pixel, or what coordinates so far out can tell apart.
      const double pixels = 1e-6 + view.DlongToVlong(std::abs(place) * 1e-15);
      // The window is twice as wide as high. Its width fills 1700 pixels, so its height takes 850,
      // and the remaining 350 are split into margins of 175 above and below.
      expectNear(view.DToV(min), {0, 1025, 0}, pixels);
      expectNear(view.DToV(max), {1700, 175, 0}, pixels);
      // The mappings have to agree both right after the zoom and after the range has been fitted
      // again.
      for (const bool renewed : {false, true}) {
        if (renewed) view.ReCalcData();
        const KyGePoint3d seen = view.VToD({300, 400, 5});
        const double tolerance = size * 1e-9 + std::abs(place) * 1e-15;
        expectNear(view.LToD(view.VToL({300, 400, 5})), seen, tolerance);
        expectNear(view.GetMatDToL() * seen, view.DToL(seen), kRange * 1e-6);
        expectNear(view.getSmallCoordinatesToDoc() * view.DToS(seen), seen, tolerance);
        EXPECT_FALSE(view.TestOutOfTheScopeRange());
      }
    }
  }
}

TEST(ViewData, TheLogicRangeMovesOnlyForWindowsOutsideIt) {
  QvViewData view = makeView();
  bool changed = false;
  // Reaches exactly to the edges of the range of 250,000 units, which still counts as inside.
  view.ZoomW({-125000, -125000, 0}, {125000, 125000, 0}, changed);
  EXPECT_FALSE(changed);
  view.ZoomW({130000, 0, 0}, {131000, 500, 0}, changed);
  EXPECT_TRUE(changed);
  // The range is now centred on the new window, and the next check shows it sixteen times as wide
  // as the window.
  expectNear(view.DToL({130500, 250, 0}), {kRange / 2, kRange / 2, 0}, 1e-3);
  EXPECT_DOUBLE_EQ(view.DlongToLlong(16000), kRange);
  view.ZoomW({130000, 0, 0}, {131000, 500, 0}, changed);
  EXPECT_TRUE(changed) << "nobody but the caller clears it";
}

TEST(ViewData, WhatIsNotFiniteChangesNothing) {
  QvViewData view = makeView();
  const std::vector<double> before = stateOf(view);
  bool changed = false;
  for (const double bad : {kNan, kInfinity, -kInfinity, 1e300}) {
    // Spoils each of the four window coordinates in turn, because one bad value must be enough for
    // a refusal.
    for (int i = 0; i < 4; ++i) {
      double window[] = {0, 0, 10, 10};
      window[i] = bad;
      EXPECT_FALSE(view.ZoomW({window[0], window[1], 0}, {window[2], window[3], 0}, changed));
    }
    EXPECT_FALSE(view.ZoomOffset(bad, 0));
    EXPECT_FALSE(view.ZoomScale(0, bad, 2));
  }
  EXPECT_FALSE(view.ZoomScale(0, 0, 1e-300));
  EXPECT_FALSE(view.setViewSize(0, 100, changed));
  // These factors are reported as handled, yet the comparison below shows that they change
  // nothing.
  for (const double factor : {0.0, -1.0, kNan}) EXPECT_TRUE(view.ZoomScale(100, 100, factor));
  EXPECT_FALSE(changed);
  EXPECT_EQ(stateOf(view), before);
}

TEST(ViewData, EndlessZoomsStayFiniteAndFindBack) {
  for (const double factor : {1e3, 1e-3}) {
    for (const double place : {0.0, 1e9}) {
      QvViewData view = makeView();
      bool changed = false;
      view.ZoomW({place, place, 0}, {place + 100, place + 100, 0}, changed);
      // 200 steps by a thousand would reach 1e600, far beyond a double, so the view has to stop at
      // a limit of its own.
      for (int i = 0; i < 200; ++i) {
        view.ZoomScale(850, 600, factor);
        if (i % 3 == 0) view.ReCalcData(i);
        for (const double value : stateOf(view)) ASSERT_TRUE(std::isfinite(value)) << i;
      }
      ASSERT_TRUE(view.ZoomW({0, 0, 0}, {1700, 1200, 0}, changed));
      // An ordinary window must still work afterwards: 1700 units across 1700 pixels.
      EXPECT_NEAR(view.VlongToDlong(1), 1, 1e-9);
    }
  }
}

TEST(ViewData, ScalingKeepsThePointUnderThePixel) {
  QvViewData view = makeView();
  const KyGePoint3d pinned = view.VToD({100, 1000, 0});
  ASSERT_TRUE(view.ZoomScale(100, 1000, 2));
  EXPECT_DOUBLE_EQ(view.VlongToDlong(1), 10);
  expectNear(view.DToV(pinned), {100, 1000, 0}, 1e-6);

  ASSERT_TRUE(view.ZoomOffset(10, 0));
  // Moving the view ten pixels to the right shifts its content ten to the left.
  expectNear(view.DToV(pinned), {90, 1000, 0}, 1e-6);
}

TEST(ViewData, AWindowWithoutSizeMovesTheViewOnly) {
  QvViewData view = makeView();
  // The first point lies inside the logic range and the second far outside, so the range has to
  // follow the view even though the scale stays.
  for (const KyGePoint3d& point : {KyGePoint3d(50, 60, 0), KyGePoint3d(1e7, 0, 0)}) {
    bool changed = false;
    ASSERT_TRUE(view.ZoomW(point, point, changed));
    expectNear(view.DToV(point), {850, 600, 0}, 1e-6);
    EXPECT_DOUBLE_EQ(view.VlongToDlong(1), 20);
    EXPECT_FALSE(view.TestOutOfTheScopeRange());
  }
}

TEST(ViewData, AnotherSizeShowsTheSameWindow) {
  QvViewData view = makeView();
  bool changed = false;
  view.ZoomW({0, 0, 0}, {100, 100, 0}, changed);
  ASSERT_TRUE(view.setViewSize(500, 1000, changed));
  KyGePoint3d min, max;
  view.GetViewDocBound(min, max);
  // The width of 100 units now fills 500 pixels, which is 5 to a unit. The 1000 rows then show 200
  // units around the middle at 50.
  expectNear(min, {0, -50, 0}, 1e-9);
  expectNear(max, {100, 150, 0}, 1e-9);
  EXPECT_FALSE(changed);
}

TEST(ViewData, SmallCoordinatesSuitSinglePrecision) {
  struct {
    // Small windows are enlarged and huge ones reduced to sizes a float handles well: 0.05 * 1e6
    // is 5e4 and 1e17 * 1e-13 is 1e4.
    double side, factor;
  } const cases[] = {{0.05, 1e6}, {0.5, 1}, {1e15, 1}, {1e17, 1e-13}};
  for (const auto& [side, factor] : cases) {
    QvViewData view(1000, 1000, 0);
    bool changed = false;
    view.ZoomW({1000, 1000, 0}, {1000 + side, 1000 + side, 0}, changed);
    view.ReCalcData();
    EXPECT_NEAR(view.DlongToSDlong(1) / factor, 1, 1e-9) << side;
    EXPECT_NEAR(view.DlongToLlong(side) / kRange, 1 / 32.0, 1e-6);
    EXPECT_FALSE(view.TestFloatPrecisionOfTheScopeRange()) << side;
  }
}

TEST(ViewData, InThreeDimensionsSmallCoordinatesAreThoseOfTheDocument) {
  QvViewData view = makeView();
  // Sets the shared mode for the length of this test. ReCalcData has to come after it, since the
  // small coordinates are worked out there.
  const Scoped inSpace(unitInsertionMode, QvUnitInsertion::kStaticOnly);
  view.ReCalcData();
  expectNear(view.DToS({3, 4, 5}), {3, 4, 5}, 0);
}

TEST(ViewData, TellsWhenPrecisionNoLongerSuffices) {
  QvViewData view = makeView();
  EXPECT_FALSE(view.TestFloatPrecisionOfTheScopeRangeFromAutoRegen());
  EXPECT_FALSE(view.TestMaxScaleOfTheScopeRange());
  bool changed = false;
  view.ZoomW({10000, 10000, 0}, {10001, 10001, 0}, changed);
  // The window is one unit wide but the range still dates from the wide view, so the old small
  // coordinates are too coarse until ReCalcData.
  EXPECT_TRUE(view.TestFloatPrecisionOfTheScopeRange());
  EXPECT_TRUE(view.TestMaxScaleOfTheScopeRange());
  view.ReCalcData();
  EXPECT_FALSE(view.TestFloatPrecisionOfTheScopeRange());
  EXPECT_FALSE(view.TestMaxScaleOfTheScopeRange());

  changed = false;
  view.ZoomW({0, 0, 0}, {1, 1, 0}, changed);
  // ReCalcData has shrunk the range around (10000, 10000), so the origin, covered before, now lies
  // outside.
  EXPECT_TRUE(changed);
  view.ZoomOffset(1e6, 0);
  // Unlike ZoomW, an offset leaves the range where it is. This one shifts the view by about 833
  // units.
  EXPECT_TRUE(view.TestOutOfTheScopeRange());
}

TEST(ViewData, SizesOfPointsAreOneZoomBehind) {
  QvViewData view = makeView();
  view.recalculatePointSize();
  // Ten pixels of 20 units each.
  EXPECT_DOUBLE_EQ(view.getPointSize(), 200);
  view.ZoomScale(850, 600, 2);
  EXPECT_DOUBLE_EQ(view.getPointSize(), 200);
  view.ZoomScale(850, 600, 2);
  // The second zoom leads to 5 units a pixel, but the size still belongs to the 10 before it.
  // recalculatePointSize() catches up to 50.
  EXPECT_DOUBLE_EQ(view.getPointSize(), 100);
  view.recalculatePointSize();
  EXPECT_DOUBLE_EQ(view.getPointSize(), 50);
}

TEST(ViewData, AnotherDisplayTakesTheViewButKeepsItsSettings) {
  QvViewData view = makeView(), other(10, 10, 0);
  bool changed = false;
  view.ZoomW({1e6, 0, 0}, {1e6 + 17, 12, 0}, changed);
  view.ReCalcData();
  view.setPaperSpace(true);
  // Takes over the scale and the offsets, though the target was built with another size, but not
  // the paper space setting.
  view.copyTo(&other);
  EXPECT_EQ(stateOf(other), stateOf(view));
  EXPECT_FALSE(other.isPaperSpace());
}

TEST(ViewData, LineWidthsAndColours) {
  QvViewData view = makeView();
  // A unit is a little under 4,295 logic ones, so the fraction is cut off, not rounded.
  EXPECT_EQ(view.calcStokeLineSize(1), 4294);
  EXPECT_EQ(view.calcStokeLineSize(1e300), INT32_MAX);
  EXPECT_EQ(view.calcStokeLineSize(-1), 0);
  EXPECT_EQ(view.calcStokeLineSize(-2), -2);

  EXPECT_EQ(view.GetViewColorType(), 0);
  view.SetViewColor(255, 255, 255);
  EXPECT_EQ(view.GetViewColorType(), 1);
  view.SetViewColor(128, 128, 128);
  EXPECT_EQ(view.GetViewColorType(), 2);
  view.setPaperSpace(true);
  // In paper space the grey set above no longer counts.
  EXPECT_EQ(view.GetViewColorType(), 1);
}

}  // namespace

TEST(ViewData, AllThatWasSeenAtARebuildStaysInANarrowerView) {
  QvViewData view(1700, 1200, 0);
  bool changed = false;
  view.ZoomW({0, 0, 0}, {100, 100, 0}, changed);
  view.ReCalcData();
  // After ReCalcData the narrower view keeps the full width seen before, 1700 / 12 = 141.67 units,
  // and not just the 100 that were asked for.
  view.setViewSize(1200, 1200, changed);
  EXPECT_NEAR(view.VlongToDlong(1200), 141.67, 0.01);

  KyGePoint3d min, max;
  view.GetFullViewDocBound(min, max);
  // The far corner has to land exactly on the corner of the projection's cube, so there is no
  // tolerance here.
  EXPECT_EQ(view.getProjectionMat() * (view.getModleViewMat() * view.DToS(max)), KyGePoint3d(1, 1, -1));
  EXPECT_TRUE(view.IsCorrectDisplayOrder());
}
