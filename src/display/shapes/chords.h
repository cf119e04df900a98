#pragma once

#include <cstdint>
#include <vector>

#include "display/frames/extents.h"

// By whole turns into [0, 2π]. A full turn stays one.
double intoFirstTurn(double angle);

// A circular arc, counter-clockwise, as the display keeps it.
struct QvDisplayArc {
  KyGePoint2d center;
  double radius = 0;
  double start = 0, end = 0;  // the start lies in the first turn, the end at most one turn behind it

  // From any angles; an end more than a turn behind the start gives the whole circle.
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

// Chords end on whole multiples of their step, so that arcs of one circle share vertices. At whole degrees
// those come from tables with six decimals; the kinds differ in where.
enum class QvChords {
  kPlain,       // ten at least; tables unless that made the step smaller
  kPatterned,   // the same, in the first turn only
  kDispersed,   // as few as the step gives; always tables
  kCentreLine,  // ten at least; tables in the second turn only
};

// Appends the vertices, both ends included; none for an arc that isn't finite. Answers the step that was
// taken, in degrees.
double appendChords(const QvDisplayArc& arc, double stepDegrees, QvChords kind,
                    std::vector<KyGePoint2d>& points);
