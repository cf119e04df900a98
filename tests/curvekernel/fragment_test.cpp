/*
 * Checks how the engine cuts curves into the regions between them. Regions feeds paths to the
 * engine and, as its visitor, collects the loops that buildLoops() reports; Drawing builds those
 * paths from small coordinates that a mapping carries to another place and size. Areas, counts and
 * containment are compared with values known from geometry.
 */
#include "curvekernel/algorithms/fragment.h"

#include <numeric>
#include <set>

#include "curvekernel/algorithms/pair.h"
#include "curvekernel/curves/path.h"
#include "curvekernel/kernel_curves.h"

namespace {

// The regions between curves. Each given list of curves is one path, tagged with its index.
struct Regions : QvBaseCurveVisitor {
  QvBaseGeoObjectArray<QvBaseGeoRegion> all;
  std::vector<uint64_t> tags;
  int status;

  // The engine reports to this object, and its calls must run in order: a path is begun, filled
  // and flushed, then fragment() cuts and buildLoops() hands the pieces back through the methods
  // below. A status other than zero stops the work and is kept for the test.
  explicit Regions(const std::vector<std::vector<QvCurvePtr>>& paths, double tolerance = 1e-8) {
    QvBaseExGeoFragment engine(tolerance, this);
    for (size_t i = 0; i < paths.size(); ++i) {
      engine.beginPath(0, 0, i);
      // addCurve() takes the curve over, so a clone goes in and the same paths can be cut a second
      // time.
      for (const QvCurvePtr& curve : paths[i]) EXPECT_EQ(engine.addCurve(curve->clone(), i), kQvOk);
      engine.flushPath();
    }
    status = engine.fragment(0);
    if (!status) status = engine.buildLoops();
  }

  QvBaseGeoRegion& region() { return *all.at(all.count() - 1); }
  QvBaseGeoPath& loop() { return *region().at(region().count() - 1); }
  int beginRegion() override { return all.append(std::make_unique<QvBaseGeoRegion>()); }
  int beginLoop(int) override { return region().append(std::make_unique<QvBaseGeoPath>()); }
  int addCurve(QvCurvePtr curve, uint64_t tag) override {
    tags.push_back(tag);
    return loop().append(std::move(curve));
  }
  int endLoop() override { return loop().update(); }
  int endRegion(uint64_t, bool, int) override { return kQvOk; }

  // In rising order, without the holes. Every loop must hang together within `near`.
  std::vector<double> areas(double size, double near) const {
    std::vector<double> areas;
    for (const auto& region : all) {
      double sum = 0;
      for (const auto& path : *region) {
        KyGePoint3d corner, end, start;
        path->endPoint(&corner);
        // Starting from the end of the last curve makes the first comparison test that the loop
        // closes.
        end = corner;
        for (const QvCurvePtr& curve : *path) {
          curve->startPoint(&start);
          EXPECT_AT(start, end, near);
          curve->endPoint(&end);
          const QvCurvePtr moved = curve->clone();
          // Area terms are products of coordinates, so far from the origin their rounding would
          // swamp a small shape. The shift leaves a closed loop's area as it is.
          moved->translate(-corner.asVector());
          moved->addSignedArea(&sum);
        }
      }
      // The sum is twice the area, with holes running the other way and so subtracted. Dividing by
      // size squared returns to the units of the drawing.
      areas.push_back(sum / 2 / (size * size));
    }
    std::sort(areas.begin(), areas.end());
    return areas;
  }
};

class Drawing {
 public:
  Drawing(double size, Put put) : size_(size), put_(std::move(put)) {}

  std::vector<std::vector<QvCurvePtr>> paths;

  Drawing& add(QvCurvePtr curve) {
    paths.emplace_back().push_back(std::move(curve));
    return *this;
  }
  Drawing& line(KyGePoint2d from, KyGePoint2d to) { return add(segment(put_(from), put_(to))); }
  Drawing& round(KyGePoint2d center, double radius) { return add(circle(put_(center), radius * size_)); }
  Drawing& chain(const std::vector<KyGePoint2d>& points) {
    paths.emplace_back();
    for (size_t i = 1; i < points.size(); ++i)
      paths.back().push_back(segment(put_(points[i - 1]), put_(points[i])));
    return *this;
  }
  Drawing& square(double low, double high) {
    return chain({{low, low}, {high, low}, {high, high}, {low, high}, {low, low}});
  }

 private:
  double size_;
  Put put_;
};

TEST(KernelRegions, ShapesHaveTheirAreas) {
  constexpr double pi = QvBase::kPI;
  inEverySetting([](double size, const Put& put, double near) {
    const auto ray = [&](KyGePoint2d base, KyGeVector2d way) {
      return std::make_unique<QvBaseGeoRay>(put(base), way);
    };
    const std::vector<KyGePoint2d> hill{{-1, 0}, {0, 2}, {1, 0}};
    const struct {
      const char* name;
      std::function<void(Drawing&)> draw;
      std::vector<double> areas;
    } rows[] = {
        {"cross",
         [](Drawing& d) {
           d.line({0, 0}, {1, 1}).line({0, 1}, {1, 0});
         },
         {}},
        {"lines that overshoot a little",
         [](Drawing& d) {
           // The three lines enclose half a unit square; the ends that stick out bound nothing and
           // must vanish.
           d.line({-0.001, 0}, {1, 0}).line({1, -0.001}, {1, 2}).line({1.001, 1.001}, {-1, -1});
         },
         {0.5}},
        {"islands in islands", [](Drawing& d) { d.square(2, 3).square(0, 5).square(1, 4); }, {1, 8, 16}},
        {"island on a stalk",
         [](Drawing& d) {
           // The stalk joins both squares into one outline without cutting either in two, so 9 - 1
           // = 8 and 1 remain.
           d.square(0, 3).square(1, 2).line({0, 1.5}, {1.5, 1.5});
         },
         {1, 8}},
        {"drawn twice",
         [](Drawing& d) {
           d.square(0, 2).square(0, 2).line({1, 0}, {3, 0});
         },
         {4}},
        {"circle drawn twice",
         [](Drawing& d) {
           d.round({0, 0}, 1).round({0, 0}, 1);
         },
         {pi}},
        {"bow tie",
         [](Drawing& d) {
           d.chain({{0, 0}, {2, 2}, {2, 0}, {0, 2}, {0, 0}});
         },
         {1, 1}},
        {"circle in a square",
         [](Drawing& d) {
           d.square(-1, 1).round({0, 0}, 1);
         },
         {1 - pi / 4, 1 - pi / 4, 1 - pi / 4, 1 - pi / 4, pi}},
        {"circles that touch at their seams",
         [](Drawing& d) {
           // The three circles touch the line at (3, 0) and lie one within the other: pi, then 4
           // pi - pi, then 9 pi - 4 pi.
           d.round({0, 0}, 3).round({2, 0}, 1).round({1, 0}, 2).line({3, -9}, {3, 9});
         },
         {pi, 3 * pi, 5 * pi}},
        {"circle that touches from outside",
         [](Drawing& d) {
           d.square(0, 2).round({-1, 1}, 1);
         },
         {pi, 4}},
        {"rays and a construction line",
         [&](Drawing& d) {
           d.add(ray({0, 0}, {1, 0})).add(ray({0, -1}, {0, 1}));
           // This line is x + y = 2 and meets the two rays at 2, which leaves a triangle of area 2
           // * 2 / 2.
           d.add(std::make_unique<QvBaseGeoXline>(put({1, 1}), KyGeVector3d(1, -1, 0)));
         },
         {2}},
        {"ellipse in halves",
         [&](Drawing& d) {
           d.add(ellipse(put({0, 0}), {2 * size, 0}, 0.5)).line({-3, -1}, {3, 1});
         },
         {pi, pi}},
        {"parabola drawn twice, with an island",
         [&](Drawing& d) {
           // The hill is y = 1 - x * x with area 4 / 3. The line at 0.75 cuts off a cap 1 wide and
           // 0.25 high, 2 / 3 * 0.25 = 1 / 6, and the small square takes 0.04 from the rest.
           d.add(spline(2, hill, put)).add(spline(2, hill, put)).line({-2, 0}, {2, 0}).square(0.1, 0.3);
           d.line({-2, 0.75}, {2, 0.75});
         },
         {0.04, 1. / 6, 4. / 3 - 1. / 6 - 0.04}},
        {"spline with corners",
         [&](Drawing& d) {
           // One curve crosses itself here, so crossings have to be found within a curve as well
           // as between two.
           d.add(spline(1, {{0, 0}, {2, 2}, {2, 0}, {0, 2}, {0, 0}}, put));
         },
         {1, 1}},
    };
    for (const auto& row : rows) {
      SCOPED_TRACE(row.name);
      Drawing drawing(size, put);
      row.draw(drawing);
      const Regions regions(drawing.paths);
      EXPECT_EQ(regions.status, kQvOk);
      const std::vector<double> areas = regions.areas(size, 3 * near);
      EXPECT_EQ(areas.size(), row.areas.size());
      for (size_t i = 0; i < std::min(areas.size(), row.areas.size()); ++i)
        EXPECT_NEAR(areas[i], row.areas[i], 1e-4);
    }
  });
}

TEST(KernelRegions, RandomLinesAndCirclesObeyEuler) {
  Dice dice(11);
  inEverySetting([&](double size, const Put& put, double near) {
    Drawing drawing(size, put);
    drawing.line({-1, -1}, {2, -1}).line({2, -1}, {2, 2}).line({2, 2}, {-1, 2}).line({-1, 2}, {-1, -1});
    for (int i = 0; i < 8; ++i) {
      const std::vector<KyGePoint2d> points = dice.points(3);
      drawing.line(points[0] * 2, points[1]).round(points[2], dice.between(0.05, 0.5));
    }
    // A crossing adds a node and two edges. Before that a line is two nodes and an edge, a circle one and
    // one.
    const size_t count = drawing.paths.size();
    std::vector<size_t> group(count);
    std::iota(group.begin(), group.end(), 0);
    int edgesLessNodes = 0;
    for (size_t i = 0; i < count; ++i) {
      edgesLessNodes -= drawing.paths[i][0]->curveType() == kQvSegment;
      for (size_t j = 0; j < i; ++j) {
        QvBaseDoubleArray a, b;
        QvQxPair::intersectCurves(drawing.paths[i][0].get(), drawing.paths[j][0].get(), &a, &b, 1e-9);
        // A corner where two ends meet loses a node, which also raises the sum by one. The frame
        // alone thus gives -4 for its lines, +4 for its corners and 1 group, hence 1 region.
        edgesLessNodes += a.count();
        // The plus signs make copies. std::replace takes the values by reference, so the label
        // would otherwise change while the array is overwritten.
        if (!a.isEmpty()) std::replace(group.begin(), group.end(), +group[j], +group[i]);
      }
    }
    const int groups = static_cast<int>(std::set(group.begin(), group.end()).size());

    const Regions regions(drawing.paths);
    ASSERT_EQ(regions.status, kQvOk);
    const std::vector<double> areas = regions.areas(size, 3 * near);
    // This is Euler's formula without the outer face: a line across a circle gives -1 + 2 + 1 = 2
    // regions.
    EXPECT_EQ(int(areas.size()), edgesLessNodes + groups);
    EXPECT_GT(areas.front(), 0);
    EXPECT_NEAR(std::accumulate(areas.begin(), areas.end(), 0.0), 9, 1e-5);

    // A moved random generator must not change the pieces or their order.
    qvRandom.next();
    EXPECT_EQ(Regions(drawing.paths).tags, regions.tags);
  });
}

TEST(KernelRegions, HoldEveryPointJustOnce) {
  inEverySetting([](double size, const Put& put, double) {
    Drawing drawing(size, put);
    drawing.square(-1, 2);
    for (auto& [name, curve] : curvesOfAllKinds(size, put)) drawing.add(std::move(curve));
    const Regions regions(drawing.paths);
    const std::vector<double> areas = regions.areas(size, 1e-6 * size + 1e-6);
    EXPECT_NEAR(std::accumulate(areas.begin(), areas.end(), 0.0), 9, 1e-3);
    Dice dice(2);
    for (const KyGePoint2d& point : dice.points(3)) {
      int holders = 0, where;
      for (const auto& region : regions.all)
        holders += (region->pointContainment(put(point), 0, &where), where != 0);
      EXPECT_EQ(holders, 1);
    }
  });
}

TEST(KernelRegions, CloseGapsWithinTheToleranceAndDropWhatIsSmaller) {
  Drawing drawing(1, asItIs);
  // The gaps of 0.005 close at tolerance 0.01, where the circle of radius 0.001 is too small to
  // stay; at 0.001 it is the other way round.
  drawing.line({0, 0}, {1, 0}).line({1.005, 0}, {0.5, 1}).line({0.5, 1}, {0.2, 0.005}).round({5, 5}, 0.001);
  // Curves with NaN or infinite values must not spoil the result of the others.
  drawing.line({NAN, 0}, {1, 1}).line({0.5, 0.1}, {INFINITY, 1}).round({0.5, 0.1}, INFINITY);
  EXPECT_EQ(Regions(drawing.paths, 0.01).areas(1, 0.01).size(), 1u);
  EXPECT_EQ(Regions(drawing.paths, 0.001).all.count(), 1);  // the small circle
}

TEST(KernelRegions, LongOutlinesAreWalkedToTheEnd) {
  std::vector<KyGePoint2d> saw;
  // The height swings between 1 and 2, so 2000 steps of mean height 1.5 give 3000, in one loop of
  // 2003 lines.
  for (int i = 0; i <= 2000; ++i) saw.emplace_back(i, 1 + i % 2);
  Drawing drawing(1, asItIs);
  for (size_t i = 1; i < saw.size(); ++i) drawing.line(saw[i - 1], saw[i]);
  drawing.chain({saw.front(), {0, 0}, {2000, 0}, saw.back()});
  EXPECT_EQ(Regions(drawing.paths).areas(1, 1e-9), std::vector<double>{3000});
}

TEST(KernelRegions, PassOnWhatGoesWrong) {
  QvBaseCurveVisitor refusing;
  QvBaseExGeoFragment engine(1e-6, &refusing);
  // A curve is refused while no path has been begun.
  EXPECT_EQ(engine.addCurve(circle({0, 0}, 1), 0), kQvBadArgument);
  engine.beginPath(0, 0, 0);
  engine.addCurve(circle({0, 0}, 1), 0);
  engine.flushPath();
  // Cutting succeeds without the visitor's consent; its refusal comes out only in buildLoops().
  EXPECT_EQ(engine.fragment(0), kQvOk);
  EXPECT_EQ(engine.buildLoops(), kQvFailed);
}

TEST(KernelRegions, KnowInsideOutsideAndBoundary) {
  Drawing drawing(1, asItIs);
  Regions regions(drawing.square(0, 3).square(1, 2).paths);
  // The frame is the region with two loops, its outline and its hole; the order of the regions is
  // not taken for granted.
  QvBaseGeoRegion& frame = *regions.all.at(regions.all.at(0)->count() == 2 ? 0 : 1);
  EXPECT_TRUE(frame.at(1)->isClosed());
  // The first ray from this point runs through a corner.
  qvRandom.seed(0);
  const double angle = qvBaseRandomFraction() * QvBase::kArcFullTurn;
  const KyGePoint2d beforeCorner(1 - std::cos(angle) / 2, 1 - std::sin(angle) / 2);
  int where;
  // The middle of the hole is outside. At the left edge 0.5e-6 still counts as on the boundary and
  // 2e-6 as inside.
  for (const auto& [p, place] : {std::pair(KyGePoint2d(1.5, 1.5), 0),
                                 {{4, 1}, 0},
                                 {{0.5e-6, 1}, 1},
                                 {{2e-6, 1}, 2},
                                 {beforeCorner, 2}}) {
    frame.pointContainment(p, 0, &where);
    EXPECT_EQ(where, place) << p.x;
  }
  // With the hole ignored, a point on its edge counts as inside.
  frame.at(1)->setFlag(QvBaseGeoPath::kIgnored, true);
  frame.pointContainment({1, 1.5, 0}, 0, &where);
  EXPECT_EQ(where, QvBaseGeoRegion::kInside);
}

}  // namespace
