/*
 * Checks that the pieces a block reference breaks into agree with what the reference itself
 * reports as its box and its intersections. A test fills a block with entities, places references
 * to it, possibly nested, and then explodes, intersects or measures the outermost one. Curves are
 * compared through sample points taken as an unordered set, so neither the order of the pieces nor
 * the direction of a curve matters. The fixture holds the drawing that the entities live in and
 * one long, nearly level line that serves as the usual partner for an intersection.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <complex>
#include <numbers>
#include <random>

#include "entities/curves/ellipse.h"
#include "entities/curves/intersection.h"
#include "entities/curves/ray.h"
#include "entities/curves/xline.h"
#include "files/mixed_drawing.h"

namespace {

using Entities = std::vector<std::unique_ptr<KyDbEntity>>;
using Place = std::complex<double>;

// The explode call hands back raw pointers to new objects, and wrapping them here makes the caller
// their owner. A failed explode is recorded without stopping, so the result then holds whatever
// was made.
Entities piecesOf(const KyDbEntity& entity) {
  QvNewEntities made;
  EXPECT_EQ(entity.explode(made), Kyad::eOk);
  Entities pieces;
  for (void* piece : made) pieces.emplace_back(static_cast<KyDbEntity*>(piece));
  return pieces;
}

// Explodes one level, then replaces each nested reference by its own pieces at the same place in
// the order. The recursion ends at levels that yield no references.
Entities allPiecesOf(const KyDbEntity& reference) {
  Entities all;
  for (auto& piece : piecesOf(reference)) {
    if (!KyDbBlockReference::cast(piece.get())) {
      all.push_back(std::move(piece));
    } else {
      for (auto& inner : allPiecesOf(*piece)) all.push_back(std::move(inner));
    }
  }
  return all;
}

// Ends and middle, which are the same whichever way a curve runs.
std::vector<Place> samplesOf(const KyDbEntity& entity) {
  // Anything that is not a curve, such as a point or a text, adds no samples.
  const auto* curve = KyDbCurve::cast(&entity);
  if (!curve) return {};
  KyGePoint3d at[3];
  double start = 0, end = 0;
  curve->getStartParam(start);
  curve->getEndParam(end);
  curve->getPointAtParam(start, at[0]);
  curve->getPointAtParam(end, at[1]);
  curve->getPointAtParam((start + end) / 2, at[2]);
  // Its one arc says the same.
  if (KyDbPolyline::cast(curve)) return samplesOf(*piecesOf(*curve).at(0));
  // The order start, end, middle matters to a caller that picks a sample by its index.
  return {{at[0].x, at[0].y}, {at[1].x, at[1].y}, {at[2].x, at[2].y}};
}

std::vector<Place> placesOf(const QvPointArray& points) {
  std::vector<Place> places;
  for (const KyGePoint3d& point : points) places.emplace_back(point.x, point.y);
  return places;
}

// Lists of different lengths are never the same, and a place that occurs twice in one has to occur
// twice in the other.
bool areSame(const std::vector<Place>& a, const std::vector<Place>& b) {
  return std::is_permutation(a.begin(), a.end(), b.begin(), b.end(),
                             [](Place p, Place q) { return std::abs(p - q) < 1e-6; });
}

class BlockPieces : public testing::Test {
 protected:
  BlockPieces() { installEntityGeometry(); }

  // Blocks are all added under the same name, so the tests tell them apart by id.
  KyDbObjectId addBlock() { return addRecord(drawing, "*U", new KyDbBlockTableRecord); }
  // Returns the pointer it was given so that a test can go on reading the entity. Later changes go
  // through QvWritable on the object's id.
  template <class T>
  T* add(T* entity, KyDbObjectId block = {}) {
    addEntity(drawing, entity, block);
    return entity;
  }
  KyDbBlockReference* show(KyDbObjectId block, KyDbObjectId in = {}, KyGePoint3d at = {},
                           KyGeScale3d scale = {}, double rotation = 0) {
    auto* reference = new KyDbBlockReference(at, block);
    reference->setScaleFactors(scale);
    reference->setRotation(rotation);
    return add(reference, in);
  }
  // -1 for a failure.
  static int crossings(const KyDbEntity& a, const KyDbEntity& b,
                       KyDb::Intersect type = KyDb::kExtendNeither) {
    QvPointArray points;
    // A failure that added no points gives 0 - 1 = -1. One that had already added two would give
    // 1, so points left behind by a failure show up as a wrong count.
    return a.intersectWith(&b, type, points) == Kyad::eOk ? points.length() : points.length() - 1;
  }
  // Walks the id list of the drawing itself. Comparing the count before and after a query shows
  // whether temporary objects were left behind.
  int objectsOutsideBlocks() const {
    int count = 0;
    for (auto* each = drawing.GetInteriorData()->GetIdList()->first(); each; each = each->next) ++count;
    return count;
  }
  // The place (1, 1) is fixed, and tests rely on it when they work out where an attribute ends up.
  // The reference is opened for write by its id, since the caller's own is not open for that.
  static void addAttribute(KyDbBlockReference& reference, const char* text, bool isShown = true) {
    const KyDbObjectPointerBase<KyDbAttribute> attribute(new KyDbAttribute({1, 1, 0}, text, "TAG"));
    attribute->setInvisible(!isShown);
    QvWritable<KyDbBlockReference>(reference.objectId())->appendAttribute(attribute.object());
  }

  KyDbDatabase drawing;
  // Rises by 0.5 over a length of 100, so it passes x = 0 at y = 0.5 and cuts a unit circle around
  // the origin twice.
  const KyDbLine across{{-50, 0.25, 0}, {50, 0.75, 0}};
};

// Nests random curves three references deep and works out their places a second time with complex
// numbers, independently of the matrices under test.
TEST_F(BlockPieces, LieWhereTheBlockShowsThem) {
  // The fixed seed makes a failing round repeatable.
  std::mt19937 random(5);
  const auto number = [&random] { return std::uniform_real_distribution(-4.0, 4.0)(random); };
  const auto point = [&] { return KyGePoint3d{number(), number(), 0}; };
  const auto sign = [&random] { return random() % 2 ? 1.0 : -1.0; };
  int met = 0;
  for (int round = 0; round < 40; ++round) {
    SCOPED_TRACE(round);
    std::vector<Place> expected;
    KyDbObjectId block = addBlock();
    auto* bow = new KyDbPolyline;
    bow->addVertexAt(point(), 0.6);
    bow->addVertexAt(point());
    for (KyDbEntity* curve : std::initializer_list<KyDbEntity*>{
             new KyDbLine(point(), point()), new KyDbArc(point(), 2, 0.5, 2.5), bow,
             new KyDbEllipse(point(), KyGeVector3d::kZAxis, {2, 1, 0}, 0.5, 0.3, 2)}) {
      // Four curves with three samples each give twelve places. The line fills indexes 0 to 2 and
      // the arc 3 to 5.
      for (const Place sample : samplesOf(*add(curve, block))) expected.push_back(sample);
    }

    KyDbBlockReference* outermost = nullptr;
    for (int depth = 0; depth < 3; ++depth) {
      const KyGePoint3d base = point(), at = point();
      // Both factors have the same size and differ at most in sign, so arcs stay circular while
      // mirrored blocks still occur.
      const double size = 0.5 * (1 + random() % 4), sx = size * sign(), sy = size * sign(), turn = number(),
                   up = sign();
      QvWritable<KyDbBlockTableRecord>(block)->setOrigin(base);
      const KyDbObjectId outer = addBlock();
      outermost = show(block, outer, at, {sx, sy, sign()}, turn);
      QvWritable<KyDbEntity>(outermost->objectId())->setNormal({0, 0, up});
      // Base point, factors and turn come first, then the normal, then the position. A normal
      // pointing down reverses the x axis and keeps y, while the position is not reversed. With
      // base (1, 0), factors 2, a quarter turn, normal down and position (5, 0), the point (1, 1)
      // goes to (0, 2), (-2, 0), (2, 0) and ends at (7, 0).
      for (Place& sample : expected) {
        sample = Place((sample.real() - base.x) * sx, (sample.imag() - base.y) * sy) * std::polar(1.0, turn);
        sample = Place(sample.real() * up + at.x, sample.imag() + at.y);
      }
      block = outer;
    }

    // Laid out from the start of the line, index 0, and the middle of the arc, index 5, so that it
    // tends to run through the drawn curves.
    const KyDbLine knife({expected[0].real() + 9, expected[0].imag() + number(), 0},
                         {expected[5].real() - 9, expected[5].imag() + number(), 0});
    std::vector<Place> samples;
    QvPointArray ofPieces, ofReference;
    for (const auto& piece : allPiecesOf(*outermost)) {
      for (const Place sample : samplesOf(*piece)) samples.push_back(sample);
      piece->intersectWith(&knife, KyDb::kExtendNeither, ofPieces);
    }
    // Stops the test here, because the comparisons below mean nothing if the pieces are in the
    // wrong places.
    ASSERT_TRUE(areSame(samples, expected)) << testing::PrintToString(std::pair(samples, expected));
    // Asking to extend the reference has to make no difference: the result is compared with that
    // of pieces that were not extended.
    outermost->intersectWith(&knife, KyDb::kExtendThis, ofReference);
    EXPECT_TRUE(areSame(placesOf(ofReference), placesOf(ofPieces)));
    met += ofReference.length();

    KyDbExtents box;
    ASSERT_EQ(outermost->getGeomExtents(box), Kyad::eOk);
    for (const Place sample : expected) {
      // A point already inside leaves the box as it was, so an unchanged copy proves that the
      // sample is covered.
      KyDbExtents grown = box;
      grown.addPoint({sample.real(), sample.imag(), 0});
      EXPECT_TRUE(grown.minPoint() == box.minPoint() && grown.maxPoint() == box.maxPoint());
    }
  }
  // Guards against a test that passes by comparing empty lists: the 40 rounds must average more
  // than one crossing.
  EXPECT_GT(met, 40);
}

TEST_F(BlockPieces, TakeTheColorOfTheReferenceAndLeaveOutWhatIsNotShown) {
  const KyDbObjectId block = addBlock(), layer = addRecord(drawing, "other", new KyDbLayerTableRecord);
  const struct {
    uint16_t color;
    bool isOnLayer;
    uint16_t shown;
  } rows[] = {{0, true, 1}, {256, false, 1}, {256, true, 256}, {3, false, 3}};
  for (const auto& row : rows) {
    auto* point = new KyDbPoint;
    point->setColorIndex(row.color);
    if (row.isOnLayer) point->setLayer(layer);
    add(point, block);
  }
  // This point, the attribute definition and the OLE frame yield no pieces, and neither does the
  // hidden attribute. That leaves four points and one text.
  QvWritable<KyDbEntity>(add(new KyDbPoint, block)->objectId())->setVisibility(KyDb::kInvisible);
  add(new KyDbAttributeDefinition, block);
  add(new KyDbOle2Frame, block);
  KyDbBlockReference& reference = *show(block);
  QvWritable<KyDbEntity>(reference.objectId())->setColorIndex(1);
  addAttribute(reference, "hidden", false);
  addAttribute(reference, "shown");

  const Entities pieces = piecesOf(reference);
  ASSERT_EQ(pieces.size(), 5);
  // Pieces come out in the reverse order of their adding, hence 3 - i, and those of attributes
  // follow.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(pieces[3 - i]->colorIndex(), rows[i].shown);
  ASSERT_EQ(pieces[4]->isA(), KyDbText::desc());
  EXPECT_STREQ(KyDbText::cast(pieces[4].get())->textStringConst(), "shown");

  // Without a block its attributes are all.
  QvWritable<KyDbObject>(block)->erase();
  EXPECT_EQ(piecesOf(reference).size(), 1);
}

// Exploding has to copy and transform what an entity owns as well: the attribute and the clip of a
// nested reference, the polyline in a proxy and the point listed by a custom entity.
TEST_F(BlockPieces, TakeAlongWhatTheyOwn) {
  const KyDbObjectId block = addBlock();
  KyDbBlockReference& nested = *show(addBlock(), block);
  addAttribute(nested, "7");
  QvWritable<KyDbBlockReference>(nested.objectId())->createSpatialFilter();
  auto* wide = new KyDbPolyline;
  wide->addVertexAt({0, 0, 0}, 1, 0.5, 0.5);
  wide->addVertexAt({1, 0, 0});
  add(new KyDbProxyEntity, block)->getProxyEntityImp()->AddEnt(wide);
  wide->close();
  auto* dot = new KyDbPoint({1, 1, 0});
  drawing.addKyDbObject(dot);
  dot->close();
  add(new KyDbCustomEntity, block)->SetInnerListId({dot->objectId()});
  // Doubles and mirrors in x, so the owned places at (1, 1) move to (10 - 2, 2) = (8, 2).
  KyDbBlockReference& reference = *show(block, {}, {10, 0, 0}, {-2, 2, 1});

  // Pieces that never join the drawing leave nothing alive in it.
  const KyDbObjectId left = piecesOf(reference).back()->GetInnerListId().at(0);
  EXPECT_TRUE(left.isObjectEraseSataus());

  KyArray<KyDbObjectId> ids;
  // Unlike the plain explode, this adds the pieces to the drawing and returns their ids. In
  // reverse order of adding they are the custom entity, the proxy and the nested reference.
  ASSERT_EQ(reference.addExplode(ids), Kyad::eOk);
  ASSERT_EQ(ids.length(), 3);
  std::vector<KyDbObjectId> owned;
  for (const KyDbObjectId id : ids) {
    owned.push_back(peekAs<KyDbEntity>(id)->GetInnerListId().at(0));
    EXPECT_EQ(owned.back().peek()->ownerId(), id);
  }
  EXPECT_EQ(peekAs<KyDbPoint>(owned[0])->position(), KyGePoint3d(8, 2, 0));
  const QvPolylineVertex& vertex = peekAs<KyDbPolyline>(owned[1])->getKyDbPolylineImp()->vertices()[0];
  // Mirroring turns the bulge from 1 to -1, and the factor 2 takes the width from 0.5 to 1.
  EXPECT_TRUE(vertex.bulge == -1 && vertex.startWidth == 1);
  EXPECT_EQ(peekAs<KyDbAttribute>(owned[2])->alignmentPoint(), KyGePoint3d(8, 2, 0));
  EXPECT_FALSE(peekAs<KyDbBlockReference>(ids[2])->getSpatialFilter().isNull());
  // The original point stays where it was; the moved one is a copy.
  EXPECT_EQ(dot->position(), KyGePoint3d(1, 1, 0));
  // A reference that is not in a drawing has nowhere to add its pieces.
  EXPECT_EQ(KyDbBlockReference({}, block).addExplode(ids), Kyad::eInvalidInput);
}

TEST_F(BlockPieces, MeetOtherEntitiesAndChangeNothing) {
  const KyDbObjectId inner = addBlock(), block = addBlock();
  add(new KyDbCircle({0, 0}, 1), inner);
  addAttribute(*show(inner, block), "7");
  const KyDbBlockReference& reference = *show(block);
  const int objects = objectsOutsideBlocks();
  // Repeated so often that even one object left behind per query would show in the count below.
  for (int i = 0; i < 1000; ++i) ASSERT_EQ(crossings(reference, across), 2);
  EXPECT_EQ(objectsOutsideBlocks(), objects);

  // Lies on the x axis to the right of the circle, so it meets the circle only when it is
  // extended, and then at (-1, 0) and (1, 0).
  const KyDbLine stub({5, 0, 0}, {6, 0, 0});
  KyDbRay ray;
  KyDbXline xline;
  ray.setBasePoint({0, 0, 0}), ray.setUnitDir({0, 1, 0});
  xline.setBasePoint({9, 0, 0}), xline.setUnitDir({1, 0, 0});
  EXPECT_EQ(crossings(across, reference), 2);
  EXPECT_EQ(crossings(reference, stub), -1);
  EXPECT_EQ(crossings(reference, stub, KyDb::kExtendBoth), 2);
  EXPECT_EQ(crossings(stub, reference, KyDb::kExtendThis), 2);
  // The ray starts in the center of the circle and leaves it once, while the endless line below
  // passes through and meets it twice.
  EXPECT_EQ(crossings(reference, ray), 1);
  EXPECT_EQ(crossings(ray, reference), 1);
  EXPECT_EQ(crossings(xline, reference), 2);
  EXPECT_EQ(crossings(reference, KyDbCircle({2, 0}, 1)), -1) << "boxes that only touch";
  // Two references are not intersected with each other, although their circles, one unit apart, do
  // cross.
  EXPECT_EQ(crossings(reference, *show(block, {}, {1, 0, 0})), -1);
}

TEST_F(BlockPieces, AtMostAHundredAnswer) {
  const KyDbObjectId block = addBlock();
  // The lines stand at x = 0 to 11.9 and are all crossed, which makes 120 crossings of which 100
  // are returned.
  for (int i = 0; i < 120; ++i) add(new KyDbLine({i / 10.0, 0, 0}, {i / 10.0, 1, 0}), block);
  // These come first, inside the line's box, and miss it.
  for (int i = 0; i < 120; ++i) add(new KyDbLine({i / 10.0, 0.26, 0}, {i / 10.0, 0.27, 0}), block);
  EXPECT_EQ(crossings(*show(block), across), 100);
}

TEST_F(BlockPieces, EndInBlocksThatContainEachOtherOrTooMuch) {
  // Wraps the block in further blocks, each holding the given number of references to the one
  // before, and returns the outermost.
  const auto nest = [this](KyDbObjectId block, int levels, int each) {
    for (; levels > 0; --levels) {
      const KyDbObjectId outer = addBlock();
      for (int i = 0; i < each; ++i) show(block, outer);
      block = outer;
    }
    return block;
  };
  const KyDbObjectId block = addBlock();
  add(new KyDbCircle({0, 0}, 1), block);
  // With the reference shown here, 255 wrappings make 256 references on the way down to the
  // circle, which still works. One more fails.
  EXPECT_EQ(crossings(*show(nest(block, 255, 1)), across), 2);
  EXPECT_EQ(crossings(*show(nest(block, 256, 1)), across), -1);

  // From here on the block contains itself by way of a wrapper. The circle must still be met
  // twice, not once more for every round of the loop.
  show(nest(block, 1, 1), block);
  EXPECT_EQ(crossings(*show(block), across), 2);

  for (int i = 0; i < 2000; ++i) add(new KyDbPoint, block);
  // Two references at each of 40 levels stand for 2^40 copies of the block, far too many to visit.
  // The box and a single explode still succeed, while the intersection has to give up.
  const KyDbBlockReference& doubling = *show(nest(block, 40, 2));
  KyDbExtents box;
  EXPECT_EQ(doubling.getGeomExtents(box, false), Kyad::eOk);
  EXPECT_EQ(piecesOf(doubling).size(), 2);
  EXPECT_EQ(crossings(doubling, across), -1);
}

TEST_F(BlockPieces, SurviveFactorsThatAreNone) {
  const KyDbObjectId inner = addBlock(), block = addBlock();
  add(new KyDbArc(KyGePoint3d(), 1, 0, 3), inner);
  show(inner, block);
  // The value serves both as x factor and as rotation. Zero flattens the arc but leaves it a box;
  // infinity and NaN leave none.
  for (const double factor : {0.0, HUGE_VAL, std::nan("")}) {
    const KyDbBlockReference& reference = *show(block, {}, {}, {factor, 1, 1}, factor);
    KyDbExtents box;
    EXPECT_EQ(reference.getGeomExtents(box), factor == 0 ? Kyad::eOk : Kyad::eUnsupported);
    EXPECT_EQ(allPiecesOf(reference).size(), 1);
    // The result is not looked at; the call just has to return.
    crossings(reference, across, KyDb::kExtendOther);
  }
}

}  // namespace
