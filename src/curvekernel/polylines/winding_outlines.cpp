#include "curvekernel/polylines/winding_outlines.h"

#include <cmath>
#include <numeric>

#include "geometry/figures/curve_boxes.h"

// First all edges are cut where they cross or touch. The crossings are rounded to the grid, and each edge is
// led through all vertices and crossings in whose squares it lies. So edges may come to run together, but
// never cross anew ("snap rounding"). What then lies between the edges are faces without any edge inside, and
// the winding numbers follow from face to face: crossing an edge changes them by one.

namespace {

using Wide = __int128;

// Twice the area of a triangle: positive when `c` lies left of the line from `a` to `b`.
int sideOf(const QvGridPoint& a, const QvGridPoint& b, const QvGridPoint& c) {
  const double first = double(b.x - a.x) * double(c.y - a.y), second = double(b.y - a.y) * double(c.x - a.x);
  const double area = first - second, rounding = 1e-15 * (std::abs(first) + std::abs(second));
  if (area > rounding) return 1;
  if (area < -rounding) return -1;
  const Wide exact = Wide(b.x - a.x) * (c.y - a.y) - Wide(b.y - a.y) * (c.x - a.x);
  return exact > 0 ? 1 : exact < 0 ? -1 : 0;
}

// Whether two edges meet elsewhere than at an end of both. A proper crossing is added to `points`.
bool meets(const QvGridEdge& a, const QvGridEdge& b, std::vector<QvGridPoint>& points) {
  const int startOfB = sideOf(a.start, a.end, b.start), endOfB = sideOf(a.start, a.end, b.end);
  if (startOfB * endOfB > 0) return false;
  const int startOfA = sideOf(b.start, b.end, a.start), endOfA = sideOf(b.start, b.end, a.end);
  if (startOfA * endOfA > 0) return false;
  if (startOfB * endOfB == 0 || startOfA * endOfA == 0) {
    const auto isInside = [](const QvGridEdge& edge, const QvGridPoint& point) {
      const auto isBetween = [](int64_t x, int64_t y, int64_t z) {
        return std::min(x, y) <= z && z <= std::max(x, y);
      };
      return point != edge.start && point != edge.end && isBetween(edge.start.x, edge.end.x, point.x) &&
             isBetween(edge.start.y, edge.end.y, point.y);
    };
    return (startOfB == 0 && isInside(a, b.start)) || (endOfB == 0 && isInside(a, b.end)) ||
           (startOfA == 0 && isInside(b, a.start)) || (endOfA == 0 && isInside(b, a.end));
  }
  const Wide ux = a.end.x - a.start.x, uy = a.end.y - a.start.y, vx = b.end.x - b.start.x,
             vy = b.end.y - b.start.y;
  const Wide onA = (b.start.x - a.start.x) * vy - (b.start.y - a.start.y) * vx, whole = ux * vy - uy * vx;
  const long double part = static_cast<long double>(onA) / static_cast<long double>(whole);
  points.push_back({a.start.x + std::llround(static_cast<long double>(ux) * part),
                    a.start.y + std::llround(static_cast<long double>(uy) * part)});
  return true;
}

QvCurveBoxes boxesOf(const std::vector<QvGridEdge>& edges) {
  std::vector<KgeBox2d> boxes;
  boxes.reserve(edges.size() * 4 / 3 + 16);
  for (const QvGridEdge& edge : edges) {
    KgeBox2d& box = boxes.emplace_back();
    box.add(KyGePoint2d(edge.start.x, edge.start.y));
    box.add(KyGePoint2d(edge.end.x, edge.end.y));
  }
  return {std::move(boxes), QvCurveBoxes::kChain};
}

// Whether an edge runs through the square around a point.
bool passes(const QvGridEdge& edge, const QvGridPoint& point) {
  const Wide ux = edge.end.x - edge.start.x, uy = edge.end.y - edge.start.y;
  const Wide area = ux * (point.y - edge.start.y) - uy * (point.x - edge.start.x);
  return 2 * (area < 0 ? -area : area) <= (ux < 0 ? -ux : ux) + (uy < 0 ? -uy : uy);
}

// Whether it may run through the square around a point in a box.
bool mayPass(const QvGridEdge& edge, const KgeBox2d& box) {
  const KyGePoint2d middle = box.min + (box.max - box.min) / 2;
  const double ux = edge.end.x - edge.start.x, uy = edge.end.y - edge.start.y;
  const double area = ux * (middle.y - edge.start.y) - uy * (middle.x - edge.start.x);
  return std::abs(area) <=
         std::abs(ux) * (box.max.y - middle.y + 1) + std::abs(uy) * (box.max.x - middle.x + 1);
}

// Leads the edges through the points that they pass.
std::vector<QvGridEdge> leadThrough(const std::vector<QvGridEdge>& edges, std::vector<QvGridPoint> points) {
  for (const QvGridEdge& edge : edges) points.push_back(edge.start);
  std::sort(points.begin(), points.end());
  points.erase(std::unique(points.begin(), points.end()), points.end());
  std::vector<KgeBox2d> squares;
  squares.reserve(points.size() * 4 / 3 + 16);
  for (const QvGridPoint& point : points) squares.emplace_back().add(KyGePoint2d(point.x, point.y));
  const QvCurveBoxes tree(std::move(squares), QvCurveBoxes::kLoose);

  std::vector<QvGridEdge> parts;
  parts.reserve(edges.size() + 2 * points.size());
  std::vector<std::pair<Wide, QvGridPoint>> passed;
  for (const QvGridEdge& edge : edges) {
    const auto& [start, end, curve] = edge;
    KgeBox2d around;
    around.add(KyGePoint2d(start.x, start.y));
    around.add(KyGePoint2d(end.x, end.y));
    passed.clear();
    tree.any([&](const KgeBox2d& box) { return boxesOverlap(box, around) && mayPass(edge, box); },
             [&](int32_t index) {
               const QvGridPoint& point = points[index];
               if (!passes(edge, point)) return false;
               passed.emplace_back(
                   Wide(point.x - start.x) * (end.x - start.x) + Wide(point.y - start.y) * (end.y - start.y),
                   point);
               return false;
             });
    std::sort(passed.begin(), passed.end());
    QvGridPoint from = start;
    for (const auto& [along, point] : passed) {
      if (point == from || point == start || point == end) continue;
      parts.push_back({from, point, curve});
      from = point;
    }
    parts.push_back({from, end, curve});
  }
  return parts;
}

// Until no edge crosses or touches another one but at its ends. Once is enough but for rounding.
void cutAtCrossings(std::vector<QvGridEdge>& edges) {
  constexpr int kMostRounds = 10;
  for (int round = 0; round < kMostRounds; ++round) {
    bool isAny = false;
    std::vector<QvGridPoint> crossings;
    const QvCurveBoxes boxes = boxesOf(edges);
    boxes.visitOverlappingPairs(boxes,
                                [&](int32_t i, int32_t k) { isAny |= meets(edges[i], edges[k], crossings); });
    if (!isAny) return;
    edges = leadThrough(edges, std::move(crossings));
  }
}

// A way along an edge. The two ways of an edge have the numbers 2n and 2n + 1.
struct Way {
  int32_t from, to;  // nodes
  int32_t times;     // how many more paths run this way than the other
  uint32_t curve;
  int32_t winding = 0;  // on the left
  bool isTaken = false;
};

class Faces {
 public:
  explicit Faces(const std::vector<QvGridEdge>& edges) {
    nodes_.reserve(2 * edges.size());
    for (const QvGridEdge& edge : edges) nodes_.push_back(edge.start);
    std::sort(nodes_.begin(), nodes_.end());
    nodes_.erase(std::unique(nodes_.begin(), nodes_.end()), nodes_.end());
    addWays(edges);
    sortAroundNodes();
    isDone_.resize(nodes_.size());
    for (int32_t node = 0; node < static_cast<int32_t>(nodes_.size()); ++node) {
      if (first_[node] < first_[node + 1] && !isDone_[node]) findWindings(node);
    }
  }

  std::vector<std::vector<QvGridEdge>> outlines(int least) {
    std::vector<std::vector<QvGridEdge>> found;
    const auto bounds = [&](int32_t way) {
      return ways_[way].winding >= least && ways_[way ^ 1].winding < least;
    };
    for (int32_t start = 0; start < static_cast<int32_t>(ways_.size()); ++start) {
      if (ways_[start].isTaken || !bounds(start)) continue;
      std::vector<QvGridEdge>& outline = found.emplace_back();
      for (int32_t way = start; !ways_[way].isTaken;) {
        ways_[way].isTaken = true;
        outline.push_back({nodes_[ways_[way].from], nodes_[ways_[way].to], ways_[way].curve});
        // The way that turns left farthest.
        const int32_t node = ways_[way].to;
        int32_t place = placeOf_[way ^ 1];
        do {
          place = place == first_[node] ? first_[node + 1] - 1 : place - 1;
          way = around_[place];
        } while (!bounds(way));
      }
    }
    return found;
  }

 private:
  int32_t nodeAt(const QvGridPoint& point) const {
    return std::lower_bound(nodes_.begin(), nodes_.end(), point) - nodes_.begin();
  }

  void addWays(const std::vector<QvGridEdge>& edges) {
    std::vector<Way> all;
    all.reserve(edges.size());
    for (const QvGridEdge& edge : edges) {
      const int32_t from = nodeAt(edge.start), to = nodeAt(edge.end);
      all.push_back({std::min(from, to), std::max(from, to), from < to ? 1 : -1, edge.curve});
    }
    ways_.reserve(2 * all.size());
    std::sort(all.begin(), all.end(), [](const Way& a, const Way& b) {
      return a.from != b.from ? a.from < b.from : a.to != b.to ? a.to < b.to : a.curve < b.curve;
    });
    for (size_t i = 0, end; i < all.size(); i = end) {
      int32_t times = 0;
      uint32_t there = QvGridEdge::kNoCurve, back = QvGridEdge::kNoCurve;
      for (end = i; end < all.size() && all[end].from == all[i].from && all[end].to == all[i].to; ++end) {
        times += all[end].times;
        uint32_t& curve = all[end].times > 0 ? there : back;
        curve = std::min(curve, all[end].curve);
      }
      if (times == 0) continue;
      ways_.push_back({all[i].from, all[i].to, times, there});
      ways_.push_back({all[i].to, all[i].from, -times, back});
    }
  }

  // The ways that leave each node, counter-clockwise from straight down.
  void sortAroundNodes() {
    first_.assign(nodes_.size() + 1, 0);
    for (const Way& way : ways_) ++first_[way.from + 1];
    std::partial_sum(first_.begin(), first_.end(), first_.begin());
    around_.resize(ways_.size());
    std::vector<int32_t> next(first_.begin(), first_.end() - 1);
    for (size_t way = 0; way < ways_.size(); ++way) around_[next[ways_[way].from]++] = way;
    for (size_t node = 0; node < nodes_.size(); ++node) {
      const QvGridPoint& at = nodes_[node];
      // Nodes are sorted by x and then y.
      const auto isLeft = [&](int32_t way) { return ways_[way].to < static_cast<int32_t>(node); };
      std::sort(around_.begin() + first_[node], around_.begin() + first_[node + 1],
                [&](int32_t a, int32_t b) {
                  if (isLeft(a) != isLeft(b)) return isLeft(b);
                  return sideOf(at, nodes_[ways_[a].to], nodes_[ways_[b].to]) > 0;
                });
    }
    placeOf_.resize(ways_.size());
    for (size_t place = 0; place < around_.size(); ++place) placeOf_[around_[place]] = place;
  }

  // Sets the winding numbers of all that hangs together with a node. It must be the leftmost of them.
  void findWindings(int32_t node) {
    const int32_t last = around_[first_[node + 1] - 1];
    ways_[last].winding = windingLeftOf(node);
    std::vector<int32_t> known{last};  // one way for each node that is next
    while (!known.empty()) {
      const int32_t at = ways_[known.back()].from, start = placeOf_[known.back()];
      int32_t winding = ways_[known.back()].winding;
      known.pop_back();
      if (isDone_[at]) continue;
      isDone_[at] = true;
      for (int32_t place = start;;) {
        const int32_t way = around_[place];
        ways_[way].winding = winding;
        ways_[way ^ 1].winding = winding - ways_[way].times;
        known.push_back(way ^ 1);
        if (++place == first_[at + 1]) place = first_[at];
        if (place == start) break;
        winding += ways_[around_[place]].times;
      }
    }
  }

  // How often the paths run around the place just to the left of a node.
  int32_t windingLeftOf(int32_t node) {
    if (node == 0) return 0;
    if (!hasBoxes_) {
      std::vector<QvGridEdge> edges;
      for (size_t way = 0; way < ways_.size(); way += 2)
        edges.push_back({nodes_[ways_[way].from], nodes_[ways_[way].to]});
      boxes_ = boxesOf(edges);
      hasBoxes_ = true;
    }
    const QvGridPoint& at = nodes_[node];
    KgeBox2d ray;
    ray.add(KyGePoint2d(nodes_[0].x, at.y));
    ray.add(KyGePoint2d(at.x, at.y));
    int32_t winding = 0;
    boxes_.visitOverlapping(ray, [&](int32_t edge) {
      const Way& way = ways_[2 * edge];
      const QvGridPoint &a = nodes_[way.from], &b = nodes_[way.to];
      if ((a.y <= at.y) == (b.y <= at.y)) return;
      const bool isUp = a.y < b.y;
      if ((sideOf(a, b, at) < 0) == isUp) winding += isUp ? -way.times : way.times;
    });
    return winding;
  }

  std::vector<QvGridPoint> nodes_;
  std::vector<Way> ways_;
  // The ways by the nodes that they leave, and where in this list those of each node begin.
  std::vector<int32_t> around_, first_, placeOf_;
  std::vector<bool> isDone_;
  bool hasBoxes_ = false;
  QvCurveBoxes boxes_;
};

}  // namespace

std::vector<std::vector<QvGridEdge>> outlinesByWinding(std::vector<QvGridEdge> edges, int least) {
  cutAtCrossings(edges);
  return Faces(edges).outlines(least);
}
