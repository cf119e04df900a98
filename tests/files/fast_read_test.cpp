/*
 * Checks the name under which a drawing's buffer copy is kept, and when that copy can be written.
 * Both tests set the data directory first, because the names start with it.
 */
#include "files/facade/fast_read.h"

#include <gtest/gtest.h>

#include "files/facade/engine.h"
#include "foundation/kernel_data.h"
#include "platform/temporary_folder.h"

TEST(FastRead, EachPathHasACopyOfItsOwn) {
  getDataDirectory() = "/data";
  const struct {
    const char* path;
    const char* copy;
  } cases[] = {
      {"", "/data/qvbuf/.811c9dc5.3.qvbuf"},
      {"a", "/data/qvbuf/a.e40c292c.3.qvbuf"},
      {"D:\\work/a.b.dwg", "/data/qvbuf/a.b.ad138d84.3.qvbuf"},
      {"d:\\work/a.b.dwg", "/data/qvbuf/a.b.62e975a4.3.qvbuf"},
      {"folder/", "/data/qvbuf/.3b486bf6.3.qvbuf"},
  };
  // The digits depend on the whole path: D: and d: share the name a.b but get different copies,
  // and so do the empty path and "folder/".
  for (const auto& [path, copy] : cases) EXPECT_EQ(QvFastRead::GetBufferFileName(path), copy);
}

TEST(FastRead, TheCopyIsTheActiveDrawing) {
  const TemporaryFolder folder;
  getDataDirectory() = folder.path();
  EXPECT_FALSE(QvFastRead::WriteBufferFile("a.dwg"));
  initDrawEngine();
  createDrawView(100, 100)->database().setLtscale(3);
  EXPECT_TRUE(QvFastRead::WriteBufferFile("a.dwg"));
  KyDbDatabase copy;
  EXPECT_EQ(copy.readFile(QvFastRead::GetBufferFileName("a.dwg")), Kyad::eOk);
  EXPECT_EQ(copy.ltscale(), 3);
  getDataDirectory() = folder / "missing";
  EXPECT_FALSE(QvFastRead::WriteBufferFile("a.dwg"));
  uninitDrawEngine();
}
