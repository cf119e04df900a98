/*
 * Compares the order in which lines are displayed with the order they should have, through
 * explosions, undo, saves, merges and sheets. A picture is the list of x values sorted by the
 * depth the display gave them, lowest first. Plan hands out the x values, so that a line can be
 * recognized by its x alone. Tests compare a picture with an earlier one, with a list built by
 * hand, or with order(), which goes by the model space instead of the display.
 */
#include <map>
#include <numeric>
#include <random>

#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"
#include "foundation/configuration.h"
#include "foundation/scoped.h"
#include "platform/temporary_folder.h"
#include "services/undo/undo.h"
#include "support/sheets.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"

// What lies on what. Everything shown is an upright line with an x of its own.

namespace {

using Picture = std::vector<int>;

class Plan : public ShownDrawing {
 public:
  // Drawings that are to be merged start at different values, so their lines can be told apart.
  explicit Plan(int firstX = 0) : next_(firstX) {}

  // The lines from the lowest to the topmost.
  Picture picture() {
    std::vector<std::pair<float, int>> lines;
    for (const ShownUnit& unit : shownUnits(display()))
      lines.emplace_back(unit.parts[0].depth, std::lround(unit.parts[0].vertices[0].x));
    std::sort(lines.begin(), lines.end());
    Picture picture;
    for (const auto& [depth, x] : lines) picture.push_back(x);
    // Sorting puts equal depths in order of x, which could look right by chance, so a shared depth
    // fails by itself.
    const auto clash = std::adjacent_find(lines.begin(), lines.end(),
                                          [](const auto& a, const auto& b) { return a.first == b.first; });
    if (clash != lines.end()) ADD_FAILURE() << clash->second << " and its neighbour share a depth";
    return picture;
  }

  KyDbObjectId line(KyDbObjectId block = {}) {
    const double x = next_++;
    return addLine({x, 0}, {x, 1}, block);
  }
  // A block with lines at 0, 1, 2 ...
  KyDbObjectId block(const char* name, int lines) {
    // These x values are relative to the block and use up none of the plan's own; reference()
    // reserves those.
    const KyDbObjectId id = addBlock(name);
    for (int x = 0; x < lines; ++x) addLine({1.0 * x, 0}, {1.0 * x, 1}, id);
    return id;
  }
  KyDbObjectId reference(KyDbObjectId block, int width) {
    const double x = next_;
    // With next_ at 5 and a width of 2, the lines show at 5 and 6 and the next entity gets 7. The
    // width must cover the whole block.
    next_ += width;
    return addReference(block, {x, 0});
  }
  static void number(KyDbObjectId entity, double order) {
    edit(entity)->entityImp()->SetDrawOrderDouble(order);
  }
  // Answers the pieces.
  Ids explode(KyDbObjectId reference) {
    KyArray<KyDbObjectId> pieces;
    peekAs<KyDbBlockReference>(reference)->explodeInto(drawing.modelSpace(), true, pieces);
    // explodeInto() leaves the reference in place, and its lines would then show twice.
    edit(reference)->erase();
    return {pieces.begin(), pieces.end()};
  }
  // Adds copies of lines, each at an x of its own.
  void addCopies(const Ids& lines) {
    for (KyDbObjectId id : lines) {
      auto* copy = static_cast<KyDbLine*>(peekAs<KyDbLine>(id)->clone());
      const double x = next_++;
      copy->setStartPoint({x, 0, 0});
      copy->setEndPoint({x, 1, 0});
      add(copy);
    }
  }
  // What the picture should be by the order of the entities.
  Picture order() {
    Picture order;
    const auto* space = peekAs<KyDbBlockTableRecord>(drawing.modelSpace())->blockImp();
    for (KyDbObjectId id : space->getOrderDrawEntity()) {
      const auto* reference = peekAs<KyDbBlockReference>(id);
      const double x = reference ? reference->position().x : peekAs<KyDbLine>(id)->startPoint().x;
      // Each reference counts as two lines, at x and x + 1, so this holds only for references to
      // blocks like "pair".
      for (int part = 0; part < (reference ? 2 : 1); ++part) order.push_back(std::lround(x) + part);
    }
    return order;
  }
  // Meant for a new Plan: next_ stays as it was, so a line added afterwards can get the x of one
  // that was read.
  void reopenFrom(KyDbDatabase& other) {
    const TemporaryFolder folder;
    ASSERT_EQ(QvFileOpt::saveAs(&other, folder / "plan.qvweb", nullptr, {}), Kyad::eOk);
    ASSERT_EQ(QvFileOpt::readFile(folder / "plan.qvweb", &drawing), Kyad::eOk);
  }

 private:
  int next_;
};

// Explodes up to 60 references chosen at random, undoing about a quarter of the explosions, and
// expects the same picture after every step. Odd seeds keep the numbers given on adding, even ones
// get numbers that repeat.
TEST(Stacking, StaysThroughExplodesUndoAndSaves) {
  installUndo();
  for (const uint32_t seed : {1U, 2U, 3U, 4U, 5U, 6U}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    Plan plan;
    const KyDbObjectId pair = plan.block("pair", 2), many = plan.block("many", 40),
                       outer = plan.addBlock("outer");
    // Holds 2 + 40 + 2 = 44 lines at 0 to 101, which fits into the width of 110 used below.
    for (const double x : {0.0, 50.0, 100.0}) plan.addReference(x == 50 ? many : pair, {x, 0}, outer);
    Ids references;
    for (int i = 0; i < 60; ++i) {
      plan.line();
      references.push_back(i % 3 ? plan.reference(pair, 2) : plan.reference(outer, 110));
    }
    // As in a drawing that was numbered from 1 again, more than once.
    if (seed % 2 == 0) {
      int count = 0;
      // Seed 2 gives the 120 entities the numbers 1 to 14 over and over, so each is shared by
      // eight or nine of them; seed 4 runs from 9000 to 9027.
      for (KyDbObjectId id : peekAs<KyDbBlockTableRecord>(plan.drawing.modelSpace())->blockImp()->entityIds())
        Plan::number(id, count++ % (seed * 7) + (seed == 4 ? 9000 : 1));
    }
    const Picture before = plan.picture();
    // 60 lines, 40 references to "pair" and 20 to "outer".
    ASSERT_EQ(before.size(), 60 + 40 * 2 + 20 * 44U);
    QvUndo& undo = *plan.drawing.undoController();
    undo.EnableRecordUndo(true);
    for (int step = 0; step < 60 && !references.empty(); ++step) {
      // Each explosion is a command of its own, so that UndoCmd() takes back just this one.
      undo.InCmdFlag("explode", 0);
      const size_t which = random() % references.size();
      const Ids pieces = plan.explode(references[which]);
      ASSERT_EQ(plan.picture(), before) << step;
      if (random() % 4 == 0) {
        undo.UndoCmd();
        ASSERT_EQ(plan.picture(), before) << "after undo at " << step;
        // The reference is back in the drawing and stays in the list for later steps.
        continue;
      }
      references.erase(references.begin() + static_cast<std::ptrdiff_t>(which));
      for (KyDbObjectId id : pieces) {
        // Exploding "outer" yields references again, which can be exploded in their turn.
        if (peekAs<KyDbBlockReference>(id)) references.push_back(id);
      }
    }
    Plan once, twice;
    once.reopenFrom(plan.drawing);
    EXPECT_EQ(once.picture(), before);
    // Starts from what the first trip read, so a loss that shows only on the second save is found
    // too.
    twice.reopenFrom(once.drawing);
    EXPECT_EQ(twice.picture(), before);
  }
}

// Here numbers are so high that files tell only a few between two whole ones, and a display has room for only
// a few entities between two others.
TEST(Stacking, TakesInWhatComesBetweenOthers) {
  Plan plan;
  // Entities added later are numbered on from here.
  Plan::number(plan.line(), 200000);
  for (int i = 0; i < 3000; ++i) plan.line();
  const KyDbObjectId source = plan.line(), reference = plan.reference(plan.block("pair", 2), 2);
  for (int i = 0; i < 3000; ++i) plan.line();
  ASSERT_EQ(plan.picture(), plan.order());
  for (int step = 0; step < 60; ++step) {
    plan.addCopies({source, source, source});
    // The pieces of the second time lie below those of the first.
    KyArray<KyDbObjectId> pieces;
    // The reference stays, so every step can explode it anew. With three copies of source and two
    // of the pieces, 300 lines are squeezed in over the 60 steps.
    peekAs<KyDbBlockReference>(reference)->explodeInto(plan.drawing.modelSpace(), true, pieces);
    plan.addCopies({pieces.begin(), pieces.end()});
    // The pieces lie at the same x as the reference's own lines, so only their copies may stay in
    // the picture.
    for (KyDbObjectId piece : pieces) Plan::edit(piece)->erase();
    ASSERT_EQ(plan.picture(), plan.order()) << step;
  }
  Plan reopened;
  reopened.reopenFrom(plan.drawing);
  EXPECT_EQ(reopened.picture(), plan.order());
  EXPECT_EQ(plan.picture(), plan.order()) << "saving changes nothing";
}

// Else each explosion would take longer than the one before.
TEST(Stacking, PiecesSeldomMakeRoomForOthers) {
  Plan plan;
  // The number of each piece as it was after the last explosion.
  std::map<KyDbObjectId, double> numbers;
  size_t moves = 0;
  const auto explode = [&](KyDbObjectId reference) {
    KyArray<KyDbObjectId> pieces;
    peekAs<KyDbBlockReference>(reference)->explodeInto(plan.drawing.modelSpace(), true, pieces);
    const auto numberOf = [](KyDbObjectId id) {
      return peekAs<KyDbEntity>(id)->entityImp()->DrawOrderDouble();
    };
    for (auto& [id, number] : numbers) {
      // Stores the present number and compares it with the one before, so moves counts the earlier
      // pieces that this explosion renumbered.
      const double before = std::exchange(number, numberOf(id));
      moves += number != before;
    }
    // Added after the comparison, so new pieces don't count as moved.
    for (KyDbObjectId id : pieces) numbers[id] = numberOf(id);
    return Ids(pieces.begin(), pieces.end());
  };
  KyDbObjectId block = plan.block("pair", 2);
  const KyDbObjectId stamp = plan.reference(block, 2);
  for (int i = 0; i < 1000; ++i) explode(stamp);
  // 2000 pieces allow fewer than 40,000 moves. Renumbering all earlier pieces each time would make
  // 2 * (0 + 1 + ... + 999) = 999,000.
  EXPECT_LT(moves, 20 * numbers.size()) << "in the same place";

  numbers.clear();
  moves = 0;
  // Each block holds two references to the one before and is named after the number of lines in
  // it. They overlap, which doesn't matter, as no picture is taken here.
  for (const char* name : {"4", "8", "16", "32", "64", "128", "256", "512", "1024"}) {
    const KyDbObjectId outer = plan.addBlock(name);
    for (const double x : {0.0, 1.0}) plan.addReference(block, {x, 0}, outer);
    block = outer;
  }
  Ids nests{plan.reference(block, 2)};
  // Goes by index because the list grows under the loop. It explodes 1 + 2 + 4 + ... + 512 = 1023
  // references until only lines are left.
  for (size_t i = 0; i < nests.size(); ++i) {
    if (!peekAs<KyDbBlockReference>(nests[i])) continue;
    const Ids pieces = explode(nests[i]);
    nests.insert(nests.end(), pieces.begin(), pieces.end());
  }
  EXPECT_EQ(moves, 0) << "in a nest of blocks";
}

// Whoever sends something to the back may give it a negative number, and 0 is none.
TEST(Stacking, PiecesBelowZeroStayThere) {
  Plan plan;
  const KyDbObjectId reference = plan.reference(plan.block("single", 1), 1);
  Plan::number(plan.line(), 1);
  Plan::number(reference, -1);
  plan.explode(reference);
  Plan reopened;
  reopened.reopenFrom(plan.drawing);
  // The piece lies at the reference's x, 0, and the line at 1.
  EXPECT_EQ(reopened.picture(), (Picture{0, 1}));
}

TEST(Stacking, WhatComesBackBelowAllHasADepthOfItsOwn) {
  Plan plan;
  const Ids lines{plan.line(), plan.line(), plan.line(), plan.line()};
  for (int i = 0; i < 3; ++i) Plan::edit(lines[i])->erase();
  // Has the display drawn while three lines are missing, so that it must find depths for them
  // afterwards.
  EXPECT_EQ(plan.picture(), Picture{3});
  // From the third line down to the first, each returns below everything that is shown.
  for (int i : {2, 1, 0}) {
    Plan::edit(lines[i])->erase(false);
    EXPECT_EQ(plan.picture(), plan.order());
  }
}

TEST(Stacking, WhatIsMergedLiesAboveWhatWasThere) {
  Plan plan, other(1000);
  for (int i = 0; i < 30; ++i) plan.line();
  const KyDbObjectId block = other.block("B", 3);
  // Gives the numbers 1 to 5 to four entities each, with lines and references mixed.
  for (int i = 0; i < 20; ++i) Plan::number(i % 2 ? other.line() : other.reference(block, 3), i % 5 + 1);
  // Equal numbers inside the block, too.
  for (KyDbObjectId id : peekAs<KyDbBlockTableRecord>(block)->blockImp()->entityIds()) Plan::number(id, 7);
  Picture all = plan.picture();
  const Picture merged = other.picture();
  all.insert(all.end(), merged.begin(), merged.end());
  ASSERT_EQ(plan.drawing.Marge(&other.drawing), Kyad::eOk);
  EXPECT_EQ(plan.picture(), all);
  const KyDbObjectId last = plan.line();
  EXPECT_EQ(plan.picture().back(), 30) << "what comes last lies on top";
  Plan::edit(last)->erase();
  ASSERT_EQ(plan.drawing.Marge(&other.drawing), Kyad::eOk);
  // The line was last before the second merge, so it belongs between the two merged lots.
  Plan::edit(last)->erase(false);
  all.push_back(30);
  all.insert(all.end(), merged.begin(), merged.end());
  EXPECT_EQ(plan.picture(), all) << "what comes back doesn't hide what was merged since";

  Plan written, inserted;
  KyDbDatabase* target = &written.drawing;
  const auto* space = peekAs<KyDbBlockTableRecord>(other.drawing.modelSpace());
  KyArray<KyDbObjectId> ids;
  for (KyDbObjectId id : space->blockImp()->entityIds()) ids.append(id);
  // Copies the entities into another drawing, where they have to keep their order although many
  // numbers are equal.
  ASSERT_EQ(other.drawing.wblock(target, ids, {}, false), Kyad::eOk);
  EXPECT_EQ(written.picture(), merged);
  KyDbObjectId whole;
  ASSERT_EQ(inserted.drawing.insert(whole, "whole", &other.drawing, false), Kyad::eOk);
  // One reference shows the whole drawing as a block, so here the order inside the block is what
  // counts.
  inserted.addReference(whole);
  EXPECT_EQ(inserted.picture(), merged);
}

TEST(Stacking, WhatCompletesABlockLiesAsInTheSource) {
  Plan plan, other;
  const KyDbObjectId block = other.block("B", 6), reference = other.reference(block, 6);
  const KyDbObjectId layers[] = {other.addLayer("text"), other.addLayer("walls")};
  // Lines at 0, 2 and 4 get the layer "text", those at 1, 3 and 5 "walls".
  for (KyDbObjectId id : peekAs<KyDbBlockTableRecord>(block)->blockImp()->entityIds())
    Plan::edit(id)->setLayer(layers[std::lround(peekAs<KyDbLine>(id)->startPoint().x) % 2]);
  Plan::edit(reference)->setLayer(layers[0]);
  const std::vector<QvStringA> text{"text"};
  // Takes only what is on "text": the reference and half of its block.
  ASSERT_EQ(plan.drawing.Marge(&other.drawing, nullptr, &text), Kyad::eOk);
  EXPECT_EQ(plan.picture(), (Picture{0, 2, 4}));
  const KyDbObjectId merged =
      peekAs<KyDbBlockTableRecord>(plan.drawing.modelSpace())->blockImp()->entityIds()[0];
  // Brings the other three lines into the block and adds a second reference. The first one is
  // erased below, as it would show the same lines again.
  ASSERT_EQ(plan.drawing.Marge(&other.drawing), Kyad::eOk);
  Plan::edit(merged)->erase();
  EXPECT_EQ(plan.picture(), other.picture());
}

// Old drawings have numbers beyond what a display can tell apart, and large ones have more entities.
TEST(Stacking, HoldsForAnyNumberOfEntities) {
  const Scoped<int32_t> growing(QvInIData::Instance()->draw_order_mode, 1);
  Plan plan;
  const KyDbObjectId plot = plan.block("plot", 3000);
  for (int i = 0; i < 15000; ++i) plan.line();
  plan.reference(plot, 3000);
  for (int i = 0; i < 15000; ++i) plan.line();
  // 15,000 lines, 3000 in the block and 15,000 more, each at the x that equals its place in the
  // order.
  Picture all(33000);
  std::iota(all.begin(), all.end(), 0);
  EXPECT_EQ(plan.picture(), all);
  // The comma adds the line and then yields the x it got.
  for (int i = 0; i < 10; ++i) all.push_back((plan.line(), 33000 + i));
  EXPECT_EQ(plan.picture(), all) << "drawn by themselves";

  Plan old;
  for (int x = 0; x < 480; ++x) {
    auto* line = new KyDbLine(KyGePoint2d(x, 0), KyGePoint2d(x, 1));
    line->SetDrawOrder(500000 + x);
    old.add(line);
  }
  // Adding the lines has marked the drawing as changed; cleared here, the mark shows whether
  // looking sets it again.
  old.drawing.setModifyed(false);
  all.resize(480);
  EXPECT_EQ(old.picture(), all);
  Qv::Regen();
  EXPECT_EQ(old.picture(), all);
  EXPECT_FALSE(old.drawing.isModifyed());
  const KyDbObjectId last = old.line();
  // One more than 500479, the highest number given above. Numbers changed for the display would
  // show up here.
  EXPECT_EQ(peekAs<KyDbEntity>(last)->DrawOrder(), 500480) << "looking gives nobody a new number";
}

TEST(Stacking, HoldsInSheetsAndTheirViewports) {
  Plan plan;
  const KyDbObjectId block = plan.block("B", 12);
  const Sheet sheet = addSheet(plan.drawing, "S");
  for (int i = 0; i < 5; ++i) plan.line();
  plan.reference(block, 12);
  for (int i = 0; i < 5; ++i) plan.line();
  const Picture model = plan.picture();
  plan.addLine({500, 0}, {500, 1}, sheet.block);
  // The view's middle lies at the same x as the viewport's and the scale is 1, so the model's
  // lines at 0 to 21 keep their x in the sheet.
  plan.add(newViewport({11, 0}, 100, {11, 0}, 1), sheet.block);
  plan.addReference(block, {510, 0}, sheet.block);
  const KyDbObjectId last = plan.addLine({530, 0}, {530, 1}, sheet.block);
  plan.variables().SetCurLayoutId(sheet.layout);
  Picture all{500};
  // All that the viewport shows lies at the viewport's own place, between the line at 500 and the
  // reference at 510.
  all.insert(all.end(), model.begin(), model.end());
  for (int x = 510; x < 522; ++x) all.push_back(x);
  all.push_back(530);
  EXPECT_EQ(plan.picture(), all);
  // Only this line changes, and it has to come back at the top.
  Plan::edit(last)->setColorIndex(1);
  EXPECT_EQ(plan.picture(), all) << "drawn anew by itself";
}

}  // namespace
