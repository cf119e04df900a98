// Triangles for one outer contour with its holes: each hole is joined to it by a bridge, diagonals from the
// reflex corners cut the whole into convex pieces, and each piece is a fan.
#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>
#include <list>
#include <utility>

#include "foundation/allowance.h"
#include "text/fonts/glyph_fill.h"

namespace QvTTF {

namespace {

struct Ring;

struct Vertex {
  Ring* ring;
  Vertex *next, *previous;
  int32_t index;
  KyGePoint2d point;
};

struct Ring {
  Vertex* first = nullptr;

  // Stops at the first vertex that `visit` answers true for; that may have changed the ring.
  template <class Visit>
  bool any(Visit visit) const {
    Vertex* vertex = first;
    if (!vertex) return false;
    do {
      if (visit(*vertex)) return true;
    } while ((vertex = vertex->next) != first);
    return false;
  }
  template <class Visit>
  void each(Visit visit) const {
    any([&](Vertex& vertex) { return visit(vertex), false; });
  }
  int size() const {
    int count = 0;
    each([&](const Vertex&) { ++count; });
    return count;
  }
  void adopt(Vertex* start) {
    first = start;
    each([this](Vertex& vertex) { vertex.ring = this; });
  }

  // Positive when clockwise; 0 when rounding could have made it.
  double area() const {
    double sum = 0, largest = 0, extent = 0;
    each([&](const Vertex& vertex) {
      const KyGeVector2d from = vertex.point - first->point;
      sum += (vertex.next->point - first->point).crossProduct(from) / 2;
      largest = std::max({largest, std::abs(vertex.point.x), std::abs(vertex.point.y)});
      extent = std::max(extent, std::abs(from.x) + std::abs(from.y));
    });
    constexpr double kSafety = 1000;
    const double rounding = largest * std::numeric_limits<double>::epsilon() * extent * size() * kSafety;
    return std::abs(sum) > rounding ? sum : 0;
  }
  // Turns the ring round. The loop comes by each vertex all the same: after the swap, `next` leads the other
  // way.
  void reverse() {
    each([](Vertex& vertex) { std::swap(vertex.next, vertex.previous); });
  }
};

void link(Vertex* from, Vertex* to) { from->next = to, to->previous = from; }

// The vertices of one group; they go together.
class OptimizedHolderMemory {
 public:
  Vertex* copyOf(const Vertex& vertex) { return &vertices_.emplace_back(vertex); }

 private:
  std::deque<Vertex> vertices_;
};

// An edge, by its start, and how far along a segment that edge is met.
struct Hit {
  Vertex* edge;
  double at;
};

// Whether a diagonal from this corner of a clockwise ring to a point starts inwards.
bool admits(const Vertex& corner, const KyGePoint2d& point) {
  const KyGeVector2d in = corner.point - corner.previous->point, out = corner.point - corner.next->point;
  const KyGeVector2d way = corner.point - point;
  const bool isRightOfIn = in.crossProduct(way) > 0, isRightOfOut = way.crossProduct(out) > 0;
  return in.crossProduct(out) < 0 ? isRightOfIn || isRightOfOut : isRightOfIn && isRightOfOut;
}

class Triangulator {
 public:
  Triangulator(std::span<const int32_t> group, const std::vector<KyGePoint2d>& points) {
    while (!group.empty()) {
      const size_t count = std::abs(group[0]);
      Ring& ring = rings_.emplace_back();
      for (const int32_t index : group.subspan(1, count)) {
        Vertex* vertex = memory_.copyOf({&ring, nullptr, nullptr, index, points[index]});
        if (!ring.first) link(ring.first = vertex, vertex);
        link(ring.first->previous, vertex);
        link(vertex, ring.first);
      }
      group = group.subspan(1 + count);
    }
    KyGePoint2d min = outer().first->point, max = min;
    outer().each([&](const Vertex& v) {
      min.set(std::min(min.x, v.point.x), std::min(min.y, v.point.y));
      max.set(std::max(max.x, v.point.x), std::max(max.y, v.point.y));
    });
    reach_ = 1.1 * min.distanceTo(max);
    tolerance_ = 1e-9 * min.distanceTo(max);
  }

  void run(std::vector<int32_t>& faces) {
    for (Ring& ring : rings_) dropRepeats(ring);
    if (outer().area() != 0) {
      bridgeHoles();
      for (auto ring = rings_.begin(); ring != rings_.end(); ++ring) cut(ring);
    }
    for (const Ring& ring : rings_) {
      ring.each([&](const Vertex& v) {
        const bool isPair = v.next == ring.first && v.previous == ring.first;
        if (&v == ring.first || (v.next == ring.first && !isPair)) return;
        faces.insert(faces.end(), {3, ring.first->index, v.index, isPair ? v.index : v.next->index});
      });
    }
  }

 private:
  using Place = std::list<Ring>::iterator;

  Ring& outer() { return rings_.front(); }
  bool isNothing(const KyGeVector2d& v) const { return v.lengthSqrd() <= tolerance_ * tolerance_; }

  void dropRepeats(Ring& ring) const {
    ring.each([&](Vertex& v) {
      while (v.next != &v && isNothing(v.next->point - v.point)) {
        if (v.next == ring.first) return link(v.previous, v.next);
        link(&v, v.next->next);
      }
    });
  }

  // Each segment has its start but not its end, so that a corner is met once.
  bool meets(const KyGePoint2d& from, const KyGeVector2d& way, const Vertex& edge, double& at) const {
    const KyGeVector2d side = edge.next->point - edge.point, apart = edge.point - from;
    const auto isOn = [this](double t, const KyGeVector2d& segment) {
      return t < 0 ? isNothing(segment * t) : t < 1 && !isNothing(segment * (1 - t));
    };
    if (std::abs(way.crossProduct(apart)) <= tolerance_ * way.length()) {
      return isOn(at = apart.dotProduct(way) / way.lengthSqrd(), way);
    }
    const double across = way.crossProduct(side);
    return std::abs(across) > tolerance_ && isOn(at = apart.crossProduct(side) / across, way) &&
           isOn(apart.crossProduct(way) / across, side);
  }

  // The edges that a segment from `start` meets, the nearest first, but for those at either of two points.
  std::vector<Hit> edgesMet(const Vertex& start, const KyGePoint2d& end, int32_t endIndex) {
    std::vector<Hit> hits;
    if (isBridging_) {
      for (const Ring& ring : rings_) collect(ring, start, end, endIndex, hits);
    } else {
      collect(*start.ring, start, end, endIndex, hits);
    }
    std::stable_sort(hits.begin(), hits.end(), [](const Hit& a, const Hit& b) { return a.at < b.at; });
    return hits;
  }

  void collect(const Ring& ring, const Vertex& start, const KyGePoint2d& end, int32_t endIndex,
               std::vector<Hit>& hits) {
    const auto isEnd = [&](const Vertex& v) { return v.index == start.index || v.index == endIndex; };
    ring.each([&](Vertex& edge) {
      double at;
      edgeTests_.spend();
      if (!isEnd(edge) && !isEnd(*edge.next) && meets(start.point, end - start.point, edge, at)) {
        hits.push_back({&edge, at});
      }
    });
  }

  // Looks inwards from a corner that is reflex, straight or nearly so, and finds the edges on the way. False
  // for any other corner.
  bool probe(const Vertex& corner, std::vector<Hit>& hits) {
    const KyGeVector2d in = corner.point - corner.previous->point, out = corner.point - corner.next->point;
    if (edgeTests_.isSpent() || isNothing(in) || isNothing(out)) return false;
    const double sine = in.crossProduct(out) / (in.length() * out.length());
    // Sines of the corner's turn. Above the first it juts out. Below the second it is so reflex that its
    // middle leads inwards.
    constexpr double kConvex = 0.1, kReflex = -0.2;
    if (sine > kConvex || (sine > 0 && in.dotProduct(out) > 0)) return false;
    const KyGeVector2d way = sine < kReflex ? in + out : -in.perpVector();
    hits = edgesMet(corner, corner.point + way * (reach_ / way.length()), corner.index);
    return true;
  }

  // The end of a diagonal from the corner: an end of the first edge hit, or of one that lies in the way to
  // that.
  Vertex* farVertex(Vertex& corner, std::vector<Hit> hits) {
    double before = std::numeric_limits<double>::max();
    while (!hits.empty() && !edgeTests_.isSpent()) {
      Vertex *a = hits[0].edge, *b = a->next;
      if (isBridging_ && a->ring == corner.ring) return nullptr;
      const auto sees = [&](const Vertex* end) {
        return admits(*end, corner.point) && admits(corner, end->point);
      };
      const bool takesA = a->previous != &corner && sees(a), takesB = b->next != &corner && sees(b);
      if (!takesA && !takesB) {
        const bool isBridge =
            hits.size() > 1 && hits[1].edge->index == b->index && hits[1].edge->next->index == a->index;
        if (!isBridge) return nullptr;
        hits.erase(hits.begin());
        continue;
      }
      const auto distance = [&](const Vertex* end) { return (end->point - corner.point).lengthSqrd(); };
      Vertex* end = takesA && (!takesB || distance(a) < distance(b)) ? a : b;
      if (distance(end) >= before || distance(end) <= tolerance_) return nullptr;
      before = distance(end);
      hits = edgesMet(corner, end->point, end->index);
      if (hits.empty()) return end;
    }
    return nullptr;
  }

  // Two rings become one, or one becomes two: `from` goes on as it did and returns by way of `to`. Answers
  // the copy of `to` that goes on as that did.
  Vertex* connect(Vertex& from, Vertex& to) {
    Vertex *fromCopy = memory_.copyOf(from), *toCopy = memory_.copyOf(to);
    link(from.previous, fromCopy);
    link(toCopy, to.next);
    link(fromCopy, toCopy);
    link(&to, &from);
    return toCopy;
  }

  void bridgeHoles() {
    isBridging_ = true;
    for (Ring& ring : rings_) {
      if ((ring.area() >= 0) != (&ring == &outer())) ring.reverse();
    }
    while (rings_.size() > 1) {
      Ring& hole = *std::next(rings_.begin());
      if (hole.size() > 2) bridge(hole);
      rings_.erase(std::next(rings_.begin()));
    }
    isBridging_ = false;
  }

  // Joins a hole to the outer ring, and takes along the holes that lie between. A hole that can't be bridged
  // cuts nothing out.
  void bridge(Ring& hole) {
    for (bool isReversed = false; hole.first;) {
      std::vector<Hit> hits;
      const bool isJoined = hole.any([&](Vertex& corner) {
        Vertex* end = probe(corner, hits) ? farVertex(corner, hits) : nullptr;
        if (!end) return false;
        Ring &other = *end->ring, &kept = &other == &outer() ? other : hole,
             &gone = &kept == &hole ? other : hole;
        connect(corner, *end);
        kept.adopt(kept.first);
        gone.first = nullptr;
        return true;
      });
      if (isJoined) continue;
      // The last probe went inwards if it left the hole through its own edges.
      const auto own = std::count_if(hits.begin() + !hits.empty(), hits.end(),
                                     [&](const Hit& hit) { return hit.edge->ring == &hole; });
      if (own % 2 != 0 || std::exchange(isReversed, true)) return;
      hole.reverse();
    }
  }

  void cut(Place ring) {
    for (bool isCut = true; isCut && ring->size() > 3;) {
      bool isProbed = false;
      isCut = ring->any([&](Vertex& corner) {
        std::vector<Hit> hits;
        if (!probe(corner, hits)) return false;
        isProbed = true;
        Vertex* end = farVertex(corner, std::move(hits));
        if (end) separate(ring, &corner, connect(corner, *end));
        return end != nullptr;
      });
      if (!isCut && isProbed)
        isCut = ring->any([&](Vertex& corner) { return cutWhereItTouches(ring, corner); });
    }
  }

  void separate(Place ring, Vertex* kept, Vertex* parted) {
    ring->adopt(kept);
    rings_.emplace(std::next(ring))->adopt(parted);
  }

  // A corner that lies on another edge of its ring parts it into two.
  bool cutWhereItTouches(Place ring, Vertex& corner) {
    for (Vertex* edge = corner.next->next; edge != corner.previous && edgeTests_.spend(); edge = edge->next) {
      const KyGeVector2d side = edge->next->point - edge->point;
      if (isNothing(side)) continue;
      const double at =
          std::clamp((corner.point - edge->point).dotProduct(side) / side.lengthSqrd(), 0.0, 1.0);
      if (edge->point + side * at != corner.point) continue;
      constexpr double kAtEnd = 1e-10;
      Vertex* twin = edge->next;
      if (!QvT::IsEqual(at, 1, kAtEnd)) link(twin = memory_.copyOf(corner), edge->next);
      link(corner.previous, twin);
      link(edge, &corner);
      separate(ring, twin, &corner);
      return true;
    }
    return false;
  }

  OptimizedHolderMemory memory_;
  std::list<Ring> rings_;
  double reach_;      // longer than any diagonal
  double tolerance_;  // a distance that counts as none
  bool isBridging_ = false;
  // Sound glyphs need a small part of these; others are fanned as they are by then.
  QvAllowance edgeTests_{5e7};
};

// The normal of the plane in which the outer contour runs counter-clockwise: the given one, or that of the
// contour itself where it runs clockwise about the given one.
KyGeVector3d planeNormal(const KyArray<KyGePoint3d>& points, std::span<const int32_t> outer,
                         const KyGeVector3d& given) {
  KyGeVector3d sum, against;
  for (size_t k = 1; k + 1 < outer.size(); ++k) {
    const KyGePoint3d& origin = points[outer[0]];
    const KyGeVector3d term = (points[outer[k]] - origin).crossProduct(points[outer[k + 1]] - origin);
    if (term.dotProduct(sum) < 0) against += term;
    sum += term;
  }
  const KyGeVector3d own = (sum.isZeroLength() ? against : sum).normal();
  return own.dotProduct(given) < 0 ? own : given;
}

// Whether the diagonal from the first to the third corner runs inside.
bool splitsAtFirstCorner(const KyArray<KyGePoint3d>& points, std::span<const int32_t> corners,
                         const KyGeVector3d& normal) {
  const KyGeVector3d diagonal = points[corners[2]] - points[corners[0]];
  const KyGeVector3d along = diagonal.normal(), across = normal.crossProduct(along).normal();
  const auto place = [&](int corner) {
    const KyGeVector3d v = points[corners[corner]] - points[corners[0]];
    return KyGePoint2d(v.dotProduct(along), v.dotProduct(across));
  };
  const KyGePoint2d a = place(1), b = place(3);
  const double tolerance = KyGeContext::gTol.equalPoint();
  if (std::min(a.y, b.y) >= -tolerance || std::max(a.y, b.y) <= tolerance) return false;
  const double crossing = a.x - a.y * (b.x - a.x) / (b.y - a.y);
  return crossing >= -tolerance && crossing <= diagonal.length() + tolerance;
}

}  // namespace

void triangulateGroup(std::vector<int32_t>& faces, const KyArray<KyGePoint3d>& points,
                      std::vector<KyGePoint2d>& projected, std::span<const int32_t> group,
                      const KyGeVector3d& normal) {
  if (group.empty() || group[0] < 3 || normal.isZeroLength()) return;
  const std::span<const int32_t> outer = group.subspan(1, group[0]);
  const KyGeVector3d plane = planeNormal(points, outer, normal);
  if (group.size() == 4 ||
      (group.size() == 5 && outer.size() == 4 && splitsAtFirstCorner(points, outer, plane))) {
    for (size_t k = 1; k + 1 < outer.size(); ++k)
      faces.insert(faces.end(), {3, outer[0], outer[k], outer[k + 1]});
    return;
  }
  const KyGeMatrix3d toPlane = KyGeMatrix3d::worldToPlane(plane);
  projected.resize(points.length());
  for (size_t at = 0; at < group.size(); at += 1 + std::abs(group[at])) {
    for (const int32_t index : group.subspan(at + 1, std::abs(group[at]))) {
      projected[index] = (toPlane * points[index]).convertXYPlanar2d();
    }
  }
  Triangulator(group, projected).run(faces);
}

}  // namespace QvTTF
