/*
 * Tries the file helpers on real files below a fresh temporary folder: the kind of a path, whole
 * reads, backslashes, open modes, temporary files and a folder of one's own. The tests that
 * redirect TMPDIR put the earlier value back at their end, since the variable belongs to the whole
 * process. The full disk is a small tmpfs, and its test is skipped where mounting isn't allowed.
 */
#include "platform/files.h"

#include <gtest/gtest.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/paths.h"
#include "platform/temporary_folder.h"

using namespace platform;

TEST(Files, OnlyRegularFilesAreRead) {
  const TemporaryFolder folder;
  folder.file("text", "abc");
  // Nobody writes to this pipe, so an ordinary open for reading would wait here for ever.
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  // The length of 9 keeps the zero byte in the name: 4 letters, the zero, 4 more. Cut at the zero,
  // the path would name the existing "text", so "missing" shows that it isn't cut.
  const struct {
    std::string path;
    PathKind kind;
    ReadFailure failure;
  } cases[] = {
      {folder / "text", PathKind::file, ReadFailure::none},
      {folder / "none", PathKind::missing, ReadFailure::missing},
      {folder / "text/none", PathKind::missing, ReadFailure::missing},
      {folder.path(), PathKind::folder, ReadFailure::notRegular},
      {folder / "pipe", PathKind::other, ReadFailure::notRegular},
      {"/dev/zero", PathKind::other, ReadFailure::notRegular},
      {folder / std::string("text\0.png", 9), PathKind::missing, ReadFailure::missing},
      {"", PathKind::missing, ReadFailure::missing},
  };
  for (const auto& [path, kind, failure] : cases) {
    std::string content = "before";
    EXPECT_EQ(pathKind(path), kind) << path;
    EXPECT_EQ(readWholeFile(path, content), failure) << path;
    EXPECT_EQ(content, failure == ReadFailure::none ? "abc" : "before") << path;
  }
}

// Files in /proc report a size of 0, so a reader that relied on the size would give nothing.
TEST(Files, FilesWithoutASizeAreReadWhole) {
  std::string content;
  ASSERT_EQ(readWholeFile("/proc/self/status", content), ReadFailure::none);
  EXPECT_TRUE(content.starts_with("Name:"));
  EXPECT_EQ(content.back(), '\n');
}

TEST(Files, BackslashesSeparateFoldersWhereNothingElseFits) {
  const TemporaryFolder folder;
  ASSERT_TRUE(makeFolders(folder / "in/deep"));
  folder.file("in/deep/a", "");
  folder.file("in\\own", "");
  EXPECT_EQ(pathKind(folder / "in\\deep\\a"), PathKind::file);
  // A file that really has the backslash in its name is preferred to the reading as a folder.
  EXPECT_EQ(systemPath(folder / "in\\own"), folder / "in\\own");
  // Nothing has this name yet, but the folder "in" exists, so the backslash becomes a separator.
  // There is no folder "none", so the next path stays as it is.
  EXPECT_EQ(systemPath(folder / "in\\new"), folder / "in/new");
  EXPECT_EQ(systemPath(folder / "none\\new"), folder / "none\\new");
}

TEST(Files, ModesDecideWhatHappensToTheOldContent) {
  const TemporaryFolder folder;
  const struct {
    File::Mode mode;
    std::string fromNothing, fromAbc;  // "-" where the file does not open
  } cases[] = {
      {File::Mode::read, "-", "abc"},          {File::Mode::readWrite, "-", "Xbc"},
      {File::Mode::append, "X", "abcX"},       {File::Mode::replace, "X", "X"},
      {File::Mode::createExclusive, "X", "-"},
  };
  for (const auto& [mode, fromNothing, fromAbc] : cases) {
    for (const bool there : {false, true}) {
      const std::string path = folder / "file";
      if (there) folder.file("file", "abc");
      File file;
      const bool opened = file.open(path, mode) == ReadFailure::none;
      EXPECT_EQ(opened && file.write("X", 1), opened && mode != File::Mode::read);
      // This reads while the file is still open, so written bytes must be visible before it
      // closes.
      EXPECT_EQ(opened ? contentOf(path) : "-", there ? fromAbc : fromNothing) << static_cast<int>(mode);
      removeFile(path);
    }
  }
}

TEST(Files, AppendingRefusesALink) {
  const TemporaryFolder folder;
  folder.file("secret", "abc");
  std::filesystem::create_symlink("secret", folder / "log");
  EXPECT_NE(File().open(folder / "log", File::Mode::append), ReadFailure::none);
}

TEST(Files, ATemporaryFileHasNoName) {
  const TemporaryFolder folder;
  const std::string before = temporaryFolder();
  setenv("TMPDIR", folder.path().c_str(), 1);
  EXPECT_EQ(temporaryFolder(), folder.path() + "/");
  File file;
  EXPECT_TRUE(file.openTemporary());
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
  EXPECT_TRUE(file.write("abc", 3) && file.seek(1));
  char read[4] = {};
  // Three bytes are asked for, but after the seek to 1 only two remain.
  EXPECT_EQ(file.read(read, 3), 2);
  EXPECT_STREQ(read, "bc");
  setenv("TMPDIR", (folder / "none").c_str(), 1);
  EXPECT_EQ(temporaryFolder(), "/tmp/");
  // A folder that takes no files, even from the system's own user.
  setenv("TMPDIR", "/proc/self", 1);
  EXPECT_TRUE(file.openTemporary() && file.write("abc", 3) && file.seek(1));
  // Again 2, because opening once more starts with an empty file and not behind the earlier "abc".
  EXPECT_EQ(file.read(read, 3), 2);
  setenv("TMPDIR", before.c_str(), 1);
}

TEST(Files, ATemporaryFileGoesOnInMemoryWhenTheDiskIsFull) {
  const TemporaryFolder folder;
  if (mount("none", folder.path().c_str(), "tmpfs", 0, "size=64k") != 0)
    GTEST_SKIP() << "needs the right to mount";
  // More than 64k can hold, in two different halves so that misplaced bytes show.
  const std::string before = temporaryFolder(), large = std::string(50'000, 'a') + std::string(50'000, 'b');
  setenv("TMPDIR", folder.path().c_str(), 1);
  {
    // The file has to be closed before the umount below, which fails while a file there is open.
    File file;
    EXPECT_TRUE(file.openTemporary() && file.write("start", 5) && file.write(large.data(), large.size()));
    EXPECT_TRUE(file.write("end", 3) && file.seek(0));
    std::string read(200'000, '\0');
    read.resize(static_cast<size_t>(file.read(read.data(), read.size())));
    EXPECT_TRUE(read == "start" + large + "end");
  }
  setenv("TMPDIR", before.c_str(), 1);
  EXPECT_EQ(umount(folder.path().c_str()), 0);
}

TEST(Files, AnOwnFolderIsNeverSomebodyElses) {
  const TemporaryFolder folder;
  const std::string wanted = folder / "log", numbered = wanted + "-" + std::to_string(geteuid());
  EXPECT_EQ(ownFolder(wanted), wanted);
  EXPECT_EQ(ownFolder(wanted), wanted);
  std::filesystem::remove(wanted);
  std::filesystem::create_symlink(folder.path(), wanted);
  EXPECT_EQ(ownFolder(wanted), numbered);
  std::filesystem::remove(numbered);
  // Now a link has the plain name and a file the numbered one, so no folder can be given.
  folder.file(numbered.substr(folder.path().size() + 1), "");
  EXPECT_EQ(ownFolder(wanted), "");
}
