#include "display/units/box_tree.h"

#include <array>
#include <bit>
#include <numeric>

#include "display/units/graph_unit.h"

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
  std::pmr::vector<Key> spare(keys.size(), platform::largePages());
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
void sortAlongCurve(std::span<Key> keys, std::span<QvGraphUnit* const> units) {
  if (keys.size() <= kFan) return;
  const auto middle = [units](Key key) { return middleOf(*units[static_cast<uint32_t>(key)]); };
  QvRect bounds = QvRect::nothing();
  for (const Key key : keys) bounds.add(middle(key));
  const double cellsPerUnit = ((1 << kAxisBits) - 1) / std::max(bounds.x1 - bounds.x0, bounds.y1 - bounds.y0);
  if (!std::isfinite(cellsPerUnit)) return;
  for (Key& key : keys) {
    const KyGeVector2d cell = (middle(key) - bounds.min()) * cellsPerUnit;
    key = Key{placeOnCurve(static_cast<uint32_t>(cell.x), static_cast<uint32_t>(cell.y))} << 32 |
          static_cast<uint32_t>(key);
  }
  sortByPlace(keys);
  for (size_t first = 0, i = 1; i <= keys.size(); ++i) {
    if (i < keys.size() && keys[i] >> 32 == keys[first] >> 32) continue;
    if (i - first > kFan) sortAlongCurve(keys.subspan(first, i - first), units);
    first = i;
  }
}

void sortAlongCurve(std::span<QvGraphUnit*> units) {
  std::pmr::vector<Key> keys(units.size(), platform::largePages());
  std::iota(keys.begin(), keys.end(), 0);
  sortAlongCurve(keys, units);
  for (Key& key : keys) key = std::bit_cast<Key>(units[static_cast<uint32_t>(key)]);
  std::transform(keys.begin(), keys.end(), units.begin(),
                 [](Key key) { return std::bit_cast<QvGraphUnit*>(key); });
}

// The boxes of up to sixteen units, roughly, so that they fit into one line of the cache: each side is one of
// 256 steps across the box of them all.
class alignas(64) Leaf {
 public:
  Leaf(std::span<const QvRect> boxes, const QvRect& whole) {
    const Steps steps(whole);
    for (size_t i = 0; i < boxes.size(); ++i) {
      const auto sides = steps.of(boxes[i]);
      for (size_t side = 0; side < 4; ++side) sides_[side][i] = sides[side];
    }
  }

  // A bit for each box that may touch the rectangle, and perhaps for places without one.
  uint32_t near(const QvRect& rect, const QvRect& whole) const {
    const auto [x0, y0, x1, y1] = Steps(whole).of(rect);
    std::array<uint8_t, kFan> touches;
    for (size_t i = 0; i < kFan; ++i)
      touches[i] = (sides_[0][i] <= x1) & (sides_[1][i] <= y1) & (sides_[2][i] >= x0) & (sides_[3][i] >= y0);
    // The product gathers the lowest bits of eight bytes in the highest.
    const auto halves = std::bit_cast<std::array<uint64_t, 2>>(touches);
    constexpr uint64_t kGather = 0x0102040810204080;
    return static_cast<uint32_t>(halves[0] * kGather >> 56 | halves[1] * kGather >> 56 << 8);
  }

 private:
  // Keeps the order of coordinates, whatever the box: what touched still does.
  struct Steps {
    explicit Steps(const QvRect& whole)
        : from(whole.min()), perUnit(255 / (whole.x1 - whole.x0), 255 / (whole.y1 - whole.y0)) {}
    uint8_t of(double value, int axis) const {
      const double step = (value - from[axis]) * perUnit[axis];
      return step > 0 ? static_cast<uint8_t>(std::min(step, 255.0)) : 0;
    }
    std::array<uint8_t, 4> of(const QvRect& r) const {
      return {of(r.x0, 0), of(r.y0, 1), of(r.x1, 0), of(r.y1, 1)};
    }

    KyGePoint2d from;
    KyGeVector2d perUnit;
  };

  uint8_t sides_[4][kFan] = {};
};

}  // namespace

// Level 0 has the boxes of the leaves, each further level those of sixteen of the one before.
class QvBoxTree::Packed {
 public:
  explicit Packed(Units units) : units_(std::move(units)) {
    sortAlongCurve(units_);
    Boxes& wholes = levels_.emplace_back(platform::largePages());
    wholes.reserve(units_.size() / kFan + 1);
    leaves_.reserve(wholes.capacity());
    for (size_t first = 0; first < units_.size(); first += kFan) {
      for (const QvGraphUnit* coming : unitsFrom(first + 2 * kFan)) __builtin_prefetch(coming);
      std::array<QvRect, kFan> boxes;
      QvRect& whole = wholes.emplace_back(QvRect::nothing());
      size_t count = 0;
      for (const QvGraphUnit* unit : unitsFrom(first)) whole.add(boxes[count++] = unit->box());
      leaves_.emplace_back(std::span(boxes).first(count), whole);
    }
    while (levels_.back().size() > kFan) levels_.push_back(parentsOf(levels_.back()));
  }

  const Units& units() const { return units_; }

  // Most of the time goes into waiting for memory, so each step asks for all that the next will read.
  template <class Test>
  void find(const QvRect& bounds, const Test& test, std::vector<uint32_t>& leaves,
            std::vector<QvGraphUnit*>& found) const {
    leaves.clear();
    findLeaves(levels_.size() - 1, 0, test, leaves);
    for (const size_t leaf : leaves) {
      const std::span<QvGraphUnit* const> units = unitsFrom(leaf * kFan);
      uint32_t near = leaves_[leaf].near(bounds, levels_[0][leaf]) & ((1u << units.size()) - 1);
      for (; near; near &= near - 1) {
        const QvGraphUnit* unit = found.emplace_back(units[std::countr_zero(near)]);
        __builtin_prefetch(unit);
        __builtin_prefetch(&unit->next);
      }
    }
  }

 private:
  using Boxes = std::pmr::vector<QvRect>;

  static Boxes parentsOf(const Boxes& boxes) {
    Boxes parents((boxes.size() + kFan - 1) / kFan, QvRect::nothing(), boxes.get_allocator());
    for (size_t i = 0; i < boxes.size(); ++i) parents[i / kFan].add(boxes[i]);
    return parents;
  }

  // The units of the leaf that begins with this one.
  std::span<QvGraphUnit* const> unitsFrom(size_t first) const {
    first = std::min(first, units_.size());
    return {units_.data() + first, std::min(kFan, units_.size() - first)};
  }

  template <class Test>
  void findLeaves(size_t level, size_t first, const Test& test, std::vector<uint32_t>& leaves) const {
    const QvRect* boxes = levels_[level].data() + first;
    uint32_t passed = 0;
    for (size_t i = 0, count = std::min(kFan, levels_[level].size() - first); i < count; ++i)
      passed |= uint32_t{test(boxes[i])} << i;
    for (; passed; passed &= passed - 1) {
      const size_t node = first + std::countr_zero(passed);
      if (level > 0) {
        findLeaves(level - 1, node * kFan, test, leaves);
        continue;
      }
      leaves.push_back(static_cast<uint32_t>(node));
      __builtin_prefetch(&leaves_[node]);
      __builtin_prefetch(&unitsFrom(node * kFan).front());
      __builtin_prefetch(&unitsFrom(node * kFan).back());
    }
  }

  Units units_;
  std::pmr::vector<Leaf> leaves_{platform::largePages()};
  std::vector<Boxes> levels_;
};

QvBoxTree::QvBoxTree() = default;
QvBoxTree::~QvBoxTree() = default;

void QvBoxTree::clear() {
  trees_.clear();
  waiting_.clear();
  waiting_.shrink_to_fit();
}

void QvBoxTree::unpackLast() {
  const Units& units = trees_.back().units();
  std::copy_if(units.begin(), units.end(), std::back_inserter(waiting_),
               [](const QvGraphUnit* unit) { return unit->kind(); });
  trees_.pop_back();
}

void QvBoxTree::dropRemoved() {
  std::erase_if(waiting_, [](const QvGraphUnit* unit) { return !unit->kind(); });
  while (!trees_.empty()) unpackLast();
}

void QvBoxTree::packWaiting() {
  while (!trees_.empty() && trees_.back().units().size() <= 2 * waiting_.size()) unpackLast();
  trees_.emplace_back(std::move(waiting_));
  waiting_.clear();
}

template <class Test>
void QvBoxTree::find(const QvRect& bounds, const Test& test, std::vector<QvGraphUnit*>& found) {
  if (waiting_.size() > kLongestWaiting) packWaiting();
  found.assign(waiting_.begin(), waiting_.end());
  for (const Packed& tree : trees_) tree.find(bounds, test, leaves_, found);
  std::erase_if(found, [&](const QvGraphUnit* unit) { return !unit->kind() || !test(unit->box()); });
}

void QvBoxTree::find(const QvRect& rect, std::vector<QvGraphUnit*>& found) {
  find(
      rect, [rect](const QvRect& box) { return rect.overlaps(box); }, found);
}

void QvBoxTree::findAlong(const KyGePoint2d& a, const KyGePoint2d& b, double distance,
                          std::vector<QvGraphUnit*>& found) {
  const auto isNear = [&](const QvRect& box) { return segmentCrossesRect(a, b, box.widened(distance)); };
  find(QvRect::between(a, b).widened(distance), isNear, found);
}
