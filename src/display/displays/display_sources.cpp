/*
 * Records the settings and objects a display was drawn from, and tells later which entities a
 * change makes outdated. Settings are compared as one flat array; objects are looked up in
 * `read_`, which `note` fills. `isChangedBy` has to be asked before `takeReaders`, since the
 * latter overwrites the layer state that the former compares with.
 */
#include "display/displays/display_sources.h"

#include <cstring>

#include "database/drawing/database.h"
#include "database/drawing/system_variables.h"
#include "database/tables/layer_record.h"
#include "display/frames/view_data.h"

QvDisplaySources::Settings QvDisplaySources::settingsOf(const KyDbDatabase& database,
                                                        const QvViewData& view) {
  using Variables = QvDabebaseSystemVariable;
  const Variables& variables = *database.GetInteriorData()->SysVar();
  // The type of the default decides how a variable is read: 0.0 asks for a double, a plain 0 for
  // an integer.
  const auto valueOf = [&variables](const char* name, auto value) -> double {
    variables.GetSysVar(name, value);
    return value;
  };
  const KyGePoint3d logicOrigin = view.LToD({}), smallOrigin = view.SToD({});
  return {variables.GetLTSCALE(),
          valueOf(Variables::kPDMODE, 0),
          valueOf(Variables::kPDSIZE, 0.0),
          valueOf(Variables::kFILLMODE, 0),
          valueOf(Variables::kXCLIPFRAME, 0),
          valueOf(Variables::kWIPEOUTFRAME, 0),
          logicOrigin.x,
          logicOrigin.y,
          view.DlongToLlong(1),
          smallOrigin.x,
          smallOrigin.y,
          view.DlongToSDlong(1),
          view.VlongToDlong(1),
          view.getOnePixelLen()};
}

// Compares bytes, so that a setting that is no number equals itself.
bool QvDisplaySources::hasSettingsOf(const KyDbDatabase& database, const QvViewData& view) const {
  return std::memcmp(settings_.data(), settingsOf(database, view).data(), sizeof(Settings)) == 0;
}

std::optional<QvDisplaySources::LayerState> QvDisplaySources::layerStateOf(const KyDbObject* object) {
  const auto* layer = KyDbLayerTableRecord::cast(object);
  if (!layer) return std::nullopt;
  return LayerState{layer->name(), layer->linetypeObjectId(), layer->lineWeight(), layer->isFrozen(),
                    layer->isErased()};
}

// For what is no layer every change counts. A layer counts only if its stored state differs from
// the present one.
bool QvDisplaySources::isChangedBy(const KyDbObject& object) const {
  const auto found = read_.find(object.objectId());
  return found != read_.end() && (!found->second.layer || found->second.layer != layerStateOf(&object));
}

std::optional<std::vector<KyDbObjectId>> QvDisplaySources::takeReaders(KyDbObjectId id) {
  const auto found = read_.find(id);
  // An empty list means that nothing has to be drawn anew, whereas nullopt means everything.
  if (found == read_.end()) return std::vector<KyDbObjectId>();
  found->second.layer = layerStateOf(id.peek());
  return found->second.readers.take();
}

size_t QvDisplaySources::countArrival(KyDbObjectId block) {
  // The first arrival answers 1, because the count is raised before it is read.
  const auto found = read_.find(block);
  return found == read_.end() ? 0 : ++found->second.arrivals;
}
