#include <utility>

#include "curvekernel/polylines/polyline_offset.h"

// From the border of all that is too near to its outlines.
//
// Moved aside and joined, a closed path that doesn't cross itself runs once around each place that keeps the
// distance on its left (or, if that is the outside, not at all), and once less often around every place that
// is too near, for each of the segments that it is too near to. So the outlines lie where the winding number
// changes, whatever loops the border has. They are found with arcs as chords, and then made exact curves
// again.
//
// Other paths are moved aside on both sides, there and back. Of their outlines only what comes from the first
// side is kept.

namespace {

constexpr uint32_t kNoCurve = QvRingCorner::kNoCurve;

// Tells what lies nearer to the source than some reach.
class Surroundings {
 public:
  explicit Surroundings(const QvBulgePath& source) : source_(source), boxes_(boxesOf(source, 0)) {}

  // Whether the source, a closed path, runs around a point.
  bool encloses(const KyGePoint2d& point) const {
    KgeBox2d ray;
    ray.min = {-INFINITY, point.y};
    ray.max = point;
    int turns = 0;
    boxes_.visitOverlapping(ray, [&](int32_t index) { turns += turnsAround(source_[index], point); });
    return turns != 0;
  }

  // Whether one segment of the source is that near to all of these points.
  bool hold(std::initializer_list<KyGePoint2d> points, double reach) {
    const auto holds = [&](int32_t index) {
      if (!isNear(source_[index], reach, points)) return false;
      lastNear_ = index;
      return true;
    };
    const auto mayHold = [&, reachSqrd = reach > 0 ? reach * reach : 0](const KgeBox2d& box) {
      return std::all_of(points.begin(), points.end(),
                         [&](const KyGePoint2d& point) { return distanceSqrd(box, point) <= reachSqrd; });
    };
    return holds(lastNear_) || boxes_.any(mayHold, holds);
  }

 private:
  const QvBulgePath& source_;
  const QvCurveBoxes boxes_;
  int32_t lastNear_ = 0;  // it often is to the next points too
};

// Whether a closed path comes to one of its corners, and leaves it, on the same side of another one, if they
// meet. They are given by the segments that start there.
bool onlyTouch(const QvBulgePath& path, size_t i, size_t k) {
  const KyGeVector2d ahead = path[i].tangentAt(0);
  const auto turnTo = [&ahead](const KyGeVector2d& direction) {
    const double angle = std::atan2(ahead.crossProduct(direction), ahead.dotProduct(direction));
    return angle < 0 ? angle + kgeTurn : angle;
  };
  const auto turnBack = [&](size_t corner) {
    return turnTo(-path[(corner + path.size() - 1) % path.size()].tangentAt(1));
  };
  const double back = turnBack(i), least = 1e-4;  // What goes along the path may lie on either side.
  const auto [low, high] = std::minmax({turnTo(path[k].tangentAt(0)), turnBack(k)});
  return (low > least && high < back - least) || (low > back + least && high < kgeTurn - least);
}

// Whether a closed path crosses itself, or touches itself elsewhere than with two corners.
bool crossesItself(const QvBulgePath& path, double gap) {
  const QvCurveBoxes boxes = boxesOf(path, gap);
  const int32_t count = static_cast<int32_t>(path.size());
  bool isAny = false;
  boxes.visitOverlappingPairs(boxes, [&](int32_t i, int32_t k) {
    const QvBulgeSegment &a = path[i], &b = path[k];
    const bool follows = k == i + 1, closes = i == 0 && k == count - 1;
    if (isAny || ((follows || closes) && !a.isArc() && !b.isArc())) return;
    const auto isCommon = [&](const KyGePoint2d& point) {
      // An arc that goes on smoothly crosses its neighbour only roughly where they meet.
      const double joint = 1000 * gap;
      return (follows && point.distanceTo(a.end) <= joint) || (closes && point.distanceTo(a.start) <= joint);
    };
    const auto isAtCorners = [&](const KyGePoint2d& point) {
      const bool startsA = point.distanceTo(a.start) <= gap, startsB = point.distanceTo(b.start) <= gap;
      return (startsA || point.distanceTo(a.end) <= gap) && (startsB || point.distanceTo(b.end) <= gap) &&
             onlyTouch(path, startsA ? i : (i + 1) % count, startsB ? k : (k + 1) % count);
    };
    const auto isOnBoth = [&](const KyGePoint2d& point) {
      return !isCommon(point) && a.closestPointTo(point).distanceTo(point) <= gap &&
             b.closestPointTo(point).distanceTo(point) <= gap && !isAtCorners(point);
    };
    KyGePoint2d points[2];
    const int crossings = a.crossExtended(b, points);
    isAny = std::any_of(points, points + crossings, isOnBoth) || isOnBoth(a.start) || isOnBoth(a.end) ||
            isOnBoth(b.start) || isOnBoth(b.end);
  });
  return isAny;
}

double heightOf(const QvBulgeSegment& arc) { return std::abs(arc.bulge) * arc.start.distanceTo(arc.end) / 2; }

// Whether a line along the chord of one segment parts the two. Then their chords cross only if they do.
bool isPartedByChord(const QvBulgeSegment& segment, const QvBulgeSegment& other) {
  const KyGeVector2d chord = segment.end - segment.start;
  const double start = chord.crossProduct(other.start - segment.start),
               end = chord.crossProduct(other.end - segment.start);
  return start * end > 0 &&
         std::min(std::abs(start), std::abs(end)) > (heightOf(segment) + heightOf(other)) * chord.length();
}

class Offset {
 public:
  Offset(const QvBulgePath& source, const std::vector<bool>& areHalts, bool isInwards,
         const QvOffsetMeasures& measures)
      : source_(source),
        measures_(measures),
        surroundings_(source),
        areHalts_(areHalts),
        areStray_(strayEdgesOf(source, measures.distance, areHalts)),
        isClosed_(isClosedPath(source)),
        isInwards_(isInwards) {}

  std::vector<QvBulgePath> outlines(const std::vector<QvBulgePath>& loops) {
    int least = 0;
    if (!isClosed_) {
      addBorder(thereAndBack(source_));
    } else {
      addBorder(source_);
      if (crossesItself(source_, measures_.gap)) {
        addBorder(reversed(source_));
      } else {
        least = isInwards_;
      }
    }
    for (const QvBulgePath& loop : loops) {
      addBorder(loop);
      addBorder(reversed(loop));
    }
    std::vector<std::pair<uint32_t, QvBulgePath>> found;
    const double shake = 1e-4 * measures_.slack;
    const auto foot = [this](uint32_t curve) { return footOf(curve); };
    std::vector<QvRing> borders;
    for (const QvRing& border : chords()) {
      for (QvRing& ring : withoutLoops(border, foot, measures_.distance, shake))
        borders.push_back(std::move(ring));
    }
    for (const QvRing& ring : outlinesByWinding(borders, least, shake)) {
      // Along the source, where the border was cut, there may be gaps deep inside. They touch the outlines at
      // most in a point.
      int clear = 0;
      for (size_t i = 0; i < ring.size() && clear < 2; ++i)
        clear += !surroundings_.hold({ring[i].point}, measures_.distance + measures_.slack / 16);
      if (clear < 2) continue;
      addOutlines(ring, found);
    }
    std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<QvBulgePath> outlines;
    for (auto& [first, outline] : found) outlines.push_back(std::move(outline));
    return outlines;
  }

 private:
  // What lies on one curve of an outline.
  struct Run {
    uint32_t curve;
    KyGePoint2d start, end;
    double length;
  };

  // Adds the border of a closed path. The first one is the source.
  void addBorder(QvBulgePath path) {
    const bool isFirst = paths_.empty();
    const std::vector<QvOffsetStep> steps =
        offsetSteps(path, isFirst ? source_.size() : 0, areStray_, isFirst && !isClosed_, measures_);
    border_.reserve(border_.size() + steps.size() * 5 / 4);
    for (size_t i = 0; i < steps.size(); ++i) {
      const QvOffsetStep& step = steps[i];
      // Eighths of a turn at most.
      const int parts = static_cast<int>(std::abs(step.segment.sweep()) / (kgeTurn / 8)) + 1;
      const double bulge = step.segment.bulgeOfPart(1.0 / parts);
      const uint32_t curve = step.curve == kNoCurve ? kNoCurve : step.curve + curveCount_;
      KyGePoint2d at = step.segment.start;
      for (int part = 1; part <= parts; ++part) {
        const KyGePoint2d next = part < parts ? step.segment.pointAt(double(part) / parts) : step.segment.end;
        border_.push_back({{at, next, bulge}, curve});
        at = next;
      }
      const KyGePoint2d& next = steps[(i + 1) % steps.size()].segment.start;
      if (next.x != at.x || next.y != at.y) border_.push_back({{at, next}, kNoCurve});
    }
    curveCount_ += static_cast<uint32_t>(2 * path.size());
    paths_.push_back(std::move(path));
  }

  // Whether an arc is far from its chord, and one of the two may lie on an outline.
  bool isCoarse(const QvBulgeSegment& arc) {
    if (arc.bulge == 0) return false;
    const double height = heightOf(arc);
    // Very flat arcs would take too many chords.
    const double most = std::max(measures_.slack / 32, 1e-8 / std::abs(arc.curvature()));
    return height > most && !surroundings_.hold({arc.start, arc.end}, measures_.distance - height);
  }

  // Whether the second part goes on where the first one ends, and doesn't run back along it.
  bool goesOn(int32_t i, int32_t k) const {
    const QvBulgeSegment &a = border_[i].segment, &b = border_[k].segment;
    return k == i + 1 && a.end.x == b.start.x && a.end.y == b.start.y &&
           a.tangentAt(1).dotProduct(b.tangentAt(0)) > -0.1;
  }

  // Makes chords of the border. They keep near to their arcs wherever something else is close.
  std::vector<QvRing> chords() {
    sinkCoveredArcs(border_, measures_);
    std::vector<bool> coarse;
    for (const QvOffsetStep& part : border_) coarse.push_back(isCoarse(part.segment));
    while (std::find(coarse.begin(), coarse.end(), true) != coarse.end()) {
      QvBulgePath segments;
      for (const QvOffsetStep& part : border_) segments.push_back(part.segment);
      const QvCurveBoxes boxes = boxesOf(segments, 0);
      const auto isNearAnother = [&](int32_t i) {
        const QvBulgeSegment& segment = segments[i];
        const auto overlaps = [box = segment.box()](const KgeBox2d& other) {
          return boxesOverlap(box, other);
        };
        return boxes.any(overlaps, [&](int32_t k) {
          return k != i && !isPartedByChord(segment, segments[k]) && !isPartedByChord(segments[k], segment) &&
                 !goesOn(i, k) && !goesOn(k, i);
        });
      };
      std::vector<QvOffsetStep> finer;
      std::vector<bool> finerCoarse;
      for (int32_t i = 0; i < static_cast<int32_t>(border_.size()); ++i) {
        const auto& [segment, curve] = border_[i];
        if (!coarse[i] || !isNearAnother(i)) {
          finer.push_back(border_[i]);
          finerCoarse.push_back(false);
          continue;
        }
        const KyGePoint2d middle = segment.pointAt(0.5);
        const double bulge = segment.bulgeOfPart(0.5);
        for (const QvBulgeSegment& half :
             {QvBulgeSegment{segment.start, middle, bulge}, {middle, segment.end, bulge}}) {
          finer.push_back({half, curve});
          finerCoarse.push_back(isCoarse(half));
        }
      }
      border_ = std::move(finer);
      coarse = std::move(finerCoarse);
    }

    std::vector<QvRing> rings;
    bool continues = false;
    for (size_t i = 0; i < border_.size(); ++i) {
      const auto& [segment, curve] = border_[i];
      if (!continues) rings.emplace_back();
      rings.back().push_back({segment.start, curve});
      continues = i + 1 < border_.size() && border_[i + 1].segment.start.x == segment.end.x &&
                  border_[i + 1].segment.start.y == segment.end.y;
    }
    return rings;
  }

  bool isKept(uint32_t curve) const { return curve < 2 * source_.size() - !isClosed_; }

  // The edges of an open source at which a curve of its border lies: two for that around a vertex.
  std::pair<size_t, size_t> edgesOf(uint32_t curve) const {
    const size_t count = source_.size(), all = 2 * count, i = curve / 2, next = (i + curve % 2) % all;
    const auto edgeAt = [&](size_t place) { return place < count ? place : all - 1 - place; };
    return std::minmax({edgeAt(i), edgeAt(next)});
  }
  bool comesFrom(const std::vector<bool>& edges, uint32_t curve) const {
    if (curve >= 4 * source_.size()) return false;
    const auto [low, high] = edgesOf(curve);
    return edges[low] || edges[high];
  }

  // Also turns the number of a curve into that within its path.
  const QvBulgePath& pathOf(uint32_t& curve) const {
    auto path = paths_.begin();
    for (; curve >= 2 * path->size(); ++path) curve -= static_cast<uint32_t>(2 * path->size());
    return *path;
  }
  QvBulgeSegment curveOf(uint32_t curve) const {
    const QvBulgePath& path = pathOf(curve);
    return movedCurve(path, curve, measures_.distance);
  }
  QvBulgeSegment footOf(uint32_t curve) const {
    const QvBulgePath& path = pathOf(curve);
    const QvBulgeSegment& segment = path[curve / 2];
    return curve % 2 ? QvBulgeSegment{segment.end, segment.end} : segment;
  }

  // Whether a run goes on along the curve of another one. So does one along a second arc of the same circle,
  // but not where the two arcs follow each other in the source.
  bool goesOnAlong(uint32_t curve, const Run& run) const {
    if (curve == run.curve) return true;
    if (curve == kNoCurve || run.curve == kNoCurve || isKept(curve) != isKept(run.curve) ||
        run.curve - curve <= 2)
      return false;
    const QvBulgeSegment arc = curveOf(curve), other = curveOf(run.curve);
    if (arc.bulge * other.bulge <= 0 || arc.end.distanceTo(other.start) <= measures_.gap) return false;
    const KyGePoint2d middle = other.pointAt((other.fractionOf(run.start) + other.fractionOf(run.end)) / 2);
    const auto isOnCircle = [&](const KyGePoint2d& point) {
      return std::abs(distanceLeftOf(arc, point)) <= measures_.slack / 2;
    };
    return isOnCircle(run.start) && isOnCircle(middle) && isOnCircle(run.end);
  }

  // Makes a run of all edges that follow each other on one curve, without the tiny ones.
  std::vector<Run> runsOf(const QvRing& ring) const {
    std::vector<Run> runs;
    runs.reserve(ring.size());
    const auto append = [&](const Run& run) {
      if (!runs.empty() && goesOnAlong(runs.back().curve, run)) {
        runs.back().end = run.end;
        runs.back().length += run.length;
      } else {
        runs.push_back(run);
      }
    };
    const auto joinSeam = [&] {
      if (runs.size() < 2 || !goesOnAlong(runs.back().curve, runs.front())) return;
      runs.back().end = runs.front().end;
      runs.back().length += runs.front().length;
      runs.front() = runs.back();
      runs.pop_back();
    };
    for (size_t i = 0; i < ring.size(); ++i) {
      const KyGePoint2d &start = ring[i].point, &end = ring[(i + 1) % ring.size()].point;
      append({ring[i].curve, start, end, start.distanceTo(end)});
    }
    joinSeam();
    const std::vector<Run> all = std::exchange(runs, {});
    for (const Run& run : all) {
      if (run.length > (run.curve == kNoCurve ? 20 : 0.2) * measures_.slack) append(run);
    }
    joinSeam();
    return runs;
  }

  // The exact place where one curve of an outline goes over into the next.
  KyGePoint2d jointOf(const QvBulgeSegment& a, uint32_t ofA, const QvBulgeSegment& b, uint32_t ofB,
                      const KyGePoint2d& about) const {
    const double most = 20 * measures_.slack;
    if (a.end.distanceTo(b.start) <= measures_.gap && a.end.distanceTo(about) <= most) return a.end;
    KyGePoint2d points[2];
    const int count = a.crossExtended(b, points);
    const KyGePoint2d* best = nullptr;
    for (int i = 0; i < count; ++i) {
      if (points[i].distanceTo(about) <= (best ? best->distanceTo(about) : most)) best = &points[i];
    }
    if (best) return *best;
    // They touch, or run on along each other. A line must stay where it is.
    const QvBulgeSegment& fixed = isKept(ofB) && (!isKept(ofA) || (a.isArc() && !b.isArc())) ? b : a;
    return fixed.pointAt(fixed.fractionOf(about));
  }

  // Whether a run, which comes from a halt, reaches past the end of an open source that halts there.
  bool isPastEnd(const Run& run) const {
    const size_t begin = std::find(areHalts_.begin(), areHalts_.end(), false) - areHalts_.begin();
    const size_t end = areHalts_.rend() - std::find(areHalts_.rbegin(), areHalts_.rend(), false);
    const auto isPast = [&](const KyGePoint2d& point, const KyGeVector2d& out) {
      return std::max((run.start - point).dotProduct(out), (run.end - point).dotProduct(out)) >
             measures_.slack;
    };
    const auto [low, high] = edgesOf(run.curve);
    return (low < begin && isPast(source_[begin].start, -source_[begin].tangentAt(0))) ||
           (high >= end && isPast(source_[end - 1].end, source_[end - 1].tangentAt(1)));
  }

  // Tells of each run around a ring whether it is kept. What comes from stray edges of an open source goes
  // with what lies on either side of it.
  std::vector<bool> areKept(const std::vector<Run>& runs) const {
    const size_t count = runs.size();
    std::vector<bool> kept, isOpen;
    for (const Run& run : runs) {
      kept.push_back(isKept(run.curve));
      isOpen.push_back(!isClosed_ && (run.curve == kNoCurve || comesFrom(areStray_, run.curve)));
    }
    const size_t first = std::find(isOpen.begin(), isOpen.end(), false) - isOpen.begin();
    if (first == count) return std::vector<bool>(count);  // a gap within a halt
    for (size_t i = first, next; i < first + count; i = next) {
      for (next = i + 1; isOpen[next % count];) ++next;
      const bool before = kept[i % count], after = kept[next % count];
      bool goesOn = before || after;
      for (size_t n = i + 1; n < next; ++n) {
        const size_t k = (before ? n : next + i - n) % count;
        if (before != after)
          goesOn = goesOn && (comesFrom(areHalts_, runs[k].curve) ? !isPastEnd(runs[k]) : kept[k]);
        kept[k] = goesOn;
      }
    }
    return kept;
  }

  void addOutlines(const QvRing& ring, std::vector<std::pair<uint32_t, QvBulgePath>>& found) const {
    std::vector<Run> runs = runsOf(ring);
    std::vector<bool> keeps = areKept(runs);
    const size_t kept = std::count(keeps.begin(), keeps.end(), true);
    const bool isWhole = kept == runs.size() || isClosed_;
    if (isClosed_ ? surroundings_.encloses(ring.front().point) != isInwards_ : kept == 0) return;
    // Begins with the earliest curve, or after a part that isn't kept.
    size_t first = 0;
    for (size_t i = 0; i < runs.size(); ++i) {
      if (runs[i].curve < runs[first].curve) first = i;
    }
    // Where two lines lie on each other, they take turns.
    for (size_t turns = runs.size() / 2; turns > 1; --turns) {
      const size_t before = (first + runs.size() - 2) % runs.size(), between = (before + 1) % runs.size();
      if (runs[before].curve != runs[first].curve || runs[between].curve == kNoCurve) break;
      KyGePoint2d points[2];
      if (curveOf(runs[first].curve).crossExtended(curveOf(runs[between].curve), points) > 0) break;
      first = before;
    }
    if (!isWhole) {
      while (keeps[(first + runs.size() - 1) % runs.size()]) first = (first + runs.size() - 1) % runs.size();
    }
    std::rotate(runs.begin(), runs.begin() + first, runs.end());
    std::rotate(keeps.begin(), keeps.begin() + first, keeps.end());

    std::vector<QvBulgeSegment> curves;
    for (const Run& run : runs)
      curves.push_back(run.curve == kNoCurve ? QvBulgeSegment{run.start, run.end} : curveOf(run.curve));
    std::vector<KyGePoint2d> joints;  // after each run
    for (size_t i = 0; i < runs.size(); ++i)
      joints.push_back(jointOf(curves[i], runs[i].curve, curves[(i + 1) % runs.size()],
                               runs[(i + 1) % runs.size()].curve, runs[i].end));

    QvBulgePath outline;
    uint32_t earliest = kNoCurve;
    const auto finish = [&] {
      if (!outline.empty()) found.push_back({earliest, mergeLinesForOffset(outline, measures_.gap)});
      outline.clear();
      earliest = kNoCurve;
    };
    for (size_t i = 0; i < runs.size(); ++i) {
      if (!isWhole && !keeps[i]) {
        finish();
        continue;
      }
      earliest = std::min(earliest, runs[i].curve);
      appendRun(outline, curves[i], joints[(i + runs.size() - 1) % runs.size()], joints[i], runs[i].length);
    }
    if (isWhole && (outline.empty() || std::abs(areaWithin(outline)) <= measures_.slack * lengthOf(outline)))
      return;
    finish();
  }

  static double lengthOf(const QvBulgePath& path) {
    double length = 0;
    for (const QvBulgeSegment& segment : path) length += segment.length();
    return length;
  }

  // Appends the part of a curve between two of its points.
  static void appendRun(QvBulgePath& outline, const QvBulgeSegment& curve, const KyGePoint2d& start,
                        const KyGePoint2d& end, double length) {
    if (!curve.isArc()) {
      outline.push_back({start, end});
      return;
    }
    // The points tell the angle but for whole turns.
    const double sweep = curve.sweep(), expected = std::copysign(length * std::abs(curve.curvature()), sweep);
    double part = (curve.fractionOf(end) - curve.fractionOf(start)) * sweep;
    part += std::round((expected - part) / kgeTurn) * kgeTurn;
    if (part * sweep <= 0) {
      outline.push_back({start, end});
    } else if (std::abs(part) < kLongestArc) {
      outline.push_back({start, end, std::tan(part / 4)});
    } else {
      const KyGePoint2d middle = curve.pointAt(curve.fractionOf(start) + part / 2 / sweep);
      outline.push_back({start, middle, std::tan(part / 8)});
      outline.push_back({middle, end, std::tan(part / 8)});
    }
  }

  const QvBulgePath& source_;
  const QvOffsetMeasures& measures_;
  Surroundings surroundings_;
  const std::vector<bool>& areHalts_;  // by segments of the source
  const std::vector<bool> areStray_;   // halts too
  const bool isClosed_, isInwards_;
  std::vector<QvBulgePath> paths_;
  uint32_t curveCount_ = 0;  // of all paths
  std::vector<QvOffsetStep> border_;
};

}  // namespace

std::vector<QvBulgePath> offsetOutlines(const QvBulgePath& source, bool isInwards,
                                        const std::vector<QvBulgePath>& loops,
                                        const QvOffsetMeasures& measures) {
  std::vector<bool> areHalts = haltsOf(source, measures.distance);
  const QvBulgePath plain = withHullsOfHalts(source, areHalts);
  const std::vector<QvBulgePath> found = Offset(plain, areHalts, isInwards, measures).outlines(loops);
  const bool hasHalts = std::find(areHalts.begin(), areHalts.end(), true) != areHalts.end();
  if (!found.empty() || !hasHalts) return found;
  // All of the offset lies beside them.
  areHalts.assign(source.size(), false);
  return Offset(source, areHalts, isInwards, measures).outlines(loops);
}
