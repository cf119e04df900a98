#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "database/ids/object_id.h"

// The entities for which an object was read, and which have to be looked at again when that changes.
class QvReaders {
 public:
  // The null id stands for all entities.
  void add(KyDbObjectId reader) {
    // To look at so many takes as long as to look at all.
    constexpr size_t kMost = 50'000;
    if (areAll_ || (!ids_.empty() && ids_.back() == reader)) return;
    areAll_ = reader.isNull() || ids_.size() == kMost;
    if (areAll_) {
      ids_ = {};
    } else {
      ids_.push_back(reader);
    }
  }

  // Leaves none, but "all" stays. None are answered if all entities are meant. Some may stand there twice,
  // and others be gone since: then another object may have their id.
  std::optional<std::vector<KyDbObjectId>> take() {
    if (areAll_) return std::nullopt;
    return std::exchange(ids_, {});
  }

 private:
  std::vector<KyDbObjectId> ids_;
  bool areAll_ = false;
};
