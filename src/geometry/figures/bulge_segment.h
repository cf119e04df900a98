#pragma once

#include "geometry/basics/kernel_box.h"

// A step of a polyline: straight, or a circular arc. The bulge is the tangent of a quarter of the included
// angle, positive when the arc runs counter-clockwise:
//
//      start ---------+--------- end
//            .        | height  .         bulge = height / half of the chord
//              ` . _  |  _ . `
//
// Places on it are fractions of its length. Everything is counted from the chord, not from the center: so the
// ends are exact, and flat arcs, whose centers lie far away, lose no digits.
struct QvBulgeSegment {
  KyGePoint2d start, end;
  double bulge = 0;

  bool hasEqualEnds() const {
    return QvT::IsEqual(start.x, end.x, KyGe::kNoLength) && QvT::IsEqual(start.y, end.y, KyGe::kNoLength);
  }
  // Whether the segment is an arc. Between equal ends there is none, whatever the bulge.
  bool isArc() const { return !QvT::IsZero(bulge, KyGe::kNoBulge) && !hasEqualEnds(); }

  // The included angle, with the sign of the bulge; 0 when straight.
  double sweep() const { return isArc() ? 4 * std::atan(bulge) : 0; }
  // One over the radius, with the sign of the bulge; 0 when straight.
  double curvature() const { return isArc() ? 4 / ((1 / bulge + bulge) * start.distanceTo(end)) : 0; }
  double length() const { return isArc() ? sweep() / curvature() : start.distanceTo(end); }
  // The area between the arc and its chord, with the sign of the bulge.
  double areaOverChord() const;
  // The exact box.
  KgeBox2d box() const;

  // The point at a fraction of the length. Beyond 0 and 1 the line or circle goes on.
  KyGePoint2d pointAt(double fraction) const;
  // The unit tangent at a fraction of the length; the zero vector between equal ends.
  KyGeVector2d tangentAt(double fraction) const;
  // The fraction at which the foot of a perpendicular lies on the whole line or circle: on a circle within
  // half a turn of the middle.
  double fractionOf(const KyGePoint2d& point) const;
  // The nearest point between the ends.
  KyGePoint2d closestPointTo(const KyGePoint2d& point) const;

  // The points where the whole lines or circles of two segments cross, and how many there are. None for those
  // that are parallel or the same.
  int crossExtended(const QvBulgeSegment& other, KyGePoint2d points[2]) const;

  // The bulge of a part of the segment, which is given as a fraction of the whole.
  double bulgeOfPart(double part) const {
    return part == 1 || bulge == 0 ? bulge : std::tan(sweep() * part / 4);
  }
};
