#include "database/runtime/engine_switches.h"

#include <gtest/gtest.h>

#include "database/drawing/seams.h"
#include "database/runtime/globals.h"
#include "database/runtime/system_registry.h"
#include "foundation/scoped.h"

TEST(EngineSwitches, OptionBitsChangeAlone) {
  // Each call returns the bits from before it: 0 becomes 3, clearing 1 leaves 2, and clearing -1
  // leaves 0.
  EXPECT_EQ(Qv::SetArxDataFlag(3, true), 0);
  EXPECT_EQ(Qv::SetArxDataFlag(1, false), 3);
  EXPECT_EQ(Qv::SetArxDataFlag(-1, false), 2);
  EXPECT_EQ(Qv::GetArxDataFlag(), 0);
}

TEST(EngineSwitches, TheOutsideModuleComesAndGoesWithTheEngine) {
  struct Files : FileModules {
    void loadDwgModule() override { done += "load "; }
    void unloadDwgModule() override { done += "unload "; }
    std::string done;
  } files;
  const Scoped<FileModules*> installed(coreSeams().files, &files);
  // A second round shows that the engine can start again after stopping.
  for (int round = 0; round < 2; ++round) {
    Qv::InitArx();
    Qv::kyrxSysRegistry()->atPut("name", new KyRxObject);
    Qv::UnInitArx();
    EXPECT_FALSE(Qv::kyrxSysRegistry()->has("name"));
  }
  EXPECT_EQ(files.done, "load unload load unload ");
}
