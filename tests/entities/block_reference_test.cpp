/*
 * Checks a reference to a square block: how it is placed and transformed, how its box follows
 * changes, and how it looks after attributes, grips, a clip and extended data. Further tests cover
 * which objects an owner accepts and how proxy entities answer for what they own. The fixture
 * keeps the reference open for write, so a test closes it before it runs undo commands or opens
 * the same reference by its id. Results are mostly compared as lists of points, where an empty
 * list means that there was no box.
 */
#include "entities/blocks/block_reference.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "database/drawing/guards.h"
#include "database/runtime/engine_switches.h"
#include "files/mixed_drawing.h"
#include "foundation/scoped.h"
#include "services/undo/undo.h"

namespace {

using std::numbers::pi;

// The undo switches are held by local guards and are on while the database is built. The tests go
// on using its undo controller after this returns.
std::unique_ptr<KyDbDatabase> drawingWithUndo() {
  installUndo();
  const Scoped enabled(getArxData().enableUndo, true);
  const CSetEnableRecordUndo recorded;
  return std::make_unique<KyDbDatabase>();
}

// To a square from (0, 0) to (2, 2), open for write.
class BlockReference : public testing::Test {
 protected:
  // Adds a definition to the block, which gives the reference nothing yet: its attributes come
  // into being when createAttribute is called.
  KyDbObjectId define(const char* tag, const char* text, KyGePoint3d at, bool isShown = true) {
    auto* definition = new KyDbAttributeDefinition;
    definition->setTag(tag);
    definition->setTextString(text);
    definition->setVerticalMode(KyDb::kTextBaseline);
    definition->setPosition(at);
    definition->setInvisible(!isShown);
    return addEntity(*drawing, definition, block);
  }
  std::vector<KyGePoint3d> grips() const {
    QvPointArray points;
    reference->gripPoints(points);
    return {points.begin(), points.end()};
  }
  // Gives an empty list when there is no box, so a test can compare with Points().
  std::vector<KyGePoint3d> corners() const {
    KyDbExtents box;
    if (reference->getGeomExtents(box) != Kyad::eOk) return {};
    return {box.minPoint(), box.maxPoint()};
  }
  const KyDbAttribute& attribute(size_t index) const {
    return *peekAs<KyDbAttribute>(reference->attributes().ids().at(index));
  }

  using Points = std::vector<KyGePoint3d>;
  // The members below build on each other in this order: the block needs the drawing, the solid
  // and the reference need the block. Destruction runs backwards, so the reference is closed
  // before the drawing goes.
  const std::unique_ptr<KyDbDatabase> drawing = drawingWithUndo();
  const KyDbObjectId block = addRecord(*drawing, "square", new KyDbBlockTableRecord);
  // A solid takes its last two corners crosswise, so this order gives a square and not a bow tie.
  const KyDbObjectId solid =
      addEntity(*drawing, new KyDbSolid({0, 0, 0}, {2, 0, 0}, {0, 2, 0}, {2, 2, 0}), block);
  const KyDbObjectId id = addEntity(*drawing, new KyDbBlockReference({}, block));
  KyDbObjectPointer<KyDbBlockReference> reference{id, KyDb::kForWrite};
};

TEST_F(BlockReference, PlacesItsBlockByTheBasePoint) {
  QvWritable<KyDbBlockTableRecord>(block)->setOrigin({1, 1, 3});
  reference->setPosition({5, 5, 7});
  // The base point of the block lands on the position, z included. With true the z shift is left
  // out, so z stays 3 instead of becoming 7.
  EXPECT_EQ(reference->blockTransform(false) * KyGePoint3d(1, 1, 3), KyGePoint3d(5, 5, 7));
  EXPECT_EQ(reference->blockTransform(true) * KyGePoint3d(1, 1, 3), KyGePoint3d(5, 5, 3));
  // An id that leads to something other than a block counts as a base point at the origin, and the
  // reference has no box.
  reference->setBlockTableRecord(solid);
  EXPECT_EQ(reference->blockTransform(false) * KyGePoint3d(), KyGePoint3d(5, 5, 7));
  EXPECT_EQ(corners(), Points());
}

// Setting a whole transform has to reproduce it, whichever way the normal points, or refuse it and
// change nothing.
TEST_F(BlockReference, TakesATransformThatKeepsRightAngles) {
  QvWritable<KyDbBlockTableRecord>(block)->setOrigin({1, 2, 0});
  const KyGeMatrix3d wanted =
      KyGeMatrix3d::rotation(2, KyGeVector3d::kZAxis, {3, 4, 0}) * KyGeMatrix3d::scaling(-2, 3, 1);
  for (const double up : {1, -1}) {
    reference->setNormal({0, 0, up});
    ASSERT_EQ(reference->setBlockTransform(wanted), Kyad::eOk);
    EXPECT_EQ(reference->blockTransform(false).convertToLocalXYPlane(), wanted.convertToLocalXYPlane());
    // The wanted factor is -2, but the x factor comes out positive, so the mirroring is carried by
    // the other settings.
    EXPECT_EQ(reference->scaleFactors().sx, 2);
  }
  // In turn: axes that are not at right angles, a factor of zero and a shift that is infinite.
  for (const KyGeMatrix3d& refused :
       {KyGeMatrix3d({1, 0, 0}, {0.1, 1, 0}, {0, 0, 1}, {}), KyGeMatrix3d::scaling(1, 0, 1),
        KyGeMatrix3d::translation({HUGE_VAL, 0, 0})}) {
    EXPECT_EQ(reference->setBlockTransform(refused), Kyad::eInvalidInput);
  }
  EXPECT_EQ(reference->scaleFactors().sx, 2);
}

TEST_F(BlockReference, FollowsTheXAxisOfATransformAndTurnsOverInAMirror) {
  reference->transformBy(KyGeMatrix3d::rotation(pi / 6, KyGeVector3d::kZAxis) *
                         KyGeMatrix3d::scaling(2, 1, 1));
  EXPECT_NEAR(reference->rotation(), pi / 6, 1e-12);
  // The transform stretches x alone, yet all three factors become 2, since the length of the
  // turned x axis decides.
  EXPECT_EQ(reference->scaleFactors(), KyGeScale3d(2));
  reference->setNormal({0, 0, -1});
  reference->transformBy(KyGeMatrix3d::rotation(pi / 2, KyGeVector3d::kZAxis));
  EXPECT_NEAR(reference->rotation(), pi / 6 - pi / 2, 1e-12) << "from below it turns the other way";
  reference->setNormal({0, 0, 1});
  const KyGePoint3d inBlock(1, 2, 0);
  // The second round starts from the already mirrored reference, so mirroring is tested from both
  // sides.
  for (const KyGePoint3d& through : {KyGePoint3d(1, 5, 0), KyGePoint3d(4, -3, 0)}) {
    const KyGePoint3d mirrored =
        KyGeMatrix3d::mirroring({1, 0, 0}, through) * (reference->blockTransform(false) * inBlock);
    EXPECT_EQ(reference->Mirror({1, 0, 0}, through), Kyad::eOk);
    EXPECT_EQ(reference->blockTransform(false) * inBlock, mirrored);
  }
  // A direction of zero length gives no mirror line.
  EXPECT_EQ(reference->Mirror({}, {}), Kyad::eInvalidInput);
}

TEST_F(BlockReference, HasTheBoxOfItsTurnedBlockWhateverChanges) {
  reference->setRotation(pi / 4);
  const double half = std::sqrt(2.0);
  // Turned by 45 degrees about its corner at the origin, the square has corners at (√2, √2), (0,
  // 2√2) and (-√2, √2).
  EXPECT_EQ(corners(), Points({{-half, 0, 0}, {half, 2 * half, 0}}));
  reference->setRotation(0);
  // Closed here, before the box is asked of the model space and undo runs.
  reference.reset();
  // The left edge of everything in model space, or 99 when there is no box.
  const auto left = [this] {
    KyDbExtents box;
    return peekAs<KyDbBlockTableRecord>(drawing->modelSpace())->getGeomExtents(box) == Kyad::eOk
               ? box.minPoint().x
               : 99;
  };
  EXPECT_EQ(left(), 0);
  drawing->undoController()->InCmdFlag("move", 0);
  QvWritable<KyDbBlockTableRecord>(block)->setOrigin({1, 0, 0});
  // Moving the base point to x = 1 shifts the shown square to the left. The model space must
  // notice, although the reference itself was not touched, and notice again after the undo.
  EXPECT_EQ(left(), -1);
  drawing->undoController()->UndoCmd();
  EXPECT_EQ(left(), 0);
  QvWritable<KyDbObject>(block)->erase();
  // The one reference in model space has lost its block, so no box remains.
  EXPECT_EQ(left(), 99);
}

TEST_F(BlockReference, MakesItsAttributesOnce) {
  define("PART", "", {1, 0, 0});
  define("NO", "7", {0, 1, 0});
  reference->setPosition({10, 0, 0});
  EXPECT_EQ(reference->attributeIterator(), nullptr);
  EXPECT_EQ(KyDbBlockReference({}, block).createAttribute(), Kyad::eNotInDrawing);
  ASSERT_EQ(reference->createAttribute(), Kyad::eOk);
  EXPECT_EQ(reference->createAttribute(), Kyad::eAlreadyInDatabase);
  // A definition without text gives an attribute that shows the tag instead.
  EXPECT_STREQ(attribute(0).textStringConst(), "PART");
  EXPECT_STREQ(attribute(1).textStringConst(), "7");
  // The place in the block, (1, 0), moved along with the reference by 10.
  EXPECT_EQ(attribute(0).position(), KyGePoint3d(11, 0, 0));
  EXPECT_EQ(attribute(1).ownerId(), id);

  // Another reference gets copies, never these.
  KyDbDatabase elsewhere;
  // Runs once within the same drawing and once across drawings.
  for (KyDbDatabase* itsDrawing : {drawing.get(), &elsewhere}) {
    const KyDbObjectPointer<KyDbBlockReference> other(addEntity(*itsDrawing, new KyDbBlockReference),
                                                      KyDb::kForWrite);
    // The other reference has no block to take definitions from.
    EXPECT_EQ(other->createAttribute(), Kyad::eNotOpened);
    // An attribute that already belongs to a reference cannot be appended to another.
    EXPECT_EQ(other->appendAttribute(const_cast<KyDbAttribute*>(&attribute(0))), Kyad::eInvalidInput);
    EXPECT_EQ(reference->copyAttribute(other.object()), Kyad::eOk);
    // A copy goes to the current layer of the drawing it lands in.
    EXPECT_EQ(peekAs<KyDbEntity>(other->attributes().ids().at(1))->layerId(), itsDrawing->clayer());
  }
}

TEST_F(BlockReference, GetsItsAttributesBackByUndo) {
  define("NO", "7", {});
  reference->createAttribute();
  reference.reset();
  drawing->undoController()->InCmdFlag("erase", 0);
  QvWritable<KyDbBlockReference>(id)->eraseAllAttribute();
  drawing->undoController()->UndoCmd();
  // Opened again because attribute() goes through this pointer.
  reference = KyDbObjectPointer<KyDbBlockReference>(id);
  EXPECT_FALSE(attribute(0).isErased());

  // Once those are erased for good, new ones can be made, and made again after an undo.
  reference.reset();
  QvWritable<KyDbBlockReference>(id)->eraseAllAttribute();
  // The second round shows that undoing the creation clears the way for another: a leftover would
  // make createAttribute refuse.
  for (int i = 0; i < 2; ++i) {
    drawing->undoController()->InCmdFlag("make", 0);
    EXPECT_EQ(QvWritable<KyDbBlockReference>(id)->createAttribute(), Kyad::eOk);
    drawing->undoController()->UndoCmd();
    EXPECT_EQ(peekAs<KyDbBlockReference>(id)->attributes().liveIds().size(), 0);
  }
}

TEST_F(BlockReference, HasGripsForItsAttributesOrForItsBox) {
  define("A", "a", {1, 0, 0});
  define("B", "b", {2, 0, 0}, false);
  define("C", "c", {3, 0, 0});
  reference->createAttribute();
  // Grip 0 is the position and takes the attributes along, so C moves from (3, 0) to (3, 1).
  // Hidden attributes have no grip, which makes C number 2, and the next call lifts it to (3, 6).
  reference->moveGripPointsAt({0}, {0, 1, 0});
  reference->moveGripPointsAt({2}, {0, 5, 0});
  // No index, one past the end and a negative one all move nothing.
  for (const QvIntegerArray& none : {QvIntegerArray(), {3}, {-1}})
    reference->moveGripPointsAt(none, {9, 9, 0});
  EXPECT_EQ(grips(), Points({{0, 1, 0}, {1, 1, 0}, {3, 6, 0}}));

  Qv::SetArxDataFlag(1, true);
  // With the flag set, the grips are two opposite corners of the block's box and its middle. The
  // box is (0, 1) to (2, 3), so this move would leave it without a size and is ignored. The next
  // doubles it to reach (4, 5), and moving the middle shifts it down to (0, 0) to (4, 4). The
  // first attribute follows from (1, 1) by way of (2, 1) to (2, 0).
  reference->moveGripPointsAt({0}, {2, 2, 0});  // onto the other corner
  reference->moveGripPointsAt({1}, {2, 2, 0});
  reference->moveGripPointsAt({2}, {0, -1, 0});
  EXPECT_EQ(grips(), Points({{0, 0, 0}, {4, 4, 0}, {2, 2, 0}}));
  EXPECT_EQ(attribute(0).position(), KyGePoint3d(2, 0, 0));
  // The flag is not tied to this drawing, so it is put back for the tests that follow.
  Qv::SetArxDataFlag(1, false);
}

TEST_F(BlockReference, KeepsOneClip) {
  EXPECT_TRUE(reference->getSpatialFilter().isNull());
  const KyDbObjectId clip = reference->createSpatialFilter();
  {
    const QvWritable<KyDbSpatialFilter> filter(clip);
    filter->setBoundary({{2, 1}, {0, 0}});
    filter->setClipboundmat(KyGeMatrix3d::translation({1, 0, 0}));
    filter->setInverseblockmat(KyGeMatrix3d::scaling(2));
    filter->erase();
  }
  EXPECT_TRUE(reference->getSpatialFilter().isNull());
  // Creating a clip after erasing it brings back the same object, and the boundary set above is
  // still in it.
  EXPECT_EQ(reference->createSpatialFilter(), clip);

  const KyDbObjectPointer<KyDbBlockReference> other(addEntity(*drawing, new KyDbBlockReference),
                                                    KyDb::kForWrite);
  EXPECT_FALSE(other->copySpatialFilter(KyDbObjectId()));
  EXPECT_TRUE(other->copySpatialFilter(reference.object()));
  // Refused because the reference has a clip by now.
  EXPECT_FALSE(other->copySpatialFilter(clip));
  KyArray<KyGePoint2d> points;
  // Starts as true so that the call has to write false.
  bool isInverted = true;
  other->getKyDbSpatialFilterBoundary(points, isInverted);
  EXPECT_FALSE(isInverted);
  // Two opposite corners become a full rectangle. The shift is undone first and the scaling then
  // applied, so (0, 0) goes to (-1, 0) and (-2, 0), and (2, 1) to (1, 1) and (2, 2).
  EXPECT_EQ(Points(points.begin(), points.end()), Points({{-2, 0, 0}, {-2, 2, 0}, {2, 2, 0}, {2, 0, 0}}));
}

TEST_F(BlockReference, KeepsItsMarksInExtendedData) {
  for (const bool on : {true, false}) {
    reference->setSortDrawEntity(on);
    reference->setTzBlockName(on ? "floor" : "");
    EXPECT_EQ(reference->isSortDrawEntity(), on);
    EXPECT_EQ(reference->getTzBlockName(), on ? "floor" : "");
  }
  // Once both marks are taken back, no empty extended data stays behind.
  EXPECT_EQ(reference->GetInnerExData(), nullptr);
}

// Whatever a file says that they own.
TEST_F(BlockReference, OwnersKeepOnlyWhatTheyCanOwn) {
  // Adds an object to the drawing without putting it in a block.
  const auto loose = [this](KyDbObject* object) {
    drawing->addKyDbObject(object);
    object->close();
    return object->objectId();
  };
  const std::vector<KyDbObjectId> all{
      loose(new KyDbXrecord), {}, loose(new KyDbAttribute), loose(new KyDbProxyEntity)};
  const auto keptBy = [&](KyDbEntity* owner) {
    loose(owner);
    owner->SetInnerListId(all);
    return owner->GetInnerListId();
  };
  // The record and the null id are dropped by all three owners. What is left keeps its order.
  EXPECT_EQ(keptBy(new KyDbBlockReference), std::vector({all[2]}));
  EXPECT_EQ(keptBy(new KyDbMline), std::vector({all[3]}));
  EXPECT_EQ(keptBy(new KyDbCustomEntity), std::vector({all[2], all[3]}));
}

TEST_F(BlockReference, ABlockHasItsWholeBoxWhoeverAskedBefore) {
  const KyDbObjectId proxy = addEntity(*drawing, new KyDbProxyEntity, block);
  // The second owned entity refers to the block that holds the proxy, which closes a loop.
  for (KyDbEntity* owned :
       std::initializer_list<KyDbEntity*>{new KyDbPoint({5, 5, 0}), new KyDbBlockReference({}, block)}) {
    peekAs<KyDbProxyEntity>(proxy)->getProxyEntityImp()->AddEnt(owned);
    owned->close();
  }
  KyDbExtents box;
  // Asked first on purpose, starting inside the loop. An incomplete box found on that way must not
  // be kept as the box of the block, or the check below would miss a part.
  peekAs<KyDbEntity>(proxy)->getGeomExtents(box);
  EXPECT_EQ(corners(), Points({{0, 0, 0}, {5, 5, 0}}));
}

TEST_F(BlockReference, AProxyOnlyBorrowsTheObjectsInItsData) {
  // Lives on the stack, so a proxy that deleted it would do damage. The temporary proxy is gone by
  // the end of the statement that hands it the node.
  KyDbPoint borrowed({1, 2, 0});
  resbuf* node = KyDbProxyEntityImp::kyutNewRb(kObjectValue);
  node->value.object = &borrowed;
  KyDbProxyEntity().getProxyEntityImp()->SetEntData(node);
  EXPECT_EQ(borrowed.position(), KyGePoint3d(1, 2, 0));
}

TEST_F(BlockReference, AProxyIsWhatItsEntitiesAre) {
  const KyDbObjectPointer<KyDbProxyEntity> proxy(addEntity(*drawing, new KyDbProxyEntity), KyDb::kForWrite);
  // The right edge of the box, or -1 when there is none.
  const auto right = [&] {
    KyDbExtents box;
    return proxy->getGeomExtents(box) == Kyad::eOk ? box.maxPoint().x : -1;
  };
  const auto own = [](KyDbProxyEntity& owner, KyDbEntity* entity) {
    EXPECT_EQ(owner.getProxyEntityImp()->AddEnt(entity), Kyad::eOk);
    entity->close();
  };
  EXPECT_EQ(right(), -1);
  own(*proxy, new KyDbPoint({1, 0, 0}));
  EXPECT_EQ(right(), 1);
  auto* inner = new KyDbProxyEntity;
  own(*proxy, inner);
  own(*inner, new KyDbBlockReference({}, block));
  EXPECT_EQ(right(), 2);
  addEntity(*drawing, new KyDbPoint({3, 0, 0}), block);
  // The point was added to the block, not to the proxy, so the answer has to follow a change
  // several steps away.
  EXPECT_EQ(right(), 3);

  // Also when they own each other.
  inner->SetInnerListId({inner->GetInnerListId()[0], proxy->objectId()});
  // Must move the contents once in spite of the loop: the right edge goes from 3 to 4 and not
  // further.
  proxy->transformBy(KyGeMatrix3d::translation({1, 0, 0}));
  proxy->setSubEntityColor(KyCmColor(255, 0, 0));
  EXPECT_EQ(right(), 4);
  QvNewEntities pieces;
  proxy->explode(pieces);
  EXPECT_EQ(pieces.length(), 2);
  // The test owns the pieces; the temporary pointer deletes each one after its color is read.
  for (void* piece : pieces)
    EXPECT_EQ(std::unique_ptr<KyDbEntity>(static_cast<KyDbEntity*>(piece))->colorIndex(), 1);
}

}  // namespace
