/*
 * Starts and ends the library's process-wide state: classes are registered before the drawing
 * module is loaded, and the module is unloaded before the registry is emptied.
 */
#include "database/globals.h"

#include "database/class_list.h"
#include "database/engine_switches.h"
#include "database/seams.h"
#include "database/system_registry.h"

constinit ArxData theArxData;

namespace Qv {

KyRxDictionary* kyrxSysRegistry() {
  static KyRxDictionary* registry = new KyRxDictionary;
  return registry;
}

void InitArx() {
  ArxData& data = getArxData();
  // Members that aren't named here return to their defaults.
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
