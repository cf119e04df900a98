/*
 * Checks that a save either puts the whole new content in place or leaves the old file as it was,
 * even if a write fails, the disk is full or the process is killed. The helpers differ in one
 * point, what happens in a folder that takes no new files: save fails there, saveText writes into
 * the existing file. File size limits, the change of user and the kill are confined to a child
 * process, as they would harm the tests that follow.
 */
#include "platform/replacing_writer.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include "platform/another_process.h"
#include "platform/temporary_folder.h"

using platform::ReplacingWriter;

namespace {

bool save(const std::string& path, const std::string& content,
          ReplacingWriter::ClosedFolder closedFolder = ReplacingWriter::ClosedFolder::fail) {
  ReplacingWriter writer(path, closedFolder);
  return writer.write(content.data(), content.size()) && writer.commit();
}

bool saveText(const std::string& path, const std::string& content) {
  return save(path, content, ReplacingWriter::ClosedFolder::writeInPlace);
}

size_t filesIn(const TemporaryFolder& folder) {
  return std::distance(std::filesystem::directory_iterator(folder.path()), {});
}

mode_t modeOf(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 ? status.st_mode & 0777 : 0;
}

}  // namespace

TEST(ReplacingWriter, TheOldContentStaysUntilTheCommit) {
  const TemporaryFolder folder;
  // 255 bytes is the usual limit for a file name, so a temporary name made by lengthening this one
  // would be refused.
  const std::string path = folder.file(std::string(255, 'n'), "old");
  chmod(path.c_str(), 0640);
  {
    // Destroyed without a commit, so what it wrote is dropped.
    ReplacingWriter given(path);
    EXPECT_TRUE(given.write("lost", 4));
  }
  EXPECT_EQ(contentOf(path), "old");
  ReplacingWriter writer(path);
  EXPECT_TRUE(writer.write("n", 1) && writer.write("ew", 2));
  EXPECT_EQ(contentOf(path), "old");
  EXPECT_TRUE(writer.commit());
  EXPECT_FALSE(writer.commit());
  EXPECT_EQ(contentOf(path), "new");
  EXPECT_EQ(modeOf(path), 0640u);
  EXPECT_EQ(filesIn(folder), 1u);

  // A new file gets 0666 without the bits of the mask: 0666 & ~027 is 0640. The mask counts for
  // the whole process, so it is put back at once.
  const mode_t mask = umask(027);
  EXPECT_TRUE(save(folder / "first", ""));
  umask(mask);
  EXPECT_EQ(modeOf(folder / "first"), 0640u);
}

TEST(ReplacingWriter, LinksStayAndTheirTargetIsWritten) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder / "far");
  std::filesystem::create_symlink("far/near", folder / "link");
  // A link's target is relative to the link's own folder, so the chain ends at far/file. In the
  // first round that file doesn't exist yet and has to be created through the links.
  std::filesystem::create_symlink("file", folder / "far/near");
  for (const char* content : {"first", "second"}) {
    EXPECT_TRUE(save(folder / "link", content));
    EXPECT_EQ(contentOf(folder / "far/file"), content);
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
  }
  std::filesystem::create_symlink("circle", folder / "circle");
  for (const std::string& path :
       {folder / "circle", folder.path(), folder / "none/file", folder / "new/", std::string()}) {
    EXPECT_FALSE(save(path, "x")) << path;
    EXPECT_FALSE(saveText(path, "x")) << path;
  }
}

TEST(ReplacingWriter, DevicesAndPipesAreWrittenDirectly) {
  const TemporaryFolder folder;
  const std::string pipe = folder / "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_TRUE(save("/dev/null", "x"));
  // This device can be opened, but writes to it fail as on a full disk.
  EXPECT_FALSE(save("/dev/full", "x"));
  EXPECT_FALSE(save(pipe, "nobody reads"));
}

TEST(ReplacingWriter, AFailedWriteKeepsTheOldFile) {
  const TemporaryFolder folder;
  const std::string path = folder.file("file", "old"), large(100'000, 'x');
  EXPECT_EQ(inAnotherProcess([&] {
              const rlimit limit{50'000, 50'000};
              // Going beyond the limit raises this signal, which would end the process; when it is
              // ignored, the write fails with an error instead.
              signal(SIGXFSZ, SIG_IGN);
              return setrlimit(RLIMIT_FSIZE, &limit) == 0 && !save(path, large) && !saveText(path, large);
            }),
            0);
  EXPECT_EQ(contentOf(path), "old");
  EXPECT_EQ(filesIn(folder), 1u);
}

TEST(ReplacingWriter, AFullDiskKeepsTheOldFile) {
  const TemporaryFolder folder;
  if (mount("none", folder.path().c_str(), "tmpfs", 0, "size=64k") != 0)
    GTEST_SKIP() << "needs the right to mount";
  const std::string path = folder.file("file", "old"), large(100'000, 'x');
  EXPECT_FALSE(save(path, large));
  EXPECT_FALSE(saveText(path, large));
  EXPECT_EQ(contentOf(path), "old");
  EXPECT_EQ(filesIn(folder), 1u);
  EXPECT_EQ(umount(folder.path().c_str()), 0);
}

TEST(ReplacingWriter, OnlyTextsGoIntoTheOldFileOfAClosedFolder) {
  const TemporaryFolder folder;
  const std::string path = folder.file("file", "old"), locked = folder.file("locked", "old");
  chmod(path.c_str(), 0666);
  chmod(locked.c_str(), 0444);
  chmod(folder.path().c_str(), 0555);
  EXPECT_EQ(inAnotherProcess([&] {
              // Root may write regardless of the permission bits, so the child gives up that right
              // first.
              if (geteuid() == 0 && setuid(65534) != 0) return false;
              return !save(path, "drawing") && contentOf(path) == "old" && saveText(path, "text") &&
                     !saveText(locked, "text") && !saveText(folder / "new", "text");
            }),
            0);
  EXPECT_EQ(contentOf(path), "text");
  // Without write permission the folder couldn't be emptied when the test ends.
  chmod(folder.path().c_str(), 0755);
}

TEST(ReplacingWriter, TheNextSaveRemovesWhatAKilledOneLeft) {
  const TemporaryFolder folder;
  const std::string path = folder.file("file", "old");
  ReplacingWriter other(path);
  EXPECT_TRUE(other.write("other", 5));
  inAnotherProcess([&] {
    ReplacingWriter writer(path);
    return writer.write("half", 4) && kill(getpid(), SIGKILL) == 0;
  });
  EXPECT_EQ(contentOf(path), "old");
  // The file itself, the unfinished one of the other writer and the one that the killed process
  // left.
  EXPECT_EQ(filesIn(folder), 3u);
  EXPECT_TRUE(save(path, "new"));
  // Only the leftover is gone: the other writer still lives, and its commit below must find its
  // file.
  EXPECT_EQ(filesIn(folder), 2u);
  EXPECT_TRUE(other.commit());
  EXPECT_EQ(contentOf(path), "other");
}
