/*
 * Compares blocks drawn by instance, as one set of vertices with many transforms, with the same
 * blocks drawn in full. Recorder takes the place of the renderer and turns each instance back into
 * segments in drawing coordinates. The fixture adds the segments that the display shows itself,
 * then deletes the block spaces to get the full drawing and compares sample points of both.
 * Further tests cover selection, inherited colours, the limits on many instances, and blocks that
 * contain each other.
 */
#include <random>

#include "entities/curves/circle.h"
#include "geometry/figures/point_runs.h"
#include "support/sheets.h"
#include "support/shown_units.h"
#include "support/windowed_drawing.h"
#include "view/instances/block_spaces.h"

namespace {

// Keeps the straight lines that it is asked to draw, in the drawing's coordinates.
struct Recorder : QvInstanceRenderer {
  struct Segment {
    KyGePoint2d start, end;
    // Borrowed and null without a clip. It points into the instance buffers or the units, so
    // segments must be used before those are rebuilt.
    const QvClipPoints* clip;
  };
  explicit Recorder(const QvViewData& view) : view(view) {}
  uint32_t upload(std::span<const QvInstanceRecord>) override { return ++uploads; }
  void drawInstances(QvVBO::QvGLVBOMemPools& pools, QvVBO::Pass pass, const QvInstanceBuffer& buffer,
                     bool) override {
    pools.forEachPool([&](QvVBO::QvGLVBOMemPool& pool) {
      const std::vector<uint16_t>& indices = pool.drawList(pass).indices;
      for (const QvInstanceRecord& record : buffer.records) {
        const auto placed = [&](size_t i) {
          const KyGePoint2d p = pool.verticesOf({{}, &pool, indices[i], 1}).places[0];
          const auto& m = record.transform;
          // The matrix is stored by columns, with the shift in entries 12 and 13. The result is in
          // view coordinates, and SToD takes it back to the drawing.
          return view.SToD({m[0] * p.x + m[4] * p.y + m[12], m[1] * p.x + m[5] * p.y + m[13], 0})
              .convertXYPlanar2d();
        };
        // Indices are read in pairs as lines, so the tests that compare segments put only lines
        // into their blocks. Writing i + 1 on the left keeps an empty list from wrapping below
        // zero.
        for (size_t i = 0; i + 1 < indices.size(); i += 2)
          segments.push_back({placed(i), placed(i + 1), buffer.clip});
      }
    });
  }

  const QvViewData& view;
  std::vector<Segment> segments;
  uint32_t uploads = 0;
};

class Instances : public testing::Test, protected WindowedDrawing {
 protected:
  Instances() { look({-170, -120}, {170, 120}); }
  KyDbObjectId addMarked(const char* name) {
    const KyDbObjectId block = addBlock(name);
    edit<KyDbBlockTableRecord>(block)->setIsInstanceworldDraw(true);
    return block;
  }
  KyDbObjectId place(KyDbObjectId block, const KyGePoint2d& position, double angle, double scale,
                     KyDbObjectId owner = {}) {
    auto* reference = new KyDbBlockReference(position, block);
    reference->setRotation(angle);
    // Only x takes the sign, so a negative scale mirrors: -1.5 becomes -1.5 by 1.5.
    reference->setScaleFactors({scale, std::abs(scale), 1});
    return add(reference, owner);
  }
  // Marked blocks in plain ones and the other way round, turned and mirrored.
  Ids addNested() {
    // The hook is reached directly, through plain, through outer, and through plain within outer.
    // The tests use the returned references by their index, so their order matters.
    const KyDbObjectId plain = addBlock("plain"), outer = addMarked("outer");
    addLine({0, 0}, {8, 1}, hook);
    // The layer "own" is frozen in a viewport later on, which needs a line inside the hook that
    // lies on it.
    edit(addLine({8, 1}, {7, 5}, hook))->setLayer(addLayer("own"));
    addLine({-3, 0}, {-3, 9}, plain);
    place(hook, {2, 3}, 0.8, -1, plain);
    addLine({0, -6}, {12, -7}, outer);
    place(plain, {15, 0}, 2.2, 0.5, outer);
    place(hook, {-9, 4}, -0.3, 1.5, outer);
    return {place(hook, {-60, 40}, 0, 2), place(plain, {0, 40}, 0.7, 2), place(outer, {50, 30}, -1, -1.5),
            place(outer, {-40, -30}, 2.5, 1), place(outer, {20, -30}, 0, 2)};
  }
  Recorder frame(uint32_t backgroundMode = 0) {
    Recorder recorder(display().viewData);
    view.DrawInstanceSpaces(recorder, recorder.view, backgroundMode);
    return recorder;
  }
  // What the display itself shows.
  std::vector<Recorder::Segment> ownSegments() {
    std::vector<Recorder::Segment> all;
    for (const ShownUnit& unit : shownUnits(display())) {
      for (const auto& [start, end] : unit.segments()) {
        // While the block spaces exist this gives only what is not drawn by instance; without them
        // it gives the whole drawing.
        if (!unit.isHidden()) all.push_back({start, end, unit.unit->clip.get()});
      }
    }
    return all;
  }
  void expectSameAsInFull() {
    std::vector<Recorder::Segment> all = frame().segments;
    // Checked before the display's own segments are added; otherwise the comparison could pass
    // without a single instance drawn.
    EXPECT_FALSE(all.empty());
    for (const auto& segment : ownSegments()) all.push_back(segment);
    // The samples are taken before the spaces are deleted, as the segments point at clips that may
    // go with them.
    const std::vector<KyGePoint2d> byInstance = samplesOf(all);
    view.deleteBlockRecordSpaces();
    const std::vector<KyGePoint2d> inFull = samplesOf(ownSegments());
    // Equal counts and a near point for each one in full: the count catches extra points, the
    // distance those that are out of place.
    EXPECT_EQ(byInstance.size(), inFull.size());
    for (const KyGePoint2d& point : inFull) {
      EXPECT_TRUE(std::any_of(byInstance.begin(), byInstance.end(),
                              [&](const KyGePoint2d& other) { return other.distanceTo(point) < 1e-3; }))
          << point.x << ' ' << point.y;
    }
    view.createBlockRecordSpaces();
  }
  // Points along the segments, where their clips leave them.
  static std::vector<KyGePoint2d> samplesOf(const std::vector<Recorder::Segment>& segments) {
    std::vector<KyGePoint2d> points;
    for (const Recorder::Segment& segment : segments) {
      for (const double share : {0.03, 0.5, 0.97}) {
        const KyGePoint2d p = segment.start + (segment.end - segment.start) * share;
        const auto hides = [&](const auto& loop) {
          // A normal loop hides what is outside it and an inverted one what is inside. With
          // several loops a point has to pass them all.
          return isPointInPolygon(loop->outline(), p.x, p.y) == loop->isInverted;
        };
        if (!segment.clip || std::none_of(segment.clip->loops().begin(), segment.clip->loops().end(), hides))
          points.push_back(p);
      }
    }
    return points;
  }
  // The call of display() is there for its effect: it brings the drawing up to date before its
  // spaces are handed out. Its result is dropped.
  QvDisplayBlockReocrdSpaces& spaces() { return display(), *view.blockRecordSpaces(); }
  QvDisplayBlockReocrdSpace& spaceOf(KyDbObjectId block) { return *spaces().GetOrCreateSpace(block); }

  const KyDbObjectId hook = addMarked("hook");
};

TEST_F(Instances, StandWhereTheFullDrawingDoes) {
  const Ids references = addNested();
  clip(references[3], {{-12, -9}, {22, -9}, {-12, 14}});
  clip(references[4], {{-20, 0}, {3, 20}}, true);
  expectSameAsInFull();

  // Edits of references are taken in without drawing anew.
  display();
  edit(references[0])->transformBy(KyGeMatrix3d::translation({5, 5, 0}));
  edit(references[2])->erase();
  const KyDbObjectId late = addMarked("late");
  addLine({0, 0}, {3, 7}, late);
  place(late, {90, 0}, 1, 1);
  EXPECT_FALSE(isStale());
  expectSameAsInFull();

  const KyDbObjectId off = addLayer("off");
  edit(references[1])->setLayer(off);
  // Showing the drawing in between makes the change of layer and the switching off arrive as two
  // separate updates.
  display();
  edit<KyDbLayerTableRecord>(off)->setIsOff(true);
  expectSameAsInFull();

  const Sheet sheet = addSheet(drawing, "A");
  add(newViewport({100, 100}, 70, {0, 0}, 0.7, 0.4), sheet.block);
  add(newViewport({200, 100}, 70, {-40, 30}, 1), sheet.block);
  variables().SetCurLayoutId(sheet.layout);
  expectSameAsInFull();
  add(freezing("own", newViewport({300, 100}, 70, {0, 0}, 1)), sheet.block);
  EXPECT_TRUE(frame().segments.empty()) << "with frozen layers all is drawn in full";
  EXPECT_FALSE(display().index.hasSelectionOnlyUnits());
  EXPECT_TRUE(peekAs<KyDbBlockTableRecord>(hook)->isInstanceworldDraw());
}

TEST_F(Instances, AreSelectedLikeTheFullDrawing) {
  const Ids references = addNested();
  add(new KyDbCircle({3, 3}, 2), hook);
  const KyDbObjectId off = addLayer("off");
  edit<KyDbLayerTableRecord>(off)->setIsOff(true);
  edit(references[3])->setLayer(off);
  const auto answers = [&] {
    // The same seed in each call makes both runs ask the same 900 questions: 300 rounds of a
    // crossing, a window and a fence, with the view turned in every third round.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> any(-1, 1);
    std::vector<Ids> all;
    for (int i = 0; i < 300; ++i) {
      display().viewData.SetViewAng(i % 3 == 0 ? 0.4 : 0);
      const KyGePoint2d a(80 * any(random), 60 * any(random));
      const KyGeVector2d way(20 * any(random), 20 * any(random));
      all.insert(all.end(), {crossing(a, a + way), window(a - way * 3, a + way * 3),
                             fence({a, a + way, a + way.perpVector()})});
    }
    return all;
  };
  const std::vector<Ids> byInstance = answers();
  // Makes sure that the first answers did come from units kept for selection, and not from a
  // drawing already shown in full.
  ASSERT_TRUE(display().index.hasSelectionOnlyUnits());
  view.deleteBlockRecordSpaces();
  const std::vector<Ids> inFull = answers();
  int found[3] = {};
  for (size_t i = 0; i < inFull.size(); ++i) {
    EXPECT_EQ(byInstance[i], inFull[i]) << i / 3 << " of kind " << i % 3;
    found[i % 3] += !inFull[i].empty();
  }
  // Two empty answers are equal too, so each kind of selection has to find something more than 30
  // times.
  EXPECT_GT(*std::min_element(found, found + 3), 30);
}

TEST_F(Instances, TakeColourLayerAndDepthFromTheirReferences) {
  const KyDbObjectId outer = addBlock("outer"), layer = addLayer("L");
  edit<KyDbLayerTableRecord>(layer)->setColor({255, 0, 0});
  addLine({0, 0}, {5, 5}, hook);
  // Colour 0 comes from the reference around it and so takes the red of layer L, 256 comes from
  // the layer, and 5 is blue by itself.
  for (const uint16_t color : {0, 256, 5}) edit(addReference(hook, {}, outer))->setColorIndex(color);
  const KyDbObjectId top = addReference(outer);
  edit(top)->setLayer(layer);
  edit(top)->SetDrawOrder(5);
  const auto recordsAt = [&](uint32_t backgroundMode, auto member) {
    // The frame fills the records that are read next. They are sorted by depth in a copy, as their
    // own order is not relied on.
    frame(backgroundMode);
    auto records = (spaceOf(hook).onLayer.*member).unclipped.records;
    std::sort(records.begin(), records.end(), [](const auto& a, const auto& b) { return a.depth < b.depth; });
    return records;
  };
  using Color = std::array<float, 4>;
  const auto records = recordsAt(1, &QvBlockInstanceDrawSet::visibleRecords);
  ASSERT_EQ(records.size(), 3U);
  EXPECT_EQ(records[0].color, (Color{1, 0, 0, 1}));
  EXPECT_EQ(records[1].color, (Color{0, 0, 0, 1})) << "white on white";
  EXPECT_EQ(records[2].color, (Color{0, 0, 1, 1}));
  EXPECT_EQ(records[2].layerColor, (Color{1, 0, 0, 1}));
  EXPECT_GT(records[2].depth, records[1].depth);
  edit(top)->highlight();
  // Only the outermost reference is highlighted, yet all three hooks inside it have to move to the
  // virtual records.
  EXPECT_EQ(recordsAt(0, &QvBlockInstanceDrawSet::virtualRecords).size(), 3U);
  EXPECT_EQ(instanceColourWord({255, 255, 255}, 1), 0xFF010101);
  EXPECT_EQ(instanceColourWord({0, 0, 0}, 0), 0xFFFFFFFF);
}

TEST_F(Instances, ManySmallOnesAndManyClipsAreSimplified) {
  addLine({0, 0}, {9, 9}, hook);
  for (int i = 0; i < 150; ++i) place(hook, {i - 75.0, 50}, 0, 0.01);
  for (int i = 0; i < 200; ++i) clip(addReference(hook, {i - 99.0, 0}), {{0, 0}, {5, 5}});
  addReference(hook, {900, 0});
  frame();
  // Of the 150 tiny references 50 become small records; the other 100 stay among the visible ones.
  EXPECT_EQ(spaceOf(hook).onLayer.smallRecords.unclipped.records.size(), 50U);
  EXPECT_EQ(spaceOf(hook).onLayer.visibleRecords.clipped.size(), 200U);
  clip(addReference(hook), {{0, 0}, {5, 5}});
  frame();
  // One clip more than 200 and none is kept apart: the 201 clipped references join the 100 tiny
  // ones, which makes 301. The one at x 900 is out of view and does not count.
  EXPECT_EQ(spaceOf(hook).onLayer.visibleRecords.unclipped.records.size(), 301U);
}

TEST_F(Instances, BlocksInsideEachOtherComeToAnEnd) {
  const KyDbObjectId other = addMarked("other");
  addLine({0, 0}, {1, 0}, hook);
  addReference(other, {0, 1}, hook);
  addReference(hook, {0, 1}, other);
  const KyDbObjectId reference = addReference(hook);
  // The hook holds other, which holds the hook again. The second hook is not placed, so a single
  // instance remains.
  EXPECT_EQ(spaceOf(hook).instances.size(), 1U);

  KyDbObjectId deep = hook;
  for (int level = 1; level <= 256; ++level) {
    const KyDbObjectId outer = addBlock(QvStringA::format("%d", level));
    // The exchange gives the previous block to the reference and makes the new one the deepest, so
    // each level wraps the one before.
    addReference(std::exchange(deep, outer), {}, outer);
    if (level >= 255) addReference(outer, {0, 50});
  }
  // Only one of the references at levels 255 and 256 adds an instance: the limit on depth lies
  // between them.
  EXPECT_EQ(spaceOf(hook).instances.size(), 2U);

  // With more placements than allowed the spaces are not ready after the next Regen, and the
  // blocks are drawn in full, so the reference can still be picked.
  spaces().mostPlacements = 100;
  Qv::Regen();
  EXPECT_FALSE(spaces().isReady());
  EXPECT_FALSE(display().index.hasSelectionOnlyUnits());
  EXPECT_EQ(at({0.5, 0}), Ids{reference});
  EXPECT_FALSE(spaces().Rebuild(
      drawing.modelSpace(), [] { return true; }, true));
}

}  // namespace
