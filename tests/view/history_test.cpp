/*
 * Builds drawings from a seed, changes them by random steps and compares long lists of answers
 * about them. History owns a drawing and the random numbers, and each call of step makes one
 * change, undo or redo. Survey asks a document for selections, extents and exploded pieces and
 * writes every answer as a string. One test compares a history that was looked at with a fresh
 * replay of the same seed; the other compares a drawing with its saved and reopened self. Both
 * rely on the seed alone deciding the steps.
 */
#include <random>
#include <set>

#include "database/drawing/guards.h"
#include "database/objects/dictionary.h"
#include "database/tables/dimension_style.h"
#include "database/tables/live_entities.h"
#include "database/tables/text_style_record.h"
#include "dimension/kinds/angular.h"
#include "dimension/kinds/linear.h"
#include "dimension/kinds/radial.h"
#include "dimension/layout/block_ownership.h"
#include "entities/curves/circle.h"
#include "entities/figures/point.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "files/facade/engine.h"
#include "platform/temporary_folder.h"
#include "services/undo/undo.h"
#include "services/zoom.h"
#include "support/sheets.h"
#include "support/shown_drawing.h"

// Two drawings go through the same steps. One is looked at in between, and nobody may be able to tell. Nor
// may anybody tell a drawing from itself, saved and opened again.

namespace {

// All that scripts can ask about a drawing, in the view that it has.
class Survey {
 public:
  using Name = std::string (*)(KyDbObjectId);
  // The naming function must give matching entities the same name in both drawings that are
  // compared, and that depends on the test: placeOf serves a replay, handleOf a reopened file.
  Survey(QvDocArx& document, Name nameOf) : document_(document), nameOf_(nameOf) {}

  std::vector<std::string> answers() {
    KyDbDatabase& drawing = *document_.DataBase();
    QvDabebaseSystemVariable& variables = *drawing.GetInteriorData()->SysVar();
    const KyDbObjectId current = drawing.currentLayoutId();
    for (const char* name : {"Model", "Sheet", "Plain"}) {
      KyDbObjectId layout;
      peekAs<KyDbDictionary>(drawing.layoutDictionaryId())->getAt(name, layout);
      // The layout is made current before the questions, as selections are answered for what is
      // shown. Model space is exploded under each of the three layouts, so an explode that leans
      // on the current one is noticed.
      variables.SetCurLayoutId(layout);
      byPlace();
      pieces(drawing.modelSpace());
      boxes(drawing.currentSpaceId());
    }
    // The layout that was current comes back, since the survey must leave the drawing as it was
    // for the steps that follow.
    variables.SetCurLayoutId(current);
    for (const char* name : {"P", "Q", "R"}) {
      KyDbObjectId block;
      peekAs<KyDbBlockTable>(drawing.blockTableId())->getAt(name, block);
      // changeSomethingElse can erase P, Q or R, and there is nothing to ask of an erased block.
      if (block.isObjectEraseSataus()) continue;
      boxes(block);
      pieces(block);
    }
    return std::move(answers_);
  }

  void byPlace() {
    // With 17 values of x and 8 of y this makes 136 crossings and 51 other selections for a
    // layout. The entities start between -10 and 40, so the probes reach past them on all sides.
    for (double x = -40; x < 80; x += 7.3) {
      for (double y = -40; y < 80; y += 17.1)
        note("crossing", x, y, [&](KrxDbgSelSet& set) { set.crossingSelect({x, y, 0}, {x + 3, y + 3, 0}); });
      note("window", x, 0, [&](KrxDbgSelSet& set) { set.windowSelect({x, -50, 0}, {x + 60, 90, 0}); });
      note("fence", x, 0, [&](KrxDbgSelSet& set) { set.fenceSelect({{x, -90, 0}, {x + 5, 90, 0}}); });
      note("point", x, 0, [&](KrxDbgSelSet& set) { set.pointSelect({x, x / 2, 0}); });
    }
  }
  void boxes(KyDbObjectId space) {
    const auto& block = *peekAs<KyDbBlockTableRecord>(space);
    KyDbExtents box;
    const bool isMeasured = block.getGeomExtents(box) == Kyad::eOk;
    answers_.push_back(isMeasured
                           ? QvStringA::format("%.6f,%.6f all", box.minPoint().x, box.maxPoint().y).bytes()
                           : "nothing");
    sorted([&] {
      for (const KyDbEntity& entity : QvLiveEntities(&block))
        answers_.push_back(nameOf_(entity.objectId()) + ": " + boxOf(entity));
    });
  }
  void pieces(KyDbObjectId space) {
    // Both tests have two documents alive at this point, so the one that is asked has to be made
    // the active one first.
    Qv::SetActiveDoc(&document_);
    sorted([&] {
      for (const KyDbEntity& entity : QvLiveEntities(peekAs<KyDbBlockTableRecord>(space))) {
        QvNewEntities made;
        entity.explode(made);
        for (void* each : made) {
          // explode hands over new entities that belong to no drawing; the pointer deletes each
          // one after its answer is written.
          const std::unique_ptr<KyDbEntity> piece(static_cast<KyDbEntity*>(each));
          const auto* text = KyDbMText::cast(piece.get());
          answers_.push_back(nameOf_(entity.objectId()) + " has " + piece->isA()->name() + ' ' +
                             boxOf(*piece) + (text ? text->contents() : ""));
        }
      }
    });
  }

 private:
  static std::string boxOf(const KyDbEntity& entity) {
    KyDbExtents box;
    // A failure is an answer too, so an entity that can be measured in only one of the drawings
    // shows up as a difference.
    if (entity.getGeomExtents(box, false) != Kyad::eOk) return "nowhere";
    const KyGePoint3d min = box.minPoint(), max = box.maxPoint();
    return QvStringA::format("%.6f,%.6f %.6f,%.6f", min.x, min.y, max.x, max.y).bytes();
  }
  template <class Select>
  void note(const char* kind, double x, double y, Select select) {
    Qv::SetActiveDoc(&document_);
    KrxDbgSelSet set;
    select(set);
    // The set puts the names in order and drops repeats, so only what was selected counts, not the
    // order in which it was found.
    std::set<std::string> names;
    set.forEach([&](KyDbObjectId id) { names.insert(nameOf_(id)); });
    std::string& answer = answers_.emplace_back(QvStringA::format("%s %g,%g:", kind, x, y).bytes());
    for (const std::string& name : names) answer += ' ' + name;
  }
  // The order of a block turns round with each saving.
  template <class Ask>
  void sorted(Ask ask) {
    // An index is kept and not an iterator, because ask appends to the vector and may move its
    // contents. Only the answers added by ask are sorted; those before them keep their places.
    const auto before = static_cast<std::ptrdiff_t>(answers_.size());
    ask();
    std::sort(answers_.begin() + before, answers_.end());
  }

  QvDocArx& document_;
  const Name nameOf_;
  std::vector<std::string> answers_;
};

// By its place in the block: looking takes handles.
std::string placeOf(KyDbObjectId id) {
  const auto& block = *peekAs<KyDbBlockTableRecord>(id.peek()->ownerId());
  // Counted from the end: of five entities the last is 1 and the first is 5. The class name is
  // added, so that a different kind of entity in the same place is noticed.
  const Ids all = block.blockImp()->entityIds();
  return std::to_string(all.end() - std::ranges::find(all, id)) + id.peek()->isA()->name();
}
std::string handleOf(KyDbObjectId id) {
  // Handles are stored with the drawing, while the place in the block changes with saving, so this
  // is the name to use across a file.
  return id.peek()->imp()->handle().getString().bytes() + id.peek()->isA()->name();
}

// The steps are those that the seed leads to.
class History : public ShownDrawing {
 public:
  explicit History(uint32_t seed, bool zooms = true) : random_(seed), zooms_(zooms) {
    drawing.undoController()->EnableRecordUndo(true);
    layers_ = {drawing.zeroLayerId(), addLayer("A"), addLayer("B")};
    // The first linetype is a null id. changeSomethingElse picks entries 1 and 2, so "dashed" and
    // "long" have to stay there.
    linetypes_ = {
        {}, addLinetype("dashed", {3, -6}), addLinetype("long", {9, -5}), addLinetype("fine", {0.3, -0.2})};
    KyDbObjectId byLayer;
    peekAs<KyDbLinetypeTable>(drawing.linetypeTableId())->getAt("ByLayer", byLayer);
    linetypes_.push_back(byLayer);
    blocks_ = {addBlock("P"), addBlock("Q"), addBlock("R")};
    textStyles_ = {drawing.textstyle(), addNamed<KyDbTextStyleTableRecord>("S")};
    dimensionStyles_ = {drawing.dimstyle(), addNamed<KyDbDimStyleTableRecord>("T")};
    edit<KyDbDimStyleTableRecord>(dimensionStyles_[1])->setDimtxsty(textStyles_[1]);
    add(newViewport({15, 15}, 60, {15, 15}, 0.8), sheet_.block);
    // No block is erased yet, so all fourteen calls add an entity. oneOf(entities_) relies on
    // that, and the list never shrinks later.
    for (int count = 0; count < 14; ++count) addAnything();
    // Without this, an undo among the first steps could take back the entities that the history
    // starts with.
    drawing.undoController()->Clear();
  }

  void step() {
    QvUndo& undo = *drawing.undoController();
    // Of 24 numbers one undoes, one redoes, 2 to 5 add, 6 to 12 change an entity, 13 to 16 a table
    // record or variable, 17 to 19 a style, 20 to 22 the view, and 23 brings in a drawing. Undo
    // and redo return before a new command is marked.
    const uint32_t kind = random_() % 24;
    if (kind == 0) return undo.UndoCmd();
    if (kind == 1) return undo.RedoCmd();
    undo.InCmdFlag("step", 0);
    if (kind < 6) return addAnything();
    if (kind < 13) return changeEntity();
    if (kind < 17) return changeSomethingElse();
    if (kind < 20) return changeStyle();
    if (kind < 23) return changeView();
    bringAnotherDrawing();
  }

  // Selects, measures and explodes, and throws all of it away.
  void look(uint32_t kind) {
    // Nothing in here may draw from random_, or the next steps would differ from those of the
    // replay. The kinds of looking mix: step 21 does all three, step 35 only explodes, and step 5
    // does nothing.
    Survey survey(document, placeOf);
    if (kind % 5 != 0) at({0, 0});
    if (kind % 3 == 0) survey.boxes(drawing.modelSpace());
    if (kind % 7 == 0) survey.pieces(drawing.modelSpace());
  }

 private:
  bool flip() { return random_() % 2; }
  double number(double largest) { return std::uniform_real_distribution(0.0, largest)(random_); }
  KyGePoint2d place() {
    // Both coordinates lie between -10 and 40.
    const double x = number(50);
    return {x - 10, number(50) - 10};
  }
  // The list must not be empty, as the remainder by its size is taken. The id is returned by
  // value, so a temporary list will do.
  KyDbObjectId oneOf(const Ids& ids) { return ids[random_() % ids.size()]; }

  KyDbEntity* newEntity() {
    const KyGePoint2d a = place(), b = place(), c = place();
    switch (random_() % 12) {
      case 0:
        // The 1 keeps the radius from being zero, even where b and c coincide.
        return new KyDbCircle(a, 1 + b.distanceTo(c) / 4);
      case 1:
        return newPolyline({a, b, c}, flip() ? 2 : 0);
      case 2:
        return new KyDbPoint(a);
      case 3:
        return new KyDbLine(a, b);
      case 4:
        return new KyDbAlignedDimension(a.Point3d(), b.Point3d(), c.Point3d());
      case 5:
        return new KyDbRotatedDimension(0, a.Point3d(), b.Point3d(), c.Point3d());
      case 6:
        return new KyDbRadialDimension(a.Point3d(), b.Point3d(), 1);
      case 7:
        return new KyDb3PointAngularDimension(a.Point3d(), b.Point3d(), c.Point3d(), place().Point3d());
      case 8: {
        auto* text = new KyDbText;
        text->setPosition(a.Point3d());
        text->setHeight(3);
        text->setTextString("Ab c");
        text->setTextStyle(oneOf(textStyles_));
        return text;
      }
      case 9: {
        auto* text = new KyDbMText;
        text->setLocation(a.Point3d());
        text->setTextHeight(2);
        text->setWidth(flip() ? 12 : 0);
        text->setContents("One two {\\H2x;three}");
        text->setTextStyle(oneOf(textStyles_));
        return text;
      }
      default:
        // Two numbers in twelve end here. The block and the owner are drawn independently, so a
        // reference to P may be meant for P itself, or P and Q may refer to each other.
        return new KyDbBlockReference(a, oneOf(blocks_));
    }
  }

  void addAnything() {
    const KyDbObjectId owner = flip() ? oneOf(blocks_) : drawing.modelSpace();
    // Leaving early uses fewer random numbers. Two histories therefore stay in step only while
    // they agree on which blocks are erased, and a difference there spreads to all later steps.
    if (owner.isObjectEraseSataus()) return;
    const auto entity = edit(entities_.emplace_back(add(newEntity(), owner)));
    entity->setLayer(oneOf(layers_));
    entity->setLinetype(oneOf(linetypes_));
    if (auto* dimension = KyDbDimension::cast(entity.object()))
      dimension->setDimensionStyle(flip() ? oneOf(dimensionStyles_) : drawing.dimstyle());
  }

  void changeEntity() {
    // Everything is drawn before the first return, so these numbers are used up whether or not the
    // entity can be changed.
    const KyDbObjectId id = oneOf(entities_);
    const uint32_t kind = random_() % 10;
    const KyGePoint2d a = place(), b = place();
    const bool on = flip();
    if (!id.isValid()) return;
    if (KyDbDimension::cast(id.peek()) && kind > 5) return changeDimension(id, kind, a);
    if (kind == 0 && KyDbBlockReference::cast(id.peek())) clip(id, {a, b}, on);
    // With on false this brings an erased entity back, which is why erased ids stay in the list.
    if (kind == 1) edit(id)->erase(on);
    if (kind == 2) edit(id)->setVisibility(on ? KyDb::kVisible : KyDb::kInvisible);
    if (kind == 3) edit(id)->setLayer(oneOf(layers_));
    if (kind == 4) edit(id)->setLinetype(oneOf(linetypes_));
    if (kind == 5) edit(id)->transformBy(KyGeMatrix3d::translation((a - b) / 3));
    if (kind == 6) {
      // This kind changes the entity without edit(id), while the guard lives, to see that such a
      // change is noticed as well.
      const QvIdListDirectWriteObject unannounced(id);
      peekAs<KyDbEntity>(id)->transformBy(KyGeMatrix3d::rotation(1, KyGeVector3d::kZAxis));
    }
    if (kind == 7 && on) edit(id).release()->clear();
    if (kind == 8) edit(id)->transformBy(KyGeMatrix3d::scaling(on ? 2 : 0.5, a.Point3d()));
    if (kind == 9) breakUp(id);
  }

  void changeDimension(KyDbObjectId id, uint32_t kind, const KyGePoint2d& to) {
    const auto dimension = edit<KyDbDimension>(id);
    if (kind == 6) dimension->moveGripPointsAt({0}, to.Point3d().asVector());
    // As x lies between -10 and 40, the condition holds three times in five.
    if (kind == 7) dimension->setDimensionText(to.x > 10 ? "<> long" : "");
    if (kind == 8) dimension->setDimensionStyle(oneOf(dimensionStyles_));
    if (kind == 9) dimension->recomputeDimBlock(to.x > 10);
  }

  // For good.
  void breakUp(KyDbObjectId id) {
    const KyDbObjectId owner = id.peek()->ownerId();
    QvNewEntities pieces;
    // This has to come before explode: pieces made earlier would have no owner to go to.
    if (id.isObjectEraseSataus() || owner.isObjectEraseSataus()) return;
    peekAs<KyDbEntity>(id)->explode(pieces);
    for (void* piece : pieces) entities_.push_back(add(static_cast<KyDbEntity*>(piece), owner));
    // The whole goes only if it left pieces; otherwise an entity that cannot be exploded would
    // just vanish.
    if (!pieces.isEmpty()) edit(id)->erase();
  }

  void changeSomethingElse() {
    const uint32_t kind = random_() % 10;
    const KyDbObjectId layer = oneOf(layers_), linetype = linetypes_[1 + flip()], block = oneOf(blocks_);
    const bool on = flip();
    if (kind == 0) edit<KyDbLayerTableRecord>(layer)->setIsOff(on);
    if (kind == 1) edit<KyDbLayerTableRecord>(layer)->setIsFrozen(on);
    if (kind == 2) edit<KyDbLayerTableRecord>(layer)->setLinetypeObjectId(linetype);
    // The second entry of the pattern is its gap, which is negative. It ends up between -1 and -10
    // and never becomes zero.
    if (kind == 3) edit<KyDbLinetypeTableRecord>(linetype)->setDashLengthAt(1, -1 - number(9));
    if (kind == 4) edit<KyDbBlockTableRecord>(block)->setOrigin(place());
    // The block is erased one time in four and otherwise brought back or left alone. The second
    // flip is drawn only if the first was true.
    if (kind == 5) edit<KyDbBlockTableRecord>(block)->erase(on && flip());
    if (kind == 6) drawing.setLtscale(on ? 1 : 3);
    if (kind == 7) variables().SetSysVar("PDMODE", on ? 2 : 35);
    if (kind == 8) variables().SetSysVar("PDSIZE", on ? number(9) : 0);
    if (kind == 9) variables().SetSysVar("XCLIPFRAME", int32_t{on});
  }

  void changeStyle() {
    const auto text = edit<KyDbTextStyleTableRecord>(oneOf(textStyles_));
    const auto dimension = edit<KyDbDimStyleTableRecord>(oneOf(dimensionStyles_));
    const uint32_t kind = random_() % 6;
    if (kind == 0) text->setXScale(0.5 + number(2));
    if (kind == 1) text->setObliquingAngle(number(0.5));
    if (kind == 2) dimension->setDimscale(1 + number(20));
    // Cutting off the fraction gives 0, 1, 2 or 3.
    if (kind == 3) dimension->setDimtad(static_cast<int>(number(4)));
    if (kind == 4) dimension->setDimatfit(static_cast<int>(number(4)));
    if (kind == 5) drawing.setDimstyle(oneOf(dimensionStyles_));
  }

  void changeView() {
    const uint32_t kind = random_() % 7;
    // The exponent is random and not the size, so every scale from 10 to 1,000,000 gets its share.
    // It is drawn even if zooms are off, so a seed leads to the same other steps either way.
    const double size = std::pow(10, 1 + number(5));
    const bool on = flip();
    if (kind == 0 && zooms_) Qv::ZoomW(-size, -size, 0, size, size, 0, document.KyApDoc());
    if (kind == 1 && zooms_) Qv::ZoomScale(100 / size, document.KyApDoc());
    if (kind == 2) edit<KyDbLayout>(sheet_.layout)->setPSLTSCALE(on);
    // The guard lives only for this statement: what it prepares for saving is done and ended at
    // once, without a file being written.
    if (kind == 3) const QvDim::ReadyForSaving saved(drawing);
    if (kind >= 4)
      variables().SetCurLayoutId(oneOf({sheet_.layout, plainSheet_.layout, drawing.modelSpaceLayoutId()}));
  }

  void bringAnotherDrawing() {
    KyDbDatabase other;
    const KyGePoint2d a = place(), b = place();
    {
      // The inner braces close the line before its drawing is merged or inserted.
      const KyDbObjectPointerBase<KyDbEntity> line(new KyDbLine(a, b));
      edit<KyDbBlockTableRecord>(other.modelSpace())->appendAcDbEntity(line.object());
    }
    KyDbObjectId block;
    // The other drawing ends with this method, so nothing brought over may still depend on it. The
    // new entities do not enter entities_, so later steps do not pick them directly. The name P is
    // one that the history already uses for a block.
    flip() ? drawing.Marge(&other) : drawing.insert(block, "P", &other, true);
  }

  std::mt19937 random_;
  const bool zooms_;
  // Members are built before the constructor's body, so the sheets exist before undo is recorded
  // and before the viewport is put on the first one.
  const Sheet sheet_ = addSheet(drawing, "Sheet"), plainSheet_ = addSheet(drawing, "Plain");
  Ids entities_, layers_, linetypes_, blocks_, textStyles_, dimensionStyles_;
};

void expectSame(const std::vector<std::string>& answers, const std::vector<std::string>& expected) {
  // The common part is compared first, so a failure names the first answer that differs and not
  // merely a different count. An ASSERT leaves only this function, which is why the callers ask
  // HasFatalFailure.
  for (size_t i = 0; i < std::min(answers.size(), expected.size()); ++i)
    ASSERT_EQ(answers[i], expected[i]) << i;
  ASSERT_EQ(answers.size(), expected.size());
}

struct Histories : testing::Test {
  static void SetUpTestSuite() { initDrawEngine(); }
  static void TearDownTestSuite() { uninitDrawEngine(); }
};

TEST_F(Histories, LookingChangesNothing) {
  for (uint32_t seed = 1; seed <= 12; ++seed) {
    History asked(seed);
    for (uint32_t steps = 1; steps <= 120; ++steps) {
      asked.step();
      asked.look(steps);
      if (steps % 20 != 0) continue;
      SCOPED_TRACE(testing::Message() << "seed " << seed << " after " << steps);
      // The replay starts from the seed for each check, because surveying one is itself a look.
      // For one seed that makes 20 + 40 + ... + 120 = 420 steps.
      History undisturbed(seed);
      for (uint32_t step = 0; step < steps; ++step) undisturbed.step();
      expectSame(Survey(asked.document, placeOf).answers(), Survey(undisturbed.document, placeOf).answers());
      if (HasFatalFailure()) return;
    }
  }
}

TEST_F(Histories, SavingAndOpeningChangesNothing) {
  const TemporaryFolder folder;
  QvOcxObject* second = createDrawView(1700, 1200);
  for (uint32_t seed = 1; seed <= 40; ++seed) {
    SCOPED_TRACE(testing::Message() << "seed " << seed);
    History history(seed, false);
    // The seeds give histories of 3 to 120 steps, and the even ones are also looked at on the way.
    for (uint32_t step = 0; step < seed * 3; ++step) {
      history.step();
      if (seed % 2 == 0) history.look(step);
    }
    // Asked before the file is written, so anything that saving does to the drawing in memory
    // shows up as a difference as well.
    const std::vector<std::string> before = Survey(history.document, handleOf).answers();
    ASSERT_EQ(history.drawing.writeQvFile(folder / "same.qvweb"), Kyad::eOk);
    ASSERT_TRUE(QvDraw::ReadFile(folder / "same.qvweb", second));
    expectSame(Survey(second->document(), handleOf).answers(), before);
    if (HasFatalFailure()) return;
  }
}

}  // namespace
