/*
 * Gives a host plain functions for the switches and facts of the engine. Most of them read or
 * write the one object behind `getArxData`, so a change holds for the whole process.
 */
#include "database/runtime/engine_switches.h"

#include <utility>

#include "database/drawing/seams.h"
#include "database/runtime/globals.h"
#include "foundation/data_file.h"
#include "platform/files.h"

namespace Qv {

bool IsEnableUndo() { return getArxData().enableUndo; }
void SetIsEnableUndo(bool on) { getArxData().enableUndo = on; }

int32_t GetArxDataFlag() { return static_cast<int32_t>(getArxData().flags); }
int32_t SetArxDataFlag(int32_t bits, bool on) {
  uint32_t& flags = getArxData().flags;
  const uint32_t mask = static_cast<uint32_t>(bits);
  // The new word is computed before the exchange and the old one is answered: with the flags at 5,
  // switching bit 1 off stores 4 and answers 5.
  return static_cast<int32_t>(std::exchange(flags, on ? flags | mask : flags & ~mask));
}

uint16_t GetOsmodExParam() { return getArxData().osmodeExtra; }
uint16_t SetOsmodExParam(uint16_t value) { return std::exchange(getArxData().osmodeExtra, value); }

void SetPriorityDwgDxfLib(int32_t preference) { getArxData().preferredModule = preference; }
void SetSupportTrueTypeFont(bool on) { getArxData().trueTypeText = on; }
void SetEnableEntityAddOrEraseEvent(int32_t mode) {
  // The cast keeps the low byte, so 257 acts as 1 and 256 as 0.
  getArxData().addOrEraseEvents = static_cast<uint8_t>(mode);
}

bool IsValidDwgModule() { return getArxData().dwg != nullptr; }
bool IsValidDxfModule() { return getArxData().dxf != nullptr; }
bool IsValidKdDwgModule() { return getArxData().kdDwg != nullptr; }

QvFreeJsObjectManager* GetFreeJsObjectManager() {
  // Made at the first call and never deleted, so the pointer stays valid until the process ends.
  static QvFreeJsObjectManager* manager = new QvFreeJsObjectManager;
  return manager;
}

std::string GetVersionDateString() { return "7.0(2026-10-21 11:16 0)"; }
std::string GetVersionStringForWriteQvWebFile() { return "0(20261021)"; }

int GetDwg2TgbExe(QvStringA& path) {
  const std::string place = findDataFile("dwg_tgb.exe");
  path = utf8ToAnsi(place);
  // The check takes the UTF-8 place and not the converted `path`, which is filled in either case.
  return platform::pathKind(place) == platform::PathKind::file ? 0 : 1;
}

bool decode_encode_bin_data(const char* data, uint32_t size, char*& out, uint32_t& outSize, int mode) {
  return coreSeams().files->codeBytes(data, size, out, outSize, mode);
}

}  // namespace Qv
