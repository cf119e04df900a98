#pragma once

#include <array>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "database/ids/readers.h"
#include "database/runtime/status.h"
#include "foundation/drawing_text.h"

class KyDbDatabase;
class KyDbObject;
class QvDrawTextureManager;
class QvSpaceStack;
class QvViewData;

// What a display was drawn from, besides the entities of its space: settings, and the objects that were read
// on the way, such as layers, styles and blocks. The display is right for as long as none of that changes.
// When an object does, only its readers have to be drawn anew: the entities of the space that were drawn by
// it.
class QvDisplaySources {
 public:
  QvDisplaySources(KyDbObjectId space, const KyDbDatabase& database, const QvViewData& view)
      : space_(space), settings_(settingsOf(database, view)) {}

  KyDbObjectId space() const { return space_; }
  bool hasSettingsOf(const KyDbDatabase& database, const QvViewData& view) const;

  // Remembers an object that was read, and for which entity of the space; null if it may concern all of them.
  // It is called several times for every entity, mostly with the same few ids, so those are found first.
  void note(KyDbObjectId id, KyDbObjectId reader) {
    if (id.isNull()) return;
    Recent& recent = recent_[id.asOldId() / sizeof(QvIdRecord) % recent_.size()];
    if (recent.id != id) recent = {id, &add(id)};
    recent.source->readers.add(reader);
  }
  bool has(KyDbObjectId id) const { return read_.contains(id); }
  // Whether something was drawn by this object that a change of it makes outdated. Colour and on flag of a
  // layer don't count, since units read them from the layer when they are shown.
  bool isChangedBy(const KyDbObject& object) const;
  // The readers of an object that has changed, which have to be drawn anew; none if everything has to. Some
  // may be gone since, and their ids be those of others.
  std::optional<std::vector<KyDbObjectId>> takeReaders(KyDbObjectId id);
  // Counts an entity that came into a block, and answers how many did since the display was drawn; 0 for a
  // block that wasn't read.
  size_t countArrival(KyDbObjectId block);

 private:
  struct LayerState {
    QvStringA name;
    KyDbObjectId linetype;
    KyDb::LineWeight lineWeight;
    bool isFrozen, isErased;
    bool operator==(const LayerState&) const = default;
  };
  struct Source {
    std::optional<LayerState> layer;  // empty for what is no layer
    QvReaders readers = {};
    size_t arrivals = 0;
  };
  struct Recent {
    KyDbObjectId id;
    Source* source = nullptr;
  };
  using Settings = std::array<double, 14>;

  static Settings settingsOf(const KyDbDatabase& database, const QvViewData& view);
  static std::optional<LayerState> layerStateOf(const KyDbObject* object);
  Source& add(KyDbObjectId id) {
    return read_.try_emplace(id, Source{layerStateOf(id.peek())}).first->second;
  }

  KyDbObjectId space_;
  Settings settings_;
  std::unordered_map<KyDbObjectId, Source> read_;
  std::array<Recent, 256> recent_;
};

// How a space is drawn.
struct QvBuildSettings {
  double viewScale = -1;              // see `KyGiSubEntityTraitsImp::setViewScale`
  bool takesScaleFromLayout = false;  // from PSLTSCALE, as it is when the display is drawn
  QvDrawTextureManager* textures = nullptr;
  int32_t drawOrderMode = 1;
  bool withBackgrounds = true;
  bool drawsInstances = false;  // blocks that are marked for it are left to the view's own displays of them
};

// Whether a display is drawn, or stale: as it is at first, and again after a change. Drawing waits until
// someone asks the display something.
struct QvDisplayState {
  std::unique_ptr<QvDisplaySources> sources;    // null while it is stale
  std::optional<QvBuildSettings> regeneration;  // the last one
  std::array<double, 4> viewOfCoordinates{};    // the view for which the logic coordinates were laid
  std::shared_ptr<QvSpaceStack> stack;          // how high the entities lie; null until it is drawn first
};
