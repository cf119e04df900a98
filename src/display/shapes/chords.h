#pragma once

#include <cstdint>
#include <vector>

#include "display/frames/extents.h"

// Brings an angle into [0, 2π] by whole turns. 2π itself stays.
double intoFirstTurn(double angle);

// A circular arc, counter-clockwise, as the display keeps it.
struct QvDisplayArc {
  KyGePoint2d center;
  double radius = 0;
  double start = 0, end = 0;  // the start lies in the first turn, the end at most one turn after it

  // The arc between any two angles. An end more than a turn after the start gives the whole circle.
  static QvDisplayArc between(const KyGePoint2d& center, double radius, double start, double end);
  static QvDisplayArc circle(const KyGePoint2d& center, double radius);

  bool isFinite() const { return std::isfinite(center.x + center.y + radius + start + end); }
  bool isCircle() const;
  double length() const { return (end - start) * radius; }
  bool sweeps(double angle) const;
  KyGePoint2d at(double angle) const {
    return center + KyGeVector2d(std::cos(angle), std::sin(angle)) * radius;
  }
  QvRect box() const;
};

// How an arc is cut into chords. Inner vertices stand at whole multiples of the step, so that arcs of one
// circle share them. Some are taken from a table of directions that has whole degrees and six decimals. Each
// way of drawing has a kind of its own, by the fewest chords of an arc, which may make the step smaller, and
// by when it takes the table. They can't be joined: vertices would move by up to a millionth of the radius,
// and with them what lies at a place.
enum class QvChords {
  kPlain,       // at least ten; from the table, unless the step became smaller
  kPatterned,   // at least ten; from the table up to 360 degrees, unless the step became smaller
  kDispersed,   // as few as the step gives; from the table
  kCentreLine,  // at least ten; from the table beyond 360 degrees, unless the step became smaller
};

// Appends the vertices of the chords, both ends included; none for an arc that isn't finite. Answers the step
// that was taken, in degrees.
double appendChords(const QvDisplayArc& arc, double stepDegrees, QvChords kind,
                    std::vector<KyGePoint2d>& points);
