#pragma once

#include "geometry/nurbs_arrays.h"

// Points and derivatives of one NURBS at many parameters. Remembers the knot span of the last one, so that
// going along the curve needs no search. Outside the knots the first or last span goes on. The curve must
// have control points and outlive this object.
class KgeNurbsEvaluator {
 public:
  explicit KgeNurbsEvaluator(const KgeNurbsView& curve);

  KyGePoint3d pointAt(double param);
  // Entry 0 becomes the point, entry k the derivative of order k.
  void derivativesAt(double param, std::span<KyGeVector3d> out);

 private:
  int32_t findSpan(double param);

  KgeNurbsView curve_;
  int32_t degree_;
  int32_t span_;
};

struct KgeKnotSpan {
  int32_t index;         // of the last knot that isn't beyond the parameter
  int32_t multiplicity;  // how many knots equal the parameter
};
// Equal within `kgeKnotTol`. Outside the knots, the first or last span.
KgeKnotSpan findSpanMult(double param, int32_t degree, std::span<const double> knots);

// The span in which a control point is inserted; -1 outside the knots.
int32_t findSpan(double param, int32_t degree, std::span<const double> knots);
