#pragma once

#include <functional>
#include <memory>

#include "geometry/kernel/kernel_curve.h"
#include "geometry/nurbs/nurbs_arrays.h"

// Points that a spline is to run through. Whoever owns the curve makes the control points from them.
struct KgeFitData {
  // Stands for knots that came with the fit points: they stay when the definition is cleared.
  static constexpr int32_t kOwnKnots = 15;

  std::vector<KyGePoint3d> points;
  // Zero where none is given.
  KyGeVector3d startTangent, endTangent;
  KyGeTol tolerance = kgeTol;
  int32_t knotParam = 0;
};

// A NURBS in space. It is defined by control points and knots, or holds fit data, or both, or is empty. A
// curve without control points answers every query at once: the origin, 0, no samples, an empty box.
class KgeNurbCurve3d final : public KgeCurve3d {
 public:
  // Definition

  // Knots may be as many as the control points, or one more when `isPeriodic`; they are then completed. The
  // curve is stored with degree + 1 equal knots at both ends, and the fit data is dropped. Without control
  // points the knots alone are kept. False, with nothing changed, when the degree isn't from 1 to
  // `kgeMaxDegree`, the counts don't agree, knots decrease or are all equal, a weight isn't above 0 or any
  // number isn't finite.
  bool setDefinition(int32_t degree, KgeNurbsArrays definition, bool isPeriodic);
  // Leaves fit data alone.
  void clearDefinition();

  bool isDefined() const { return !definition_.points.empty(); }
  int32_t degree() const { return degree_; }
  bool isPeriodic() const { return isPeriodic_; }
  const KgeNurbsArrays& definition() const { return definition_; }

  // Control points. Every change drops the fit data. An index that doesn't exist or a number that isn't
  // finite changes nothing and gives false.

  int32_t numControlPoints() const { return static_cast<int32_t>(definition_.points.size()); }
  // The origin for an index that doesn't exist.
  KyGePoint3d getControlPointAt(int32_t index) const;
  bool setControlPointAt(int32_t index, const KyGePoint3d& point);
  // Adds a knot at `param` too, which changes the shape. False unless that lies inside the knots.
  bool addControlPointAt(double param, const KyGePoint3d& point, double weight);
  // False when no curve would be left.
  bool removeControlPointAt(int32_t index);
  bool setWeightAt(int32_t index, double weight);
  // Gives all points this weight; a curve with weights keeps them.
  void makeRational(double weight);
  // Takes points off the end until the curve isn't closed.
  void makeOpen();

  // Fit data. Every change clears the definition, so that it is made again. False when there is no fit data
  // or the index doesn't exist.

  bool hasFitData() const { return !fit_.points.empty(); }
  const KgeFitData& fitData() const { return fit_; }
  // A point equal to the one before is left out. `keepDefinition` when that was just made from these very
  // points. False, with nothing changed, when a number isn't finite.
  bool setFitData(KgeFitData fit, bool keepDefinition);
  // With knots for the curve to come: false, with nothing changed, unless they are six more than the points.
  bool setFitData(KgeFitData fit, std::vector<double> knots, bool isPeriodic);
  bool setFitPointAt(int32_t index, const KyGePoint3d& point);
  // Before the point with this index, or behind the last one.
  bool insertFitPointAt(int32_t index, const KyGePoint3d& point);
  bool removeFitPointAt(int32_t index);
  bool setFitTolerance(const KyGeTol& tol);
  bool setFitTangents(const KyGeVector3d& start, const KyGeVector3d& end);
  bool setKnotParam(int32_t knotParam);
  // Leaves the definition alone.
  bool purgeFitData();

  // Queries

  double startParam() const;
  double endParam() const;
  KyGePoint3d startPoint() const { return evalPoint(getInterval().lower); }
  KyGePoint3d endPoint() const { return evalPoint(getInterval().upper); }
  // Whether the nearest point within `range` lies within `equalPoint`. `param` becomes its parameter in any
  // case, in the turn of `range` when the curve is closed. False for a range without ends; null stands for
  // the whole curve.
  bool isOnInRange(const KyGePoint3d& point, double& param, const KyGeInterval* range,
                   const KyGeTol& tol) const;
  // Of the control points for the piece in `range`: holds the curve, but isn't tight. With a frame, in its
  // coordinates.
  KgeBox3d boundBlockInRange(const KyGeInterval& range, const KyGeMatrix3d* frame = nullptr) const;
  using VisitSample = std::function<void(const KyGePoint3d& point, double param)>;
  // Hands the sample points to `visit`, in order.
  void visitSamples(double from, double to, double approximation, const VisitSample& visit) const;
  // At an end the whole curve is the only piece; beyond the knots there is none.
  void split(double param, std::unique_ptr<KgeNurbCurve3d>& left,
             std::unique_ptr<KgeNurbCurve3d>& right) const;
  // The pieces in order; together they are the curve. Parameters outside the range cut nothing.
  std::vector<KgeNurbCurve3d> splitAtParams(std::span<const double> params) const;

  KgeType type() const override { return KgeType::nurbCurve3d; }
  // Fit data survives a transform that scales all axes alike; any other drops it.
  void transformBy(const KyGeMatrix3d& matrix) override;
  KgeBox3d boundBlock() const override { return boundBlockInRange(getInterval()); }
  // Beyond its knots, a closed curve goes round again and an open one stays at its end.
  KyGePoint3d evalPoint(double param) const override;
  void evalPointAndDerivatives(double param, std::span<KyGeVector3d> out) const override;
  bool paramOf(const KyGePoint3d& point, double& param) const override;
  bool closestParam(const KyGePoint3d& point, double& param, const KyGeInterval* range) const override;
  KyGeInterval getInterval() const override { return interval_; }
  // False beyond the knots, unless the curve is closed.
  bool setInterval(const KyGeInterval& range) override;
  bool isClosed(const KyGeTol& tol) const override;
  bool isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const override;
  using KgeCurveOf::length;
  // Of what lies between the two inside the knots, whichever comes first.
  double length(double from, double to) const override;
  // Stays within the range.
  double paramAtLength(double param, double length, bool forward) const override;
  // `approximation` is at least 1e-8 of the curve's size; a negative one counts without its sign and as it
  // is.
  void getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint3d>& points,
                       KyArray<double>* params) const override;

 private:
  bool hasControlPoint(int32_t index) const { return index >= 0 && index < numControlPoints(); }
  bool hasFitPoint(int32_t index) const {
    return index >= 0 && index < static_cast<int32_t>(fit_.points.size());
  }
  template <class Change>
  bool changeFitData(const Change& change);
  // By its control points, not by where its range ends.
  bool isClosedByPoints(const KyGeTol& tol) const;
  double wrapParam(double param) const;

  int32_t degree_ = 0;
  bool isPeriodic_ = false;
  KgeNurbsArrays definition_;
  KyGeInterval interval_ = kgeRange(0, 0);
  KgeFitData fit_;
};
