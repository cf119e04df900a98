#pragma once

#include <cstdint>
#include <map>

#include "foundation/drawing_text.h"

// Gives the images of a view the numbers that stand for them in colour words.
class QvDrawTextureManager {
 public:
  // From 1 up, and from 1 again before 24 bits are used up. 0 for an unknown name that isn't to be added.
  uint32_t imageNameToId(const QvStringA& name, bool add);
  // Null for an unknown id.
  const QvStringA* imageName(uint32_t id) const;

 private:
  uint32_t lastId_ = 0;
  std::map<QvStringA, uint32_t> ids_;
  std::map<uint32_t, QvStringA> names_;
};
