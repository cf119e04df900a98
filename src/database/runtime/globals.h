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

// Switches of the whole process. Guards set a switch for the length of a block; nobody sets one by hand.
struct ArxData {
  bool assertWrite = true;
  bool assertRead = true;
  bool readingFile = false;         // new dimensions aren't marked for recomputation
  bool alignTexts = true;           // texts align themselves when closed
  bool defaultsOnAdd = true;        // new entities get the current layer, linetype ...
  bool closeOption = true;          // closing sends its events
  bool forbidModifiedMark = false;  // closing leaves the drawing's modified flag alone
  bool forbidModifyEvents = false;
  bool customEntityRelation = false;
  bool dimensionTransform = false;
  bool interiorOperation = false;
  bool fastIntersection = false;
  bool trueTypeText = true;
  bool isFirstRead = true;
  bool enableUndo = false;  // for drawings made inside CSetEnableRecordUndo
  bool recordUndoInNewDatabases = false;
  uint8_t addOrEraseEvents = 0;  // 0 off, 1 additions and erasures, 2 every written object
  uint16_t osmodeExtra = 0;
  int32_t osmode = 16383;  // of new drawings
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

  // `init` gives every switch its first value and registers the classes; the interfaces stay.
  void init();
  void uninit();
  // Before a file of another format is read.
  void clearFirstReadMarker() { isFirstRead = false; }

  // The lowest index of a colour 0x00BBGGRR; 7 for black, -1 when it has none.
  static int32_t findColorIndex(uint32_t rgb);
  // "Red" for 1, "Bylayer" for 256; empty for an index without a name.
  static QvStringA getColorName(int32_t index);
  // Names that count as anonymous without a "*".
  static bool isReservedRecordName(const QvStringA& name);
};

// There before anything else and until the process ends: static objects ask too. No inline variable, of which
// an outside module could have one of its own.
extern ArxData theArxData;
inline ArxData& getArxData() { return theArxData; }

namespace Qv {

// The core's part in the engine's start and stop; both may come again.
void InitArx();
void UnInitArx();

}  // namespace Qv
