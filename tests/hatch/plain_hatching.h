/*
 * Supplies test boundaries, evaluators loaded with them, and a slow but simple account of a line
 * family to hold results against. Rings leave out the closing point, and segmentsOf adds the edge
 * from last to first. PlainFamily gives a point a line number and a place along that line; edges
 * must go through turned before crossings can cut them, and dashesBetween then lays the dash list
 * between two crossings.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "hatch/dashed_evaluator.h"
#include "hatch/fill_evaluator.h"

// Boundaries for tests and benches, and what the simplest means say about them.
namespace hatching {

using namespace QvCodeHatch;
using Ring = std::vector<HatchPoint2d>;
using Rings = std::vector<Ring>;
using Segments = std::vector<HatchLineSeg2d>;

constexpr double kPi = std::numbers::pi;

inline Ring box(double x1, double y1, double x2, double y2) {
  return {{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}};
}

// The angle runs from 0 counter-clockwise and stops one step short of a full turn, so the first
// point isn't repeated. A constant radius gives a regular polygon.
template <class Radius>
Ring star(HatchPoint2d center, int count, Radius radiusAt) {
  Ring ring;
  for (int i = 0; i < count; ++i) {
    const double angle = 2 * kPi * i / count, radius = radiusAt(angle);
    ring.push_back({center.x + radius * std::cos(angle), center.y + radius * std::sin(angle)});
  }
  return ring;
}

// Edges may cross, and rounded points may coincide. Rounding comes after the draw, so isWhole
// doesn't change how far the generator advances.
inline Ring scattered(std::mt19937& random, int count, double size, bool isWhole) {
  std::uniform_real_distribution<double> within(0, size);
  Ring ring(count);
  for (HatchPoint2d& point : ring) {
    point = {within(random), within(random)};
    if (isWhole) point = {std::round(point.x), std::round(point.y)};
  }
  return ring;
}

// Yields one segment for each point, which patternOf relies on. A ring of one point gives a
// segment of no length, an empty ring none.
inline Segments segmentsOf(const Rings& rings) {
  Segments segments;
  for (const Ring& ring : rings) {
    for (size_t i = 0; i < ring.size(); ++i) segments.push_back({ring[i], ring[(i + 1) % ring.size()]});
  }
  return segments;
}

inline double lengthOf(const HatchLineSeg2d& s) {
  return std::hypot(s.end.x - s.start.x, s.end.y - s.start.y);
}
inline double lengthOf(const Segments& segments) {
  double length = 0;
  for (const HatchLineSeg2d& segment : segments) length += lengthOf(segment);
  return length;
}

// Twice the area of the triangle, positive when it runs counter-clockwise.
template <class A, class B>
double turnOf(const A& a, const A& b, const B& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Adds signed triangles that fan out from the first point, so dents cancel out. A box of 2 by 1
// gives 2 + 2, halved to 2; fewer than three points give 0.
inline double areaOf(const Ring& ring) {
  double twice = 0;
  for (size_t i = 2; i < ring.size(); ++i) twice += turnOf(ring[0], ring[i - 1], ring[i]);
  return std::abs(twice) / 2;
}

inline HatchEvaluator fillOf(const Rings& rings, const std::vector<int>& flags = {}) {
  HatchEvaluator evaluator;
  // Flags may be fewer than the rings; loops beyond them get 0.
  for (size_t i = 0; i < rings.size(); ++i) {
    evaluator.addLoop({rings[i], {}, static_cast<uint32_t>(i < flags.size() ? flags[i] : 0)});
  }
  return evaluator;
}

inline DashedHatchEvaluator patternOf(const Rings& rings, std::vector<HatchPatternLine> pattern,
                                      std::vector<int> flags = {}) {
  std::vector<int> loops;
  // Each segment needs the index of its loop: rings of 4 and 3 points give 0, 0, 0, 0, 1, 1, 1.
  for (size_t i = 0; i < rings.size(); ++i) loops.resize(loops.size() + rings[i].size(), static_cast<int>(i));
  flags.resize(rings.size());
  DashedHatchEvaluator evaluator;
  evaluator.setSegments(segmentsOf(rings));
  evaluator.setLoopIndices(std::move(loops));
  evaluator.setLoopTypes(std::move(flags));
  evaluator.setPattern(std::move(pattern));
  return evaluator;
}

struct DashList : DashTaker {
  HatchPoint2d origin;
  Segments dashes;

  // Dashes arrive relative to the latest origin, which is added back as each is taken. A later
  // origin doesn't move those already stored.
  void setOrigin(const HatchPoint2d& point) override { origin = point; }
  bool takeDash(const HatchPoint2d& start, const HatchPoint2d& end) override {
    dashes.push_back({{start.x + origin.x, start.y + origin.y}, {end.x + origin.x, end.y + origin.y}});
    return true;
  }
};

// The lines of a family by their numbers, with places along them counted from each line's own origin.
class PlainFamily {
 public:
  explicit PlainFamily(const HatchPatternLine& line)
      : line_(line), along_{std::cos(line.angle), std::sin(line.angle)} {}

  // The part of the offset across the lines, negative when it points to the right of their
  // direction. It is zero for an offset along the lines, and numberOf can't be used then.
  double spacing() const { return along_.x * line_.offset.y - along_.y * line_.offset.x; }
  // A point between two lines gets a fraction: with base (0, 0.5) and offset (0, 1) at angle 0, y
  // = 2 is 1.5.
  double numberOf(const HatchPoint2d& p) const {
    return (along_.x * (p.y - line_.base.y) - along_.y * (p.x - line_.base.x)) / spacing();
  }
  double placeOf(const HatchPoint2d& p, double number) const {
    return along_.x * (p.x - line_.base.x - number * line_.offset.x) +
           along_.y * (p.y - line_.base.y - number * line_.offset.y);
  }

  // Sorted. `edges` have the numbers of their ends in place of x, and their places on line 0 in place of y.
  std::vector<double> crossings(const Segments& edges, double number) const {
    std::vector<double> places;
    const double shift = placeOf(line_.base, number);
    for (const auto& [a, b] : edges) {
      // An end exactly on the line counts as below it. A corner that passes through thus gives one
      // crossing and one that touches gives none or two, which keeps the count even. The test also
      // rules out a division by zero.
      if ((a.x > number) != (b.x > number))
        places.push_back(shift + a.y + (b.y - a.y) * (number - a.x) / (b.x - a.x));
    }
    std::sort(places.begin(), places.end());
    return places;
  }
  Segments turned(Segments edges) const {
    for (auto& [a, b] : edges) {
      a = {numberOf(a), placeOf(a, 0)};
      b = {numberOf(b), placeOf(b, 0)};
    }
    return edges;
  }

  // Pairs of places; a dot has both the same.
  std::vector<std::pair<double, double>> dashesBetween(double from, double to) const {
    if (line_.dashes.empty()) return {{from, to}};
    double period = 0;
    for (const double dash : line_.dashes) period += std::abs(dash);
    std::vector<std::pair<double, double>> dashes;
    // Starts at the last whole period at or before from, also for negative places. With 0.5, -0.25
    // between 1 and 2 it starts at 0.75 and gives 1 to 1.25 and 1.5 to 2.
    for (double place = std::floor(from / period) * period; place <= to;) {
      for (const double dash : line_.dashes) {
        if (dash >= 0 && place + dash >= from && place <= to) {
          dashes.emplace_back(std::max(place, from), std::min(place + dash, to));
        }
        place += std::abs(dash);
      }
    }
    return dashes;
  }

 private:
  HatchPatternLine line_;
  HatchPoint2d along_;
};

}  // namespace hatching
