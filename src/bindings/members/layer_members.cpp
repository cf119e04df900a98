/*
 * Gives scripts access to layer records and linetype records. A layer stores its linetype as an
 * id, which scripts can read and set either directly or by name; both ways end in
 * setLinetypeObjectId. For linetypes the dashes can be counted, resized and measured, with extra
 * care for dashes that carry a text or shape.
 */
#include "bindings/enumerations.h"
#include "bindings/object_wrapper.h"
#include "database/objects/writable.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/object_names.h"

// Layers and linetypes.
namespace js {
namespace {

QvStringA linetype(const KyDbLayerTableRecord& self) {
  // The name is looked up on each read, since the layer holds only the id. If no record can be had
  // for it, the name is empty.
  const auto* linetype = peekLive<KyDbLinetypeTableRecord>(self.linetypeObjectId());
  return linetype ? linetype->name() : QvStringA();
}
void setLinetype(KyDbLayerTableRecord& self, QvStringA name) {
  // A layer outside a drawing has no linetype table to search, so the name is ignored.
  if (!self.database()) return;
  const KyDbObjectId linetype = KrxDbgUtils::getSymbolTableRecordId(self.database()->linetypeTableId(), name);
  // An unknown name leaves the linetype as it was.
  if (!linetype.isNull()) self.setLinetypeObjectId(linetype);
}
void setLinetypeId(KyDbLayerTableRecord& self, KyDbObjectId linetype) {
  // An id from a script can belong anywhere, so it must pass this check. The setter by name does
  // without it, because it searches the layer's own drawing.
  if (mayReferTo(self, linetype)) self.setLinetypeObjectId(linetype);
}

int32_t colorIndex(const KyDbLayerTableRecord& self) { return self.color().colorIndex(); }
// Replaces the entire colour of the layer, including one set through "color".
void setColorIndex(KyDbLayerTableRecord& self, KeptInt index) { self.setColor(indexedColor(index)); }

constexpr AccessorRow layerAccessors[] = {
    property<&KyDbLayerTableRecord::isFrozen, &KyDbLayerTableRecord::setIsFrozen>("frozen"),
    property<&KyDbLayerTableRecord::isOff, &KyDbLayerTableRecord::setIsOff>("off"),
    property<&KyDbLayerTableRecord::isLocked, &KyDbLayerTableRecord::setIsLocked>("locked"),
    property<&KyDbLayerTableRecord::color, &KyDbLayerTableRecord::setColor>("color"),
    property<&KyDbLayerTableRecord::linetypeObjectId, setLinetypeId>("linetypeObjectId"),
    property<&KyDbLayerTableRecord::lineWeight, &KyDbLayerTableRecord::setLineWeight>("lineWeight"),
    property<linetype, setLinetype>("linetype"),
    property<&KyDbLayerTableRecord::isPlottable, &KyDbLayerTableRecord::setIsPlottable>("isPlottable"),
    property<colorIndex, setColorIndex>("colorIndex"),
};

const Definition layerRecord{"LayerTableRecord",
                             {.accessors = layerAccessors, .engineClass = KyDbLayerTableRecord::desc}};

// A text or shape on the dash stays: scripts couldn't give it back.
void setDashLengthAt(KyDbLinetypeTableRecord& self, int32_t index, double length) {
  QvLinetypeDash* dash = self.getLinetypeTableRecordImp()->dashAt(index);
  // There is no such dash, so the record stays untouched.
  if (!dash) return;
  // Must be noted before the length is set, as the kind is written back afterwards. A dash without
  // decoration gets kPlain, not whatever kind it had.
  const auto kind = dash->isDecorated() ? dash->kind : QvLinetypeDash::kPlain;
  self.setDashLengthAt(index, length);
  // Uses the pointer from before the call, which relies on setDashLengthAt leaving the dashes
  // where they are in memory.
  dash->kind = kind;
}

constexpr MethodRow linetypeMethods[] = {
    {"getDashLengthAt", method<&KyDbLinetypeTableRecord::dashLengthAt>},
    {"setDashLengthAt", method<setDashLengthAt>},
};
constexpr AccessorRow linetypeAccessors[] = {
    property<&KyDbLinetypeTableRecord::numDashes,
             [](KyDbLinetypeTableRecord& self, KeptInt count) { self.setNumDashes(count); }>("numDashes"),
    property<[](const KyDbLinetypeTableRecord& self) { return self.getLinetypeTableRecordImp()->comments; },
             &KyDbLinetypeTableRecord::setComments>("comments"),
};

const Definition linetypeRecord{"LinetypeTableRecord",
                                {.methods = linetypeMethods,
                                 .accessors = linetypeAccessors,
                                 .engineClass = KyDbLinetypeTableRecord::desc}};

}  // namespace
}  // namespace js
