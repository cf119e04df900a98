#pragma once

#include "geometry/nurbs/nurbs_arrays.h"

// Points and derivatives of one NURBS at many parameters. Remembers the knot span of the last one, so that
// going along the curve needs no search. Outside the knots the first or last span goes on. The curve must
// have control points and outlive this object.
class KgeNurbsEvaluator {
 public:
  explicit KgeNurbsEvaluator(const KgeNurbsView& curve)
      : curve_(curve),
        degree_(curve.degree()),
        last_(static_cast<int32_t>(curve.points.size()) - 1),
        span_(degree_) {}

  KyGePoint3d pointAt(double param);
  // Entry 0 becomes the point, entry k the derivative of order k.
  void derivativesAt(double param, std::span<KyGeVector3d> out);

 private:
  bool isInSpan(int32_t span, double param) const;
  int32_t findSpan(double param);

  KgeNurbsView curve_;
  int32_t degree_;
  // The index of the last span, and that of the one that was used last.
  int32_t last_, span_;
};

// The point and the derivatives of a NURBS at a single parameter, as `derivativesAt` gives them.
inline void evalPointAndDerivs(const KgeNurbsView& curve, double param, std::span<KyGeVector3d> out) {
  KgeNurbsEvaluator(curve).derivativesAt(param, out);
}
