#include "database/values/result_buffer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "database/values/result_text.h"

namespace {

// The type codes of a chain and what its values look like.
std::string shown(const resbuf* chain) {
  std::string text;
  for (; chain; chain = chain->next) {
    QvStringA type, value;
    Qv::DxfToStr(chain, type, value);
    text += type.bytes() + " " + value.bytes() + (chain->next ? ", " : "");
  }
  return text;
}

resbuf* node(int type, const char* text) { return Qv::kyutBuildList(type, text, 0); }

struct Counted : KyRxObject {
  explicit Counted(int& living) : living(living) { ++living; }
  ~Counted() override { --living; }
  int& living;
};

TEST(ResultBuffer, EveryCodeHasAKind) {
  const struct {
    int code, kind;
  } cases[] = {{-1, kEntityValue},
               {-9001, kTextValue},
               {0, kTextValue},
               {9, kTextValue},
               {10, kPointValue},
               {18, kNoValue},
               {37, kNoValue},
               {38, kRealValue},
               {59, kRealValue},
               {79, kShortValue},
               {90, kLongValue},
               {102, kTextValue},
               {103, kNoValue},
               {105, kTextValue},
               {112, kTextValue},
               {149, kRealValue},
               {170, kShortValue},
               {219, kPointValue},
               {299, kShortValue},
               {309, kTextValue},
               {310, 310},
               {319, 319},
               {320, kEntityValue},
               {370, kShortValue},
               {390, kEntityValue},
               {400, kShortValue},
               {419, kTextValue},
               {420, kNoValue},
               {999, kTextValue},
               {1004, 1004},
               {1009, kTextValue},
               {1013, kPointValue},
               {1014, kNoValue},
               {1040, kRealValue},
               {1070, kShortValue},
               {1071, kLongValue},
               {1072, kNoValue},
               {4999, kNoValue},
               {kRealValue, kRealValue},
               {kNilValue, kNilValue},
               {-3, kExtendedDataMark},
               {-8003, -8003}};
  for (const auto& [code, kind] : cases) EXPECT_EQ(Qv::DXFToType(code), kind) << code;
}

TEST(ResultBuffer, ChainsAreBuiltFromPairs) {
  const double point[3] = {1, 2, 3};
  const int32_t name[2] = {0xAB, 7};
  const QvResbufChain chain(Qv::kyutBuildList(1001, "ACAD", kListBegin, 1070, 5, 1071, 70000, 1040, 2.5, 1010,
                                              point, -8003, uint64_t{64}, 340, name, kAngleValue, 0.5,
                                              kListEnd, 1000, nullptr, 0));
  EXPECT_EQ(shown(chain.get()),
            "1001 \"ACAD\", 5016 List Begin, 1070 5, 1071 70000, 1040 2.5, 1010 (1, 2, 3), -8003 *Unknown*, "
            "340 <Hard Pointer:       ab>, 5004 *Unknown*, 5017 List End, 1000 \"\"");

  EXPECT_EQ(Qv::kyutBuildList(0), nullptr);
  EXPECT_EQ(Qv::kyutBuildList(kNoValue), nullptr);
  // Nothing of these can be passed; the text before them is released.
  for (int refused : std::initializer_list<int>{20, 1004, 5008, kObjectValue, kReferredEntity, kNilValue}) {
    EXPECT_EQ(Qv::kyutBuildList(1000, "text", refused, 0), nullptr) << refused;
  }
}

TEST(ResultBuffer, CopiesOwnWhatTheyHold) {
  int living = 0;
  KrxDbgRbList list(Qv::kyutBuildList(1000, "text", kAngleValue, 0.5, 1040, 2.5, 0));
  resbuf* chunk = Qv::kyutNewRb(1004);
  ASSERT_EQ(Qv::kyutNewBuffer(reinterpret_cast<char*&>(chunk->value.chunk.bytes), 2), Kyad::eOk);
  chunk->value.chunk.length = 2;
  chunk->value.chunk.bytes[1] = 0xFE;
  list.addTail(chunk);
  resbuf* object = Qv::kyutNewRb(kObjectValue);
  object->value.object = new Counted(living);
  list.addTail(object);

  const QvResbufChain copy(Qv::DuplicateResBuf(list));
  EXPECT_EQ(Qv::DuplicateResBufNode(object), nullptr);
  list.removeAll();
  EXPECT_EQ(living, 0);
  EXPECT_EQ(shown(copy.get()), "1000 \"text\", 1040 2.5, 1004 Binary Chunk: \"00FE\"");
}

TEST(ResultBuffer, ValuesMoveBetweenNodesOfOneKind) {
  const QvResbufChain text(node(1000, "new")), other(node(1, "old")), number(Qv::kyutBuildList(1070, 5, 0));
  EXPECT_FALSE(Qv::IsEqualResBufNode(text.get(), other.get()));
  EXPECT_TRUE(Qv::CopyResBufNode(text.get(), other.get()));
  EXPECT_TRUE(Qv::IsEqualResBufNode(text.get(), other.get()));
  EXPECT_EQ(shown(other.get()), "1 \"new\"");

  EXPECT_FALSE(Qv::CopyResBufNode(number.get(), other.get()));
  EXPECT_EQ(shown(other.get()), "1 \"new\"");
  EXPECT_TRUE(Qv::SetResBufNode(number.get(), other.get()));
  EXPECT_EQ(shown(other.get()), "5003 5");
}

TEST(ResultBuffer, PointsAreEqualWithinATolerance) {
  const double point[3] = {1, 2, 3}, near[3] = {1, 2, 3 + 9e-11}, far[3] = {1, 2, 3 + 2e-10};
  const QvResbufChain a(Qv::kyutBuildList(10, point, 0)), b(Qv::kyutBuildList(1010, near, 0)),
      c(Qv::kyutBuildList(10, far, 0));
  EXPECT_TRUE(Qv::IsEqualResBufNode(a.get(), b.get()));
  EXPECT_FALSE(Qv::IsEqualResBufNode(a.get(), c.get()));
}

TEST(ResultBuffer, ListsKeepTheirTail) {
  KrxDbgRbList list(Qv::kyutBuildList(1070, 1, 1070, 2, 1070, 3, 1070, 4, 0)), more;
  list.append(more);
  list.removeTail();
  list.addTail(Qv::kyutBuildList(1070, 5, 0));
  list.removeHead();
  list.addHead(Qv::kyutBuildList(1070, 0, 0));
  EXPECT_EQ(shown(list), "1070 0, 1070 2, 1070 3, 1070 5");

  more.adoptData(list.detach(list.data()->next, list.data()->next->next));
  more.append(list);
  EXPECT_TRUE(list.isEmpty());
  more.addTail(Qv::kyutBuildList(1070, 6, 0));
  EXPECT_EQ(shown(more), "1070 2, 1070 3, 1070 0, 1070 5, 1070 6");

  const QvResbufChain stranger(Qv::kyutBuildList(1070, 7, 0));
  EXPECT_EQ(more.detach(stranger.get()), nullptr);
  list = std::move(more);
  while (!list.isEmpty()) list.removeTail();
  EXPECT_EQ(list.length(), 0);
}

TEST(ResultBuffer, BulgeOfThreePoints) {
  const struct {
    KyGePoint2d start, middle, end;
    bool found;
    double bulge;
  } cases[] = {
      {{0, 0}, {1, 1}, {2, 0}, true, -1},
      {{0, 0}, {1, -1}, {2, 0}, true, 1},
      {{1e6, 0}, {1e6 + 1, 2}, {1e6 + 2, 0}, true, -2},
      {{0, 0}, {1, 1}, {2, 2}, true, 0},
      {{0, 0}, {3, 3}, {2, 2}, false, 0},  // no arc leads there
      {{0, 0}, {0, 0}, {2, 2}, false, 0},
      {{0, 0}, {1, 1}, {0, 0}, false, 0},
  };
  for (const auto& row : cases) {
    double bulge = 5;
    EXPECT_EQ(Qv::kyutCalcBulge(row.start, row.middle, row.end, bulge), row.found);
    EXPECT_NEAR(bulge, row.bulge, 1e-9);
  }
}

TEST(ResultText, ShowsWhatNodesMean) {
  resbuf node{};
  const struct {
    int16_t type;
    const char* text;
  } cases[] = {{1000, "(NULL)"},
               {-1, "<Entity Name:        0>"},
               {330, "<Soft Pointer:        0>"},
               {359, "<Soft Ownership:        0>"},
               {360, "<Hard Ownership:        0>"},
               {398, "<Hard Pointer:        0>"},
               {399, "<Entity Name:        0>"},
               {-4, "Conditional Operator: \"\""},
               {1004, "Binary Chunk: \"\""},
               {-6, "Extension Dictionary"},
               {20, "*Unknown*"}};
  for (const auto& [type, text] : cases) {
    node.type = type;
    EXPECT_EQ(shown(&node), std::to_string(type) + " " + text);
  }
}

TEST(ResultText, HexadecimalDigits) {
  const uint8_t bytes[] = {0x0A, 0xFF};
  QvStringA text = "old";
  EXPECT_STREQ(Qv::BytesToHexStr(reinterpret_cast<const char*>(bytes), 2, text), "0AFF");
  EXPECT_STREQ(Qv::BytesToHexStr(reinterpret_cast<const char*>(bytes), -1, text), "");

  std::vector<uint8_t> digits;
  EXPECT_TRUE(Qv::binToHex(bytes, 2, digits));
  EXPECT_TRUE(Qv::binToHex(bytes, 1, digits));
  EXPECT_FALSE(Qv::binToHex(bytes, 0, digits));
  EXPECT_EQ(std::string(digits.begin(), digits.end()), "0AFF0A");

  std::vector<uint8_t> back{1};
  EXPECT_FALSE(Qv::hexToBin(digits.data(), 3, back));
  const std::string spoilt = "0aFf4x";
  EXPECT_TRUE(Qv::hexToBin(reinterpret_cast<const uint8_t*>(spoilt.data()), 6, back));
  EXPECT_EQ(back, (std::vector<uint8_t>{1, 0x0A, 0xFF, 0xFF}));
}

}  // namespace
