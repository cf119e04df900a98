/*
 * Checks the filers that write bare values into a byte buffer and read them back, with no marks of
 * type between them. The size of each value therefore decides what still fits, both when writing
 * to a limited buffer and when reading near its end.
 */
#include "database/values/flat_filer.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

namespace {

TEST(FlatFiler, WritesBareValues) {
  // The values take 1 + 2 + 4 + 8 = 15 bytes, so one more of 2 bytes does not fit into 16.
  KyDbDwgMemoryWriteFiler filer(16);
  filer.writeInt8(1);
  filer.writeInt16(2);
  filer.writeInt32(3);
  filer.writeReal(4);
  EXPECT_EQ(filer.writeInt16(5), Kyad::eDataShort);

  void* bytes = std::malloc(3);  // the filer frees it
  uint32_t length;
  filer.GetData(bytes, length);
  const auto* first = static_cast<uint8_t*>(bytes);
  EXPECT_EQ(std::vector<uint8_t>(first, first + length),
            (std::vector<uint8_t>{1, 2, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x10, 0x40}));
  std::free(bytes);
}

TEST(FlatFiler, ReadsNothingPastTheEnd) {
  KyDbDwgMemoryWriteFiler filer(64);
  filer.writeColor({1, 2, 3});
  filer.writeVector3d({1, 2, 3});
  uint32_t length;
  const uint8_t* bytes = filer.Data(&length);
  // 4 bytes for the colour and three reals of 8 each.
  ASSERT_EQ(length, 28u);

  KyDbDwgMemoryReadFiler reader(bytes, length - 1);
  KyCmColor color;
  KyGeVector3d vector(7, 8, 9);
  EXPECT_EQ(reader.readColor(color), Kyad::eOk);
  EXPECT_EQ(color, KyCmColor(1, 2, 3));
  EXPECT_EQ(reader.readVector3d(&vector), Kyad::eDataShort);
  // Only 7 bytes were left for the third real, so z keeps its 9.
  EXPECT_EQ(vector, KyGeVector3d(1, 2, 9));
  int64_t wide = 6;
  int32_t number = 6;
  // A failed read takes nothing: the 7 bytes remain, and the next read uses 4 of them.
  EXPECT_EQ(reader.readInt64(&wide), Kyad::eDataShort);
  EXPECT_EQ(wide, 6);
  EXPECT_EQ(reader.readInt32(&number), Kyad::eOk);
  // With 3 bytes left a colour still answers eOk, but comes back as 0.
  EXPECT_EQ(reader.readColor(color), Kyad::eOk);
  EXPECT_EQ(color.color(), 0u);
  KyDbHardPointerId id;
  id.setFromOldId(5);
  EXPECT_EQ(reader.readHardPointerId(id), Kyad::eDataShort);
  EXPECT_TRUE(id.isNull());
}

}  // namespace
