/*
 * Saves drawings in a running engine and checks that a save which fails or is killed never costs
 * the old file. Each save stores its mark as the drawing's LTSCALE, so reading a file back tells
 * which save it came from. Hindrances such as limits, a changed user or a full disk are set up in
 * a child process, and the parent then looks at the folder.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <chrono>
#include <random>

#include "database/layouts/viewport_record.h"
#include "files/bytes/head.h"
#include "files/facade/engine.h"
#include "platform/another_process.h"
#include "platform/temporary_folder.h"

namespace {

// Each drawing has a mark, by which it is known again.
class Saving : public testing::Test {
 protected:
  Saving() {
    initDrawEngine();
    drawing = &createDrawView(100, 100)->database();
  }
  // Runs before the members go, so the engine has ended when the folder is deleted.
  ~Saving() override { uninitDrawEngine(); }

  bool save(const std::string& path, double mark, int32_t compression = 1) {
    drawing->setLtscale(mark);
    sutWriteFileParam param;
    param.compression = compression;
    return saveDrawingFile(path, nullptr, &param);
  }
  // 0 for a file that is no drawing any more.
  static double markOf(const std::string& path) {
    KyDbDatabase opened;
    return opened.readQvFile(path) == Kyad::eOk ? opened.ltscale() : 0;
  }
  // In whatever way the saving is kept from its end, it says so and leaves nothing but the old drawing.
  void expectTheOldOneStays(const TemporaryFolder& folder, const std::function<bool()>& hinder) {
    const std::string path = folder / "drawing.qvweb";
    ASSERT_TRUE(save(path, 2));
    // Any user may write into the file itself, so a save that fell back to overwriting it in a
    // closed folder would succeed and be caught.
    chmod(path.c_str(), 0666);
    const auto files = [&folder] {
      return std::distance(std::filesystem::directory_iterator(folder.path()), {});
    };
    const auto before = files();
    EXPECT_EQ(inAnotherProcess([&] {
                // A true answer comes back as 0. The last try has no old file, so whatever it left
                // would change the count of files.
                return hinder() && !save(path, 3) && !save(path, 3, 0) && !save(folder / "new.qvweb", 3);
              }),
              0);
    EXPECT_EQ(markOf(path), 2);
    EXPECT_EQ(files(), before);
  }

  KyDbDatabase* drawing;
  const TemporaryFolder folder;
};

TEST_F(Saving, ATurnedViewIsStoredWithASize) {
  getActiveOcxObject()->document().DisplayHandle()->viewData.SetViewAng(3);
  ASSERT_TRUE(saveDrawingFile(folder / "turned.qvweb", nullptr, nullptr, false, true));
  // The record in memory is looked at; the file isn't read back.
  const KyDbViewportTableRecord* view = Qv::FastGetCurrentViewportRecord(drawing);
  EXPECT_GT(view->width(), 0);
  EXPECT_GT(view->height(), 0);
}

TEST_F(Saving, TheParameterAndTheTextDecideOnPacking) {
  const sutWriteFileParam plain{.compression = 0};
  const auto isPacked = [this](const char* text, int32_t compression, const sutWriteFileParam* param) {
    const std::string path = folder / "drawing.qvweb";
    EXPECT_EQ(QvFileOpt::saveAs(drawing, path, text, compression, false, 0, nullptr, false, nullptr, param),
              Kyad::eOk);
    QvFileReadStream stream;
    QvFileHead head;
    // A file that can't be read counts as not packed as well.
    return stream.open(path) && head.read(stream) == Kyad::eOk && head.packing != QvFileHead::kPlain;
  };
  EXPECT_FALSE(isPacked(nullptr, 0, nullptr));
  EXPECT_FALSE(isPacked("", 1, &plain));
  EXPECT_TRUE(isPacked("text", 1, &plain));
}

TEST_F(Saving, AFileThatMayNotGrowIsNoLoss) {
  expectTheOldOneStays(folder, [] {
    const rlimit limit{1000, 1000};
    // Otherwise the signal would end the process at byte 1001, before the save could report the
    // failed write.
    signal(SIGXFSZ, SIG_IGN);
    return setrlimit(RLIMIT_FSIZE, &limit) == 0;
  });
}

TEST_F(Saving, AClosedFolderIsNoLoss) {
  expectTheOldOneStays(folder, [this] {
    // Root may write in spite of the mode, so the child gives up being root.
    return chmod(folder.path().c_str(), 0555) == 0 && (geteuid() != 0 || setuid(65534) == 0);
  });
  // The mode outlives the child, and a user other than root couldn't empty the folder without
  // this.
  chmod(folder.path().c_str(), 0755);
}

TEST_F(Saving, AFullDiskIsNoLoss) {
  if (mount("none", folder.path().c_str(), "tmpfs", 0, "size=1m") != 0) {
    GTEST_SKIP() << "needs the right to mount";
  }
  expectTheOldOneStays(folder, [this] {
    // It has no name, but its place on the disk until this process ends.
    static std::ofstream filler(folder / "filler", std::ios::binary);
    std::filesystem::remove(folder / "filler");
    const std::string block(4096, 'x');
    // Flushing every block makes the stream fail as soon as the disk is full.
    while (filler.write(block.data(), block.size()).flush()) {
    }
    return true;
  });
  EXPECT_EQ(umount(folder.path().c_str()), 0);
}

TEST_F(Saving, AKilledProcessIsNoLoss) {
  const std::string path = folder / "drawing.qvweb";
  // The link points to a file that doesn't exist yet; saves have to go through it and leave it a
  // link.
  std::filesystem::create_symlink("kept.qvweb", path);
  double last = 1;
  ASSERT_TRUE(save(path, last));
  const auto start = std::chrono::steady_clock::now();
  ASSERT_EQ(inAnotherProcess([&] { return save(path, last); }), 0);
  const std::chrono::microseconds oneSave =
      std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now() - start);
  std::mt19937 random(1);
  for (int round = 0; round < 100; ++round) {
    const pid_t child = fork();
    // Ends only by the kill or by a failed save. The child counts up its own copy of last.
    while (child == 0) {
      if (!save(path, ++last)) _exit(1);
    }
    // From nothing up to twice the time of a save, so that kills fall into different stages of it.
    usleep(random() % (2 * oneSave.count()));
    kill(child, SIGKILL);
    int status = 0;
    waitpid(child, &status, 0);
    ASSERT_TRUE(WIFSIGNALED(status)) << "a save failed";
    const double mark = markOf(path);
    // If last was 4 and the child died while saving 7, the file holds 6 or 7. A broken file would
    // give 0.
    ASSERT_GE(mark, last);
    last = mark;
  }
  EXPECT_GT(last, 1);
  EXPECT_TRUE(save(path, 5));
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 2)
      << "the file and its link";
  EXPECT_EQ(markOf(folder / "kept.qvweb"), 5);
}

}  // namespace
