#include "database/runtime/globals.h"

#include "database/drawing/seams.h"
#include "database/runtime/class_list.h"
#include "database/runtime/engine_switches.h"
#include "database/runtime/system_registry.h"

constinit ArxData theArxData;

namespace Qv {

KyRxDictionary* kyrxSysRegistry() {
  static KyRxDictionary* registry = new KyRxDictionary;
  return registry;
}

void InitArx() {
  ArxData& data = getArxData();
  data = {.file = data.file, .tgbFile = data.tgbFile, .dwg = data.dwg, .dxf = data.dxf, .kdDwg = data.kdDwg};
  registerRxClasses();
  coreSeams().files->loadDwgModule();
}

void UnInitArx() {
  coreSeams().files->unloadDwgModule();
  kyrxSysRegistry()->clear();
  GetFreeJsObjectManager()->freeDatabaseidIndex();
}

}  // namespace Qv
