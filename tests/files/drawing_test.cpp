#include <gtest/gtest.h>

#include "drawings.h"
#include "files/drawing_reader.h"
#include "files/drawing_writer.h"
#include "files/preloading_heads.h"
#include "foundation/configuration.h"
#include "platform/temporary_folder.h"

namespace {

class Drawing : public testing::Test {
 protected:
  TemporaryFolder folder;
  const std::string path = folder / "drawing.qvweb";
  KyDbDatabase drawing, reopened;
};

}  // namespace

// Entities stand newest first in a file and are added in that order, so every second file has the old one.
TEST_F(Drawing, IsTheSameAfterTwoFiles) {
  fillDrawing(drawing);
  ASSERT_EQ(QvFileOpt::saveAs(drawing, path), Kyad::eOk);
  ASSERT_EQ(QvFileOpt::readFile(path, reopened), Kyad::eOk);
  KyDbDatabase again;
  ASSERT_EQ(QvFileOpt::saveAs(reopened, path), Kyad::eOk);
  ASSERT_EQ(QvFileOpt::readFile(path, again), Kyad::eOk);
  EXPECT_TRUE(bodyOf(again) == bodyOf(drawing));
  EXPECT_EQ(entitiesOf(reopened).size(), 2);
  EXPECT_FALSE(reopened.isModifyed());
}
