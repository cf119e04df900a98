#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "foundation/drawing_text.h"

// Collects the indices of drawings whose script objects are to be released.
class QvFreeJsObjectManager {
 public:
  void addFreeDatabaseidIndex(int32_t index) { indices_.insert(index); }
  void freeDatabaseidIndex() { indices_.clear(); }

 private:
  std::set<int32_t> indices_;
};

// What a host sets and asks for the whole process. A switch changes only what happens afterwards.
namespace Qv {

// Whether a `CSetEnableRecordUndo` makes undo record the changes of new drawings.
bool IsEnableUndo();
void SetIsEnableUndo(bool on);

// The option word; bit 1 gives block references the grips of their box. The setter answers the old word.
int32_t GetArxDataFlag();
int32_t SetArxDataFlag(int32_t bits, bool on);

// A value that is only kept for the host. The setter answers the old one.
uint16_t GetOsmodExParam();
uint16_t SetOsmodExParam(uint16_t value);

// Which outside module reads a DWG or DXF file: 1 prefers the DXF module, 2 the second DWG module, and bit 4
// sets the main DWG module aside.
void SetPriorityDwgDxfLib(int32_t preference);
// Only kept for the host: every text is drawn with a shape font.
void SetSupportTrueTypeFont(bool on);
// Which closed objects are reported to the reactors of the process: 0 for none, 1 for those that were added
// or erased, 2 for all that were changed too. Only the low byte counts.
void SetEnableEntityAddOrEraseEvent(int32_t mode);

// Whether the outside module of that name is registered.
bool IsValidDwgModule();
bool IsValidDxfModule();
bool IsValidKdDwgModule();

QvFreeJsObjectManager* GetFreeJsObjectManager();

std::string GetVersionDateString();
// The version that stands in the head of every drawing file.
std::string GetVersionStringForWriteQvWebFile();

// `path` becomes the place where the outside converter is, or should be. 0 when it is there, else 1.
int GetDwg2TgbExe(QvStringA& path);

// Mode 0 compresses bytes, any other uncompresses them. The caller frees `out`. False, with the outputs
// untouched, for no data, for bad data, and before the engine's first start.
bool decode_encode_bin_data(const char* data, uint32_t size, char*& out, uint32_t& outSize, int mode);

}  // namespace Qv
