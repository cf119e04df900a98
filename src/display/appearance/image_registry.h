#pragma once

#include <cstdint>
#include <map>

#include "foundation/drawing_text.h"

// Gives the images of a view the numbers that stand for them in colour words.
class QvDrawTextureManager {
 public:
  // The number of an image. An unknown name gets the next one if it is to be added, and else 0. Numbers run
  // from 1, and begin again there before 24 bits are used up.
  uint32_t imageNameToId(const QvStringA& name, bool add);
  // Null for an unknown id.
  const QvStringA* imageName(uint32_t id) const;

 private:
  uint32_t lastId_ = 0;
  std::map<QvStringA, uint32_t> ids_;
  std::map<uint32_t, QvStringA> names_;
};
