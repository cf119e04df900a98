/*
 * Looks entities up by crossing box, window, point and fence and compares the ids found with what
 * geometry says. Scattered fills a drawing with random lines, circles, arcs and polylines, keeps
 * the Pieces of each beside its id, and puts the same questions to the drawing and to the Pieces.
 * The later tests use hand-picked points instead, for other kinds of entity, nested blocks, long
 * polylines, hidden entities and broken numbers.
 */
#include <limits>
#include <numbers>
#include <random>

#include "database/objects/image_definition.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/intersection.h"
#include "entities/curves/ray.h"
#include "entities/curves/spline.h"
#include "entities/curves/xline.h"
#include "entities/extensions/proxy_entity.h"
#include "entities/figures/point.h"
#include "entities/figures/region.h"
#include "entities/figures/solid.h"
#include "entities/pictures/wipeout.h"
#include "support/shown_drawing.h"

namespace {

// The answers by closed formulas, in more digits than the engine has.
using Real = long double;
constexpr Real kTurn = 2 * std::numbers::pi_v<Real>;

struct Point {
  Real x, y;
};
struct Box {
  Real x0, y0, x1, y1;
  // A negative value shrinks the box; shrunk past its middle, it has x0 > x1 and holds nothing.
  Box widened(Real by) const { return {x0 - by, y0 - by, x1 + by, y1 + by}; }
  bool holds(const Point& p) const { return x0 <= p.x && p.x <= x1 && y0 <= p.y && p.y <= y1; }
};

// A segment, or with a radius an arc about `from`, counter-clockwise.
struct Piece {
  Point from, to;
  // Angles are in radians and the sweep isn't negative: a clockwise arc is stored from its other
  // end. With a radius, `to` goes unused.
  Real radius = 0, start = 0, sweep = 0;

  Point at(Real angle) const {
    return {from.x + radius * std::cos(angle), from.y + radius * std::sin(angle)};
  }
  // fmod keeps the sign of its first argument, so four turns are added to make it positive. For
  // angle 0 and start 6 this gives 19.13, which leaves 0.28: the angle lies 0.28 past the start.
  bool spans(Real angle) const { return std::fmod(angle - start + 4 * kTurn, kTurn) <= sweep; }

  // Its ends, and where it reaches furthest.
  std::vector<Point> extremes() const {
    if (radius == 0) return {from, to};
    std::vector<Point> points{at(start), at(start + sweep)};
    // An arc is furthest left, right, up or down either at an end or at a quarter turn, so a box
    // that holds these points holds the whole arc.
    for (int quarter = 0; quarter < 4; ++quarter) {
      if (spans(quarter * kTurn / 4)) points.push_back(at(quarter * kTurn / 4));
    }
    return points;
  }

  bool meets(const Point& a, const Point& b) const {
    const Real dx = b.x - a.x, dy = b.y - a.y, fx = from.x - a.x, fy = from.y - a.y;
    if (radius == 0) {
      const Real ex = to.x - from.x, ey = to.y - from.y, cross = dx * ey - dy * ex;
      // t runs from 0 to 1 along a-b, u along this piece. Parallel lines make cross 0, and the
      // infinite or NaN results fail the comparisons, so segments lying on one line don't count as
      // meeting.
      const Real t = (fx * ey - fy * ex) / cross, u = (fx * dy - fy * dx) / cross;
      return t >= 0 && t <= 1 && u >= 0 && u <= 1;
    }
    // foot is how far along a-b the centre projects, away its signed distance from that line. For
    // a = (0, 0), b = (10, 0), centre (5, 3) and radius 5 they are 5 and -3; half is then 4, and
    // the hits lie 1 and 9 along.
    const Real length = std::hypot(dx, dy), foot = (fx * dx + fy * dy) / length,
               away = (fx * dy - fy * dx) / length;
    if (std::abs(away) > radius) return false;
    const Real half = std::sqrt(radius * radius - away * away);
    for (const Real along : {foot - half, foot + half}) {
      const Real t = along / length;
      if (t >= 0 && t <= 1 && spans(std::atan2(t * dy - fy, t * dx - fx))) return true;
    }
    return false;
  }

  bool crosses(const Box& b) const {
    const Point corners[] = {{b.x0, b.y0}, {b.x1, b.y0}, {b.x1, b.y1}, {b.x0, b.y1}};
    // A piece that touches the box either starts in it or passes one of its sides. Only the
    // outline counts: a circle around the whole box doesn't cross it.
    bool doesCross = b.holds(radius == 0 ? from : at(start));
    for (int side = 0; side < 4; ++side)
      doesCross = doesCross || meets(corners[side], corners[(side + 1) % 4]);
    return doesCross;
  }
};

Piece pieceBetween(const KyGePoint2d& a, const KyGePoint2d& b, Real bulge = 0) {
  if (bulge == 0) return {{a.x, a.y}, {b.x, b.y}};
  // The bulge is the tangent of a quarter of the arc's angle, and aside is the centre's distance
  // from the middle of the chord, as a share of the chord. From (0, 0) to (8, 0) with bulge 0.5 it
  // is 0.375, so the centre is (4, 3) and the radius 5. A negative bulge puts the centre on the
  // other side.
  const Real dx = Real{b.x} - a.x, dy = Real{b.y} - a.y, aside = (1 - bulge * bulge) / (4 * bulge);
  const Point center{a.x + dx / 2 - dy * aside, a.y + dy / 2 + dx * aside};
  const KyGePoint2d first = bulge > 0 ? a : b;
  return {center,
          {},
          std::hypot(a.x - center.x, a.y - center.y),
          std::atan2(first.y - center.y, first.x - center.x),
          4 * std::atan(std::abs(bulge))};
}

// Holds 80 shapes, twenty of each kind, measured in units of size_ and strewn about places_.
// Shapes and questions draw from one random sequence, so adding or reordering a draw changes
// everything after it.
class Scattered : public ShownDrawing {
 public:
  Scattered(double size, std::vector<KyGePoint2d> places) : size_(size), places_(std::move(places)) {
    for (int count = 0; count < 80; ++count) addShape(count % 4);
  }

  // Answers how many entities were found.
  size_t checkOneOfEach() {
    const KyGePoint2d corner = anywhere(), opposite = near(corner, 4), third = near(opposite, 2);
    const QvRect rect = QvRect::between(corner, opposite);
    const Box box{rect.x0, rect.y0, rect.x1, rect.y1};
    // The tolerance grows with the coordinates, as rounding does: near (5e5, 4e6) it is about
    // 4.5e-6.
    const Real margin = std::max(1e-9, 1e-12 * (std::abs(corner.x) + std::abs(corner.y) + size_));
    const double aperture = size_ * between(0.01, 0.5);
    const Box square = Box{corner.x, corner.y, corner.x, corner.y}.widened(aperture);

    const auto crosses = [margin](const Box& b) {
      // Side -1 asks with a box smaller by the margin, side 1 with a larger one. The inner lambda
      // keeps its own copy of the box.
      return [=](const Piece& piece, int side) { return piece.crosses(b.widened(side * margin)); };
    };
    const auto leaves = [&](const Piece& piece, int side) {
      // A window takes an entity only if no piece reaches outside, which is why check gets false
      // for needsSome.
      const std::vector<Point> points = piece.extremes();
      return !std::all_of(points.begin(), points.end(),
                          [&](Point p) { return box.widened(side * margin).holds(p); });
    };
    const auto meetsFence = [&](const Piece& piece, int side) {
      // A fence has no inside to widen, so it is shifted slantwise one way and the other.
      const auto moved = [&](const KyGePoint2d& p) {
        return Point{p.x + side * margin, p.y - side * margin / 2};
      };
      return piece.meets(moved(corner), moved(opposite)) || piece.meets(moved(opposite), moved(third));
    };
    return check("crossing", crossing(corner, opposite), crosses(box), true) +
           check("window", window(corner, opposite), leaves, false) +
           check("point", at(corner, aperture), crosses(square), true) +
           check("fence", fence({corner, opposite, third}), meetsFence, true);
  }

 private:
  double between(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }
  KyGePoint2d near(const KyGePoint2d& point, double reach) {
    // Drawn one after the other, because the order in which arguments are evaluated isn't fixed
    // and the same seed has to give the same points.
    const double x = between(-reach, reach), y = between(-reach, reach);
    return point + KyGeVector2d(x, y) * size_;
  }
  KyGePoint2d anywhere() { return near(places_[random_() % places_.size()], 4); }

  void addShape(int kind) {
    const KyGePoint2d place = anywhere(), other = near(place, 1);
    const double radius = size_ * between(0.1, 1), start = between(0, 6), sweep = between(0.1, 6);
    const Point center{place.x, place.y};
    if (kind == 0) shapes_.push_back({addLine(place, other), {pieceBetween(place, other)}});
    if (kind == 1) shapes_.push_back({add(new KyDbCircle(place, radius)), {{center, {}, radius, 0, kTurn}}});
    if (kind == 2) {
      shapes_.push_back(
          {add(new KyDbArc(place, radius, start, start + sweep)), {{center, {}, radius, start, sweep}}});
    }
    if (kind != 3) return;
    auto* polyline = new KyDbPolyline;
    std::vector<Piece> pieces;
    KyGePoint2d from = place;
    for (int segment = 0; segment < 5; ++segment) {
      const KyGePoint2d to = near(from, 0.5);
      // Two segments in three are straight. A bulge beyond 1 makes more than a half circle; 1.5
      // sweeps 3.93 radians.
      const double bulge = random_() % 3 ? 0 : between(-1.5, 1.5);
      polyline->addVertexAt(from, bulge);
      // exchange hands over the old start and moves from on to the next vertex, so the vertex has
      // to be added before this line.
      pieces.push_back(pieceBetween(std::exchange(from, to), to, bulge));
    }
    polyline->addVertexAt(from);
    shapes_.push_back({add(polyline), pieces});
  }

  // An entity is to be found when some piece passes the test, or when none does. Where a hair's breadth
  // decides, either answer is right.
  template <class Test>
  size_t check(const char* mode, const Ids& found, Test test, bool needsSome) {
    for (const auto& [id, pieces] : shapes_) {
      bool some[2] = {false, false};
      for (const Piece& piece : pieces) some[0] |= test(piece, -1), some[1] |= test(piece, 1);
      if (some[0] != some[1]) continue;
      // binary_search relies on the found ids being sorted.
      EXPECT_EQ(std::binary_search(found.begin(), found.end(), id), some[0] == needsSome)
          << mode << " of a " << id.peek()->isA()->name() << " of size " << size_ << " near "
          << pieces[0].from.x;
    }
    return found.size();
  }

  const double size_;
  const std::vector<KyGePoint2d> places_;
  // The fixed seed makes a failure repeatable. It is ready before the constructor's body starts
  // drawing shapes.
  std::mt19937 random_{7};
  std::vector<std::pair<KyDbObjectId, std::vector<Piece>>> shapes_;
};

TEST(SelectionByPlace, EqualsClosedFormulasAtAnySizeAndPlace) {
  const KyGePoint2d origin, far(5e5, 4e6);
  for (const double size : {1e-2, 1.0, 1e6}) {
    for (const std::vector<KyGePoint2d>& places : {std::vector{origin}, {far}, {origin, far}}) {
      Scattered scattered(size, places);
      size_t found = 0;
      for (int turn = 0; turn < 60 && !HasFailure(); ++turn) found += scattered.checkOneOfEach();
      // Guards against a run in which the queries find next to nothing and the comparisons prove
      // little.
      EXPECT_GT(found, 200U);
    }
  }
}

TEST(SelectionByPlace, OtherCurvesAreRightToAFiveHundredthOfTheirSize) {
  installEntityGeometry();
  for (const double size : {1e-2, 1.0, 1e6}) {
    ShownDrawing shown;
    const KyGePoint3d center(5e5, 4e6, 0);
    auto* spline = new KyDbSpline;
    QvPointArray through;
    // Gives five points, from 3 to 4 sizes right of the centre. The ellipse reaches only half a
    // size from it, so neither curve gets into the other's checks.
    for (double x = 0; x < 1.1; x += 0.25)
      through.append(center + KyGeVector3d(3 + x, std::sin(9 * x) / 2, 0) * size);
    spline->setFitData(through, 3, 0, {}, {});
    auto* ellipse = new KyDbEllipse(center, KyGeVector3d::kZAxis, KyGeVector3d(0.4, 0.3, 0) * size, 0.3);
    for (KyDbCurve* curve : std::initializer_list<KyDbCurve*>{spline, ellipse}) {
      const Ids itself{shown.add(curve)};
      double first = 0, last = 0;
      curve->getStartParam(first);
      curve->getEndParam(last);
      for (double part = 0.01; part < 1; part += 0.0173) {
        KyGePoint3d point;
        KyGeVector3d tangent;
        ASSERT_EQ(curve->getPointAtParam(std::lerp(first, last, part), point), Kyad::eOk);
        curve->getFirstDeriv(std::lerp(first, last, part), tangent);
        // Five times as far from the curve as the aperture reaches. Being found on the curve and
        // missed here bounds how far the shape used for the search may stray.
        const KyGePoint3d aside = point - tangent.perpVector().setLength(size / 100);
        ASSERT_EQ(shown.at(point.convertXYPlanar2d(), size / 500), itself) << size << ' ' << part;
        ASSERT_EQ(shown.at(aside.convertXYPlanar2d(), size / 500), Ids{}) << size << ' ' << part;
      }
    }
  }
}

template <class Entity>
Entity* unbounded() {
  auto* line = new Entity;
  line->setBasePoint({0, 0, 0});
  // Of length 1, so (6e8, 8e8) lies 1e9 along the line and (-3, -4) lies 5 behind the base point,
  // where an xline passes but a ray doesn't.
  line->setUnitDir({0.6, 0.8, 0});
  return line;
}

TEST(SelectionByPlace, EveryKindIsFoundByItselfAndDeepInBlocks) {
  const struct {
    const char* kind;
    // A function and not an entity, since each case needs two: one on its own and one for the
    // block.
    KyDbEntity* (*make)();
    KyGePoint2d on, off;
  } cases[] = {
      {"point",
       []() -> KyDbEntity* {
         return new KyDbPoint({1, 2, 0});
       },
       {1, 2},
       {1, 3}},
      {"ray", []() -> KyDbEntity* { return unbounded<KyDbRay>(); }, {6e8, 8e8}, {-3, -4}},
      {"xline", []() -> KyDbEntity* { return unbounded<KyDbXline>(); }, {-6e8, -8e8}, {3, 5}},
      {"solid",
       []() -> KyDbEntity* {
         return new KyDbSolid({0, 0, 0}, {4, 0, 0}, {0, 4, 0});
       },
       {1, 1.5},
       {3, 3}},
      {"trace",
       []() -> KyDbEntity* {
         return new KyDbTrace({0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 4, 0});
       },
       {1, 1.5},
       {3, 3}},
      {"region",
       []() -> KyDbEntity* {
         auto* region = new KyDbQvRegion;
         // Only the contour counts: (1, 3) lies on the slanted edge, while (1, 1) inside is a
         // miss.
         region->addContour({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}});
         return region;
       },
       {1, 3},
       {1, 1}},
      {"wide line",
       []() -> KyDbEntity* {
         return ShownDrawing::newPolyline({{0, 0}, {9, 0}}, 2);
       },
       {2, 0.7},
       {2, 1.1}},
      {"wide arc",
       []() -> KyDbEntity* {
         // Bulge 1 makes a half circle of radius 5 below the axis, and width 2 a band from 4 to 6:
         // 5.7 is in it, 3.8 is not.
         return ShownDrawing::newPolyline({{-5, 0}, {5, 0}}, 2, 1);
       },
       {0, -5.7},
       {0, -3.8}},
      {"wipeout",
       []() -> KyDbEntity* {
         auto* wipeout = new KyDbWipeout;
         // The corner at (2, 1) cuts a notch into the top, and (2, 3) lies in that notch.
         wipeout->setVertices({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {2, 1, 0}, {0, 4, 0}});
         return wipeout;
       },
       {0.5, 1},
       {2, 3}},
      {"image",
       []() -> KyDbEntity* {
         auto* image = new KyDbRasterImage;
         image->setOrientation({0, 0, 0}, {4, 0, 0}, {0, 3, 0});
         const KyDbObjectPointerBase<KyDbRasterImageDef> definition(new KyDbRasterImageDef);
         definition->setSourceFileName("plan.png");
         // Comes before setImageDefId, so that the definition is in the database when the image
         // refers to it.
         Qv::ActiveArxDoc()->DataBase()->addKyDbObject(definition.object());
         image->setImageDefId(definition->objectId());
         return image;
       },
       {1, 2},
       {1, 3.5}},
  };
  for (const auto& c : cases) {
    ShownDrawing shown;
    const KyDbObjectId alone = shown.add(c.make());
    const KyDbObjectId inner = shown.addBlock("inner"), outer = shown.addBlock("outer");
    shown.add(c.make(), inner);
    shown.edit<KyDbBlockReference>(shown.addReference(inner, {100, 0}, outer))->setScaleFactors({-2, 1, 1});
    const KyDbObjectId reference = shown.addReference(outer, {0, 50});
    // The inner block is mirrored and doubled in x and moved by 100, the outer one moved up by 50:
    // (1, 1.5) lands on (98, 51.5). The answer must be the outermost reference, not the entity
    // within.
    const auto inBlock = [](const KyGePoint2d& p) { return KyGePoint2d(100 - 2 * p.x, 50 + p.y); };
    EXPECT_EQ(shown.at(c.on), Ids{alone}) << c.kind;
    EXPECT_EQ(shown.at(inBlock(c.on)), Ids{reference}) << c.kind;
    EXPECT_EQ(shown.at(c.off), Ids{}) << c.kind;
    EXPECT_EQ(shown.at(inBlock(c.off)), Ids{}) << c.kind;
    const KyGeVector2d little(0.05, 0.01);
    if (KyDbPoint::cast(alone.peek())) continue;  // no fence meets a mere dot
    // This fence is so short that within a filled shape it meets no edge, so the filling itself
    // has to count.
    EXPECT_EQ(shown.fence({c.on - little, c.on, c.on + little}), Ids{alone}) << c.kind;
  }
}

TEST(SelectionByPlace, ReadyMadeDataIsFoundInBothItsForms) {
  ShownDrawing shown;
  auto* proxy = new KyDbProxyEntity;
  const Ids itself{shown.add(proxy)};
  // The second triangle names a corner that isn't there.
  proxy->entityImp()->internalSetOpenGLData(
      new QvTessellatedData::Pieces{{.corners = {{0, 0, 0}, {4, 0, 0}, {0, 4, 0}},
                                     .triangles = {0, 1, 2, 0, 1, 999},
                                     .linePoints = {{5, 5, 0}, {7, 7, 0}}}});
  for (const bool isSimple : {false, true}) {
    // The first pass checks the data as given, the second the same data converted. (4, 4) lies in
    // the gap between the triangle and the line from (5, 5).
    if (isSimple) proxy->convertToSimplifyData2d();
    proxy->callUpdateGraphics();
    EXPECT_EQ(proxy->entityImp()->isOpenGLSimplify(), isSimple);
    EXPECT_EQ(shown.at({1, 1}), itself);
    EXPECT_EQ(shown.at({6, 6}), itself);
    EXPECT_EQ(shown.at({4, 4}), Ids{});
  }
}

TEST(SelectionByPlace, APolylineOfAHundredThousandVertices) {
  ShownDrawing shown;
  std::vector<KyGePoint2d> zigzag;
  for (int index = 0; index < 100'000; ++index) zigzag.emplace_back(index, index % 2);
  const Ids polyline{shown.add(ShownDrawing::newPolyline(zigzag))};
  // The line climbs or falls by 1 per step, so it is at height 0.5 halfway between vertices;
  // 99,998.5 is on the last segment. At x = 50,000 it is at 0, about 0.35 away from the point
  // asked below.
  for (const double x : {0.5, 20'479.5, 20'480.5, 99'998.5}) EXPECT_EQ(shown.at({x, 0.5}), polyline) << x;
  EXPECT_EQ(shown.at({50'000, 0.5}), Ids{});
  EXPECT_EQ(shown.window({-1, -1}, {100'000, 2}), polyline);
  EXPECT_EQ(shown.window({-1, -1}, {99'998, 2}), Ids{});
}

TEST(SelectionByPlace, WhatIsNotShownIsNotFound) {
  ShownDrawing shown;
  const KyDbObjectId layer = shown.addLayer("L"), line = shown.addLine({0, 0}, {10, 10});
  shown.edit(line)->setLayer(layer);
  const std::function<void(bool)> ways[] = {
      [&](bool hide) { shown.edit(line)->erase(hide); },
      [&](bool hide) { shown.edit(line)->setVisibility(hide ? KyDb::kInvisible : KyDb::kVisible); },
      [&](bool hide) { shown.edit<KyDbLayerTableRecord>(layer)->setIsOff(hide); },
      [&](bool hide) { shown.edit<KyDbLayerTableRecord>(layer)->setIsFrozen(hide); },
  };
  for (const auto& way : ways) {
    // Showing the line again must bring it back, and it also leaves the drawing as the next way
    // needs it.
    for (const bool hide : {true, false}) {
      way(hide);
      const Ids expected = hide ? Ids{} : Ids{line};
      // way is a reference into the array, so the difference is the index of the way that failed.
      EXPECT_EQ(shown.window({-1, -1}, {11, 11}), expected) << &way - ways;
      EXPECT_EQ(shown.at({5, 5}), expected) << &way - ways;
      EXPECT_EQ(shown.fence({{0, 10, 0}, {10, 0, 0}}), expected) << &way - ways;
    }
  }
}

TEST(SelectionByPlace, BrokenNumbersHarmNoOtherEntity) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  ShownDrawing shown;
  const KyDbObjectId dashed = shown.addLinetype("dashed", {9, -9});
  for (const double bad : {std::nan(""), kInfinity, -kInfinity, 1e300, -1e300, 1e-300}) {
    const KyDbObjectId block = shown.addBlock(QvStringA::format("%g", bad));
    for (const KyDbObjectId owner : {KyDbObjectId(), block}) {
      for (const KyDbObjectId linetype : {KyDbObjectId(), dashed}) {
        const KyDbObjectId entities[] = {
            shown.addLine({bad, 0}, {1, 1}, owner),
            shown.add(new KyDbCircle(KyGePoint2d(), bad), owner),
            shown.add(new KyDbArc(KyGePoint2d(), 1, 0, bad), owner),
            shown.add(new KyDbEllipse({}, KyGeVector3d::kZAxis, {bad, 1, 0}, 0.5, 0, bad), owner),
            shown.add(new KyDbSolid({0, 0, 0}, {bad, 0, 0}, {0, 4, 0}), owner),
            shown.add(ShownDrawing::newPolyline({{0, 0}, {1, 1}, {bad, 0}}, 1), owner),
            shown.add(ShownDrawing::newPolyline({{0, 0}, {1, 1}, {2, 0}}, bad, 1), owner),
            shown.add(ShownDrawing::newPolyline({{0, 0}, {1, 1}, {2, 0}}, 1, bad), owner),
        };
        for (const KyDbObjectId id : entities) shown.edit(id)->setLinetype(linetype);
      }
    }
    shown.edit<KyDbBlockReference>(shown.addReference(block))->setScaleFactors({2, 1, 1});
    shown.edit<KyDbBlockReference>(shown.addReference(block))->setRotation(bad);
    const auto scaled = shown.edit(shown.addLine({0, 0}, {1000, 1}));
    scaled->setLinetype(dashed);
    // With the 18 units of the dashed pattern, 1e-9 already means some 5.6e10 repeats along this
    // line of length 1000.
    scaled->setLinetypeScale(bad == 1e-300 ? 1e-9 : bad);
  }
  const KyDbObjectId good = shown.addLine({5000, 7000}, {5001, 7001});
  EXPECT_EQ(shown.window({4999, 6999}, {5002, 7002}), Ids{good});
  // Even endless fence ends must not empty the answer: the lines to (1000, 1) pass height 0.5 at x
  // = 500.
  EXPECT_FALSE(shown.fence({{-kInfinity, 0.5, 0}, {kInfinity, 0.5, 0}}).empty());
}

}  // namespace
