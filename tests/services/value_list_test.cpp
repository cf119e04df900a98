/*
 * Checks QvResbuf, a list of typed values that wraps a chain of resbuf nodes. Values are added
 * under a code, read back by index and type, handed over as whole chains, and written to or read
 * from JSON. Wrong codes, indexes, types and texts have to lead to a default, a dropped item or a
 * refusal. Chains and objects change hands through pointers that are set to null.
 */
#include "services/value_list.h"

#include <gtest/gtest.h>

#include <limits>

#include "database/ids/id_list.h"
#include "database/tables/object_names.h"
#include "database/tables/symbol_table.h"

namespace {

// Goes by the list's own count, so it also shows whether an item was added or dropped.
std::vector<int32_t> codesOf(const QvResbuf& list) {
  std::vector<int32_t> codes;
  for (int32_t i = 0; i < list.GetCount(); ++i) codes.push_back(list.ItemDataDxf(i));
  return codes;
}

}  // namespace

// A code is kept if it can hold the kind of value added, and otherwise gives way to the general
// code of that kind. For the doubles, 40 stays while 8 and 70,000 become 1040. Without a code the
// general one is used too. The application name brings two items, the mark -3 and then 1001.
TEST(ValueList, ReplacesCodesThatHoldSomethingElse) {
  QvResbuf list;
  for (const int32_t code : {QvResbuf::kNoCode, 40, 8, 70'000}) list.AddDouble(2.5, code);
  for (const int32_t code : {QvResbuf::kNoCode, 70, 40}) list.AddLong(7, code);
  for (const int32_t code : {QvResbuf::kNoCode, 8, 5020, -4, 70}) list.AddString("t", code);
  for (const int32_t code : {QvResbuf::kNoCode, 10, 40}) list.AddPoint({1, 2, 3}, code);
  for (const int32_t code : {QvResbuf::kNoCode, -8003, 5}) list.AddObjectId({}, code);
  list.AddAppName("app");
  EXPECT_EQ(codesOf(list),
            (std::vector<int32_t>{1040, 40,   1040, 1040, 1071, 70,    1071,  1000,  8,  5020,
                                  -4,   1000, 1010, 10,   1010, -8000, -8003, -8000, -3, 1001}));
}

TEST(ValueList, AnswersZeroForWhatIsNotThere) {
  QvResbuf list;
  list.AddLong(-7, 70);
  bool ok = false;
  EXPECT_EQ(list.AtLong(0, &ok), -7);
  EXPECT_TRUE(ok);
  // Index 0 holds an integer, so it answers zero for the other types just as the indexes outside
  // the list do.
  for (const int32_t index : {0, -1, 1}) {
    SCOPED_TRACE(index);
    // Set to true again, so that a call that didn't write its answer would be noticed.
    ok = true;
    EXPECT_EQ(list.AtDouble(index, &ok), 0);
    EXPECT_FALSE(ok);
    EXPECT_EQ(list.AtString(index), "");
    EXPECT_EQ(list.AtPoint(index), KyGePoint3d());
    EXPECT_FALSE(list.AtObject(index));
  }
  EXPECT_EQ(list.ItemDataDxf(1), kBufferError);
  EXPECT_EQ(list.ItemDataType(0), kShortValue);
  // Indexes outside the list remove nothing.
  list.Remove(1);
  list.Remove(-1);
  EXPECT_EQ(list.GetCount(), 1);
  list.Remove(0);
  EXPECT_EQ(list.GetCount(), 0);
  EXPECT_FALSE(list.GetResbuf());
}

TEST(ValueList, PassesChainsOn) {
  QvResbuf list;
  resbuf* chain = Qv::kyutBuildList(1001, "app", 1040, 2.5, 1040, 3.5, 0);
  // The list takes the chain over and sets the caller's pointer to null, so it can't be freed
  // twice. Adding an object below works the same way, which is why its address is kept apart for
  // the comparison.
  list.Init(chain);
  EXPECT_FALSE(chain);
  KyRxObject* object = new KyRxObject;
  const KyRxObject* const added = object;
  list.AddObject(object);
  EXPECT_FALSE(object);
  EXPECT_EQ(list.AtObject(3), added);
  KyArray<double> values;
  list.getDoubleArray(values);
  EXPECT_EQ(std::vector<double>(values.begin(), values.end()), (std::vector<double>{2.5, 3.5}));

  QvResbuf copy;
  // This chain is a copy, so both lists can own theirs. The object at the end is left out of it.
  resbuf* copies = list.GetResbuf();
  copy.Init(copies);
  EXPECT_EQ(codesOf(copy), (std::vector<int32_t>{1001, 1040, 1040})) << "objects aren't copied";
}

TEST(ValueList, KnowsWhenAnObjectIsGone) {
  QvDrawingRecords records;
  QvIdList objects(records);
  auto* object = new KyDbSymbolTableRecord;
  objects.add(object, nullptr);
  const KyDbObjectId id = object->objectId();
  QvResbuf list;
  list.AddObjectId(id);
  EXPECT_EQ(list.AtObjectId(0), id);
  // The record outlives its object and is given up in a second step, so it has to be released
  // after the object is destroyed. The list must then answer with a null id.
  objects.destroy(id.record());
  QvIdRecordStore::release(id.record());
  EXPECT_TRUE(list.AtObjectId(0).isNull());
}

TEST(ValueList, ReadsAndWritesJson) {
  QvResbuf list;
  list.AddAppName("app");
  list.AddLong(1);
  list.AddLong(-2, 70);
  list.AddDouble(2.5, 40);
  // JSON has no number for infinity, so null is written.
  list.AddDouble(std::numeric_limits<double>::infinity());
  list.AddPoint({1, 2.5, 0}, 10);
  // The list holds its text in the ANSI code page, while the JSON is UTF-8.
  list.AddString(utf8ToAnsi("\"\u56fe").c_str(), 8);
  list.AddString("LINE", 5020);
  list.AddObjectId({}, -8003);
  KyRxObject* object = new KyRxObject;
  list.AddObject(object);
  // The type is the general code of the value and dxf the code it was added under, so -2 under 70
  // has type 1071. The mark -3 before the application name isn't written.
  const std::string json =
      R"([{"type":1001,"dxf":1001,"val":"app"},{"type":1071,"dxf":1071,"val":1},)"
      R"({"type":1071,"dxf":70,"val":-2},{"type":1040,"dxf":40,"val":2.5},{"type":1040,"dxf":1040,"val":null},)"
      R"({"type":1010,"dxf":10,"val":{"x":1.0,"y":2.5,"z":0.0}},{"type":1000,"dxf":8,"val":"\")"
      "\u56fe"
      R"("},{"type":5020,"dxf":5020,"val":"LINE"},{"type":-8000,"dxf":-8003,"val":0},)"
      R"({"type":-8500,"dxf":-8500,"val":0}])";
  std::string written;
  EXPECT_TRUE(list.getJson(written));
  EXPECT_EQ(written, json);

  QvResbuf read;
  EXPECT_TRUE(read.setJson(json));
  EXPECT_EQ(read.GetCount(), 9) << "all but the object";
  // Without that mark the items move up by one, so the text at 7 is read back at 6.
  EXPECT_EQ(read.AtString(6), list.AtString(7));
  EXPECT_EQ(read.AtPoint(5), KyGePoint3d(1, 2.5, 0));
}

TEST(ValueList, SurvivesAnyJson) {
  // Elements that aren't objects are skipped, and an empty object becomes an item with code 0.
  // Some types can't be read and are dropped, among them 5016 and 5004. A number too large for its
  // type still gives an item.
  const struct {
    const char* json;
    bool isRead;
    std::vector<int32_t> codes;
  } cases[] = {
      {"", false, {}},
      {"{}", false, {}},
      {"[", false, {}},
      {"[]", true, {}},
      {R"([1,"a",null,[],{}])", true, {0}},
      {R"([{"type":1071,"dxf":1,"val":1}])", true, {1071}},  // would take the number for a text
      {R"([{"type":1010,"dxf":10,"val":{"x":1,"y":2}},{"type":1010,"val":7}])", true, {10, 1010}},
      {R"([{"type":-3},{"type":5016},{"type":1071,"val":1e300},{"type":40}])", true, {-3, 1071, 40}},
      {R"([{"type":-8000,"dxf":-8001,"val":4000000000}])", true, {-8001}},
      {R"([{"type":-8001},{"type":5004,"val":1},{"type":-4,"val":"<"}])", true, {}},
  };
  QvResbuf list;
  for (const auto& [json, isRead, codes] : cases) {
    SCOPED_TRACE(json);
    // Leaves something in the list beforehand. Reading has to replace it, and a text that can't be
    // read has to leave the list empty.
    list.AddLong(1);
    EXPECT_EQ(list.setJson(json), isRead);
    EXPECT_EQ(codesOf(list), codes);
  }
  // A million open brackets have to be refused without a call for each level, which would use up
  // the stack.
  EXPECT_FALSE(list.setJson(std::string(1'000'000, '[')));
}
