/*
 * Adds layers and blocks to fresh drawings and then asks for them again, to show that a name
 * already taken leads back to the record that has it. The block comes from a drawing that the test
 * itself fills and writes to a temporary folder. The last test queries layouts, distances and
 * locked layers.
 */
#include "services/new_records.h"

#include <gtest/gtest.h>

#include "database/layouts/layout.h"
#include "database/objects/writable.h"
#include "database/tables/object_names.h"
#include "entities/figures/solid.h"
#include "files/drawings.h"
#include "files/facade/engine.h"
#include "platform/temporary_folder.h"
#include "services/drawing_queries.h"

namespace {

using namespace KrxDbgUtils;

TEST(NewRecords, ALayerThatIsThereStaysAsItIs) {
  KyDbDatabase drawing;
  const KyCmColor red(255, 0, 0), green(0, 255, 0);
  const KyDbObjectId layer = addLayer("walls", drawing.celtype(), &red, &drawing);
  // The green of the second call is ignored: red() would be 0 if it had replaced the first colour.
  EXPECT_EQ(addLayer("walls", {}, &green, &drawing), layer);
  EXPECT_EQ(peekAs<KyDbLayerTableRecord>(layer)->color().red(), 255);
  EXPECT_TRUE(addLayer("", {}, nullptr, &drawing).isNull());
}

TEST(NewRecords, AFileBecomesABlockOnce) {
  const TemporaryFolder folder;
  initDrawEngine();
  const QvStringA path = utf8ToAnsi(folder / "valve 2.qvweb");
  KyDbDatabase part, drawing;
  EXPECT_TRUE(addBlockRecord(path, nullptr, &drawing).isNull());
  fillDrawing(part);
  part.writeQvFile(ansiToUtf8(path));
  const KyDbObjectId block = addBlockRecord(path, nullptr, &drawing);
  ASSERT_EQ(getSymbolTableRecordName(block, true), "valve 2");
  EXPECT_EQ(entitiesOf(drawing, block).size(), entitiesOf(part).size());
  // The block is named after the file without folder and extension, so this path leads to the
  // block made above, although nothing was written there.
  EXPECT_EQ(addBlockRecord("elsewhere/valve 2.dwg", "", &drawing), block);
  uninitDrawEngine();
}

TEST(DrawingQueries, NameLayoutsAndAskEntities) {
  KyDbDatabase drawing;
  auto* sheet = new KyDbLayout;
  sheet->setLayoutName("A3");
  setAt(drawing.layoutDictionaryId(), "A3", sheet);
  EXPECT_EQ(getLayoutId(&drawing, "A3"), sheet->objectId());
  std::vector<QvStringA> names;
  EXPECT_TRUE(GetAllLayoutName(&drawing, names, false) && GetAllLayoutName(&drawing, names, true));
  // Both calls append to the same list: Model and A3 with false, A3 alone with true.
  EXPECT_EQ(names, std::vector<QvStringA>({"Model", "A3", "A3"}));

  const KyDbObjectId line = addEntity(drawing, new KyDbLine({}, {4, 0, 0}));
  const KyDbObjectId solid = addEntity(drawing, new KyDbSolid({}, {4, 0, 0}, {0, 8, 0}));
  double toLine = 0, toSolid = 0;
  // From (7, 4) to (4, 0) is exactly 5, by sides of 3 and 4. For the solid that is the distance to
  // its corner; its slanted edge comes nearer, about 4.47 at (3, 2).
  EXPECT_TRUE(getNearestDistance(line, {7, 4, 0}, toLine) && getNearestDistance(solid, {7, 4, 0}, toSolid));
  EXPECT_TRUE(toLine == 5 && toSolid == 5);
  EXPECT_FALSE(isOnLockedLayer(line));
  QvWritable<KyDbLayerTableRecord>(drawing.clayer())->setIsLocked(true);
  // The line was added without naming a layer, so locking the current one locks it. A null id
  // counts as locked too.
  EXPECT_TRUE(isOnLockedLayer(line) && isOnLockedLayer(KyDbObjectId()));
}

}  // namespace
