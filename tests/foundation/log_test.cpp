/*
 * Checks the log on both its ways to the file: through a queue that a writer thread empties, and
 * directly from the calling thread. The tests count or match the records in a temporary folder to
 * see which types pass, that none is lost across threads, restarts and the end of the process, and
 * that a link or an impossible folder leaves other files alone.
 */
#include "foundation/log.h"

#include <gtest/gtest.h>

#include <regex>
#include <thread>

#include "foundation/kernel_data.h"
#include "platform/process.h"
#include "platform/temporary_folder.h"

namespace {

class Log : public testing::Test {
 protected:
  ~Log() override {
    // The writer stops first, while the path is still set, so that queued records don't meet an
    // empty one.
    stopLogWriter();
    setLogPath("", "");
    getKernelData().directWriteLog = false;
  }

  // What the one file of the folder holds.
  std::string written(const std::string& name = "log") const {
    if (!std::filesystem::exists(folder / name)) return {};
    const std::filesystem::directory_iterator first(folder / name);
    EXPECT_EQ(std::distance(first, {}), 1);
    // Copies of a directory iterator share their state, so counting has used up the first one and
    // a new one is needed.
    return contentOf(std::filesystem::directory_iterator(folder / name)->path());
  }

  TemporaryFolder folder;
};

size_t count(const std::string& text, const std::string& part) {
  size_t found = 0;
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++found;
  return found;
}

}  // namespace

TEST_F(Log, RecordsPassByTypeAndCarryTheCallersThread) {
  startLogWriter();
  setLogPath(folder / "deep/log", "velkor_");
  writeLogBanner("start");
  for (int type = 0; type <= 6; ++type)
    Qv::writeLog("queued " + std::to_string(type), static_cast<Qv::LogType>(type));
  stopLogWriter();
  // This is the test's own thread, although the writer thread puts the records into the file.
  const std::string tid = ",tid:" + std::to_string(platform::threadId()) + " *\\}";
  // Each number fills two places, a single digit being followed by a blank.
  const std::string time = ":time:\\d[\\d ]\\.\\d[\\d ] \\d[\\d ]:\\d[\\d ]:\\d[\\d ]\\)" + tid;
  const std::regex form("\n\\{info" + time + " {14}start" +  //
                        "\n\\{error" + time + "queued 1" +   //
                        "\n\\{always" + time + "queued 4" +  //
                        "\n\\{info " + time + "queued 5");
  // The whole text must match, so a record of type 0, 2, 3 or 6 would make this fail.
  EXPECT_TRUE(std::regex_match(written("deep/log"), form)) << written("deep/log");
}

TEST_F(Log, DirectRecordsNeedNoWriterAndPassAlways) {
  setLogPath(folder / "log", "");
  // With no writer running and direct writing off, this record goes nowhere.
  Qv::writeLog("lost", Qv::kLogError);
  Qv::directWriteLog("first", Qv::kLogInfo);
  getKernelData().directWriteLog = true;
  Qv::writeLog("second", Qv::kLogError);
  // Even in direct mode writeLog sorts by type and drops this one, whereas directWriteLog let an
  // info record pass above.
  Qv::writeLog("dropped", Qv::kLogInfo);
  writeLogBanner("third");
  const std::string text = written();
  EXPECT_EQ(count(text, "\n"), 3u) << text;
  EXPECT_TRUE(text.starts_with("\n{info:") && text.ends_with("              third")) << text;
  EXPECT_EQ(count(text, "{error:"), 1u);
  // The banner is an "always" record here, though it was an "info" record when queued.
  EXPECT_EQ(count(text, "{always:"), 1u);
}

TEST_F(Log, ManyThreadsAndRestartsLoseNothing) {
  setLogPath(folder / "log", "");
  for (int round = 0; round < 3; ++round) {
    startLogWriter();
    // A second start or stop in a row must do no harm.
    startLogWriter();
    std::vector<std::thread> callers;
    for (int i = 0; i < 4; ++i)
      callers.emplace_back([] {
        for (int line = 0; line < 100; ++line) Qv::writeLog("a line", Qv::kLogError);
      });
    for (std::thread& caller : callers) caller.join();
    stopLogWriter();
    stopLogWriter();
  }
  // 3 rounds of 4 threads with 100 lines each make 1200.
  EXPECT_EQ(count(written(), "\n{error:"), 1200u);
}

TEST_F(Log, AFolderThatIsGoneComesBack) {
  setLogPath(folder / "log", "");
  // This can remove only an empty folder, so it has to come before the first record.
  std::filesystem::remove(folder / "log");
  Qv::directWriteLog("here", Qv::kLogError);
  EXPECT_EQ(count(written(), "here"), 1u);
}

TEST_F(Log, NothingIsWrittenThroughALinkOrWhereNoFolderCanBe) {
  setLogPath(folder / "log", "");
  Qv::directWriteLog("first", Qv::kLogError);
  // The first record reveals the name of the log file, under which the link is then placed.
  const std::filesystem::path logFile = std::filesystem::directory_iterator(folder / "log")->path();
  const std::string victim = folder.file("victim", "untouched");
  std::filesystem::remove(logFile);
  std::filesystem::create_symlink(victim, logFile);
  Qv::directWriteLog("second", Qv::kLogError);
  EXPECT_EQ(contentOf(victim), "untouched");

  // The victim is a file, so no folder can be made below it.
  setLogPath(victim + "/log", "");
  Qv::directWriteLog("third", Qv::kLogError);
  EXPECT_EQ(contentOf(victim), "untouched");
}

// Named so that it runs before any test starts a thread.
TEST(LogDeathTest, RecordsQueuedBeforeTheEndAreWritten) {
  const TemporaryFolder folder;
  // This runs in a child process. Nothing stops the writer here, so the exit itself must empty the
  // queue. std::exit does not destroy local objects, which leaves the folder for the parent to
  // read.
  const auto endWithFullQueue = [&] {
    startLogWriter();
    setLogPath(folder / "log", "");
    for (int line = 0; line < 500; ++line) Qv::writeLog("a line", Qv::kLogError);
    std::exit(0);
  };
  EXPECT_EXIT(endWithFullQueue(), testing::ExitedWithCode(0), "");
  const std::filesystem::directory_iterator file(folder / "log");
  EXPECT_EQ(count(contentOf(file->path()), "\n{error:"), 500u);
}
