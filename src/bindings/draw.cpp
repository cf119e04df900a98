#include "bindings/drawing_wrapper.h"
#include "services/object_names.h"

// "Draw": works on whichever drawing is the current one.
namespace js {
namespace {

KyDbObjectId handleStringToObjectId(QvStringA handle) {
  constexpr size_t kShortest = 3;
  const KyDbDatabase* drawing = Qv::kydbCurDwg();
  KyDbObjectId id;
  if (drawing && handle.length() >= kShortest) KrxDbgUtils::handleStrToObjId(drawing, handle, id);
  return id;
}

KyDbHandle objectIdToHandleString(KyDbObjectId id) { return KrxDbgUtils::objIdToHandle(id); }

struct QvJSObjectIdManager {
  static AsObject returnObjectById(KyDbObjectId id) { return {id}; }
  static AsObject returnObjectByHandle(QvStringA handle) { return {handleStringToObjectId(handle)}; }
};

constexpr auto database = function<Qv::kydbCurDwg>;

constexpr MethodRow drawMethods[] = {
    {"objectIdToObject", function<QvJSObjectIdManager::returnObjectById>},
    {"currentDatabase", database},
    {"sketchDatabase", database},
    {"velkorDatabase", database},
    {"backgroundDatabase", database},
    {"handleToObjectId", function<handleStringToObjectId>},
    {"objectIdToHandle", function<objectIdToHandleString>},
    {"handleToObject", function<QvJSObjectIdManager::returnObjectByHandle>},
};

const Definition draw{"Draw", {.methods = drawMethods}};

}  // namespace
}  // namespace js
