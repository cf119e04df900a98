/*
 * Checks how extended data is kept apart by application, how long texts are split, and how the
 * annotative flag is read. The fixture holds one object: set() merges groups into it, and all()
 * renders the joined data as text, so that "/a=2/B=3" stands for two applications with one string
 * each. Names are compared without regard to case.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "database/test_object.h"

namespace {

struct ExtendedData : testing::Test {
  TestObject object;

  // Pairs of an application and its text; without a text only the name.
  void set(std::vector<std::pair<const char*, const char*>> groups) {
    // Code 1001 starts an application's group and 1000 holds a string. The 0 ends the argument
    // list.
    KrxDbgRbList chain;
    for (const auto& [application, text] : groups) {
      chain.addTail(Qv::kyutBuildList(1001, application, 0));
      if (text) chain.addTail(Qv::kyutBuildList(1000, text, 0));
    }
    EXPECT_EQ(object.setXData(chain), Kyad::eOk);
  }
  // Reads each value as a string, so it suits only chains of names and texts.
  std::string all() const {
    const QvResbufChain chain(object.xData());
    std::string text;
    for (const resbuf* node = chain.get(); node; node = node->next) {
      text += (node->type == 1001 ? "/" : "=") + std::string(node->value.string);
    }
    return text;
  }
};

}  // namespace

TEST_F(ExtendedData, EachApplicationHasItsOwn) {
  EXPECT_FALSE(object.xData());
  set({{"b", "1"}, {"a", "2"}, {"B", "3"}});
  // "B" replaces the data of "b" and takes its place at the end, behind "a".
  EXPECT_EQ(all(), "/a=2/B=3");
  EXPECT_TRUE(object.isHaveExData("A"));
  EXPECT_EQ(object.getConstXData("b"), object.getConstXData("B"));

  set({{"c", "4"}, {"a", nullptr}});
  // A name without data removes that application's group. "B" was not mentioned and stays.
  EXPECT_EQ(all(), "/B=3/c=4");
  object.delXData("C");
  EXPECT_EQ(all(), "/B=3");
  // An empty name removes the data of all applications.
  object.delXData("");
  EXPECT_FALSE(object.GetInnerExData());

  // Data needs an application name that is not empty, and it must come first.
  const QvResbufChain nameless(Qv::kyutBuildList(1001, "", 1000, "text", 0));
  const QvResbufChain headless(Qv::kyutBuildList(1000, "text", 0));
  for (const resbuf* chain : {nameless.get(), headless.get(), static_cast<resbuf*>(nullptr)}) {
    EXPECT_EQ(object.setXData(chain), Kyad::eInvalidInput);
  }
}

TEST_F(ExtendedData, LongTextsAreCutBetweenCharacters) {
  // The two bytes of a Chinese character stand across the first border.
  const QvStringA text = QvStringA::fromBytes(std::string(249, 'x') + "\xD6\xD0" + std::string(300, 'y'));
  EXPECT_FALSE(object.SegmentedWritingStringxData("", text));
  EXPECT_TRUE(object.SegmentedWritingStringxData("image", text));
  std::vector<size_t> lengths;
  // The chain starts at the first piece of text, without a node for the name.
  for (const resbuf* node = object.getConstXData("IMAGE"); node; node = node->next) {
    lengths.push_back(std::string(node->value.string).size());
  }
  // A piece holds at most 250 bytes. The first stops at 249 because the two-byte character would
  // not fit, the second takes that character and 248 of the y's, and 52 remain.
  EXPECT_EQ(lengths, (std::vector<size_t>{249, 250, 52}));
  QvStringA read;
  EXPECT_TRUE(object.SegmentedReadStringxData("Image", read));
  EXPECT_EQ(read, text);

  // In the joined data it must not pass for the data of the application before.
  object.SegmentedWritingStringxData("image", "short");
  set({{"a", "1"}});
  EXPECT_EQ(all(), "/a=1/IMAGE=short");

  // Writing an empty text succeeds but leaves nothing to read, and the failed read empties its
  // output.
  EXPECT_TRUE(object.SegmentedWritingStringxData("image", ""));
  EXPECT_FALSE(object.SegmentedReadStringxData("image", read));
  EXPECT_TRUE(read.empty());
}

TEST_F(ExtendedData, AnnotativeByTheFourthItem) {
  EXPECT_FALSE(object.isAnnotativeByXdata());
  // Counting the name as the first item, the 1070 value is the fourth, and only its value differs
  // between the two rounds.
  for (const int16_t value : {0, 1}) {
    const QvResbufChain chain(
        Qv::kyutBuildList(1001, "AcadAnnotative", 1000, "AnnotativeData", 1002, "{", 1070, value, 0));
    object.setXData(chain.get());
    EXPECT_EQ(object.isAnnotativeByXdata(), value == 1);
  }
  set({{"AcadAnnotative", "short"}});
  // A group that ends before its fourth item counts as not annotative.
  EXPECT_FALSE(object.isAnnotativeByXdata());
}
