#include "dimension/kinds/overrides.h"

#include <utility>

#include "database/tables/object_names.h"

namespace QvDim {

namespace {

constexpr const char* kApplication = "ACAD";
constexpr const char* kMarker = "DSTYLE";

template <class Item>
Item* firstOfType(Item* item, QvGroupCode type) {
  while (item && item->type != type) item = item->next;
  return item;
}

template <class Item>
Item* findMarker(Item* chain) {
  Item* item = firstOfType(firstOfType(chain, kApplicationCode), kTextCode);
  while (item && !equalDrawingNames(item->value.string, kMarker)) item = firstOfType(item->next, kTextCode);
  return item;
}

resbuf* insertAfter(resbuf* place, resbuf* items) {
  Qv::GetLastResBuf(items)->next = std::exchange(place->next, items);
  return items;
}

// Adds what is missing of name, marker and braces. Answers the opening brace.
resbuf* ensureList(QvResbufChain& chain) {
  if (!firstOfType(chain.get(), kApplicationCode)) {
    chain.reset(Qv::kyutBuildList(kApplicationCode, kApplication, 0));
  }
  resbuf* marker = findMarker(chain.get());
  if (!marker) marker = insertAfter(Qv::GetLastResBuf(chain.get()), Qv::kyutBuildList(kTextCode, kMarker, 0));
  resbuf* brace = firstOfType(marker, kBraceCode);
  return brace ? brace : insertAfter(marker, Qv::kyutBuildList(kBraceCode, "{", kBraceCode, "}", 0));
}

// A number keeps its type. A text may become a handle, or the other way round.
void overwrite(resbuf& item, const resbuf& value) {
  if (valueClass(item) == kTextValue) {
    item.type = value.type;
    replaceText(item, value.value.string);
  } else if (Qv::DXFToType(item.type) == kLongValue) {
    item.value.longValue = value.value.shortValue;
  } else {
    item.value = value.value;
  }
}

}  // namespace

int valueClass(const resbuf& item) {
  const int type = Qv::DXFToType(item.type);
  return type == kLongValue ? kShortValue : type == kAngleValue ? kRealValue : type;
}

int32_t wholeValue(const resbuf& item) {
  return Qv::DXFToType(item.type) == kLongValue ? static_cast<int16_t>(item.value.longValue)
                                                : item.value.shortValue;
}

KyDbObjectId idOfHandle(const QvStringA& handle, const KyDbDatabase* database) {
  KyDbObjectId id;
  if (database) KrxDbgUtils::handleStrToObjId(database, handle, id);
  return id;
}

QvStringA handleOf(KyDbObjectId id) {
  QvStringA handle;
  return KrxDbgUtils::objIdToHandleStr(id, handle) ? handle : "0";
}

void replaceText(resbuf& item, const char* text) {
  Qv::kyutDelString(item.value.string);
  Qv::kyutNewString(text, item.value.string);
}

const resbuf* overrideList(const KyDbObject& dimension) {
  return firstOfType(findMarker(dimension.getConstXData(kApplication)), kBraceCode);
}

const resbuf* findOverride(const KyDbObject& dimension, int code, int wantedClass) {
  const resbuf* found = nullptr;
  eachOverride(overrideList(dimension), [&](int itsCode, const resbuf& value) {
    if (!found && itsCode == code && valueClass(value) == wantedClass) found = &value;
  });
  return found;
}

void storeOverride(KyDbObject& dimension, int code, const resbuf& value) {
  // Cut to the 16 bits of its item, it would be the code of another variable.
  if (code != static_cast<int16_t>(code)) return;
  QvResbufChain chain(dimension.xData(kApplication));
  resbuf* brace = ensureList(chain);
  resbuf* firstValue = nullptr;
  bool isStored = false;
  eachOverride(brace, [&](int itsCode, resbuf& item) {
    if (!firstValue) firstValue = &item;
    if (itsCode != code || valueClass(item) != valueClass(value)) return;
    overwrite(item, value);
    isStored = true;
  });
  if (!isStored) {
    resbuf* codeItem = insertAfter(firstValue ? firstValue : brace, Qv::kyutBuildList(kShortCode, code, 0));
    insertAfter(codeItem, qvCopyNode(value));
  }
  dimension.setXData(firstOfType(chain.get(), kApplicationCode));
}

}  // namespace QvDim
