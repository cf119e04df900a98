/*
 * Checks the data of a hatch rather than its picture: how loops, patterns and gradients survive
 * filing, cloning, inserting and undoing, and which input is refused. stateOf writes what a hatch
 * reports into one text, so whole hatches can be compared as strings. Other tests pin down the
 * exact bytes in a file, the limits of the stored counts, who owns the curves of a loop, and how
 * extents and grips depend on style, loop type and normal.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "database/drawing/guards.h"
#include "database/values/memory_filer.h"
#include "entities/comparer.h"
#include "entities/hatches.h"
#include "foundation/scoped.h"
#include "fuzz/reopening.h"
#include "services/undo/undo.h"

using namespace QvCodeHatch;

namespace {

using Curves = KyArray<KyGeCurve2d*>;
const KyArray<double> kNoBulges;

// All that a hatch says of itself; of curves, where they run.
std::string stateOf(const KyDbHatch& hatch) {
  std::ostringstream text;
  const auto say = [&](auto... values) { ((text << values << ' '), ...); };
  const auto sayPoint = [&](const KyGePoint2d& p) { say(std::llround(p.x * 1e6), std::llround(p.y * 1e6)); };
  for (int i = 0; i < hatch.numLoops(); ++i) {
    int32_t type = 0;
    Curves curves;
    KyArray<int> types;
    KyArray<KyGePoint2d> points;
    KyArray<double> bulges;
    // Both forms of getLoopAt are asked. The one that doesn't fit the loop reports an error, and
    // that error is part of the state.
    say("\nloop", hatch.getLoopAt(i, type, curves, types), hatch.getLoopAt(i, type, points, bulges));
    // Written by a call of its own, because the order in which the arguments above are evaluated
    // is not fixed.
    say(type);
    for (const KyGeCurve2d* curve : curves) {
      KyGeInterval range;
      curve->getInterval(range);
      // Curves are compared by where they are at the start, at 0.3 and at the end of their range;
      // the point at 0.3 also tells apart curves that merely share their ends.
      for (const double part : {0.0, 0.3, 1.0})
        sayPoint(curve->evalPoint(std::lerp(range.lower, range.upper, part)));
    }
    for (const int each : types) say(each);
    for (const KyGePoint2d& each : points) sayPoint(each);
    for (const double each : bulges) say(each);
  }
  KyArray<double> numbers;
  KyArray<KyCmColor> colors;
  hatch.getGradientColors(colors, numbers);
  for (int i = 0; i < hatch.numPatternDefinitions(); ++i) {
    double v[5];
    hatch.getPatternDefinitionAt(i, v[0], v[1], v[2], v[3], v[4], numbers);
    say("\nfamily", v[0], v[1], v[2], v[3], v[4], numbers.length());
  }
  for (const double each : numbers) say(each);
  for (const KyCmColor& each : colors) say(each.color());
  say(hatch.patternType(), hatch.patternName(), hatch.patternAngle(), hatch.patternScale(),
      hatch.patternSpace(), hatch.patternDouble(), hatch.hatchStyle(), hatch.hatchObjectType(),
      hatch.gradientType(), hatch.gradientName(), hatch.gradientAngle(), hatch.gradientShift(),
      hatch.getShadeTintValue(), hatch.getGradientOneColorMode(), hatch.pixelSize(), hatch.materialFile(),
      hatch.elevation());
  return text.str();
}

// The clone belongs to the caller.
std::unique_ptr<KyDbHatch> copyOf(const KyDbHatch& hatch) {
  return std::unique_ptr<KyDbHatch>(KyDbHatch::cast(hatch.clone()));
}

void expectExtents(const KyDbHatch& hatch, const KyGePoint3d& min, const KyGePoint3d& max) {
  // Asks twice, since the second answer may come from what the first one stored; both must agree.
  for (const char* asked : {"computed", "cached"}) {
    KyDbExtents extents;
    ASSERT_EQ(hatch.getGeomExtents(extents), Kyad::eOk);
    EXPECT_TRUE(extents.minPoint() == min && extents.maxPoint() == max)
        << asked << ' ' << extents.minPoint().x << ' ' << extents.minPoint().y << ' ' << extents.maxPoint().x
        << ' ' << extents.maxPoint().y << ' ' << extents.maxPoint().z;
  }
}

TEST(Hatch, ComesBackTheSameFromAFileACloneAnUndoAndAnInsert) {
  installUndo();
  const Scoped undoable(getArxData().enableUndo, true);
  const CSetEnableRecordUndo recorded;
  for (const KyGeMatrix3d& placed :
       {KyGeMatrix3d(), KyGeMatrix3d::rotation(2, KyGeVector3d::kZAxis, {1, 2, 0}),
        KyGeMatrix3d::mirroring({1, 0, 0}, {3, 5, 0})}) {
    KyDbDatabase drawing, reopened, host;
    KyDbHatch* hatch = fullHatch().release();
    hatch->setHatchObjectType(KyDbHatch::kMaterialObject);
    hatch->transformBy(placed);
    const KyDbObjectId id = addEntity(drawing, hatch);
    // Taken after the transformation, so what is compared below is the placed hatch.
    const std::string state = stateOf(*hatch);
    EXPECT_EQ(stateOf(*copyOf(*hatch)), state);

    ASSERT_EQ(readAround(bodyOf(drawing), {}, reopened), Kyad::eOk);
    const auto* read = KyDbHatch::cast(entitiesOf(reopened).at(0));
    EXPECT_EQ(stateOf(*read), state);
    EXPECT_EQ(compareEntitiesById(id, read->objectId()), kNoDifference);

    KyDbObjectId block;
    ASSERT_EQ(host.insert(block, "hatched", &drawing), Kyad::eOk);
    EXPECT_EQ(stateOf(*KyDbHatch::cast(entitiesOf(host, block).at(0))), state);

    KyDbExtents before;
    hatch->getGeomExtents(before);
    // Opens a command, so that the move inside it can be undone as one step.
    drawing.undoController()->InCmdFlag("move", 0);
    KyDbObjectPointer<KyDbHatch>(id, KyDb::kForWrite)->transformBy(KyGeMatrix3d::translation({1, 0, 0}));
    EXPECT_EQ(compareEntitiesById(id, read->objectId()), kOtherGeometry);
    // The extents were already asked for before the move, so this fails if a stored box is not
    // renewed. The check after the undo does the same for the way back.
    expectExtents(*hatch, before.minPoint() + KyGeVector3d::kXAxis, before.maxPoint() + KyGeVector3d::kXAxis);
    drawing.undoController()->InCmdFlag("undo", 0);
    drawing.undoController()->UndoCmd();
    // Looked up again by its id after the undo, instead of through the earlier pointer.
    EXPECT_EQ(stateOf(*peekAs<KyDbHatch>(id)), state);
    expectExtents(*peekAs<KyDbHatch>(id), before.minPoint(), before.maxPoint());
  }
}

template <class... Value>
std::string bytesOf(Value... values) {
  return (std::string(reinterpret_cast<const char*>(&values), sizeof values) + ...);
}

TEST(Hatch, HasItsPlaceInAFileAndRefusesWhatIsNoLoop) {
  KyDbDatabase drawing;
  auto* hatch = new KyDbHatch;
  hatch->setHatchStyle(KyDbHatch::kIgnore);
  hatch->setHatchObjectType(KyDbHatch::kGradientObject);
  hatch->setGradient(KyDbHatch::kUserDefinedGradient, nullptr);
  hatch->setGradientOneColorMode(true);
  hatch->setShadeTintValue(0.5);
  // The settings are mostly distinct numbers, so that each can be found again at its place in the
  // bytes below.
  hatch->addPatternDefinition(1, 2, 3, 4, 5, {6});
  hatch->appendLoop(1, {{7, 8}}, {9});
  hatch->appendLoop(16, {new KyGeCircArc2d({1, 2}, 3, 4, 5, {1, 0}, true)}, {2});
  hatch->setElevation(10);
  addEntity(drawing, hatch);

  using B = int8_t;
  using S = int16_t;
  const std::string pattern = bytesOf(B{0x59}, S{5}) + "SOLID" +
                              bytesOf(0., 1., 1., B{2}, S{0}, 0., 0.5, 0.) +
                              bytesOf(S{1}, 1., 2., 3., 4., 5., S{1}, 6.);
  const std::string loops =
      bytesOf(B{1}, B{3}, 1, 7., 8., 9., B{2}, B{16}, 1, B{2}, 1., 2., 3., 4., 5., B{1}, B{3});
  const std::string body = bodyOf(drawing);
  const size_t start = body.find(pattern + loops + bytesOf(2., B{0}, B{0}, S{0}, 10.));
  ASSERT_NE(start, std::string::npos);

  // Each of these overwrites just as many bytes at the start of the loops, so what follows keeps
  // its place: an unknown lead, a negative count, and counts far beyond the data for both kinds of
  // loop. Reading has to report an error.
  for (const std::string& damaged : {bytesOf(B{4}), bytesOf(B{1}, B{3}, -1), bytesOf(B{1}, B{3}, INT32_MAX),
                                     bytesOf(B{2}, B{3}, INT32_MAX)}) {
    KyDbDatabase reopened;
    EXPECT_NE(
        readAround(std::string(body).replace(start + pattern.size(), damaged.size(), damaged), {}, reopened),
        Kyad::eOk);
  }
}

TEST(Hatch, FilesNoMoreThanItsCountsCanSay) {
  KyDbHatch hatch;
  KyDbHatchImp& data = *hatch.getKyDbHatchImp();
  // One more than a 16-bit count can say, so 32767 are written. Colors and values are cut to 127,
  // the most that fits into 8 bits.
  data.patternLines.resize(32768);
  data.patternLines[0].dashes.resize(300);  // as files of other programs may have it
  data.gradientColors.resize(128);
  data.gradientValues.resize(300);
  // Filed after the long lists; if a count and the items written for it differed, this 7 would not
  // be read back.
  hatch.setElevation(7);
  EXPECT_EQ(hatch.addPatternDefinition(0, 0, 0, 0, 1, {1.0}), Kyad::eInvalidInput);

  const auto copy = copyOf(hatch);
  KyArray<double> numbers;
  KyArray<KyCmColor> colors;
  copy->getGradientColors(colors, numbers);
  EXPECT_EQ(std::tuple(copy->numPatternDefinitions(), colors.length(), numbers.length(), copy->elevation()),
            std::tuple(32767, 127, 127, 7));
  // A line with too many dashes is written with none, rather than with some of them.
  EXPECT_TRUE(copy->getKyDbHatchImp()->patternLines[0].dashes.empty());

  // Version 1 is read over a hatch full of data. Nothing of that may remain, so afterwards it must
  // equal a new one.
  KyDbDwgFilerImplement old(KyDb::kCopyFiler, 1);
  KyDbHatch().dwgOutFields(&old);
  old.seek(0, 0);
  ASSERT_EQ(copy->dwgInFields(&old), Kyad::eOk);
  EXPECT_EQ(stateOf(*copy), stateOf(KyDbHatch()));
}

TEST(Hatch, LoopsKeepTheirFormAndRefuseWhatDoesNotFit) {
  KyDbHatch hatch;
  // Lives on the stack, so neither the loop with the unknown type 5 nor any refused call may take
  // ownership of it.
  KyGeLineSeg2d line;
  EXPECT_EQ(hatch.appendLoop(257, cornersOf(0, 0, 1, 1), {0.5, 0.25}), Kyad::eOk);
  EXPECT_EQ(hatch.appendLoop(3, {new KyGeCircArc2d, &line}, {2, 5}), Kyad::eOk);
  // The bit 2 follows the form in which the loop was given, not the caller's wish: 257 loses its
  // 256 and gains 2, which makes 3, while 3 given with curves becomes 1. An index out of range
  // gives type 0 and data type 3.
  EXPECT_EQ(std::tuple(hatch.loopTypeAt(0), hatch.loopTypeAt(1), hatch.loopTypeAt(-1)), std::tuple(3, 1, 0));
  EXPECT_EQ(std::tuple(hatch.loopDataTypeAt(0), hatch.loopDataTypeAt(1), hatch.loopDataTypeAt(2)),
            std::tuple(1, 2, 3));

  int32_t type;
  KyArray<KyGePoint2d> points;
  KyArray<double> bulges{9};
  EXPECT_EQ(hatch.getLoopAt(1, type, points, bulges), Kyad::eNotApplicable);
  // No points are given yet, so the data is refused before the index is looked at. With proper
  // points the same index 7 gives eNotApplicable.
  EXPECT_EQ(hatch.setLoopAt(7, 0, points, bulges), Kyad::eInvalidInput);
  ASSERT_EQ(hatch.getLoopAt(0, type, points, bulges), Kyad::eOk);
  // Missing bulges are filled up with zeros to one for each point, and the 9 from before is gone.
  EXPECT_EQ(std::vector(bulges.begin(), bulges.end()), (std::vector<double>{0.5, 0.25, 0, 0}));
  EXPECT_EQ(hatch.setLoopAt(7, 0, points, bulges), Kyad::eNotApplicable);
  EXPECT_EQ(hatch.setLoopAt(7, 0, {&line}, {1}), Kyad::eNotApplicable);
  // Refused in turn: more types than curves, a line declared as type 2, and a null among the
  // curves. The count of loops stays at 2.
  EXPECT_EQ(hatch.appendLoop(0, {&line}, {1, 1}), Kyad::eInvalidInput);
  EXPECT_EQ(hatch.appendLoop(0, {&line}, {2}), Kyad::eInvalidInput);
  EXPECT_EQ(hatch.appendLoop(0, {&line, nullptr}, {1, 1}), Kyad::eInvalidInput);
  EXPECT_EQ(hatch.numLoops(), 2);
  // An edge of an unknown type is left behind.
  EXPECT_EQ(copyOf(hatch)->getKyDbHatchImp()->loops[1].edges.size(), 1u);
}

// The sanitizers see to it that each is deleted once.
TEST(Hatch, CurvesThatAreHandedBackStayOrAreCopied) {
  const auto hatch = copyOf(*fullHatch());
  const std::string state = stateOf(*hatch);
  int32_t type;
  Curves curves, again;
  KyArray<int> types;
  // Hands out the hatch's own curves, not copies, so setting them again must keep the same
  // pointers alive.
  hatch->getLoopAt(0, type, curves, types);
  ASSERT_EQ(hatch->setLoopAt(0, type, curves, types), Kyad::eOk);
  hatch->getLoopAt(0, type, again, types);
  EXPECT_TRUE(std::equal(curves.begin(), curves.end(), again.begin()));

  KyDbHatch other;
  // These curves still belong to the first hatch, so the second has to copy them. Otherwise
  // removing its loops would delete them under their owner.
  other.appendLoop(type, curves, types);
  other.removeAllLoop();
  hatch->appendLoop(type, curves, types);
  // The loop appended just before is the fourth, and without it the state is as at the beginning.
  hatch->removeLoopAt(3);
  EXPECT_EQ(stateOf(*hatch), state);
  // The same curve given twice can be kept only once; the second edge must be a copy, or it would
  // be deleted twice.
  hatch->setLoopAt(0, type, {curves[1], curves[1]}, {2, 2});
  hatch->getLoopAt(0, type, again, types);
  EXPECT_TRUE(again[0] == curves[1] && again[1] != curves[1]);
}

TEST(Hatch, AppliesAngleAndScaleToItsPatternWhenAsked) {
  KyDbHatch hatch;
  hatch.addPatternDefinition(0, 1, 0, 0, 1, {0.5, -0.25});
  hatch.setPatternAngle(kgeTurn / 4);
  hatch.setPatternScale(2);
  // The second call must change nothing. Applied again, scale and angle would give a base at 4 and
  // half a turn.
  for (int i = 0; i < 2; ++i) hatch.computePatternDefinition();
  const KyDbHatchPatternLine& line = hatch.getKyDbHatchImp()->patternLines[0];
  // The angle is a quarter turn at single precision. The base (1, 0) is scaled but not turned,
  // while the offset (0, 1) is both turned and scaled, to (-2, 0).
  EXPECT_EQ(std::tuple(line.angle, line.base.x, line.base.y), std::tuple(1.5707963705062866, 2, 0));
  EXPECT_TRUE(line.offset.isWithin(1e-7, {-2, 0}));
  EXPECT_EQ(line.dashes, (std::vector<double>{1, -0.5}));

  for (const auto& [name, isSolid] :
       {std::pair{"Solid", true}, {"solidly", true}, {"SOL", false}, {nullptr, false}}) {
    hatch.setPattern(KyDbHatch::kPreDefined, name);
    EXPECT_EQ(hatch.isSolid(), isSolid) << hatch.patternName();
  }
}

TEST(Hatch, ExtentsAreThoseOfTheLoopsThatCount) {
  KyDbHatch hatch;
  KyDbExtents extents;
  QvPointArray grips;
  // The bulge sits on the side between the two equal points, so the loop encloses nothing and
  // there are no extents.
  hatch.appendLoop(0, {{0, 0}, {10, 0}, {10, 0}}, {0, 1, 0});
  EXPECT_EQ(hatch.getGeomExtents(extents), Kyad::eUnsupported);
  EXPECT_EQ(hatch.gripPoints(grips), Kyad::eInvalidInput);

  // A bulge of 1 makes a half circle of radius 5 that reaches down to y = -5. The boxes that
  // follow differ in height, 1, 2 and 3, so the upper limit tells which loops were counted.
  hatch.setLoopAt(0, kLoopExternal, {{0, 0}, {10, 0}}, {1});
  appendBox(hatch, 0, 0, 1, 1, kLoopOutermost);
  appendBox(hatch, 0, 0, 1, 2);
  appendBox(hatch, 0, 0, 1, 3, kLoopTextIsland);
  // This loop and the next three have coordinates, a bulge or a radius that are not finite or far
  // too large, and must not count.
  appendBox(hatch, 0, 0, 50, NAN);
  appendBox(hatch, 0, 0, 50, 2e15);
  hatch.appendLoop(0, cornersOf(0, 0, 50, 50), {1e15});
  hatch.appendLoop(0, {new KyGeCircArc2d({0, 0}, INFINITY)}, {2});
  // A solid fill leaves out the text island of height 3; with a line pattern it counts. kOuter
  // keeps the external and outermost loops, up to 1, and kIgnore only the external one, up to 0.
  expectExtents(hatch, {0, -5, 0}, {10, 2, 0});
  hatch.setPattern(KyDbHatch::kPreDefined, "LINES");
  expectExtents(hatch, {0, -5, 0}, {10, 3, 0});
  hatch.setHatchStyle(KyDbHatch::kOuter);
  expectExtents(hatch, {0, -5, 0}, {10, 1, 0});
  hatch.setHatchStyle(KyDbHatch::kIgnore);
  hatch.setElevation(5);
  expectExtents(hatch, {0, -5, 5}, {10, 0, 5});

  hatch.Mirror({0, 0, 0}, {1, 0, 0});
  expectExtents(hatch, {0, 0, 5}, {10, 5, 5});
  expectExtents(*fullHatch(), {0, 0, 5}, {13, 10, 5});
}

TEST(Hatch, MovesWhereItIsToldWhateverItsNormal) {
  for (const double z : {1, -1}) {
    KyDbHatch hatch;
    appendBox(hatch, 0, 0, 10, 4);
    hatch.setNormal({0, 0, z});
    // There is just one grip, so index 1 must move nothing.
    hatch.moveGripPointsAt({1}, {50, 50, 0});
    hatch.moveGripPointsAt({0}, {3, 4, 0});
    QvPointArray grips;
    ASSERT_EQ(hatch.gripPoints(grips), Kyad::eOk);
    // Seen from below, the hatch's x is reversed and its center lies at (-5, 2). The move by (3,
    // 4) is in world coordinates, so it adds 3 to x for either normal.
    EXPECT_EQ(grips[0], KyGePoint3d(5 * z + 3, 6, 0));
    expectExtents(hatch, grips[0] - KyGeVector3d(5, 2, 0), grips[0] + KyGeVector3d(5, 2, 0));
  }
  KyDbHatch slanted;
  appendBox(slanted, 0, 0, 1, 1);
  slanted.setNormal(KyGeVector3d(1, 1, std::sqrt(2)) / 2);
  KyDbExtents extents;
  slanted.getGeomExtents(extents);
  // The hatch's x axis is (-0.707, 0.707, 0) and its y axis (-0.5, -0.5, 0.707). The corners of
  // the unit box so lie between y = -0.5 and y = 0.707.
  EXPECT_NEAR(extents.maxPoint().y - extents.minPoint().y, std::sqrt(0.5) + 0.5, 1e-6);
}

}  // namespace
