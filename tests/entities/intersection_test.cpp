/*
 * Checks where curves meet by calling intersectWith on pairs whose crossing points are known. The
 * main test runs a table of pairs at several sizes and places, and from both sides. The smaller
 * tests cover an entity without a curve, a ray whose crossing lies behind its start, and
 * ready-made drawing data that is taken apart into lines. The fixture calls installEntityGeometry
 * before each test.
 */
#include "entities/curves/intersection.h"

#include <gtest/gtest.h>

#include <numbers>

#include "database/drawing/seams.h"
#include "database/objects/tessellated_data.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/line.h"
#include "entities/curves/ray.h"
#include "entities/made_curves.h"

using std::numbers::pi;

namespace {

class Intersection : public testing::Test {
 protected:
  void SetUp() override { installEntityGeometry(); }
};

TEST_F(Intersection, OfEachPairInEachMode) {
  enum Kind { kLine, kArc, kCircle, kRay };
  struct Curve {
    Kind kind;
    double a, b, c, d;  // ends of a line; center, start and end of an arc of radius 1; base and direction

    // Scales the curve by size and moves it to place. The c and d of an arc are angles and those
    // of a ray a unit direction, so these are passed on unscaled. A circle ignores them.
    std::unique_ptr<KyDbCurve> make(double size, const KyGePoint2d& place) const {
      const KyGePoint2d first = place + KyGeVector2d(a, b) * size, second = place + KyGeVector2d(c, d) * size;
      if (kind == kLine) return std::make_unique<KyDbLine>(first, second);
      if (kind == kArc) return std::make_unique<KyDbArc>(first, size, c, d);
      if (kind == kCircle) return std::make_unique<KyDbCircle>(first, size);
      auto ray = std::make_unique<KyDbRay>();
      ray->setBasePoint(first);
      ray->setUnitDir(KyGeVector2d(c, d));
      return ray;
    }
  };
  const Curve flat{kLine, -2, 0, 2, 0}, steep{kLine, 1, 1, 1, 3}, shortLine{kLine, 0, 0, 0.5, 0};
  const Curve circle{kCircle, 0, 0, 0, 0}, nextCircle{kCircle, 1, 0, 0, 0};
  // The upper arc stops 0.1 short of the line y = 0 at both ends, so it meets that line only when
  // extended. The lower arc begins and ends exactly on it, and its ends count as crossings.
  const Curve upper{kArc, 0, 0, 0.1, pi - 0.1}, lower{kArc, 0, 0, pi, 0}, nextUpper{kArc, 1, 0, 0.1, 3};
  // Two circles of radius 1 with centers 1 apart meet at x = 0.5, so y is the root of 1 - 0.25.
  const double y = std::sqrt(0.75);
  const struct {
    Curve first, second;
    // As the rows show, type 0 extends neither curve, 1 the first, 2 the second and 3 both, while
    // 4 finds nothing. The flags limit which ends may grow: 2 is the far end of the first curve, 8
    // that of the second, 15 is all of them.
    int32_t type, flags;
    std::vector<KyGePoint2d> points;
  } cases[] = {
      {flat, {kLine, 1, -1, 1, 1}, 0, 15, {{1, 0}}},
      {flat, steep, 0, 15, {}},
      {flat, steep, 1, 15, {}},
      {flat, steep, 2, 15, {{1, 0}}},
      {flat, steep, 2, 8, {}},  // only its far end may grow
      {shortLine, {kLine, 5, 0, 7, 0}, 1, 15, {}},
      {flat, circle, 0, 15, {{-1, 0}, {1, 0}}},
      {shortLine, circle, 0, 15, {}},
      {shortLine, circle, 1, 15, {{-1, 0}, {1, 0}}},
      {shortLine, circle, 1, 2, {{1, 0}}},
      {shortLine, circle, 2, 15, {}},
      {flat, upper, 0, 15, {}},
      {flat, upper, 2, 15, {{-1, 0}, {1, 0}}},
      {flat, lower, 0, 15, {{-1, 0}, {1, 0}}},
      {circle, nextCircle, 0, 15, {{0.5, y}, {0.5, -y}}},
      {circle, nextUpper, 0, 15, {{0.5, y}}},
      {circle, nextUpper, 2, 15, {{0.5, y}, {0.5, -y}}},
      {upper, nextUpper, 0, 15, {{0.5, y}}},
      {upper, nextUpper, 1, 15, {{0.5, y}}},
      {upper, nextUpper, 3, 15, {{0.5, y}, {0.5, -y}}},
      {{kRay, 0, 5, 0, 1}, flat, 0, 15, {}},
      {{kRay, 0, 5, 0, -1}, flat, 0, 15, {{0, 0}}},
      {circle, {kRay, 0, 0, 1, 0}, 0, 15, {{1, 0}}},
      {flat, {kLine, 1, -1, 1, 1}, 4, 15, {}},
  };
  // Each point found must strike exactly one point off the expected list, and the lengths must
  // agree, so a missing, doubled or extra point fails. The count starts at 1 because entry 0 was
  // in the array before the call.
  const auto expectPoints = [](const QvPointArray& found, std::vector<KyGePoint2d> points, double size,
                               const KyGePoint2d& place) {
    ASSERT_EQ(found.length(), static_cast<int32_t>(points.size()) + 1) << size;
    for (int32_t i = 1; i < found.length(); ++i) {
      const auto isFound = [&](const KyGePoint2d& point) {
        // The second term allows for rounding far from the origin. At y = -8e6 it is 8e-8, much
        // more than the 1e-9 that the first term leaves at size 0.01.
        return found[i].convertXYPlanar2d().distanceTo(place + point.asVector() * size) <=
               1e-7 * size + 1e-14 * std::abs(place.y);
      };
      EXPECT_EQ(std::erase_if(points, isFound), 1u) << size << ": " << found[i].x << ", " << found[i].y;
    }
  };
  for (const KyGePoint2d& place : {KyGePoint2d::kOrigin, KyGePoint2d(6e6, -8e6)}) {
    for (const double size : {1e-2, 1.0, 1e6}) {
      for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const auto first = c.first.make(size, place), second = c.second.make(size, place);
        const auto type = static_cast<KyDb::Intersect>(c.type);
        // Finding no point is reported as eInvalidInput, not as eOk with an empty result.
        const Kyad::ErrorStatus status = c.points.empty() ? Kyad::eInvalidInput : Kyad::eOk;
        // What was in the array stays, and the pair may be asked from the other side.
        QvPointArray points{KyGePoint3d()}, reversed{KyGePoint3d()};
        EXPECT_EQ(first->intersectWith(second.get(), type, points, 0, 0, c.flags), status);
        // Type and flags name the curves by their place in the call, so they have to be swapped
        // together with the curves.
        EXPECT_EQ(second->intersectWith(first.get(), Qv::ReverseIntersectType(type), reversed, 0, 0,
                                        Qv::ReverseExtendDirection(c.flags)),
                  status);
        expectPoints(points, c.points, size, place);
        expectPoints(reversed, c.points, size, place);
      }
    }
  }
}

// A bare entity gives the same status as two curves that miss each other. A single line doesn't
// cross itself either.
TEST_F(Intersection, EntitiesWithoutCurvesMeetNothing) {
  QvPointArray points;
  const KyDbLine line({}, {1, 0, 0});
  EXPECT_EQ(line.intersectWith(std::make_unique<KyDbEntity>().get(), KyDb::kExtendBoth, points),
            Kyad::eInvalidInput);
  EXPECT_FALSE(KyDbEntityToGe::KyDbEntitySefIntersectWith(&line, points));
}

TEST_F(Intersection, ReadyMadeDrawingsExplodeIntoLines) {
  // The indices 0, 1, 2 give a triangle with three sides. In 0, 1, 3 the 3 points past the
  // vertices, and the last 0 stands alone, so both give nothing. Of the three loose points the
  // first two make a line and the third is left over: four lines in all, moved by 10 and laid down
  // to z = 0.
  const QvTessellation piece{
      {{0, 0, 1}, {4, 0, 1}, {0, 4, 1}}, {0, 1, 2, 0, 1, 3, 0}, {{7, 7, 1}, {8, 8, 1}, {9, 9, 1}}};
  QvTessellatedData data{std::vector{piece}};
  const KyGeMatrix3d move = KyGeMatrix3d::translation({10, 0, 0});
  for (const bool simple : {false, true}) {
    // The second round explodes the simplified form of the same data and has to give the same
    // lines.
    if (simple) data.simplify();
    MadeCurves lines;
    coreSeams().geometry->explodeTessellated(data, lines.curves, &move, true, true);
    ASSERT_EQ(lines.curves.length(), 4);
    EXPECT_EQ(lines.at<KyDbLine>(1).startPoint(), KyGePoint3d(14, 0, 0));
    EXPECT_EQ(lines.at<KyDbLine>(1).endPoint(), KyGePoint3d(10, 4, 0));
    EXPECT_EQ(lines.at<KyDbLine>(3).endPoint(), KyGePoint3d(18, 8, 0));
  }
}

}  // namespace

// The two would cross at (-5, 0), which is on the second ray but 5 behind the start of the first.
// So there is no point in either order until the first ray is extended.
TEST_F(Intersection, ARayEndsAtItsStartAlsoBesideAnotherOne) {
  KyDbRay ray, across;
  ray.setUnitDir({1, 0, 0});
  across.setBasePoint({-5, -5, 0});
  across.setUnitDir({0, 1, 0});
  QvPointArray points;
  ray.intersectWith(&across, KyDb::kExtendNeither, points);
  across.intersectWith(&ray, KyDb::kExtendNeither, points);
  EXPECT_EQ(points.length(), 0);
  ray.intersectWith(&across, KyDb::kExtendThis, points);
  EXPECT_EQ(points.length(), 1);
}
