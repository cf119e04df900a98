#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "database/ids/readers.h"
#include "foundation/scoped.h"
#include "platform/folder_watch.h"

// By what the entities of a drawing were measured for the boxes of their blocks: layers that may hide them,
// blocks that they show, definitions of pictures. When one of these changes, or an entity itself, each block
// around it learns which of its entities it has to measure again.
class QvBoxSources {
 public:
  // For a scope, what is read is read to measure this entity. The null id stands for a box that isn't kept.
  static Scoped<KyDbObjectId> measuring(KyDbObjectId entity) { return {measured_, entity}; }
  // Whoever answers a box says by this on what else it depends. Blocks and layers are noted already. The
  // table of blocks stands for all that is in blocks, and that of dimension styles for text styles too.
  static void noteRead(KyDbObjectId source);

  // For the definition of a picture that counts for nothing, since its file isn't there.
  void noteMissing(KyDbObjectId picture, const std::string& path);
  // Such definitions whose files have come since. Looks only into folders that have changed.
  std::vector<KyDbObjectId> takeArrived();

  void changed(KyDbObjectId id);
  void allChanged();
  // Rises with each call of `allChanged`.
  uint32_t changesOfAll() const { return changesOfAll_; }

 private:
  struct Source {
    QvReaders readers;
    std::optional<bool> isHidingLayer;  // as it was read; empty for what is no layer
  };

  struct Folder {
    platform::FolderWatch watch;
    std::set<KyDbObjectId> missing;
  };

  static inline KyDbObjectId measured_;
  std::unordered_map<KyDbObjectId, Source> sources_;
  std::map<std::string, Folder> folders_;
  uint32_t changesOfAll_ = 0;
};
