#include "database/runtime/globals.h"

#include "database/drawing/seams.h"
#include "database/runtime/class_list.h"
#include "database/runtime/engine_switches.h"
#include "database/runtime/system_registry.h"

constinit ArxData theArxData;

void ArxData::init() {
  *this = {.file = file, .tgbFile = tgbFile, .dwg = dwg, .dxf = dxf, .kdDwg = kdDwg};
  registerRxClasses();
}

// Classes and id records stay: scripts let go of their objects long after the stop.
void ArxData::uninit() {
  Qv::kyrxSysRegistry()->clear();
  Qv::GetFreeJsObjectManager()->freeDatabaseidIndex();
}

QvStringA ArxData::getColorName(int32_t index) {
  static constexpr const char* kNames[] = {"Byblock", "Red",  "Yellow",  "Green",
                                           "Cyan",    "Blue", "Magenta", "White"};
  if (index == 256) return "Bylayer";
  return index >= 0 && index <= 7 ? kNames[index] : "";
}

bool ArxData::isReservedRecordName(const QvStringA& name) { return name == "QvDrawLinetypeShp"; }

namespace Qv {

KyRxDictionary* kyrxSysRegistry() {
  static KyRxDictionary* registry = new KyRxDictionary;
  return registry;
}

void InitArx() {
  getArxData().init();
  coreSeams().files->loadDwgModule();
}

void UnInitArx() {
  coreSeams().files->unloadDwgModule();
  getArxData().uninit();
}

}  // namespace Qv
