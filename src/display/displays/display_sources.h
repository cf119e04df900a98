#pragma once

#include <array>
#include <memory>
#include <optional>
#include <unordered_map>

#include "database/ids/object_id.h"
#include "foundation/drawing_text.h"

class KyDbDatabase;
class KyDbObject;
class QvDrawTextureManager;
class QvViewData;

// What a display was drawn from, besides the entities of its space: settings, and the objects that were read
// on the way. It is right for as long as none of that changes.
class QvDisplaySources {
 public:
  QvDisplaySources(KyDbObjectId space, const KyDbDatabase& database, const QvViewData& view)
      : space_(space), settings_(settingsOf(database, view)) {}

  KyDbObjectId space() const { return space_; }
  bool hasSettingsOf(const KyDbDatabase& database, const QvViewData& view) const;

  // Comes for every entity, and mostly with the same few ids.
  void note(KyDbObjectId id) {
    KyDbObjectId& recent = recent_[id.asOldId() / sizeof(QvIdRecord) % recent_.size()];
    if (recent != id && !id.isNull()) add(recent = id);
  }
  bool has(KyDbObjectId id) const { return read_.contains(id); }
  // For an object that was just written. Units read colour, lineweight and on flag of their layers as they
  // are.
  bool isChangedBy(const KyDbObject& object) const;

 private:
  struct LayerState {
    QvStringA name;
    KyDbObjectId linetype;
    bool isFrozen, isErased;
    bool operator==(const LayerState&) const = default;
  };
  using Settings = std::array<double, 14>;

  static Settings settingsOf(const KyDbDatabase& database, const QvViewData& view);
  static std::optional<LayerState> layerStateOf(const KyDbObject* object);
  void add(KyDbObjectId id) { read_.try_emplace(id, layerStateOf(id.peek())); }

  KyDbObjectId space_;
  Settings settings_;
  std::unordered_map<KyDbObjectId, std::optional<LayerState>> read_;
  std::array<KyDbObjectId, 256> recent_;
};

// How a space is drawn.
struct QvBuildSettings {
  double viewScale = -1;              // see the traits
  bool takesScaleFromLayout = false;  // from PSLTSCALE, as it is when the display is drawn
  QvDrawTextureManager* textures = nullptr;
  int32_t drawOrderMode = 1;
  bool isBlackWhite = false;
  bool withBackgrounds = true;
  bool drawsInstances = false;  // blocks that are marked for it are left to the view's own displays of them
};

// Drawing waits until someone asks. A display is stale, which is how it begins, or drawn.
struct QvDisplayState {
  std::unique_ptr<QvDisplaySources> sources;    // null while it is stale
  std::optional<QvBuildSettings> regeneration;  // the last one
  std::array<double, 4> viewOfCoordinates{};    // for which the logic coordinates were laid
};
