/*
 * Checks the filers that keep a list of typed values in memory, used for copying, undo and deep
 * cloning. Most tests write some values, seek back to the start and read them, including with
 * another type than was written. Others look at the same values as a resbuf chain, walk through
 * the ids among them, or move them from one filer to another.
 */
#include "database/values/memory_filer.h"

#include <gtest/gtest.h>

#include <string>

namespace {

template <class T>
T sample() {
  if constexpr (std::is_floating_point_v<T>) {
    return -1.5;
  } else if constexpr (std::is_integral_v<T>) {
    // Becomes a very large number for unsigned types, which tests their upper bits.
    return static_cast<T>(-2);
  } else if constexpr (std::is_base_of_v<KyDbObjectId, T>) {
    KyDbObjectId id;
    // Wider than 32 bits, so a shortened id would show.
    id.setFromOldId(0x123456789A);
    return id;
  } else if constexpr (std::is_same_v<T, QvStringA>) {
    return "text";
  } else if constexpr (std::is_same_v<T, kds_binary>) {
    return {1, 0, 2};
  } else if constexpr (std::is_constructible_v<T, double, double, double>) {
    // Serves the points, vectors and scales, which are made from three numbers.
    return {1.5, -2, 3};
  } else {
    return T{7, 8};
  }
}
template <>
KyCmColor sample<KyCmColor>() {
  // A colour gets three byte values instead of the 1.5, -2 and 3 above.
  return {1, 2, 3};
}

TEST(MemoryFiler, EveryKindComesBack) {
  KyDbDwgCopyFiler filer;
// KY_FILER_VALUES applies the macro to each kind in its list. Writing and reading use the same
// list, so the order matches.
#define WRITE(Name, Type) filer.write##Name(sample<Type>());
  KY_FILER_VALUES(WRITE)
#undef WRITE
  filer.seek(0, 0);
#define READ(Name, Type)                                     \
  {                                                          \
    Type value{};                                            \
    EXPECT_TRUE(filer.nextIs(KyDbDwgFiler::Value::k##Name)); \
    EXPECT_EQ(filer.read##Name(&value), Kyad::eOk);          \
    EXPECT_TRUE(value == sample<Type>()) << #Name;           \
  }
  KY_FILER_VALUES(READ)
#undef READ
  EXPECT_EQ(filer.readResbuf(), nullptr);
}

TEST(MemoryFiler, NumbersKeepTheBitsOfTheirForm) {
  KyDbDwgCopyFiler filer;
  // writeInt() keeps 16 bits, so 70000 comes back as 70000 - 65536 = 4464, while writeLong() keeps
  // the whole number.
  filer.writeInt(70000);
  filer.writeLong(70000);
  // Written twice to read the same byte with a sign and without: 256 - 56 = 200.
  filer.writeInt8(-56);
  filer.writeInt8(-56);
  filer.writePoint2d({1, 2});
  filer.seek(0, 0);
  int32_t number;
  uint8_t byte;
  KyGePoint3d point(5, 5, 5);
  filer.readInt(&number);
  EXPECT_EQ(number, 4464);
  filer.readLong(&number);
  EXPECT_EQ(number, 70000);
  filer.readInt(&number);
  EXPECT_EQ(number, -56);
  filer.readUInt8(&byte);
  EXPECT_EQ(byte, 200);
  // A 2D point may be read as a 3D one; z is set to 0.
  filer.readPoint3d(&point);
  EXPECT_EQ(point, KyGePoint3d(1, 2, 0));
}

TEST(MemoryFiler, AReadOfAnotherTypeTakesNothing) {
  KyDbDwgCopyFiler filer;
  filer.writeString("kept");
  filer.seek(0, 0);
  double real = 5;
  KyGeScale3d scale;
  KyCmColor color;
  KyDbHardPointerId id = sample<KyDbHardPointerId>();
  // These reads meet a string. They reset their results, and the string stays next in line.
  filer.readReal(&real);
  filer.readScale3d(&scale);
  filer.readColor(color);
  filer.readHardPointerId(&id);
  EXPECT_EQ(real, 0);
  EXPECT_EQ(scale, KyGeScale3d(0, 0, 0));
  EXPECT_EQ(color.colorIndex(), 7);
  EXPECT_TRUE(id.isNull());

  QvFields fields(filer, QvFields::kRead);
  double preset = 2;
  fields.Real(preset);
  // Reading through QvFields differs: a value of another type leaves the preset alone.
  EXPECT_EQ(preset, 2);

  const char *text = nullptr, *none = "preset";
  filer.readString(text);
  // The pointer leads to text held by the filer, which must not move while the list grows.
  for (int i = 0; i < 1000; ++i) filer.writeReal(i);
  EXPECT_STREQ(text, "kept");
  filer.readString(none);
  EXPECT_STREQ(none, "preset");
}

TEST(MemoryFiler, ExtendedDataIsASectionOfItsOwn) {
  QvExtendedData data;
  // Four names go in and two come back. Angle values are dropped, so "LOST" has nothing left and
  // vanishes like "EMPTY", and "ONE" keeps only its text and its 5.
  data["EMPTY"];
  data["LOST"].reset(Qv::kyutBuildList(kAngleValue, 0.5, 0));
  data["ONE"].reset(Qv::kyutBuildList(1000, "text", kAngleValue, 0.5, 1070, 5, 0));
  data["TWO"].reset(Qv::kyutBuildList(1040, 2.5, 0));
  KyDbDwgCopyFiler filer;
  filer.writeXdata(data);
  // An empty section still has to be written, or the next readXdata() would run into the number
  // that follows.
  filer.writeXdata({});
  filer.writeLong(9);
  filer.seek(0, 0);

  QvExtendedData read, none;
  filer.readXdata(read);
  ASSERT_EQ(read.size(), 2u);
  const resbuf* one = read["ONE"].get();
  EXPECT_STREQ(one->value.string, "text");
  EXPECT_EQ(one->next->value.shortValue, 5);
  EXPECT_EQ(one->next->next, nullptr);
  EXPECT_EQ(read["TWO"]->value.real, 2.5);
  filer.readXdata(none);
  EXPECT_TRUE(none.empty());
  int32_t after;
  filer.readLong(&after);
  EXPECT_EQ(after, 9);
}

TEST(MemoryFiler, PositionsCountValues) {
  const struct {
    // Position at which the new value lands among the two already there. Targets outside 0 to 2
    // are cut to the nearest end, as 3 becomes 2, and the unknown origin 7 leads to the start.
    int32_t offset, whence, position;
  } cases[] = {{3, 0, 2}, {-5, 0, 0}, {-5, 1, 0}, {-1, 1, 1}, {-1, 2, 1}, {5, 2, 2}, {1, 7, 0}};
  for (const auto& row : cases) {
    KyDbDwgCopyFiler filer;
    filer.writeLong(0);
    filer.writeString("one");
    filer.seek(row.offset, row.whence);
    filer.writeReal(2);  // goes to where the filer stands
    // The filer stands at the end after the write, wherever the value was put in.
    EXPECT_EQ(filer.tell(), 3);
    const resbuf* node = filer.GetData();
    for (int i = 0; i < row.position; ++i) node = node->next;
    EXPECT_EQ(node->type, 1040) << row.offset << " from " << row.whence;
  }
}

TEST(MemoryFiler, IdsAreFoundAndReplacedInOrder) {
  const auto id = [](uint64_t word) {
    KyDbObjectId id;
    id.setFromOldId(word);
    return id;
  };
  KyDbDeepCloneFiler filer;
  filer.writeObjectId(id(1));
  filer.writeString("between");
  filer.writeHardPointerId(id(2));
  filer.writeInt64(3);
  filer.writeSoftOwnershipId(id(4));

  KyDbObjectId found;
  EXPECT_TRUE(filer.getNextDeepCloneObject(found));
  EXPECT_TRUE(filer.getNextDeepCloneObject(found));
  EXPECT_EQ(found, id(2));
  filer.seek(0, 0);
  // Inserting at the front shifts the values, but the scan must go on after the id 2 it had
  // reached.
  filer.writeString("a value pushed in before what was scanned");
  EXPECT_TRUE(filer.getNextOwnedObject(found));
  EXPECT_EQ(found, id(4));
  EXPECT_FALSE(filer.getNextDeepCloneObject(found));

  EXPECT_FALSE(filer.replaceId(KyArray<KyDbObjectId>{}));
  // Four ids are needed, not three, because the 64-bit integer takes a place as well. With a wrong
  // count nothing is replaced.
  EXPECT_FALSE(filer.replaceId(KyArray<KyDbObjectId>{id(5), id(6), id(7)}));
  EXPECT_TRUE(filer.replaceId(KyArray<KyDbObjectId>{id(5), id(6), id(7), id(8)}));
  filer.seek(-1, 2);
  KyDbSoftOwnershipId last;
  filer.readSoftOwnershipId(&last);
  EXPECT_EQ(last, id(8));
}

TEST(MemoryFiler, ValuesMoveAsABlockOrAsNodes) {
  KyDbUndoFiler filer;
  filer.writeString("text");
  filer.writeBChunk({1, 2});
  filer.writeUInt64(5);
  // The values move out as a whole and leave the first filer empty.
  KyDbUndoFiler second(filer.releaseValues());
  EXPECT_FALSE(filer.IsHaveData());
  EXPECT_STREQ(second.readResbuf()->value.string, "text");

  resbuf* chain = second.ReleaseData();
  EXPECT_FALSE(second.IsHaveData());
  // Hangs two more values behind the third node while the chain belongs to the test.
  chain->next->next->next = Qv::kyutBuildList(kAngleValue, 0.5, 1070, 6, 0);
  filer.SetData(chain);
  // SetData() takes the chain over and clears the pointer; the filer then stands behind the 5
  // values.
  EXPECT_EQ(chain, nullptr);
  EXPECT_EQ(filer.tell(), 5);
  filer.seek(1, 0);
  kds_binary bytes;
  uint64_t word;
  filer.readBChunk(&bytes);
  filer.readUInt64(&word);
  EXPECT_EQ(bytes, (kds_binary{1, 2}));
  EXPECT_EQ(word, 5u);
  // Here the angle value is kept, unlike in extended data.
  EXPECT_EQ(filer.readResbuf()->value.real, 0.5);
  EXPECT_EQ(filer.readResbuf()->value.shortValue, 6);
  EXPECT_EQ(filer.readResbuf(), nullptr);
}

TEST(MemoryFiler, TemporaryObjectsStayWhereTheyAre) {
  KyRxObject object, *read;
  KyDbDwgCopyFiler filer;
  filer.writeTempObject(&object);
  filer.seek(0, 0);
  // The chain shows null for the object; only readTempObject() gives the pointer back.
  EXPECT_EQ(filer.GetData()->value.object, nullptr);
  filer.readTempObject(read);
  EXPECT_EQ(read, &object);
  filer.readTempObject(read);
  EXPECT_EQ(read, nullptr);
}

}  // namespace
