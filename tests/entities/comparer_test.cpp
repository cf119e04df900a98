/*
 * Feeds pairs of entities to compareEntitiesById and checks the code that comes back. The first of
 * a pair goes into one drawing and the second into another, so layers, linetypes and blocks have
 * to be matched across drawings. Small lambdas build the entities of a table, and a loop adds each
 * pair and compares the two by id. Ids that lead to no live entity come last, because that step
 * erases an entity of the table.
 */
#include "entities/comparer.h"

#include <gtest/gtest.h>

#include "entities/curves/ellipse.h"
#include "entities/curves/ray.h"
#include "files/mixed_drawing.h"

namespace {

TEST(Comparer, SaysWhatDiffersFirst) {
  KyDbDatabase one, other;
  const auto circle = [](double radius = 1) { return new KyDbCircle({0, 0}, radius); };
  const auto arc = [](double start) { return new KyDbArc(KyGePoint3d(), 1, start, 1); };
  const auto ellipse = [](double ratio) {
    return new KyDbEllipse({}, KyGeVector3d::kZAxis, {1, 0, 0}, ratio);
  };
  const auto polyline = [](double bulge, double height, double startWidth = 0) {
    auto* made = new KyDbPolyline;
    made->addVertexAt({0, 0, height}, bulge, startWidth);
    return made;
  };
  const auto to = [](KyDbDatabase& drawing, const char* name, double factor = 1) {
    auto* made = new KyDbBlockReference({}, addRecord(drawing, name, new KyDbBlockTableRecord));
    made->setScaleFactors(KyGeScale3d(factor));
    return made;
  };
  // The comma returns the entity after the change, so these helpers nest, as in
  // red(onLayer(circle())).
  const auto red = [](KyDbEntity* entity) { return entity->setColorIndex(1), entity; };
  const auto turned = [](KyDbEntity* entity) { return entity->setNormal({0, 1, 0}), entity; };
  // Both records belong to the second drawing, so only the b side of a row can use them.
  const KyDbObjectId layer = addRecord(other, "A", new KyDbLayerTableRecord);
  const KyDbObjectId linetype = addRecord(other, "A", new KyDbLinetypeTableRecord);
  const auto onLayer = [&](KyDbEntity* entity) { return entity->setLayer(layer), entity; };
  const auto dashed = [&](KyDbEntity* entity) { return entity->setLinetype(linetype), entity; };
  // Rows with two differences pin which one is reported. Rows that are nearly equal pin the
  // tolerance: an arc start off by 1e-8 gives 0 and by 1e-7 gives 15, while 25.4f, some 4e-7 from
  // 25.4, still passes as a scale.
  const struct {
    KyDbEntity *a, *b;
    int32_t code;
  } rows[] = {
      {new KyDbLine({}, {1, 0, 0}), new KyDbLine({1, 0, 0}, {}), 0},
      {new KyDbLine({}, {1, 0, 0}), new KyDbLine({}, {2, 0, 0}), 2},
      {circle(), red(onLayer(circle())), 5},
      {circle(), red(circle(2)), 2},
      {circle(), onLayer(dashed(circle())), 10},
      {circle(), dashed(circle()), 6},
      {new KyDbPoint, turned(new KyDbPoint), 2},
      {circle(), arc(0), 13},
      {arc(0), arc(1e-8), 0},
      {arc(0), arc(1e-7), 15},
      {ellipse(0.5), ellipse(0.6), 15},
      {polyline(1, 0), polyline(1, 5), 0},
      {polyline(1, 0), polyline(2, 0), 2},
      {polyline(1, 0), polyline(1, 0, 3), 2},
      {new KyDbRay, new KyDbRay, 0},
      {new KyDbRay, onLayer(new KyDbRay), 2},
      {to(one, "*U1"), to(other, "a$c7"), 0},
      {to(one, "door"), to(other, "door"), 0},
      {to(one, "Gate"), to(other, "gate"), 15},
      {to(one, "inches", 25.4), to(other, "inches", 25.4f), 0},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(compareEntitiesById(addEntity(one, row.a), addEntity(other, row.b)), row.code) << &row - rows;
  }
  // A layer has an id but is no entity.
  EXPECT_EQ(compareEntitiesById(rows[0].a->objectId(), layer), kNoEntity);
  QvWritable<KyDbObject>(rows[0].a->objectId())->erase();
  EXPECT_EQ(compareEntitiesById(rows[0].a->objectId(), rows[0].b->objectId()), kNoEntity);
}

}  // namespace
