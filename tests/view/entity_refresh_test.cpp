/*
 * Checks that a display is built when someone asks for it and then follows changes with as little
 * drawing as possible. A changed entity is queued and waits; the next request for the display
 * draws what is queued, unless the whole display is stale and is built again. waiting shows the
 * queue, hasUnits whether an entity is drawn, and at what a point selects, which also brings the
 * display up to date. The last test looks at the order and depth in which a build draws.
 */
#include "view/entity_refresh.h"

#include "database/drawing/guards.h"
#include "database/layouts/layout.h"
#include "database/tables/text_style_record.h"
#include "entities/curves/circle.h"
#include "entities/figures/point.h"
#include "services/undo/undo.h"
#include "services/zoom.h"
#include "support/shown_drawing.h"
#include "view/space_building.h"

namespace {

class Refresh : public testing::Test, public ShownDrawing {
 protected:
  size_t waiting() { return drawing.GetInteriorData()->getEntityUpDisplayManager()->count(); }
  static bool hasUnits(KyDbObjectId id) { return peekAs<KyDbEntity>(id)->entityImp()->graphUnits(); }

  KyDbObjectId addSheet() {
    const KyDbObjectId block = addBlock("*Paper_Space7");
    const KyDbObjectPointerBase<KyDbLayout> layout(new KyDbLayout);
    layout->setLayoutName("Sheet");
    layout->addToLayoutDict(&drawing, block);
    return layout->objectId();
  }
};

TEST_F(Refresh, NothingIsDrawnBeforeSomeoneAsksAndAskingChangesNothing) {
  const KyDbObjectId line = addLine({0, 0}, {1, 1});
  // Regenerating throws away what is drawn and queues nothing. The drawing is left to the next
  // request.
  Qv::Regen();
  EXPECT_FALSE(hasUnits(line));
  EXPECT_EQ(waiting(), 0U);
  EXPECT_TRUE(document.IsNeedWordDrawWaitDisplayEntity());

  // Cleared so that the check below shows whether drawing by itself marks the file as changed.
  drawing.setModifyed(false);
  const KyGePoint3d corner = document.DisplayHandle()->viewData.VToD({});
  document.WordDrawWaitDisplayEntity();
  EXPECT_TRUE(hasUnits(line));
  EXPECT_FALSE(document.IsNeedWordDrawWaitDisplayEntity());
  EXPECT_FALSE(drawing.isModifyed());
  EXPECT_EQ(display().viewData.VToD({}), corner);

  Qv::Regen();
  EXPECT_FALSE(hasUnits(line));
}

TEST_F(Refresh, ADrawnDisplayFollowsSingleEntities) {
  // Needed first: single entities are followed once there is a display to add them to.
  display();
  const KyDbObjectId line = addLine({0, 0}, {1, 1});
  edit(line)->setColorIndex(1);
  // The line was added and then changed, but it waits once.
  EXPECT_EQ(waiting(), 1U);
  EXPECT_EQ(at({1, 1}), Ids{line});
  {
    const auto open = edit<KyDbLine>(line);
    open->setEndPoint({2, 0, 0});
    EXPECT_EQ(at({2, 0}), Ids{line}) << "before it is closed";
  }
  {
    // While this guard lives, closing the entity draws it at once, so it has units before anyone
    // asks for the display.
    const CTempOnCloseImpUpdateGraphics atOnce(line);
    edit(line)->setColorIndex(2);
    EXPECT_TRUE(hasUnits(line));
  }
  display();
  edit(line)->startTempDisableUpdateGraphics();
  edit(line)->setColorIndex(3);
  EXPECT_EQ(at({2, 0}), Ids{});
  edit(line)->endTempDisableUpdateGraphics();
  EXPECT_EQ(at({2, 0}), Ids{line});
  // After all these changes there is one unit left, so old ones were removed and not piled up.
  EXPECT_EQ(display().index.unitCount(), 1U);
}

TEST_F(Refresh, OnlyWhatWasDrawnByAChangedObjectIsDrawnAnew) {
  const KyDbObjectId layer = addLayer("used"), block = addBlock("used"), unused = addBlock("unused");
  const KyDbObjectId outer = addBlock("outer"), part = addLine({0, 0}, {1, 1}, block);
  addReference(block, {}, outer);
  const KyDbObjectId reference = addReference(outer), other = addLine({5, 5}, {6, 6});
  edit(reference)->setLayer(layer);
  const KyDbObjectId dashed = addLinetype("dashed", {1, -1}), style = addNamed<KyDbTextStyleTableRecord>("S");
  // The cases build on each other, so their order matters. A new dash length changes nothing while
  // no layer uses the linetype; once the layer has it, the same kind of change makes the reference
  // outdated.
  const struct {
    std::function<void()> change;
    bool isOutdated;
  } cases[] = {
      {[&] {
         addLayer("new"), addBlock("new"), addLine({0, 0}, {1, 1}, unused);
       },
       false},
      {[&] {
         edit<KyDbLayerTableRecord>(layer)->setColor({1, 2, 3});
       },
       false},
      {[&] { edit<KyDbLayerTableRecord>(layer)->setIsLocked(true); }, false},
      {[&] { edit<KyDbLayerTableRecord>(layer)->setIsOff(true); }, false},
      {[&] { edit<KyDbLinetypeTableRecord>(dashed)->setDashLengthAt(0, 2); }, false},
      {[&] { edit<KyDbTextStyleTableRecord>(style)->setFileName("other.shx"); }, false},
      {[&] { edit<KyDbLayerTableRecord>(layer)->setLinetypeObjectId(dashed); }, true},
      {[&] { edit<KyDbLinetypeTableRecord>(dashed)->setDashLengthAt(0, 3); }, true},
      {[&] {
         edit<KyDbLine>(part)->setEndPoint({3, 0, 0});
       },
       true},
      {[&] {
         edit<KyDbBlockTableRecord>(block)->setOrigin({-1, 0, 0});
       },
       true},
      {[&] { edit<KyDbLayerTableRecord>(layer)->setLineWeight(KyDb::LineWeight{50}); }, true},
      {[&] { edit<KyDbLayerTableRecord>(layer)->setIsFrozen(true); }, true},
      {[&] { edit<KyDbLayerTableRecord>(layer)->setIsFrozen(false); }, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // Empties the queue, so what waits afterwards comes from this case alone.
    display();
    c.change();
    EXPECT_EQ(waiting() > 0, c.isOutdated);
    // An entity that has nothing to do with the change keeps its units, which rules out that
    // everything was built again.
    EXPECT_TRUE(hasUnits(other));
  }
  // An earlier case turned the layer off, which hides the reference from selection. The part now
  // ends at (3, 0) and the block's origin is (-1, 0), so the line runs from (1, 0) to (4, 0) and
  // passes through (2, 0).
  edit<KyDbLayerTableRecord>(layer)->setIsOff(false);
  EXPECT_EQ(at({2, 0}), Ids{reference});
}

TEST_F(Refresh, ReferencesGetOtherDepthsOnlyWhenTheirBlockHasDoubled) {
  const KyDbObjectId block = addBlock("B"), other = addLine({5, 5}, {6, 6});
  for (int i = 0; i < 8; ++i) addLine({0, 0}, {1, 1}, block);
  addReference(block);
  int builds = 0;
  for (int i = 0; i < 100; ++i) {
    display();
    addLine({0, 0}, {1, 1}, block);
    // The block grows from 8 to 108 lines and doubles at 16, 32 and 64, so a few full builds are
    // expected and not one for each line.
    builds += isStale();
    // A full build drops the units of the other line as well, while a refresh of the reference
    // leaves them.
    EXPECT_EQ(hasUnits(other), !isStale());
  }
  EXPECT_GT(builds, 1);
  EXPECT_LT(builds, 8);
}

TEST_F(Refresh, AnEntityIsDrawnLikeTheRestOfItsDisplay) {
  const KyDbObjectId linetype = addLinetype("dashed", {10, -10}), line = addLine({0, 0}, {100, 0}),
                     sheet = addSheet();
  edit(line)->setLinetype(linetype);
  // Dashes and gaps of 10 alternate, so 15 lies in the first gap and 5 on the first dash.
  EXPECT_EQ(at({15, 0}), Ids{});
  EXPECT_EQ(at({5, 0}), Ids{line});
  // The display of model space isn't asked for while the scale is another one.
  variables().SetCurLayoutId(sheet);
  drawing.setLtscale(3);
  edit(line)->setColorIndex(1);
  EXPECT_EQ(at({0, 0}), Ids{});
  // Had the line been drawn at scale 3, its first dash would reach 30 and cover 15. The gap found
  // there below shows that it was drawn at the scale of its display.
  drawing.setLtscale(1);
  variables().SetCurLayoutId(drawing.modelSpaceLayoutId());
  EXPECT_EQ(at({15, 0}), Ids{});
  EXPECT_EQ(at({25, 0}), Ids{line});
}

TEST_F(Refresh, AnEntityBelongsToTheDisplayOfItsSpace) {
  const KyDbObjectId inModel = addLine({0, 0}, {1, 1}), sheet = addSheet();
  const KyDbObjectId onSheet = addLine({0, 0}, {1, 1}, peekAs<KyDbLayout>(sheet)->getBlockTableRecordId());
  EXPECT_EQ(at({1, 1}), Ids{inModel});
  variables().SetCurLayoutId(sheet);
  EXPECT_EQ(at({1, 1}), Ids{onSheet});
  // The line is changed while the other space is shown. It waits for its own display, which needs
  // no full build on the return.
  edit<KyDbLine>(inModel)->setEndPoint({2, 0, 0});
  EXPECT_EQ(at({2, 0}), Ids{});
  variables().SetCurLayoutId(drawing.modelSpaceLayoutId());
  EXPECT_FALSE(isStale());
  EXPECT_EQ(at({1, 1}), Ids{});
  EXPECT_EQ(at({2, 0}), Ids{inModel});
}

TEST_F(Refresh, SelectionFollowsTheCoordinatesOfTheView) {
  const KyDbObjectId line = addLine({0, 0}, {1, 1});
  display();
  // So far from the origin the view takes other base coordinates, and the line has to be found
  // nevertheless.
  Qv::ZoomW({1e6, 1e6, 0}, {1e6 + 1, 1e6 + 1, 0});
  EXPECT_EQ(at({1, 1}), Ids{line});
  Qv::RegenSearchSapce(nullptr, 8);
  // The box holds a piece of the line but neither of its ends, so it is a crossing selection that
  // can find it.
  EXPECT_TRUE(QvDisplay::GetFastSelectData(0.4, 0.4, 0.6, 0.6, document.DisplayHandle(), SpaceData::kCrossing,
                                           false));
  EXPECT_EQ(at({1, 1}), Ids{line});
}

// Notes the depth that it is drawn at.
class Probe : public KyDbEntity {
 public:
  explicit Probe(std::vector<std::pair<float, double>>& drawn, double order) : drawn_(drawn) {
    entityImp()->SetDrawOrderDouble(order);
  }
  bool worldDraw(KyGiWorldDraw* draw) override {
    // Notes the order given to the entity together with the depth that the build worked out for
    // it.
    drawn_.emplace_back(entityImp()->DrawOrderFloat(),
                        draw->getSubEntityTraitsImp()->getDisplayParam()->drawOrder);
    return true;
  }

 private:
  std::vector<std::pair<float, double>>& drawn_;
};

TEST_F(Refresh, BuildsGoByTheListOrFromBackToFront) {
  using Drawn = std::vector<std::pair<float, double>>;
  Drawn drawn;
  const KyDbObjectId block = addBlock("B");
  Ids ids;
  for (const double order : {9.0, 5.25, 5.75, 7.0}) ids.push_back(add(new Probe(drawn, order), block));
  // Left out when a space is built, but it still takes part in the ranking: 9 gets depth 4 and not
  // 3.
  edit(ids[3])->setVisibility(KyDb::kInvisible);
  QvDisplayHandle other({100, 100, 0});
  const auto build = [&](KyDbObjectId space, bool unsorted) {
    EXPECT_TRUE(QvBulidSpaceDataOpt::Do(&other, block, space, false, nullptr, false, -1, nullptr, 1, nullptr,
                                        nullptr, unsorted, false));
    // Hands over the notes and empties them for the next build.
    return std::exchange(drawn, {});
  };
  // By the list, the entities come in reverse order of their addition. The depths are the ranks of
  // the orders, 5.25 first, whichever way the build goes.
  EXPECT_EQ(build(block, true), (Drawn{{5.75, 2}, {5.25, 1}, {9, 4}}));
  EXPECT_EQ(build(block, false), (Drawn{{5.25, 1}, {5.75, 2}, {9, 4}}));
  EXPECT_TRUE(QvBulidSpaceDataOpt::DoEntitys(&other, {ids[3], ids[0]}, block, block, false, 1, -1));
  // Entities asked for by name are drawn in the order given, the invisible one included.
  EXPECT_EQ(std::exchange(drawn, {}), (Drawn{{7, 3}, {9, 4}}));

  // The probes lie on layer 0, so freezing it leaves nothing to draw. Naming the layer twice must
  // do no harm, and the state from before is kept to be put back.
  const QvFrozenLayers before = applyViewportFrozenLayers({drawing.zeroLayerId(), drawing.zeroLayerId()});
  EXPECT_EQ(build(block, true).size(), 0U);
  EXPECT_EQ(build(drawing.modelSpace(), true).size(), 3U) << "in another space layer 0 is never frozen";
  restoreViewportFrozenLayers(before);
  EXPECT_EQ(build(block, true).size(), 3U);
}

}  // namespace
