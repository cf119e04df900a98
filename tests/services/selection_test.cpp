/*
 * Checks selecting entities two ways, through the kyedSS functions, where two integers name a set,
 * and through KrxDbgSelSet objects. Each test fills a shown drawing with a few entities, selects
 * by mode, point, rectangle or filter, and compares the ids or the return code with what the
 * geometry calls for. The order of ids is part of the answers: selecting everything lists the
 * newest entity first, while a crossing rectangle lists the oldest first. Later tests reuse one
 * set over several picks, and look at names and sets that outlive what they stood for.
 */
#include "services/selection/selection.h"

#include <limits>
#include <numbers>

#include "database/layouts/viewport_record.h"
#include "database/objects/dictionary.h"
#include "database/objects/group.h"
#include "entities/curves/circle.h"
#include "services/selection/selection_filter.h"
#include "support/shown_drawing.h"

namespace {

class Selection : public testing::Test, public ShownDrawing {
 protected:
  // The ids come back newest first, so expected lists are written in reverse order of creation.
  Ids all(const resbuf* filter) {
    return selected([&](KrxDbgSelSet& set) { set.allSelect(filter); });
  }
};

// The closing 0 ends the argument list of kyutBuildList, which can't tell its length otherwise.
// The items have to be pairs of code and value, apart from marks that stand alone.
template <class... Items>
QvResbufChain filterOf(Items... items) {
  return QvResbufChain(Qv::kyutBuildList(items..., 0));
}

TEST_F(Selection, ModesAndTheirAnswers) {
  // The rectangle from low to high encloses the line from (0, 0) to (10, 0). The point beside
  // misses the line's end by 0.5 each way, which is still within the aperture.
  const KyGePoint3d low(-1, -1, 0), high(11, 1, 0), beside(10.5, 0.5, 0), far(500, 500, 0),
      farther(600, 600, 0);
  const KyGePoint3d nowhere(std::nan(""), 0, 0), infinite(std::numeric_limits<double>::infinity(), 1e300, 0);
  // The fence needs two points at least: across cuts the line at (5, 0), single is too short
  // although its point lies on the line, and broken has a second point that is no number.
  const KyArray<KyGePoint3d> across{{5, -1, 0}, {5, 1, 0}}, single{{5, 0, 0}}, broken{{5, -1, 0}, nowhere};
  int32_t set[2];
  EXPECT_EQ(Qv::kyedSSGet("X", nullptr, nullptr, nullptr, set), kBufferError) << "there is nothing";
  addLine({0, 0}, {10, 0});
  // Modes are read without regard to case or a leading underscore. A call that lacks a point or
  // names no known mode answers kBufferError, while a proper call that meets nothing answers
  // kNothingSelected, also when a coordinate is NaN. The window corners may come in either order,
  // and an infinite corner is accepted. The pointers are untyped because the fence modes take an
  // array where the others take a point.
  const struct {
    const char* mode;
    const void *first, *second;
    int answer;
  } cases[] = {
      {"x", nullptr, nullptr, RTNORM},
      {"_a", nullptr, nullptr, RTNORM},
      {"XXX", nullptr, nullptr, kBufferError},
      {"X:L", nullptr, nullptr, kBufferError},
      {nullptr, &low, &high, kBufferError},
      {"I", nullptr, nullptr, kBufferError},
      {"w", &high, &low, RTNORM},
      {"_W", &low, nullptr, kBufferError},
      {"_C", &far, &farther, kNothingSelected},
      {"C", &low, &infinite, RTNORM},
      {"W", &low, &infinite, RTNORM},
      {"C", &low, &nowhere, kNothingSelected},
      {"_point", &beside, nullptr, RTNORM},
      {"POINT", &low, nullptr, kBufferError},
      {"_POINT", &nowhere, nullptr, kNothingSelected},
      {"_POINT", &far, nullptr, kNothingSelected},
      {"_F", &across, nullptr, RTNORM},
      {"_F", &single, nullptr, kBufferError},
      {"_F", &broken, nullptr, kNothingSelected},
      {"_CP", &across, nullptr, kBufferError},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Qv::kyedSSGet(c.mode, c.first, c.second, nullptr, set), c.answer) << &c - cases;
    // The array is used again by the next case. After a failed call it must not name a set, so
    // freeing it is refused with kNoSuchMember.
    EXPECT_EQ(Qv::kyedSSFree(set), c.answer == RTNORM ? int{RTNORM} : kNoSuchMember) << &c - cases;
  }
  EXPECT_EQ(across[0], KyGePoint3d(5, -1, 0)) << "the fence stays the caller's";
  Qv::SetActiveDoc(nullptr);
  EXPECT_EQ(Qv::kyedSSGet("X", nullptr, nullptr, nullptr, set), kBufferError);
}

TEST_F(Selection, TheDefaultApertureIsTenPixels) {
  const KyDbObjectId first = addLine({0, 0}, {10, 0}), second = addLine({0, 0.5}, {10, 0.5});
  // An aperture of 0 or -1 stands for the default. The upper line lies at 0.5, so this point is
  // 0.8 away from it and the next one 0.9, and the default reach ends between the two.
  EXPECT_EQ(at({5, 1.3}, 0), Ids{second});
  EXPECT_EQ(at({5, 1.4}, -1), Ids{});

  const KyDbObjectId locked = addLayer("locked");
  edit<KyDbLayerTableRecord>(locked)->setIsLocked(true);
  edit(first)->setLayer(locked);
  EXPECT_EQ(KrxDbgUtils::findEntAtPoint({5, 0, 0}), first);
  // With the last argument true, the nearer line on the locked layer is passed over and the other
  // is found 0.5 away. An aperture of 0.4 no longer reaches that one.
  EXPECT_EQ(KrxDbgUtils::findEntAtPoint({5, 0, 0}, nullptr, -1, true), second);
  EXPECT_TRUE(KrxDbgUtils::findEntAtPoint({5, 0, 0}, nullptr, 0.4, true).isNull());
}

// The corners stay the same but the sides follow the screen. Turned by 45 degrees, the corner (10,
// 1) lies about 7.8 and 6.4 along the two screen axes. The point (5, -1.5) lies 2.5 and 4.6 along
// them, so it is inside, while (0.15, 0.9) falls on the wrong side of one axis.
TEST_F(Selection, ATwistedViewTurnsTheRectangle) {
  const KyDbObjectId inTurned = addLine({4.9, -1.5}, {5.1, -1.5}),
                     inUpright = addLine({0.1, 0.9}, {0.2, 0.9});
  EXPECT_EQ(crossing({0, 0}, {10, 1}), Ids{inUpright});
  display().viewData.SetViewAng(std::numbers::pi / 4);
  EXPECT_EQ(crossing({0, 0}, {10, 1}), Ids{inTurned});
}

TEST_F(Selection, Filters) {
  const KyDbObjectId block = addBlock("Door");
  // This line belongs to the block, so it must not turn up in any result beside the reference.
  addLine({0, 0}, {1, 1}, block);
  const KyDbObjectId line = addLine({0, 0}, {1, 1}), circle = add(new KyDbCircle(KyGePoint2d(), 1));
  const KyDbObjectId door = addReference(block);
  edit(line)->setLayer(addLayer("Walls"));
  edit(line)->setColorIndex(1);
  edit(circle)->setLayer(addLayer("Wells"));
  edit(circle)->setXData(filterOf(1001, "Survey", 1000, "x").get());
  const auto condition = kConditionMark;
  // Pairs in a row must all hold, so two different layers pass nothing. Patterns ignore case, a
  // comma separates alternatives, and ? and * stand for one or more free characters. An empty OR
  // group lets everything through, whereas a group that isn't closed, isn't opened or is closed by
  // the other kind passes nothing. The pair after ">=" excludes none of the three, not even the
  // circle of radius 1.
  const struct {
    QvResbufChain filter;
    Ids passed;
  } cases[] = {
      {filterOf(kTypeNameValue, "line,Insert"), {line, door}},
      {filterOf(8, "w?LLS"), {line, circle}},
      {filterOf(8, "wa*,0"), {line, door}},
      {filterOf(8, "Walls", 8, "Wells"), {}},
      {filterOf(8, ""), {}},
      {filterOf(2, "d*"), {door}},
      {filterOf(62, 1), {line}},
      {filterOf(kExtendedDataMark, 1001, "surv*"), {circle}},
      {filterOf(kExtendedDataMark), {line, circle, door}},
      {filterOf(condition, ">=", 40, 7.0), {line, circle, door}},
      {filterOf(condition, "<or", 8, "Walls", 8, "Wells", condition, "OR>"), {line, circle}},
      {filterOf(condition, "<OR", condition, "OR>", 62, 1), {line}},
      {filterOf(condition, "<OR", condition, "<AND", 8, "W*", kTypeNameValue, "CIRCLE", condition, "AND>", 2,
                "*", condition, "OR>"),
       {circle, door}},
      {filterOf(condition, "<OR", 8, "Walls"), {}},
      {filterOf(8, "*", condition, "OR>"), {}},
      {filterOf(condition, "<OR", 8, "*", condition, "AND>"), {}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(crossing({-2, -2}, {2, 2}, c.filter.get()), c.passed) << &c - cases;
    // The same filter has to pass the same entities in both ways of selecting, just in opposite
    // order.
    EXPECT_EQ(all(c.filter.get()), Ids(c.passed.rbegin(), c.passed.rend())) << &c - cases;
  }

  // The line stays open for writing here. The filter must still be able to read its color, and
  // must leave it open as it was.
  const auto openElsewhere = edit(line);
  EXPECT_EQ(all(filterOf(62, 1).get()), Ids{line});
  EXPECT_TRUE(openElsewhere->isWriteEnabled());
}

TEST_F(Selection, FiltersOfAnyDepth) {
  const KyDbObjectId line = addLine({0, 0}, {1, 1});
  KrxDbgRbList deep(Qv::kyutBuildList(kTypeNameValue, "LINE", 0));
  // Each turn wraps the list in one more group, AND and OR by turns, up to 100,000 levels. A
  // filter that called itself for each level would run out of stack.
  for (int depth = 0; depth < 100'000; ++depth) {
    deep.addHead(Qv::kyutBuildList(kConditionMark, depth % 2 ? "<OR" : "<AND", 0));
    deep.addTail(Qv::kyutBuildList(kConditionMark, depth % 2 ? "OR>" : "AND>", 0));
  }
  KrxDbgSelSetFilter filter;
  // A filter without conditions passes any object, even a block. Once it has conditions, what
  // isn't an entity fails.
  EXPECT_TRUE(filter.IsTure(drawing.modelSpace()));
  EXPECT_TRUE(filter.Init(deep));
  EXPECT_TRUE(filter.IsTure(line));
  EXPECT_FALSE(filter.IsTure(add(new KyDbCircle)));
  EXPECT_FALSE(filter.IsTure(drawing.modelSpace()));
}

TEST_F(Selection, OptionsLeaveOutLayers) {
  // The three lines coincide, so nothing but their layers can tell them apart.
  const KyDbObjectId plain = addLine({0, 0}, {1, 1}), locked = addLine({0, 0}, {1, 1}),
                     off = addLine({0, 0}, {1, 1});
  edit(locked)->setLayer(addLayer("locked"));
  edit(off)->setLayer(addLayer("off"));
  edit<KyDbLayerTableRecord>(peekAs<KyDbEntity>(locked)->layerId())->setIsLocked(true);
  edit<KyDbLayerTableRecord>(peekAs<KyDbEntity>(off)->layerId())->setIsOff(true);
  EXPECT_EQ(all(nullptr), (Ids{off, locked, plain}));
  EXPECT_EQ(selected([](KrxDbgSelSet& set) { set.setRejectOffLayers(true), set.allSelect(); }),
            (Ids{locked, plain}));
  // Picking at a point leaves out the layer that is off without being told to, unlike selecting
  // everything.
  EXPECT_EQ(selected([](KrxDbgSelSet& set) { set.setFilterLockLayer(true), set.pointSelect({}); }),
            Ids{plain});
}

TEST_F(Selection, AUserAddsToOneSetWithGroupsAndHighlights) {
  const KyDbObjectId left = addLine({0, 0}, {4, 1}), right = addLine({10, 0}, {14, 1});
  const KyDbObjectId grouped = addLine({900, 0}, {904, 1});
  {
    const KyDbObjectPointerBase<KyDbGroup> group(new KyDbGroup);
    KyDbObjectId id;
    edit<KyDbDictionary>(drawing.groupDictionaryId())->setAt("G", group.object(), id);
    group->append(left);
    group->append(grouped);
  }
  KrxDbgSelSet set;
  set.setAtuoSelectInGroupEntity(true);
  // From left to right the rectangle is a window and takes what lies wholly inside. The left line
  // reaches from 0 to 4 and sticks out at 2, so just the right one is taken.
  EXPECT_EQ(set.userSelect({2, -1, 0}, {15, 2, 0}, nullptr, true), KrxDbgSelSet::kSelected) << "a window";
  EXPECT_EQ(set.length(), 1);
  EXPECT_TRUE(unitsOf(right)[0]->has(QvGraphUnit::kVirtual));
  // From right to left it is a crossing, which takes the left line too and, through the group, its
  // partner at 900. The right line isn't added again.
  EXPECT_EQ(set.userSelect({15, 2, 0}, {2, -1, 0}, nullptr, false), KrxDbgSelSet::kSelected) << "a crossing";
  EXPECT_EQ(set.userPointSelect({0, 0, 0}, nullptr, false), KrxDbgSelSet::kCanceled) << "nothing new";
  KyArray<KyDbObjectId> ids;
  set.asArray(ids);
  EXPECT_EQ(Ids(ids.begin(), ids.end()), (Ids{right, left, grouped}));

  // A regeneration must not lose the highlight of the entities in the set.
  Qv::Regen();
  EXPECT_TRUE(unitsOf(right)[0]->has(QvGraphUnit::kVirtual));
  set.highlightEntity(false);
  EXPECT_FALSE(unitsOf(right)[0]->has(QvGraphUnit::kVirtual));
}

TEST_F(Selection, SetsAreKnownByTheirNames) {
  const KyDbObjectId line = addLine({0, 0}, {1, 1});
  int32_t set[2], other[2], entity[2], member[2], length = -1;
  Qv::kydbGetAdsName(entity, line);
  // A null source makes a new set without putting the entity into it.
  ASSERT_EQ(Qv::kyedSSAdd(entity, nullptr, set), RTNORM);
  EXPECT_EQ(Qv::kyedSSDel(entity, set), kNothingSelected) << "a new set is empty";
  Qv::kyedSSAdd(entity, set, set);
  // The second add leaves the entity in the set twice. Deleting takes one of them away, which
  // leaves the length at 1.
  Qv::kyedSSAdd(entity, set, set);
  EXPECT_EQ(Qv::kyedSSDel(entity, set), RTNORM);
  Qv::kyedSSLength(set, &length);
  EXPECT_EQ(length, 1);
  EXPECT_EQ(Qv::kyedSSName(set, 0, member), RTNORM);
  EXPECT_TRUE(member[0] == entity[0] && member[1] == entity[1]);
  EXPECT_EQ(Qv::kyedSSName(set, 1, member), kNoSuchMember);
  EXPECT_EQ(Qv::kyedSSName(set, -1, member), kNoSuchMember);

  EXPECT_EQ(Qv::kyedSSFree(set), RTNORM);
  // This set is made after the first was freed, so the old name must not lead to the new set even
  // if its place is used again.
  Qv::kyedSSAdd(nullptr, nullptr, other);
  const int32_t invented[][2] = {{set[0], set[1]}, {0, 0}, {-1, 1}, {INT32_MAX, 1}};
  for (const auto& name : invented) EXPECT_EQ(Qv::kyedSSLength(name, &length), kNoSuchMember);
  Qv::kyedSSFree(other);

  KrxDbgSelSet held;
  held.allSelect();
  EXPECT_TRUE(held.member(line));
  // Starting the drawing afresh takes the old line away. The set must not mistake a new entity for
  // it.
  drawing.ReInit();
  EXPECT_FALSE(held.member(addLine({0, 0}, {1, 1})));
  EXPECT_TRUE(held.atItem(0).isNull());
}

}  // namespace
