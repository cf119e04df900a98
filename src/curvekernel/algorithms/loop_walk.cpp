#include "curvekernel/algorithms/loop_walk.h"

#include <bit>
#include <unordered_map>

#include "curvekernel/algorithms/pair.h"

namespace {

constexpr int kNone = -1;

// Directions that differ by no more than this angle may be those of curves that touch. Then their curvatures
// decide. Of curves that turn, larger angles are in doubt.
constexpr double kSameDirection = 0.0003, kMostDoubt = 0.5;

// How an edge leaves its node.
struct Departure {
  KyGeVector3d tangent;
  double curvature = 0;
  // About how far tangent and curvature describe the edge.
  double reach = 0;
  // The largest angle to a curve that may touch. Where two stay together within a few tolerances, their node
  // can be anywhere, and to the place where they really touch they still turn.
  double doubt = 0;

  Departure(const QvBaseCurve& curve, double tolerance) {
    KyGePoint3d p;
    double speed = 0;
    curve.evalTangentAndCurvature(curve.startParam(), &p, &tangent, &curvature, &speed);
    if (speed == 0) curvature = 0;
    reach = speed * (curve.endParam() - curve.startParam()) / 2;
    doubt = std::min(kMostDoubt, kSameDirection + std::sqrt(8 * tolerance * std::abs(curvature)));
  }

  // The angle counter-clockwise to another departure. Between edges that leave nearly alike it is the angle a
  // little way along them.
  double angleTo(const Departure& other) const {
    const double angle =
        std::atan2(qvBaseVecTriple(tangent, other.tangent), tangent.dotProduct(other.tangent));
    const double most = std::max(doubt, other.doubt);
    if (std::abs(angle) > most) return angle;
    const double ahead = angle + (other.curvature - curvature) * std::min(reach, other.reach) / 2;
    return std::clamp(ahead, -most, most);
  }
};

// A path in one direction. Its twin is the same path in the other.
struct Edge {
  QvBaseExGeoBoolPath path;
  int from, to;
  Departure departure;
  int twin = kNone;
  // Its place in the walk, while it is in that.
  int place = kNone;
};

// A node, with the edges that leave it.
struct QvBaseExGeoConnect {
  KyGePoint3d point;
  std::vector<int> edges;
};

// The paths as edges between their ends, each in both directions.
class Graph {
 public:
  Graph(double tolerance, size_t pathCount) : tolerance_(tolerance) { edges.reserve(2 * pathCount); }

  std::vector<QvBaseExGeoConnect> nodes;
  std::vector<Edge> edges;

  void attachEdge(QvBaseExGeoBoolPath path) {
    KyGePoint3d start, end;
    if (path.pieces.empty() || path.pieces.front().curve->startPoint(&start) ||
        path.pieces.back().curve->endPoint(&end) || !std::isfinite(start.distanceTo(end)))
      return;
    const int to = nodeAt(end), from = nodeAt(start);
    // A path that leads back to its node is a loop only if it is longer than this: ends in one node may be
    // nearly three tolerances apart.
    if (from == to && lengthOf(path) < 3 * tolerance_) return;
    if (!isCopy(path, from, to) && !isCopy(path, to, from)) link(std::move(path), from, to);
  }

  int addTwins() {
    for (size_t node = 0; node < nodes.size(); ++node) {
      for (size_t i = 0; i < nodes[node].edges.size(); ++i) {
        const int edge = nodes[node].edges[i];
        if (const int status = edges[edge].twin == kNone ? addTwin(edge) : kQvOk) return status;
      }
    }
    return kQvOk;
  }

  void remove(int edge) { std::erase(nodes[edges[edge].from].edges, edge); }

 private:
  static double lengthOf(const QvBaseExGeoBoolPath& path) {
    double sum = 0;
    for (const QvBaseExGeoBoolCurve& piece : path.pieces) {
      if (double length; !piece.curve->length(&length)) sum += length;
    }
    return sum;
  }

  void link(QvBaseExGeoBoolPath path, int from, int to) {
    const Departure departure(*path.pieces.front().curve, tolerance_);
    nodes[from].edges.push_back(static_cast<int>(edges.size()));
    edges.push_back({std::move(path), from, to, departure});
  }

  int addTwin(int edge) {
    QvBaseExGeoBoolPath& path = edges[edge].path;
    QvBaseExGeoBoolPath back = path.withoutPieces();
    back.pieces.reserve(path.pieces.size());
    for (auto piece = path.pieces.rbegin(); piece != path.pieces.rend(); ++piece) {
      piece->edge = edge;
      back.pieces.push_back({piece->curve->clone(), path.tag, {}, edge});
      if (const int status = back.pieces.back().curve->reverse()) return status;
    }
    edges[edge].twin = static_cast<int>(edges.size());
    link(std::move(back), edges[edge].to, edges[edge].from);
    edges.back().twin = edge;
    return kQvOk;
  }

  bool isCopy(const QvBaseExGeoBoolPath& path, int from, int to) const {
    return path.pieces.size() == 1 &&
           std::any_of(nodes[from].edges.begin(), nodes[from].edges.end(), [&](int edge) {
             const auto& pieces = edges[edge].path.pieces;
             bool overlap = false;
             if (edges[edge].to == to && pieces.size() == 1)
               curvesOverlap(pieces[0].curve.get(), path.pieces[0].curve.get(), tolerance_, &overlap);
             return overlap;
           });
  }

  // The node at a place: the oldest one within the tolerance, or a new one.
  int nodeAt(const KyGePoint3d& p) {
    // Nodes are found by the cells of a grid. The cells are much larger than the tolerance, so few places lie
    // near two of them, and their borders avoid round numbers, at which drawings have their points.
    const auto cellOf = [this](double coordinate) {
      return std::floor(coordinate / (64 * tolerance_) + 0.37);
    };
    const auto keyOf = [](double x, double y) {
      return std::rotl(std::bit_cast<uint64_t>(x), 32) * 0x9E3779B97F4A7C15u + std::bit_cast<uint64_t>(y);
    };
    const double left = cellOf(p.x - tolerance_), right = cellOf(p.x + tolerance_);
    const double bottom = cellOf(p.y - tolerance_), top = cellOf(p.y + tolerance_);
    const int fresh = static_cast<int>(nodes.size());
    int oldest = fresh;
    for (int i = 0; i <= (left != right); ++i) {
      for (int j = 0; j <= (bottom != top); ++j) {
        const auto [first, last] = cells_.equal_range(keyOf(i ? right : left, j ? top : bottom));
        for (auto entry = first; entry != last; ++entry) {
          if (qvBasePointsEqual(nodes[entry->second].point, p, tolerance_))
            oldest = std::min(oldest, entry->second);
        }
      }
    }
    if (oldest == fresh) {
      nodes.push_back({p, {}});
      cells_.emplace(keyOf(cellOf(p.x), cellOf(p.y)), fresh);
    }
    return oldest;
  }

  const double tolerance_;
  std::unordered_multimap<uint64_t, int> cells_;
};

// Walks along the edges, always taking the leftmost turn. Every loop that closes on the way is taken out of
// the graph.
class LoopWalk {
 public:
  LoopWalk(Graph& graph, QvBaseExGeoPathArray& loops) : graph_(graph), edges_(graph.edges), loops_(loops) {}

  // Walks from a node until there are no edges where the walk stands, which need not be at that node.
  int walkFrom(int node) {
    node_ = node;
    for (size_t steps = 0; steps <= 4 * edges_.size(); ++steps) {
      const int next = chooseEdge();
      if (next == kNone && chain_.empty()) return kQvOk;
      if (next == kNone) {
        leaveDeadEnd();
      } else if (edges_[next].place == kNone) {
        edges_[next].place = static_cast<int>(chain_.size());
        chain_.push_back(next);
        node_ = edges_[next].to;
      } else {
        closeLoop(edges_[next].place);
      }
    }
    return kQvFailed;
  }

 private:
  int chooseEdge() const {
    const std::vector<int>& candidates = graph_.nodes[node_].edges;
    if (chain_.empty()) return candidates.empty() ? kNone : candidates.front();
    const int wayBack = edges_[chain_.back()].twin;
    int best = kNone;
    for (const int edge : candidates) {
      if (edge != wayBack && (best == kNone || turnsFartherLeft(edge, best, wayBack))) best = edge;
    }
    return best;
  }

  // The leftmost turn is the edge that comes last counter-clockwise from the way back.
  bool turnsFartherLeft(int edge, int other, int wayBack) const {
    const auto angleOf = [&](int candidate) {
      const double angle = edges_[wayBack].departure.angleTo(edges_[candidate].departure);
      return angle < 0 ? angle + QvBase::k2PI : angle;
    };
    const Departure &one = edges_[edge].departure, &two = edges_[other].departure;
    const double lead = angleOf(edge) - angleOf(other);
    return std::abs(lead) > 2 * std::max(one.doubt, two.doubt) ? lead > 0 : two.angleTo(one) > 0;
  }

  void leaveDeadEnd() {
    const int edge = chain_.back(), twin = edges_[edge].twin;
    chain_.pop_back();
    edges_[edge].place = kNone;
    graph_.remove(edge);
    graph_.remove(twin);
    node_ = edges_[edge].from;
    // A walk that began at this loose end goes on without its first edge.
    for (const int last = edges_[twin].place; first_ <= last; ++first_) edges_[chain_[first_]].place = kNone;
    if (first_ == static_cast<int>(chain_.size())) clearChain();
  }

  void clearChain() {
    chain_.clear();
    first_ = 0;
  }

  void closeLoop(int place) {
    // A loop that is the whole walk begins with its second edge.
    const bool isWhole = place == first_;
    if (isWhole) std::rotate(chain_.begin() + place, chain_.begin() + place + 1, chain_.end());
    node_ = edges_[chain_[place]].from;
    QvBaseExGeoBoolPath loop = edges_[chain_[place]].path.withoutPieces();
    loop.isLoopClosed = 1;
    loop.pieces.reserve(chain_.size() - place);
    for (size_t i = place; i < chain_.size(); ++i) {
      graph_.remove(chain_[i]);
      edges_[chain_[i]].place = kNone;
      for (QvBaseExGeoBoolCurve& piece : edges_[chain_[i]].path.pieces)
        loop.pieces.push_back(std::move(piece));
    }
    loops_.push_back(std::move(loop));
    isWhole ? clearChain() : chain_.resize(place);
  }

  Graph& graph_;
  std::vector<Edge>& edges_;
  QvBaseExGeoPathArray& loops_;
  // The edges from `first_` on lead to `node_`.
  std::vector<int> chain_;
  int first_ = 0, node_ = 0;
};

}  // namespace

int walkLoops(QvBaseExGeoPathArray& paths, double tolerance) {
  Graph graph(tolerance, paths.size());
  for (; !paths.empty(); paths.pop_back()) graph.attachEdge(std::move(paths.back()));
  if (const int status = graph.addTwins()) return status;

  LoopWalk walk(graph, paths);
  const int nodeCount = static_cast<int>(graph.nodes.size());
  for (int node = 0; node < nodeCount; ++node) {
    if (const int status = walk.walkFrom(node)) return status;
  }
  // One walk from each node can leave a loop behind, such as a circle that touches the rest in one point.
  for (int node = 0; node < nodeCount; ++node) {
    while (!graph.nodes[node].edges.empty()) {
      if (const int status = walk.walkFrom(node)) return status;
    }
  }
  return kQvOk;
}
