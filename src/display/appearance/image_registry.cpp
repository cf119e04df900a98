/*
 * Numbers image names through two maps, one for each direction, so that drawing code can carry a
 * small number and find the name later.
 */
#include "display/appearance/image_registry.h"

uint32_t QvDrawTextureManager::imageNameToId(const QvStringA& name, bool add) {
  if (const auto found = ids_.find(name); found != ids_.end()) return found->second;
  if (!add) return 0;
  if (++lastId_ >= 0xFFFFFF) lastId_ = 1;
  names_[lastId_] = name;
  return ids_[name] = lastId_;
}

const QvStringA* QvDrawTextureManager::imageName(uint32_t id) const {
  const auto found = names_.find(id);
  return found != names_.end() ? &found->second : nullptr;
}
