/*
 * These tests put tessellated data on an entity and check what becomes of it when the entity is
 * filed, simplified or edited. Most of them send the entity through an in-memory filer into a
 * second entity and look at what arrived. The data holds one of two forms, full pieces or simple
 * ones, and having empty data differs from having none.
 */
#include "database/objects/tessellated_data.h"

#include <gtest/gtest.h>

#include "database/test_entity.h"
#include "database/values/memory_filer.h"

namespace {

using Data = QvTessellatedData;

// One piece with a triangle, one with a line and one without geometry, so a test can tell which of
// them got through. The two last numbers of a piece differ throughout, which shows up swapped
// attributes.
std::unique_ptr<Data> triangleAndLine() {
  auto data = std::make_unique<Data>();
  data->pieces = Data::Pieces{
      {{{0, 0, 1}, {4, 0, 1}, {0, 3, 1}}, {0, 1, 2}, {}, 7, 8},
      {{}, {}, {{10, 20, 5}, {12, 25, 5}}, 9, 10},
      {},
  };
  return data;
}

// What an object filed into a filer gives another one.
struct Copy {
  // The same filer is written and then read, so the type and version hold for both directions.
  // Without the rewind, reading would start behind the last value written.
  Copy(const TestEntity& source, KyDb::FilerType type, int32_t version = KyDb::kCurrentEntityFileVersion) {
    KyDbDwgFilerImplement filer(type, version);
    source.dwgOutFields(&filer);
    filer.seek(0, 0);
    entity.dwgInFields(&filer);
  }
  // Null means either that no data arrived or that it has the other form, so tests must assert the
  // pointer before using it.
  template <class Pieces>
  const Pieces* pieces() const {
    const Data* data = entity.entityImp()->tessellatedData();
    return data ? std::get_if<Pieces>(&data->pieces) : nullptr;
  }
  TestEntity entity;
};

}  // namespace

TEST(TessellatedData, StaysWithTheEntityInFilesCopiesAndUndo) {
  TestEntity entity;
  entity.entityImp()->setTessellatedData(triangleAndLine());
  for (KyDb::FilerType type :
       {KyDb::kFileFiler, KyDb::kCopyFiler, KyDb::kUndoFiler, KyDb::kReferencesFiler}) {
    const Copy copy(entity, type);
    const auto* pieces = copy.pieces<Data::Pieces>();
    ASSERT_TRUE(pieces);
    ASSERT_EQ(pieces->size(), 3);
    EXPECT_EQ((*pieces)[0].corners[1], KyGePoint3d(4, 0, 1));
    EXPECT_EQ((*pieces)[0].triangles, std::vector<uint16_t>({0, 1, 2}));
    EXPECT_EQ((*pieces)[1].linePoints[1], KyGePoint3d(12, 25, 5));
    EXPECT_EQ((*pieces)[1].moreAttributes, 10);
  }
  // A share filer does not carry the data, so the receiving entity has none.
  EXPECT_TRUE(Copy(entity, KyDb::kShareFiler).entity.isEmptyODDrawingEntity());
  // Files of version 4 bring the triangle but not its attributes, which read as 0 instead of 7.
  const Copy old(entity, KyDb::kFileFiler, 4);
  EXPECT_EQ((*old.pieces<Data::Pieces>())[0].attributes, 0);
}

TEST(TessellatedData, BecomesSmallerInThePlane) {
  TestEntity entity;
  entity.convertToSimplifyData2d();
  EXPECT_TRUE(entity.isEmptyODDrawingEntity());
  entity.entityImp()->setTessellatedData(triangleAndLine());
  entity.convertToSimplifyData2d();
  const Copy copy(entity, KyDb::kFileFiler);
  const auto* pieces = copy.pieces<Data::SimplePieces>();
  ASSERT_TRUE(pieces);
  // The line is still at index 1, so the piece without geometry is the one that was dropped.
  ASSERT_EQ(pieces->size(), 2);
  EXPECT_EQ((*pieces)[1].origin, KyGePoint2d(10, 20));
  // Points are kept relative to the origin, without heights: (12, 25) less (10, 20) gives (2, 5).
  EXPECT_EQ((*pieces)[1].linePoints[1], QvSimpleTessellation::Point({2, 5}));
  EXPECT_EQ((*pieces)[1].attributes, 9);
}

// Such an entity draws nothing, instead of its own geometry.
TEST(TessellatedData, EmptyIsNotNone) {
  TestEntity entity;
  EXPECT_FALSE(entity.worldDrawForODDrawingEntity(nullptr, 1, 0));
  auto data = std::make_unique<Data>();
  data->simplify();
  entity.entityImp()->setTessellatedData(std::move(data));
  const Copy copy(entity, KyDb::kFileFiler);
  EXPECT_FALSE(copy.entity.isEmptyODDrawingEntity());
  EXPECT_TRUE(copy.entity.worldDrawForODDrawingEntity(nullptr, 1, 0));
}

TEST(TessellatedData, GoesWhenTheGeometryChanges) {
  KyDbDatabase database;
  const KyDbObjectId id = addEntity(database, new TestEntity);
  const KyDbObjectPointer<TestEntity> entity(id, KyDb::kForWrite);
  entity->entityImp()->setTessellatedData(triangleAndLine());
  // Visibility is no part of the geometry and must leave the data alone, while a new normal makes
  // it stale.
  entity->setVisibility(KyDb::kInvisible);
  EXPECT_FALSE(entity->isEmptyODDrawingEntity());
  entity->setNormal({0, 1, 0});
  EXPECT_TRUE(entity->isEmptyODDrawingEntity());
}

TEST(TessellatedData, TrianglesOverMissingCornersAreLeftOut) {
  TestEntity entity;
  auto data = triangleAndLine();
  // The piece has corners 0 to 2, so index 3 points past them.
  std::get<Data::Pieces>(data->pieces)[0].triangles = {0, 1, 3};
  entity.entityImp()->setTessellatedData(std::move(data));
  const Copy copy(entity, KyDb::kFileFiler);
  EXPECT_TRUE((*copy.pieces<Data::Pieces>())[0].triangles.empty());
}
