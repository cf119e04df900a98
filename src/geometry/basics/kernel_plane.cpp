/*
 * Builds a plane's frame from four coefficients; the origin takes a, b and c as given, not the
 * normalized normal.
 */
#include "geometry/basics/kernel_plane.h"

#include "geometry/basics/kernel_vectors.h"

KgePlane::KgePlane(double a, double b, double c, double d)
    : origin_(a * d, b * d, c * d), normal_(kgeNormal3d({a, b, c}, KyGe::kNoLength)) {
  if (kgeIsZeroLength3d(normal_, KyGe::kNoLength)) return;
  uAxis_ = kgePerpVector3d(normal_).normal();
  vAxis_ = normal_.crossProduct(uAxis_).normal();
}
