/*
 * Follows the kernel's global state from start to release: where data files are sought, which
 * steps run in which order, and how long code pages stay loaded. Start and release run twice in a
 * row to show that nothing is left that would hinder a new start.
 */
#include "foundation/kernel_data.h"

#include <gtest/gtest.h>

#include "foundation/code_page.h"
#include "foundation/data_file.h"
#include "foundation/seams.h"
#include "platform/paths.h"
#include "platform/temporary_folder.h"

namespace {

class Kernel : public testing::Test {
 protected:
  Kernel() { getKernelData() = {}; }
  ~Kernel() override { getKernelData() = {}; }
};

}  // namespace

TEST_F(Kernel, TheModuleDirectoryIsTheProgramsUntilNamed) {
  EXPECT_EQ(getModuleDirectory(), platform::executableFolder());
  setModuleDirectory("x");
  EXPECT_EQ(getModuleDirectory(), "x");
}

TEST_F(Kernel, DataFilesLieInTheModuleDirectoryOrBesideTheEngine) {
  const TemporaryFolder folder;
  const std::string path = folder.file("some.data", "");
  // The path must be the same with or without a slash at the end of the directory.
  for (const std::string& directory : {folder.path(), folder.path() + "/"}) {
    setModuleDirectory(directory);
    EXPECT_EQ(findDataFile("some.data"), path);
    EXPECT_EQ(findDataFile("other.data"), platform::engineFolder() + "other.data");
  }
}

TEST_F(Kernel, StartAndReleaseTakeTheirStepsInOrderAndRepeat) {
  struct Steps : KernelSteps {
    std::string taken;
    void startShxFonts() override { taken += "shx "; }
    void startTrueTypeFonts() override { taken += "truetype "; }
    void releaseShxFonts() override { taken += "-shx "; }
    void releaseTrueTypeFonts() override { taken += "-truetype "; }
    void releaseSystemEventReactors() override { taken += "-reactors "; }
    void releaseRendererObjects() override { taken += "-renderer "; }
  } steps;
  kernelSteps = &steps;
  setModuleDirectory("somewhere");
  for (int round = 0; round < 2; ++round) {
    steps.taken.clear();
    initKernel();
    releaseKernel();
    EXPECT_EQ(steps.taken, "shx truetype -shx -truetype -reactors -renderer ");
  }
  // The pointer is global but the steps are local to this test, so it must be turned away before
  // they end.
  kernelSteps = &emptyKernelSteps;
  EXPECT_EQ(getDataDirectory(), "somewhere");
  setModuleDirectory("elsewhere");
  initKernel();
  releaseKernel();
  // The first start fixes the data directory; neither a release nor a later start with another
  // module directory moves it.
  EXPECT_EQ(getDataDirectory(), "somewhere");
}

TEST_F(Kernel, CodePagesAreKnownFromStartToRelease) {
  // The data files stand in the engine's folder, the test program beside that folder.
  setModuleDirectory(platform::engineFolder() + "engine");
  for (int round = 0; round < 2; ++round) {
    initKernel();
    EXPECT_EQ(QvIconv::getInstance().charToUnicode(0x82A0, CodePage::kJapanese), u'\u3042');
    releaseKernel();
    // Release drops the tables, so the code maps to 0 until the next round loads them again.
    EXPECT_EQ(QvIconv::getInstance().charToUnicode(0x82A0, CodePage::kJapanese), 0);
  }
}
