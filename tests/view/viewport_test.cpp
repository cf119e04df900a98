/*
 * Checks what a layout sheet shows and lets one pick: the model through viewports, the paper
 * behind it and drawings laid in as a background. A test fills the model or a sheet's block, makes
 * a layout current with show, then picks at paper points or reads the display's units. The display
 * follows the current layout, so show has to come before the picks meant for that sheet. Edits
 * made between picks must turn up in the next one, whichever sheet was asked before.
 */
#include <numbers>

#include "database/layouts/viewport_record.h"
#include "entities/curves/circle.h"
#include "entities/sheets/drawing_background.h"
#include "entities/sheets/layout_background.h"
#include "files/facade/engine.h"
#include "foundation/file_type.h"
#include "foundation/scoped.h"
#include "platform/temporary_folder.h"
#include "services/selection/selection.h"
#include "support/display_picture.h"
#include "support/sheets.h"
#include "support/shown_drawing.h"
#include "view/layout_viewport.h"

namespace {

constexpr double kQuarter = std::numbers::pi / 2;

// Every test starts with the model and one empty sheet "A"; tests that need separate contents add
// sheets of their own.
class Sheets : public testing::Test, protected ShownDrawing {
 protected:
  void show(const Sheet& shown) { variables().SetCurLayoutId(shown.layout); }
  KyDbObjectId onLayer(KyDbObjectId entity, KyDbObjectId layer) {
    edit(entity)->setLayer(layer);
    return entity;
  }
  QvLayoutViewportComponent& componentOf(KyDbObjectId layout) {
    return *KyDbLayoutImp::GetViewprotComponent(layout, true);
  }
  QvPaperData paperOf(const Sheet& shown) {
    QvPaperData paper;
    peekAs<KyDbLayoutBackground>(componentOf(shown.layout).LayoutBackgroundId())->GetPaperData(paper);
    return paper;
  }

  const Sheet model{drawing.modelSpaceLayoutId(), drawing.modelSpace()}, sheet = addSheet(drawing, "A");
};

// With size 1 and no twist the circle lies (13, 4) from the target; less the view centre (5, -8)
// that is (8, 12), doubled by the scale to (16, 24), so it appears at (116, 104) on paper.
TEST_F(Sheets, AViewportShowsTheModelWhereItsFormulaSays) {
  for (const double size : {1e-2, 1.0, 1e6}) {
    const KyGePoint2d target(700 * size, -300 * size), point = target + KyGeVector2d(13, 4) * size;
    const KyGeVector2d viewCenter(5 * size, -8 * size);
    add(new KyDbCircle(point, size));
    for (const double twist : {0.0, 0.7, kQuarter, -2.5}) {
      // A sheet for each combination keeps the viewports, which all sit at (100, 80), from
      // covering one another in the picks.
      const Sheet own = addSheet(drawing, QvStringA::format("%g %g", size, twist));
      KyDbViewport* viewport = newViewport({100, 80}, 120, target, 2 / size, twist);
      viewport->setViewCenter({viewCenter.x, viewCenter.y});
      const KyDbObjectId id = add(viewport, own.block);
      show(own);
      const KyGePoint2d onPaper =
          KyGePoint2d(100, 80) + ((point - target).rotateBy(twist) - viewCenter) * (2 / size);
      // The radius is 2 on paper at every size, as size * (2 / size) = 2. Hence a pick 2 above the
      // centre meets the circle, the centre itself is empty, and a window of 2.1 to each side
      // encloses it.
      EXPECT_EQ(at(onPaper + KyGeVector2d(0, 2)), Ids{id}) << size << ' ' << twist;
      EXPECT_EQ(at(onPaper), Ids{});
      EXPECT_EQ(window(onPaper - KyGeVector2d(2.1, 2.1), onPaper + KyGeVector2d(2.1, 2.1)), Ids{id});
      // The matrix leads back from paper to model. The tolerance grows with size because the
      // coordinates do.
      EXPECT_NEAR((viewport->getLayoutToModelCoordMatrix() * onPaper.Point3d()).distanceTo(point), 0,
                  1e-9 * size);
    }
  }
}

TEST_F(Sheets, NothingIsSeenBeyondItsBorderOrWhileItIsOff) {
  addLine({-500, 0}, {500, 0});
  const KyDbObjectId viewport = add(newViewport({0, 0}, 20, {0, 0}, 1), sheet.block);
  // Being invisible costs the viewport its frame but not its contents: the line is still found at
  // (9, 0), inside the half width of 10, while the border at (10, 5) gives nothing.
  edit(viewport)->setVisibility(KyDb::kInvisible);
  show(sheet);
  EXPECT_EQ(at({9, 0}), Ids{viewport});
  EXPECT_EQ(at({11, 0}), Ids{});
  EXPECT_EQ(at({10, 5}), Ids{}) << "it has no frame";
  edit<KyDbViewport>(viewport)->setOff();
  EXPECT_EQ(at({9, 0}), Ids{});
  // Selecting everything still returns the viewport that is off, although a pick inside it finds
  // nothing.
  EXPECT_EQ(selected([](KrxDbgSelSet& set) { set.allSelect(); }), Ids{viewport});
}

// The four lines at y = 1 to 4 are a wall, a plain line, a wall inside the block and a plain line
// inside the block. A digit of the expected string is the number of hits at that height.
TEST_F(Sheets, LayersAreFrozenInOneViewportAlone) {
  const KyDbObjectId walls = addLayer("walls"), block = addBlock("B");
  const KyDbObjectId wall = onLayer(addLine({-1, 1}, {1, 1}), walls);
  addLine({-1, 2}, {1, 2});
  onLayer(addLine({-1, 3}, {1, 3}, block), walls);
  addLine({-1, 4}, {1, 4}, block);
  onLayer(addReference(block), addLayer("parts"));
  add(freezing("walls", newViewport({0, 0}, 10, {0, 0}, 1)), sheet.block);
  // Freezing "0" hides y = 2 alone, giving "1011". The block's line at y = 4 is on that layer too,
  // but inside a reference it goes by the layer of the reference, "parts".
  add(freezing("0", newViewport({20, 0}, 10, {0, 0}, 1)), sheet.block);
  add(freezing("none", newViewport({40, 0}, 10, {0, 0}, 1)), sheet.block);
  show(sheet);
  for (const auto& [x, expected] : {std::pair(0.0, "0101"), {20.0, "1011"}, {40.0, "1111"}}) {
    std::string seen;
    for (const double y : {1, 2, 3, 4}) seen += std::to_string(at({x, y}).size());
    EXPECT_EQ(seen, expected);
  }
  // The model itself still shows the wall, as the freezing belongs to the viewport and not to the
  // layer.
  show(model);
  EXPECT_EQ(at({0, 1}), Ids{wall});
}

TEST_F(Sheets, AViewportThatGotAnotherIdFollowsTheNameOfItsFrozenLayer) {
  const KyDbObjectId walls = addLayer("walls");
  KyDbObjectId viewport = add(freezing("walls", new KyDbViewport), sheet.block);
  // The new id comes before the layer's new name, so the rename has to find the viewport under an
  // id it did not have when the layer was frozen.
  ASSERT_TRUE(QvIdListInternal::ReplaceIdValue(viewport, QvIdListInternal::NewObjectId()));
  edit<KyDbLayerTableRecord>(walls)->setName("Walls");
  EXPECT_EQ(peekAs<KyDbViewport>(viewport)->getViewportImp()->frozenLayers(), Ids{walls});
}

TEST_F(Sheets, FollowTheModelWhicheverWasAskedBefore) {
  const KyDbObjectId layer = addLayer("L"), block = addBlock("far");
  const KyDbObjectId line = addLine({-1, 0}, {1, 0}), hidden = onLayer(addLine({-1, 1}, {1, 1}), layer);
  // This line is far outside both viewports, which see 5 to each side. The block so starts with
  // nothing in view, and a line added to it later must still appear.
  addLine({900, 2}, {901, 2}, block);
  addReference(block);
  edit<KyDbLayerTableRecord>(layer)->setIsOff(true);
  const Sheet other = addSheet(drawing, "B");
  const Ids first{add(newViewport({0, 0}, 10, {0, 0}, 1), sheet.block)};
  const Ids second{add(newViewport({50, 0}, 10, {0, 0}, 1), other.block)};
  // Asks both sheets on every call, one after the other, so a change that reached only the sheet
  // asked first would fail on the second. It leaves the other sheet current, which the checks
  // after the last call build on.
  const auto expectSeen = [&](double y, bool isSeen) {
    show(sheet);
    EXPECT_EQ(at({0, y}), isSeen ? first : Ids()) << y;
    show(other);
    EXPECT_EQ(at({50, y}), isSeen ? second : Ids()) << y;
  };
  expectSeen(0, true);
  expectSeen(1, false);
  edit<KyDbLayerTableRecord>(layer)->setIsOff(false);
  expectSeen(1, true);
  addLine({-1, 2}, {1, 2}, block);
  expectSeen(2, true);
  edit(line)->transformBy(KyGeMatrix3d::translation({0, 3, 0}));
  expectSeen(0, false);
  expectSeen(3, true);
  edit(hidden)->erase();
  expectSeen(1, false);

  // With the target moved to y = 3, the middle of the viewport at (50, 0) shows the line that was
  // moved there.
  edit<KyDbViewport>(second[0])->setViewTarget({0, 3, 0});
  EXPECT_EQ(at({50, 0}), second);
  addLine({0, 0}, {1, 1}, other.block);
  EXPECT_FALSE(isStale()) << "its own entities are no news to its viewports";
  show(model);
  EXPECT_EQ(at({0, 3}), Ids{line});
  // Being shown in two sheets has not added units to the line in the model's own display.
  EXPECT_EQ(unitsOf(line).size(), 1U);
}

// The dash is 20 long in the model, and the view scale is 0.5. Sized by the model it is 10 on
// paper; alike on paper it is 20, or 20 / 4 = 5 with a custom scale of 4, unless the viewport is
// locked, which gives 20 again.
TEST_F(Sheets, DashesHaveTheSizeThatTheLayoutAsksFor) {
  edit(addLine({0, 0}, {400, 0}))->setLinetype(addLinetype("dashed", {20, -10}));
  const KyDbObjectId viewport = add(newViewport({0, 0}, 400, {200, 0}, 0.5), sheet.block);
  show(sheet);
  const struct {
    bool isAlikeOnPaper;
    double customScale;
    bool isLocked;
    double dash;
  } cases[] = {{false, 1, false, 10}, {true, 1, false, 20}, {true, 4, false, 5}, {true, 4, true, 20}};
  for (const auto& each : cases) {
    edit<KyDbLayout>(sheet.layout)->setPSLTSCALE(each.isAlikeOnPaper);
    edit<KyDbViewport>(viewport)->setCustomScale(each.customScale);
    // Nothing unlocks the viewport again, so the locked case has to stay last in the table.
    if (each.isLocked) edit<KyDbViewport>(viewport)->setLocked();
    Qv::Regen();
    const auto dashes = shownUnits(viewport).at(0).segments();
    ASSERT_GT(dashes.size(), 3U);
    // The third dash is measured because it lies inside the line; the check before makes sure that
    // it is not the last one, which the line's end might cut.
    EXPECT_NEAR(dashes[2][0].distanceTo(dashes[2][1]), each.dash, 1e-6);
  }
}

TEST_F(Sheets, AViewportThatIsNotUsableShowsNothing) {
  addLine({-1, 0}, {1, 0});
  using Change = void (*)(KyDbViewport&);
  // Each lambda has a type of its own, so the list needs Change spelled out; having no captures,
  // they convert to it. The change with height 1e305 and view height 1e-9 uses finite numbers
  // whose ratio, 1e314, overflows a double.
  for (const Change change : std::initializer_list<Change>{
           [](KyDbViewport& v) { v.setWidth(NAN); }, [](KyDbViewport& v) { v.setHeight(0); },
           [](KyDbViewport& v) { v.setViewHeight(INFINITY); },
           [](KyDbViewport& v) { v.setTwistAngle(INFINITY); },
           [](KyDbViewport& v) {
             v.setViewTarget({NAN, 0, 0});
           },
           [](KyDbViewport& v) {
             v.setViewCenter({0, NAN});
           },
           [](KyDbViewport& v) {
             v.setCenterPoint({0, NAN, 0});
           },
           [](KyDbViewport& v) { v.setHeight(1e305), v.setViewHeight(1e-9); },
           [](KyDbViewport& v) { v.setIsValid(false); }}) {
    KyDbViewport* viewport = newViewport({0, 0}, 10, {0, 0}, 1);
    change(*viewport);
    add(viewport, sheet.block);
    // An unusable viewport answers with the identity instead of a matrix full of NaN or infinity.
    EXPECT_EQ(viewport->getLayoutToModelCoordMatrix(), KyGeMatrix3d::kIdentity);
  }
  // Nor does one that would be a part of what it shows.
  const KyDbObjectId block = addBlock("B");
  add(newViewport({0, 0}, 10, {0, 0}, 1), block);
  add(newViewport({0, 0}, 10, {0, 0}, 1));
  addReference(block);
  addReference(block, {}, sheet.block);
  // The one unit is the model's line: neither the viewport in the model nor the one in the block
  // adds anything. On the sheet the reference to that block stays empty too, until a usable
  // viewport brings the count to 1.
  EXPECT_EQ(display().index.unitCount(), 1U);
  show(sheet);
  EXPECT_EQ(display().index.unitCount(), 0U);
  add(newViewport({0, 0}, 10, {0, 0}, 1), sheet.block);
  EXPECT_EQ(display().index.unitCount(), 1U);

  KyDbViewport loose;
  KyDbExtents box;
  EXPECT_EQ(loose.getGeomExtents(box), Kyad::eUnsupported);
  // Invalidity is reported ahead of the answer that a viewport outside a drawing otherwise gives.
  loose.setIsValid(false);
  EXPECT_EQ(loose.getGeomExtents(box), Kyad::eInvalidInput);
}

TEST_F(Sheets, ViewportsBeyondTheLimitAreRectangles) {
  struct Heavy : KyDbLine {
    using KyDbLine::KyDbLine;
    bool worldDraw(KyGiWorldDraw* draw) override {
      // Together with its own line this makes half the limit, so two viewports have room for it
      // and the third does not.
      addLineCount(GraphUnitCounts::kLineLimit / 2 - 1);
      return KyDbLine::worldDraw(draw);
    }
  };
  add(new Heavy({-1, 0, 0}, {1, 0, 0}));
  for (const double x : {0, 20, 40}) add(newViewport({x, 0}, 10, {0, 0}, 1), sheet.block);
  show(sheet);
  // The third viewport spans x from 35 to 45. The crossing box ends at 42 and so meets its left
  // side, while a pick in its middle finds nothing.
  EXPECT_EQ(crossing({-2, -1}, {42, 1}).size(), 3U);
  EXPECT_EQ(at({40, 0}), Ids{});
  // This box runs along the upper edges of all three at y = 5, but only the one drawn as a
  // rectangle has an edge there to hit.
  EXPECT_EQ(crossing({-9, 4}, {49, 6}), at({45, 0}));
  EXPECT_EQ(at({45, 0}).size(), 1U);
}

// Paper of 300 by 200 becomes 600 by 400, and margins 1, 2, 3, 4 become 2, 4, 6, 8: twice as much,
// like the second number of the custom scale. Each step of the rotation swaps the sides and hands
// the margins on by one place.
TEST_F(Sheets, ShowTheirPaperWhateverTheyHold) {
  const struct {
    int rotation;
    double width, height, left, bottom, right, top;
  } cases[] = {{0, 600, 400, 2, 4, 6, 8},
               {1, 400, 600, 8, 2, 4, 6},
               {2, 600, 400, 6, 8, 2, 4},
               {3, 400, 600, 4, 6, 8, 2}};
  for (const auto& each : cases) {
    const Sheet own = addSheet(drawing, QvStringA::format("%d", each.rotation));
    // The line runs to x = 1000, far past the paper, so a view fitted to the contents would differ
    // from the one expected.
    addLine({0, 0}, {1000, 10}, own.block);
    {
      // The pointer lives in this inner block alone and is released before paperOf reads the
      // result.
      const auto layout = edit<KyDbLayout>(own.layout);
      layout->setPlotPaperSize(300, 200);
      layout->setPlotPaperMargins(1, 2, 3, 4);
      layout->setPlotOrigin(5, 7);
      layout->setUseStandardScale(false);
      layout->setCustomPrintScale(9, 2);
      layout->setPlotRotation(static_cast<KyDbLayout::PlotRotation>(each.rotation));
    }
    const QvPaperData paper = paperOf(own);
    EXPECT_EQ(std::vector({paper.width, paper.height, paper.left, paper.bottom, paper.right, paper.top}),
              std::vector({each.width, each.height, each.left, each.bottom, each.right, each.top}));
    // The plot origin (5, 7) is doubled as well, to (10, 14). Unrotated, the paper starts at (-2 -
    // 10, -4 - 14) = (-12, -18).
    EXPECT_EQ(paper.origin, KyGePoint3d(-each.left - 10, -each.bottom - 14, 0));

    show(own);
    const KyGePoint2d middle(paper.origin.x + each.width / 2, paper.origin.y + each.height / 2);
    const auto* record = peekAs<KyDbViewportTableRecord>(drawing.getCurrentViewportId());
    EXPECT_EQ(record->centerPoint(), middle);
    EXPECT_NEAR(record->width(), 1.2 * each.width, 1e-9);
    // The larger ratio wins, so that the paper fits both ways: unrotated 720 / 1700 is about 0.42
    // against 480 / 1200 = 0.4, while a quarter turn gives 0.28 against 0.6.
    const double pixel = std::max(1.2 * each.width / 1700, 1.2 * each.height / 1200);
    const QvViewData& view = display().viewData;
    EXPECT_NEAR(view.VToD({850, 600, 0}).distanceTo(middle), 0, 1e-6);
    EXPECT_NEAR(view.VlongToDlong(1), pixel, 1e-9);
    // Twice the plot size must double the pixel without another call to show.
    edit<KyDbLayout>(own.layout)->setPlotPaperSize(600, 400);
    EXPECT_NEAR(display().viewData.VlongToDlong(1), 2 * pixel, 1e-9);
  }
}

TEST_F(Sheets, PaperThatMakesNoSenseIsTheUsualOne) {
  const auto paperWith = [&](const char* name, double size, double margin) {
    const Sheet own = addSheet(drawing, name);
    addLine({0, 0}, {100, 100}, own.block);
    edit<KyDbLayout>(own.layout)->setPlotPaperSize(size, 200);
    edit<KyDbLayout>(own.layout)->setPlotPaperMargins(0, 0, margin, 0);
    return paperOf(own);
  };
  EXPECT_EQ(paperWith("small", 9, 0).width, 297);
  EXPECT_EQ(paperWith("endless", INFINITY, 0).width, 297);
  EXPECT_EQ(paperWith("no size", NAN, 0).width, 297);
  // The width of 100 could serve, yet a NaN margin makes the paper fall back to 297 all the same.
  EXPECT_EQ(paperWith("no margin", 100, NAN).width, 297);

  KyDbLayoutBackground paper;
  // INFINITY and NAN are floats; the factor 1.0 makes them doubles, as the braced list needs one
  // type. None of these sides may alter the box, which ends a tenth beyond 297 by 210.
  for (const double side : {0.0, -1.0, 1.0 * INFINITY, 1.0 * NAN}) paper.FitToWindow(0, 0, side, 0);
  KyDbExtents box;
  paper.getGeomExtents(box);
  EXPECT_EQ(box.maxPoint(), KyGePoint3d(326.7, 231, 0));
  paper.FitToWindow(0, 0, 269, 0);
  paper.getGeomExtents(box);
  // The paper is centred on the window: (269 - 297) / 2 = -14 and (0 - 210) / 2 = -105. A tenth of
  // the size goes round it, 29.7 and 21, which gives y = -126.
  EXPECT_EQ(box.minPoint(), KyGePoint3d(-14 - 29.7, -126, 0));
}

TEST_F(Sheets, LookingAtOneChangesNothing) {
  drawing.setClayer(addLayer("current"));
  // Clearing the flag after the set-up means that what sets it later is the switch of layout or
  // the pick.
  drawing.setModifyed(false);
  document.AppServices().layoutManager().setCurrentLayout("A");
  at({0, 0});
  // Opening the sheet creates things such as its background, which must neither mark the drawing
  // as changed nor land on the current layer.
  EXPECT_FALSE(drawing.isModifyed());
  EXPECT_EQ(peekAs<KyDbEntity>(componentOf(sheet.layout).DwgBackgroundId())->layerId(),
            drawing.zeroLayerId());

  // The current layout now leads to no block, and a pick has to report an error instead of an
  // empty selection.
  edit<KyDbLayout>(sheet.layout)->setBlockTableRecordId({});
  int32_t set[2];
  EXPECT_EQ(Qv::kyedSSGet("_POINT", &KyGePoint3d::kOrigin, nullptr, nullptr, set), kBufferError);
}

TEST_F(Sheets, ACompositeAnswersWithItsActiveChild) {
  QvLayoutViewportComposite all;
  all.children.push_back(std::make_unique<QvLayoutViewport>(peekAs<KyDbLayout>(sheet.layout)->getLayoutImp(),
                                                            KyDbObjectId(), &document, KyDbObjectId(),
                                                            KyDbObjectId()));
  all.CreateDisplayHandle();
  // A child alone is not enough: without an active one there is no handle. The active pointer does
  // not own its target, which children keeps alive.
  EXPECT_EQ(all.DisplayHandle(), nullptr);
  all.active = all.children[0].get();
  EXPECT_EQ(all.getBlockTableRecordId(), sheet.block);
  // Made current before it is recreated, the handle must be followed by the document to whatever
  // the composite holds afterwards.
  document.DispalyTable().SetCurrentDisplay(static_cast<QvDisplayHandle*>(all.DisplayHandle()));
  all.ReCreateDisplayHandle();
  ASSERT_TRUE(all.DisplayHandle());
  EXPECT_EQ(document.DisplayHandle(), all.DisplayHandle());
}

TEST_F(Sheets, ABackgroundIsShownAndNeverSelected) {
  initDrawEngine();
  const TemporaryFolder folder;
  {
    ShownDrawing site;
    site.addLine({0, 0}, {10, 0});
    site.add(new KyDbCircle({20, 0}, 2));
    edit(site.addLine({0, 5}, {10, 5}))->setVisibility(KyDb::kInvisible);
    ASSERT_EQ(site.drawing.writeQvFile(folder / "site.qvweb"), Kyad::eOk);
  }
  const Scoped<FileNameMaps> names(getFileNameMaps(),
                                   {.exact = {{"site", folder / "site.qvweb"}}, .lowerCase = {}});
  const KyDbObjectId id = componentOf(model.layout).DwgBackgroundId();
  KyDbDwgBackground& background = *peekAs<KyDbDwgBackground>(id);
  const auto shown = [&] { return shownUnits(display(), id); };
  EXPECT_TRUE(shown().empty());

  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(kQuarter, KyGeVector3d::kZAxis);
  EXPECT_FALSE(background.addDwg("garden", nullptr));
  ASSERT_TRUE(background.addDwg("site", &turn));
  KyDbDatabase* site = background.getDatabase("site");
  // Adding the same name again succeeds and keeps the database already loaded.
  EXPECT_TRUE(background.addDwg("site", nullptr) && background.getDatabase("site") == site);
  ASSERT_EQ(shown().size(), 2U);
  // The quarter turn takes the line's end (10, 0) to (0, 10) and the circle's centre (20, 0) to
  // (0, 20), so with radius 2 its box ends at 22. The invisible line makes no unit.
  EXPECT_NEAR(shown()[1].vertices()[1].y, 10, 1e-9);
  EXPECT_NEAR(shown()[0].box.y1, 22, 1e-3);
  EXPECT_EQ(crossing({-99, -99}, {99, 99}), Ids{});
  add(newViewport({0, 0}, 100, {0, 0}, 1), sheet.block);
  show(sheet);
  EXPECT_EQ(display().index.unitCount(), 0U);
  show(model);

  const KyCmColor grey(9, 9, 9);
  background.setDwgReplaceColor("site", &grey);
  EXPECT_EQ(shown()[1].rgb(), 0x090909U);
  // The set names the entities to hide, here the line. A database that the background did not
  // load, such as the drawing itself, is refused.
  EXPECT_TRUE(background.setVisibilityEntitys(site, new std::set{shown()[1].unit->owner}));
  EXPECT_EQ(shown().size(), 1U);
  EXPECT_FALSE(background.setVisibilityEntitys(&drawing, new std::set<KyDbObjectId>));
  background.setShow("site", false);
  EXPECT_TRUE(shown().empty());
  background.setShow("site", true);
  // Showing the site again gives 1 and not 2, since the line hidden by itself stays hidden.
  EXPECT_EQ(shown().size(), 1U);
  EXPECT_TRUE(background.clearDwg("site") && !background.clearDwg("site"));
  EXPECT_TRUE(shown().empty());

  // It may go with its drawing while it is displayed.
  background.addDwg("site", nullptr);
  // Builds the display once more, so that the drawing is emptied while the background is in it.
  shown();
  drawing.ReInit();
  uninitDrawEngine();
}

}  // namespace
