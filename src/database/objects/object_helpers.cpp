/*
 * Answers small questions about colours, layers, ids and record names, and hands extended data
 * from one object to others. Ids are resolved through `peek`, so nothing is opened or closed here.
 * An id without an object leads to a default: 0 for the lock, false for the class tests, the
 * colour's own value for a by-layer colour.
 */
#include "database/objects/object_helpers.h"

#include "database/objects/entity.h"
#include "database/tables/layer_record.h"
#include "database/values/color.h"

namespace Qv {

QvStringA CadColorIndex2Info(int32_t index) {
  static constexpr const char* kNames[] = {"Byblock", "Red",  "Yellow",  "Green",
                                           "Cyan",    "Blue", "Magenta", "White"};
  if (index == 256) return "Bylayer";
  // Outside 0 to 7 the empty string makes `GetColorInformation` print the index itself, so that 30
  // becomes "30".
  return index >= 0 && index <= 7 ? kNames[index] : "";
}

bool GetColorInformation(const KyCmColor& color, QvStringA& name, uint32_t& rgb, KyDbObjectId layer) {
  rgb = kyedGetRGB(color);
  if (color.isByLayer()) {
    name = "ByLayer";
    if (const auto* record = peekAs<KyDbLayerTableRecord>(layer)) rgb = kyedGetRGB(record->color());
  } else if (color.isByBlock()) {
    name = "ByBlock";
  } else if (color.colorMethod() == KyCmColor::kNotSet) {
    name = utf8ToAnsi("选择颜色...");
  } else {
    const int index = kyedRGB2Index(rgb, false);
    name = CadColorIndex2Info(index);
    // Without an index the three components are shown, as in "12,200,7".
    if (index < 0) {
      name = QvStringA::format("%d,%d,%d", color.red(), color.green(), color.blue());
    } else if (name.empty()) {
      name = QvStringA::format("%d", index);
    }
  }
  return true;
}

int32_t GetEntityLayerLockValue(KyDbObjectId entity) {
  const auto* object = peekAs<KyDbEntity>(entity);
  const auto* layer = object ? peekAs<KyDbLayerTableRecord>(object->layerId()) : nullptr;
  return layer && layer->isLocked();
}

bool IsFixAnonymityRecordName(const QvStringA& name) { return name == "*D" || name == "*U"; }
bool isReservedRecordName(const QvStringA& name) { return name == "QvDrawLinetypeShp"; }

// Swaps the two lowest bits with the two above them and drops the rest: 6 (0110) becomes 9 (1001).
int32_t ReverseExtendDirection(int32_t bits) { return (bits & 3) << 2 | (bits >> 2 & 3); }

KyDb::Intersect ReverseIntersectType(KyDb::Intersect type) {
  if (type == KyDb::kExtendThis) return KyDb::kExtendArg;
  if (type == KyDb::kExtendArg) return KyDb::kExtendThis;
  return type;
}

bool isIdType(KyDbObjectId id, const KyRxClass* itsClass) {
  const KyDbObject* object = id.peek();
  return object && object->isA() == itsClass;
}

bool isIdType_KindOf(KyDbObjectId id, const KyRxClass* itsClass) {
  const KyDbObject* object = id.peek();
  return object && object->isKindOf(itsClass);
}

void copEntityxData(const KyDbObject* source, KyArray<void*>& targets) {
  const QvResbufChain data(source->xData());
  // When the source has no extended data, the targets keep theirs.
  if (!data) return;
  for (void* target : targets) {
    // The cast from `void*` adjusts nothing, so the pointers must have been stored as
    // `KyDbObject*`.
    if (target) static_cast<KyDbObject*>(target)->setXData(data.get());
  }
}

}  // namespace Qv
