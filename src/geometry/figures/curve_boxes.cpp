/*
 * Builds the tree bottom up in one array: leaves first, then level after level of boxes, each
 * around up to four neighbours below, until one is left. Loose curves are reordered beforehand so
 * that neighbours lie close together, and `curves_` leads from a leaf back to the caller's index.
 */
#include "geometry/figures/curve_boxes.h"

#include <cmath>
#include <numeric>
#include <utility>

namespace {

// Twice the middle; the origin where there is none, so that all boxes can be put in order.
KyGePoint2d placeOf(const KgeBox2d& box) {
  const KyGePoint2d sum = box.min + box.max.asVector();
  // A NaN would break the strict ordering that `nth_element` needs.
  return std::isnan(sum.x) || std::isnan(sum.y) ? KyGePoint2d::kOrigin : sum;
}

}  // namespace

QvCurveBoxes::QvCurveBoxes(std::vector<KgeBox2d> boxes, Order order) : boxes_(std::move(boxes)) {
  if (boxes_.empty()) return;
  if (order == kLoose) {
    curves_.resize(boxes_.size());
    std::iota(curves_.begin(), curves_.end(), 0);
    sortByPlace(curves_.begin(), curves_.end());
    // Copied, since filling the leaves in place would overwrite boxes still to be read.
    const std::vector<KgeBox2d> given = boxes_;
    for (size_t leaf = 0; leaf < given.size(); ++leaf) boxes_[leaf] = given[curves_[leaf]];
  }

  // Ten leaves give levels of 10, 3 and 1 boxes, so the starts become 0, 10, 13, 14.
  levelStarts_ = {0, static_cast<int32_t>(boxes_.size())};
  boxes_.reserve(boxes_.size() + boxes_.size() / (kChildren - 1) + 16);
  while (sizeOf(topLevel()) > 1) {
    const int32_t end = levelStarts_.back();
    for (int32_t first = levelStarts_[topLevel()]; first < end; first += kChildren) {
      KgeBox2d around;
      for (int32_t child = first; child < std::min(first + kChildren, end); ++child)
        around.add(boxes_[child]);
      boxes_.push_back(around);
    }
    levelStarts_.push_back(static_cast<int32_t>(boxes_.size()));
  }
}

// Halves along the longer side, at a power of two: there the nodes of the tree part.
void QvCurveBoxes::sortByPlace(std::vector<int32_t>::iterator first, std::vector<int32_t>::iterator last) {
  if (last - first <= kChildren) return;
  KgeBox2d around;
  for (auto curve = first; curve != last; ++curve) around.add(placeOf(boxes_[*curve]));
  const int axis = around.max.x - around.min.x < around.max.y - around.min.y;
  // Ten curves part into 8 and 2, then the 8 into 4 and 4: only the last node may stay partly
  // filled.
  ptrdiff_t half = kChildren;
  while (2 * half < last - first) half *= 2;
  std::nth_element(first, first + half, last,
                   [&](int32_t a, int32_t b) { return placeOf(boxes_[a])[axis] < placeOf(boxes_[b])[axis]; });
  sortByPlace(first, first + half);
  sortByPlace(first + half, last);
}

void QvCurveBoxes::overlapping(const KgeBox2d& box, std::vector<int32_t>& found) const {
  found.clear();
  visitOverlapping(box, [&found](int32_t index) { found.push_back(index); });
  if (!curves_.empty()) std::sort(found.begin(), found.end());
}
