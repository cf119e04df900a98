/*
 * Checks how vertex memory is shared out in pools and how drawing containers use it. The first
 * fixture reserves ranges directly, to watch growth, reuse of holes and moving of data. The second
 * draws whole units and follows them into the pools' vertices and draw lists. Shapes too large for
 * one container become a chain, and shapes that are not finite must leave nothing behind.
 */
#include <random>

#include "display/unit_fixture.h"

namespace {

using namespace QvVBO;
using Indices = std::vector<uint16_t>;

struct VertexPools : testing::Test {
  Range* reserve(size_t count) { return set.reservePoolVertices(count, 0); }
  QvGLVBOMemPools set{_qvV3F_LINE, 0, 0, nullptr};
};

TEST_F(VertexPools, GrowInStepsUpToTheirLimit) {
  // A pool holds 20480 vertices, so neither an empty request nor one above that can be served.
  EXPECT_FALSE(reserve(0) || reserve(20481));
  QvGLVBOMemPool& pool = *reserve(2)->pool;
  // A vertex takes 12 bytes. Together with the first two, the requests reach 40, 42 and 82
  // vertices, and the capacity doubles from 40 to 80 to 160 of them.
  for (const auto& [count, bytes] : {std::pair(38, 480u), {2, 960u}, {40, 1920u}}) {
    reserve(count);
    EXPECT_EQ(pool.capacityBytes(), bytes);
  }
  // The first pool already holds 82 vertices, so a request for a full pool opens another, which
  // moves to the front of the bucket.
  QvGLVBOMemPool* full = reserve(20480)->pool;
  EXPECT_EQ(full->usedBytes(), 245760u);
  EXPECT_EQ(set.bucket(0)[0].get(), full);
  reserve(1);
  // The front pool has no room left, so the older one serves this request and takes its place in
  // front.
  EXPECT_EQ(set.bucket(0)[0].get(), &pool);
}

TEST_F(VertexPools, UseHolesOnlyWhenFull) {
  std::vector<Range*> ranges;
  // 2048 ranges of 10 vertices fill the pool to its limit of 20480, so from here on just the
  // released holes can serve.
  for (int i = 0; i < 2048; ++i) ranges.push_back(reserve(10));
  QvGLVBOMemPool& pool = *ranges[0]->pool;
  pool.releasePoolRange(*ranges[3]);
  pool.releasePoolRange(*ranges[7]);
  for (const uint32_t count : {12, 15, 25}) EXPECT_FALSE(pool.allocateInPool(count));
  // The first failure, 12 vertices or 144 bytes, is remembered. The larger requests after it are
  // turned away without being counted again.
  EXPECT_EQ(std::pair(pool.smallestFailedBytes(), pool.failureCount()), std::pair(144u, 1u));
  // The hole released last, at 7 * 10, is used first. The one at 30 is then split into 4 and 6
  // vertices, which leaves no free byte.
  EXPECT_EQ(pool.allocateInPool(10)->first, 70u);
  EXPECT_EQ(pool.allocateInPool(4)->first, 30u);
  EXPECT_EQ(pool.allocateInPool(6)->first, 34u);
  EXPECT_EQ(pool.freeBytes(), 0u);
}

TEST_F(VertexPools, KeepEveryVertexThroughReuseAndCompaction) {
  std::mt19937 random(1);
  std::vector<std::pair<Range*, float>> live;
  for (float mark = 0; mark < 3000; ++mark) {
    // The mark goes into both the places and the other values, so data that is moved only in part
    // shows up at the end.
    const Vertices memory = live.emplace_back(reserve(1 + random() % 400), mark).first->vertices();
    std::fill(memory.places.begin(), memory.places.end(), KyGePoint2d(mark, 0));
    std::fill_n(memory.others, memory.places.size(), mark);
    // Releases start once 150 ranges are live. After that each round adds one and removes a random
    // one.
    if (live.size() < 150) continue;
    const auto gone = live.begin() + random() % live.size();
    gone->first->pool->releasePoolRange(*gone->first);
    live.erase(gone);
  }
  for (const auto& [range, mark] : live) {
    // Asked for again instead of kept from the loop above, because the memory may have moved
    // since.
    const Vertices memory = range->vertices();
    for (size_t i = 0; i < range->count; ++i)
      ASSERT_TRUE(memory.places[i].x == mark && memory.others[i] == mark);
  }
  // The 149 ranges left hold about 30,000 vertices, which would fill a pool and a half. More than
  // four pools would mean that holes are not being reused.
  EXPECT_LE(set.bucket(0).size(), 4u);
}

TEST_F(VertexPools, HandUploadedListsOnInAColourThatCanBeSeen) {
  struct Recording : Frame {
    void draw(const QvGLVBOMemPool&, const QvGLVAO&, uint32_t word) override { words.push_back(word); }
    std::vector<uint32_t> words;
  } frame;
  uint32_t layerColor = 0x80000000;
  QvGLVBOMemPools ofLayer(_qvV3F_LINE, 1, 0x2000000, &layerColor);
  QvGLVBOMemPool& pool = *ofLayer.reservePoolVertices(2, 4)->pool;
  EXPECT_TRUE(pool.IsTranslucent() && pool.lineWidth == 1.875);
  // Nothing has been uploaded yet, so this call must not draw. That is why two words are expected
  // from three calls.
  pool.DrawPasses01(frame, 0);
  pool.drawList(kNormalPass).uploadedCount = 2;
  pool.DrawPasses01(frame, 0);
  // The pools hold the address of the colour, so the next draw uses the new value. Before, the
  // layer's black came out as 0xFFFFFF.
  layerColor = 0xFF123456;
  ofLayer.DrawPass0(frame);
  EXPECT_EQ(frame.words, (std::vector<uint32_t>{31u << 26 | 0xFFFFFF, 0xFF123456}));
}

struct Containers : testing::Test, DrawnUnits {};

TEST_F(Containers, TakeColourAndDepthFromTheParameters) {
  display.record.color = 0xFF123456;
  param.drawOrder = 20000;
  next().AddLine({0, 0, 0}, {1, 1, 0});
  EXPECT_EQ(std::pair(only().colorWord(), only().parts[0].depth), std::pair(0xFF123456u, 10240.0f));

  uint32_t layerColor = 0xFF0000FF;
  param.colorType = CDisplayParam::kLayerColor;
  param.colorLayerColor = &layerColor;
  next().AddCircle({0, 0, 0}, 1);
  // Changed after the circle was made: its stored word stays the same, while rgb() follows the
  // layer.
  layerColor = 0xFF00FF00;
  EXPECT_EQ(std::pair(only().colorWord(), only().rgb()), std::pair(0x2000000u, 0x00FF00u));

  unitInsertionMode = QvUnitInsertion::kStaticOnly;
  next().AddPolylinePoints(std::vector<KyGePoint3d>{{0, 0, 7}, {1, 1, 8}});
  // The mode is shared by the whole program, so it has to be set back before other tests draw.
  unitInsertionMode = QvUnitInsertion::kByPlace;
  EXPECT_TRUE(only().parts[0].depth == 7 && only().unit->has(QvGraphUnit::kStatic));

  Qv::stuLineGraphProperty copy = display.record;
  // The copy must point at its own colour, or it would depend on the lifetime of the original.
  EXPECT_EQ(copy.colorSource, &copy.color);
  EXPECT_EQ((std::array{lineWeightIndexOf(25), lineWeightIndexOf(26), lineWeightIndexOf(300)}),
            (std::array<uint8_t, 3>{7, 0, 23}));
}

TEST_F(Containers, NameTheirVerticesInDrawLists) {
  next().AddLine({0, 0, 0}, {1, 1, 0});
  options.AddLines(Points{{0, 0}, {1, 0}, {1, 1}}, true, false);
  options.AddCircle({0, 0, 0}, 1);
  QvGLVBOMemPool& pool = *options.lastUnit->first->pooledLine()->pool;
  // The line and the strip hold 2 + 3 vertices of 12 bytes. The circle takes up none until its
  // chords are needed.
  EXPECT_EQ(pool.usedBytes(), 60u) << "no chords yet";
  for (const QvGraphUnit* unit = options.lastUnit->first; unit; unit = unit->next) {
    // The circle is the last unit and goes into a list of its own, number 9.
    updateGraphUnitDrawLists(*unit, true, kNormalPass, unit->next ? 0 : 9);
    updateGraphUnitDrawLists(*unit, true, kOneIndexPass, 0);
  }
  // The strip's three vertices become the pairs 2-3 and 3-4, so its middle vertex is named twice.
  EXPECT_EQ(pool.drawList(kNormalPass).indices, (Indices{0, 1, 2, 3, 3, 4}));
  EXPECT_EQ(pool.drawList(kNormalPass, 9).indices.size(), 16u);
  // One index for each container, namely its first vertex. The circle's place comes after the five
  // others.
  EXPECT_EQ(pool.drawList(kOneIndexPass).indices, (Indices{0, 2, 5}));
  display.index.ReleasePoolsMemory(true);
  EXPECT_EQ(pool.drawList(kNormalPass, 9).indices, Indices{});
  QvDisplay::RemoveSpaceData(options.lastUnit, &display);
  EXPECT_EQ(pool.freeBytes(), pool.usedBytes());

  const std::vector<KyGePoint3d> corners{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
  // The leading 3 is the number of indices that follow; with three corners it could not be an
  // index itself.
  const QvVBOChain glyph = buildTextFillContainer(std::vector{3, 2, 0, 1}, corners, {}, 0.0008, next());
  glyph->UpdateStrokeDrawList(false, 0);
  EXPECT_EQ(glyph->range()->pool->drawList(kStrokePass).indices, (Indices{2, 0}));
  rescaleContainerChain(glyph.get(), 1.5);
  EXPECT_EQ(glyph->GetStrokeWidth(), 4);
}

TEST_F(Containers, ShareWhatIsTooLargeForOne) {
  const auto sizesOf = [](const QvVBOChain& chain) {
    std::vector<uint32_t> sizes;
    for (const QvVBOObject* c = chain.get(); c; c = c->next.get()) sizes.push_back(c->range()->count);
    return sizes;
  };
  LinetypeSegments segments(4500, {{0, 0}, {1, 0}});
  // 4500 segments need 9000 vertices, split into 4000, 4000 and a rest of 1000.
  EXPECT_EQ(sizesOf(buildLineStripContainer(segments, 0, next())), (std::vector{4000u, 1000u, 4000u}));
  param.hasTinyDashes = true;
  std::fill_n(segments.begin(), 2010, LinetypeSegment{{0, 0}, {0, 1e-9}});
  // The 2010 tiny dashes become single points, in containers of 2000 and 10. The other 2490
  // segments need 4980 vertices, in containers of 4000 and 980.
  EXPECT_EQ(sizesOf(buildLineStripContainer(segments, 0, options)), (std::vector{4000u, 10u, 2000u, 980u}));
  // The 7000 runs of three points make 21000 vertices. The first container stops at 20478, the
  // largest multiple of three within 20480, so no run is torn apart.
  EXPECT_EQ(sizesOf(buildTextStrokeContainer(StrokeRuns(7000, Points(3)), 0, options)),
            (std::vector{20478u, 522u}));

  QvFillMesh strip;
  for (uint32_t i = 0; i < 45000; ++i) {
    strip.points.push_back({i / 2 * 1.0, i % 2 * 1.0});
    strip.indices.insert(strip.indices.end(), {i, i + 1, i + 2});  // the last two name too much
  }
  next().AddLines(strip.points, true, false);
  EXPECT_EQ(only().segments().size(), 44999u);
  next().addContainers(buildHatchFillContainer({&strip, 1}, nullptr, options));
  // Leaving out the last two triples, 44998 triangles of area 0.5 remain.
  EXPECT_EQ(only().filledArea(), 22499);
  // The small box lies wholly inside one triangle, so the fill is found by its interior. The
  // outline drawn before has the same points but is not hit.
  EXPECT_EQ(crossing({22498.4, 0.1, 22498.5, 0.2}), Numbers{count});
}

TEST_F(Containers, AreNotMadeOfWhatIsNotFinite) {
  // 1e308 is finite, but it leaves no headroom for sums and squares, so it has to be refused as
  // well.
  for (const double bad : {std::nan(""), HUGE_VAL, 1e308}) {
    const Points ring{{0, 0}, {1, 0}, {bad, 1}, {0, 1}};
    next().AddLine({0, 0, 0}, {bad, 0, 0});
    options.AddLines(ring, true, false);
    options.AddCircle({0, 0, 0}, bad);
    options.AddArc({bad, 0}, 1, 0, 1, 0);
    options.AddPoint({0, bad});
    options.AddSelectLine({0, bad}, {});
    options.AddImage({}, bad, 1, 0, 1);
    options.AddSolid(std::vector<FillLoopRecord>{{ring}}, {}, {1, 1});
    options.AddWipeout(ring, {}, {1, 1}, 0, true);
    options.AddWideQuad(ring, bad, {0, 0}, {1, 1}, {}, {1, 1}, true);
    options.AddXline({0, bad, 0}, {1, 0, 0}, false);
    EXPECT_EQ(display.index.unitCount(), 0u) << bad;
  }
}

}  // namespace
