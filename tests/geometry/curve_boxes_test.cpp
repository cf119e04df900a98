/*
 * Boxes at random places go through a tree of boxes, and what its queries report is held against
 * plain loops over the same boxes. Both orders of the tree are tried, with counts from none to
 * 150. The seed is fixed, so a failure comes back on the next run.
 */
#include "geometry/figures/curve_boxes.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

namespace {

// On whole numbers, so that many touch and many are equally near.
std::vector<KgeBox2d> randomBoxes(int count, std::mt19937& random) {
  std::vector<KgeBox2d> boxes(count);
  for (KgeBox2d& box : boxes) {
    box.add(KyGePoint2d(random() % 30, random() % 30));
    // At most 3 further on each axis, so a box can also be a single point.
    box.add(box.min + KyGeVector2d(random() % 4, random() % 4));
  }
  return boxes;
}

TEST(CurveBoxes, FindWhatALoopFinds) {
  std::mt19937 random(1);
  for (const auto order : {QvCurveBoxes::kChain, QvCurveBoxes::kLoose}) {
    for (const int count : {0, 1, 4, 5, 17, 150}) {
      const std::vector<KgeBox2d> boxes = randomBoxes(count, random), others = randomBoxes(40, random);
      const QvCurveBoxes tree(boxes, order), otherTree(others, order);
      std::multiset<std::pair<int32_t, int32_t>> pairs, ownPairs, truePairs, trueOwnPairs;
      tree.visitOverlappingPairs(otherTree, [&](int32_t i, int32_t k) { pairs.emplace(i, k); });
      // The tree may name the two in either order, so they are sorted first. A multiset also
      // catches a pair that is visited twice.
      tree.visitOverlappingPairs(tree, [&](int32_t i, int32_t k) { ownPairs.insert(std::minmax(i, k)); });
      for (int32_t k = 0; k < 40; ++k) {
        // The 7 has to be gone afterwards: `overlapping` replaces what the array held.
        std::vector<int32_t> found{7}, truth;
        const auto measure = [&](int32_t i) { return distanceSqrd(boxes[i], others[k].min); };
        int32_t nearest = -1;
        for (int32_t i = 0; i < count; ++i) {
          if (boxesOverlap(boxes[i], others[k])) truth.push_back(i), truePairs.emplace(i, k);
          // Strictly less, so the lowest index wins among equally near boxes, and -1 stays when
          // there are none.
          if (nearest < 0 || measure(i) < measure(nearest)) nearest = i;
        }
        tree.overlapping(others[k], found);
        EXPECT_EQ(found, truth);
        EXPECT_EQ(tree.nearest(others[k].min, measure).index, nearest);
      }
      for (int32_t k = 0; k < count; ++k) {
        for (int32_t i = 0; i < k; ++i) {
          if (boxesOverlap(boxes[i], boxes[k])) trueOwnPairs.emplace(i, k);
        }
      }
      EXPECT_EQ(pairs, truePairs);
      EXPECT_EQ(ownPairs, trueOwnPairs);
    }
  }
}

}  // namespace
