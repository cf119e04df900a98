/*
 * Judges dashes by working out independently what each line of the family should show. The dashes
 * are first sorted by line number, then every line that the boundary spans is cut against all
 * edges, and both lists are joined in the same way before they are compared. The first line that
 * differs ends the check with a message.
 */
#pragma once

#include <gtest/gtest.h>

#include <map>

#include "hatch/plain_hatching.h"

namespace hatching {

// Whether `dashes` are what comes of cutting each line against every edge. Dashes that join count as one. A
// line along an edge isn't looked at, nor a dot on the boundary.
inline testing::AssertionResult areClippedPlainly(const Segments& dashes, const Rings& rings,
                                                  const HatchPatternLine& line, double tolerance) {
  using Stretches = std::vector<std::pair<double, double>>;
  const PlainFamily family(line);
  // Turns the tolerance from a distance into a share of a line number: 1e-9 at a spacing of 0.25
  // becomes 4e-9. The spacing may be negative, hence the absolute value.
  const double aside = tolerance / std::abs(family.spacing());
  std::map<double, Stretches> drawn;
  for (const auto& [start, end] : dashes) {
    const double number = std::round(family.numberOf(start));
    if (std::abs(family.numberOf(start) - number) > aside ||
        std::abs(family.numberOf(end) - number) > aside) {
      return testing::AssertionFailure() << "a dash at " << start.x << ", " << start.y << " lies on no line";
    }
    // A dash may run against the direction of its line, so its ends are put in order.
    const double a = family.placeOf(start, number), b = family.placeOf(end, number);
    drawn[number].emplace_back(std::min(a, b), std::max(a, b));
  }
  const Segments edges = family.turned(segmentsOf(rings));
  const HatchExtents2d around = extentsOfStartPoints(edges);
  // The index alone adds an empty entry, so a line that should have dashes but got none is
  // compared too. Start points suffice for the extents, as the end of each edge is the start of
  // another.
  for (double number = std::floor(around.minX); number <= around.maxX; ++number) drawn[number];

  for (auto& entry : drawn) {
    const double number = entry.first;
    if (std::any_of(edges.begin(), edges.end(), [&](const HatchLineSeg2d& edge) {
          return std::abs(edge.start.x - number) <= aside && std::abs(edge.end.x - number) <= aside;
        })) {
      continue;
    }
    const std::vector<double> crossings = family.crossings(edges, number);
    std::vector<double> onBoundary = crossings;
    // A line that touches a corner without passing through it may have no crossing there, so
    // corners are added as places where a dot doesn't count.
    for (const HatchLineSeg2d& edge : edges) {
      if (std::abs(edge.start.x - number) <= aside)
        onBoundary.push_back(edge.start.y + family.placeOf(line.base, number));
    }
    const auto joined = [&](Stretches stretches) {
      std::sort(stretches.begin(), stretches.end());
      Stretches kept;
      for (const auto& each : stretches) {
        const auto touches = [&](double place) { return std::abs(place - each.first) <= tolerance; };
        const bool isDot = each.second - each.first <= tolerance;
        if (isDot && std::any_of(onBoundary.begin(), onBoundary.end(), touches)) continue;
        // Stretches join where one ends and the next starts, as 0 to 1 and 1 to 2 become 0 to 2.
        // Two equal stretches stay two, so a doubled dash is found.
        if (!isDot && !kept.empty() && touches(kept.back().second)) {
          kept.back().second = each.second;
        } else {
          kept.push_back(each);
        }
      }
      return kept;
    };
    Stretches plain;
    // The places are sorted, so the line is inside between the first and second, outside up to the
    // third, and so on across all rings together.
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
      for (const auto& dash : family.dashesBetween(crossings[i], crossings[i + 1])) plain.push_back(dash);
    }
    const Stretches expected = joined(plain), actual = joined(entry.second);
    // Given both ends of both lists, std::equal also fails when their lengths differ.
    if (!std::equal(expected.begin(), expected.end(), actual.begin(), actual.end(), [&](auto a, auto b) {
          return std::abs(a.first - b.first) <= tolerance && std::abs(a.second - b.second) <= tolerance;
        })) {
      return testing::AssertionFailure() << "line " << number << " is " << testing::PrintToString(actual)
                                         << ", not " << testing::PrintToString(expected);
    }
  }
  return testing::AssertionSuccess();
}

}  // namespace hatching
