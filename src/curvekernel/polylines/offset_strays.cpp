#include "curvekernel/polylines/polyline_offset.h"

// Where lines and arcs were joined that don't quite meet, an outline has short edges that point anywhere.
// With sharp corners of their own, their offsets would stick out. They get round ones, and the edges on
// either side of them a sharp corner across:
//
//                 |   .                                 |   .
//                 |       .                             |   .
//       ----------+           .               ----------+   .
//                                 .                         .
//       . . . . . . . . . . . . . . .         . . . . . . . .
//
// At the ends of an open path they are cut off, and only keep the offset at its distance.

namespace {

// In distances, and as a part of the edges on either side. Drawn sizes are mostly round. Limits that aren't
// keep rounding from deciding about them.
constexpr double kLongestStray = 0.0501, kStrayPart = 0.2501;
// At an end, in distances. Longer ones are short walls, whose offset goes around a corner.
constexpr double kLongestStrayEnd = 0.0101;
// The sine of a turn that may come from rounding.
constexpr double kSlightTurn = 0.1;
// The cosine of the sharpest turn between two steps along a curve.
constexpr double kSharpestStep = 0.85;

// How far a sharp corner lies from its vertex, in distances, given the cosine of the turn there.
double cornerAt(double cosine) { return std::sqrt(2 / std::max(1 + cosine, 1e-9)); }

// Some edges that follow each other between two others.
struct ShortEdges {
  KyGePoint2d start;
  int count = 0;
  double length = 0;
  double reach = 0;         // from the start
  double sharpest = 1;      // the cosine of the sharpest turn
  bool turnsOneWay = true;  // away from the offset
  const QvBulgeSegment* longest = nullptr;

  void add(const QvBulgeSegment& edge) {
    ++count;
    length += edge.length();
    reach = std::max(reach, edge.isArc() ? length : start.distanceTo(edge.end));
    if (!longest || edge.length() > longest->length()) longest = &edge;
  }
  void addTurn(const QvBulgeSegment& in, const QvBulgeSegment& out) {
    const KyGeVector2d arriving = in.tangentAt(1), leaving = out.tangentAt(0);
    sharpest = std::min(sharpest, arriving.dotProduct(leaving));
    turnsOneWay = turnsOneWay && arriving.crossProduct(leaving) <= kSlightTurn;
  }
  // Those that turn back may go to and fro in one place, however long.
  double size() const { return sharpest < -kSlightTurn ? reach : length; }
};

// Whether edges between two others come from rounding. Some are as short but meant: parts of a curve, bevels,
// and ledges in a wall. Their own corners don't stick out.
bool areStray(ShortEdges edges, const QvBulgeSegment& in, const QvBulgeSegment& out, double distance,
              bool hidesLedge) {
  // One that is much longer than the steps beside it is judged without them.
  if (edges.count > 1 && edges.length <= (1 + kStrayPart) * edges.longest->length()) {
    const QvBulgeSegment& edge = *edges.longest;
    edges = {edge.start};
    edges.add(edge);
    edges.addTurn(in, edge);
    edges.addTurn(edge, out);
  }
  const KyGeVector2d arriving = in.tangentAt(1), leaving = out.tangentAt(0);
  const double turn = arriving.crossProduct(leaving), cosine = arriving.dotProduct(leaving),
               size = edges.size() / distance;
  const bool areCurve = size > (cornerAt(edges.sharpest) - 1) / 4;
  const bool areBevel = edges.turnsOneWay && turn <= kSlightTurn && size * cornerAt(cosine) > 0.04;
  const bool isLedge = hidesLedge && edges.count == 1 && edges.sharpest > -kSlightTurn && cosine > 0 &&
                       std::abs(turn) <= 4 * size && !in.isArc() && !out.isArc();
  return edges.size() <= kStrayPart * out.length() && !areCurve && !areBevel && !isLedge;
}

// The cosine of the turn before an edge.
double turnBefore(const QvBulgePath& path, size_t i) {
  return i > 0 ? path[i - 1].tangentAt(1).dotProduct(path[i].tangentAt(0)) : 1;
}

// Whether an open path turns off before an edge. A curve's last step turns less than the one before it.
bool turnsOff(const QvBulgePath& path, size_t i) {
  const double turn = turnBefore(path, i), before = i > 0 ? turnBefore(path, i - 1) : 1;
  const double slight = kSlightTurn * kSlightTurn / 2;
  return turn < 1 - slight && (turn < before - slight || before < kSharpestStep);
}

// How many edges an open path has before it turns off for a last tiny step. Up to there it must run on for
// much longer than that.
size_t countWithoutStrayEnd(const QvBulgePath& path, double distance) {
  const double longest = kLongestStrayEnd * distance;
  size_t kept = path.size();
  double length = 0, stray = 0;
  for (size_t i = path.size(); i-- > 0 && (stray > 0 || length <= longest);) {
    length += path[i].length();
    if (stray > 0 && stray <= kStrayPart * (length - stray)) return kept;
    if (!turnsOff(path, i)) continue;
    if (length > longest) break;
    kept = i;
    stray = length;
  }
  return path.size();
}

}  // namespace

std::vector<bool> strayEdgesOf(const QvBulgePath& path, double distance, std::vector<bool> found) {
  const size_t count = path.size(), wrap = isClosedPath(path) ? count : 0;
  // A ledge's corner reaches along the path by the distance. Past an open end it would stick out.
  size_t first = 0, last = count;  // no nearer to the ends than that
  if (wrap == 0) {
    for (double length = 0; first < count && (length += path[first].length()) < distance;) ++first;
    for (double length = 0; last > 0 && (length += path[last - 1].length()) < distance;) --last;
  }
  const auto hidesLedge = [&](size_t in, size_t out) {
    if (wrap > 0) return true;
    const bool reachesAhead = path[in].tangentAt(1).crossProduct(path[in + 1].tangentAt(0)) < 0;
    return reachesAhead ? out < last : in >= first;
  };
  for (size_t i = 0; i < count; ++i) {
    const double most = std::min(kLongestStray * distance, kStrayPart * path[i].length());
    ShortEdges edges{path[i].end};
    size_t lastStray = i;
    for (size_t k = i + 1; k + 1 < std::max(i + wrap, count); ++k) {
      const QvBulgeSegment &edge = path[k % count], &next = path[(k + 1) % count];
      edges.add(edge);
      if (edges.reach > most) break;
      if (edges.count == 1) edges.addTurn(path[i], edge);
      edges.addTurn(edge, next);
      if (edges.size() <= most && areStray(edges, path[i], next, distance, hidesLedge(i, k + 1)))
        lastStray = k;
    }
    for (; lastStray > i; --lastStray) found[lastStray % count] = true;
  }
  return found;
}

void cutStrayEnds(QvBulgePath& path, double distance, std::vector<QvBulgePath>& loops) {
  if (isClosedPath(path)) return;
  for (int end = 0; end < 2; ++end) {
    const size_t kept = countWithoutStrayEnd(path, distance);
    if (kept < path.size()) loops.push_back(thereAndBack({path.begin() + kept, path.end()}));
    path.resize(kept);
    path = reversed(path);
  }
}
