/*
 * Draws units straight into a display's search index and checks what rectangle, fence and point
 * queries return. The tests share the fixture's builder: next() starts an entity, the Add calls
 * hang units on it, and a query gives back entity numbers to compare. The largest test sets the
 * index against a second model of the same shapes, computed by plain formulas, while units come
 * and go. The others pin down single rules, such as borders, hidden layers, clips, endless lines
 * and early exit. Clip records and the bare hit tests need no display.
 */
#include <map>
#include <random>

#include "display/unit_fixture.h"

namespace {

struct SpatialIndex : testing::Test, DrawnUnits {};

// A run of points or an arc, with answers from closed formulas of its own.
struct Figure {
  // Empty for a circle or an arc. Otherwise the figure is this polyline, and the radius and angles
  // play no part in the answers.
  Points run;
  KyGePoint2d center;
  double radius = 0, start = 0, sweep = 0;
  QvGraphUnit* unit = nullptr;

  KyGePoint2d at(double angle) const {
    return center + KyGeVector2d(std::cos(angle), std::sin(angle)) * radius;
  }
  // Adding 6 pi keeps the dividend positive, because fmod keeps its sign. With start 1.5 pi, sweep
  // pi and angle 0 the remainder is 0.5 pi, which lies within the sweep.
  bool sweeps(double angle) const { return std::fmod(angle - start + 6 * kPi, 2 * kPi) <= sweep; }

  bool meets(const KyGePoint2d& a, const KyGePoint2d& b) const {
    const KyGeVector2d d = b - a;
    for (size_t i = 0; i + 1 < run.size(); ++i) {
      const KyGeVector2d e = run[i + 1] - run[i], w = run[i] - a;
      // Solves a + d * s = run[i] + e * t. Parallel pieces divide by zero, and the infinity or NaN
      // then fails the range checks, so they count as not meeting.
      const double s = w.crossProduct(e) / d.crossProduct(e), t = w.crossProduct(d) / d.crossProduct(e);
      if (s >= 0 && s <= 1 && t >= 0 && t <= 1) return true;
    }
    const double foot = (center - a).dotProduct(d) / d.lengthSqrd();
    // Here foot is where the center projects onto the line and half is half the chord, both as
    // fractions of d. For a = (0, 0), d = (10, 0), center (5, 3) and radius 5 they are 0.5 and
    // 0.4, so the cuts are at 0.1 and 0.9. A line that misses the circle takes the root of a
    // negative number, and the NaN fails the comparisons below.
    const double half = std::sqrt((radius * radius - (a - center + d * foot).lengthSqrd()) / d.lengthSqrd());
    for (const double s : {foot - half, foot + half}) {
      if (run.empty() && s >= 0 && s <= 1 && sweeps((a - center + d * s).angle())) return true;
    }
    return false;
  }
  // Tests neighbouring points and does not close the outline, so a rectangle has to repeat its
  // first corner at the end.
  bool meets(const Points& fence) const {
    return std::adjacent_find(fence.begin(), fence.end(), [this](auto& a, auto& b) { return meets(a, b); }) !=
           fence.end();
  }
  KyGePoint2d first() const { return run.empty() ? at(start) : run[0]; }
};

TEST_F(SpatialIndex, FindsWhatFormulasFindAtAnySizeAndPlaceThroughEdits) {
  // The fixed seed makes a failing round come back on the next run.
  std::mt19937 random(7);
  const auto number = [&](double most) { return std::uniform_real_distribution<>(0, most)(random); };
  size_t crossed = 0, inside = 0, fenced = 0;
  for (const double size : {1e-2, 1.0, 1e6}) {
    const auto near = [&](const KyGePoint2d& p, double sizes) {
      return p + KyGeVector2d(number(2) - 1, number(2) - 1) * (size * sizes);
    };
    // About half the places lie far out, where a double has fewer digits left for the smallest
    // size.
    const auto somewhere = [&] { return near(random() % 2 ? KyGePoint2d() : KyGePoint2d(5e5, 4e6), 5); };
    std::map<uint64_t, Figure> figures;
    const auto add = [&] {
      Figure f{{}, somewhere(), number(size), number(2 * kPi), random() % 2 ? 2 * kPi : number(2 * kPi)};
      for (size_t points = std::array{0, 2, 5}[random() % 3]; points > 0; --points)
        f.run.push_back(near(f.center, 1));
      if (f.run.size() == 2) next().AddLine2d(f.run[0], f.run[1]);
      if (f.run.size() == 5) next().AddLines(f.run, true, false);
      if (f.run.empty() && f.sweep == 2 * kPi) next().AddCircle(f.center, f.radius);
      if (f.run.empty() && f.sweep < 2 * kPi)
        next().AddArc(f.center, f.radius, f.start, std::fmod(f.start + f.sweep, 2 * kPi), 0);
      f.unit = options.lastUnit;
      // next() has just raised count, so it is the number of this figure's entity.
      figures[count] = f;
    };
    display.index.resetIndex();
    for (int i = 0; i < 150; ++i) add();

    for (int round = 0; round < 120; ++round) {
      // Each edit swaps one figure for a new one, so the index is queried after removals while the
      // population stays at 150.
      for (int edit = 0; edit < 4; ++edit) {
        const auto gone = std::next(figures.begin(), random() % figures.size());
        QvDisplay::RemoveSpaceData(gone->second.unit, &display);
        figures.erase(gone);
        add();
      }
      // One round in three turns the rectangle; the others leave it level.
      const double angle = round % 3 ? 0 : number(2 * kPi);
      const KyGePoint2d a = somewhere();
      const KyGeVector2d u = KyGeVector2d(number(4 * size), 0).rotateBy(angle),
                         v = KyGeVector2d(0, number(4 * size)).rotateBy(angle);
      const Points border{a, a + u, a + u + v, a + v, a}, line{a, near(a, 3), near(a, 3)};
      Numbers crossing, window, fence;
      for (const auto& [id, figure] : figures) {
        // Dividing by the squared length turns each projection into a fraction of that side, so a
        // point inside has both fractions between 0 and 1.
        const double s = (figure.first() - a).dotProduct(u) / u.lengthSqrd(),
                     t = (figure.first() - a).dotProduct(v) / v.lengthSqrd();
        const bool beginsInside = s > 0 && s < 1 && t > 0 && t < 1, isCut = figure.meets(border);
        // A figure is unbroken, so one that the border does not cut lies wholly on the side where
        // it begins. One point therefore settles the matter.
        if (beginsInside || isCut) crossing.insert(id);
        if (beginsInside && !isCut) window.insert(id);
        if (figure.meets(line)) fence.insert(id);
      }
      // Two opposite corners in document coordinates, the far one first. The query gets the turn
      // separately and has to work out the sides from it.
      const QvRect corners{border[2].x, border[2].y, a.x, a.y};
      ASSERT_EQ(select(SpaceData::kCrossing, corners, angle), crossing) << size << ' ' << round;
      ASSERT_EQ(select(SpaceData::kWindow, corners, angle), window) << size << ' ' << round;
      ASSERT_EQ(this->fence(line), fence) << size << ' ' << round;
      crossed += crossing.size();
      inside += window.size();
      fenced += fence.size();
    }
    EXPECT_EQ(display.index.unitCount(), figures.size());
  }
  // Keeps the comparisons from passing on empty sets. Every window hit is also a crossing hit, so
  // the difference cannot wrap below zero.
  EXPECT_GT(std::min({crossed - inside, inside, fenced}), 200u);
}

TEST_F(SpatialIndex, PacksManyUnitsThatCrowdOrLieFarApart) {
  for (int i = 0; i < 3000; ++i) next().AddPoint({i % 60 * 1e-3, i / 60 * 1e-3});
  for (int i = 0; i < 100; ++i) next().AddPoint({7, 7});
  next().AddLine({1e300, 0, 0}, {1e300, 1, 0});
  next().AddLine({-1e200, 9, 0}, {1e200, 9, 0});
  // The grid is 60 columns by 50 rows at a spacing of 0.001. Columns 11 to 20 and rows 11 to 30
  // lie inside, which makes 10 * 20 = 200.
  EXPECT_EQ(window({0.0105, 0.0105, 0.0205, 0.0305}).size(), 200u);
  EXPECT_EQ(window({6, 6, 8, 8}).size(), 100u);
  // The level line at y = 9 was added last, so count is its number.
  EXPECT_EQ(crossing({0, 8, 1, 10}), Numbers{count});
  EXPECT_EQ(window({-HUGE_VAL, -HUGE_VAL, HUGE_VAL, HUGE_VAL}).size(), count);
  EXPECT_EQ(fence({{5, 8}, {5, HUGE_VAL}}), Numbers{count});
  EXPECT_EQ(crossing({NAN, 0, 1, 10}), Numbers{});
  // The first stretch alone would cross the line at y = 9, but one NaN corner voids the whole
  // fence.
  EXPECT_EQ(fence({{5, 8}, {5, 10}, {NAN, 0}}), Numbers{});
}

TEST_F(SpatialIndex, CountsTheBorderOnceBoxesOverlap) {
  for (const double x : {0.1, 1234.567, 500000.3}) {
    next().AddLine({x, 0.3, 0}, {x + 0.7, 4e6 + 0.1, 0});
    // The window's corners are the very ends of the line, so touching the border from within must
    // count as inside, even for coordinates that have no exact binary form.
    EXPECT_EQ(window({x, 0.3, x + 0.7, 4e6 + 0.1}), Numbers{count}) << x;
    EXPECT_EQ(fence({{x, 0.3}, {x - 1, -1}}), Numbers{count}) << x;
  }
  next().AddLine({-10, -5, 0}, {-1, -5, 0});
  // The rectangle lies above the line and shares just its lower border with it, which is not a
  // crossing. A fence along the same line does find it.
  EXPECT_EQ(crossing({-20, -5, 0, -4}), Numbers{}) << "a level line on the border";
  EXPECT_EQ(fence({{-7, -5}, {-6, -5}}), Numbers{count}) << "along it";
}

TEST_F(SpatialIndex, JudgesAnEntityByAllItsVisibleUnits) {
  int32_t isOn = 1;
  next().AddLine({0, 0, 0}, {1, 1, 0});
  options.AddLine({0, 1, 0}, {1, 0, 0});
  // The record keeps the address, so the units drawn from here on follow later changes of isOn
  // without being drawn again.
  display.record.layerOn = &isOn;
  options.AddLine({5, 5, 0}, {6, 6, 0});
  EXPECT_EQ(crossing({-1, -1, 9, 9}), Numbers{1});
  // The third line sticks out of this window and is visible, so it holds back the whole entity.
  // The sub-entity query below judges unit by unit and still returns the two diagonals.
  EXPECT_EQ(window({-1, -1, 2, 2}), Numbers{});
  EXPECT_EQ(QvDisplay::GetSubEntityData(-1, -1, 2, 2, &display, SpaceData::kWindow, false, 0)->units.size(),
            2u);
  EXPECT_FALSE(QvDisplay::IsAllInRect(-1, -1, 5.5, 5.5, &display, nullptr, 0));

  isOn = 0;
  EXPECT_EQ(window({-1, -1, 2, 2}), Numbers{1});
  EXPECT_EQ(crossing({4, 4, 7, 7}), Numbers{});
  EXPECT_EQ(fence({{5, 6}, {6, 5}}), Numbers{});
  // Extents queries still find the entity by its hidden line, unlike crossing and fence.
  EXPECT_EQ(select(SpaceData::kExtents, {4, 4, 7, 7}), Numbers{1});
  QvWindowsSelectResult met;
  EXPECT_TRUE(QvDisplay::IsAllInRect(-1, -1, 5.5, 5.5, &display, &met, 0));
  // The hidden line is reported as empty rather than outside, so it does not spoil the answer.
  EXPECT_TRUE(met.someInside && met.someEmpty && !met.someOutside);

  // Handing over a unit from the middle of the chain removes the whole entity, as the empty result
  // shows.
  QvDisplay::RemoveSpaceData(options.lastUnit->previous, &display);
  EXPECT_EQ(select(SpaceData::kExtents, {-1, -1, 9, 9}), Numbers{});
}

TEST_F(SpatialIndex, TakesASelectionLineForItsRisingDiagonal) {
  next().AddSelectLine({0, 10}, {10, 0});
  EXPECT_TRUE(display.index.hasSelectionOnlyUnits());
  // The end given as (0, 10) is not hit, because the unit stands for the diagonal from (0, 0) to
  // (10, 10).
  EXPECT_EQ(crossing({-1, 9, 1, 11}), Numbers{});
  options.AddLine({0, 0, 0}, {0.5, 0.5, 0});
  // With this filter each unit is listed for itself, so the entity appears twice, once for the
  // selection line and once for the short line.
  EXPECT_EQ(select(SpaceData::kCrossing, {-1, -1, 1, 1}, 0, QvGraphUnit::kSelectionOnly), (Numbers{1, 1}));
  EXPECT_EQ(crossing({-1, -1, 1, 1}), Numbers{1});
  QvDisplay::RemoveSpaceData(options.lastUnit, &display);
  EXPECT_FALSE(display.index.hasSelectionOnlyUnits());
}

TEST_F(SpatialIndex, FindsEndlessLinesAnywhereAndRaysInFront) {
  next().AddXline({0, 0, 0}, {3, 4, 0}, false);
  next().AddXline({0, 0, 0}, {3, 4, 0}, true);
  // The second pass repeats the queries after a rebuild, which must not lose or shorten the
  // endless units.
  for (int pass = 0; pass < 2; ++pass) {
    EXPECT_EQ(crossing({3e9 - 1, 4e9 - 1, 3e9 + 1, 4e9 + 1}), (Numbers{1, 2}));
    // Between these heights the line stays within 0.75 of x = 3e9, so a box that starts 2 further
    // right misses it.
    EXPECT_EQ(crossing({3e9 + 2, 4e9 - 1, 3e9 + 3, 4e9 + 1}), Numbers{});
    // This box lies behind the starting point, where the ray does not reach.
    EXPECT_EQ(crossing({-31, -41, -29, -39}), Numbers{1});
    EXPECT_EQ(fence({{-31, -40}, {-29, -40}}), Numbers{1});
    EXPECT_EQ(fence({{31, 40}, {29, 40}}), (Numbers{1, 2}));
    // Even a window without bounds cannot hold a line that has no ends.
    EXPECT_EQ(window({-HUGE_VAL, -HUGE_VAL, HUGE_VAL, HUGE_VAL}), Numbers{});
    display.index.rebuildByMatrix({});
  }
}

TEST_F(SpatialIndex, KeepsWhatLiesOutsideTheLogicSquareForFramesAndFollowsItsMoves) {
  next().AddLine({0, 0, 0}, {1, 1, 0});
  // The logic square of a new view is 250,000 units wide around the origin, so this line and the
  // circle fall outside it.
  next().AddLine({1e6, 0, 0}, {1e6 + 1, 1, 0});
  next().AddCircle({1e6, 0, 0}, 1);
  QvDisplay::SetEntityDisplayDataVirtualFalg(options.lastUnit, true);
  SpaceData::Units units, virtuals, statics;
  QvDisplay::GetAllDisplayDataAndVirtual(units, virtuals, statics, &display);
  EXPECT_EQ(std::tuple(units.size(), virtuals.size(), statics.size()), std::tuple(1, 0, 0));
  QvDisplay::GetAllStaticObjectDisplayData(statics, &display);
  ASSERT_EQ(statics.size(), 2u);
  // The list starts with the unit added last.
  EXPECT_EQ(statics[0], options.lastUnit);
  Numbers hits;
  // The rectangle ends at 999999.5. The circle reaches back to 999999 and is hit, while the line
  // starts at 1e6 and is not.
  QvDisplay::GetFastSelectData_ForStaticObject(
      -1, -1, 1e6 - 0.5, 1, &display, [&](auto* u) { hits.insert(u->owner.asOldId()); }, true);
  EXPECT_EQ(hits, Numbers{3});

  // Has to be taken before the zoom, which moves the logic square. The product below leads from
  // old logic coordinates through the document to new ones.
  const KyGeMatrix3d before = display.viewData.GetMatLToD();
  bool hasMoved = false;
  display.viewData.ZoomW({1e6 - 50, -50, 0}, {1e6 + 50, 50, 0}, hasMoved);
  QvDisplay::RebuildSearchSpace(
      &display, kgeMatrixProduct3d(display.viewData.GetMatDToL(), before).convertToLocalXYPlane());
  QvDisplay::GetDisplayDataAndVirtual(units, virtuals, statics = {}, &display);
  EXPECT_EQ(std::tuple(units.size(), virtuals.size(), statics.size()), std::tuple(1, 1, 0));
  // The roles have changed: the line at the origin is now the one outside the square, yet the
  // window query must still find it.
  EXPECT_EQ(display.index.GetStaticObjectList().size(), 1u);
  EXPECT_EQ(window({-1, -1, 2, 2}), Numbers{1});
}

TEST_F(SpatialIndex, StopsWhenItIsToldTo) {
  for (int i = 0; i < 5; ++i) next().AddPoint({150.0 + 20 * i, 0});
  int hits = 0;
  const auto run = [&](int enough) {
    hits = 0;
    // Returns true if the search ran to its end and false if the callback stopped it. A pixel
    // spans 20 units, so ten reach 200 and take in the points at 150, 170 and 190.
    return QvDisplay::GetDataFromPointForFastExitWhenMessage(
        0, 0, &display, [&] { return hits >= enough; }, [&](auto*) { ++hits; }, 0, true, 0,
        SpaceData::kCrossing);
  };
  EXPECT_TRUE(run(9) && hits == 3) << "within ten pixels";
  EXPECT_TRUE(!run(2) && hits == 2);
  // The question is put before the first hit is reported, so nothing is delivered here.
  EXPECT_TRUE(!run(0) && hits == 0);
}

TEST_F(SpatialIndex, NamesTheOutermostReferenceAndCutsBoxesToClips) {
  const KyDbObjectId outer = idNumbered(1), inner = idNumbered(50), line = idNumbered(60);
  // A path that begins with a null id is refused, while a null further in is skipped. The ids are
  // kept from the innermost outwards.
  EXPECT_FALSE(options.NewSubEntityPath({{}, inner}));
  param.subEntityPath = options.NewSubEntityPath({outer, {}, inner});
  EXPECT_EQ(param.subEntityPath->ids(), (std::vector{inner, outer}));
  param.clip = options.NewClipPoints();
  // The last two points are the corners of the box around the closed triangle before them.
  param.clip->AddClipBoundary(Points{{0, 0}, {4, 0}, {0, 4}, {0, 0}, {0, 0}, {4, 4}}, false);
  param.clip->AddClipBoundary(Points{{1, 1}, {2, 1}, {1, 2}, {1, 1}, {1, 1}, {2, 2}}, true);
  next().entityId = line;
  options.AddLine({1, 1, 0}, {100, 1, 0});
  options.AddCircle({50, 50, 0}, 1);
  EXPECT_EQ(only().unit->owner, line);
  // The line is cut to the clip's box and so fits this window, although it was drawn to x = 100.
  // The hit carries the outer reference's number, not the line's own 60.
  EXPECT_EQ(window({-1, -1, 5, 5}), Numbers{1});
  EXPECT_EQ(crossing({10, 0, 11, 2}), Numbers{});
  EXPECT_EQ(fence({{10, 0}, {10, 2}}), Numbers{});
  EXPECT_EQ(param.clip->referenceCount(), 3u);
  QvDisplay::RemoveSpaceData(options.lastUnit, &display);
  // The removed unit had held one of the three references.
  EXPECT_EQ(param.clip->referenceCount(), 2u);
}

TEST_F(SpatialIndex, LeavesUnitsOfOtherPassesToTheCaller) {
  GraphUnitOpt apart(display, false);
  apart.displayParam = &param;
  apart.AddLine({0, 0, 0}, {1, 1, 0});
  apart.AddCircle({0, 0, 0}, 1);
  EXPECT_FALSE(apart.NewClipPoints());
  EXPECT_EQ(crossing({-2, -2, 2, 2}), Numbers{});
  ASSERT_TRUE(apart.lastUnit && apart.lastUnit->previous);
  // These units were not put into the index, so the test has to give them back itself.
  display.index.releaseUnit(*apart.lastUnit, false, nullptr);
}

TEST(ClipRecord, IsNarrowedByTheEnclosingOne) {
  const auto made = [](const Points& corners, bool inverted) {
    QvShared<QvClipPoints> record = new QvClipPoints(1);
    record->SetClipBoundary(corners, {}, inverted);
    return record;
  };
  const auto narrowed = [&](const Points& own, const Points& other, bool inverted) {
    const auto record = made(own, false);
    record->IntersectWith(*made(other, inverted), KyGeMatrix3d::rotation(kPi / 2, KyGeVector3d::kZAxis));
    return record->Clone();
  };
  const Points square{{0, 0}, {10, 10}};
  EXPECT_TRUE(narrowed(square, {{10, 0}, {20, 10}}, false)->isEmpty);
  EXPECT_FALSE(narrowed(square, {}, false)->hasRectangle);
  EXPECT_FALSE(narrowed(square, square, true)->hasRectangle);
  EXPECT_TRUE(narrowed({}, square, true)->isInverted);
  // Before the turn the two overlap in 0..2 by 0..1. A quarter turn takes (x, y) to (-y, x), which
  // gives -1..0 by 0..2.
  const QvRect extents = narrowed(square, {{-5, -5}, {2, 1}}, false)->extents;
  EXPECT_EQ((Points{extents.min(), extents.max()}), (Points{{-1, 0}, {0, 2}}));

  const auto own = made({}, false), other = made({}, false);
  own->SetFrontBackClip(false, true, 9, -2);
  other->SetFrontBackClip(true, true, 3, -5);
  own->MergeFrontBackClip(*other);
  // The front plane was off and takes over 3, and the back plane moves from -2 to -5.
  EXPECT_EQ(std::tuple(own->isFrontClipOn, own->frontDistance, own->backDistance), std::tuple(true, 3, -5));
}

TEST(HitTests, AnswerForPointsAndEndlessLines) {
  // The line runs along the lower border, which counts as crossing.
  EXPECT_TRUE(xlineCrossesRect(0, 0, 1, 1, 5, 0, 6, 0));
  EXPECT_FALSE(xlineCrossesRect(0, 1, 1, 2, 5, 0, 6, 0));
  EXPECT_TRUE(isPointNearSegment(0, 0, 1, 0, 0.5, 0.1, 0.1));
  // The point is 0.2 / sqrt(2), or about 0.1414, away, just beyond the tolerance.
  EXPECT_FALSE(isPointNearSegment(0, 0, 1, 1, 0.6, 0.4, 0.14));
  EXPECT_TRUE(isPointNearSegment(5, 5, 5, 5, 5.5, 5.5, 0.5));
  // The reach around an end is square: the point is about 0.42 from (1, 0), but 0.3 along each
  // axis.
  EXPECT_TRUE(isPointNearSegment(0, 0, 1, 0, 1.3, 0.3, 0.32));
  EXPECT_TRUE(isPointOnXline(0, 0, 1, 1, -3, -3));
  EXPECT_FALSE(isPointOnXline(0, 0, 1, 1, 1, 1.000001));
}

}  // namespace
