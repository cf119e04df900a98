/*
 * Tells what an entity looks like by asking the shown drawing which entities are found at chosen
 * points. foundAt turns the answers into one sign for each point, so a whole look is compared as a
 * short string. Tests then change a variable, a layer, a definition or an owned entity and ask
 * again, which also shows that the display keeps up.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "database/drawing/variable_access.h"
#include "files/mixed_drawing.h"
#include "support/shown_drawing.h"

// What points, solids, pictures and the entities that own others look like, told by where they are found.
namespace {

class ShownEntities : public testing::Test, public ShownDrawing {
 protected:
  // Where it is found, among the points.
  std::string foundAt(std::initializer_list<KyGePoint2d> points) {
    std::string found;
    for (const KyGePoint2d& point : points) found += at(point).empty() ? '-' : '+';
    return found;
  }
  // Lies in the drawing but in no block, so it is seen only through an entity that lists it.
  KyDbObjectId looseLine(double y) {
    auto* line = new KyDbLine({0, y, 0}, {1, y, 0});
    drawing.addKyDbObject(line);
    line->close();
    return line->objectId();
  }
};

TEST_F(ShownEntities, APointLooksAsTheDrawingSays) {
  const KyDbObjectId point = add(new KyDbPoint);
  const double half = std::sqrt(2.0);
  KrxDbgUtils::setSysVar("PDSIZE", 2.0, &drawing);
  // The centre, an arm of the plus and of the cross, the tick, the circle and the square.
  const auto look = [&] {
    // Each point is meant to tell one figure from the others. The circle's is √2 from the center,
    // as 0.6² + 0.8² = 1, and clear of the square's sides; the square's is √3 away, off the
    // circle. Mode 35 is 3 + 32, cross and circle, hence "+-+-+-". The tick's point also lies on
    // the plus.
    return foundAt({{0, 0}, {-1.9, 0}, {1.3, -1.3}, {0, 1}, {0.6 * half, 0.8 * half}, {half, 1}});
  };
  for (const auto& [mode, expected] : {std::pair(0, "+-----"),
                                       {1, "------"},
                                       {2, "++-+--"},
                                       {35, "+-+-+-"},
                                       {68, "+--+-+"},
                                       {97, "----++"},
                                       {5, "+-----"},
                                       {130, "+-----"}}) {
    KrxDbgUtils::setSysVar("PDMODE", mode, &drawing);
    EXPECT_EQ(look(), expected) << mode;
  }
  KrxDbgUtils::setSysVar("PDMODE", 2, &drawing);
  // The spelling of the layer's name matters: on Defpoints the point shrinks to a dot although
  // PDMODE is still 2.
  for (const auto& [layer, expected] : {std::pair("DEFPOINTS", "++-+--"), {"Defpoints", "+-----"}}) {
    const KyDbObjectId id = addLayer(layer);
    edit(point)->setLayer(id);
    EXPECT_EQ(look(), expected) << layer;
  }
}

TEST_F(ShownEntities, SolidsAndWipeoutsAreFilled) {
  add(new KyDbTrace({0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {4, 4, 0}));
  add(new KyDbSolid({10, 0, 0}, {14, 0, 0}, {10, 4, 0}, {10, 0, 0}));
  edit<KyDbWipeout>(add(new KyDbWipeout))->setVertices({{20, 0, 0}, {24, 0, 0}, {20, 4, 0}});
  edit<KyDbQvRegion>(add(new KyDbQvRegion))->addContour({{30, 0, 0}, {34, 0, 0}, {30, 4, 0}});
  // (0.5, 2) would be empty if the trace joined its corners in the order given, as a bow tie. The
  // solid's fourth corner repeats its first and leaves a triangle. The region is found on its edge
  // (30, 2) but not inside at (31, 1).
  EXPECT_EQ(foundAt({{0.5, 2}, {2, 0.5}, {11, 1}, {13, 3}, {21, 1}, {23, 3}, {30, 2}, {31, 1}}), "+++-+-+-");
}

TEST_F(ShownEntities, AnImageNeedsItsDefinitionAndKeepsToItsClip) {
  const KyDbObjectId block = addBlock("photo"),
                     definition = setAt(qvImageDictionary(drawing, true), "a", new KyDbRasterImageDef);
  const KyDbObjectId image = add(new KyDbRasterImage, block);
  addReference(block, {100, 0});
  const auto look = [&] { return foundAt({{101, 1}, {107, 3}}); };
  edit<KyDbRasterImage>(image)->setOrientation({}, {8, 0, 0}, {0, 4, 0});
  edit<KyDbRasterImage>(image)->setClipBoundary(KyDbRasterImage::kRect, {{0, 0}, {2, 2}}, true);
  EXPECT_EQ(look(), "--");
  edit<KyDbRasterImage>(image)->setImageDefId(definition);
  EXPECT_EQ(look(), "++");
  // The boundary set above has no effect until this option is on.
  edit<KyDbRasterImage>(image)->setDisplayOpt(KyDbRasterImage::kClip, true);
  EXPECT_EQ(look(), "+-");
  edit<KyDbObject>(definition)->erase();
  EXPECT_EQ(look(), "--");
}

TEST_F(ShownEntities, OwnersShowWhatTheyOwn) {
  const KyDbObjectId proxy = add(new KyDbProxyEntity), custom = add(new KyDbCustomEntity),
                     line = add(new KyDbMline);
  edit(proxy)->SetInnerListId({looseLine(1)});
  edit(custom)->SetInnerListId({looseLine(2)});
  const KyDbObjectId itsProxy = edit<KyDbMline>(line)->getKyDbMlineImp()->CreateProxyEntity();
  edit(itsProxy)->SetInnerListId({looseLine(3)});
  EXPECT_EQ(at({0.5, 1}), Ids{proxy});
  EXPECT_EQ(at({0.5, 2}), Ids{custom});
  // Two levels down, the line is still reported as its outermost owner.
  EXPECT_EQ(at({0.5, 3}), Ids{line});
  edit(peekAs<KyDbEntity>(itsProxy)->GetInnerListId().at(0))
      ->transformBy(KyGeMatrix3d::translation({0, 5, 0}));
  EXPECT_EQ(at({0.5, 3}), Ids{});
  EXPECT_EQ(at({0.5, 8}), Ids{line}) << "the display follows what is owned, however deep";
  edit<KyDbCustomEntity>(custom)->createPreViewEntity();
  EXPECT_EQ(foundAt({{0.5, 2}}), "-");
}

}  // namespace
