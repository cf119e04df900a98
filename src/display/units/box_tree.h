#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "display/frames/extents.h"
#include "platform/large_pages.h"

struct QvGraphUnit;

// Finds units by their boxes, wherever they lie. Units arrive in bulk, so they are packed into trees that
// never change, once somebody asks. Later ones wait in a short list, which becomes a tree of its own; trees
// of like size are merged.
//
// Nothing is taken out at once: a removed unit has no kind any more, which a search sees, and must keep its
// memory until `dropRemoved` or `clear`.
class QvBoxTree {
 public:
  QvBoxTree();
  ~QvBoxTree();

  void add(QvGraphUnit& unit) { waiting_.push_back(&unit); }
  void dropRemoved();
  void clear();

  // `found` becomes the units whose boxes overlap a rectangle, or come within a distance of a segment.
  void find(const QvRect& rect, std::vector<QvGraphUnit*>& found);
  void findAlong(const KyGePoint2d& a, const KyGePoint2d& b, double distance,
                 std::vector<QvGraphUnit*>& found);

 private:
  using Units = std::pmr::vector<QvGraphUnit*>;
  class Packed;
  void packWaiting();
  void unpackLast();
  template <class Test>
  void find(const QvRect& bounds, const Test& test, std::vector<QvGraphUnit*>& found);

  std::vector<Packed> trees_;  // the largest first
  Units waiting_{platform::largePages()};
  std::vector<uint32_t> leaves_;  // of one search
};
