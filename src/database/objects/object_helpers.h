#pragma once

#include <cstdint>

#include "database/ids/object_id.h"
#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"
#include "foundation/drawing_text.h"
#include "geometry/array.h"

class KyCmColor;
class KyDbDatabase;
class KyDbDictionary;
class KyDbLinetypeTableRecord;
class KyDbObject;
class KyDbViewportTableRecord;

// Questions about objects, ids and colours that many rooms ask.
namespace Qv {

// "Red" for 1, "Bylayer" for 256; empty for an index without a name.
QvStringA CadColorIndex2Info(int32_t index);
// What to show for a colour: its name, index or components, and its value as 0x00BBGGRR. That of ByLayer is
// the layer's.
bool GetColorInformation(const KyCmColor& color, QvStringA& name, uint32_t& rgb, KyDbObjectId layer);
inline bool kyedGetColorInformation(const KyCmColor& color, QvStringA& name, uint32_t& rgb) {
  return GetColorInformation(color, name, rgb, {});
}

// A record in no drawing, which the caller owns; null when the text is no linetype. Text styles are looked up
// in the drawing.
KyDbLinetypeTableRecord* CreateLinetypeRecord(const char* definition, KyDbDatabase* database);

// Without an open, for looking only.
KyDbViewportTableRecord* FastGetCurrentViewportRecord(KyDbDatabase* database);
// 1 when the entity's layer is locked, else 0.
int32_t GetEntityLayerLockValue(KyDbObjectId entity);

// "*D" or "*U", which stand for a name yet to be made.
bool IsFixAnonymityRecordName(const QvStringA& name);
// Names that count as anonymous without a "*".
bool isReservedRecordName(const QvStringA& name);

// The same intersection seen from the other operand.
int32_t ReverseExtendDirection(int32_t bits);
KyDb::Intersect ReverseIntersectType(KyDb::Intersect type);

// False for an id without an object. The first asks for exactly that class.
bool isIdType(KyDbObjectId id, const KyRxClass* itsClass);
bool isIdType_KindOf(KyDbObjectId id, const KyRxClass* itsClass);

// Entries of the target that the source lacks stay. False when nothing could be copied.
bool copyExtensionDictionary(const KyDbObject* source, KyDbObject* target);
bool copyExtensionDictionaryFun(const KyDbDictionary* source, KyDbDictionary* target);
// Gives all extended data of one object to others, which are open for write.
void copEntityxData(const KyDbObject* source, KyArray<void*>& targets);

// See `KyDbHandleTable::reInitCurLargeAllocHandle`.
bool reInitCurLargeAllocHandle(KyDbDatabase* database, uint64_t value);

}  // namespace Qv
