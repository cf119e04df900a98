#pragma once

#include <cstddef>

class KyDbObject;

// Blocks may contain each other, and entities may own each other. Whoever descends into a block, or into what
// an entity owns, holds one of these for it, and passes over it when that is false.
//
// Only the boxes of blocks go another way, `QvBoxMeasurement`: a block is measured while it is drawn or
// intersected, which would count as a circle here.
class QvDescent {
 public:
  static constexpr size_t kDeepest = 256;

  explicit QvDescent(const KyDbObject& into);
  ~QvDescent();
  QvDescent(const QvDescent&) = delete;
  QvDescent& operator=(const QvDescent&) = delete;

  // False when the walk is inside the object already, or too deep.
  explicit operator bool() const { return state_ == kEntered; }
  bool isTooDeep() const { return state_ == kTooDeep; }

 private:
  enum { kEntered, kInCircle, kTooDeep } state_;
};
