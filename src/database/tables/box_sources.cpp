/*
 * Remembers by what entities were measured, and passes a later change on to the blocks around
 * them. While an entity is being measured, `noteRead` files it under what was read. `changed`
 * takes these readers out again, tells their blocks, and goes on with whoever read those blocks,
 * until nobody is left. Pictures without files wait by folder until `takeArrived` hands them out.
 */
#include "database/tables/box_sources.h"

#include "database/drawing/database.h"
#include "database/objects/entity.h"
#include "database/objects/image_definition.h"
#include "database/objects/object_pointer.h"
#include "database/objects/owned_entities.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "platform/files.h"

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

void QvBoxSources::noteMissing(KyDbObjectId picture, const std::string& path) {
  const std::string place = platform::systemPath(path);
  // Cuts after the last slash: "/a/b.png" is filed under "/a/.". Without a slash `rfind` gives
  // `npos`, which wraps to 0 when 1 is added, so the folder is ".".
  folders_[place.substr(0, place.rfind('/') + 1) + "."].missing.insert(picture);
}

std::vector<KyDbObjectId> QvBoxSources::takeArrived() {
  std::vector<KyDbObjectId> arrived;
  for (auto& [path, folder] : folders_) {
    if (folder.missing.empty() || !folder.watch.hasChanged(path)) continue;
    std::erase_if(folder.missing, [&arrived](KyDbObjectId id) {
      const auto* picture = peekLive<KyDbRasterImageDef>(id);
      if (picture && !picture->hasFile()) return false;
      arrived.push_back(id);
      return true;
    });
  }
  return arrived;
}

void QvBoxSources::changed(KyDbObjectId id) {
  // None if they are too many. They are forgotten here, so blocks may contain each other.
  const auto takeReaders = [this](KyDbObjectId source) -> std::optional<std::vector<KyDbObjectId>> {
    const auto found = sources_.find(source);
    if (found == sources_.end()) return std::vector<KyDbObjectId>();
    const std::optional<bool> isHiding = isHidingLayer(source);
    // A layer matters only by whether it hides. One that was off and is now frozen instead hides
    // as before, so its readers stay noted and nothing is measured again.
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
    // The loop's step pops this id only after it was copied here.
    id = outdated.back();
  }
}

void QvBoxSources::allChanged() {
  // Missing pictures stay in `folders_`, for their files may still come.
  sources_.clear();
  ++changesOfAll_;
}
