#pragma once

#include "geometry/curves/curve2d.h"
#include "geometry/kernel/kernel_nurbs2d.h"

// A spline of the drawing: a definition by control points and knots, or points to be fitted, or both.
class KyGeNurbCurve2d : public KyGeCurve2dOver<KyGeNurbCurve2d, KgeNurbCurve> {
 public:
  // An empty curve.
  KyGeNurbCurve2d() = default;
  explicit KyGeNurbCurve2d(KgeNurbCurve curve) : KyGeCurve2dOver(std::move(curve)) {}
  // Takes over a `KgeNurbCurve` that was made with `new`. The pointer is good no longer.
  explicit KyGeNurbCurve2d(void* kernelCurve);

  // Replaces the definition and drops the fit data. Weights are none or one for each control point. False,
  // with nothing changed, when the numbers don't make a curve.
  bool set(int32_t degree, const KyArray<double>& knots, const KyArray<KyGePoint2d>& controlPoints,
           const KyArray<double>& weights, bool isPeriodic);
  // Appends the definition to the arrays.
  void getDefinitionData(int32_t& degree, bool& isRational, bool& isPeriodic, KyArray<double>& knots,
                         KyArray<KyGePoint2d>& controlPoints, KyArray<double>& weights,
                         double& knotTol) const;

  // With `refit` the definition is made from the points, and nothing changes when that fails. Without it the
  // curve is left without definition. A zero tangent counts as none.
  KyGeNurbCurve2d& setFitData(const KyArray<KyGePoint2d>& fitPoints, const KyGeVector2d& startTangent,
                              const KyGeVector2d& endTangent, const KyGeTol& fitTol, bool /*ignored*/,
                              bool refit);
  // Appends the points. Always true, even without fit data; so is `tangentsGiven`.
  bool getFitData(KyArray<KyGePoint2d>& fitPoints, KyGeTol& fitTol, bool& tangentsGiven,
                  KyGeVector2d& startTangent, KyGeVector2d& endTangent) const;
  bool hasFitData() const { return kernel_.hasFitData(); }

  int32_t numControlPoints() const { return kernel_.numControlPoints(); }
  // The control point; the origin for an index that doesn't exist.
  void getControlPointAt(int32_t index, KyGePoint2d& point) const {
    point = kernel_.getControlPointAt(index);
  }
  // Drops the fit data. False when the index doesn't exist or the point isn't finite.
  bool setControlPointAt(int32_t index, const KyGePoint2d& point) {
    return kernel_.setControlPointAt(index, point);
  }

  double startParam() const { return kernel_.startParam(); }
  double endParam() const { return kernel_.endParam(); }
  KyGePoint2d startPoint() const { return kernel_.startPoint(); }
  KyGePoint2d endPoint() const { return kernel_.endPoint(); }
  bool isClosed() const { return kernel_.isClosed(kgeTol); }

  // The box of a handful of points at even steps of the parameter: a bend between them can lie outside.
  KyGeBoundBlock2d orthoBoundBlock() const override;
  // The area within the curve, and its centroid. False when the curve isn't closed.
  bool area(double& area, const KyGeTol& tol = KyGeContext::gTol) const {
    return kernel_.closedArea(area, tol);
  }
  bool centroid(KyGePoint2d& centroid, const KyGeTol& tol = KyGeContext::gTol) const {
    return kernel_.centroid(centroid, tol);
  }
  using KyGeCurve2d::area;
};
