/*
 * Sends the same bytes through the streams for memory, files and temporary files and checks what
 * comes back, then tries their limits and failures. A file being written takes the place of the
 * old one at close() and not before. A reader that was asked for more than it has keeps its error
 * and gives zeros until it is opened again.
 */
#include "files/bytes/stream.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/temporary_folder.h"

namespace {

std::string numberedBytes(size_t count) {
  std::string bytes(count, '\0');
  // The second term shifts the pattern every 251 bytes, so blocks of 256 differ: byte 0 is 0 and
  // byte 256 is 1. A buffer that is repeated or left out shows.
  for (size_t i = 0; i < count; ++i) bytes[i] = static_cast<char>(i * 31 + i / 251);
  return bytes;
}

// Writes the bytes in pieces of growing length: many values, then some that are longer than any buffer.
void writeInPieces(QvStream& stream, const std::string& bytes) {
  for (size_t at = 0, length = 0; at < bytes.size(); at += length) {
    // Gives lengths of 1, 2, 3, 4, 6, 8 and so on, each about a quarter longer than the last; the
    // final piece is cut to what is left.
    length = std::min(bytes.size() - at, length * 5 / 4 + 1);
    ASSERT_EQ(stream.write(bytes.data() + at, static_cast<uint32_t>(length)), Kyad::eOk);
    ASSERT_EQ(stream.tell(), at + length);
  }
}

}  // namespace

TEST(Stream, WhatIsWrittenIsReadAgain) {
  const TemporaryFolder folder;
  const std::string bytes = numberedBytes(1'000'000), path = folder.file("file", "old");
  QvFileWriteStreamMemory memory;
  QvFileWriteStreamMemorySize size;
  QvFileWriteStream temporary, file;
  ASSERT_TRUE(temporary.openTemporary() && file.open(path));
  for (QvStream* stream : {static_cast<QvStream*>(&memory), static_cast<QvStream*>(&size),
                           static_cast<QvStream*>(&temporary), static_cast<QvStream*>(&file)}) {
    writeInPieces(*stream, bytes);
  }
  EXPECT_EQ(memory.bytes(), bytes);
  EXPECT_EQ(contentOf(path), "old");
  ASSERT_TRUE(file.close());
  EXPECT_EQ(contentOf(path), bytes);

  QvFileReadStream fromTemporary, fromFile, fromMemory;
  // The temporary file has no path to open, so its writer hands it over to the reader.
  ASSERT_TRUE(temporary.closeInto(fromTemporary) && fromFile.open(path));
  fromMemory.attach(bytes);
  for (QvFileReadStream* stream : {&fromTemporary, &fromFile, &fromMemory}) {
    std::string read(bytes.size(), '\0');
    for (uint32_t at = 0, length = 0; at < read.size(); at += length) {
      length = std::min<uint32_t>(static_cast<uint32_t>(read.size()) - at, length * 5 / 4 + 1);
      ASSERT_EQ(stream->read(read.data() + at, length), Kyad::eOk);
    }
    EXPECT_EQ(read, bytes);
    EXPECT_EQ(stream->left(), 0u);
    // Reading exactly to the end is no error, so the stream can still go back.
    EXPECT_TRUE(stream->seek(500'000));
    EXPECT_EQ(stream->take<char>(), bytes[500'000]);
  }
}

TEST(Stream, NumbersTakeTheWidthOfTheirType) {
  QvFileWriteStreamMemory stream;
  stream.put<int16_t>(-2);
  stream.put<uint64_t>(0x0102030405060708);
  stream.put(0.5f);
  // The lowest byte comes first and nothing is padded: 2 + 8 + 4 = 14 bytes. The length is given
  // because the text contains zeros.
  EXPECT_EQ(stream.bytes(), std::string_view("\xFE\xFF\x08\x07\x06\x05\x04\x03\x02\x01\0\0\0\x3F", 14));
  QvFileReadStream reader;
  reader.attach(stream.bytes());
  EXPECT_EQ(reader.take<int16_t>(), -2);
  EXPECT_EQ(reader.take<uint64_t>(), 0x0102030405060708u);
  EXPECT_EQ(reader.take<float>(), 0.5f);
}

TEST(Stream, AStreamThatRanDryStaysDry) {
  const TemporaryFolder folder;
  const std::string path = folder.file("file", numberedBytes(100'000));
  QvFileReadStream stream;
  ASSERT_TRUE(stream.open(path));
  EXPECT_TRUE(stream.endAt(70'000));
  // A refused end or seek changes nothing: after the skip, 70,000 - 69,997 = 3 bytes are left.
  EXPECT_FALSE(stream.endAt(100'001));
  EXPECT_FALSE(stream.seek(70'001));
  EXPECT_EQ(stream.skip(69'997), Kyad::eOk);
  EXPECT_FALSE(stream.endAt(69'996));
  EXPECT_EQ(stream.left(), 3u);
  EXPECT_EQ(stream.read(nullptr, 0), Kyad::eOk);
  // Needs four bytes and finds three. The position stays, but those three can't be had any more
  // either.
  EXPECT_EQ(stream.take<uint32_t>(), 0u);
  EXPECT_EQ(stream.status(), Kyad::eDataShort);
  EXPECT_EQ(stream.tell(), 69'997u);
  EXPECT_EQ(stream.left(), 0u);
  EXPECT_EQ(stream.take<uint8_t>(), 0u);
  EXPECT_TRUE(stream.peek().empty());

  // Also when someone cuts the file under it.
  ASSERT_TRUE(stream.open(path));
  ASSERT_EQ(truncate(path.c_str(), 80'000), 0);
  EXPECT_EQ(stream.skip(80'000), Kyad::eOk);
  // Still counted from the size at opening; the cut is noticed only when the next byte is needed.
  EXPECT_EQ(stream.left(), 20'000u);
  EXPECT_EQ(stream.skip(1), Kyad::eDataShort);
  EXPECT_EQ(stream.left(), 0u);
}

TEST(Stream, WhatCannotBeADrawingFileIsNotOpened) {
  const TemporaryFolder folder;
  const std::string large = folder.file("large", "x");
  QvFileReadStream reader;
  // One byte more than a 32-bit size can tell. The file is only stretched, without writing its
  // bytes.
  ASSERT_EQ(truncate(large.c_str(), int64_t{1} << 32), 0);
  for (const std::string& path : {folder.path(), folder / "missing", large, std::string("/dev/zero")}) {
    EXPECT_FALSE(reader.open(path)) << path;
    EXPECT_EQ(reader.skip(1), Kyad::eDataShort);
  }
  ASSERT_EQ(truncate(large.c_str(), (int64_t{1} << 32) - 1), 0);
  // The last byte of the largest file that is accepted.
  EXPECT_TRUE(reader.open(large) && reader.seek(UINT32_MAX - 1));
  EXPECT_EQ(reader.take<uint8_t>(), 0u);
  EXPECT_EQ(reader.status(), Kyad::eOk);
}

TEST(Stream, AFailedWriteLeavesTheOldFile) {
  const TemporaryFolder folder;
  const std::string bytes = numberedBytes(100'000), path = folder.file("file", "old");
  QvFileWriteStream stream;
  EXPECT_FALSE(stream.open(folder / "missing/file"));
  EXPECT_NE(stream.reason(), "");
  // This device opens like a file, but every write to it fails as on a full disk.
  ASSERT_TRUE(stream.open("/dev/full"));
  EXPECT_EQ(stream.write(bytes.data(), 100'000), Kyad::eTargetNotWritten);
  EXPECT_EQ(stream.put<char>(1), Kyad::eTargetNotWritten);
  EXPECT_FALSE(stream.close());
  EXPECT_EQ(stream.reason(), "No space left on device");

  ASSERT_TRUE(stream.open(path));
  EXPECT_EQ(stream.write(bytes.data(), 100'000), Kyad::eOk);
  // Opening another file without close() gives up the first, though all its writes went well.
  ASSERT_TRUE(stream.open(folder / "other"));
  EXPECT_EQ(contentOf(path), "old");

  QvFileWriteStreamMemorySize size;
  EXPECT_EQ(size.read(nullptr, 1), Kyad::eInvalidInput);
}
