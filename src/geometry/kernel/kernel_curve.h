#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "geometry/basics/array.h"
#include "geometry/basics/kernel_box.h"
#include "geometry/basics/kernel_object.h"

// What curves in the plane and in space have in common. A curve goes on beyond its range: any parameter can
// be evaluated. No operation but `getSamplePoints` takes memory, unless the curve is a NURBS.
template <class Object, class PointType, class VectorType, class MatrixType>
class KgeCurveOf : public Object {
 public:
  using Point = PointType;
  using Vector = VectorType;
  using Matrix = MatrixType;

  virtual void transformBy(const Matrix& matrix) = 0;
  // The box of the curve over its range.
  virtual KgeBox<Point> boundBlock() const = 0;

  virtual Point evalPoint(double param) const = 0;
  // Entry 0 becomes the point, entry k the derivative of order k.
  virtual void evalPointAndDerivatives(double param, std::span<Vector> out) const = 0;
  // Orders above 3 give the third derivative, orders below 1 the zero vector.
  virtual Vector evalDerivative(double param, int32_t order) const {
    if (order < 1) return {};
    std::array<Vector, 4> values;
    const size_t entry = std::min(order, 3);
    evalPointAndDerivatives(param, std::span(values).first(entry + 1));
    return values[entry];
  }

  // The parameter of `point`, seen as a point of the curve: of its projection. False, with 0, where every
  // point of the curve would do, as for the center of a circle.
  virtual bool paramOf(const Point& point, double& param) const = 0;
  // The parameter of the nearest point within `range`, or within the curve's own range when null. False for
  // a NURBS without control points, and on the axis of an arc in space.
  virtual bool closestParam(const Point& point, double& param, const KyGeInterval* range) const = 0;

  virtual KyGeInterval getInterval() const { return kgeNoRange; }
  // Leaves the interval's tolerance alone, and all of it when the curve has no ends.
  void writeInterval(KyGeInterval& interval) const {
    const KyGeInterval range = getInterval();
    if (!range.isLowerBounded || !range.isUpperBounded) return;
    interval.set(range.lower, range.upper);
    interval.isLowerBounded = interval.isUpperBounded = true;
  }
  // False, with nothing changed, when the curve can't have this range.
  virtual bool setInterval(const KyGeInterval&) { return false; }
  // The range that a new curve of the kind has; nothing changes for curves without one.
  virtual KgeCurveOf& setFullInterval() { return *this; }
  virtual bool isClosed(const KyGeTol&) const { return false; }
  // Whether the other curve is of the same kind, with equal data.
  virtual bool isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const = 0;

  // The length along the curve between two parameters.
  virtual double length(double from, double to) const = 0;
  // The length of the curve over its range; 0 without ends.
  double length() const {
    const KyGeInterval range = getInterval();
    return length(range.lower, range.upper);
  }
  // The parameter at which one arrives by going `length` along the curve, towards larger parameters when
  // `forward`.
  virtual double paramAtLength(double param, double length, bool forward) const = 0;

  // Appends points from `from` to `to`, both included, and their parameters unless `params` is null. No chord
  // deviates by more than `approximation`; 0 and values out of proportion leave the density to the curve.
  virtual void getSamplePoints(double from, double to, double approximation, KyArray<Point>& points,
                               KyArray<double>* params) const = 0;
};

class KgeCurve : public KgeCurveOf<KgeObject2d, KyGePoint2d, KyGeVector2d, KyGeMatrix2d> {
 public:
  // The tolerance counts for nothing.
  KyGePoint2d closestPointTo(const KyGePoint2d& point, const KyGeTol& = kgeTol) const;
  // `closestParam`, and the point there.
  bool closestPointTo(const KyGePoint2d& point, double& param, const KyGeInterval* range,
                      KyGePoint2d& closest) const;
  // Whether a point of the whole line, circle or ellipse belongs to the curve: it lies between the ends or
  // within `equalPoint` of one.
  virtual bool isInRange(const KyGePoint2d& point, const KyGeTol& tol) const;
  // The area between a piece of the curve and its chord. False where it can't be told, as for every straight
  // curve.
  virtual bool area(double /*from*/, double /*to*/, double& /*area*/, const KyGeTol&) const { return false; }

  using KgeCurveOf::getSamplePoints;
  // `count` points at even steps of the parameter, in place of what was in the array. One fewer when the
  // curve is closed, none when it has no ends.
  void getSamplePoints(int32_t count, KyArray<KyGePoint2d>& points) const;
  // The point at a fraction of the range: 0 is its start, 1 its end.
  KyGePoint2d pointAtFraction(double fraction) const;
};

using KgeCurve3d = KgeCurveOf<KgeObject3d, KyGePoint3d, KyGeVector3d, KyGeMatrix3d>;
