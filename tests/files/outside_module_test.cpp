/*
 * Checks how the engine finds, chooses and lets go of the separately loaded modules that read and
 * write DWG and DXF. The fixture points the engine at a directory of test modules and names a log
 * file through an environment variable. After each save or read, called() tells from that log
 * which interface did the work. Modules stay loaded across drawings, so a test that loads one
 * unloads it before the next case. The last test covers the results when no module is loaded.
 */
#include "files/modules/outside_module.h"
#include "files/modules/conversions.h"

#include <gtest/gtest.h>

#include "database/drawing/guards.h"
#include "database/runtime/engine_switches.h"
#include "entities/curves/line.h"
#include "files/facade/engine.h"
#include "files/modules/module_interfaces.h"
#include "foundation/kernel_data.h"
#include "platform/paths.h"
#include "platform/temporary_folder.h"
#include "services/current_space.h"
#include "services/zoom.h"

namespace {

class OutsideModules : public testing::Test {
 protected:
  OutsideModules() {
    initDrawEngine();
    // Members are initialised before the constructor's body runs, so the path of the log is
    // already set here.
    setenv("STAND_IN_CALLS", calls.c_str(), 1);
    setModuleDirectory(kStandIns);
  }
  ~OutsideModules() override {
    QvDxfOpt::UnLoad();
    KdDwgOpt::UnLoad();
    uninitDrawEngine();
    setModuleDirectory("");
    unsetenv("STAND_IN_CALLS");
  }

  // The names of the interfaces that were called since.
  std::string called() {
    // Each line of the log starts with a name; the rest of the line is dropped. The file is
    // emptied afterwards, so the next call reports only what came later.
    std::ifstream file(calls);
    std::string names, name, arguments;
    while (file >> name && std::getline(file, arguments)) names += name + ' ';
    std::ofstream(calls, std::ios::trunc).close();
    return names;
  }

  const std::string kStandIns = platform::engineFolder() + "../stand_in/";
  const TemporaryFolder folder;
  const std::string calls = folder / "calls";
};

TEST_F(OutsideModules, TheDrawingChoosesOne) {
  enum { kDwg = 1, kDxf = 2, kSecond = 4 };
  // Having a module isn't enough, the wish counts too: with only kDwg present, wish 4 leaves
  // nobody to do the work. With kSecond and kDxf, wish 4 gives DXF files to IQvDxf, while wish 2
  // gives both kinds to IKdDwg.
  const struct {
    int present, wish;
    std::string dwg, dxf;  // who reads and writes each kind
  } rows[] = {
      {0, 0, "", ""},
      {kDwg, 0, "IQvDwg", "IQvDwg"},
      {kDwg, 4, "", ""},
      {kDxf, 0, "", "IQvDxf"},
      {kDxf, 4, "", "IQvDxf"},
      {kSecond, 0, "IKdDwg", "IKdDwg"},
      {kSecond | kDxf, 4, "IKdDwg", "IQvDxf"},
      {kSecond | kDxf, 2, "IKdDwg", "IKdDwg"},
      {kDwg | kDxf | kSecond, 0, "IQvDwg", "IQvDwg"},
      {kDwg | kDxf | kSecond, 1, "IQvDwg", "IQvDxf"},
      {kDwg | kDxf | kSecond, 2, "IKdDwg", "IKdDwg"},
  };
  for (const auto& row : rows) {
    if (row.present & kDwg) {
      EXPECT_TRUE(IQvDwg::AtuoLoadOdbd());
    }
    if (row.present & kDxf) {
      EXPECT_TRUE(QvDxfOpt::AtuoLoad());
    }
    if (row.present & kSecond) {
      EXPECT_TRUE(KdDwgOpt::AtuoLoad());
    }
    Qv::SetPriorityDwgDxfLib(row.wish);
    // The extension in capitals shows that case doesn't matter when the kind of a file is told
    // from its name.
    for (const auto& [file, module] : {std::pair{"a.dwg", row.dwg}, {"a.DXF", row.dxf}}) {
      KyDbDatabase drawing, copy;
      KrxDbgUtils::addToCurrentSpaceAndClose(new KyDbLine({0, 0, 0}, {10, 20, 0}), &drawing);
      const auto type = std::string_view(file).ends_with("dwg") ? KyDb::kSaveDwg : KyDb::kSaveDxf;
      EXPECT_EQ(drawing.saveAs(folder / file, nullptr, nullptr, 33, type) == Kyad::eOk, !module.empty());
      EXPECT_EQ(copy.readFile(folder / file) == Kyad::eOk, !module.empty());
      // Bounds exist only if the line has really arrived in the copy.
      EXPECT_EQ(Qv::GetKyDbDatabaseBound(&copy).has_value(), !module.empty());
      // The name is expected twice, once for the save and once for the read.
      EXPECT_EQ(called(), module.empty() ? "" : module + ' ' + module + ' ')
          << file << ", " << row.present << ", " << row.wish;
    }
    // The next row must start without modules, or one left over from this row could answer in its
    // place.
    IQvDwg::UnLoadOdbd();
    QvDxfOpt::UnLoad();
    KdDwgOpt::UnLoad();
    // This drops what unloading may have written to the log.
    called();
  }
}

TEST_F(OutsideModules, AreLookedForInFourPlaces) {
  namespace fs = std::filesystem;
  EXPECT_TRUE(IQvDwg::AtuoLoadOdbd());
  // Loading a module that is already there succeeds as well.
  EXPECT_TRUE(IQvDwg::AtuoLoadOdbd());
  EXPECT_TRUE(Qv::IsValidDwgModule());
  IQvDwg::UnLoadOdbd();
  EXPECT_FALSE(Qv::IsValidDwgModule()) << "the module has forgotten to end its registration";

  setModuleDirectory(folder.path());
  EXPECT_FALSE(IQvDwg::AtuoLoadOdbd());
  fs::create_directory(folder / "DWG");
  fs::create_symlink(kStandIns + "QvDwg.so", folder / "DWG/QvDwg.so");
  EXPECT_TRUE(IQvDwg::AtuoLoadOdbd());
  IQvDwg::UnLoadOdbd();

  // A file directly in the directory is found before the one in DWG, and its failure ends the
  // search.
  folder.file("QvDwg.so", "no library");
  EXPECT_FALSE(IQvDwg::AtuoLoadOdbd()) << "the first that is there counts";
  fs::remove(folder / "QvDwg.so");
  fs::create_symlink(platform::engineFolder() + "libqv2d.so", folder / "QvDwg.so");
  EXPECT_FALSE(IQvDwg::AtuoLoadOdbd()) << "it has no Init";
  EXPECT_FALSE(Qv::IsValidDwgModule());
}

TEST_F(OutsideModules, ThatRefuseToStartAreAskedAgain) {
  for (const char* failure : {"refuse", "throw"}) {
    setenv("STAND_IN_FAILS", failure, 1);
    // The second attempt shows that a failure leaves nothing behind that would pass for a loaded
    // module.
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(IQvDwg::AtuoLoadOdbd());
    EXPECT_FALSE(Qv::IsValidDwgModule());
    unsetenv("STAND_IN_FAILS");
    // The same process can load the module as soon as it agrees to start.
    EXPECT_TRUE(IQvDwg::AtuoLoadOdbd());
    IQvDwg::UnLoadOdbd();
  }
}

TEST_F(OutsideModules, WithoutOneEachCallFailsInItsWay) {
  bool changed = false;
  EXPECT_EQ(CQvDwgOpt().PrintPdf(nullptr), -2);
  EXPECT_FALSE(Qv::ProcTzFile("a.dwg", changed) || Qv::IsHaveTzTentity("a.dwg") || Qv::DwgToSVG(nullptr) ||
               Qv::DwgDxfInterconvert("a.dwg", "a.dxf") ||
               Qv::DwgToPdf("a.dwg", "a.pdf", "", 1, 1, false, nullptr));
  // Without a module the matrix is the identity.
  EXPECT_TRUE(CQvDwgOpt().GetOCSToWCSMatrix({1, 0, 0}).isEqualTo(KyGeMatrix3d(), KyGeTol()));
  // Reading and writing the engine's own format depends on the engine too. The destructor shuts it
  // down once more, so a second shutdown must do no harm.
  uninitDrawEngine();
  KyDbDatabase drawing;
  EXPECT_EQ(drawing.readQvFile("a.qvweb"), Kyad::eInvalidInput);
  EXPECT_EQ(drawing.writeQvFile(folder / "a.qvweb"), Kyad::eInvalidInput);
}

}  // namespace
