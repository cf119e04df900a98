#pragma once

#include "geometry/kernel/nurbs_curve3d.h"

// A NURBS in the plane: one in space that keeps to z = 0. What its operations do is told at those of
// `KgeNurbCurve3d`.
class KgeNurbCurve final : public KgeCurve {
 public:
  using Points = std::vector<KyGePoint2d>;

  KgeNurbCurve() = default;
  explicit KgeNurbCurve(KgeNurbCurve3d curve) : curve_(std::move(curve)) {}
  const KgeNurbCurve3d& curve3d() const { return curve_; }

  // Definition and control points

  bool set(int32_t degree, const KgeKnotVector& knots, std::span<const KyGePoint2d> points,
           std::span<const double> weights, bool isPeriodic) {
    return curve_.setDefinitionChecked(degree, knots, inSpace(points), {weights.begin(), weights.end()},
                                       isPeriodic);
  }
  void getDefinitionData(int32_t& degree, bool& isRational, bool& isPeriodic, KgeKnotVector& knots,
                         Points& points, std::vector<double>& weights) const;
  void insertKnotIfAbsent(double param) { curve_.insertKnotIfAbsent(param); }
  int32_t numControlPoints() const { return curve_.numControlPoints(); }
  KyGePoint2d getControlPointAt(int32_t index) const {
    return curve_.getControlPointAt(index).convertXYPlanar2d();
  }
  bool setControlPointAt(int32_t index, const KyGePoint2d& point) {
    return curve_.setControlPointAt(index, point);
  }
  bool addControlPointAt(double param, const KyGePoint2d& point, double weight) {
    return curve_.addControlPointAt(param, point, weight);
  }
  bool removeControlPointAt(int32_t index) { return curve_.removeControlPointAt(index); }
  int32_t numWeights() const { return curve_.numWeights(); }
  double weightAt(int32_t index) const { return curve_.weightAt(index); }
  void makeRational(double weight) { curve_.makeRational(weight); }
  void makeOpen() { curve_.makeOpen(); }

  // Fit data

  bool hasFitData() const { return curve_.hasFitData(); }
  int32_t numFitPoints() const { return curve_.numFitPoints(); }
  bool getFitPointAt(int32_t index, KyGePoint2d& point) const;
  bool getFitTolerance(KyGeTol& tol) const { return curve_.getFitTolerance(tol); }
  bool getFitTangents(KyGeVector2d& start, KyGeVector2d& end) const;
  // Append the points, unlike the operations in space, which replace them.
  bool getFitData(Points& points, KyGeTol& tol, bool& tangentsGiven, KyGeVector2d& start, KyGeVector2d& end,
                  int32_t& knotParam) const;
  bool getFitData(Points& points, KyGeTol& tol, bool& tangentsGiven, KyGeVector2d& start,
                  KyGeVector2d& end) const;
  // See `setFitCore`.
  bool setFitData(std::span<const KyGePoint2d> points, const KyGeVector2d& start, const KyGeVector2d& end,
                  const KyGeTol& tol, bool clear) {
    return curve_.setFitCore(inSpace(points), start, end, tol, clear);
  }
  bool setFitData(std::span<const KyGePoint2d> points, const KyGeVector2d& start, const KyGeVector2d& end,
                  int32_t knotParam, const KyGeTol& tol) {
    return curve_.setFitData(inSpace(points), start, end, knotParam, tol);
  }
  bool setFitData(int32_t ignored, std::span<const KyGePoint2d> points, const KyGeTol& tol) {
    return curve_.setFitData(ignored, inSpace(points), tol);
  }
  bool setFitData(const KgeKnotVector& knots, std::span<const KyGePoint2d> points, const KyGeVector2d& start,
                  const KyGeVector2d& end, const KyGeTol& tol, bool isPeriodic) {
    return curve_.setFitData(knots, inSpace(points), start, end, tol, isPeriodic);
  }
  bool setFitPointAt(int32_t index, const KyGePoint2d& point) { return curve_.setFitPointAt(index, point); }
  bool insertFitPointAt(int32_t index, const KyGePoint2d& point) {
    return curve_.insertFitPointAt(index, point);
  }
  bool removeFitPointAt(int32_t index) { return curve_.removeFitPointAt(index); }
  bool setFitTolerance(const KyGeTol& tol) { return curve_.setFitTolerance(tol); }
  bool setFitTangents(const KyGeVector2d& start, const KyGeVector2d& end) {
    return curve_.setFitTangents(start, end);
  }
  bool setKnotParam(int32_t knotParam) { return curve_.setKnotParam(knotParam); }
  bool purgeFitData() { return curve_.purgeFitData(); }

  // Queries

  double startParam() const { return curve_.startParam(); }
  double endParam() const { return curve_.endParam(); }
  KyGePoint2d startPoint() const { return curve_.startPoint().convertXYPlanar2d(); }
  KyGePoint2d endPoint() const { return curve_.endPoint().convertXYPlanar2d(); }
  bool isOn(const KyGePoint2d& point, double& param, const KyGeTol& tol) const {
    return curve_.isOn(point, param, tol);
  }

  KgeType typeCode() const override { return KgeType::nurbCurve; }
  void transformBy(const KyGeMatrix2d& matrix) override;
  // The box of a NURBS is always empty here; see `tightBox` and `boundBlockInRange`.
  KgeBox2d boundBlock() const override { return {}; }
  KyGePoint2d evalPoint(double param) const override { return curve_.pointAt(param).convertXYPlanar2d(); }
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

  KgeBox2d boundBlockInRange(const KyGeInterval& range, const KyGeMatrix2d* frame = nullptr) const;
  // A box that holds the whole curve, and is larger by no more than a billionth of its size.
  KgeBox2d tightBox() const;

  // The area between a piece and its chord; both parameters 0 stand for the whole curve. False when a
  // parameter lies outside the curve.
  bool area(double from, double to, double& area, const KyGeTol& tol) const override;
  // The area within a closed curve. False when it isn't closed.
  bool closedArea(double& area, const KyGeTol& tol) const;
  // The centroid of the area. False, with `centroid` untouched, when the curve isn't closed, has more than
  // 1000 control points or holds no area.
  bool centroid(KyGePoint2d& centroid, const KyGeTol& tol) const;

 private:
  static KgeNurbCurve3d::Points inSpace(std::span<const KyGePoint2d> points) {
    return {points.begin(), points.end()};
  }

  KgeNurbCurve3d curve_{2};
};
