/*
 * Writes file heads into memory and checks where the values stand, that reading gives them back,
 * and which changes are tolerated or refused. The tests share one sample head; the damaged ones
 * start from its bytes, change them by position, and compare the status, the extents and what is
 * left of the stream.
 */
#include "files/bytes/head.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

std::string bytesOf(const QvFileHead& head) {
  QvFileWriteStreamMemory stream;
  EXPECT_EQ(head.write(stream), Kyad::eOk);
  return std::string(stream.bytes());
}

// The fonts are added in two parts with another kind between them, so that valuesOf() has to
// gather them in order, and one is empty. That makes four texts.
QvFileHead sampleHead() {
  QvFileHead head;
  head.rabinHash = 0x01020304;
  head.maxHandle = 0x2A;
  head.append(QvFileHead::kFonts, {"txt.shx", ""});
  head.append(QvFileHead::kCallerText, {"hello"});
  head.append(QvFileHead::kFonts, {"big.shx"});
  head.extents = KyDbExtents({1, 2, 3}, {4, 5, 6});
  return head;
}

template <class T>
T valueAt(const std::string& bytes, size_t position) {
  // Copied, since positions such as 98 aren't aligned for the type that is read.
  T value;
  std::memcpy(&value, bytes.data() + position, sizeof value);
  return value;
}

}  // namespace

TEST(Head, StandsAsDocumentedInTheFile) {
  const std::string bytes = bytesOf(sampleHead());
  EXPECT_EQ(bytes.substr(0, 9), std::string("QvWeb10\0\0", 9));
  const int version = KyDb::kCurrentEntityFileVersion;
  // Compared as a C string, so the zero behind the text is checked too.
  EXPECT_EQ(bytes.data() + 32, "0(20261021).6." + std::to_string(version) + ".0");
  EXPECT_EQ(bytes.substr(64, 8),
            "\6\2" + std::string(1, static_cast<char>(version)) + std::string("\0\0\0\0\1", 5));
  EXPECT_EQ(valueAt<uint32_t>(bytes, 76), 0x01020304u);
  EXPECT_EQ(valueAt<uint64_t>(bytes, 80), 0x2Au);
  EXPECT_EQ(valueAt<int16_t>(bytes, 96), 4);
  // Eight characters of {type:0} and seven of the name.
  EXPECT_EQ(valueAt<uint32_t>(bytes, 98), 15u);
  EXPECT_EQ(bytes.substr(102, 15), "{type:0}txt.shx");
  const size_t block = bytes.size() - 84;
  EXPECT_EQ(bytes.substr(block, 9), std::string("\0\x50\0\0\0\1\0\0\0", 9));
  // Six reals of eight bytes begin at 33, so the last, the greatest z, stands at 73.
  EXPECT_EQ(valueAt<double>(bytes, block + 33), 1);
  EXPECT_EQ(valueAt<double>(bytes, block + 73), 6);
  EXPECT_EQ(bytes.substr(bytes.size() - 3), std::string(3, '\0'));
  EXPECT_EQ(bytesOf({}).size(), 96u + 2 + 81 + 3);
}

TEST(Head, ComesBackAsItWasWritten) {
  QvFileWriteStreamMemory written;
  // Set only for writing; the reading stream has to learn the form of its points from the head.
  written.pointsAs2d = true;
  QvFileHead sample = sampleHead(), head;
  sample.packing = QvFileHead::kSnappy;
  ASSERT_EQ(sample.write(written), Kyad::eOk);
  QvFileReadStream stream;
  stream.attach(written.bytes());
  ASSERT_EQ(head.read(stream), Kyad::eOk);
  EXPECT_EQ(stream.left(), 0u);
  EXPECT_TRUE(stream.pointsAs2d && !stream.realsAsFloat);
  EXPECT_EQ(head.packing, QvFileHead::kSnappy);
  EXPECT_EQ(head.rabinHash, sample.rabinHash);
  EXPECT_EQ(head.maxHandle, sample.maxHandle);
  EXPECT_EQ(head.valuesOf(QvFileHead::kFonts), (std::vector<QvStringA>{"txt.shx", "", "big.shx"}));
  EXPECT_EQ(head.valuesOf(QvFileHead::kCallerText), std::vector<QvStringA>{"hello"});
  EXPECT_TRUE(head.valuesOf(QvFileHead::kImages).empty());
  ASSERT_TRUE(head.extents);
  // The extents keep their z although points are written in the plane.
  EXPECT_EQ(head.extents->maxPoint().z, 6);
}

// Heads of other writers, and damaged ones: what is done to a good head, and what becomes of it.
TEST(Head, ForeignAndDamagedHeads) {
  const std::string good = bytesOf(sampleHead());
  const size_t block = good.size() - 84;
  const auto put = [](size_t position, const std::string& bytes) {
    return [=](std::string& head) { head.replace(position, bytes.size(), bytes); };
  };
  const auto insert = [](size_t position, const std::string& bytes) {
    return [=](std::string& head) { head.insert(position, bytes); };
  };
  const std::string infinity("\0\0\0\0\0\0\xF0\x7F", 8);
  struct Case {
    const char* name;
    std::vector<std::function<void(std::string&)>> changes;
    Kyad::ErrorStatus status;
    bool hasExtents;
  };
  // Lengths and insertions belong together: 0x60 is 16 more than 0x50, and 16 bytes are inserted.
  // The greatest x at 57 becomes infinite; the least x at 33 becomes 32, above the greatest of 4.
  // A count of 0xFFFF reads as -1, and 0x7FFF asks for 32767 texts where four follow.
  const Case cases[] = {
      {"as it was", {}, Kyad::eOk, true},
      {"a picture in front of the lists", {put(72, "\3"), insert(96, "pic")}, Kyad::eOk, true},
      {"a negative length of that picture", {put(72, "\xFF\xFF\xFF\xFF")}, Kyad::eOk, true},
      {"a newer, longer block",
       {put(block, "\2\x60"), insert(block + 81, "0123456789abcdef")},
       Kyad::eOk,
       true},
      {"a newer block of the same length", {put(block, "\2")}, Kyad::eOk, true},
      {"no extents", {put(block + 5, std::string(1, '\0'))}, Kyad::eOk, false},
      {"extents without end", {put(block + 57, infinity)}, Kyad::eOk, false},
      {"extents inside out", {put(block + 33, std::string("\0\0\0\0\0\0\x40\x40", 8))}, Kyad::eOk, false},
      {"a picture behind the block",
       {put(block + 81, std::string("\0\4\0", 3)), insert(block + 84, "pict")},
       Kyad::eOk,
       true},
      {"shorter than a head", {[](std::string& head) { head.resize(95); }}, Kyad::eHeadShort, false},
      {"another kind of file", {put(7, "1")}, Kyad::eNoDrawingFile, false},
      {"a picture longer than the file", {put(72, "\xFF\xFF\xFF\x7F")}, Kyad::eDataShort, false},
      {"fewer than no texts", {put(96, "\xFF\xFF")}, Kyad::eDataShort, false},
      {"more texts than there are", {put(96, "\xFF\x7F")}, Kyad::eDataShort, false},
      {"a text longer than the file", {put(98, "\xFF\xFF\xFF\xFF")}, Kyad::eDataShort, false},
      {"a negative version of the block", {put(block, "\xFF")}, Kyad::eDataShort, false},
      {"a block longer than the file", {put(block, "\1\xFF\xFF")}, Kyad::eDataShort, false},
      {"cut in the block",
       {[](std::string& head) { head.resize(head.size() - 10); }},
       Kyad::eDataShort,
       false},
  };
  for (const Case& c : cases) {
    std::string bytes = good;
    for (const auto& change : c.changes) change(bytes);
    QvFileReadStream stream;
    stream.attach(bytes);
    QvFileHead head;
    // Old extents must not outlive a head that has none or can't be read, so there are some to
    // begin with.
    head.extents.emplace();
    EXPECT_EQ(head.read(stream), c.status) << c.name;
    EXPECT_EQ(head.extents.has_value(), c.hasExtents) << c.name;
    if (c.status != Kyad::eOk) continue;
    // Shows that pictures and longer blocks were passed over to their exact end.
    EXPECT_EQ(stream.left(), 0u) << c.name;
    EXPECT_EQ(head.valuesOf(QvFileHead::kFonts).size(), 3u) << c.name;
  }
}

TEST(Head, MoreTextsThanItsCountHoldsAreRefused) {
  QvFileHead head;
  // One more than the 32767 that the count's two signed bytes can hold.
  head.texts.resize(32768);
  QvFileWriteStreamMemory stream;
  EXPECT_EQ(head.write(stream), Kyad::eInvalidInput);
}
