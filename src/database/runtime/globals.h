#pragma once

#include <cstdint>
#include <functional>
#include <utility>

class IKdDwg;
class IQvDwg;
class IQvDxf;
class IQvFile;
class IQvTgbFile;
class QvStringA;

// Switches of the whole process. Those that hold only for a while are set by the guards of
// database/drawing/guards.h.
struct ArxData {
  bool assertWrite = true;
  bool assertRead = true;
  bool readingFile = false;         // a drawing file is being read, whose texts and dimensions are laid out
  bool alignTexts = true;           // texts align themselves when closed
  bool defaultsOnAdd = true;        // new entities get the current layer, linetype ...
  bool closeOption = true;          // closing sends its events
  bool forbidModifiedMark = false;  // closing leaves the drawing's modified flag alone
  bool forbidModifyEvents = false;  // closing doesn't report objects as added, erased or changed
  bool customEntityRelation = false;
  bool dimensionTransform = false;
  bool interiorOperation = false;
  bool fastIntersection = false;
  bool trueTypeText = true;
  bool isFirstRead = true;
  bool enableUndo = false;                // a host allows undo, see CSetEnableRecordUndo
  bool recordUndoInNewDatabases = false;  // undo records the changes of drawings that are made now
  uint8_t addOrEraseEvents = 0;           // 0 off, 1 additions and erasures, 2 every written object
  uint16_t osmodeExtra = 0;
  int32_t osmode = 16383;  // the first value of OSMODE in new drawings
  int32_t preferredModule = 0;
  uint32_t flags = 0;
  int32_t hatchLimit = 8000;
  std::pair<int32_t, int32_t> dimensionDrag{0, 1};
  int32_t dragEntityLimit = 500;
  int32_t dragEntities = 0;
  bool countDragEntities = false;
  const std::function<bool()>* fastIntersectionCallback = nullptr;

  // Interfaces of the file room and of outside modules; null while there is none.
  IQvFile* file = nullptr;
  IQvTgbFile* tgbFile = nullptr;
  IQvDwg* dwg = nullptr;
  IQvDxf* dxf = nullptr;
  IKdDwg* kdDwg = nullptr;

  // At each start of the engine: gives every switch its first value and registers the classes. The interfaces
  // stay.
  void init();
  void uninit();
  // To be called before a file of another format is read.
  void clearFirstReadMarker() { isFirstRead = false; }

  // The lowest index of a colour 0x00BBGGRR; 7 for black, -1 when it has none.
  static int32_t findColorIndex(uint32_t rgb);
  // The name of a colour: "Red" for 1, "Bylayer" for 256. Empty for an index without a name.
  static QvStringA getColorName(int32_t index);
  // Whether a record's name counts as generated although it doesn't begin with "*".
  static bool isReservedRecordName(const QvStringA& name);
};

// Exists before all other static objects, which may ask for it, and until the process ends. It is defined in
// a .cpp, since an outside module could have its own copy of an inline variable.
extern ArxData theArxData;
inline ArxData& getArxData() { return theArxData; }

namespace Qv {

// The part of this room in the engine's start and stop. The engine can be started again after a stop.
void InitArx();
void UnInitArx();

}  // namespace Qv
