#pragma once

#include <cfloat>

#include "curvekernel/basics/transform.h"
#include "geometry/figures/segments.h"

// A box along the axes. It begins empty.
struct QvBaseGeoExtents {
  double xmin = DBL_MAX, xmax = -DBL_MAX, ymin = DBL_MAX, ymax = -DBL_MAX, zmin = DBL_MAX, zmax = -DBL_MAX;

  void reset() { *this = {}; }
  void add(const KyGePoint3d& p) { add(QvBaseGeoExtents{p.x, p.x, p.y, p.y, p.z, p.z}); }
  void add(const QvBaseGeoExtents& other);
  void addPoint(const KyGePoint3d& p, const QvBaseGeoTransform* transform) {
    add(qvBaseTransformed(transform, p));
  }
  // Moves all six sides outwards.
  void grow(double margin);

  // Whether a point lies inside. The border is outside.
  bool contains(const KyGePoint3d& p, bool is2d) const;
  // Whether the boxes share a point, or are no more than 1e-6 apart.
  bool overlaps(const QvBaseGeoExtents& other, bool is2d) const;
};

enum QvRectPlace : int { kOutsideRect, kInsideRect, kOnRectEdge, kAtRectCorner };
// The rectangle's edges run from `corners[1]` to the other two.
QvRectPlace qvBaseClassifyPointInRect(const KyGePoint3d& p, const KyGePoint3d corners[3], double tol);

struct QvBaseGeoTol {
  double equalTol = 1e-10;
  double& intersectTol = intersectionTolerance;

  bool isEqual(double a, double b) const { return QvT::IsEqual(a, b, equalTol); }
};
// The tolerances of the whole process.
QvBaseGeoTol& qvBaseGetTol();
