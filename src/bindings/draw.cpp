#include "bindings/drawing_wrapper.h"
#include "services/object_names.h"

// "Draw": works on whichever drawing is the current one.
namespace js {
namespace {

KyDbDatabase* currentDrawing() { return coreSeams().working->database(); }

KyDbObjectId objectOfHandle(QvStringA handle) {
  constexpr size_t kShortest = 3;
  const KyDbDatabase* drawing = currentDrawing();
  KyDbObjectId id;
  if (drawing && handle.length() >= kShortest) KrxDbgUtils::handleStrToObjId(drawing, handle, id);
  return id;
}

constexpr auto database = function<currentDrawing>;

constexpr MethodRow drawMethods[] = {
    {"objectIdToObject", function<[](KyDbObjectId id) { return AsObject{id}; }>},
    {"currentDatabase", database},
    {"sketchDatabase", database},
    {"velkorDatabase", database},
    {"backgroundDatabase", database},
    {"handleToObjectId", function<objectOfHandle>},
    {"objectIdToHandle", function<[](KyDbObjectId id) { return KrxDbgUtils::objIdToHandle(id); }>},
    {"handleToObject", function<[](QvStringA handle) { return AsObject{objectOfHandle(handle)}; }>},
};

const Definition draw{"Draw", {.methods = drawMethods}};

}  // namespace
}  // namespace js
