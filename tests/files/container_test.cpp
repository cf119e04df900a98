/*
 * Packs plain drawing files with LZMA or Snappy, unpacks them again, and checks what comes back,
 * both for good files and for cut, altered or unwritable ones. The tests share a few helpers:
 * plainFile makes the input, pack and unpack go through real files in a temporary folder, and
 * payloadOf finds where the head ends so that a test can change the packed data behind it. Since
 * unpack gives either the content or the status number as text, one string comparison covers
 * success and failure. The last test does the same round trip in memory.
 */
#include "files/bytes/container.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>

#include <cstdlib>
#include <tuple>

#include "foundation/configuration.h"
#include "foundation/random.h"
#include "platform/temporary_folder.h"

namespace {

enum Coding { kLzma, kSnappy };

// A plain drawing file, as far as this layer looks at it, that packs well and badly by turns.
std::string plainFile(size_t size) {
  // After the head, the first 1024 bytes of each 4096 are random and the rest repeats a 16-byte
  // text. The text goes in whole, so the result can pass the asked size by up to 15 bytes: 1030
  // gives 1040. A size of 200 never reaches the text.
  QvFileWriteStreamMemory stream;
  QvFileHead head;
  head.maxHandle = 1;
  head.write(stream);
  std::string bytes(stream.bytes());
  while (bytes.size() < size) {
    if (bytes.size() % 4096 < 1024)
      bytes += static_cast<char>(qvRandom.next());
    else
      bytes += "0123456789abcdef";
  }
  return bytes;
}

Kyad::ErrorStatus pack(const std::string& plain, const std::string& path, Coding coding,
                       int compression = 1) {
  // The coding is chosen by a setting shared by the whole process, not by an argument. It is set
  // to true again after encoding, whatever it was before, so an LZMA run doesn't leak into later
  // calls.
  QvInIData::Instance()->file_new_zip = coding == kSnappy;
  QvFileReadStream stream;
  stream.attach(plain);
  QvFileHead head;
  head.append(QvFileHead::kFonts, {"txt.shx"});
  const Kyad::ErrorStatus status = QvFileZip::encode(stream, path, head, compression);
  QvInIData::Instance()->file_new_zip = true;
  return status;
}

// The plain file inside, or the status as text.
std::string unpack(const std::string& path) {
  QvFileReadStream stream;
  const Kyad::ErrorStatus status = QvFileZip::decode(path, stream);
  if (status != Kyad::eOk) return std::to_string(status);
  std::string plain(stream.left(), '\0');
  EXPECT_EQ(stream.read(plain.data(), stream.left()), Kyad::eOk);
  return plain;
}

// No file may grow beyond this while it lives.
class FileSizeLimit {
 public:
  explicit FileSizeLimit(rlim_t size) {
    // Without this, the first write past the limit would kill the process by signal; ignored, the
    // write fails with an error that the code under test can report. The signal stays ignored
    // after the object is gone.
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before_);
    // Only the soft limit is lowered. A process without privileges can't raise a hard limit again,
    // so the destructor could not undo that.
    const rlimit limit{size, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FileSizeLimit() { setrlimit(RLIMIT_FSIZE, &before_); }

 private:
  rlimit before_;
};

bool run(const std::string& command) { return std::system(command.c_str()) == 0; }
bool hasXz() { return run("xz --version > /dev/null 2>&1"); }

// Where the packed data begins.
size_t payloadOf(const std::string& packed) {
  QvFileReadStream stream;
  stream.attach(packed);
  EXPECT_EQ(QvFileHead().read(stream), Kyad::eOk);
  return stream.tell();
}

}  // namespace

TEST(Container, EveryCodingGivesThePlainFileBack) {
  const TemporaryFolder folder;
  const struct {
    Coding coding;
    int compression;
    // The explicit length of 5 keeps the zero bytes, which would otherwise end the string. An
    // empty start matches anything, so Snappy data isn't checked here.
    std::string start;  // of the packed data
  } cases[] = {{kLzma, 1, std::string("\x5D\0\0\1\0", 5)},
               {kLzma, 2, std::string("\x5D\0\0\x80\0", 5)},
               {kSnappy, 1, ""}};
  for (const size_t size : {200, 1'000'000}) {
    const std::string plain = plainFile(size);
    // A file that was never packed must come through decoding unchanged.
    EXPECT_EQ(unpack(folder.file("plain", plain)), plain);
    for (const auto& c : cases) {
      // The target already exists with other content, so packing has to replace it.
      const std::string path = folder.file("packed", "old");
      ASSERT_EQ(pack(plain, path, c.coding, c.compression), Kyad::eOk);
      EXPECT_TRUE(unpack(path) == plain) << c.coding << c.compression;

      const std::string packed = contentOf(path);
      const size_t payload = payloadOf(packed);
      EXPECT_EQ(packed.substr(payload, c.start.size()), c.start);
      if (c.coding == kSnappy || !hasXz()) continue;
      // The data behind the head must also be a complete .lzma file that the xz tool can read by
      // itself.
      folder.file("body", packed.substr(payload));
      EXPECT_TRUE(run("xz --format=lzma -dc " + folder / "body" + " > " + folder / "again"));
      EXPECT_TRUE(contentOf(folder / "again") == plain);
    }
  }
}

// Made by other writers: an end mark in place of the length, or bytes after a complete stream.
TEST(Container, TheEndMayBeMarked) {
  if (!hasXz()) GTEST_SKIP() << "needs xz";
  const TemporaryFolder folder;
  const std::string plain = plainFile(100'000), path = folder / "packed";
  ASSERT_EQ(pack(plain, path, kLzma), Kyad::eOk);
  const std::string packed = contentOf(path), head = packed.substr(0, payloadOf(packed));

  // The tool doesn't know the length when it begins.
  ASSERT_TRUE(run("xz --format=lzma -c < " + folder.file("plain", plain) + " > " + folder / "body"));
  std::string marked = contentOf(folder / "body");
  // In a .lzma file the length takes the 8 bytes after the first 5; all bits set means unknown, so
  // the decoder must rely on the end mark.
  EXPECT_EQ(marked.substr(5, 8), std::string(8, '\xFF'));

  EXPECT_TRUE(unpack(folder.file("marked", head + marked)) == plain);
  EXPECT_TRUE(unpack(folder.file("longer", packed + "more")) == plain);
  // Dropping a single byte damages the end mark, and with no length to go by the stream counts as
  // cut.
  marked.resize(marked.size() - 1);
  EXPECT_EQ(unpack(folder.file("cut", head + marked)), "3202");
}

TEST(Container, ForgedFilesAreRefused) {
  const TemporaryFolder folder;
  const std::string plain = plainFile(100'000), all(8, '\xFF');
  // Gives the 8 bytes as they lie in memory, which matches the little-endian length field only on
  // a little-endian machine.
  const auto number = [](uint64_t value) { return std::string(reinterpret_cast<char*>(&value), 8); };
  const std::string noise = plainFile(50'000);
  // Bytes to put over the packed data, or over the head at a negative place, and how much to keep.
  const struct {
    const char* name;
    Coding coding;
    int place;
    std::string bytes;
    size_t kept;
    const char* status;
  } cases[] = {
      {"a flag that no writer sets", kLzma, -1, "\5", SIZE_MAX, "3200"},
      {"cut before the stream", kLzma, 0, "", 12, "3207"},
      {"cut in the stream", kLzma, 0, "", 1000, "3202"},
      {"impossible properties", kLzma, 0, "\xE1", SIZE_MAX, "3205"},
      {"too many literal bits", kLzma, 0, "\x6F", SIZE_MAX, "3205"},
      {"one byte too many", kLzma, 5, number(plain.size() + 1), SIZE_MAX, "3202"},
      {"more than such data can give", kLzma, 5, number(200'000'000), 20'000, "3202"},
      {"4 GiB", kLzma, 5, number(uint64_t{1} << 32), SIZE_MAX, "3202"},
      {"a dictionary of 4 GiB", kLzma, 1, "\xFF\xFF\xFF\xFF" + number(300'000'000) + noise, SIZE_MAX, "3203"},
      {"no length", kSnappy, 0, all, SIZE_MAX, "3205"},
      {"no data", kSnappy, 0, "", 0, "3205"},
      {"more than such data can give", kSnappy, 0, "\xFF\xFF\xFF\x7F", SIZE_MAX, "3202"},
      {"cut in the data", kSnappy, 0, "", 20'000, "3202"},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(pack(plain, folder / "packed", c.coding), Kyad::eOk);
    std::string packed = contentOf(folder / "packed");
    const size_t payload = payloadOf(packed);
    // Any negative place means offset 67 in the head, whatever its value. As replace stops
    // counting at the end of the string, bytes that reach further make the file longer.
    packed.replace(c.place < 0 ? 67 : payload + c.place, c.bytes.size(), c.bytes);
    // SIZE_MAX is handled apart because adding the payload offset to it would wrap around to a
    // small number. The minimum keeps resize from padding a short file with zeros.
    packed.resize(std::min(packed.size(), c.kept == SIZE_MAX ? SIZE_MAX : payload + c.kept));
    EXPECT_EQ(unpack(folder.file("forged", packed)), c.status) << c.name << ", " << c.coding;
  }
  EXPECT_EQ(unpack(folder / "missing"), "3262");
  EXPECT_EQ(unpack(folder.file("text", std::string(200, 'x'))), "3292");
}

// Nothing is known of the outcome but that there is one, soon, and that the good file still opens after it.
TEST(Container, NoChangedByteAndNoCutDoesHarm) {
  const TemporaryFolder folder;
  const std::string plain = plainFile(300);
  // The result is dropped on purpose: damage may still give a readable file. A crash, a hang or a
  // failed read inside unpack is what would show up.
  const auto unpackBytes = [&](const std::string& packed) {
    unpack(folder.file("damaged", packed));
    // A disk is slow to empty a file and fill it again.
    std::filesystem::remove(folder / "damaged");
  };
  EXPECT_EQ(pack("", folder / "packed", kSnappy), Kyad::eCoderOutOfMemory);
  for (const Coding coding : {kLzma, kSnappy}) {
    ASSERT_EQ(pack(plain, folder / "packed", coding), Kyad::eOk);
    const std::string packed = contentOf(folder / "packed");
    // Each position gives three files: one cut just before it, down to an empty file for 0, and
    // two with that byte changed. XOR with a value other than zero can't leave the byte as it was.
    for (size_t i = 0; i < packed.size(); ++i) {
      unpackBytes(packed.substr(0, i));
      for (const char change : {'\x01', '\xFF'}) {
        std::string damaged = packed;
        damaged[i] ^= change;
        unpackBytes(damaged);
      }
    }
    EXPECT_EQ(unpack(folder / "packed"), plain);
  }
}

TEST(Container, AFailedWriteIsReportedAndHarmsNothing) {
  const TemporaryFolder folder;
  const std::string plain = plainFile(1'000'000), path = folder.file("packed", "old");
  const struct {
    Coding coding;
    // LZMA tells a file that can't be created from one that can't be written; Snappy has one
    // status for both.
    Kyad::ErrorStatus notMade, notWritten;
  } cases[] = {{kLzma, Kyad::eLzmaFileNotMade, Kyad::eLzmaFileNotWritten},
               {kSnappy, Kyad::eSnappyFileNotWritten, Kyad::eSnappyFileNotWritten}};
  for (const auto& c : cases) {
    EXPECT_EQ(pack(plain, folder / "missing/packed", c.coding), c.notMade);
    // On Linux this device opens normally, but writes to it fail as if the disk were full.
    EXPECT_EQ(pack(plain, "/dev/full", c.coding), c.notWritten);
    ASSERT_EQ(pack(plain, folder / "good", c.coding), Kyad::eOk);

    // The good file has to be packed before this. About 250,000 of the million bytes are random,
    // so the packed file can't fit into 100,000. The limit ends with each round, letting the next
    // coding write its good file.
    const FileSizeLimit limit(100'000);
    EXPECT_EQ(pack(plain, path, c.coding), c.notWritten);
    // Unpacking runs into the limit as well and reports the same status as packing.
    EXPECT_EQ(unpack(folder / "good"), std::to_string(c.notWritten));
  }
  // After failures with both codings, the file that was there before still has its old content.
  EXPECT_EQ(contentOf(path), "old");
}

TEST(Container, BytesInMemoryComeBackToo) {
  const std::string bytes = plainFile(10'000);
  char *packed = nullptr, *again = nullptr, *none = nullptr;
  uint32_t packedSize = 0, size = 0;
  // Mode 0 packs and mode 1 unpacks. The function allocates the result, and the caller releases it
  // with std::free.
  ASSERT_TRUE(QvFileOpt::decode_encode_bin_data(bytes.data(), 10'000, packed, packedSize, 0));
  ASSERT_TRUE(QvFileOpt::decode_encode_bin_data(packed, packedSize, again, size, 1));
  EXPECT_EQ(std::string_view(again, size), std::string_view(bytes).substr(0, 10'000));
  for (const auto& [input, length, mode] : {std::tuple{bytes.data(), 0u, 0},
                                            {packed, 0u, 1},
                                            {packed, packedSize - 1, 1},
                                            {"\xFF\xFF\xFF\xFF\x0F", 5u, 1}}) {
    EXPECT_FALSE(QvFileOpt::decode_encode_bin_data(input, length, none, size, mode));
  }
  // None of the refused inputs may leave a buffer behind, so there is nothing to free.
  EXPECT_EQ(none, nullptr);
  std::free(packed);
  std::free(again);
}
