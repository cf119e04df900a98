#include "curvekernel/polylines/winding_outlines.h"

#include <random>

#include "geometry/figures/curve_boxes.h"

// Where two paths cross, the winding numbers around are these, if w is that on the left of the one that comes
// from below:
//
//            w - 1 | w - 2               w + 1 | w
//          <-------+--------           --------+------->
//               w  | w - 1                  w  | w - 1
//
// So a walk along each path tells the numbers on its left. An outline has the number `least` there, and goes
// over to the other path at each crossing.

namespace {

// A crossing as one of its two paths meets it. The numbers of the two are 2n, where the other path comes from
// the right, and 2n + 1.
struct Passage {
  int32_t step;
  uint32_t number;
  double along;  // as a fraction of the step
};

class Crossings {
 public:
  Crossings(const std::vector<QvRing>& paths, double shake, uint32_t seed) {
    std::minstd_rand random(seed);
    const auto noise = [&] { return shake * (2.0 * random() / std::minstd_rand::max() - 1); };
    size_t count = 0;
    for (const QvRing& path : paths) count += path.size() + 1;
    corners_.reserve(count);
    std::vector<KgeBox2d> boxes;
    boxes.reserve(count * 4 / 3 + 16);  // the tree adds its upper levels
    for (const QvRing& path : paths) {
      starts_.push_back(corners_.size());
      for (const auto& [point, curve] : path)
        corners_.push_back({{point.x + noise(), point.y + noise()}, curve});
      corners_.push_back(corners_[starts_.back()]);
      for (size_t i = starts_.back(); i + 1 < corners_.size(); ++i) {
        KgeBox2d& box = boxes.emplace_back();
        box.add(corners_[i].point);
        box.add(corners_[i + 1].point);
      }
      boxes.emplace_back();  // no step leads from one path to the next
    }
    starts_.push_back(corners_.size());
    boxes_ = {std::move(boxes), QvCurveBoxes::kChain};
    boxes_.visitOverlappingPairs(boxes_, [this](int32_t i, int32_t k) { cross(i, k); });
    std::sort(passages_.begin(), passages_.end(), [](const Passage& a, const Passage& b) {
      return a.step != b.step ? a.step < b.step : a.along < b.along;
    });
    places_.resize(passages_.size());
    for (size_t i = 0; i < passages_.size(); ++i) places_[passages_[i].number] = i;
  }

  // False when rounding has made the crossings contradict each other.
  bool findOutlines(int least, std::vector<QvRing>& outlines) {
    std::vector<int32_t> windings(passages_.size());  // after each passage
    uint32_t first = 0;
    for (size_t path = 0; path + 1 < starts_.size(); ++path) {
      const int32_t start = starts_[path], end = starts_[path + 1];
      uint32_t last = first;
      while (last < passages_.size() && passages_[last].step < end) ++last;
      const int32_t atStart = windingAtStart(start, end, first, last);
      int32_t winding = atStart;
      for (uint32_t i = first; i < last; ++i) windings[i] = winding += changeAt(i);
      if (winding != atStart) return false;
      if (first == last && winding == least)
        outlines.emplace_back(corners_.begin() + start, corners_.begin() + end - 1);
      ranges_.push_back({first, last});
      first = last;
    }
    constexpr int32_t kTaken = INT32_MIN;
    for (uint32_t start = 0; start < passages_.size(); ++start) {
      if (windings[start] != least) continue;
      QvRing& outline = outlines.emplace_back();
      uint32_t at = start;
      do {
        if (windings[at] != least) return false;
        windings[at] = kTaken;
        at = places_[passages_[appendPart(at, outline)].number ^ 1];
      } while (at != start);
    }
    return true;
  }

 private:
  struct Range {
    uint32_t first, last;
  };

  double areaOver(int32_t step, const KyGePoint2d& point) const {
    const KyGePoint2d& start = corners_[step].point;
    return (corners_[step + 1].point - start).crossProduct(point - start);
  }

  void cross(int32_t i, int32_t k) {
    const KyGePoint2d &a = corners_[i].point, &b = corners_[i + 1].point, &c = corners_[k].point,
                      &d = corners_[k + 1].point;
    const double ofC = areaOver(i, c), ofD = areaOver(i, d);
    if ((ofC > 0) == (ofD > 0)) return;
    const double ofA = areaOver(k, a), ofB = areaOver(k, b);
    if ((ofA > 0) == (ofB > 0)) return;
    const auto isSame = [](const KyGePoint2d& p, const KyGePoint2d& q) { return p.x == q.x && p.y == q.y; };
    if (isSame(b, c) || isSame(a, d)) return;  // neighbours
    const uint32_t number = passages_.size();
    const bool isFromLeft = ofC > 0;
    passages_.push_back({i, number + isFromLeft, ofA / (ofA - ofB)});
    passages_.push_back({k, number + !isFromLeft, ofC / (ofC - ofD)});
  }

  int32_t changeAt(uint32_t passage) const { return passages_[passage].number % 2 ? 1 : -1; }

  // The winding number on the left of the start of a path, whose corners and passages are given. It is found
  // at the steepest place between two of them, where a ray to the left keeps clear of all corners.
  int32_t windingAtStart(int32_t start, int32_t end, uint32_t first, uint32_t last) const {
    double highest = -1, along = 0;
    int32_t steepest = start, change = 0, changeBefore = 0;
    for (int32_t step = start; step + 1 < end; ++step) {
      const double height = std::abs(corners_[step + 1].point.y - corners_[step].point.y);
      bool isCrossed = true;
      for (double from = 0, to = 0; isCrossed; from = to) {
        isCrossed = first < last && passages_[first].step == step;
        to = isCrossed ? passages_[first].along : 1;
        if (height * (to - from) > highest) {
          highest = height * (to - from);
          along = (from + to) / 2;
          steepest = step;
          changeBefore = change;
        }
        if (isCrossed) change += changeAt(first++);
      }
    }
    return windingLeftOf(steepest, along) - changeBefore;
  }

  // How often the paths run around the place just to the left of one on a step.
  int32_t windingLeftOf(int32_t step, double along) const {
    const KyGePoint2d &from = corners_[step].point, &to = corners_[step + 1].point,
                      at = from + (to - from) * along;
    KgeBox2d ray;
    ray.min = {-INFINITY, at.y};
    ray.max = at;
    int32_t winding = from.y < to.y ? 0 : 1;
    boxes_.visitOverlapping(ray, [&](int32_t other) {
      const KyGePoint2d &a = corners_[other].point, &b = corners_[other + 1].point;
      const bool isUp = a.y < b.y;
      if (other != step && (a.y <= at.y) != (b.y <= at.y) && (areaOver(other, at) < 0) == isUp)
        winding += isUp ? -1 : 1;
    });
    return winding;
  }

  // Appends what lies between a passage and the next one of its path, which it answers.
  uint32_t appendPart(uint32_t at, QvRing& outline) const {
    const Passage& from = passages_[at];
    const auto path = std::upper_bound(starts_.begin(), starts_.end(), from.step) - starts_.begin() - 1;
    const KyGePoint2d& start = corners_[from.step].point;
    outline.push_back(
        {start + (corners_[from.step + 1].point - start) * from.along, corners_[from.step].curve});
    const bool wraps = at + 1 == ranges_[path].last;
    const uint32_t next = wraps ? ranges_[path].first : at + 1;
    const auto corner = [this](int32_t index) { return corners_.begin() + index; };
    if (wraps) {
      outline.insert(outline.end(), corner(from.step + 1), corner(starts_[path + 1] - 1));
      outline.insert(outline.end(), corner(starts_[path]), corner(passages_[next].step + 1));
    } else {
      outline.insert(outline.end(), corner(from.step + 1), corner(passages_[next].step + 1));
    }
    return next;
  }

  // All paths one after the other, each with its first corner once more at its end.
  std::vector<QvRingCorner> corners_;
  std::vector<int32_t> starts_;  // of the paths, and the end of the last one
  QvCurveBoxes boxes_;
  std::vector<Passage> passages_;  // in the order of the paths
  std::vector<uint32_t> places_;   // of the passages by their numbers
  std::vector<Range> ranges_;      // of each path's passages
};

}  // namespace

std::vector<QvRing> outlinesByWinding(const std::vector<QvRing>& paths, int least, double shake) {
  constexpr uint32_t kMostTries = 10;
  for (uint32_t seed = 1; seed <= kMostTries; ++seed) {
    std::vector<QvRing> outlines;
    if (Crossings(paths, seed * shake, seed).findOutlines(least, outlines)) return outlines;
  }
  return {};
}
