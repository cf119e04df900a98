#pragma once

#include "geometry/curves/curve2d.h"
#include "geometry/kernel/nurbs_curve3d.h"

// A NURBS in the plane: one in space that keeps to z = 0. What isn't a query of every curve is asked of
// `curve3d`, whose operations take points of the plane as they are.
class KgeNurbCurve final : public KgeCurve {
 public:
  KgeNurbCurve() = default;
  explicit KgeNurbCurve(KgeNurbCurve3d curve) : curve_(std::move(curve)) {}

  const KgeNurbCurve3d& curve3d() const { return curve_; }
  KgeNurbCurve3d& curve3d() { return curve_; }

  KgeType type() const override { return KgeType::nurbCurve; }
  void transformBy(const KyGeMatrix2d& matrix) override;
  // Always empty; `KgeNurbCurve3d::boundBlock` has one.
  KgeBox2d boundBlock() const override { return {}; }
  KyGePoint2d evalPoint(double param) const override { return curve_.evalPoint(param).convertXYPlanar2d(); }
  void evalPointAndDerivatives(double param, std::span<KyGeVector2d> out) const override;
  bool paramOf(const KyGePoint2d& point, double& param) const override {
    return curve_.paramOf(point, param);
  }
  bool closestParam(const KyGePoint2d& point, double& param, const KyGeInterval* range) const override {
    return curve_.closestParam(point, param, range);
  }
  KyGeInterval getInterval() const override { return curve_.getInterval(); }
  bool isClosed(const KyGeTol& tol) const override { return curve_.isClosed(tol); }
  bool isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const override;
  using KgeCurveOf::length;
  double length(double from, double to) const override { return curve_.length(from, to); }
  double paramAtLength(double param, double length, bool forward) const override {
    return curve_.paramAtLength(param, length, forward);
  }
  using KgeCurve::getSamplePoints;
  void getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint2d>& points,
                       KyArray<double>* params) const override;

  // See `KgeNurbCurve3d::boundBlockInRange`.
  KgeBox2d boundBlockInRange(const KyGeInterval& range, const KyGeMatrix2d* frame = nullptr) const;

  // Between the piece and its chord; both parameters 0 stand for the whole curve. False when a parameter lies
  // outside the curve.
  bool area(double from, double to, double& area, const KyGeTol& tol) const override;
  // False when the curve isn't closed.
  bool closedArea(double& area, const KyGeTol& tol) const;
  // Of the area. False, with `centroid` untouched, when the curve isn't closed, has more than 1000 control
  // points or holds no area.
  bool centroid(KyGePoint2d& centroid, const KyGeTol& tol) const;

 private:
  KgeNurbCurve3d curve_;
};

// A spline of the drawing: a definition by control points and knots, or points to be fitted, or both.
class KyGeNurbCurve2d : public KyGeCurve2dOver<KyGeNurbCurve2d, KgeNurbCurve> {
 public:
  // Empty.
  KyGeNurbCurve2d() = default;
  explicit KyGeNurbCurve2d(KgeNurbCurve curve) : KyGeCurve2dOver(std::move(curve)) {}

  // Replaces the definition and drops the fit data. Weights are none or one for each control point. False,
  // with nothing changed, when the numbers don't make a curve.
  bool set(int32_t degree, const KyArray<double>& knots, const KyArray<KyGePoint2d>& controlPoints,
           const KyArray<double>& weights, bool isPeriodic);
  // Appends to the arrays.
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
  bool hasFitData() const { return kernel_.curve3d().hasFitData(); }

  int32_t numControlPoints() const { return kernel_.curve3d().numControlPoints(); }
  // The origin for an index that doesn't exist.
  void getControlPointAt(int32_t index, KyGePoint2d& point) const {
    point = kernel_.curve3d().getControlPointAt(index).convertXYPlanar2d();
  }
  // Drops the fit data. False when the index doesn't exist or the point isn't finite.
  bool setControlPointAt(int32_t index, const KyGePoint2d& point) {
    return kernel_.curve3d().setControlPointAt(index, point);
  }

  double startParam() const { return kernel_.curve3d().startParam(); }
  double endParam() const { return kernel_.curve3d().endParam(); }
  KyGePoint2d startPoint() const { return kernel_.curve3d().startPoint().convertXYPlanar2d(); }
  KyGePoint2d endPoint() const { return kernel_.curve3d().endPoint().convertXYPlanar2d(); }
  bool isClosed() const { return kernel_.isClosed(kgeTol); }

  // Of a handful of points at even steps of the parameter: a bend between them can lie outside.
  KyGeBoundBlock2d orthoBoundBlock() const override;
  // Both false when the curve isn't closed.
  bool area(double& area, const KyGeTol& tol = KyGeContext::gTol) const {
    return kernel_.closedArea(area, tol);
  }
  bool centroid(KyGePoint2d& centroid, const KyGeTol& tol = KyGeContext::gTol) const {
    return kernel_.centroid(centroid, tol);
  }
  using KyGeCurve2d::area;
};
