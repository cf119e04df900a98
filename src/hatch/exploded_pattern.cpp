/*
 * Cuts pattern lines into segments by working in a frame where each line of a family has one fixed
 * x. The entry point lists the families, and a generator takes them one by one: it lays the lines
 * across the box, collects where the boundary crosses them, pairs the crossings, takes the text
 * boxes out and writes what is left, dashed or whole. That order matters, since the pieces close
 * the loops only together and text boxes are cut from finished pairs. All families share one
 * budget and one segment list, so an early family can leave nothing for later ones.
 */
#include "hatch/exploded_pattern.h"

#include <numbers>

#include "geometry/basics/tolerances.h"
#include "hatch/line_family.h"

using namespace QvCodeHatch;

namespace {

constexpr size_t kMostDashes = 100, kMostSegments = 80001;
// A family that is wider than the second number of spacings is thinned out to the first number of lines.
constexpr double kMostLines = 50000, kMostSpacings = 60000;
// A dashed family that repeats within less than this is refused as a whole, not drawn solid
// instead.
constexpr double kShortestPeriod = 1e-9;

// Takes the segments, and brings them to their place.
struct CHpFillLineVector {
  std::vector<HatchLineSeg2d>& segments;
  const KyGeMatrix3d* transform;
  double elevation;

  // Adds a segment. False when there are too many.
  bool add(const HatchPoint2d& start, const HatchPoint2d& end) {
    // The limit is noticed only when one segment more is offered, so a pattern that fills the list
    // exactly still counts as complete.
    if (segments.size() >= kMostSegments) return false;
    segments.push_back({placed(start), placed(end)});
    return true;
  }
  HatchPoint2d placed(const HatchPoint2d& point) const {
    if (!transform) return point;
    const KyGePoint3d moved = *transform * KyGePoint3d(point.x, point.y, elevation);
    return {moved.x, moved.y};
  }
};

// One line of a family, in the family's frame.
struct CHpInstance {
  double x = 0;
  std::vector<double> crossings;  // once they are paired, inside from each even one to the next
  std::vector<double> holes;      // the same of the text box that is being left out

  // Where the line is crossed between two points of a boundary. A point on the line counts as lying before
  // it, so a boundary that passes through is met once.
  bool findCrossing(const HatchPoint2d& a, const HatchPoint2d& b, double& y) const {
    // With the line at x = 2, a boundary through x = 1, 2, 3 is met only on its second span. One
    // through 3, 2, 3 is met twice at the same y, and one through 1, 2, 1 not at all, so the count
    // stays even. Spans along the line are skipped too, which keeps the divisor below from being
    // zero.
    if ((a.x > x) == (b.x > x)) return false;
    y = a.y + (b.y - a.y) * ((x - a.x) / (b.x - a.x));
    return true;
  }

  void pairCrossings() {
    std::sort(crossings.begin(), crossings.end());
    // An odd count cannot be paired. Dropping the middle crossing keeps the outermost two: of 1, 4
    // and 9, the pair 1 to 9 remains.
    if (crossings.size() % 2 == 1) crossings.erase(crossings.begin() + crossings.size() / 2);
  }

  void leaveOutHoles() {
    std::sort(holes.begin(), holes.end());
    for (size_t i = 0; i + 1 < holes.size(); i += 2) {
      if (holes[i] < holes[i + 1]) leaveOut(holes[i], holes[i + 1]);
    }
    // The next text box collects into the same list, and its crossings must not be paired with
    // these.
    holes.clear();
  }

 private:
  // Takes a range out of the paired crossings. An odd number of crossings up to an end means that
  // this end lies inside, and there a new crossing is needed. Taking 3 to 7 out of {0, 4, 6, 10}
  // erases 4 and 6 and inserts both ends, which gives {0, 3, 7, 10}. The number of crossings stays
  // even, as `emit` requires.
  void leaveOut(double from, double to) {
    const auto first = std::upper_bound(crossings.begin(), crossings.end(), from);
    const auto last = std::upper_bound(first, crossings.end(), to);
    // Must be worked out before the erase, which makes both iterators invalid.
    const bool startsInside = (first - crossings.begin()) % 2 == 1,
               endsInside = (last - crossings.begin()) % 2 == 1;
    auto at = crossings.erase(first, last);
    if (endsInside) at = crossings.insert(at, to);
    if (startsInside) crossings.insert(at, from);
  }
};

// Makes one family after the other.
class CHpCreate {
 public:
  CHpCreate(const std::vector<HatchPolyline>& pieces, const std::vector<HatchPolyline>& textBoxes,
            const HatchExtents2d& box, const CHpFillLineVector& sink, HatchExplodeLimits& limits)
      : pieces_(usable(pieces)), textBoxes_(usable(textBoxes)), box_(box), sink_(sink), limits_(limits) {}

  // Makes the segments of a family. False when they aren't there to its end.
  bool generate(const HatchPatternLine& line) {
    const LineFamily family(line, LineFamily::kWithTheOffset);
    const bool isDashed = line.dashes.size() > 1;
    if (!family.hasLines() || isOver()) return false;
    if (isDashed && (family.period() < kShortestPeriod || family.marksPerPeriod() == 0)) return false;
    if (!layLines(family)) return false;
    for (const HatchPolyline* piece : pieces_) {
      if (!cross(*piece, family, &CHpInstance::crossings)) return false;
    }
    for (CHpInstance& instance : lines_) instance.pairCrossings();
    if (!leaveOutTextBoxes(family)) return false;
    return std::all_of(lines_.begin(), lines_.end(),
                       [&](const CHpInstance& instance) { return emit(family, instance, isDashed); });
  }

 private:
  using Polylines = std::vector<const HatchPolyline*>;

  // Drops a polyline whole if it is empty or has one unusable point. The result points into the
  // caller's vectors, so these have to outlive the generator.
  static Polylines usable(const std::vector<HatchPolyline>& polylines) {
    const auto isUsable = [](const KyGePoint2d& p) { return HatchPoint2d{p.x, p.y}.isUsable(); };
    Polylines kept;
    for (const HatchPolyline& points : polylines) {
      if (!points.empty() && std::all_of(points.begin(), points.end(), isUsable)) kept.push_back(&points);
    }
    return kept;
  }

  // Once the segments are full or the budget is spent, the remaining families are given up before
  // any line is laid.
  bool isOver() const { return isFull_ || limits_.budget.isSpent(); }
  bool spendSteps(size_t count) { return limits_.budget.steps.spend(static_cast<double>(count)); }

  bool layLines(const LineFamily& family) {
    HatchExtents2d turned;
    for (const double x : {box_.minX, box_.maxX}) {
      for (const double y : {box_.minY, box_.maxY}) turned.add(family.toFrame({x, y}));
    }
    const double base = family.nearLine(), spacing = family.spacing();
    // Lines are numbered from the one at `base`. Rounding up at the left and down at the right
    // keeps only numbers whose lines lie within the turned box.
    const double first = std::ceil((turned.minX - base) / spacing);
    const double all = std::floor((turned.maxX - base) / spacing) - first + 1;
    if (!(all >= 1)) return false;
    // With a spacing of 1 and a width of 120,000 there may be 120,001 lines, so every third is
    // kept, which makes 40,001. A family below the limit of spacings isn't thinned, but it ends
    // after 50,001 lines.
    const double every = turned.width() > kMostSpacings * spacing ? std::ceil(all / kMostLines) : 1;
    const double count = std::min(std::ceil(all / every), kMostLines + 1);
    limits_.isCutShort |= count < all;

    step_ = every * spacing;
    lines_.resize(static_cast<size_t>(count));
    for (size_t i = 0; i < lines_.size(); ++i) {
      lines_[i].x = base + (first + static_cast<double>(i) * every) * spacing;
      lines_[i].crossings.clear();
    }
    return spendSteps(lines_.size());
  }

  // The lines between two abscissae, and one more on either side in case of rounding.
  std::span<CHpInstance> linesBetween(double from, double to) {
    const auto indexOf = [&](double x, double more) {
      // For lines at 0, 1, 2 and so on, a span from 1.5 to 3.2 gives the indices 1 up to, but not
      // including, 5. The clamp has to come before the cast, because a negative number has no
      // valid `size_t`.
      const double index = std::floor((x - lines_[0].x) / step_) + more;
      return static_cast<size_t>(std::clamp(index, 0.0, static_cast<double>(lines_.size())));
    };
    const size_t first = indexOf(std::min(from, to), 0);
    return std::span(lines_).subspan(first, indexOf(std::max(from, to), 2) - first);
  }

  // Adds where the lines meet a polyline.
  bool cross(const HatchPolyline& points, const LineFamily& family,
             std::vector<double> CHpInstance::*crossings) {
    turn(points, family);
    for (size_t i = 1; i < turned_.size(); ++i) {
      const std::span<CHpInstance> lines = linesBetween(turned_[i - 1].x, turned_[i].x);
      // Each span costs at least one step, even if it meets no line, so a boundary of many tiny
      // spans uses up the budget too.
      if (!spendSteps(std::max<size_t>(lines.size(), 2) - 1)) return false;
      for (CHpInstance& line : lines) {
        if (double y; line.findCrossing(turned_[i - 1], turned_[i], y)) (line.*crossings).push_back(y);
      }
    }
    return true;
  }

  // Text boxes are taken out one after the other, each with its own even-odd pairs. Collected
  // together, two overlapping boxes would cancel out where they overlap.
  bool leaveOutTextBoxes(const LineFamily& family) {
    for (const HatchPolyline* textBox : textBoxes_) {
      if (!cross(*textBox, family, &CHpInstance::holes)) return false;
      // `cross` has left the points of this text box in `turned_`. They can't be empty, since
      // `usable` drops empty polylines.
      const auto [first, last] = std::ranges::minmax(turned_, {}, &HatchPoint2d::x);
      for (CHpInstance& line : linesBetween(first.x, last.x)) {
        const size_t holes = line.holes.size() / 2;
        if (!limits_.budget.visits.spend(static_cast<double>(holes * line.crossings.size()))) return false;
        line.leaveOutHoles();
      }
    }
    return true;
  }

  void turn(const HatchPolyline& points, const LineFamily& family) {
    turned_.clear();
    for (const KyGePoint2d& point : points) turned_.push_back(family.toFrame({point.x, point.y}));
  }

  // Writes the inside stretches of one line. False ends the family, either because the segments
  // are full or because laying the dashes was stopped.
  bool emit(const LineFamily& family, const CHpInstance& line, bool isDashed) {
    const auto take = [&](double from, double to) {
      isFull_ = !sink_.add(family.fromFrame(line.x, from), family.fromFrame(line.x, to));
      limits_.isCutShort |= isFull_;
      return !isFull_;
    };
    for (size_t pair = 0; pair < line.crossings.size(); pair += 2) {
      const double from = line.crossings[pair], to = line.crossings[pair + 1];
      if (to - from <= KyGe::kNoLength) continue;  // the line only touches a corner
      if (!(isDashed ? family.layDashes(line.x, from, to, KyGe::kNoLength, limits_.budget, take)
                     : take(from, to))) {
        return false;
      }
    }
    return true;
  }

  const Polylines pieces_, textBoxes_;
  const HatchExtents2d box_;
  CHpFillLineVector sink_;
  HatchExplodeLimits& limits_;
  bool isFull_ = false;

  std::vector<CHpInstance> lines_;
  double step_ = 1;
  std::vector<HatchPoint2d> turned_;
};

}  // namespace

bool generateHatchPatternLines(const std::vector<KyDbHatchTessLoop>& loops,
                               const std::vector<HatchPolyline>& pieces,
                               const std::vector<HatchPolyline>& textBoxes, double x1, double y1, double x2,
                               double y2, const std::vector<KyDbHatchPatternLine>& definitions,
                               std::vector<HatchLineSeg2d>& segments, const KyGeMatrix3d* transform,
                               bool cross, double elevation, HatchExplodeLimits* limits) {
  if (loops.empty() || QvT::IsEqual(x1, x2, KyGe::kNoLength) || QvT::IsEqual(y1, y2, KyGe::kNoLength))
    return false;
  // Unusable corners also return before `clear`, so the caller's segments stay as they were.
  if (!HatchPoint2d{x1, y1}.isUsable() || !HatchPoint2d{x2, y2}.isUsable()) return false;
  segments.clear();
  HatchExplodeLimits standard;
  if (!limits) limits = &standard;
  CHpCreate generator(pieces, textBoxes, {x1, y1, x2, y2}, {segments, transform, elevation}, *limits);

  std::vector<HatchPatternLine> pattern;
  for (const KyDbHatchPatternLine& definition : definitions) {
    HatchPatternLine line = definition;
    limits->isCutShort |= line.dashes.size() > kMostDashes;
    line.dashes.resize(std::min(line.dashes.size(), kMostDashes));
    pattern.push_back(line);
    if (!cross) continue;
    line.angle += std::numbers::pi / 2;
    // A quarter turn counter-clockwise, to match the angle: an offset of (0, 1) becomes (-1, 0).
    line.offset = {-line.offset.y, line.offset.x};
    pattern.push_back(line);
  }
  beginNear({(x1 + x2) / 2, (y1 + y2) / 2}, pattern);
  bool isAnyWhole = false;
  // `|=` doesn't short-circuit, so later families are made even after one was whole. A thinned
  // family counts as whole too; only `isCutShort` tells.
  for (const HatchPatternLine& line : pattern) isAnyWhole |= generator.generate(line);
  return isAnyWhole;
}
