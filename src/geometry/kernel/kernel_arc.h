#pragma once

#include <array>

#include "geometry/basics/turns.h"
#include "geometry/kernel/kernel_line.h"

// What circular and elliptical arcs have in common, in the plane (`Curve` is `KgeCurve`) and in space
// (`KgeCurve3d`). The point at parameter t is
//   center + majorAxis * majorRadius * cos t + minorAxis * minorRadius * sin t.
// Both axes are unit vectors. The turning sense lies in them, never in the parameters: the end of the range
// isn't below its start. Angles given to an arc are parameters.
template <class Curve>
class KgeArcOf : public Curve {
 public:
  using Matrix = typename Curve::Matrix;
  using Point = typename Curve::Point;
  using Vector = typename Curve::Vector;

  const Point& center() const { return center_; }
  const Vector& majorAxis() const { return majorAxis_; }
  const Vector& minorAxis() const { return minorAxis_; }
  double majorRadius() const { return majorRadius_; }
  double minorRadius() const { return minorRadius_; }
  double startParam() const { return startParam_; }
  double endParam() const { return endParam_; }
  virtual void setMajorRadius(double radius) { majorRadius_ = radius; }
  // Sets the directions of the axes; their lengths count for nothing.
  void setAxes(Vector majorAxis, Vector minorAxis);
  // Raises `end` by whole turns until it isn't below `start`.
  void setAngles(double start, double end) {
    startParam_ = start;
    endParam_ = raiseEnd(start, end);
  }

  // Factors that would leave the axes askew give the arc new ones, and parameters that count from them.
  void transformBy(const Matrix& matrix) override;
  // The exact box; that of the center alone when the arc isn't made of numbers.
  KgeBox<Point> boundBlock() const override;
  Point evalPoint(double param) const override;
  void evalPointAndDerivatives(double param, std::span<Vector> out) const override;
  // The parameter in the direction of the point from the center. Outside the range, the value beyond the
  // nearer end.
  bool paramOf(const Point& point, double& param) const override;
  // The parameter in the direction of the point from the center, which for an ellipse isn't where the nearest
  // point lies.
  bool closestParam(const Point& point, double& param, const KyGeInterval* range) const override;
  KyGeInterval getInterval() const override { return kgeRange(startParam_, endParam_); }
  bool setInterval(const KyGeInterval& range) override;
  KgeArcOf& setFullInterval() override {
    setAngles(0, kgeTurn);
    return *this;
  }
  bool isClosed(const KyGeTol& tol) const override {
    return endParam_ - startParam_ >= kgeTurn - tol.equalPoint();
  }
  bool isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const override;
  using Curve::getSamplePoints;
  void getSamplePoints(double from, double to, double approximation, KyArray<Point>& points,
                       KyArray<double>* params) const override;

 protected:
  KgeArcOf() = default;
  // The axes give directions only. A negative radius turns its axis round.
  KgeArcOf(const Point& center, const Vector& majorAxis, const Vector& minorAxis, double majorRadius,
           double minorRadius, double startAngle, double endAngle);

  // The coordinates of a point along the axes.
  KyGeVector2d fromCenter(const Point& point) const {
    const Vector offset = point - center_;
    return {offset.dotProduct(majorAxis_), offset.dotProduct(minorAxis_)};
  }

  Point center_;
  Vector majorAxis_ = Vector::kXAxis, minorAxis_ = Vector::kYAxis;
  double majorRadius_ = 1, minorRadius_ = 1;
  double startParam_ = 0, endParam_ = kgeTurn;
};
extern template class KgeArcOf<KgeCurve>;
extern template class KgeArcOf<KgeCurve3d>;

// What makes an arc circular, in the plane and in space: one radius, and lengths in proportion to angles.
template <class Arc>
class KgeCircular : public Arc {
 public:
  double radius() const { return this->minorRadius_; }
  void setMajorRadius(double radius) override { this->majorRadius_ = this->minorRadius_ = radius; }

  using Arc::length;
  double length(double from, double to) const override { return radius() * std::abs(to - from); }
  double paramAtLength(double param, double length, bool forward) const override {
    return radius() == 0 ? param : param + (forward ? length : -length) / radius();
  }

 protected:
  using Arc::Arc;
};

// An arc in the plane. Its minor axis is the major one turned left when it runs counter-clockwise, turned
// right when it runs clockwise.
class KgeEllipArc : public KgeArcOf<KgeCurve> {
 public:
  using KgeArcOf::boundBlock;

  bool isClockwise() const { return majorAxis_.crossProduct(minorAxis_) < 0; }

  // Whether a point lies within `equalPoint` of an end, or of the arc's point in the same direction from the
  // center.
  bool isOn(const KyGePoint2d& point, const KyGeTol& tol) const;
  // Whether a point lies inside the whole ellipse, or within `equalPoint` of it.
  bool isIn(const KyGePoint2d& point, const KyGeTol& tol) const;
  // The box of the part of the arc that lies in `range`; empty when none does. A blank range stands for the
  // arc's own. With a frame, in its coordinates.
  KgeBox2d boundBlock(const KyGeInterval& range, const KyGeMatrix2d* frame = nullptr) const;

  // Answers true at the center too, where any parameter will do.
  bool closestParam(const KyGePoint2d& point, double& param, const KyGeInterval* range) const override {
    KgeArcOf::closestParam(point, param, range);
    return true;
  }
  // The area over a chord. False beyond a full turn and 1e-9; negative when `to` lies before `from`.
  bool area(double from, double to, double& area, const KyGeTol& tol) const override;

 protected:
  using KgeArcOf::KgeArcOf;
};

// A circular arc in the plane. Made without arguments, it is the unit circle.
class KgeCircArc final : public KgeCircular<KgeEllipArc> {
 public:
  KgeCircArc() = default;
  // The arc from the first point through the second to the third. Points on one line give the half circle
  // over them, equal points the unit circle.
  KgeCircArc(const KyGePoint2d& p1, const KyGePoint2d& p2, const KyGePoint2d& p3);
  // `bulge` is the tangent of a quarter of the included angle, positive when the arc runs counter-clockwise,
  // or, with `isHeight`, the height of the arc over the middle of its chord. The unit circle when the tangent
  // or the distance of the points is below 1e-10.
  KgeCircArc(const KyGePoint2d& start, const KyGePoint2d& end, double bulge, bool isHeight = false);
  // The whole circle. A negative radius turns both axes round.
  KgeCircArc(const KyGePoint2d& center, double radius);
  // An arc with angles from `refVec`, in its own sense.
  KgeCircArc(const KyGePoint2d& center, double radius, double startAngle, double endAngle,
             const KyGeVector2d& refVec, bool isClockwise);
  KgeCircArc& set(const KyGePoint2d& center, double radius, double startAngle, double endAngle,
                  const KyGeVector2d& refVec, bool isClockwise) {
    return *this = KgeCircArc(center, radius, startAngle, endAngle, refVec, isClockwise);
  }

  KgeType typeCode() const override { return KgeType::circArc; }
  std::unique_ptr<KgeObjectBase> copy() const override { return std::make_unique<KgeCircArc>(*this); }

  // The common points with a straight curve, by increasing x. `count` is 0, 1 or 2, the answer whether there
  // is any. Points that aren't found become (0, 0). Curves that miss each other by no more than `equalPoint`
  // still meet.
  bool intersectWith(const KgeLinear& line, int& count, KyGePoint2d& p1, KyGePoint2d& p2,
                     const KyGeTol& tol) const;
  // The common points with another arc. Touching circles give the same point twice; points that aren't found
  // stay as they are.
  bool intersectWith(const KgeCircArc& other, int& count, KyGePoint2d& p1, KyGePoint2d& p2,
                     const KyGeTol& tol) const;
  // The number of common points with a straight curve or another arc, which here may also end a little before
  // each other: segments by `reach`, arcs by that part of their radius, or of their length if that is less.
  int meet(const KgeCurve& other, std::array<KyGePoint2d, 2>& points, const KyGeTol& tol, double reach) const;

  // Uneven factors leave a circle, with the new length of the minor axis as radius.
  void transformBy(const KyGeMatrix2d& matrix) override;
};

// An elliptical arc; parameters are eccentric angles. Made without arguments, the unit circle.
class KgeEllipArcReal final : public KgeEllipArc {
 public:
  KgeEllipArcReal() = default;
  // A negative radius turns its axis round.
  KgeEllipArcReal(const KyGePoint2d& center, const KyGeVector2d& majorAxis, const KyGeVector2d& minorAxis,
                  double majorRadius, double minorRadius, double startAngle, double endAngle)
      : KgeEllipArc(center, majorAxis, minorAxis, majorRadius, minorRadius, startAngle, endAngle) {}
  KgeEllipArcReal& set(const KyGePoint2d& center, const KyGeVector2d& majorAxis,
                       const KyGeVector2d& minorAxis, double majorRadius, double minorRadius,
                       double startAngle, double endAngle) {
    return *this = {center, majorAxis, minorAxis, majorRadius, minorRadius, startAngle, endAngle};
  }

  KgeType typeCode() const override { return KgeType::ellipArc; }
  std::unique_ptr<KgeObjectBase> copy() const override { return std::make_unique<KgeEllipArcReal>(*this); }

  // The nearest point.
  bool closestParam(const KyGePoint2d& point, double& param, const KyGeInterval* range) const override;
  using KgeCurveOf::length;
  double length(double from, double to) const override;
  // Stays within the range.
  double paramAtLength(double param, double length, bool forward) const override;
};

// The box of the points center + major * majorRadius * cos t + minor * minorRadius * sin t between two
// angles, after they went through the matrix, if there is one.
KgeBox3d ellipArcBox3d(const KyGePoint3d& center, const KyGeVector3d& major, const KyGeVector3d& minor,
                       double majorRadius, double minorRadius, double from, double to,
                       const KyGeMatrix3d* matrix);
KgeBox2d ellipArcBox2d(const KyGePoint2d& center, const KyGeVector2d& major, const KyGeVector2d& minor,
                       double majorRadius, double minorRadius, double from, double to,
                       const KyGeMatrix2d* matrix);

// The length of an elliptical arc between two eccentric angles, which count from `refAngle`; never negative.
double kgeEllipArcLength(double from, double to, double refAngle, double majorRadius, double minorRadius);

// The points where the whole line of a straight curve crosses a circle, the farther one along its direction
// first. `count` is 0, 1 or 2, the answer whether there is any; points that aren't found stay as they are.
bool intersectLineCircle(const KgeLinear& line, const KyGePoint2d& center, double radius, int& count,
                         KyGePoint2d& p1, KyGePoint2d& p2, const KyGeTol& tol);
