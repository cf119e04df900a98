#include "display/shapes/triangulation.h"

#include <algorithm>
#include <array>
#include <memory_resource>
#include <numeric>
#include <set>

#include "display/frames/extents.h"
#include "geometry/basics/orientation.h"

namespace {

bool isAbove(const KyGePoint2d& a, const KyGePoint2d& b) { return a.y > b.y || (a.y == b.y && a.x < b.x); }

// A sweep from the top adds diagonals until every piece is monotone; each piece is then cut with a stack.
// Edge i of the ring leads from point i to the next, with the inside on its left.
class PolygonTriangulator {
 public:
  explicit PolygonTriangulator(QvTriangulation& result)
      : points_(result.vertices), indices_(result.indices), count_(static_cast<Id>(points_.size())) {}

  bool run() {
    if (!sortPoints()) return false;
    buildEdges();
    indices_.reserve(3 * (count_ - 2));
    return partitionToMonotone() && collectMonotonePieces() && indices_.size() == 3 * (count_ - 2);
  }

 private:
  using Id = uint32_t;
  static constexpr Id kNone = UINT32_MAX;

  // An edge in one direction. A diagonal has two of these, an edge of the ring one.
  struct TriEdge {
    Id from, to;
    Id sibling = kNone;  // the next that leaves the same point
    bool isWalked = false;
  };
  // An edge that runs down through the sweep line. The next edge of its chain takes its place.
  struct Crossing {
    mutable Id edge, helper;
    mutable bool helperMerges;
  };
  struct LeftToRight {
    using is_transparent = void;
    const PolygonTriangulator* owner;
    bool operator()(const Crossing& a, Id point) const {
      return owner->turn(a.edge, owner->after(a.edge), point) > 0;
    }
    bool operator()(const Crossing& a, const Crossing& b) const {
      return owner->rank_[a.edge] < owner->rank_[b.edge] ? (*this)(a, b.edge) : !(*this)(b, a.edge);
    }
  };
  using Status = std::pmr::multiset<Crossing, LeftToRight>;

  Id before(Id point) const { return (point ? point : count_) - 1; }
  Id after(Id point) const { return point + 1 < count_ ? point + 1 : 0; }
  double turn(Id a, Id b, Id c) const { return orient2d(points_[a], points_[b], points_[c]); }

  // Orders the points from the top down. False when two are equal.
  bool sortPoints() {
    struct Event {
      KyGePoint2d point;
      Id id;
    };
    std::pmr::vector<Event> events(&memory_);
    events.reserve(count_);
    for (Id i = 0; i < count_; ++i) events.push_back({points_[i], i});
    std::stable_sort(events.begin(), events.end(),
                     [](const Event& a, const Event& b) { return isAbove(a.point, b.point); });
    order_.resize(count_);
    rank_.resize(count_);
    for (Id i = 0; i < count_; ++i) {
      if (i > 0 && !isAbove(events[i - 1].point, events[i].point)) return false;
      order_[i] = events[i].id;
      rank_[events[i].id] = i;
    }
    return true;
  }

  void buildEdges() {
    edges_.reserve(2 * count_);
    for (Id i = 0; i < count_; ++i) edges_.push_back({i, after(i)});
  }

  void addDiagonal(Id a, Id b) {
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, a)}) {
      edges_.push_back({from, to, edges_[from].sibling});
      edges_[from].sibling = static_cast<Id>(edges_.size() - 1);
    }
  }

  bool partitionToMonotone() {
    Status status(LeftToRight{this}, &memory_);
    std::pmr::vector<Status::iterator> crossingOf(count_, &memory_);
    const auto help = [this](const Crossing& crossing, Id point, bool splits, bool merges) {
      if (splits || crossing.helperMerges) addDiagonal(point, crossing.helper);
      crossing.helper = point;
      crossing.helperMerges = merges;
    };
    for (const Id point : order_) {
      const bool comesDown = rank_[before(point)] < rank_[point];
      const bool goesDown = rank_[point] < rank_[after(point)];
      Status::iterator right;
      if (comesDown) {
        const Status::iterator own = crossingOf[before(point)];
        help(*own, point, false, false);
        if (goesDown) {
          own->edge = point;
          crossingOf[point] = own;
          continue;
        }
        right = status.erase(own);
      } else {
        right = status.lower_bound(point);
      }
      // The inside lies to the left of a point on a rising chain, and of one where it splits or merges.
      if (comesDown == goesDown || turn(before(point), point, after(point)) <= 0) {
        if (right == status.begin()) return false;
        help(*std::prev(right), point, goesDown, comesDown);
      }
      if (goesDown) crossingOf[point] = status.insert(right, {point, point, false});
    }
    return true;
  }

  // The sharpest turn to the left keeps a piece on that side.
  Id selectNextEdge(const TriEdge& edge) const {
    Id best = kNone;
    bool bestTurnsLeft = false;
    if (edges_[edge.to].sibling == kNone) return edge.to;
    for (Id next = edge.to; next != kNone; next = edges_[next].sibling) {
      if (edges_[next].to == edge.from) continue;
      const bool turnsLeft = turn(edge.from, edge.to, edges_[next].to) > 0;
      if (best != kNone &&
          (turnsLeft == bestTurnsLeft ? turn(edge.to, edges_[best].to, edges_[next].to) <= 0 : !turnsLeft))
        continue;
      best = next;
      bestTurnsLeft = turnsLeft;
    }
    return best;
  }

  bool collectMonotonePieces() {
    for (Id first = 0; first < edges_.size(); ++first) {
      if (edges_[first].isWalked) continue;
      piece_.clear();
      Id edge = first;
      for (; edge != kNone && !edges_[edge].isWalked; edge = selectNextEdge(edges_[edge])) {
        edges_[edge].isWalked = true;
        piece_.push_back(edges_[edge].from);
      }
      if (edge != first || piece_.size() < 3 || !triangulateMonotonePiece()) return false;
    }
    return true;
  }

  // From its top, the left chain runs forwards and the right one backwards.
  bool triangulateMonotonePiece() {
    const auto isHigher = [this](Id a, Id b) { return rank_[a] < rank_[b]; };
    std::rotate(piece_.begin(), std::min_element(piece_.begin(), piece_.end(), isHigher), piece_.end());
    stack_.assign(1, piece_[0]);
    bool topIsLeft = true, isSound = true;
    for (size_t left = 1, right = piece_.size() - 1; left <= right;) {
      const bool isLast = left == right, isLeft = isHigher(piece_[left], piece_[right]);
      const Id point = isLeft ? piece_[left++] : piece_[right--], top = stack_.back();
      const double inwards = topIsLeft ? 1 : -1;
      const bool seesAll = isLast || isLeft != topIsLeft;
      for (; stack_.size() >= 2; stack_.pop_back()) {
        const Id last = stack_.back(), below = stack_[stack_.size() - 2];
        const double area = inwards * turn(point, below, last);
        if (!seesAll && !(area > 0)) break;
        isSound &= area >= 0;
        for (const Id id : {point, seesAll ? last : below, seesAll ? below : last})
          indices_.push_back(static_cast<uint16_t>(id));
      }
      if (seesAll) stack_[0] = top;
      stack_.push_back(point);
      topIsLeft = isLeft;
    }
    return isSound;
  }

  const std::vector<KyGePoint2d>& points_;
  std::vector<uint16_t>& indices_;
  const Id count_;
  std::array<std::byte, 2048> room_;  // most rings have four points
  std::pmr::monotonic_buffer_resource memory_{room_.data(), room_.size()};
  std::pmr::vector<Id> order_{&memory_}, rank_{&memory_}, piece_{&memory_}, stack_{&memory_};
  std::pmr::vector<TriEdge> edges_{&memory_};
};

constexpr size_t kMostPoints = 65536;
constexpr double kSamePlace = 1e-15;

// Sorts, and visits each group of more than one in which no gap along the axis parts two points.
template <class Visit>
void forEachCrowd(std::span<uint32_t> ids, std::span<const KyGePoint2d> points, int axis,
                  const Visit& visit) {
  std::sort(ids.begin(), ids.end(),
            [&](uint32_t a, uint32_t b) { return points[a][axis] < points[b][axis]; });
  for (size_t first = 0, i = 1; i <= ids.size(); ++i) {
    if (i < ids.size() && points[ids[i]][axis] - points[ids[i - 1]][axis] <= kSamePlace) continue;
    if (i - first > 1) visit(ids.subspan(first, i - first));
    first = i;
  }
}

}  // namespace

void removeDuplicatePolygonPoints(std::vector<KyGePoint2d>& ring) {
  std::vector<uint32_t> ids(ring.size()), kept;
  std::iota(ids.begin(), ids.end(), 0);
  std::vector<bool> isDuplicate(ring.size());
  forEachCrowd(ids, ring, 0, [&](std::span<uint32_t> column) {
    forEachCrowd(column, ring, 1, [&](std::span<uint32_t> crowd) {
      std::sort(crowd.begin(), crowd.end());
      kept.clear();
      for (const uint32_t id : crowd) {
        isDuplicate[id] = std::any_of(kept.begin(), kept.end(), [&](uint32_t other) {
          return std::abs(ring[id].x - ring[other].x) <= kSamePlace &&
                 std::abs(ring[id].y - ring[other].y) <= kSamePlace;
        });
        if (!isDuplicate[id]) kept.push_back(id);
      }
    });
  });
  size_t count = 0;
  for (size_t i = 0; i < ring.size(); ++i) {
    if (!isDuplicate[i]) ring[count++] = ring[i];
  }
  ring.resize(count);
}

// The turn at its topmost point has the sign of a simple ring's area, and no rounding in it.
std::optional<QvTriangulation> triangulatePolygon(std::span<const KyGePoint2d> ring) {
  const size_t count = ring.size();
  if (count < 3 || count > kMostPoints || !areFiniteInPlane(ring)) return std::nullopt;
  QvTriangulation result{{ring.begin(), ring.end()}, {}};
  const size_t top = std::min_element(ring.begin(), ring.end(), isAbove) - ring.begin();
  if (orient2d(ring[(top + count - 1) % count], ring[top], ring[(top + 1) % count]) < 0)
    std::reverse(result.vertices.begin(), result.vertices.end());
  if (!PolygonTriangulator(result).run()) return std::nullopt;
  return result;
}

std::optional<QvTriangulation> triangulateFillPolygon(std::vector<KyGePoint2d> ring) {
  if (!areFiniteInPlane<KyGePoint2d>(ring)) return std::nullopt;
  removeDuplicatePolygonPoints(ring);
  return triangulatePolygon(ring);
}
