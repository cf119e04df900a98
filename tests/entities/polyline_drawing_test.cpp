#include <numbers>

#include "entities/polylines/wide_segments.h"
#include "services/zoom.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"

namespace {

constexpr double kPi = std::numbers::pi;
using Points = std::vector<KyGePoint2d>;

QvPolylineVertex vertex(double x, double y, double startWidth = 2, double endWidth = 2, double bulge = 0) {
  return KyDbPolylineImp::newVertexRecord({x, y, 0}, bulge, startWidth, endWidth);
}

TEST(WideSegments, EndsAreMitredRadialOrSquare) {
  const Points square{{0, 1}, {10, 1}, {10, -1}, {0, -1}};
  const QvPolylineVertex from = vertex(0, 0), to = vertex(10, 0), none = vertex(0, 0, 0, 0);
  const struct {
    const char* what;
    QvPolylineVertex previous, from, to, next;
    Points outline;
  } cases[] = {
      {"alone", none, from, vertex(10, 0, 0, 0), vertex(10, 9), square},
      {"an arrow", none, vertex(0, 0, 0, 2), to, to, {{0, 0}, {10, 1}, {10, -1}}},
      {"its reverse", none, vertex(0, 0, 2, 0), to, to, {{0, 1}, {10, 0}, {0, -1}}},
      {"two corners", vertex(0, -9), from, to, vertex(10, 9), {{-1, 1}, {9, 1}, {11, -1}, {1, -1}}},
      {"straight on", vertex(-9, 0.1), from, to, vertex(19, 0), square},
      {"a hairpin", none, from, to, vertex(0, 1), square},
      {"into an arc", none, from, vertex(10, 0, 2, 2, 1), vertex(6, 4), {{0, 1}, {9, 1}, {11, -1}, {0, -1}}},
      {"out of an arc", vertex(4, 4, 2, 2, 1), from, to, to, {{1, 1}, {10, 1}, {10, -1}, {-1, -1}}},
      {"along its radius", none, from, vertex(10, 0, 2, 2, 1), vertex(16, 0), square},
      {"no length", none, from, from, to, {}},
  };
  for (const auto& c : cases) {
    QvWideOutline outline;
    EXPECT_EQ(buildWideLineOutline(c.from, c.to, &c.previous, &c.next, nullptr, outline), !c.outline.empty());
    EXPECT_EQ(outline.points, c.outline) << c.what;
  }
}

class PolylineDrawing : public testing::Test, public ShownDrawing {
 protected:
  std::vector<ShownUnit> shown(KyDbObjectId id) { return shownUnits(display(), id); }
  double filled(KyDbObjectId id) {
    double area = 0;
    for (const ShownUnit& unit : shown(id)) area += unit.filledArea();
    return area;
  }
};

TEST_F(PolylineDrawing, ThinStraightSegmentsComeInRuns) {
  KyDbPolyline* polyline = newPolyline({{0, 0}, {1, 0}, {2, 1}, {4, 1}, {5, 0}});
  polyline->setBulgeAt(2, -1);
  const KyDbObjectId id = add(polyline);
  const std::vector<ShownUnit> units = shown(id);
  ASSERT_EQ(units.size(), 3U);
  EXPECT_EQ(units[0].vertices(), (Points{{0, 0}, {1, 0}, {2, 1}}));
  EXPECT_NEAR(units[1].box.y1, 2, 1e-5);
  EXPECT_EQ(units[2].vertices(), (Points{{4, 1}, {5, 0}}));

  edit<KyDbPolyline>(id)->setClosed(true);
  edit(id)->setNormal(-KyGeVector3d::kZAxis);
  EXPECT_EQ(shown(id).at(2).vertices(), (Points{{-4, 1}, {-5, 0}, {0, 0}}));
  EXPECT_EQ(at({-3, 2}), Ids{id});
  EXPECT_EQ(shown(add(newPolyline({{7, 7}}))).size(), 0U);
  EXPECT_EQ(shown(add(newPolyline({{7, 7}, {7, 7}}, 1, 1))).at(0).vertices(), (Points{{7, 7}, {7, 7}}));
}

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
  const KyDbObjectId dashed = addLinetype("dashed", {3, -1});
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
    edit<KyDbBlockReference>(reference)->setScaleFactors({-2, 2, 1});
    EXPECT_NEAR(filled(alone) / c.area, 1, 0.003) << c.what;
    EXPECT_NEAR(filled(reference) / c.area, 4, 0.012) << c.what;
    for (const KyDbObjectId id : {alone, inBlock}) edit(id)->setLinetype(dashed);
    EXPECT_NEAR(filled(alone) / c.area, 0.75, 0.02) << c.what;
    EXPECT_NEAR(filled(reference) / c.area, 3, 0.08) << c.what;
  }
}

}  // namespace
