#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <vector>

#include "geometry/basics/kernel_box.h"

// Touching boxes overlap too. Empty ones, and those that aren't made of numbers, overlap nothing.
constexpr bool boxesOverlap(const KgeBox2d& a, const KgeBox2d& b) {
  return a.min.x <= b.max.x && b.min.x <= a.max.x && a.min.y <= b.max.y && b.min.y <= a.max.y;
}

constexpr KgeBox2d grownBy(KgeBox2d box, double margin) {
  box.min -= {margin, margin};
  box.max += {margin, margin};
  return box;
}

// The square of a point's distance from a box; 0 inside.
constexpr double distanceSqrd(const KgeBox2d& box, const KyGePoint2d& point) {
  const double x = std::max(std::max(box.min.x - point.x, point.x - box.max.x), 0.0);
  const double y = std::max(std::max(box.min.y - point.y, point.y - box.max.y), 0.0);
  return x * x + y * y;
}

// The boxes of many curves in a tree, to find the few that matter for a place. A curve is known by the index
// of its box.
class QvCurveBoxes {
 public:
  // The curves of a chain lie next to each other as they come; loose ones are sorted by place first.
  enum Order { kChain, kLoose };
  struct Nearest {
    int32_t index = -1;  // of none
    double distanceSqrd = std::numeric_limits<double>::infinity();
  };

  QvCurveBoxes() = default;
  QvCurveBoxes(std::vector<KgeBox2d> boxes, Order order);

  // Replaces `found` by the curves whose boxes overlap `box`, by rising index.
  void overlapping(const KgeBox2d& box, std::vector<int32_t>& found) const;

  // Calls `visit(index)` for each box that overlaps; for a chain by rising index.
  template <class Visit>
  void visitOverlapping(const KgeBox2d& box, const Visit& visit) const {
    const auto overlaps = [&box](const KgeBox2d& other) { return boxesOverlap(box, other); };
    any(overlaps, [&visit](int32_t index) {
      visit(index);
      return false;
    });
  }

  // Calls `visit(index, otherIndex)` for each two boxes that overlap, in no useful order. With itself as
  // `other`, once for each two different ones: in a chain the lower index comes first.
  template <class Visit>
  void visitOverlappingPairs(const QvCurveBoxes& other, const Visit& visit) const {
    if (!boxes_.empty() && !other.boxes_.empty())
      pairsBelow(topLevel(), 0, other, other.topLevel(), 0, visit);
  }

  // Whether `test(index)` holds for one of the curves whose boxes `matters` accepts. It must accept every box
  // around one that it accepts.
  template <class Matters, class Test>
  bool any(const Matters& matters, const Test& test) const {
    return !boxes_.empty() && matters(boxes_.back()) && anyBelow(topLevel(), 0, matters, test);
  }

  // The curve that is nearest to a point, by `measure(index)`, the square of its distance. Of equally near
  // curves it is the first.
  template <class Measure>
  Nearest nearest(const KyGePoint2d& point, const Measure& measure) const {
    Nearest best;
    if (!boxes_.empty()) nearestBelow(topLevel(), 0, point, measure, best);
    return best;
  }

 private:
  static constexpr int32_t kChildren = 4;

  struct Nodes {
    int32_t level, first, end;
  };

  // A node's children, or itself.
  Nodes nodesAt(int32_t level, int32_t node, bool opens) const {
    if (!opens) return {level, node, node + 1};
    return {level - 1, node * kChildren, std::min((node + 1) * kChildren, sizeOf(level - 1))};
  }
  int32_t topLevel() const { return static_cast<int32_t>(levelStarts_.size()) - 2; }
  int32_t sizeOf(int32_t level) const { return levelStarts_[level + 1] - levelStarts_[level]; }
  int32_t curveAt(int32_t leaf) const { return curves_.empty() ? leaf : curves_[leaf]; }
  void sortByPlace(std::vector<int32_t>::iterator first, std::vector<int32_t>::iterator last);

  template <class Matters, class Test>
  bool anyBelow(int32_t level, int32_t node, const Matters& matters, const Test& test) const {
    if (level == 0) return test(curveAt(node));
    const KgeBox2d* below = &boxes_[levelStarts_[level - 1]];
    const int32_t end = std::min((node + 1) * kChildren, sizeOf(level - 1));
    for (int32_t child = node * kChildren; child < end; ++child) {
      if (matters(below[child]) && anyBelow(level - 1, child, matters, test)) return true;
    }
    return false;
  }

  template <class Visit>
  void pairsBelow(int32_t level, int32_t node, const QvCurveBoxes& other, int32_t otherLevel,
                  int32_t otherNode, const Visit& visit) const {
    const bool isSame = this == &other && node == otherNode;
    if (level == 0 && otherLevel == 0) {
      if (!isSame && boxesOverlap(boxes_[node], other.boxes_[otherNode]))
        visit(curveAt(node), other.curveAt(otherNode));
      return;
    }
    // The higher of the two opens, or both.
    const Nodes own = nodesAt(level, node, level >= otherLevel);
    const Nodes others = other.nodesAt(otherLevel, otherNode, otherLevel >= level);
    const KgeBox2d* otherBoxes = &other.boxes_[other.levelStarts_[others.level]];
    for (int32_t i = own.first; i < own.end; ++i) {
      const KgeBox2d& box = boxes_[levelStarts_[own.level] + i];
      for (int32_t k = isSame ? i : others.first; k < others.end; ++k) {
        if (boxesOverlap(box, otherBoxes[k])) pairsBelow(own.level, i, other, others.level, k, visit);
      }
    }
  }

  template <class Measure>
  void nearestBelow(int32_t level, int32_t node, const KyGePoint2d& point, const Measure& measure,
                    Nearest& best) const {
    if (level == 0) {
      const Nearest found{curveAt(node), measure(curveAt(node))};
      const bool isEarlier = found.distanceSqrd == best.distanceSqrd && found.index < best.index;
      if (found.distanceSqrd < best.distanceSqrd || isEarlier) best = found;
      return;
    }
    const int32_t first = node * kChildren, count = std::min(kChildren, sizeOf(level - 1) - first);
    const KgeBox2d* below = &boxes_[levelStarts_[level - 1] + first];
    std::array<double, kChildren> distances;
    int32_t nearestChild = 0;
    for (int32_t i = 0; i < count; ++i) {
      distances[i] = distanceSqrd(below[i], point);
      if (distances[i] < distances[nearestChild]) nearestChild = i;
    }
    for (int32_t turn = -1; turn < count; ++turn) {
      const int32_t i = turn < 0 ? nearestChild : turn;
      if (turn != nearestChild && distances[i] <= best.distanceSqrd)
        nearestBelow(level - 1, first + i, point, measure, best);
    }
  }

  // Level by level: first those of the curves, last the one around all.
  std::vector<KgeBox2d> boxes_;
  std::vector<int32_t> levelStarts_;  // and the end of the last level
  std::vector<int32_t> curves_;       // of the lowest level; empty for a chain
};
