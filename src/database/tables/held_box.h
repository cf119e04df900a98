#pragma once

#include <array>
#include <optional>

#include "database/ids/object_id.h"
#include "database/values/extents.h"

// The box around many entities, and for each of its sides an entity that reaches it. As long as these stay
// where they are, a change of any other can only make the box larger.
class QvHeldBox {
 public:
  const std::optional<KyDbExtents>& box() const { return box_; }

  void add(KyDbObjectId id, const KyDbExtents& own) {
    const Sides sides = sidesOf(own);
    for (size_t i = 0; i < sides.size(); ++i) {
      if (box_ && sides[i] <= sides_[i]) continue;
      sides_[i] = sides[i];
      holders_[i] = id;
    }
    qvJoin(box_, own);
  }

  // Takes in an entity that was changed or added, with its new box if it still has one. False, and the box is
  // no longer right, if the entity held a side and doesn't reach it any more.
  bool change(KyDbObjectId id, const std::optional<KyDbExtents>& own) {
    const Sides sides = own ? sidesOf(*own) : Sides();
    for (size_t i = 0; i < sides.size(); ++i) {
      if (holders_[i] == id && (!own || sides[i] < sides_[i])) return false;
    }
    if (own) add(id, *own);
    return true;
  }

 private:
  using Sides = std::array<double, 6>;
  // How far a box reaches in each direction.
  static Sides sidesOf(const KyDbExtents& box) {
    const KyGePoint3d min = box.minPoint(), max = box.maxPoint();
    return {-min.x, -min.y, -min.z, max.x, max.y, max.z};
  }

  std::optional<KyDbExtents> box_;
  Sides sides_{};
  std::array<KyDbObjectId, 6> holders_;
};
