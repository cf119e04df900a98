#pragma once

#include "geometry/basics/kernel_box.h"

// A step of a polyline: straight, or a circular arc. The bulge is the tangent of a quarter of the included
// angle, positive when the arc runs counter-clockwise. Places on it are fractions of its length.
//
// Everything is counted from the chord, not from the center: so the ends are exact, and flat arcs, whose
// centers lie far away, lose no digits.
struct QvBulgeSegment {
  KyGePoint2d start, end;
  double bulge = 0;

  bool hasEqualEnds() const {
    return QvT::IsEqual(start.x, end.x, 1e-10) && QvT::IsEqual(start.y, end.y, 1e-10);
  }
  // Between equal ends there is none, whatever the bulge.
  bool isArc() const { return !QvT::IsZero(bulge, 1e-10) && !hasEqualEnds(); }

  // The included angle, with the sign of the bulge; 0 when straight.
  double sweep() const { return isArc() ? 4 * std::atan(bulge) : 0; }
  // One over the radius, with the sign of the bulge; 0 when straight.
  double curvature() const { return isArc() ? 4 / ((1 / bulge + bulge) * start.distanceTo(end)) : 0; }
  double length() const { return isArc() ? sweep() / curvature() : start.distanceTo(end); }
  // Between the arc and its chord, with the sign of the bulge.
  double areaOverChord() const;
  // Exact.
  KgeBox2d box() const;

  // Beyond 0 and 1 the line or circle goes on.
  KyGePoint2d pointAt(double fraction) const;
  // Of unit length; the zero vector between equal ends.
  KyGeVector2d tangentAt(double fraction) const;
  // Of the foot of the perpendicular on the whole line or circle: on a circle within half a turn of the
  // middle.
  double fractionOf(const KyGePoint2d& point) const;
  // Not beyond the ends.
  KyGePoint2d closestPointTo(const KyGePoint2d& point) const;

  // Where the whole lines or circles cross: how many points. None for those that are parallel or the same.
  int crossExtended(const QvBulgeSegment& other, KyGePoint2d points[2]) const;

  // The bulge of a part that is so much of the whole.
  double bulgeOfPart(double part) const {
    return part == 1 || bulge == 0 ? bulge : std::tan(sweep() * part / 4);
  }
};
