#include <map>
#include <numbers>
#include <tuple>
#include <utility>

#include "curvekernel/polylines/polyline_offset.h"

// From the joined offset to its outlines.
//
// `Crossings` finds all places at which the joined offset crosses itself or the other borders of what is too
// near to the source. Between two of them a piece keeps the distance all along, or nowhere. `Surroundings`
// tells which, by the distance of a few points from the source.
//
// `Pieces` chains those that keep it. The free area lies on their left. So at a crossing an outline goes on
// with the piece that turns left farthest:
//
//                 c
//                /
//      a -------+------- b         a and c keep the distance, b and d come too near.
//              /                   From a the outline turns left into c.
//             d
//
// A chain that closes is an outline. An open source also has outlines that begin and end at a border.
//
// The rest of this file is about rounding. Curves that touch or run together cross in too many places or in
// none, and rings arise that are thinner than the slack. `Pieces::rings` takes them out and links what is
// left anew, until it finds no more.

namespace {

constexpr int32_t kNone = -1;
// `Pieces::rings` needs so many rounds only for a crowd of tiny rings, which it then thins out.
constexpr int kPatience = 8;
// A piece is tested here, not in its middle: in regular shapes the middle alone may just keep the distance.
constexpr double kTestedPlace = 0.447;

// The boxes of all segments, with a margin around each, as a tree.
template <class BoxOf>
QvCurveBoxes treeOf(const QvBulgePath& path, double margin, const BoxOf& boxOf) {
  std::vector<KgeBox2d> boxes;
  boxes.reserve(path.size() * 4 / 3 + 16);  // the tree adds its upper levels
  for (const QvBulgeSegment& segment : path) boxes.push_back(grownBy(boxOf(segment), margin));
  return {std::move(boxes), QvCurveBoxes::kChain};
}

QvCurveBoxes treeOf(const QvBulgePath& path, double margin) {
  return treeOf(path, margin, [](const QvBulgeSegment& segment) { return segment.box(); });
}

// A place at which the path is cut. Where it crosses itself there are two, which have the same node.
struct Cut {
  QvPolylinePlace place;
  KyGePoint2d point;
  int32_t node;
};

// All places at which a path is cut, in its order: its ends and its crossings.
class Crossings {
 public:
  // `boxes` has for each segment of the path a box around the part of it whose crossings matter.
  Crossings(const QvBulgePath& path, const QvCurveBoxes& boxes, const QvBulgePath& borders, double gap)
      : path_(path), count_(static_cast<int32_t>(path.size())), isClosed_(isClosedPath(path)), gap_(gap) {
    const int32_t start = newNode(true);
    cuts.push_back({{0, 0}, path.front().start, start});
    cuts.push_back({{count_, 0}, path.back().end, isClosed_ ? start : newNode(true)});
    boxes.visitOverlappingPairs(boxes, [this](int32_t i, int32_t k) { crossOwn(i, k); });
    boxes.visitOverlappingPairs(treeOf(borders, 0), [&](int32_t i, int32_t k) {
      visitCrossings(path_[i], borders[k], [&](const KyGePoint2d& point, double fraction, double) {
        addCut(i, fraction, point, newNode(true));
      });
    });
    std::sort(cuts.begin(), cuts.end(), [](const Cut& a, const Cut& b) {
      return std::tie(a.place.index, a.place.fraction, a.node) <
             std::tie(b.place.index, b.place.fraction, b.node);
    });
  }

  bool isClosed() const { return isClosed_; }
  int32_t nodeCount() const { return static_cast<int32_t>(sameAs_.size()); }
  // Nodes that were made one answer as one.
  int32_t nodeOf(const Cut& cut) {
    int32_t node = cut.node;
    while (sameAs_[node] != node) node = sameAs_[node] = sameAs_[sameAs_[node]];
    return node;
  }
  // Makes two cuts that follow each other one crossing, if there is nothing to speak of between them. Tells
  // whether it did.
  bool unite(const Cut& a, const Cut& b) {
    const bool isOneCurve = b.place.index <= a.place.index + (b.place.fraction == 0);
    if (!isOneCurve || a.point.distanceTo(b.point) > gap_) return false;
    makeOne(a, b);
    return true;
  }
  void makeOne(const Cut& a, const Cut& b) {
    const int32_t kept = nodeOf(a), other = nodeOf(b);
    sameAs_[other] = kept;
    if (isAtBorder_[other]) isAtBorder_[kept] = true;
  }
  // An open outline may begin here: at a border, or at an end of the path.
  bool isAtBorder(int32_t node) const { return isAtBorder_[node]; }

  std::vector<Cut> cuts;

 private:
  int32_t newNode(bool isAtBorder) {
    sameAs_.push_back(nodeCount());
    isAtBorder_.push_back(isAtBorder);
    return sameAs_.back();
  }

  // Calls `visit(point, fraction of a, fraction of b)` for each crossing of two segments. One that ends no
  // more than a gap before the other still crosses it.
  template <class Visit>
  void visitCrossings(const QvBulgeSegment& a, const QvBulgeSegment& b, const Visit& visit) const {
    const auto isOn = [this](const QvBulgeSegment& curve, double fraction) {
      const double beyond = std::max(-fraction, fraction - 1);
      return beyond <= 0 || beyond * curve.length() <= gap_;
    };
    KyGePoint2d points[2];
    const int count = a.crossExtended(b, points);
    for (int i = 0; i < count; ++i) {
      const double onA = a.fractionOf(points[i]);
      if (!isOn(a, onA)) continue;
      const double onB = b.fractionOf(points[i]);
      if (isOn(b, onB)) visit(points[i], onA, onB);
    }
    if (count > 0 && !a.isArc() && !b.isArc()) return;
    // Curves that touch or run together have no crossing to be found, but they may part where one of them
    // ends.
    for (const double end : {0.0, 1.0}) {
      const KyGePoint2d ofA = a.pointAt(end), ofB = b.pointAt(end);
      if (b.closestPointTo(ofA).distanceTo(ofA) <= gap_) visit(ofA, end, b.fractionOf(ofA));
      if (a.closestPointTo(ofB).distanceTo(ofB) <= gap_) visit(ofB, a.fractionOf(ofB), end);
    }
  }

  void crossOwn(int32_t i, int32_t k) {
    const QvBulgeSegment &a = path_[i], &b = path_[k];
    const bool follows = k == i + 1, closes = isClosed_ && i == 0 && k == count_ - 1;
    if ((follows || closes) && !a.isArc() && !b.isArc()) return;
    visitCrossings(a, b, [&](const KyGePoint2d& point, double onA, double onB) {
      // Neighbours also cross at their joint, which is no crossing of the path. Where an arc goes on smoothly
      // that place is found only roughly.
      const double joint = 100 * gap_;
      if ((follows && point.distanceTo(a.end) <= joint) || (closes && point.distanceTo(a.start) <= joint))
        return;
      const int32_t node = newNode(false);
      addCut(i, onA, point, node);
      addCut(k, onB, point, node);
    });
  }

  // A cut that lies next to an end of its segment moves to the vertex, or a stub would be left that points
  // the wrong way.
  void addCut(int32_t index, double fraction, const KyGePoint2d& point, int32_t node) {
    const QvBulgeSegment& curve = path_[index];
    if (fraction <= 0 || point.distanceTo(curve.start) <= gap_) {
      cuts.push_back({{index, 0}, curve.start, node});
    } else if (fraction >= 1 || point.distanceTo(curve.end) <= gap_) {
      cuts.push_back({{index + 1, 0}, curve.end, node});
    } else {
      cuts.push_back({{index, fraction}, point, node});
    }
  }

  const QvBulgePath& path_;
  const int32_t count_;
  const bool isClosed_;
  const double gap_;
  std::vector<int32_t> sameAs_;
  std::vector<bool> isAtBorder_;
};

// Whether `test(segment)` holds for a curve, or the part of one, between two cuts.
template <class Test>
bool anyBetween(const QvBulgePath& path, const Cut& from, const Cut& to, const Test& test) {
  for (int32_t i = from.place.index; i < to.place.index + (to.place.fraction > 0); ++i) {
    const bool isFirst = i == from.place.index, isLast = i == to.place.index;
    const double part = (isLast ? to.place.fraction : 1) - (isFirst ? from.place.fraction : 0);
    if (test(QvBulgeSegment{isFirst ? from.point : path[i].start, isLast ? to.point : path[i].end,
                            path[i].bulgeOfPart(part)}))
      return true;
  }
  return false;
}

// Appends what lies between two cuts.
void extractSubPath(const QvBulgePath& path, const Cut& from, const Cut& to, QvBulgePath& outline) {
  anyBetween(path, from, to, [&outline](QvBulgeSegment segment) {
    if (!outline.empty()) segment.start = outline.back().end;
    outline.push_back(segment);
    return false;
  });
}

// Tells what lies nearer to the source than `reach`.
class Surroundings {
 public:
  Surroundings(const QvBulgePath& source, double reach)
      : source_(source),
        boxes_(treeOf(source, 0)),
        reach_(std::max(reach, 0.0)),
        reachSqrd_(reach_ * reach_) {}

  // The box of what may lie far enough from the source; empty when all of the segment is too near. Where a
  // figure is small for the distance, all segments run through its middle and each would be crossed with
  // each. This leaves out what is surely too near at both ends: from a point that lies too deep by some
  // length, the segment needs at least that length to get out.
  KgeBox2d exposedBox(const QvBulgeSegment& curve) {
    const double length = curve.length(), least = length / 1000;
    const auto firstExposed = [&](double from, double sense) {
      double gone = 0;
      constexpr int kMostSteps = 40;
      for (int steps = 0; steps < kMostSteps && gone < length; ++steps) {
        const KyGePoint2d point = curve.pointAt(from + sense * gone / length);
        if (!holds(point, reach_ - least)) break;
        gone += reach_ - source_[lastNear_].closestPointTo(point).distanceTo(point);
      }
      return gone / length;
    };
    const double from = firstExposed(0, 1), to = from < 1 ? 1 - firstExposed(1, -1) : 0;
    if (!(from < to)) return {};
    return QvBulgeSegment{curve.pointAt(from), curve.pointAt(to), curve.bulgeOfPart(to - from)}.box();
  }

  bool holds(const KyGePoint2d& point) { return holds(point, reach_); }
  // Whether a piece comes too near to the source. It does so everywhere or nowhere, so one point within each
  // of its segments tells, and the ends make sure.
  bool isTooCloseToSource(const QvBulgePath& path, const Cut& from, const Cut& to) {
    const auto dips = [this](const QvBulgeSegment& part) {
      return holds(part.pointAt(kTestedPlace)) || holds(part.end) || grazesAVertex(part);
    };
    return anyBetween(path, from, to, dips) || holds(from.point);
  }

 private:
  // Whether a segment comes too near to a vertex of the source, while its ends may not. That happens inside a
  // sharp corner of the offset, where nothing cuts it. A short segment can't come much nearer than its
  // points.
  bool grazesAVertex(const QvBulgeSegment& part) const {
    if (part.length() < reach_ / 20) return false;
    const KgeBox2d around = grownBy(part.box(), reach_);
    return boxes_.any([&](const KgeBox2d& box) { return boxesOverlap(box, around); },
                      [&](int32_t index) {
                        const KyGePoint2d& vertex = source_[index].start;
                        return (part.closestPointTo(vertex) - vertex).lengthSqrd() < reachSqrd_;
                      });
  }

  bool holds(const KyGePoint2d& point, double reach) {
    if (point.distanceTo(clear_) <= clearance_ - reach) return false;
    const double reachSqrd = reach > 0 ? reach * reach : 0;
    const auto distanceSqrdOf = [&](int32_t index) {
      return (source_[index].closestPointTo(point) - point).lengthSqrd();
    };
    int32_t tests = 0;
    const auto isNear = [&](int32_t index) {
      ++tests;
      if (!(distanceSqrdOf(index) < reachSqrd)) return false;
      lastNear_ = index;
      return true;
    };
    if (isNear(lastNear_) ||
        boxes_.any([&](const KgeBox2d& box) { return distanceSqrd(box, point) < reachSqrd; }, isNear))
      return true;
    // In the middle of a figure much of the source is nearly as far off, and the search takes long. How far a
    // point there lies from the source also clears the points around it.
    constexpr int32_t kLongSearch = 50;
    if (tests > kLongSearch) {
      clear_ = point;
      clearance_ = std::sqrt(boxes_.nearest(point, distanceSqrdOf).distanceSqrd);
    }
    return false;
  }

  const QvBulgePath& source_;
  const QvCurveBoxes boxes_;
  const double reach_, reachSqrd_;
  // The segment of the source that was last found too near: it often is to the next point too.
  int32_t lastNear_ = 0;
  // A point that was clear, and how far it lies from the source.
  KyGePoint2d clear_;
  double clearance_ = 0;
};

struct RingSize {
  double area = 0, length = 0;
};

RingSize sizeOf(const QvBulgePath& ring) {
  RingSize size;
  for (const QvBulgeSegment& segment : ring) {
    size.area += (segment.start - ring.front().start).crossProduct(segment.end - segment.start) / 2 +
                 segment.areaOverChord();
    size.length += segment.length();
  }
  return size;
}

// The pieces that keep the distance, and how they follow each other.
class Pieces {
 public:
  Pieces(const QvBulgePath& path, const QvBulgePath& borders, const QvBulgePath& source,
         const QvOffsetMeasures& measures)
      : path_(path), measures_(measures), crossings_(path, exposedBoxes(source), borders, measures.gap) {
    Surroundings surroundings(source, measures.distance - measures.slack);
    const std::vector<Cut>& cuts = crossings_.cuts;
    bool followsKept = false;
    for (size_t i = 0; i + 1 < cuts.size(); ++i) {
      if (crossings_.unite(cuts[i], cuts[i + 1])) continue;
      const bool isKept = !surroundings.isTooCloseToSource(path, cuts[i], cuts[i + 1]);
      if (isKept) pieces_.push_back({&cuts[i], &cuts[i + 1], followsKept, isTiny(cuts[i], cuts[i + 1])});
      followsKept = isKept;
    }
  }

  // The closed outlines, each under the number of its earliest piece. Where an outline goes through a passage
  // without width, there may be another one behind that passage, found in the next round. What only runs
  // along the outlines found so far is none.
  std::map<int32_t, QvBulgePath> rings() {
    std::map<int32_t, QvBulgePath> found;
    QvBulgePath all;
    for (int round = 1;; ++round) {
      if (round % kPatience == 0) uniteSquares();
      link();
      const std::vector<std::vector<int32_t>> rings = linkedRings();
      if (rings.empty()) {
        if (found.empty() && crossings_.isClosed() && leaveOutDeadEnds()) continue;
        return found;
      }
      if (leaveOutThin(rings)) continue;
      for (const std::vector<int32_t>& ring : rings) {
        take(ring);
        QvBulgePath outline = outlineOf(ring);
        if (round > 1 && !all.empty() && runsAlong(outline, all)) continue;
        all.insert(all.end(), outline.begin(), outline.end());
        found[ring.front()] = std::move(outline);
      }
    }
  }

  // The open outlines: the chains of what `rings` left that begin at a border. Where two of them lead into
  // the same piece, the one that turns left farther goes on there. The other one lies behind it.
  std::vector<std::vector<int32_t>> openChains() {
    std::vector<bool> isReached(pieces_.size());
    std::vector<int32_t> before(pieces_.size(), kNone);
    for (int32_t first = 0; first < count(); ++first) {
      if (pieces_[first].isTaken || !crossings_.isAtBorder(crossings_.nodeOf(*pieces_[first].from))) continue;
      for (int32_t piece = first; piece != kNone && !isReached[piece]; piece = pieces_[piece].next) {
        isReached[piece] = true;
        const int32_t next = pieces_[piece].next;
        if (next != kNone && (before[next] == kNone || turn(piece, next) > turn(before[next], next)))
          before[next] = piece;
      }
    }
    std::vector<std::vector<int32_t>> chains;
    for (int32_t last = 0; last < count(); ++last) {
      if (!isReached[last] || pieces_[last].next != kNone) continue;
      std::vector<int32_t>& chain = chains.emplace_back();
      for (int32_t piece = last; piece != kNone; piece = before[piece]) chain.push_back(piece);
      std::reverse(chain.begin(), chain.end());
    }
    return chains;
  }

  // The path of a chain. Cuts at which it just goes on along the joined offset leave no vertex.
  QvBulgePath outlineOf(const std::vector<int32_t>& chain) const {
    QvBulgePath outline;
    for (size_t first = 0, last = 0; first < chain.size(); first = ++last) {
      while (last + 1 < chain.size() && chain[last + 1] == chain[last] + 1 &&
             pieces_[chain[last + 1]].followsKept)
        ++last;
      extractSubPath(path_, *pieces_[chain[first]].from, *pieces_[chain[last]].to, outline);
    }
    if (pieces_[chain.back()].next == chain.front()) outline.back().end = outline.front().start;
    return mergeLinesForOffset(outline, measures_.gap);
  }

 private:
  struct Piece {
    const Cut *from, *to;
    bool followsKept;  // the piece before it on the path is kept too
    bool isTiny;       // too short to be a ring by itself
    bool isTaken = false;
    int32_t next = kNone;
  };

  // The boxes for `Crossings`. Only where many of them overlap is it worth while to look closer.
  QvCurveBoxes exposedBoxes(const QvBulgePath& source) const {
    QvCurveBoxes boxes = treeOf(path_, measures_.gap);
    constexpr size_t kSamples = 40, kMany = 20;
    size_t overlaps = 0;
    for (size_t i = 0; i < kSamples; ++i)
      boxes.visitOverlapping(path_[i * path_.size() / kSamples].box(), [&](int32_t) { ++overlaps; });
    if (overlaps < kSamples * kMany) return boxes;
    Surroundings surroundings(source, measures_.distance - 4 * measures_.gap);
    return treeOf(path_, measures_.gap,
                  [&](const QvBulgeSegment& curve) { return surroundings.exposedBox(curve); });
  }

  int32_t count() const { return static_cast<int32_t>(pieces_.size()); }

  // Whether all of an outline lies next to other ones.
  bool runsAlong(const QvBulgePath& outline, const QvBulgePath& others) const {
    Surroundings around(others, 10 * measures_.slack);
    return std::all_of(outline.begin(), outline.end(), [&](const QvBulgeSegment& segment) {
      return around.holds(segment.pointAt(kTestedPlace));
    });
  }

  void take(const std::vector<int32_t>& ring) {
    for (const int32_t piece : ring) pieces_[piece].isTaken = true;
  }

  // Takes out rings that are thinner than the slack, and tells whether there were any. They arise where two
  // sides of the offset have just met. What led into such a ring must find its way past it; a ring that is
  // hardly longer than the slack becomes a single crossing, to be gone through.
  bool leaveOutThin(const std::vector<std::vector<int32_t>>& rings) {
    bool isAny = false;
    for (const std::vector<int32_t>& ring : rings) {
      const RingSize size = sizeOf(outlineOf(ring));
      if (std::abs(size.area) > measures_.slack * size.length) continue;
      isAny = true;
      take(ring);
      if (size.length > 10 * measures_.slack) continue;
      for (const int32_t piece : ring) crossings_.makeOne(*pieces_[piece].from, *pieces_[piece].to);
    }
    return isAny;
  }

  // Takes out all pieces that lead nowhere, and tells whether any piece is left: then there is a ring. Where
  // two curves run nearly together, rounding may turn an outline into such a dead end.
  bool leaveOutDeadEnds() {
    std::vector<int32_t> leaving(crossings_.nodeCount()), lastTo(crossings_.nodeCount(), kNone);
    std::vector<int32_t> another(pieces_.size()), deadEnds;
    size_t left = 0;
    for (int32_t piece = 0; piece < count(); ++piece) {
      if (pieces_[piece].isTaken) continue;
      ++left;
      ++leaving[crossings_.nodeOf(*pieces_[piece].from)];
      another[piece] = std::exchange(lastTo[crossings_.nodeOf(*pieces_[piece].to)], piece);
    }
    for (int32_t node = 0; node < crossings_.nodeCount(); ++node) {
      if (leaving[node] == 0) deadEnds.push_back(node);
    }
    while (!deadEnds.empty()) {
      int32_t piece = lastTo[deadEnds.back()];
      deadEnds.pop_back();
      for (; piece != kNone; piece = another[piece]) {
        pieces_[piece].isTaken = true;
        --left;
        const int32_t from = crossings_.nodeOf(*pieces_[piece].from);
        if (--leaving[from] == 0) deadEnds.push_back(from);
      }
    }
    return left > 0;
  }

  // Makes all crossings in a small square one. Each ring of a crowd of tiny ones would take a round of its
  // own.
  void uniteSquares() {
    std::map<std::pair<double, double>, const Cut*> squares;
    const double size = 4 * measures_.slack;
    for (const Piece& piece : pieces_) {
      if (piece.isTaken) continue;
      for (const Cut* cut : {piece.from, piece.to}) {
        const std::pair square(std::floor(cut->point.x / size), std::floor(cut->point.y / size));
        crossings_.makeOne(*squares.emplace(square, cut).first->second, *cut);
      }
    }
  }

  bool isTiny(const Cut& from, const Cut& to) const {
    double length = 0;
    return !anyBetween(path_, from, to, [&](const QvBulgeSegment& part) {
      return (length += part.length()) > 10 * measures_.slack;
    });
  }

  // Links each piece to the one that goes on: of those that leave its end, the one that turns left farthest.
  void link() {
    // For each node a list of the pieces that leave it.
    std::vector<int32_t> firstFrom(crossings_.nodeCount(), kNone), another(pieces_.size());
    for (int32_t piece = count() - 1; piece >= 0; --piece) {
      const int32_t from = crossings_.nodeOf(*pieces_[piece].from);
      if (pieces_[piece].isTiny && from == crossings_.nodeOf(*pieces_[piece].to))
        pieces_[piece].isTaken = true;
      if (!pieces_[piece].isTaken) another[piece] = std::exchange(firstFrom[from], piece);
    }
    for (int32_t piece = 0; piece < count(); ++piece) {
      if (pieces_[piece].isTaken) continue;
      int32_t& best = pieces_[piece].next = firstFrom[crossings_.nodeOf(*pieces_[piece].to)];
      for (int32_t other = best; other != kNone && (other = another[other]) != kNone;) {
        if (turn(piece, other) > turn(piece, best)) best = other;
      }
    }
  }

  // All closed chains, each from its earliest piece on.
  std::vector<std::vector<int32_t>> linkedRings() const {
    std::vector<std::vector<int32_t>> rings;
    std::vector<int32_t> reachedFrom(pieces_.size(), kNone);
    for (int32_t first = 0; first < count(); ++first) {
      if (pieces_[first].isTaken) continue;
      int32_t piece = first;
      for (; piece != kNone && reachedFrom[piece] == kNone; piece = pieces_[piece].next)
        reachedFrom[piece] = first;
      if (piece == kNone || reachedFrom[piece] != first) continue;
      std::vector<int32_t>& ring = rings.emplace_back(1, piece);
      while (pieces_[ring.back()].next != piece) ring.push_back(pieces_[ring.back()].next);
      std::rotate(ring.begin(), std::min_element(ring.begin(), ring.end()), ring.end());
    }
    return rings;
  }

  // How far one piece turns left into another. Between equal directions, and for a way straight back, the
  // curvatures decide.
  double turn(int32_t in, int32_t out) const {
    const QvPolylinePlace end = pieces_[in].to->place, start = pieces_[out].from->place;
    const QvBulgeSegment &a = path_[end.index - (end.fraction == 0)], &b = path_[start.index];
    const KyGeVector2d arriving = a.tangentAt(end.fraction == 0 ? 1 : end.fraction);
    const KyGeVector2d leaving = b.tangentAt(start.fraction);
    const double angle = std::atan2(arriving.crossProduct(leaving), arriving.dotProduct(leaving));
    // Where an arc touches another curve, only half of the digits of place and angle are right.
    const double same = a.isArc() || b.isArc() ? 1e-6 : 1e-9;
    const double bend = (a.curvature() + b.curvature()) * measures_.distance;
    if (std::abs(angle) < same) return 1e-9 * std::tanh(bend);
    if (std::abs(angle) < std::numbers::pi - same) return angle;
    return bend < -1e-9 ? std::numbers::pi : -std::numbers::pi;
  }

  const QvBulgePath& path_;
  const QvOffsetMeasures measures_;
  Crossings crossings_;
  std::vector<Piece> pieces_;
};

}  // namespace

std::vector<QvBulgePath> chainOffsetPieces(const QvBulgePath& joined, const QvBulgePath& borders,
                                           const QvBulgePath& source, const QvOffsetMeasures& measures) {
  Pieces pieces(joined, borders, source, measures);
  std::map<int32_t, QvBulgePath> found = pieces.rings();
  if (!isClosedPath(source)) {
    for (const std::vector<int32_t>& chain : pieces.openChains())
      found[chain.front()] = pieces.outlineOf(chain);
  }
  std::vector<QvBulgePath> outlines;
  for (auto& [first, outline] : found) outlines.push_back(std::move(outline));
  return outlines;
}
