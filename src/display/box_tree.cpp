#include "display/box_tree.h"

#include <array>
#include <bit>
#include <numeric>

#include "display/graph_unit.h"

namespace {

constexpr size_t kFan = 16;             // children of a node
constexpr size_t kLongestWaiting = 32;  // units that are searched one by one
constexpr int kAxisBits = 12;

// The place of a cell on a curve that fills the square without jumps, found four levels at a time. The state
// says how the curve lies in the part that is reached: bit 0 with its axes exchanged, bit 1 turned about.
uint32_t placeOnCurve(uint32_t x, uint32_t y) {
  static constexpr auto kSteps = [] {
    std::array<uint16_t, 1024> steps{};
    for (uint32_t i = 0; i < steps.size(); ++i) {
      uint32_t state = i >> 8, place = 0;
      for (int bit = 3; bit >= 0; --bit) {
        uint32_t right = (i >> (bit + 4) ^ state >> 1) & 1, up = (i >> bit ^ state >> 1) & 1;
        if (state & 1) std::swap(right, up);
        place = place << 2 | (3 * right ^ up);
        if (!up) state ^= right ? 3 : 1;
      }
      steps[i] = static_cast<uint16_t>(state << 8 | place);
    }
    return steps;
  }();
  uint32_t step = 0, place = 0;
  for (int shift = kAxisBits - 4; shift >= 0; shift -= 4) {
    step = kSteps[(step & 0x300) | (x >> shift & 15) << 4 | (y >> shift & 15)];
    place = place << 8 | (step & 0xFF);
  }
  return place;
}

// Finite, and small enough for differences to be.
KyGePoint2d middleOf(const QvGraphUnit& unit) {
  return {unit.x / 4 + std::min(unit.width, FLT_MAX) / 8, unit.y / 4 + std::min(unit.height, FLT_MAX) / 8};
}

// A place on the curve in the upper half, and the number of a unit in the lower.
using Key = uint64_t;

void sortByPlace(std::span<Key> keys) {
  constexpr size_t kDigits = 1 << kAxisBits;
  if (keys.size() < kDigits / 8) return std::sort(keys.begin(), keys.end());
  std::vector<Key> spare(keys.size());
  const auto distribute = [](std::span<const Key> from, std::span<Key> to, int shift) {
    std::array<uint32_t, kDigits> starts{};
    for (const Key key : from) ++starts[key >> shift & (kDigits - 1)];
    std::exclusive_scan(starts.begin(), starts.end(), starts.begin(), 0u);
    for (const Key key : from) to[starts[key >> shift & (kDigits - 1)]++] = key;
  };
  distribute(keys, spare, 32);
  distribute(spare, keys, 32 + kAxisBits);
}

// Where many share a cell, as when a drawing lies at two places far apart, they get a curve of their own.
void sortAlongCurve(std::span<Key> keys, std::span<const KyGePoint2d> middles) {
  if (keys.size() <= kFan) return;
  QvRect bounds = QvRect::nothing();
  for (const Key key : keys) bounds.add(middles[static_cast<uint32_t>(key)]);
  const double cellsPerUnit = ((1 << kAxisBits) - 1) / std::max(bounds.x1 - bounds.x0, bounds.y1 - bounds.y0);
  if (!std::isfinite(cellsPerUnit)) return;
  for (Key& key : keys) {
    const KyGeVector2d cell = (middles[static_cast<uint32_t>(key)] - bounds.min()) * cellsPerUnit;
    key = Key{placeOnCurve(static_cast<uint32_t>(cell.x), static_cast<uint32_t>(cell.y))} << 32 |
          static_cast<uint32_t>(key);
  }
  sortByPlace(keys);
  for (size_t first = 0, i = 1; i <= keys.size(); ++i) {
    if (i < keys.size() && keys[i] >> 32 == keys[first] >> 32) continue;
    if (i - first > kFan) sortAlongCurve(keys.subspan(first, i - first), middles);
    first = i;
  }
}

}  // namespace

// Level 0 has the boxes of the units, each further level those of sixteen of the one before.
class QvBoxTree::Packed {
 public:
  // Leaves out the removed ones.
  explicit Packed(std::vector<QvGraphUnit*> units) {
    const std::vector<Key> order = orderOf(units);
    std::vector<QvRect>& boxes = levels_.emplace_back();
    boxes.reserve(order.size());
    units_.reserve(order.size());
    for (size_t i = 0; i < order.size(); ++i) units_.push_back(units[static_cast<uint32_t>(order[i])]);
    for (size_t i = 0; i < units_.size(); ++i) {
      if (i + kFan < units_.size()) __builtin_prefetch(units_[i + kFan]);
      boxes.push_back(units_[i]->box());
    }
    while (levels_.back().size() > kFan) levels_.push_back(parentsOf(levels_.back()));
  }

  const std::vector<QvGraphUnit*>& units() const { return units_; }

  template <class Test>
  void find(const Test& test, std::vector<QvGraphUnit*>& found) const {
    findIn(levels_.size() - 1, 0, test, found);
  }

 private:
  static std::vector<Key> orderOf(const std::vector<QvGraphUnit*>& units) {
    std::vector<KyGePoint2d> middles;
    std::vector<Key> keys;
    middles.reserve(units.size());
    keys.reserve(units.size());
    for (const QvGraphUnit* unit : units) {
      if (unit->kind()) keys.push_back(middles.size());
      middles.push_back(middleOf(*unit));
    }
    sortAlongCurve(keys, middles);
    return keys;
  }

  static std::vector<QvRect> parentsOf(const std::vector<QvRect>& boxes) {
    std::vector<QvRect> parents((boxes.size() + kFan - 1) / kFan, QvRect::nothing());
    for (size_t i = 0; i < boxes.size(); ++i) parents[i / kFan].add(boxes[i]);
    return parents;
  }

  // Most of the time goes into waiting for memory, so whatever will be read is asked for at once.
  template <class Test>
  void findIn(size_t level, size_t first, const Test& test, std::vector<QvGraphUnit*>& found) const {
    const QvRect* boxes = levels_[level].data() + first;
    uint32_t passed = 0;
    for (size_t i = 0, count = std::min(kFan, levels_[level].size() - first); i < count; ++i)
      passed |= uint32_t{test(boxes[i])} << i;
    if (level == 0) {
      for (; passed; passed &= passed - 1) {
        const QvGraphUnit* unit = found.emplace_back(units_[first + std::countr_zero(passed)]);
        __builtin_prefetch(unit);
        __builtin_prefetch(&unit->path);
      }
      return;
    }
    for (uint32_t left = passed; left; left &= left - 1)
      prefetch(level - 1, (first + std::countr_zero(left)) * kFan);
    for (; passed; passed &= passed - 1)
      findIn(level - 1, (first + std::countr_zero(passed)) * kFan, test, found);
  }

  void prefetch(size_t level, size_t first) const {
    const std::vector<QvRect>& boxes = levels_[level];
    if (first + kFan > boxes.size()) return;
    for (size_t i = 0; i < kFan; i += 2) __builtin_prefetch(&boxes[first + i]);
    if (level > 0) return;
    __builtin_prefetch(&units_[first]);
    __builtin_prefetch(&units_[first + kFan - 1]);
  }

  std::vector<QvGraphUnit*> units_;
  std::vector<std::vector<QvRect>> levels_;
};

QvBoxTree::QvBoxTree() = default;
QvBoxTree::~QvBoxTree() = default;

void QvBoxTree::clear() {
  trees_.clear();
  waiting_.clear();
  waiting_.shrink_to_fit();
}

void QvBoxTree::dropRemoved() {
  for (const Packed& tree : trees_) waiting_.insert(waiting_.end(), tree.units().begin(), tree.units().end());
  trees_.clear();
  std::erase_if(waiting_, [](const QvGraphUnit* unit) { return !unit->kind(); });
}

void QvBoxTree::packWaiting() {
  std::vector<QvGraphUnit*> units = std::exchange(waiting_, {});
  for (; !trees_.empty() && trees_.back().units().size() <= 2 * units.size(); trees_.pop_back())
    units.insert(units.end(), trees_.back().units().begin(), trees_.back().units().end());
  trees_.emplace_back(std::move(units));
}

template <class Test>
void QvBoxTree::find(const Test& test, std::vector<QvGraphUnit*>& found) {
  if (waiting_.size() > kLongestWaiting) packWaiting();
  for (const Packed& tree : trees_) tree.find(test, found);
  for (QvGraphUnit* unit : waiting_) {
    if (test(unit->box())) found.push_back(unit);
  }
}

void QvBoxTree::find(const QvRect& rect, std::vector<QvGraphUnit*>& found) {
  find([rect](const QvRect& box) { return rect.overlaps(box); }, found);
}

void QvBoxTree::findAlong(const KyGePoint2d& a, const KyGePoint2d& b, double distance,
                          std::vector<QvGraphUnit*>& found) {
  find([&](const QvRect& box) { return segmentCrossesRect(a, b, box.widened(distance)); }, found);
}
