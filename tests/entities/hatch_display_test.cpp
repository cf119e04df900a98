/*
 * Checks what a hatch draws, what can be picked and what it explodes into, mostly by comparing
 * each with a plain clipping of the pattern or with areas worked out by hand. Helpers build
 * hatches from rings, and turn both exploded entities and displayed units back into the same
 * segments and rings, so that one expectation serves both paths. Placed hatches are mapped back by
 * the inverse of their placement before they are compared. The rest covers limits: dense patterns,
 * huge fills, damaged loops, and points or edges that nearly coincide.
 */
#include <gtest/gtest.h>

#include "entities/hatches.h"
#include "entities/hatches/hatch_rings.h"
#include "hatch/plain_clipping.h"
#include "services/diagnostics.h"
#include "support/display_picture.h"
#include "support/logged.h"
#include "support/shown_drawing.h"

using namespace hatching;

namespace {

using Hatch = std::unique_ptr<KyDbHatch>;
using Entities = std::vector<std::unique_ptr<KyDbEntity>>;

// kDashed repeats every 1.5 units: a dash of 1, a gap, a dot of length 0, a gap. kLevel has
// unbroken lines at heights 0.5, 1.5, 2.5 and so on.
const HatchPatternLine kDashed{0.5, {0.25, 0.5}, {0.25, 1}, {1, -0.25, 0, -0.25}},
    kLevel{0, {0, 0.5}, {0, 1}, {}};

// An empty pattern means a solid fill. The definitions are cleared after the name is set, so that
// only the lines given here remain.
void setPattern(KyDbHatch& hatch, const std::vector<HatchPatternLine>& pattern) {
  hatch.setPattern(KyDbHatch::kPreDefined, pattern.empty() ? "SOLID" : "LINES");
  hatch.clearPatternDefinition();
  for (const HatchPatternLine& line : pattern) hatch.getKyDbHatchImp()->patternLines.push_back({line});
}

// Rings beyond the end of types get type 0, and each ring is appended without bulges.
Hatch hatchOf(const Rings& rings, const std::vector<HatchPatternLine>& pattern = {},
              const std::vector<int>& types = {}) {
  auto hatch = std::make_unique<KyDbHatch>();
  for (size_t i = 0; i < rings.size(); ++i) {
    KyArray<KyGePoint2d> points;
    for (const HatchPoint2d& point : rings[i]) points.append({point.x, point.y});
    hatch->appendLoop(i < types.size() ? types[i] : 0, points, KyArray<double>());
  }
  setPattern(*hatch, pattern);
  return hatch;
}

Entities piecesOf(const KyDbEntity& entity) {
  QvNewEntities made;
  EXPECT_EQ(entity.explode(made), Kyad::eOk);
  Entities pieces;
  // The exploded entities belong to the caller, so each is put into an owning pointer at once.
  for (void* piece : made) pieces.emplace_back(static_cast<KyDbEntity*>(piece));
  return pieces;
}

HatchLineSeg2d segmentOf(const KyGePoint3d& start, const KyGePoint3d& end) {
  return {{start.x, start.y}, {end.x, end.y}};
}

// Only for hatches with line patterns: each piece must be a line. The matrix takes the ends back
// to where the hatch was before it was placed.
Segments explodedLines(const KyDbHatch& hatch, const KyGeMatrix3d& back = {}) {
  Segments lines;
  for (const auto& piece : piecesOf(hatch)) {
    const KyDbLine* line = KyDbLine::cast(piece.get());
    lines.push_back(segmentOf(back * line->startPoint(), back * line->endPoint()));
  }
  return lines;
}

Rings explodedRings(const KyDbHatch& hatch) {
  Rings rings;
  for (const auto& piece : piecesOf(hatch)) {
    const KyDbPolyline* polyline = KyDbPolyline::cast(piece.get());
    EXPECT_TRUE(polyline->isClosed());
    rings.emplace_back();
    for (uint32_t i = 0; i < polyline->numVerts(); ++i) {
      KyGePoint2d point;
      polyline->getPointAt(i, point);
      rings.back().push_back({point.x, point.y});
    }
  }
  return rings;
}

class ShownHatch : public testing::Test, protected ShownDrawing {
 protected:
  // The drawing takes over the hatch, so callers go on with the id.
  KyDbObjectId place(Hatch hatch, KyDbObjectId block = {}) { return add(hatch.release(), block); }

  Segments shownLines(KyDbObjectId id, const KyGeMatrix3d& back = {}) {
    Segments lines;
    for (const ShownUnit& unit : shownUnits(display(), id)) {
      for (const auto& [start, end] : unit.segments())
        lines.push_back(segmentOf(back * start.Point3d(), back * end.Point3d()));
      for (const ShownPart& part : unit.parts) {
        // Dots of a pattern are shown as points, not segments. They become segments of no length,
        // so that they count in the comparison too.
        if (part.kind != ShownPart::kPoints) continue;
        for (const KyGePoint3d dot : part.vertices) lines.push_back(segmentOf(back * dot, back * dot));
      }
    }
    return lines;
  }
  double shownArea(KyDbObjectId id) {
    const std::vector<ShownUnit> units = shownUnits(display(), id);
    // A fill has to come as one unit at most; a hatch that shows nothing has area 0.
    EXPECT_LE(units.size(), 1u);
    return units.empty() ? 0 : units[0].filledArea();
  }
  // Picks with a crossing window 0.1 wide around the point, so a line is hit only if it passes
  // within about 0.05.
  bool isSelectedAt(const KyGePoint3d& point) {
    const KyGePoint2d center = point.convertXYPlanar2d();
    return !crossing(center - KyGeVector2d(0.05, 0.05), center + KyGeVector2d(0.05, 0.05)).empty();
  }
};

const KyGeMatrix3d kPlacements[] = {{},
                                    KyGeMatrix3d::translation({30.3, -20.7, 0}),
                                    KyGeMatrix3d::rotation(2, KyGeVector3d::kZAxis, {1, 2, 0}),
                                    KyGeMatrix3d::scaling(2.5, {3, 1, 0}),
                                    KyGeMatrix3d::mirroring({1, 0, 0}, {3, 5, 0})};
const Rings kWithIsland{{{0.1, 0.2}, {10.3, 0.1}, {9.2, 8.3}, {0.3, 7.1}}, box(3.1, 2.9, 6.2, 5.2)};

TEST_F(ShownHatch, ThePatternStaysWithItsHatch) {
  for (const double normalZ : {1, -1}) {
    for (const KyGeMatrix3d& placed : kPlacements) {
      SCOPED_TRACE(testing::Message() << &placed - kPlacements << ", normal " << normalZ);
      const KyDbObjectId id = place(hatchOf(kWithIsland, {kDashed}));
      edit(id)->setNormal({0, 0, normalZ});
      // The picture is made before the hatch is moved, so the lines read afterwards must come from
      // an updated one.
      display();
      edit(id)->transformBy(placed);
      // With a normal of -z the hatch's own x axis points to -x while y stays, hence the scaling
      // by normalZ in x alone.
      const KyGeMatrix3d back = (placed * KyGeMatrix3d::scaling(normalZ, 1, 1)).inverse();
      EXPECT_TRUE(areClippedPlainly(shownLines(id, back), kWithIsland, kDashed, 1e-4));
      EXPECT_TRUE(areClippedPlainly(explodedLines(*peekAs<KyDbHatch>(id), back), kWithIsland, kDashed, 1e-4));
    }
  }
}

TEST_F(ShownHatch, IsShownAndSelectedInATurnedBlock) {
  for (const bool isSolid : {false, true}) {
    const KyDbObjectId block = addBlock(isSolid ? "solid" : "lines");
    place(hatchOf(kWithIsland, isSolid ? std::vector<HatchPatternLine>() : std::vector{kLevel}), block);
    const KyDbObjectId id = addReference(block, {isSolid ? 50.0 : 20.0, 5});
    edit<KyDbBlockReference>(id)->setRotation(0.8);
    const KyGeMatrix3d placed = peekAs<KyDbBlockReference>(id)->blockTransform(false);

    // Both points lie on lines of kLevel, at heights 6.5 and 0.5. The next, at height 6, is half a
    // unit from either neighbor and is hit only in a solid fill. The last is at a line's height
    // too, but inside the island.
    for (const KyGePoint3d& onLine : {KyGePoint3d(1, 6.5, 0), {10, 0.5, 0}})
      EXPECT_TRUE(isSelectedAt(placed * onLine));
    EXPECT_EQ(isSelectedAt(placed * KyGePoint3d(1, 6, 0)), isSolid);
    EXPECT_FALSE(isSelectedAt(placed * KyGePoint3d(4, 3.5, 0)));
    if (isSolid) continue;
    EXPECT_TRUE(areClippedPlainly(shownLines(id, placed.inverse()), kWithIsland, kLevel, 1e-4));
    const Entities pieces = piecesOf(*peekAs<KyDbEntity>(id));
    // Exploding the reference gives a hatch that already stands in its final place, so its lines
    // need the same way back as the displayed ones.
    EXPECT_TRUE(areClippedPlainly(explodedLines(*KyDbHatch::cast(pieces.at(0).get()), placed.inverse()),
                                  kWithIsland, kLevel, 1e-4));
  }
}

// Chords of 3 degrees cut off 1/2000 of a circle, those of 5 degrees 1/800.
TEST_F(ShownHatch, CurvedLoopsKeepTheirAreaHoweverTheyArePlaced) {
  const KyDbObjectId first = place(fullHatch());
  setPattern(*edit<KyDbHatch>(first), {});
  KyDbHatchLoopRecord& outer = peekAs<KyDbHatch>(first)->getKyDbHatchImp()->loops[0];
  double besideSpline = 0;
  outer.edges[3].curve()->area(0, 1, besideSpline);
  // The island is the triangle (4, 2), (7, 2), (6, 5) with area 3 * 3 / 2 = 4.5, plus the signed
  // areas between its two arcs and their chords.
  const double island = 4.5 + QvBulgeSegment{{4, 2}, {7, 2}, 0.5}.areaOverChord() +
                        QvBulgeSegment{{6, 5}, {4, 2}, -0.25}.areaOverChord();
  const double area = 60 + 4.5 * kPi + 10 * kPi - std::abs(besideSpline) - island - 2.25 * kPi;

  for (const KyGeMatrix3d& placed : kPlacements) {
    Hatch hatch(KyDbHatch::cast(first.peek()->clone()));
    hatch->transformBy(placed);
    // Areas grow with the square of the scale: at 2.5 the factor is 6.25.
    const double factor = placed.scale() * placed.scale();
    const Rings rings = explodedRings(*hatch);
    ASSERT_EQ(rings.size(), 3u);
    EXPECT_NEAR((areaOf(rings[0]) - areaOf(rings[1]) - areaOf(rings[2])) / factor, area, 0.2);
    EXPECT_NEAR(shownArea(place(std::move(hatch))) / factor, area, 0.1);

    // The hatch before was handed to the drawing, so a new copy is needed for the line pattern.
    hatch.reset(KyDbHatch::cast(first.peek()->clone()));
    setPattern(*hatch, {{0, {}, {0, 0.0625}, {}}});
    hatch->transformBy(placed);
    EXPECT_NEAR(lengthOf(explodedLines(*hatch, placed.inverse())) / 16, area, 0.7);
    EXPECT_NEAR(lengthOf(shownLines(place(std::move(hatch)), placed.inverse())) / 16, area, 0.7);
  }
}

TEST_F(ShownHatch, ArcsThatAreNearlyStraightOrEndOnALineDoNoHarm) {
  Hatch flat = hatchOf({});
  // The one bulge belongs to the diagonal; the other sides are straight. With a chord of about 141
  // the arc's radius is some 3.5e9, and the area must still be that of the triangle, 100 * 100 /
  // 2.
  flat->appendLoop(0, {{0, 0}, {100, 100}, {0, 100}}, {1e-8});
  EXPECT_NEAR(shownArea(place(std::move(flat))), 5000, 1e-2);

  // The arc ends a rounding above the line through its ends.
  const Hatch arch = hatchOf({}, {{0, {}, {0, 50}, {}}});
  arch->appendLoop(
      0,
      {new KyGeCircArc2d({0, 0}, 5, 0, kPi), new KyGeLineSeg2d(KyGePoint2d(-5, 0), KyGePoint2d(0, -5)),
       new KyGeLineSeg2d(KyGePoint2d(0, -5), KyGePoint2d(5, 0))},
      {2, 1, 1});
  EXPECT_NEAR(lengthOf(explodedLines(*arch)), 10, 1e-9);

  // The second of two equal vertices has the bulge.
  const Hatch doubled = hatchOf({});
  // The bulge of 7 sits on a side without length and adds nothing. The bulge of 1 makes a half
  // circle of radius 1 below the triangle of area 1, which gives 1 + pi / 2.
  doubled->appendLoop(0, {{0, 0}, {0, 0}, {2, 0}, {1, 1}}, {7, 1});
  EXPECT_NEAR(areaOf(explodedRings(*doubled).at(0)), 1 + kPi / 2, 0.01);
}

TEST_F(ShownHatch, LargeFillsAreShownWhole) {
  Rings rings{star({}, 30000, [](double a) { return 1000 + 150 * std::sin(7 * a); })};
  // The sides that face the islands are split, by vertices at the very end of the shell.
  for (double y = -500; y < 500; y += 100) rings.push_back(box(-400, y, y / 2, y + 50));
  // The loop below subtracts the outer ring as well, so it is counted twice here.
  double area = 2 * areaOf(rings[0]);
  for (const Ring& ring : rings) area -= areaOf(ring);
  EXPECT_NEAR(shownArea(place(hatchOf(rings))), area, 1e-5 * area);
  EXPECT_TRUE(isSelectedAt({950, 0, 0}));
  // Lies in the island that spans x from -400 to 0 and y from 0 to 50.
  EXPECT_FALSE(isSelectedAt({-300, 25, 0}));
}

TEST_F(ShownHatch, WhatIsDrawnAndExplodedOfEachKind) {
  // The boxes have areas 100, 36 and 4. Style 0 alternates, 100 - 36 + 4 = 68; style 1 stops after
  // the second, 64; style 2 takes the outer one alone, 100. The unknown style 7 acts like 0. The
  // line pattern fills no area but gives 10 lines, at 0.5 to 9.5.
  const Rings nested{box(0, 0, 10, 10), box(2, 2, 8, 8), box(4, 4, 6, 6)};
  const struct {
    int objectType, style;
    std::vector<HatchPatternLine> pattern;
    double area;
    size_t pieces;
  } cases[] = {{0, 0, {}, 68, 3},       {0, 1, {}, 64, 2},       {0, 2, {}, 100, 1},     {0, 7, {}, 68, 3},
               {1, 0, {kLevel}, 68, 3}, {2, 0, {kLevel}, 68, 0}, {0, 2, {kLevel}, 0, 10}};
  for (const auto& each : cases) {
    Hatch hatch = hatchOf(nested, each.pattern, {kLoopExternal, kLoopOutermost});
    hatch->setHatchObjectType(static_cast<KyDbHatch::HatchObjectType>(each.objectType));
    hatch->setHatchStyle(static_cast<KyDbHatch::HatchStyle>(each.style));
    // A loop with a coordinate that is no number must change neither the area nor the count of
    // pieces.
    appendBox(*hatch, 0, 0, NAN, 5, kLoopExternal);
    EXPECT_EQ(piecesOf(*hatch).size(), each.pieces) << &each - cases;
    EXPECT_NEAR(shownArea(place(std::move(hatch))), each.area, 1e-3) << &each - cases;
  }
  variables().SetSysVar("FILLMODE", 0);
  const KyDbObjectId unfilled = place(hatchOf(nested));
  // With FILLMODE off a solid hatch shows nothing at all.
  EXPECT_TRUE(unitsOf(unfilled).empty());
}

TEST_F(ShownHatch, FillsExplodeIntoTheirLoops) {
  const Rings squares{box(0, 0, 1, 1), box(0, 0, 2, 2), box(0, 0, 3, 3), box(0, 0, 4, 4), box(0, 0, 5, 5)};
  const Hatch hatch =
      hatchOf(squares, {}, {kLoopOutermost, kLoopExternal | kLoopTextBox, 0, kLoopOutermost, kLoopNotClosed});
  // Stands on the stack, so the hatch must not take ownership of an edge whose type, 5, it does
  // not know.
  KyGeLineSeg2d unknown;
  hatch->appendLoop(0, {new KyGeCircArc2d, &unknown}, {2, 5});
  std::vector<double> areas;
  for (const Ring& ring : explodedRings(*hatch)) {
    EXPECT_EQ(ring.size(), 5u);
    areas.push_back(areaOf(ring));
  }
  // The square without a type comes first, the others follow in the order they were appended. The
  // open one, of area 25, and the loop with the unknown edge give no piece.
  EXPECT_EQ(areas, (std::vector<double>{9, 1, 4, 16}));
  EXPECT_TRUE(piecesOf(*hatchOf({box(0, 0, 10, 1e-7)})).empty());

  // An array that already holds something is left as it was.
  QvNewEntities taken{nullptr};
  hatch->explode(taken);
  EXPECT_EQ(taken.length(), 1);
  // Without an active document exploding still reports success, but makes nothing.
  Qv::SetActiveDoc(nullptr);
  EXPECT_TRUE(piecesOf(*hatch).empty());
}

TEST_F(ShownHatch, AFloodIsLoggedAndTheHatchStays) {
  const KyDbObjectId id =
      place(hatchOf({box(0, 0, 100, 100), box(1, 1, 2, 2)}, {kLevel, {0, {}, {0, 1}, {1e-9, -1e-9}}}));
  const KyDbHatch& hatch = *peekAs<KyDbHatch>(id);
  const std::string name = "hatch " + hatch.imp()->handle().getString().bytes();
  EXPECT_NE(logOf([&] { EXPECT_TRUE(unitsOf(id).empty()); }).find(name + ": too dense to be drawn"),
            std::string::npos);
  EXPECT_NE(
      logOf([&] { EXPECT_EQ(piecesOf(hatch).size(), 80001u); }).find(name + ": too dense to be exploded"),
      std::string::npos);
  KyDbExtents extents;
  EXPECT_EQ(hatch.getGeomExtents(extents), Kyad::eOk);
}

TEST_F(ShownHatch, ALawnOfOneLoopMayHaveAsManyDashesAsAnyOther) {
  // 1100 lines with 1100 dashes each make 1.21 million, and these must still be drawn.
  EXPECT_FALSE(unitsOf(place(hatchOf({box(0, 0, 1100, 1100)}, {{0, {}, {0, 1}, {0.5, -0.5}}}))).empty());
}

TEST_F(ShownHatch, ReadyMadeDataIsDrawnInItsPlace) {
  const KyDbObjectId id = place(hatchOf({box(0, 0, 10, 10)}));
  // The triangle with legs of 2 replaces the hatch's own fill: the shown area is 2, not 100.
  KyDbTest::setKyDbEntityODDrawing(edit(id).object(), {{0, 0, 0}, {2, 0, 0}, {0, 2, 0}});
  EXPECT_NEAR(shownArea(id), 2, 1e-4);

  KyDbEntity* hatch = peekAs<KyDbEntity>(id);
  std::get<1>(hatch->entityImp()->tessellatedData()->pieces)[0].triangles.push_back(3);
  KyDbTest::drawKyDbEntityODDrawingEntity(hatch);
  EXPECT_EQ(window({-1, -1}, {3, 3}).size(), 1u + 3);
}

TEST(HatchRings, HaveEachPointOnce) {
  const Hatch hatch =
      hatchOf({{{0, 0}, {10, 0}, {10, 1e-6}, {10, 10}, {0, 10}, {0, 0}}, {{1, 1}, {2, 2}}}, {}, {16});
  const KyGePoint2d a(0, 0), b(10, 0);
  hatch->appendLoop(0, {new KyGeLineSeg2d(a, b), new KyGeLineSeg2d(b, a)}, {1, 1});
  hatch->appendLoop(0, {new KyGeLineSeg2d(a, b)}, {1});
  std::vector<KyDbHatchCalc::stuLoopPoints*> rings;
  // A hatch without loops is answered with 1, success with 0. The rings that are filled in belong
  // to the caller.
  EXPECT_EQ(KyDbHatchCalc::getKyDbHatchLoopPoints(hatchOf({}).get(), rings, 3), 1);
  EXPECT_EQ(KyDbHatchCalc::getKyDbHatchLoopPoints(hatch.get(), rings, 3), 0);
  std::vector<std::pair<int, int>> found;
  for (const auto* ring : rings) {
    found.emplace_back(ring->points.length(), ring->loopType);
    delete ring;
  }
  EXPECT_EQ(found, (decltype(found){{4, 18}, {2, 0}}));
}

}  // namespace
