#pragma once

#include <cstddef>

class KyDbObject;

// Guards against blocks that contain each other, and entities that own each other. Whoever descends into a
// block, or into what an entity owns, makes a `QvDescent` for that object, and leaves the object out when the
// descent is false.
//
// The boxes of blocks are measured with a `QvBoxMeasurement` instead. A block may be measured while it is
// drawn or intersected, which a `QvDescent` would take for a circle.
class QvDescent {
 public:
  static constexpr size_t kDeepest = 256;

  explicit QvDescent(const KyDbObject& into);
  ~QvDescent();
  QvDescent(const QvDescent&) = delete;
  QvDescent& operator=(const QvDescent&) = delete;

  // False when there is a descent into the same object already, or too many into others.
  explicit operator bool() const { return state_ == kEntered; }
  bool isTooDeep() const { return state_ == kTooDeep; }

 private:
  enum { kEntered, kInCircle, kTooDeep } state_;
};
