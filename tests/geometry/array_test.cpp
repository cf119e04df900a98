/*
 * Checks how the array grows, moves its elements, fills fresh slots and keeps its storage. The
 * length in use and the length allocated are set and compared separately, and many expectations
 * rest on the second one. The tests need no shared state, as each builds its own arrays.
 */
#include "geometry/basics/array.h"

#include <gtest/gtest.h>

#include <vector>

#include "geometry/basics/values.h"

namespace {

template <class T>
KyArray<T> filled(int32_t length) {
  KyArray<T> array;
  array.setPhysicalLength(length);
  array.setLogicalLength(length);
  return array;
}

template <class T>
int32_t growthOfAFullArray(int32_t length) {
  // Both lengths are equal here, so the append has no free slot and must grow the array by one
  // step.
  KyArray<T> array = filled<T>(length);
  array.append({});
  return array.physicalLength() - length;
}

struct Colour {
  uint8_t method = 3;
};

}  // namespace

TEST(Array, DoublesUntil64KilobytesThenGrowsByThem) {
  EXPECT_EQ(growthOfAFullArray<double>(0), 8);
  EXPECT_EQ(growthOfAFullArray<double>(16), 16);
  EXPECT_EQ(growthOfAFullArray<double>(8191), 8191);
  EXPECT_EQ(growthOfAFullArray<double>(8192), 8192);
  EXPECT_EQ(growthOfAFullArray<double>(10000), 8192);
  // A point takes 24 bytes, so 2731 of them exceed 65536 bytes. The step is then 65536 / 24 =
  // 2730, not a doubling.
  EXPECT_EQ(growthOfAFullArray<KyGePoint3d>(2731), 2730);
  // A longer length asked for is at least one step more.
  EXPECT_EQ(filled<double>(10).setLogicalLength(12).physicalLength(), 20);
  EXPECT_EQ(filled<double>(10).setLogicalLength(50).physicalLength(), 50);
}

TEST(Array, InsertsAndRemovesAnywhereEvenItsOwnElements) {
  KyArray<int> array(3);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(array.append(i), i);
  // The arguments are references into the array itself, which growing and shifting could spoil.
  // The steps give 2 0 1 2, then 2 0 1 2 0, then 2 1 2 0.
  array.insertAt(0, array[2]).insertAt(4, array[1]).removeAt(1);
  EXPECT_EQ(std::vector<int>(array.begin(), array.end()), (std::vector<int>{2, 1, 2, 0}));
  for (int i = 0; i < 1000; ++i) array.append(array[0]);
  EXPECT_EQ(array[1003], 2);
  EXPECT_EQ(array.length(), 1004);
}

TEST(Array, FreshSlotsHoldTheDefaultValue) {
  KyArray<double> array = {1, 2, 3};
  // The old 2 and 3 must not come back when the length grows again.
  array.setLogicalLength(1).setPhysicalLength(100).setLogicalLength(100);
  EXPECT_EQ(array[0], 1);
  EXPECT_EQ(std::count(array.begin(), array.end(), 0.0), 99);
  EXPECT_EQ(filled<Colour>(9)[8].method, 3);
}

TEST(Array, CopiesKeepTheirStorageWhereTheyCan) {
  const KyArray<int> three = {1, 2, 3};
  KyArray<int> large = filled<int>(50), small;
  const int* storage = large.begin();
  large = three;
  EXPECT_EQ(large.begin(), storage);
  EXPECT_EQ(large.physicalLength(), 50);
  EXPECT_EQ(large.length(), 3);
  small = three;
  EXPECT_EQ(small.physicalLength(), 3);
  EXPECT_EQ(small[2], 3);
  // A copy takes over the allocated length, 50, and not just the three elements in use.
  EXPECT_EQ(KyArray<int>(large).physicalLength(), 50);

  EXPECT_EQ(large.setLogicalLength(0).begin(), storage);
  EXPECT_EQ(large.setPhysicalLength(0).begin(), nullptr);
  EXPECT_EQ(small.setPhysicalLength(2).length(), 2);
}

TEST(Array, IsEmptyWhenItCannotGrow) {
  KyArray<char> array(INT32_MAX);
  array.setPhysicalLength(1).setLogicalLength(1);
  // One element plus the grow length exceeds the 32-bit range. The failed growth also drops the
  // element that was there.
  EXPECT_THROW(array.append('x'), std::bad_alloc);
  EXPECT_EQ(array.physicalLength(), 0);
  EXPECT_TRUE(array.isEmpty());
}

TEST(Array, GrowsWithoutAGrowLength) {
  KyArray<int> array(0);
  array.append(1);
  EXPECT_EQ(array[0], 1);
}
