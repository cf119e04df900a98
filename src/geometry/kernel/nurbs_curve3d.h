#pragma once

#include <functional>

#include "geometry/kernel/kernel_curve.h"
#include "geometry/nurbs/kernel_knots.h"

// A NURBS in space. It is defined by control points and knots, or holds fit data, or both, or is empty. A
// curve without control points answers every query at once: the origin, 0, no samples, an empty box.
class KgeNurbCurve3d final : public KgeCurve3d {
 public:
  using Points = std::vector<KyGePoint3d>;
  // This `knotParam` says that the knots came with the fit points, and stay when the definition is cleared.
  static constexpr int32_t kOwnKnots = 15;

  // Dimension 2 is for a curve that keeps to its heights.
  explicit KgeNurbCurve3d(int32_t dimension = 3) : dimension_(dimension) {}
  void reinit(int32_t dimension) { *this = KgeNurbCurve3d(dimension); }

  // Definition

  // Knots may be as many as the control points, or one more when `isPeriodic`; they are then completed. The
  // curve is stored with degree + 1 equal knots at both ends. Without control points the knots alone are
  // kept. False, with nothing changed, when the degree isn't from 1 to `kgeMaxDegree`, the counts don't
  // agree, knots decrease or are all equal, a weight isn't above 0 or any number isn't finite.
  bool setDefinition(int32_t degree, KgeNurbsArrays definition, bool isPeriodic, bool purgeFit = true,
                     double knotTol = kgeKnotTol);
  bool setDefinitionChecked(int32_t degree, const KgeKnotVector& knots, Points points,
                            std::vector<double> weights, bool isPeriodic) {
    return setDefinition(degree, {knots.knots(), std::move(points), std::move(weights)}, isPeriodic, true,
                         knots.tolerance());
  }
  // Replaces what the lists held. The degree is 0 without knots.
  void getDefinitionData(int32_t& degree, bool& isRational, bool& isPeriodic, KgeKnotVector& knots,
                         Points& points, std::vector<double>& weights) const;
  // Drops control points and knots, but no fit data.
  void clearDefinition();

  bool isDefined() const { return !definition_.points.empty(); }
  int32_t degree() const { return degree_; }
  bool isPeriodic() const { return isPeriodic_; }
  const KgeNurbsArrays& definition() const { return definition_; }
  // Inserts a knot, which leaves the shape as it is. Nothing happens at a knot and beyond the curve.
  void insertKnotIfAbsent(double param);

  // Control points. Every change drops the fit data. An index that doesn't exist or a number that isn't
  // finite changes nothing and gives false.

  int32_t numControlPoints() const { return static_cast<int32_t>(definition_.points.size()); }
  // The control point; the origin for an index that doesn't exist.
  KyGePoint3d getControlPointAt(int32_t index) const;
  bool setControlPointAt(int32_t index, const KyGePoint3d& point);
  // Adds a control point and a knot at `param`, which changes the shape. False unless that lies inside the
  // knots.
  bool addControlPointAt(double param, const KyGePoint3d& point, double weight);
  // False when no curve would be left.
  bool removeControlPointAt(int32_t index);
  int32_t numWeights() const { return static_cast<int32_t>(definition_.weights.size()); }
  // The weight of a control point; 0 for one that doesn't exist.
  double weightAt(int32_t index) const {
    return index >= 0 && index < numWeights() ? definition_.weights[index] : 0;
  }
  bool setWeightAt(int32_t index, double weight);
  // Gives all points this weight; a curve with weights keeps them.
  void makeRational(double weight);
  // Takes points off the end until the curve isn't closed.
  void makeOpen();

  // Fit data: points that the curve is to run through, from which its owner makes the definition. Every
  // change clears the definition, so that it is made again. False, with nothing changed, when there is no fit
  // data to read or change, the index doesn't exist or a number isn't finite.

  bool hasFitData() const { return !fit_.points.empty(); }
  int32_t numFitPoints() const { return static_cast<int32_t>(fit_.points.size()); }
  bool getFitPointAt(int32_t index, KyGePoint3d& point) const;
  // Writes the tolerance in any case, and answers whether there is fit data.
  bool getFitTolerance(KyGeTol& tol) const;
  // Write the tangents in any case, and answer whether one is given.
  bool getFitTangents(KyGeVector3d& start, KyGeVector3d& end, bool& isStartGiven, bool& isEndGiven) const;
  bool getFitTangents(KyGeVector3d& start, KyGeVector3d& end) const;
  bool getFitData(Points& points, KyGeTol& tol, bool& tangentsGiven, KyGeVector3d& start, KyGeVector3d& end,
                  int32_t& knotParam) const;
  // Writes the fit data in any case, and `tangentsGiven` is always true.
  bool getFitData(Points& points, KyGeTol& tol, bool& tangentsGiven, KyGeVector3d& start,
                  KyGeVector3d& end) const;

  // Replaces the fit data. A point equal to the one before is left out, and a zero tangent counts as not
  // given. Without `clear` the definition stays: for one that was just made from these very points.
  bool setFitCore(Points points, const KyGeVector3d& start, const KyGeVector3d& end, const KyGeTol& tol,
                  bool clear);
  bool setFitData(Points points, const KyGeVector3d& start, const KyGeVector3d& end, int32_t knotParam,
                  const KyGeTol& tol);
  // Replaces the points and the tolerance. The tangents stay.
  bool setFitData(int32_t /*ignored*/, Points points, const KyGeTol& tol);
  // Replaces the fit data, with knots for the curve to come: six more than the points.
  bool setFitData(const KgeKnotVector& knots, Points points, const KyGeVector3d& start,
                  const KyGeVector3d& end, const KyGeTol& tol, bool isPeriodic);
  bool setFitPointAt(int32_t index, const KyGePoint3d& point);
  // Inserts a point before the one with this index, or after the last one.
  bool insertFitPointAt(int32_t index, const KyGePoint3d& point);
  bool removeFitPointAt(int32_t index);
  bool setFitTolerance(const KyGeTol& tol);
  bool setFitTangents(const KyGeVector3d& start, const KyGeVector3d& end, bool isStartGiven, bool isEndGiven);
  bool setFitTangents(const KyGeVector3d& start, const KyGeVector3d& end);
  bool setKnotParam(int32_t knotParam);
  // Drops points and tangents. The tolerance, `knotParam` and the definition stay.
  bool purgeFitData();

  // Queries

  // The parameters at which the knots begin and end. They are clamped, so the curve can begin and end there
  // too.
  double startKnot() const { return isDefined() ? definition_.knots.front() : 0; }
  double endKnot() const { return isDefined() ? definition_.knots.back() : 0; }
  double startParam() const { return startKnot(); }
  double endParam() const { return endKnot(); }
  // The parameters at which the range of the curve begins and ends.
  double intervalStart() const { return interval_.lower; }
  double intervalEnd() const { return interval_.upper; }
  KyGePoint3d startPoint() const { return pointAtStart(); }
  KyGePoint3d endPoint() const { return pointAtEnd(); }
  // Whether the first and the last control point are equal, wherever the range ends.
  bool isClosedByPoints(const KyGeTol& tol) const;
  // Brings a parameter into the knots: a closed curve goes round again beyond them, and an open one stays at
  // its end.
  double wrapParam(double param) const;
  KyGePoint3d pointAt(double param) const;
  KyGePoint3d pointAtStart() const { return pointAt(intervalStart()); }
  KyGePoint3d pointAtEnd() const { return pointAt(intervalEnd()); }
  // The parameter isn't wrapped: beyond the knots the first or last span goes on.
  void evalDerivs(double param, std::span<KyGeVector3d> out) const;

  // Whether the nearest point within `range` lies within `equalPoint`. `param` becomes its parameter in any
  // case, in the turn of `range` when the curve is closed. False for a range without ends; null stands for
  // the whole curve.
  bool isOnInRange(const KyGePoint3d& point, double& param, const KyGeInterval* range,
                   const KyGeTol& tol) const;
  bool isOn(const KyGePoint3d& point, double& param, const KyGeTol& tol) const {
    return isOnInRange(point, param, nullptr, tol);
  }
  // The nearest point of the whole curve, whatever its range.
  KyGePoint3d closestPointTo(const KyGePoint3d& point) const;
  // The box of the control points for the piece in `range`: it holds the curve, but isn't tight. With a
  // frame, in its coordinates.
  KgeBox3d boundBlockInRange(const KyGeInterval& range, const KyGeMatrix3d* frame = nullptr) const;
  using VisitSample = std::function<void(const KyGePoint3d& point, double param)>;
  // Hands the sample points to `visit`, in order.
  void visitSamples(double from, double to, double approximation, const VisitSample& visit) const;
  // Cuts the curve in two. At an end the whole curve is the only piece; beyond the knots there is none. No
  // piece has fit data.
  void split(double param, std::unique_ptr<KgeNurbCurve3d>& left,
             std::unique_ptr<KgeNurbCurve3d>& right) const;
  // The pieces in order; together they are the curve. Parameters outside the range cut nothing.
  std::vector<KgeNurbCurve3d> splitAtParams(std::span<const double> params) const;

  KgeType typeCode() const override { return KgeType::nurbCurve3d; }
  std::unique_ptr<KgeObjectBase> copy() const override { return std::make_unique<KgeNurbCurve3d>(*this); }
  // Fit data survives a transform that scales all axes alike; any other drops it.
  void transformBy(const KyGeMatrix3d& matrix) override;
  KgeBox3d boundBlock() const override { return boundBlockInRange(kgeNoRange); }
  KyGePoint3d evalPoint(double param) const override { return pointAt(param); }
  void evalPointAndDerivatives(double param, std::span<KyGeVector3d> out) const override {
    evalDerivs(param, out);
  }
  bool paramOf(const KyGePoint3d& point, double& param) const override;
  bool closestParam(const KyGePoint3d& point, double& param, const KyGeInterval* range) const override;
  KyGeInterval getInterval() const override { return interval_; }
  // False beyond the knots, unless the curve is closed.
  bool setInterval(const KyGeInterval& range) override;
  bool isClosed(const KyGeTol& tol) const override;
  bool isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const override;
  using KgeCurveOf::length;
  // The length of what lies between two parameters inside the knots, whichever comes first.
  double length(double from, double to) const override;
  // Stays within the range.
  double paramAtLength(double param, double length, bool forward) const override;
  // `approximation` is at least 1e-8 of the curve's size; a negative one counts without its sign and as it
  // is.
  void getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint3d>& points,
                       KyArray<double>* params) const override;

 private:
  struct FitData {
    Points points;
    KyGeVector3d startTangent, endTangent;
    bool startTangentGiven = false, endTangentGiven = false;
    KyGeTol tolerance = kgeTol;
    int32_t knotParam = 0;

    bool isSound() const;
  };

  bool hasControlPoint(int32_t index) const { return index >= 0 && index < numControlPoints(); }
  bool hasFitPoint(int32_t index) const { return index >= 0 && index < numFitPoints(); }
  bool coversAllKnots() const { return intervalStart() == startKnot() && intervalEnd() == endKnot(); }
  template <class Change>
  bool changeFitData(const Change& change, bool clear = true);
  void setFitPoints(const Points& points);
  // A curve of this degree and dimension.
  KgeNurbCurve3d arraysToCurve(KgeNurbsArrays arrays, bool isPeriodic = false) const;

  int32_t degree_ = 0;
  int32_t dimension_;
  bool isPeriodic_ = false;
  KgeNurbsArrays definition_;
  double knotTol_ = kgeKnotTol;
  KyGeInterval interval_ = kgeRange(0, 0);
  FitData fit_;
};
