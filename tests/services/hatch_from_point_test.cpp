/*
 * Draws curves, picks a point among them and checks the hatch that is found around it. Most tests
 * compare areas: pick asks for the hatch, faceArea adds up its loops by way of areaOf, and the sum
 * is held against one worked out by hand. Others look at the loop types, the vertices or the
 * absence of a face. Curves must be in the drawing before the pick, and what a test adds stays
 * there for its later picks unless it is erased.
 */
#include "services/boundaries/hatch_from_point.h"

#include <gtest/gtest.h>

#include <numbers>

#include "database/runtime/globals.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/intersection.h"
#include "entities/curves/spline.h"
#include "entities/hatches/hatch.h"
#include "foundation/scoped.h"
#include "services/boundaries/boundary_builder.h"
#include "support/shown_drawing.h"

namespace {

constexpr double kPi = std::numbers::pi;
using Hatch = std::unique_ptr<KyDbHatch>;

// By the integral along the loop, whose edges must join. Positive for one that runs counter-clockwise.
double areaOf(const KyDbHatchLoopRecord& loop) {
  // Each piece adds half the cross product of position and direction, summed along it. For a bulge
  // segment that is exact: the triangle from the origin to its chord, plus the area between chord
  // and arc. Other curves are summed at the middles of 2000 steps, so tests with ellipses or
  // splines allow larger errors.
  double area = 0;
  std::vector<KyGePoint2d> ends;
  loop.walk([&](const auto& piece) {
    if constexpr (std::is_same_v<decltype(piece), const QvBulgeSegment&>) {
      area += piece.start.asVector().crossProduct(piece.end.asVector()) / 2 + piece.areaOverChord();
    } else {
      KyGeInterval range;
      piece.getInterval(range);
      constexpr int kSteps = 2000;
      const double step = (range.upper - range.lower) / kSteps;
      for (int i = 0; i < kSteps; ++i) {
        const double t = range.lower + (i + 0.5) * step;
        area += piece.evalPoint(t).asVector().crossProduct(piece.getFirstDeriv(t)) * step / 2;
      }
      ends.insert(ends.end(), {piece.evalPoint(range.lower), piece.evalPoint(range.upper)});
    }
  });
  // The ends come in pairs of start and end, so an odd index is the end of one curve and the next
  // entry the start of the following one. The remainder leads from the last end back to the first
  // start: with two curves, 1 is compared with 2 and 3 with 0. Bulge segments add no ends and are
  // not compared.
  for (size_t i = 1; i < ends.size(); i += 2)
    EXPECT_LT(ends[i].distanceTo(ends[(i + 1) % ends.size()]), 1e-6);
  return area;
}

class HatchFromPoint : public testing::Test, protected ShownDrawing {
 protected:
  static void SetUpTestSuite() { installEntityGeometry(); }

  // The window of 100 by 100 around the origin has to hold whatever a test draws. The callee takes
  // the list of curves before the layer, the other way round from here. The returned hatch belongs
  // to the caller.
  Hatch pick(double x, double y, int option = 1, const char* layer = nullptr,
             KyArray<KyDbObjectId>* only = nullptr, double tolerance = -1) {
    KyDbExtents window({-50, -50, 0}, {50, 50, 0});
    return Hatch(Qv::BuilderHatchFromPoint({x, y, 0}, static_cast<Qv::IslandOption>(option), &window, only,
                                           layer, tolerance));
  }
  // 0 without a face.
  static double faceArea(const Hatch& hatch) {
    double area = 0;
    for (int i = 0; hatch && i < hatch->numLoops(); ++i) {
      // The first loop is the outline and the others are holes in it. The absolute value makes the
      // result independent of the direction in which a loop runs.
      area += std::abs(areaOf(*hatch->getKyDbHatchImp()->loopAt(i))) * (i == 0 ? 1 : -1);
    }
    return area;
  }
  static std::vector<int32_t> loopTypes(const Hatch& hatch) {
    std::vector<int32_t> types;
    for (int i = 0; hatch && i < hatch->numLoops(); ++i) types.push_back(hatch->loopTypeAt(i));
    return types;
  }
  KyDbObjectId addBox(double x1, double y1, double x2, double y2) {
    // The second corner is there twice on purpose, so every box also brings an edge without
    // length. The last edge comes from the closed flag, not from a repeated first corner.
    KyDbPolyline* box = newPolyline({{x1, y1}, {x2, y1}, {x2, y1}, {x2, y2}, {x1, y2}});
    box->setClosed(true);
    return add(box);
  }
  void addCircle(double x, double y, double radius) { add(new KyDbCircle({x, y}, radius)); }
};

TEST_F(HatchFromPoint, FindsACellOfAGridTheSameEachTime) {
  // Five lines each way, 2 apart in x and 3 in y, make sixteen cells of area 6. They run on by 1
  // past the grid, so the loop has to leave out these loose ends.
  for (double at = 0; at <= 4; ++at) {
    addLine({at * 2, -1}, {at * 2, 13});
    addLine({-1, at * 3}, {9, at * 3});
  }
  const Hatch first = pick(3, 4);
  ASSERT_NEAR(faceArea(first), 6, 1e-9);
  const auto& corners = first->getKyDbHatchImp()->loops.at(0).vertices;
  ASSERT_EQ(corners.size(), 4u);
  for (int run = 0; run < 100; ++run) {
    const Hatch again = pick(3, 4);
    ASSERT_EQ(loopTypes(again), loopTypes(first));
    // Compared without a tolerance, as even the first vertex and the last digits must be the same
    // in each run.
    ASSERT_TRUE(std::ranges::equal(again->getKyDbHatchImp()->loops[0].vertices, corners, [](auto a, auto b) {
      return a.point.x == b.point.x && a.point.y == b.point.y && a.bulge == b.bulge;
    }));
  }
  // This point lies between the loose ends to the right of the grid, where nothing closes the
  // space.
  EXPECT_FALSE(pick(8.5, 4));
  EXPECT_FALSE(pick(30, 30));
  for (const double x : {1, 3, 5, 7}) {
    for (const double y : {1, 4, 7, 10}) EXPECT_NEAR(faceArea(pick(x, y, 1, nullptr, nullptr, 0)), 6, 1e-9);
  }
}

TEST_F(HatchFromPoint, FindsTheLoopOfASplineThatLiesThereTwice) {
  const auto addLoop = [this] {
    auto* spline = new KyDbSpline;
    spline->setFitData(
        KyArray<KyGePoint3d>{
            {1.22, 6.83, 0}, {8.4, 4.54, 0}, {-8.1, -2.82, 0}, {-1.88, 4.53, 0}, {0.77, -7.21, 0}},
        3, 0, {}, {});
    add(spline);
  };
  // The area with one spline is the measure for the second pick, when each edge has an exact
  // double.
  addLoop();
  const double area = faceArea(pick(-3, 2.4));
  EXPECT_GT(area, 10);
  addLoop();
  EXPECT_NEAR(faceArea(pick(-3, 2.4)), area, 1e-6);
}

TEST_F(HatchFromPoint, FindsTheLensOfTwoCircles) {
  addCircle(0, 0, 1);
  addCircle(0, 1, 1);
  // Both circles have radius 1 and pass through each other's centre, which gives a lens of about
  // 1.228. It has two vertices, one where each arc starts. The rest of the lower circle is pi less
  // the lens.
  const double lens = 2 * kPi / 3 - std::sqrt(3) / 2;
  EXPECT_NEAR(faceArea(pick(0, 0.5)), lens, 1e-9);
  EXPECT_EQ(pick(0, 0.5)->getKyDbHatchImp()->loops.at(0).vertices.size(), 2u);
  EXPECT_NEAR(faceArea(pick(0, -0.5)), kPi - lens, 1e-9);
}

TEST_F(HatchFromPoint, FindsOutlinesFromBelowWhereTheyAreShown) {
  // With the normal turned down, x runs the other way: the box stored from -20 to 0 is shown from
  // 0 to 20, and the inner one from 4 to 8. A pick at the stored place must find nothing.
  edit(addBox(-20, 0, 0, 10))->setNormal({0, 0, -1});
  edit(addBox(-8, 2, -4, 6))->setNormal({0, 0, -1});
  EXPECT_NEAR(faceArea(pick(1, 1)), 200 - 16, 1e-9);
  EXPECT_NEAR(faceArea(pick(5, 5)), 16, 1e-9);
  EXPECT_FALSE(pick(-5, 5));
}

TEST_F(HatchFromPoint, GivesIslandsTheirTypes) {
  addBox(0, 0, 20, 10);
  for (const double x : {4, 10, 16}) addCircle(x, 5, 2);
  addCircle(10, 5, 1);
  // The small circle inside the middle one changes nothing here, since it lies within a hole: 20 *
  // 10 less three circles of 4 * pi.
  EXPECT_NEAR(faceArea(pick(1, 1)), 200 - 12 * kPi, 1e-9);
  EXPECT_EQ(loopTypes(pick(1, 1, 0)), (std::vector{7}));
  EXPECT_EQ(loopTypes(pick(1, 1, 1)), (std::vector{7, 22, 22, 22}));
  EXPECT_EQ(loopTypes(pick(1, 1, 2)), (std::vector{7, 22, 6, 6}));

  // Among all curves the innermost face lies within a hole of the outermost.
  KyArray<KyDbObjectId> all;
  for (const KyDbObjectId id : crossing({-1, -1}, {21, 11})) all.append(id);
  EXPECT_EQ(loopTypes(Hatch(QvBoundaryBuilder().build({10, 5, 0}, 1, all, 1e-3))), (std::vector{6}));
}

TEST_F(HatchFromPoint, FollowsEllipsesAndArcsEitherWayUp) {
  // The half axes are 5 and 2, so the area is 10 * pi, and the line along the long axis leaves 5 *
  // pi on each side.
  add(new KyDbEllipse({0, 0, 0}, KyGeVector3d::kZAxis, {3, 4, 0}, 0.4));
  addLine({-6, -8}, {6, 8});
  for (const double side : {1, -1}) EXPECT_NEAR(faceArea(pick(side, 0)), 5 * kPi, 1e-5);

  // From below, the quarter from 0 to 90 degrees is that from 180 to 90.
  auto* arc = new KyDbArc(KyGePoint3d(20, 0, 0), 4, 0, kPi / 2);
  arc->setNormal({0, 0, -1});
  add(arc);
  addLine({16, 0}, {20, 0});
  addLine({20, 0}, {20, 4});
  EXPECT_NEAR(faceArea(pick(19, 1)), 4 * kPi, 1e-9);

  // One that ends where it starts is a whole turn.
  add(new KyDbArc(KyGePoint3d(30, 0, 0), 4, 1, 1));
  EXPECT_NEAR(faceArea(pick(30, 0)), 16 * kPi, 1e-9);

  auto* ellipse = new KyDbEllipse({0, 20, 0}, {0, 0, -1}, {4, 0, 0}, 0.5, 0, kPi);
  // Which half is drawn depends on the downward normal, so a point on the curve itself, a little
  // after its start, tells the side to pick on. It is taken before the drawing gets the ellipse.
  const KyGePoint2d inside = ellipse->planeCurve().evalPoint(ellipse->planeCurve().startAng() + 1);
  add(ellipse);
  addLine({-4, 20}, {4, 20});
  EXPECT_NEAR(faceArea(pick(0, inside.y)), 4 * kPi, 1e-5);
}

TEST_F(HatchFromPoint, KeepsClockwiseArcsBesideASpline) {
  // The parabola y = 9 - x * x, closed by its base, with a bite out of that and one out of its flank.
  KyGeNurbCurve2d parabola;
  parabola.set(2, {0, 0, 0, 1, 1, 1}, {{-3, 0}, {0, 18}, {3, 0}}, KyArray<double>(), false);
  add(new KyDbSpline(parabola));
  addLine({-5, 0}, {5, 0});
  addCircle(-1.5, 0, 0.5);
  add(newPolyline({{2, 0}, {0, 0}}, 0, 0.5));
  // The base halves the circle of radius 0.5, so that bite is pi / 8. The other arc runs from
  // right to left with a positive bulge and so rises into the face.
  const double bites = kPi / 8 + QvBulgeSegment{{2, 0}, {0, 0}, 0.5}.areaOverChord();
  const Hatch whole = pick(0, 4);
  EXPECT_NEAR(faceArea(whole), 36 - bites, 1e-5);
  EXPECT_EQ(loopTypes(whole), (std::vector{5}));

  addLine({-5, 5}, {5, 5});
  // The line at 5 meets the parabola at x = -2 and 2 and cuts off a cap of 32 / 3. Both bites stay
  // in the lower part.
  EXPECT_NEAR(faceArea(pick(0, 4)), 36 - bites - 32.0 / 3, 1e-5);
  EXPECT_NEAR(faceArea(pick(0, 6)), 32.0 / 3, 1e-5);
}

TEST_F(HatchFromPoint, FindsAnIslandInTheFarEndOfASpline) {
  auto* drop = new KyDbSpline;
  drop->setFitData(
      {{4, -1, 0}, {8, 0, 0}, {30, 4, 0}, {8, 8, 0}, {4, 9, 0}, {0, 8, 0}, {-1, 4, 0}, {0, 0, 0}, {4, -1, 0}},
      3, 0, {}, {});
  add(drop);
  // The circle sits near the tip at x = 30, far from the pick, and must still show up as a second
  // loop.
  addCircle(24, 4, 0.3);
  EXPECT_EQ(loopTypes(pick(2, 6)).size(), 2);
}

TEST_F(HatchFromPoint, LeavesOutAllThingsInARoomThatHideItsWalls) {
  // A room with a pillar in its wall that reaches in between the things.
  add(newPolyline(
      {{-40, -40}, {0, -40}, {0, -2.5}, {1, -2.5}, {1, -40}, {40, -40}, {40, 40}, {-40, 40}, {-40, -40}}));
  // The pillar is 1 wide and reaches from -40 to -2.5, which takes 37.5 off the square.
  double area = 80 * 80 - 37.5;
  const auto addThing = [&](double x, double y) {
    addCircle(x, y, 0.7);
    area -= kPi * 0.49;
  };
  for (const double side : {-4, 4}) {
    for (const double y : {-2, 2, 6}) addThing(side, y);
    // Gives (0, -1.5) and (0, 5.5), which with the six at the sides form a ring of eight around
    // the pick at (0, 2).
    addThing(0, 2 + side * 0.875);
  }
  addThing(30, 30);
  EXPECT_NEAR(faceArea(pick(0, 2)), area, 1e-6);
  // Twenty in a row, 1.5 apart with a diameter of 1.4, so they never touch each other. They stay
  // to the left of the ring.
  for (int i = 0; i < 1000; ++i) addThing(-39 + i % 20 * 1.5, -39 + i / 20 * 1.5);
  EXPECT_NEAR(faceArea(pick(0, 2)), area, 1e-6);
}

TEST_F(HatchFromPoint, FollowsWallsAroundManyThingsToAnOpenDoor) {
  for (int i = 0; i < 32 * 32; ++i) addCircle(i % 32 * 2 - 31, i / 32 * 2 - 31, 0.5);
  const KyGePoint2d corners[] = {{-40, 0}, {-40, 40}, {40, 40}, {40, -40}, {-40, -40}, {-40, -1}};
  // Five lines join the six corners and leave a door of length 1 in the left wall, from -1 to 0.
  // Until it is shut, no face may be found.
  for (int i = 0; i < 5; ++i) addLine(corners[i], corners[i + 1]);
  EXPECT_FALSE(pick(0, 0));
  addLine(corners[5], corners[0]);
  EXPECT_NEAR(faceArea(pick(0, 0)), 80 * 80 - 32 * 32 * kPi / 4, 1e-6);
}

TEST_F(HatchFromPoint, FindsWallsWhereTheirDashesLeaveAGap) {
  // A gap of 9 is three times the side of the cell between 4 and 7, so the walls have to count as
  // whole lines, whatever part of them is shown.
  const KyDbObjectId dashed = addLinetype("dashed", {2, -9});
  for (const double at : {4, 7}) {
    edit(addLine({at, -40}, {at, 40}))->setLinetype(dashed);
    edit(addLine({-40, at}, {40, at}))->setLinetype(dashed);
  }
  EXPECT_NEAR(faceArea(pick(5, 5)), 9, 1e-9);
  display().viewData.SetViewAng(kPi / 4);
  EXPECT_NEAR(faceArea(pick(5, 5)), 9, 1e-9);
  for (int i = 0; i < 1000; ++i) addCircle(-39 + i % 50 * 0.8, -39 + i / 50 * 0.8, 0.3);
  EXPECT_NEAR(faceArea(pick(5, 5)), 9, 1e-9);
}

TEST_F(HatchFromPoint, FindsARoomWhoseColumnsTouchItsWalls) {
  // The same shift means different things to the columns: a positive one pushes the first and
  // third through their walls but leaves a gap at the second, and a negative one does the reverse.
  // Either way the columns must be taken off the area.
  for (const double beyond : {0.0, 1e-7, -1e-7, 1e-5, -1e-5}) {
    for (const double radius : {0.1, 0.5, 3.0}) {
      const KyDbObjectId room = addBox(0, 0, 20, 20);
      const KyDbObjectId columns[] = {add(new KyDbCircle({radius - beyond, 9}, radius)),
                                      add(new KyDbCircle({9, radius + beyond}, radius)),
                                      add(new KyDbCircle({9, 20 - radius + beyond}, radius))};
      EXPECT_NEAR(faceArea(pick(10, 10)), 400 - 3 * kPi * radius * radius, 1e-3) << beyond << ' ' << radius;
      // The next round draws in the same place, so this one has to be cleared away first.
      edit(room)->erase();
      for (const KyDbObjectId column : columns) edit(column)->erase();
    }
  }
}

TEST_F(HatchFromPoint, TakesOnlyTheCurvesItIsToldTo) {
  const KyDbObjectId outer = addBox(0, 0, 10, 10);
  edit(outer)->setLayer(addLayer("walls"));
  const KyDbObjectId inner = addBox(2, 2, 6, 6);
  EXPECT_NEAR(faceArea(pick(3, 3)), 16, 1e-9);
  // With the inner box on another layer, the outer one is found around the same point.
  EXPECT_NEAR(faceArea(pick(3, 3, 1, "walls")), 100, 1e-9);
  EXPECT_FALSE(pick(3, 3, 1, "none"));
  KyArray<KyDbObjectId> only{inner};
  EXPECT_FALSE(pick(8, 8, 1, nullptr, &only));

  KyDbExtents point;
  EXPECT_FALSE(Qv::BuilderHatchFromPoint({3, 3, 0}, Qv::kNoIslands, &point));
  EXPECT_TRUE(Hatch(Qv::BuilderHatchFromPoint({3, 3, 0}, Qv::kNoIslands)));
  // At this limit the call without a window finds nothing, while pick, which passes one, still
  // does.
  const Scoped fewer(getArxData().hatchLimit, 1);
  EXPECT_FALSE(Qv::BuilderHatchFromPoint({3, 3, 0}, Qv::kNoIslands));
  EXPECT_TRUE(pick(3, 3));
  Qv::SetActiveDoc(nullptr);
  EXPECT_FALSE(Qv::BuilderHatchFromPoint({3, 3, 0}, Qv::kNoIslands));
}

TEST_F(HatchFromPoint, FollowsALongChainAcrossGapsWithinTheTolerance) {
  constexpr int kCount = 300;
  const auto corner = [](double i) {
    return KyGePoint2d(40 * std::cos(2 * kPi * i / kCount), 40 * std::sin(2 * kPi * i / kCount));
  };
  // Each line stops a thousandth of a step short, which leaves a gap of about 0.0008 to the next.
  // The area expected is that of the polygon with 300 corners, about 5026.
  for (int i = 0; i < kCount; ++i) addLine(corner(i), corner(i + 1 - 1e-3));
  EXPECT_NEAR(faceArea(pick(1, 2)), 800 * kCount * std::sin(2 * kPi / kCount), 0.1);
}

TEST_F(HatchFromPoint, FillsBothSidesOfASplineThroughACircle) {
  KyGeNurbCurve2d curve;
  curve.set(3, {0, 0, 0, 0, 1, 1, 1, 1},
            {{5.071, 3.207}, {-0.134, -3.932}, {5.135, -2.419}, {-5.999, -0.086}}, KyArray<double>(), false);
  add(new KyDbSpline(curve));
  addCircle(0, 0, 2.718);
  // The spline starts and ends outside the circle, so it parts the disc. One pick goes to either
  // side, and the two faces together must nearly fill it.
  const double below = faceArea(pick(-0.3, -2.3)), above = faceArea(pick(1, 0));
  EXPECT_GT(below, 3);
  EXPECT_GT(above, 10);
  // On its way it cuts off a sliver too.
  EXPECT_NEAR(below + above, kPi * 2.718 * 2.718, 2e-3);
}

}  // namespace
