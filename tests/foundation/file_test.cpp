/*
 * Exercises QvFile and the free functions around it on real files in temporary folders. The tests
 * fix what each open flag does to old content, 64-bit positions, the log records for failures,
 * whole-file reading and writing, cached digests and the choice of unused temporary names.
 */
#include "foundation/file.h"

#include <gtest/gtest.h>

#include "foundation/kernel_data.h"
#include "foundation/log.h"
#include "platform/temporary_folder.h"

TEST(File, FlagsDecideWhatHappensToTheOldContent) {
  const TemporaryFolder folder;
  const struct {
    uint32_t flags;
    std::string fromNothing, fromAbc;  // "-" where the file does not open
  } cases[] = {
      {0, "-", "abc"},       {0x8000, "-", "abc"},  {2, "-", "Xbc"},      {1, "X", "abcX"},
      {3, "X", "abcX"},      {0x1000, "X", "X"},    {0x9001, "X", "X"},   {0x5000, "X", "X"},
      {0x3000, "X", "abcX"}, {0x3001, "X", "abcX"}, {0x2000, "-", "abc"},
  };
  // Flag 2 writes over the start, giving "Xbc", and 1 appends. 0x1000 empties the file, but
  // together with 0x2000 it keeps the content and appends. With 0 the file is only read, so the
  // write below changes nothing.
  for (const auto& [flags, fromNothing, fromAbc] : cases) {
    for (const bool there : {false, true}) {
      if (there) folder.file("file", "abc");
      QvFile file;
      const bool opened = file.Open((folder / "file").c_str(), flags);
      file.Write("X", 1);
      file.Close();
      EXPECT_EQ(opened ? contentOf(folder / "file") : "-", there ? fromAbc : fromNothing) << flags;
      // The next case begins without a file, so this one must go.
      QvFileOpt::DeleteFileA(folder / "file");
    }
  }
}

TEST(File, PositionsPassFourGigabytes) {
  const TemporaryFolder folder;
  // The 5 is widened before the shift, since 5 GiB does not fit into 32 bits.
  const int64_t far = int64_t{5} << 30;
  QvFile file;
  EXPECT_FALSE(file.Open(nullptr, QvFile::create));
  ASSERT_TRUE(file.Open((folder / "sparse").c_str(), QvFile::create));
  EXPECT_EQ(file.Seek(far, QvFile::start), far);
  EXPECT_TRUE(file.Write("abc", 3));
  EXPECT_EQ(file.GetLength(), far + 3);
  EXPECT_EQ(file.Seek(-2, QvFile::end), far + 1);
  // From far + 1 this would lead to -1. The seek is refused with 0 and the position stays.
  EXPECT_EQ(file.Seek(-far - 2, QvFile::current), 0);
  EXPECT_EQ(file.GetPosition(), far + 1);
  char bytes[4] = {};
  // The file ends at far + 3, so only 2 of the 4 bytes asked for are there.
  EXPECT_EQ(file.Read(bytes, 4), 2u);
  EXPECT_STREQ(bytes, "bc");
  EXPECT_EQ(file.Read(bytes, 4), 0u);
}

TEST(File, TheLogSaysWhyAFileCannotBeUsed) {
  const TemporaryFolder folder;
  const std::string missing = folder / "none";
  setLogPath(folder / "log", "");
  getKernelData().directWriteLog = true;
  std::string text = "before";
  EXPECT_EQ(readFileText(text, missing), "");
  EXPECT_EQ(QvT::getFileMd5(folder.path()), "");
  EXPECT_EQ(QvT::getFileMd5(folder.file("empty", "")), "");
  EXPECT_FALSE(writeTextFile(missing + "/file", "x"));
  getKernelData().directWriteLog = false;
  setLogPath("", "");

  const std::string log = contentOf(std::filesystem::directory_iterator(folder / "log")->path());
  // Four calls fail or give nothing, but the digest of an empty file is "" without a record, which
  // leaves three.
  EXPECT_EQ(std::count(log.begin(), log.end(), '\n'), 3) << log;
  for (const std::string& line : {"read \"" + missing + "\": there is no such file",
                                  "read \"" + folder.path() + "\": it is no regular file",
                                  "write \"" + missing + "/file\": No such file or directory"}) {
    EXPECT_NE(log.find(line), log.npos) << line << log;
  }
}

TEST(File, TextsAreWrittenWholeAndReadUpToAZero) {
  const TemporaryFolder folder;
  const std::string text("ab\0c", 4), path = folder / "file";
  EXPECT_TRUE(writeTextFile(path, text));
  EXPECT_EQ(contentOf(path), text);
  // The file holds all 4 bytes, but the string ends before the zero.
  EXPECT_EQ(readFileToString(path), "ab");
  FileDigests digests;
  const std::string digest = getFileMd5Cached(digests, path);
  EXPECT_TRUE(writeTextFile(path, "new"));
  // The cache answers by path without noticing the new content; getFileMd5 reads the file again.
  EXPECT_EQ(getFileMd5Cached(digests, path), digest);
  EXPECT_NE(QvT::getFileMd5(path), digest);
}

TEST(File, TemporaryNamesAreFree) {
  const std::string before = getTempDirectory();
  const TemporaryFolder folder;
  setenv("TMPDIR", folder.path().c_str(), 1);
  // The cast gives both elements one type, without which the list's type could not be deduced.
  for (const char* extension : {static_cast<const char*>(nullptr), "_qvweb"}) {
    const std::string ending = extension ? "._qvweb" : "";
    const std::string first = getTempFileName(extension);
    EXPECT_TRUE(first.starts_with(folder.path() + "/") && first.ends_with("-1" + ending)) << first;
    // A folder takes the name as well as a file does.
    EXPECT_TRUE(QvT::createDir(first) && QvT::createDir(first) && QvT::CheckFolderExist(first));
    EXPECT_FALSE(QvT::isFileExist(first));
    // The first name is now taken by a folder, so another must come.
    EXPECT_NE(getTempFileName(extension), first);
  }
  // The environment belongs to the whole process, so later tests would otherwise get a folder that
  // is gone.
  setenv("TMPDIR", before.c_str(), 1);
}
