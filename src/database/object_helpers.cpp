#include "database/object_helpers.h"

#include "database/object.h"

namespace Qv {

QvStringA CadColorIndex2Info(int32_t index) {
  static constexpr const char* kNames[] = {"Byblock", "Red",  "Yellow",  "Green",
                                           "Cyan",    "Blue", "Magenta", "White"};
  if (index == 256) return "Bylayer";
  return index >= 0 && index <= 7 ? kNames[index] : "";
}

bool IsFixAnonymityRecordName(const QvStringA& name) { return name == "*D" || name == "*U"; }
bool isReservedRecordName(const QvStringA& name) { return name == "QvDrawLinetypeShp"; }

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
  if (!data) return;
  for (void* target : targets) {
    if (target) static_cast<KyDbObject*>(target)->setXData(data.get());
  }
}

}  // namespace Qv
