#include "files/fast_read.h"

#include <gtest/gtest.h>

#include "foundation/kernel_data.h"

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
  for (const auto& [path, copy] : cases) EXPECT_EQ(QvFastRead::GetBufferFileName(path), copy);
}
