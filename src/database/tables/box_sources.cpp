#include "database/tables/box_sources.h"

#include "database/drawing/database.h"
#include "database/objects/entity.h"
#include "database/objects/object_pointer.h"
#include "database/objects/owned_entities.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"

namespace {

std::optional<bool> isHidingLayer(KyDbObjectId id) {
  const auto* layer = peekAs<KyDbLayerTableRecord>(id);
  return layer ? std::optional(layer->isFrozen() || layer->isOff()) : std::nullopt;
}

}  // namespace

void QvBoxSources::noteRead(KyDbObjectId source) {
  const KyDbObject* reader = measured_.peek();
  if (source.isNull() || !reader || !reader->database()) return;
  auto& sources = reader->database()->GetInteriorData()->boxSources().sources_;
  const auto [entry, isNew] = sources.try_emplace(source);
  if (isNew) entry->second.isHidingLayer = isHidingLayer(source);
  entry->second.readers.add(measured_);
}

void QvBoxSources::changed(KyDbObjectId id) {
  // None if they are too many. They are forgotten here, so blocks may contain each other.
  const auto takeReaders = [this](KyDbObjectId source) -> std::optional<std::vector<KyDbObjectId>> {
    const auto found = sources_.find(source);
    if (found == sources_.end()) return std::vector<KyDbObjectId>();
    const std::optional<bool> isHiding = isHidingLayer(source);
    if (isHiding && isHiding == found->second.isHidingLayer) return std::vector<KyDbObjectId>();
    found->second.isHidingLayer = isHiding;
    return found->second.readers.take();
  };
  for (std::vector<KyDbObjectId> outdated;; outdated.pop_back()) {
    if (auto* entity = peekAs<KyDbEntity>(id)) {
      const KyDbEntity& whole = qvWholeOf(*entity);
      const auto* block = peekAs<KyDbBlockTableRecord>(whole.ownerId());
      if (block) block->blockImp()->boxes().noteChange(whole.objectId());
      id = whole.ownerId();
    }
    const auto readers = takeReaders(id);
    if (!readers) return allChanged();
    outdated.insert(outdated.end(), readers->begin(), readers->end());
    if (outdated.empty()) return;
    id = outdated.back();
  }
}

void QvBoxSources::allChanged() {
  sources_.clear();
  ++changesOfAll_;
}
