/*
 * Checks that entities of a module's classes look the same, and survive being saved, where the
 * module is missing. Nothing is unloaded for this: the saved bytes get "Lost" for "Test" in the
 * class names, which then match no registered class, and the reverse brings the module back.
 * Opened takes such a body, reads it as a file in memory, and gives the picture and a freshly
 * saved body, which can go into the next Opened.
 */
#include <gtest/gtest.h>

#include <set>

#include "database/ids/handle_table.h"
#include "database/objects/with_fields.h"
#include "database/runtime/class_list.h"
#include "display/world/world_draw.h"
#include "entities/curves/circle.h"
#include "entities/extensions/proxy_entity.h"
#include "files/drawings.h"
#include "files/records/index.h"
#include "files/single/drawing_reader.h"
#include "support/display_picture.h"
#include "support/shown_drawing.h"

// Entities of a module's classes, in an engine that has the module and in one that lacks it.

namespace {

template <class T>
void registerClass(const char* name, const char* parent) {
  // There is one static for each T, so the first fixture registers the class and the fixtures of
  // later tests leave it alone.
  [[maybe_unused]] static const KyRxClass* const registered =
      Qv::newKyRxClass(name, parent, &createRxObject<T>, "", "", false, 1);
}

// A circle in the entity's own look. As in a real module, the pieces have none.
class TestMarker : public KyDbCurve {
 public:
  KY_RUNTIME_CLASS(TestMarker)
  bool worldDraw(KyGiWorldDraw* draw) override {
    return draw->geometry().circle(center_, 2, KyGeVector3d::kZAxis);
  }
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override {
    center_.transformBy(transform);
    return Kyad::eOk;
  }
  Kyad::ErrorStatus explode(QvNewEntities& pieces) const override {
    // The same centre and radius as in worldDraw(). The pieces stand in for the marker where its
    // class is missing, so a change to one of the two circles must be made to the other.
    pieces.append(new KyDbCircle(center_.convertXYPlanar2d(), 2));
    return Kyad::eOk;
  }

 private:
  // The centre is all that the marker adds to the saved fields; the radius is fixed in the code.
  void fields(QvFields& f) override { f.Point3d(center_); }
  KyGePoint3d center_{5, 5, 0};
};

// Adds nothing to a block reference but a class of its own, for the case that a module derives
// from a built-in entity.
class TestSymbol : public KyDbBlockReference {
 public:
  KY_RUNTIME_CLASS(TestSymbol)
  using KyDbBlockReference::KyDbBlockReference;
};

// Takes itself apart into others of its kind, without end, and then fails.
class TestEndless : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(TestEndless)
  Kyad::ErrorStatus explode(QvNewEntities& pieces) const override {
    // Each piece could be taken apart again in the same way, so a save that went on exploding
    // pieces wouldn't end. The null and the thrown number are further things it has to stand.
    for (int i = 0; i < 3; ++i) pieces.append(new TestEndless);
    pieces.append(nullptr);
    throw 5;
  }
};

std::string replaced(std::string text, std::string_view from, std::string_view to) {
  // The search goes on at the start of what was put in, so `to` must not contain `from`, or the
  // loop wouldn't end.
  for (size_t at = 0; (at = text.find(from, at)) != std::string::npos;) text.replace(at, from.size(), to);
  return text;
}
// Both words have four letters, so lengths and offsets in the body still hold. The word is
// replaced wherever it occurs, so names in the tests' drawings must not use it.
std::string withoutModule(const std::string& body) { return replaced(body, "Test", "Lost"); }
std::string withModule(const std::string& body) { return replaced(body, "Lost", "Test"); }

class ModuleClasses : public testing::Test {
 protected:
  ModuleClasses() {
    registerClass<TestMarker>("TestMarker", "KyDbCurve");
    registerClass<TestSymbol>("TestSymbol", "KyDbBlockReference");
    registerClass<TestEndless>("TestEndless", "KyDbEntity");
  }

  // Opens a drawing, and gives its picture and what would be saved of it.
  struct Opened {
    explicit Opened(const std::string& body) {
      QvFileHead head;
      head.maxHandle = 1000;
      QvFileWriteStreamMemory file;
      head.write(file);
      file.write(body.data(), static_cast<uint32_t>(body.size()));
      QvFileEnd::write(file, {});
      QvFileReadStream stream;
      stream.attach(file.bytes());
      // ASSERT can't be used in a constructor, so the lines below run even after a failed read.
      EXPECT_EQ(QvFileOpt::readFile(stream, "input", &shown.drawing), Kyad::eOk);
      picture = DisplayPicture(shown.display(), QvRect{0, 0, 100, 100}, 1000).svg();
      // Saved anew from the drawing just read, not copied from the parameter, which hides the
      // member of the same name.
      this->body = bodyOf(shown.drawing);
    }
    ShownDrawing shown;
    std::string picture, body;
  };
};

using Look = void (*)(ShownDrawing& shown, KyDbObjectId entity);

// The changes take nothing but a drawing and an id, so the same one can be made before saving with
// the module and after opening without it.
constexpr std::pair<const char*, Look> kLooks[] = {
    {"red", [](ShownDrawing& shown, KyDbObjectId id) { shown.edit(id)->setColorIndex(1); }},
    {"by layer", [](ShownDrawing& shown, KyDbObjectId id) { shown.edit(id)->setColorIndex(256); }},
    {"by block", [](ShownDrawing& shown, KyDbObjectId id) { shown.edit(id)->setColorIndex(0); }},
    {"invisible",
     [](ShownDrawing& shown, KyDbObjectId id) { shown.edit(id)->setVisibility(KyDb::kInvisible); }},
    {"layer off",
     [](ShownDrawing& shown, KyDbObjectId id) {
       shown.edit<KyDbLayerTableRecord>(peekAs<KyDbEntity>(id)->layerId())->setIsOff(true);
     }},
    {"layer frozen",
     [](ShownDrawing& shown, KyDbObjectId id) {
       shown.edit<KyDbLayerTableRecord>(peekAs<KyDbEntity>(id)->layerId())->setIsFrozen(true);
     }},
    {"linetype of the layer",
     [](ShownDrawing& shown, KyDbObjectId id) {
       // In a nested reference this doesn't reach what lies on layer "0".
       const auto* entity = peekAs<KyDbEntity>(id);
       if (KyDbBlockReference::cast(entity) && entity->ownerId() != shown.drawing.modelSpace()) return;
       const KyDbObjectId dashed = shown.addLinetype("dashed", {1, -0.5});
       shown.edit<KyDbLayerTableRecord>(entity->layerId())->setLinetypeObjectId(dashed);
     }},
    {"linetype, its scale, and lineweight",
     [](ShownDrawing& shown, KyDbObjectId id) {
       const auto entity = shown.edit(id);
       entity->setLinetype(shown.addLinetype("dashed", {1, -0.5}));
       entity->setLinetypeScale(0.25);
       entity->setLineWeight(static_cast<KyDb::LineWeight>(50));
     }},
};

}  // namespace

TEST_F(ModuleClasses, LookTheSameWithoutTheModule) {
  for (const auto& [name, change] : kLooks) {
    for (const bool isMarker : {true, false}) {
      for (const bool isInBlock : {false, true}) {
        SCOPED_TRACE(testing::Message()
                     << name << (isMarker ? ", marker" : ", symbol") << (isInBlock ? " in a block" : ""));
        ShownDrawing shown;
        // A null owner puts the entity into model space.
        const KyDbObjectId layer = shown.addLayer("walls"), block = shown.addBlock("outer"),
                           symbol = shown.addBlock("symbol"), owner = isInBlock ? block : KyDbObjectId();
        shown.edit<KyDbLayerTableRecord>(layer)->setColor(KyCmColor(0, 255, 0));
        // By block, by layer and a colour of its own. The lines start at y 1, 3.56 and 1.04, so
        // they don't cover each other.
        for (const uint16_t color : {0, 256, 4}) {
          const KyDbObjectId line = shown.addLine({1, 1.0 + color / 100.0}, {8, 3}, symbol);
          // What lies on layer "0" in a block follows the layer of the reference, so changes to
          // that layer show in the symbol too.
          shown.edit(line)->setLayer(shown.drawing.zeroLayerId());
          shown.edit(line)->setColorIndex(color);
        }
        const KyDbObjectId entity = isMarker ? shown.add(new TestMarker, owner)
                                             : shown.add(new TestSymbol({10, 10, 0}, symbol), owner);
        shown.edit(entity)->setLayer(layer);
        // The colour gives an entity coloured "by block" something to take over.
        if (isInBlock) shown.edit(shown.addReference(block, {20, 0}))->setColorIndex(5);
        // Kept from before the change, for the last check, which makes the change without the
        // module.
        const std::string unchanged = bodyOf(shown.drawing);
        change(shown, entity);

        const std::string body = bodyOf(shown.drawing);
        // The yardstick for the checks below: the changed drawing, opened with the module.
        const std::string picture = Opened(body).picture;
        const Opened without(withoutModule(body));
        EXPECT_EQ(without.picture, picture);
        EXPECT_EQ(Opened(without.body).picture, picture);
        const Opened again(withModule(without.body));
        EXPECT_EQ(again.picture, picture);
        // Not EXPECT_EQ, which would print both bodies on failure.
        EXPECT_TRUE(again.body == body);

        // What is changed without the module holds where it is.
        Opened changed(withoutModule(unchanged));
        // Object ids belong to one open drawing, while the handle is saved, so it finds the same
        // entity in the other one.
        change(changed.shown, changed.shown.drawing.GetInteriorData()->getHandleTable()->findObjectId(
                                  entity.peek()->imp()->handle()));
        EXPECT_EQ(Opened(withModule(bodyOf(changed.shown.drawing))).picture, picture);
      }
    }
  }
}

TEST_F(ModuleClasses, CanBeSavedWhateverTheyExplodeInto) {
  ShownDrawing shown;
  const KyDbObjectId block = shown.addBlock("symbol");
  shown.add(new TestMarker, block);
  shown.edit(shown.add(new TestSymbol({10, 10, 0}, block)))->setColorIndex(1);
  shown.add(new TestEndless);
  const std::string body = bodyOf(shown.drawing);
  const Opened without(withoutModule(body));
  std::multiset<size_t> pieces;
  for (const KyDbEntity* entity : entitiesOf(without.shown.drawing))
    pieces.insert(KyDbProxyEntity::cast(entity)->getProxyEntityImp()->GetEnttityIds().size());
  // A multiset, so the order of the entities doesn't matter. There are two counts for three
  // entities because the marker lies in the block.
  EXPECT_EQ(pieces, (std::multiset<size_t>{0, 1}));
  EXPECT_EQ(without.picture, Opened(body).picture);
}
