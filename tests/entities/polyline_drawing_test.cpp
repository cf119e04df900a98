/*
 * Checks how polylines are drawn, from the outline of one wide segment up to whole drawings. The
 * first test calls the outline builder directly. The others add polylines to a shown drawing, then
 * read the units on display or pick at points, and edit or erase through the id to see the display
 * follow. Expected areas and points come from simple geometry, such as the area of a ring or a
 * place just inside the edge.
 */
#include <numbers>

#include "entities/polylines.h"
#include "entities/polylines/wide_segments.h"
#include "services/zoom.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"

namespace {

constexpr double kPi = std::numbers::pi;
using Points = std::vector<KyGePoint2d>;

// Each case is a path of four vertices, and the segment from the second to the third is built. The
// outline runs along the left edge and back along the right. Where a mitre does not fit, the end
// stays square and a separate corner piece fills the gap. In "two corners" the way turns right and
// then left, so the left edge runs from -1 to 9 and the right one from 11 back to 1.
TEST(WideSegments, EndsAreMitredOrSquareWithACorner) {
  struct Vertex {
    double x, y, startWidth = 2, endWidth = 2, bulge = 0;
  };
  const Points square{{0, 1}, {10, 1}, {10, -1}, {0, -1}};
  const Vertex from{0, 0}, to{10, 0};
  // An empty outline means that the builder has to return false. In "into an arrowhead" the corner
  // reaches (10.6, -0.8), which is 1 from the vertex: half the width of this segment, not of the
  // arrowhead.
  const struct {
    const char* what;
    Vertex previous, from, to, next;
    Points outline, corner;
  } cases[] = {
      {"next to thin ones", {0, -9, 0, 0}, from, {10, 0, 0, 0}, {10, 9}, square, {}},
      {"an arrow", from, {0, 0, 0, 2}, to, to, {{0, 0}, {10, 1}, {10, -1}, {0, 0}}, {}},
      {"two corners", {0, -9}, from, to, {10, 9}, {{-1, 1}, {9, 1}, {11, -1}, {1, -1}}, {}},
      {"straight on", {-9, 0}, from, to, {19, 0}, square, {}},
      {"back on itself", from, from, to, from, square, {}},
      {"a hairpin", from, from, to, {2, 2}, square, {{10, 0}, {10, -1}, {10.24, 0.97}}},
      {"into a short piece", from, from, to, {10, 1.9}, square, {{10, 0}, {10, -1}, {11, -1}, {11, 0}}},
      {"into a wider one", from, from, {10, 0, 4, 4}, {10, 9}, {{0, 1}, {8, 1}, {12, -1}, {0, -1}}, {}},
      {"into an arrowhead", from, from, {10, 0, 6, 0}, {14, 3}, square, {{10, 0}, {10, -1}, {10.6, -0.8}}},
      {"an arc",
       from,
       from,
       {10, 0, 2, 2, 1},
       {6, 4},
       square,
       {{10, 0}, {10, -1}, {10.41, -1}, {10.7, -0.7}}},
      {"no length", from, to, to, from, {}, {}},
  };
  for (const auto& c : cases) {
    KyDbPolyline polyline;
    // Each point twice, which makes no difference.
    for (const Vertex& v : {c.previous, c.from, c.to, c.next}) {
      for (int copy = 0; copy < 2; ++copy)
        polyline.addVertexAt(KyGePoint2d(v.x, v.y), v.bulge, v.startWidth, v.endWidth);
    }
    const KyDbPolylineImp& data = *polyline.getKyDbPolylineImp();
    QvWideOutline outline, corner;
    // With every vertex doubled, segment 3 runs from the second copy of one to the first copy of
    // the next. Its direct neighbours have no length, so the builder must look past them for the
    // real directions.
    EXPECT_EQ(buildWideLineOutline(data, data.segmentAt(3), nullptr, outline, corner), !c.outline.empty());
    EXPECT_EQ(outline.points, c.outline) << c.what;
    // The corners in the table are rounded to two decimals, hence the 0.02. The count of points
    // must match too.
    EXPECT_TRUE(std::equal(corner.points.begin(), corner.points.end(), c.corner.begin(), c.corner.end(),
                           [](const KyGePoint2d& a, const KyGePoint2d& b) { return a.distanceTo(b) < 0.02; }))
        << c.what;
  }
}

class PolylineDrawing : public testing::Test, public ShownDrawing {
 protected:
  std::vector<ShownUnit> shown(KyDbObjectId id) { return shownUnits(display(), id); }
  // Sums over the units, so an area covered by two of them counts twice.
  double filled(KyDbObjectId id) {
    double area = 0;
    for (const ShownUnit& unit : shown(id)) area += unit.filledArea();
    return area;
  }
};

TEST_F(PolylineDrawing, ThinStraightSegmentsComeInRuns) {
  KyDbPolyline* polyline = newPolyline({{0, 0}, {1, 0}, {2, 1}, {4, 1}, {5, 0}});
  // A bulge of -1 is a half circle, clockwise. Over the chord from (2, 1) to (4, 1) it has the
  // radius 1 and its top at y = 2. It splits the straight segments into two runs.
  polyline->setBulgeAt(2, -1);
  const KyDbObjectId id = add(polyline);
  const std::vector<ShownUnit> units = shown(id);
  ASSERT_EQ(units.size(), 3U);
  EXPECT_EQ(units[0].vertices(), (Points{{0, 0}, {1, 0}, {2, 1}}));
  EXPECT_NEAR(units[1].box.y1, 2, 1e-5);
  EXPECT_EQ(units[2].vertices(), (Points{{4, 1}, {5, 0}}));

  edit<KyDbPolyline>(id)->setClosed(true);
  edit(id)->setNormal(-KyGeVector3d::kZAxis);
  // The closing segment joins the last run and does not start a new one. The vertices are in the
  // polyline's own axes, so the turned normal negates their x.
  EXPECT_EQ(shown(id).at(2).vertices(), (Points{{-4, 1}, {-5, 0}, {0, 0}}));
  EXPECT_EQ(at({-3, 2}), Ids{id});
  EXPECT_EQ(shown(add(newPolyline({{7, 7}}))).size(), 0U);
  // Two vertices at one place still give a unit when there is a width, while a single vertex gives
  // none.
  EXPECT_EQ(shown(add(newPolyline({{7, 7}, {7, 7}}, 1, 1))).at(0).vertices(), (Points{{7, 7}, {7, 7}}));
}

// The arc rises above its chord by half the chord times the bulge. For 1e-4 that is 0.00056,
// within the 0.001 allowed, while at 2e-10 the radius is about 1.4e10 and easily spoils the result
// by rounding.
TEST_F(PolylineDrawing, NearlyFlatArcsStayNearTheirChords) {
  for (const double bulge : {2e-10, 2e-8, -1e-7, 1e-6, -1e-4}) {
    const KyDbObjectId id = add(newPolyline({{0, 0}, {10, 5}}, 0, bulge));
    EXPECT_EQ(at({4, 2}, 0.001), Ids{id}) << bulge;
    EXPECT_EQ(window({-0.001, -0.001}, {10.001, 5.001}), Ids{id}) << bulge;
    edit(id)->erase();
  }
}

TEST_F(PolylineDrawing, WidthsCoverTheirAreas) {
  // From nearer, so that short gaps can be seen.
  Qv::ZoomW({0, 0, 0}, {500, 500, 0});
  // Three on and one off leaves 0.75 of the area, and dots without length leave almost none.
  const KyDbObjectId dashed = addLinetype("dashed", {3, -1}), dotted = addLinetype("dotted", {0, -3});
  // The ring of one arc has a chord of 1e-8 and a bulge of 2e10, which gives a radius of 50. In
  // the last case half the width is 150 around a radius of 50, so the strip passes the center and
  // covers a half disc of radius 100 on the far side.
  const struct {
    const char* what;
    Points points;
    bool isClosed;
    double startWidth, endWidth, bulge, area;
  } cases[] = {
      {"a frame", {{0, 0}, {40, 0}, {40, 40}, {0, 40}}, true, 2, 2, 0, 42 * 42 - 38 * 38},
      {"a wedge", {{0, 0}, {400, 0}}, false, 0, 4, 0, 800},
      {"a ring", {{0, 0}, {100, 0}}, true, 2, 2, 1, kPi * (51 * 51 - 49 * 49)},
      {"a ring of one arc", {{0, 0}, {1e-8, 0}}, false, 2, 2, 2e10, kPi * (51 * 51 - 49 * 49)},
      {"a dot far away", {{524200.3, 5.8e6}, {524300.3, 5.8e6}}, true, 100, 100, 1, kPi * 100 * 100},
      {"a half disc", {{0, 0}, {100, 0}}, false, 100, 100, -1, kPi * 100 * 100 / 2},
      {"both sides of a center", {{0, 0}, {100, 0}}, false, 300, 300, -1, kPi * (200 * 200 + 100 * 100) / 2},
  };
  for (const auto& c : cases) {
    const auto make = [&] {
      auto* polyline = new KyDbPolyline;
      for (const KyGePoint2d& point : c.points)
        polyline->addVertexAt(point, c.bulge, c.startWidth, c.endWidth);
      polyline->setClosed(c.isClosed);
      return polyline;
    };
    const KyDbObjectId block = addBlock(c.what), alone = add(make()), inBlock = add(make(), block);
    const KyDbObjectId reference = addReference(block);
    // Mirrored and twice as large, so the area is four times that of the polyline alone.
    edit<KyDbBlockReference>(reference)->setScaleFactors({-2, 2, 1});
    EXPECT_NEAR(filled(alone) / c.area, 1, 0.003) << c.what;
    EXPECT_NEAR(filled(reference) / c.area, 4, 0.012) << c.what;
    for (const KyDbObjectId id : {alone, inBlock}) edit(id)->setLinetype(dashed);
    EXPECT_NEAR(filled(alone) / c.area, 0.75, 0.02) << c.what;
    EXPECT_NEAR(filled(reference) / c.area, 3, 0.08) << c.what;
    edit(alone)->setLinetype(dotted);
    EXPECT_LT(filled(alone) / c.area, 0.01) << c.what;
  }
}

// A tiny segment sits at the corner by the origin, and the corner must look as if it were not
// there. The units show that short is meant against the width: a step of 100 is still short where
// the width is 2000.
TEST_F(PolylineDrawing, ShortStepsMakeNoDifferenceToWideCorners) {
  const Points steps{{1e-4, 0}, {0.1, 0}, {0, -0.1}, {1e-4, 3e-5}, {7e-5, 7e-5}, {3e-5, -1e-4}};
  for (const double unit : {0.1, 1000.0}) {
    for (const KyGePoint2d& step : steps) {
      for (const bool isClosed : {true, false}) {
        auto* polyline = new KyDbPolyline;
        // Open, it has the step within.
        const Points corners{{0, 0}, {30, 0}, {30, 20}, {0, 20}, step};
        for (const KyGePoint2d& corner : corners) polyline->addVertexAt(corner * unit, 0, 2 * unit, 2 * unit);
        if (!isClosed) {
          // Runs over the first segment again, so that the corner by the origin lies inside the
          // open path and not at its ends.
          polyline->addVertexAt({}, 0, 2 * unit, 2 * unit);
          polyline->addVertexAt(KyGePoint2d(30, 0) * unit, 0, 2 * unit, 2 * unit);
        }
        polyline->setClosed(isClosed);
        const KyDbObjectId id = add(polyline);
        const double tolerance = 0.01 * unit;
        // Near the tip of the mitre at (-1, -1). A corner cut off straight or rounded would miss
        // this point.
        EXPECT_EQ(at(KyGePoint2d(-0.85, -0.85) * unit, tolerance), Ids{id}) << step.x << ", " << step.y;
        // The width ends at x = -1, so a hit here would be a spike thrown out by the short step.
        EXPECT_EQ(at(KyGePoint2d(-3, -0.3) * unit, tolerance), Ids{}) << step.x << ", " << step.y;
        edit(id)->erase();
      }
    }
  }
  // But they count where the way turns back with them, and where there is nothing else.
  const KyDbObjectId slit = add(newPolyline({{0, 0}, {30, 0}, {30, 0.01}, {0, 0.01}}, 2));
  edit<KyDbPolyline>(slit)->setClosed(true);
  // The end of the slit is only 0.01 long, but its mitres reach out to x = -1.
  EXPECT_EQ(at({-0.5, 0.5}), Ids{slit});
  const KyDbObjectId dot = add(newPolyline({{100, 0}, {100.1, 0}, {100, 0.1}}, 10));
  edit<KyDbPolyline>(dot)->setClosed(true);
  // Half the width is 5, so the dot has to cover points 4 away on four sides.
  for (const KyGePoint2d& point : Points{{96, 0}, {104, 0}, {100, 4}, {100, -4}})
    EXPECT_EQ(at(point), Ids{dot});
}

TEST_F(PolylineDrawing, WidthsAreFoundWhereverAPenGoes) {
  Dice dice(1);
  for (int round = 0; round < 200; ++round) {
    // Odd rounds lie far from the origin, where rounding is coarser.
    const Setting setting{10, round % 2 ? KyGePoint2d(450000.3, 5800000.7) : KyGePoint2d()};
    const double width = dice.between(2, 20);
    auto* polyline = new KyDbPolyline;
    for (const Corner& corner : dice.tangle(6))
      polyline->addVertexAt(setting.at(corner.x, corner.y), corner.bulge, width, width);
    polyline->setClosed(round % 3 == 0);
    // Taken before the polyline is handed to the drawing, as the truth for the picks below.
    const std::vector<TrueSegment> segments = trueSegments(*polyline);
    const KyDbObjectId id = add(polyline);
    for (const TrueSegment& segment : segments) {
      for (const double part : {0.01, 0.3, 0.7, 0.99}) {
        // The direction comes from two points close by. Parts from 0.01 to 0.99 keep both of them
        // within the segment.
        const KyGeVector2d along = (segment.at(part + 0.001) - segment.at(part - 0.001)).normal();
        // The edge is at 0.5 of the width, so the outer points are 0.05 inside it, far more than
        // the pick tolerance of 0.001.
        for (const double aside : {-0.45, -0.25, 0.25, 0.45}) {
          const KyGePoint2d point = segment.at(part) + along.perpVector() * (aside * width);
          ASSERT_EQ(at(point, 0.001 * width), Ids{id}) << round << ", " << point.x << ", " << point.y;
        }
      }
    }
    // The picks expect exactly one id, so each polyline has to go before the next round.
    edit(id)->erase();
  }
}

}  // namespace
