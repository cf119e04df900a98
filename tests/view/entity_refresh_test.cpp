#include "view/entity_refresh.h"

#include <random>

#include "database/drawing/guards.h"
#include "database/layouts/layout.h"
#include "database/tables/text_style_record.h"
#include "entities/curves/circle.h"
#include "entities/figures/point.h"
#include "services/undo.h"
#include "services/zoom.h"
#include "support/shown_drawing.h"
#include "view/space_building.h"

namespace {

// A drawing that goes through the steps that its seed leads to.
class History : public ShownDrawing {
 public:
  explicit History(uint32_t seed) : random_(seed) {
    drawing.undoController()->EnableRecordUndo(true);
    layers_ = {drawing.zeroLayerId(), addLayer("A"), addLayer("B")};
    linetypes_ = {{}, addLinetype("dashed", {3, -6}), addLinetype("long", {9, -5})};
    KyDbObjectId byLayer;
    peekAs<KyDbLinetypeTable>(drawing.linetypeTableId())->getAt("ByLayer", byLayer);
    linetypes_.push_back(byLayer);
    blocks_ = {addBlock("P"), addBlock("Q"), addBlock("R")};
    for (int count = 0; count < 12; ++count) addAnything();
    drawing.undoController()->Clear();
  }

  void step() {
    QvUndo& undo = *drawing.undoController();
    const uint32_t kind = random_() % 20;
    if (kind == 0) return undo.UndoCmd();
    if (kind == 1) return undo.RedoCmd();
    undo.InCmdFlag("step", 0);
    if (kind < 6) return addAnything();
    if (kind < 13) return changeEntity();
    if (kind < 19) return changeSomethingElse();
    bringAnotherDrawing();
  }

  // By the handles, which two documents have alike.
  std::vector<std::string> survey() {
    std::vector<std::string> answers;
    const auto note = [&answers](const Ids& ids) {
      std::string& answer = answers.emplace_back();
      for (KyDbObjectId id : ids) answer += id.peek()->imp()->handle().getString().bytes() + ' ';
    };
    for (double x = -40; x < 80; x += 7.3) {
      for (double y = -40; y < 80; y += 17.1) note(crossing({x, y}, {x + 3, y + 3}));
      note(window({x, -50}, {x + 60, 90}));
      note(fence({{x, -90, 0}, {x + 5, 90, 0}}));
    }
    return answers;
  }

 private:
  bool flip() { return random_() % 2; }
  double number(double largest) { return std::uniform_real_distribution(0.0, largest)(random_); }
  KyGePoint2d place() {
    const double x = number(50);
    return {x - 10, number(50) - 10};
  }
  KyDbObjectId oneOf(const Ids& ids) { return ids[random_() % ids.size()]; }

  KyDbEntity* newEntity() {
    const KyGePoint2d a = place(), b = place(), c = place();
    switch (random_() % 6) {
      case 0:
        return new KyDbCircle(a, 1 + b.distanceTo(c) / 4);
      case 1:
        return newPolyline({a, b, c}, flip() ? 2 : 0);
      case 2:
        return new KyDbPoint(a);
      case 3:
        return new KyDbLine(a, b);
      default:
        return new KyDbBlockReference(a, oneOf(blocks_));
    }
  }

  void addAnything() {
    const KyDbObjectId owner = flip() ? oneOf(blocks_) : drawing.modelSpace();
    if (owner.isObjectEraseSataus()) return;
    const auto entity = edit(entities_.emplace_back(add(newEntity(), owner)));
    entity->setLayer(oneOf(layers_));
    entity->setLinetype(oneOf(linetypes_));
  }

  void changeEntity() {
    const KyDbObjectId id = oneOf(entities_);
    const uint32_t kind = random_() % 8;
    const KyGePoint2d a = place(), b = place();
    const bool on = flip();
    if (!id.isValid()) return;
    if (kind == 0 && KyDbBlockReference::cast(id.peek())) clip(id, {a, b}, on);
    if (kind == 1) edit(id)->erase(on);
    if (kind == 2) edit(id)->setVisibility(on ? KyDb::kVisible : KyDb::kInvisible);
    if (kind == 3) edit(id)->setLayer(oneOf(layers_));
    if (kind == 4) edit(id)->setLinetype(oneOf(linetypes_));
    if (kind == 5) edit(id)->transformBy(KyGeMatrix3d::translation((a - b) / 3));
    if (kind == 6) {
      const QvIdListDirectWriteObject unannounced(id);
      peekAs<KyDbEntity>(id)->transformBy(KyGeMatrix3d::rotation(1, KyGeVector3d::kZAxis));
    }
    if (kind == 7 && on) edit(id).release()->clear();
  }

  void changeSomethingElse() {
    const uint32_t kind = random_() % 10;
    const KyDbObjectId layer = oneOf(layers_), linetype = linetypes_[1 + flip()], block = oneOf(blocks_);
    const bool on = flip();
    if (kind == 0) edit<KyDbLayerTableRecord>(layer)->setIsOff(on);
    if (kind == 1) edit<KyDbLayerTableRecord>(layer)->setIsFrozen(on);
    if (kind == 2) edit<KyDbLayerTableRecord>(layer)->setLinetypeObjectId(linetype);
    if (kind == 3) edit<KyDbLinetypeTableRecord>(linetype)->setDashLengthAt(1, -1 - number(9));
    if (kind == 4) edit<KyDbBlockTableRecord>(block)->setOrigin(place());
    if (kind == 5) edit<KyDbBlockTableRecord>(block)->erase(on && flip());
    if (kind == 6) drawing.setLtscale(0.5 + number(3));
    if (kind == 7) variables().SetSysVar("PDMODE", on ? 2 : 35);
    if (kind == 8) variables().SetSysVar("PDSIZE", number(9));
    if (kind == 9) variables().SetSysVar("XCLIPFRAME", int32_t{on});
  }

  void bringAnotherDrawing() {
    KyDbDatabase other;
    const KyGePoint2d a = place(), b = place();
    {
      const KyDbObjectPointerBase<KyDbEntity> line(new KyDbLine(a, b));
      edit<KyDbBlockTableRecord>(other.modelSpace())->appendAcDbEntity(line.object());
    }
    KyDbObjectId block;
    flip() ? drawing.Marge(&other) : drawing.insert(block, "P", &other, true);
  }

  std::mt19937 random_;
  Ids entities_, layers_, linetypes_, blocks_;
};

TEST(Refreshing, NoAnswerDependsOnWhoAskedBefore) {
  installUndo();
  for (uint32_t seed = 1; seed <= 6; ++seed) {
    History asked(seed);
    for (int steps = 1; steps <= 120; ++steps) {
      asked.step();
      if (steps % 5 != 0) asked.at({0, 0});
      if (steps % 20 != 0) continue;
      History undisturbed(seed);
      for (int step = 0; step < steps; ++step) undisturbed.step();
      ASSERT_EQ(asked.survey(), undisturbed.survey()) << "seed " << seed << " after " << steps;
    }
  }
}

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
  Qv::Regen();
  EXPECT_FALSE(hasUnits(line));
  EXPECT_EQ(waiting(), 0U);
  EXPECT_TRUE(document.IsNeedWordDrawWaitDisplayEntity());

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
  display();
  const KyDbObjectId line = addLine({0, 0}, {1, 1});
  edit(line)->setColorIndex(1);
  EXPECT_EQ(waiting(), 1U);
  EXPECT_EQ(at({1, 1}), Ids{line});
  {
    const auto open = edit<KyDbLine>(line);
    open->setEndPoint({2, 0, 0});
    EXPECT_EQ(at({2, 0}), Ids{line}) << "before it is closed";
  }
  {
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
  EXPECT_EQ(display().index.unitCount(), 1U);
}

TEST_F(Refresh, OnlyWhatWasReadMakesItStale) {
  const KyDbObjectId layer = addLayer("used"), block = addBlock("used"), unused = addBlock("unused");
  edit(addReference(block))->setLayer(layer);
  const KyDbObjectId dashed = addLinetype("dashed", {1, -1}), style = addNamed<KyDbTextStyleTableRecord>("S");
  const struct {
    std::function<void()> change;
    bool isStale;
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
      {[&] {
         addLine({0, 0}, {1, 1}, block);
       },
       true},
      {[&] { edit<KyDbLayerTableRecord>(layer)->setIsFrozen(true); }, true},
  };
  for (const auto& c : cases) {
    display();
    c.change();
    EXPECT_EQ(isStale(), c.isStale) << &c - cases;
  }
}

TEST_F(Refresh, AnEntityBelongsToTheDisplayOfItsSpace) {
  const KyDbObjectId inModel = addLine({0, 0}, {1, 1}), sheet = addSheet();
  const KyDbObjectId onSheet = addLine({0, 0}, {1, 1}, peekAs<KyDbLayout>(sheet)->getBlockTableRecordId());
  EXPECT_EQ(at({1, 1}), Ids{inModel});
  variables().SetCurLayoutId(sheet);
  EXPECT_EQ(at({1, 1}), Ids{onSheet});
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
  Qv::ZoomW({1e6, 1e6, 0}, {1e6 + 1, 1e6 + 1, 0});
  EXPECT_EQ(at({1, 1}), Ids{line});
  Qv::RegenSearchSapce(nullptr, 8);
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
  edit(ids[3])->setVisibility(KyDb::kInvisible);
  QvDisplayHandle other({100, 100, 0});
  const auto build = [&](KyDbObjectId space, bool unsorted) {
    EXPECT_TRUE(QvBulidSpaceDataOpt::Do(&other, block, space, false, nullptr, false, -1, nullptr, 1, nullptr,
                                        nullptr, unsorted, false));
    return std::exchange(drawn, {});
  };
  EXPECT_EQ(build(block, true), (Drawn{{5.75, 5.75}, {5.25, 5.25}, {9, 9}}));
  EXPECT_EQ(build(block, false), (Drawn{{5.75, 1}, {5.25, 2}, {9, 4}}));
  EXPECT_TRUE(QvBulidSpaceDataOpt::DoEntitys(&other, {ids[3], ids[0]}, block, block, false, 1, -1));
  EXPECT_EQ(std::exchange(drawn, {}), (Drawn{{7, 7}, {9, 9}}));

  const QvFrozenLayers before = applyViewportFrozenLayers({drawing.zeroLayerId(), drawing.zeroLayerId()});
  EXPECT_EQ(build(block, true).size(), 0U);
  EXPECT_EQ(build(drawing.modelSpace(), true).size(), 3U) << "in another space layer 0 is never frozen";
  restoreViewportFrozenLayers(before);
  EXPECT_EQ(build(block, true).size(), 3U);
}

}  // namespace
