/*
 * Passes values through QvFileFiler into a stream in memory and reads them back. The fixture adds
 * a check to Records, from which the tests take their databases and streams. Every kind of value
 * goes through four forms of the stream; further tests cover texts at their greatest length,
 * damaged lengths, and object ids, which come back as bare words.
 */
#include "files/records/filer.h"

#include <map>

#include "records.h"

namespace {

// The values survive each form exactly: 0.25 and 0.5 lose nothing in four bytes, and z is 0
// because a point in the plane drops it. An unsigned type gets a large value from -2, such as 254
// in a uint8_t.
template <class T>
T sample() {
  if constexpr (std::is_same_v<T, bool>) return true;
  if constexpr (std::is_integral_v<T>) return static_cast<T>(-2);
  if constexpr (std::is_floating_point_v<T>) return 0.25;
  if constexpr (std::is_same_v<T, QvStringA>) return "abc";
  if constexpr (std::is_same_v<T, kds_binary>) return {1, 0, 2};
  if constexpr (requires(T value) { value.z; }) {
    return {0.5, -2, 0};  // points may go without the last one
  } else if constexpr (requires(T value) { value.x; }) {
    return {0.5, -2};
  }
  if constexpr (std::is_same_v<T, KyGeScale3d>) return {1, 2, 3};
  return {};
}

// How many bytes a value takes: with reals in eight bytes, in four, and both again with points in the plane.
const std::map<std::string, std::array<uint32_t, 4>> kLengths = {
    {"Vector3d", {24, 12, 24, 12}},  {"Vector2d", {16, 8, 16, 8}}, {"Point3d", {24, 12, 16, 8}},
    {"3dPoint3d", {24, 12, 24, 12}}, {"Double", {8, 8, 8, 8}},     {"Real", {8, 4, 8, 4}},
    {"Scale3d", {24, 12, 24, 12}},   {"Point2d", {16, 8, 16, 8}},  {"Float", {4, 4, 4, 4}},
    {"Int", {4, 4, 4, 4}},           {"Long", {4, 4, 4, 4}},       {"Int32", {4, 4, 4, 4}},
    {"UInt32", {4, 4, 4, 4}},        {"Color", {4, 4, 4, 4}},      {"Int64", {8, 8, 8, 8}},
    {"UInt64", {8, 8, 8, 8}},        {"Int16", {2, 2, 2, 2}},      {"UInt16", {2, 2, 2, 2}},
    {"Int8", {1, 1, 1, 1}},          {"UInt8", {1, 1, 1, 1}},      {"Bool", {1, 1, 1, 1}},
    {"Boolean", {1, 1, 1, 1}},       {"String", {5, 5, 5, 5}},     {"StringVar", {5, 5, 5, 5}},
    {"BigString", {5, 5, 5, 5}},     {"BChunk", {7, 7, 7, 7}},
};
constexpr std::array<uint32_t, 4> kIdLengths = {8, 8, 8, 8};

class Filer : public Records {
 protected:
  template <class Write, class Read>
  void check(const std::string& name, Write writeValue, Read readsValue) {
    const auto found = kLengths.find(name);
    const std::array<uint32_t, 4>& lengths = found != kLengths.end() ? found->second : kIdLengths;
    for (size_t form = 0; form < 4; ++form) {
      SCOPED_TRACE(name + ", form " + std::to_string(form));
      QvFileWriteStreamMemory stream;
      // Bit 0 of the form selects short reals and bit 1 flat points, so Point3d takes 24, 12, 16
      // and 8 bytes in forms 0 to 3.
      stream.realsAsFloat = form & 1;
      stream.pointsAs2d = form & 2;
      QvFileWrite to(source, stream);
      QvFileFiler filer(to, 1);
      EXPECT_EQ(writeValue(filer), Kyad::eOk);
      EXPECT_EQ(stream.tell(), lengths[form]);

      in.attach(stream.bytes());
      // The bytes don't tell their form, so the reader needs the same flags before it reads.
      in.realsAsFloat = stream.realsAsFloat;
      in.pointsAs2d = stream.pointsAs2d;
      QvFileRead from(target, in, head);
      QvFileFiler reader(from, 1, nullptr);
      EXPECT_TRUE(readsValue(reader));
      EXPECT_EQ(in.left(), 0);
      EXPECT_EQ(in.status(), Kyad::eOk);
    }
  }
};

}  // namespace

TEST_F(Filer, EveryKindOfValueHasItsWidthAndComesBack) {
#define KY_CHECK(Name, Type)                                                       \
  check(                                                                           \
      #Name, [](QvFileFiler& filer) { return filer.write##Name(sample<Type>()); }, \
      [](QvFileFiler& filer) {                                                     \
        Type value{};                                                              \
        return filer.read##Name(&value) == Kyad::eOk && value == sample<Type>();   \
      });
  KY_FILER_VALUES(KY_CHECK)
#undef KY_CHECK
}

TEST_F(Filer, TextsThatAreTooLongCannotBeSaved) {
  // With the two bytes of its length, this text fills 32768 bytes.
  const QvStringA longest = QvStringA::fromBytes(std::string(32766, 'a'));
  EXPECT_EQ(writeText(write, longest), Kyad::eOk);
  EXPECT_EQ(out.tell(), 32768);
  const KyDbLine* line = add(new KyDbLine);
  write.object = line;
  QvFileFiler filer(write, 1);
  // A refused text leaves an empty one in the stream, so later values keep their places. The
  // failure stays in the status although the next write succeeds.
  EXPECT_EQ(filer.writeString(longest + "a"), Kyad::eInvalidInput);
  EXPECT_EQ(filer.writeString("b"), Kyad::eOk);
  EXPECT_EQ(write.status(), Kyad::eInvalidInput) << "whether or not the object has looked";
  EXPECT_NE(write.failure().find(line->imp()->handle().getString().bytes()), std::string::npos);

  QvFileRead& from = startReading();
  EXPECT_EQ(readText(from), longest);
  EXPECT_EQ(readText(from), "");
  EXPECT_EQ(readText(from), "b");
}

TEST_F(Filer, DamagedLengthsEndTheReading) {
  // The first text has length 3 but ends at the zero inside it. The others promise more than there
  // is: 4 bytes where 3 follow, 0xFFFF, and a length cut to one byte.
  struct {
    std::string bytes;
    QvStringA text;
    Kyad::ErrorStatus status;
  } const cases[] = {
      {{"\3\0a\0b", 5}, "a", Kyad::eOk},
      {{"\4\0abc", 5}, "", Kyad::eDataShort},
      {{"\xFF\xFF"
        "abc",
        5},
       "",
       Kyad::eDataShort},
      {"\1", "", Kyad::eDataShort},
  };
  for (const auto& [bytes, text, status] : cases) {
    EXPECT_EQ(readText(startReading(bytes)), text);
    EXPECT_EQ(read->status(), status);
  }
  // A chunk's length takes four bytes. Its old content must go on failure, which is why it starts
  // with one byte.
  QvFileFiler filer(startReading({"\xFF\xFF\xFF\xFF\1\2", 6}), 1, nullptr);
  kds_binary chunk{1};
  EXPECT_EQ(filer.readBChunk(&chunk), Kyad::eDataShort);
  EXPECT_TRUE(chunk.empty());
}

TEST_F(Filer, IdsAreWordsThatMeanNothingYet) {
  const KyDbLine* line = add(new KyDbLine);
  const KyDbObjectId foreign = target.modelSpace();
  std::vector<uint64_t> written, words;
  QvFileFiler slots(write, 1, &written);
  QvFileWrite byHandle(source, out, QvFileWords::kHandles);
  QvFileFiler handles(byHandle, 1, &written);
  // Both filers append to one list, slots first. The id from the other database gives its slot
  // there, but 0 as a handle.
  for (QvFileFiler* filer : {&slots, &handles}) {
    filer->writeObjectId({});
    filer->writeHardPointerId(line->objectId());
    filer->writeSoftOwnershipId(foreign);
  }
  EXPECT_EQ(written, (std::vector<uint64_t>{0, QvIdRange::slotOf(line->objectId().record()),
                                            QvIdRange::slotOf(foreign.record()), 0,
                                            line->imp()->handle().value(), 0}));

  QvFileFiler filer(startReading(), 1, &words);
  for (size_t i = 0; i < written.size(); ++i) {
    // Starts as a real id, so that a null one afterwards shows that reading has set it.
    KyDbObjectId id = foreign;
    EXPECT_EQ(filer.readObjectId(&id), Kyad::eOk);
    EXPECT_TRUE(id.isNull());
  }
  EXPECT_EQ(words, written);
}
