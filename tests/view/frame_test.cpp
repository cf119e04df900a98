/*
 * Renders frames of small drawings and checks what the rendering manager, the vertex pools, the
 * grid and the paper hold afterwards. The fixture puts entities into pools of their own, renders,
 * and reads back from frame stamps or clip sets in which ways an entity was drawn. Other tests
 * call the manager directly, to reach frame counts and crowds that are impractical to draw for
 * real. The grid and paper tests turn vertices back into drawing coordinates and compare them with
 * worked positions.
 */
#include <set>

#include "database/layouts/viewport_record.h"
#include "display/builders/container_chain.h"
#include "display/displays/rendering_manager.h"
#include "display/world/traits.h"
#include "display/world/world_geometry.h"
#include "entities/curves/circle.h"
#include "support/sheets.h"
#include "support/windowed_drawing.h"

namespace {

using Manager = QvOpenGLRenderingManage;
using Pool = QvVBO::QvGLVBOMemPool;

// A triangle as ready-made drawing data has them.
struct Stroked : KyDbEntity {
  explicit Stroked(double width) : width(width) {}
  bool worldDraw(KyGiWorldDraw* draw) override {
    GraphUnitOpt& options = *KyGiWorldGeometryImp::cast(&draw->geometry())->GetGraphUnitOpt();
    options.displayParam = draw->getSubEntityTraitsImp()->getDisplayParam();
    const KyGePoint2d corners[] = {{100, 100}, {400, 100}, {100, 200}};
    const uint32_t indices[] = {0, 1, 2};
    QvContainerChain chain(options);
    // The width decides between filling and stroking: in the cases below 0.5 gives the stroke
    // alone, 10 gives both, and 60 gives the filled triangle alone.
    chain.addMesh(corners, indices, options.viewData.calcStokeLineSize(width));
    options.addContainers(chain.take());
    return true;
  }
  const double width;
};

class Frames : public testing::Test, protected WindowedDrawing {
 protected:
  Frames() { look({0, 0}, {1700, 1200}); }
  bool frame() { return view.render({}, {}); }
  // In a colour, and so a pool, of its own.
  KyDbObjectId apart(KyDbEntity* entity) {
    // waysOf asks an unclipped unit's pool and not the unit itself, so two entities in one pool
    // would answer for each other. The first colour handed out is 11.
    entity->setColorIndex(++lastColor_);
    return add(entity);
  }
  static const QvVBO::Range& rangeOf(const QvGraphUnit& unit) {
    // A unit without a pooled line must have at least one container; only the first one is looked
    // at.
    return unit.pooledLine() ? *unit.pooledLine() : *unit.containers()->range();
  }
  // The letters of normal, small and stroke, where the last frame has its first pool.
  std::string waysOf(KyDbObjectId entity) {
    const QvGraphUnit& unit = *unitsOf(entity).at(0);
    Pool* pool = rangeOf(unit).pool;
    std::string ways;
    for (const Manager::Way way : {Manager::kNormal, Manager::kSmall, Manager::kStroke}) {
      // A clipped unit is listed in a draw set for its clip and way, which may be missing. For the
      // others, the pool's stamp for the way must equal the current frame number. The letter is
      // picked by the value of the way, so the three ways must keep the values 0, 1 and 2.
      const Manager::DrawSet* set = unit.clip ? Manager::drawSet(*unit.clip, way) : nullptr;
      if (unit.clip ? set && set->contains(pool) : pool->frameStamps[way] == manager.frameNumber())
        ways += "nsk"[way];
    }
    return ways;
  }

  Manager& manager = *view.renderingManager();

 private:
  uint16_t lastColor_ = 10;
};

TEST(Frame, NeedsAWindow) {
  ShownDrawing plain;
  EXPECT_FALSE(plain.document.GetView()->render({}, {}));
  // The render that failed must leave the drawing stale, as its changes have not been shown yet.
  // WorkingWindows comes only after this, so that the first render has to do without it.
  EXPECT_TRUE(plain.isStale());
  const WorkingWindows windows;
  EXPECT_EQ(plain.document.CreateView(30, 20), 0) << "it is tried once";
  EXPECT_EQ(plain.document.GetView()->width(), 30);
  EXPECT_EQ(QvDocArx().CreateView(30, 20), 1);
}

TEST_F(Frames, ShowEachUnitInTheWayThatItsSizeAsksFor) {
  const auto wide = [&](double width) { return apart(new Stroked(width)); };
  const KyDbObjectId block = addBlock("B");
  addLine({0, 0}, {50, 50}, block);
  const KyDbObjectId clipped = addReference(block, {500, 500});
  clip(clipped, {{0, 0}, {20, 20}});
  const std::pair<KyDbObjectId, const char*> cases[] = {{apart(new KyDbLine({1, 1, 0}, {9, 1, 0})), "n"},
                                                        {apart(new KyDbLine({1, 1, 0}, {1.2, 1, 0})), "s"},
                                                        {apart(new KyDbLine({-90, 1, 0}, {-80, 1, 0})), ""},
                                                        {apart(new KyDbCircle({50, 50}, 9)), "n"},
                                                        {apart(new KyDbCircle({50, 50}, 0.1)), "s"},
                                                        {wide(0.5), "k"},
                                                        {wide(10), "nk"},
                                                        {wide(60), "n"},
                                                        {wide(-2), "nk"},
                                                        {clipped, "n"}};
  ASSERT_TRUE(frame());
  for (const auto& [entity, ways] : cases) EXPECT_EQ(waysOf(entity), ways) << entity.peek()->isA()->name();

  // The first shift brings the line between x -90 and -80 into view; the second moves the view so
  // far that every case is outside and none may keep a way from an earlier frame.
  display().viewData.ZoomOffset(-1000, 0);
  frame();
  EXPECT_EQ(waysOf(cases[2].first), "n");
  display().viewData.ZoomOffset(-1000, 0);
  frame();
  for (const auto& [entity, ways] : cases) EXPECT_EQ(waysOf(entity), "");
}

TEST_F(Frames, ListExactlyTheVerticesOfWhatIsOn) {
  const KyDbObjectId off = addLayer("off"), block = addBlock("B");
  edit<KyDbLayerTableRecord>(off)->setIsOff(true);
  addLine({0, 0}, {5, 5}, block);
  clip(addReference(block), {{0, 0}, {2, 2}});
  Ids lines;
  for (double y = 1; y < 6; ++y) lines.push_back(addLine({0, y}, {9, y}));
  add(new KyDbCircle({50, 50}, 9));
  add(newPolyline({{1, 1}, {9, 9}, {20, 1}}, 2));
  edit(lines[0])->setLayer(off);

  for (int round = 0; round < 2; ++round) {
    ASSERT_TRUE(frame());
    using List = std::tuple<Pool*, QvVBO::Pass, uint32_t>;
    std::map<List, std::set<uint32_t>> expected;
    SpaceData::Units units;
    display().index.GetAllDrawnUnits(units);
    for (const QvGraphUnit* unit : units) {
      const auto expect = [&](const QvVBO::Range& range) {
        const QvVBO::Pass pass = unit->has(QvGraphUnit::kVirtual) ? QvVBO::kVirtualPass : QvVBO::kNormalPass;
        // This makes the entry for hidden units too, so a list whose units are all hidden is still
        // checked, and must then be empty.
        std::set<uint32_t>& vertices = expected[{range.pool, pass, unit->clip ? unit->clip->id : 0}];
        for (uint32_t i = 0; i < range.count && !unit->isHidden(); ++i) vertices.insert(range.first + i);
      };
      if (unit->pooledLine()) expect(*unit->pooledLine());
      for (const QvVBOObject* each = unit->containers(); each; each = each->next.get())
        expect(*each->range());
    }
    // The second round has one list more, because the highlighted line moves to the virtual pass.
    EXPECT_GE(expected.size(), 4U + round);
    for (const auto& [list, vertices] : expected) {
      const auto& indices = std::get<0>(list)->drawList(std::get<1>(list), std::get<2>(list)).indices;
      // Equal sets mean that no vertex is missing and none is left over from the erased, hidden or
      // moved lines. An index listed twice would go unnoticed.
      EXPECT_EQ(std::set<uint32_t>(indices.begin(), indices.end()), vertices);
    }
    edit(lines[1])->erase();
    edit(lines[2])->highlight();
  }
}

TEST_F(Frames, AreCountedRoundAndForgetOldStamps) {
  const KyDbObjectId line = addLine({1, 1}, {9, 9});
  frame();
  while (manager.frameNumber() < 65530) manager.beginFrame(document.DisplayHandle()->index);
  // After 65530 the count starts again at 1. The line's pool was stamped with a low number by the
  // first frame, so a stamp that outlived the turn could match a new frame in which nothing was
  // drawn.
  manager.beginFrame(display().index);
  EXPECT_EQ(manager.frameNumber(), 1);
  manager.beginFrame(display().index);
  EXPECT_EQ(waysOf(line), "");
}

TEST_F(Frames, ThinOutACrowd) {
  const KyDbObjectId area = apart(newPolyline({{1, 1}, {9, 1}}, 8)),
                     last = apart(new KyDbLine({1, 1, 0}, {2, 1, 0}));
  const auto unitOf = [&](KyDbObjectId id) { return const_cast<QvGraphUnit*>(unitsOf(id).at(0)); };
  // The dot keeps the common colour, so its pool is not that of the area or the last line and
  // cannot answer for them. Nothing is edited afterwards, so the pointer can be kept.
  QvGraphUnit* dot = unitOf(addLine({1, 1}, {2, 1}));
  unitOf(area)->flags |= QvGraphUnit::kArea;
  const double pixel = display().viewData.VlongToLlong(1);
  const auto after = [&](size_t dots, KyDbObjectId entity) {
    manager.beginFrame(display().index);
    // One unit repeated is enough to make a crowd, since the number of entries counts. With 9,999
    // dots the area is still drawn normally; one more makes it small. At 50,000 the last line is
    // dropped altogether.
    manager.DrawLists(SpaceData::Units(dots, dot), {unitOf(entity)}, {}, {3 * pixel, 20 * pixel, 0, 0});
    return waysOf(entity);
  };
  EXPECT_EQ(after(9'999, area), "n");
  EXPECT_EQ(after(10'000, area), "s");
  EXPECT_EQ(after(49'999, last), "s");
  EXPECT_EQ(after(50'000, last), "");
}

TEST_F(Frames, TheGridThinsOutAndStaysFinite) {
  const auto gridAt = [&](const KyGePoint2d& spacing, double pixel, double x = 0) {
    edit<KyDbViewportTableRecord>(drawing.getCurrentViewportId())->setGridIncrements(spacing);
    look({x, 0}, {x + 1700 * pixel, 1200 * pixel});
    frame();
    return view.grid.majorLines.vertices;
  };
  for (const auto& [spacing, pixel, shown] :
       {std::array{10.0, 1.0, 10.0}, {1, 1.001, 20}, {1, 1.3, 30}, {50, 1, 50}}) {
    const std::vector<float> major = gridAt({spacing, spacing}, pixel);
    ASSERT_GT(major.size(), 12U);
    // Each vertex has three numbers and each line two vertices, so index 6 is the x of the second
    // line. Every tenth line is a major one: where 20 is shown, they stand 200 apart.
    EXPECT_NEAR(major[6] - major[0], 10 * shown, 0.01);
    const KyGePoint3d low = display().viewData.SToD({major[0], major[1], 0});
    EXPECT_NEAR(std::remainder(low.x, 10 * shown), 0, 0.01);
    EXPECT_TRUE(low.y < 0 && low.y + major[4] - major[1] > 1200 * pixel) << "it covers the view";
  }
  // The last case left a spacing of 50, so 500 is exactly one major spacing. The shifted grid
  // starts at the same point of its pattern, and its first line moves by the full 500.
  const float before = view.grid.minorLines.vertices[0];
  display().viewData.ZoomOffset(500, 0);
  frame();
  EXPECT_NEAR(view.grid.minorLines.vertices[0] - before, 500, 0.01);

  // NAN and INFINITY are floats; the factor 1.0 makes them doubles, as all values in the braces
  // must have one type.
  for (const double spacing : {0.0, 1.0 * NAN, 1.0 * INFINITY})
    EXPECT_TRUE(gridAt({spacing, spacing}, 1).empty());
  EXPECT_TRUE(view.grid.isBuilt);
  // Near 1e18 neighbouring doubles are 128 apart, so adding 1e-6 changes nothing and a loop that
  // steps by it would not end. Two indices a line make 64,000 indices 32,000 lines.
  gridAt({1e-6, 1e-6}, 1e3, 1e18);
  EXPECT_LE(view.grid.minorLines.indices.size(), 64'000U);
}

TEST_F(Frames, ThePaperIsThatOfTheCurrentSheet) {
  const Sheet sheet = addSheet(drawing, "A");
  // A paper of 0 by 0 still has to give a sheet, with its far corner at 297, 210.
  edit<KyDbLayout>(sheet.layout)->setPlotPaperSize(0, 0);
  // The second round comes back from model space, where the paper was emptied, so it has to be
  // built again.
  for (int round = 0; round < 2; ++round) {
    variables().SetCurLayoutId(sheet.layout);
    frame();
    const auto at = [&](const QvVertexList& list, size_t i) {
      return display().viewData.SToD({list.vertices.at(3 * i), list.vertices.at(3 * i + 1), 0});
    };
    EXPECT_NEAR(at(view.paper.sheet, 2).distanceTo({297, 210, 0}), 0, 1e-3);
    EXPECT_NEAR(at(view.paper.shadow, 0).distanceTo({2.1 * 1.6929, -1.6929, 0}), 0, 1e-3);
    EXPECT_NEAR(at(view.paper.printable, 0).distanceTo({14, 18, 0}), 0, 1e-3);
    variables().SetCurLayoutId(drawing.modelSpaceLayoutId());
    frame();
    EXPECT_TRUE(view.paper.sheet.vertices.empty());
  }
}

}  // namespace
