#pragma once

#include "geometry/kernel/kernel_curve.h"

// What lines, segments and rays have in common. The point at parameter t is `pointOnLine` + t * `step`.
class KgeLinear : public KgeCurve {
 public:
  const KyGePoint2d& pointOnLine() const { return origin_; }
  const KyGeVector2d& step() const { return step_; }
  // The unit direction; the zero vector when both defining points are the same.
  KyGeVector2d direction() const;

  // Opposite directions are parallel too. A zero direction is parallel to nothing but another one.
  bool isParallelTo(const KgeLinear& other, const KyGeTol& tol) const;
  bool isPerpendicularTo(const KgeLinear& other, const KyGeTol& tol) const;
  // Give `line` a new point and step, and leave its kind and range alone: those of this curve, or those of
  // its perpendicular through `point`, a quarter turn clockwise.
  void getLine(KgeLinear& line) const { line.place(origin_, step_); }
  void getPerpLine(const KyGePoint2d& point, KgeLinear& line) const {
    line.place(point, -step_.perpVector());
  }

  // Whether a point lies within `equalPoint` of the curve.
  bool isOn(const KyGePoint2d& point, const KyGeTol& tol) const;

  void transformBy(const KyGeMatrix2d& matrix) override;
  KgeBox2d boundBlock() const override;
  KyGePoint2d evalPoint(double param) const override { return origin_ + step_ * param; }
  void evalPointAndDerivatives(double param, std::span<KyGeVector2d> out) const override;
  bool paramOf(const KyGePoint2d& point, double& param) const override;
  bool closestParam(const KyGePoint2d& point, double& param, const KyGeInterval* range) const override;
  bool isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const override;
  using KgeCurveOf::length;
  double length(double from, double to) const override { return step_.length() * std::abs(to - from); }
  double paramAtLength(double param, double length, bool forward) const override;
  using KgeCurve::getSamplePoints;
  void getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint2d>& points,
                       KyArray<double>* params) const override;

 protected:
  KgeLinear() = default;
  KgeLinear(const KyGePoint2d& origin, const KyGeVector2d& step) : origin_(origin), step_(step) {}
  void place(const KyGePoint2d& origin, const KyGeVector2d& step) {
    origin_ = origin;
    step_ = step;
  }

  KyGePoint2d origin_;
  KyGeVector2d step_ = KyGeVector2d::kXAxis;
};

// A line without ends.
class KgeLine final : public KgeLinear {
 public:
  KgeLine() = default;
  KgeLine(const KyGePoint2d& p1, const KyGePoint2d& p2) : KgeLinear(p1, p2 - p1) {}
  KgeLine(const KyGePoint2d& point, const KyGeVector2d& direction) : KgeLinear(point, direction) {}
  KgeLine& set(const KyGePoint2d& p1, const KyGePoint2d& p2) { return *this = KgeLine(p1, p2); }

  KgeType typeCode() const override { return KgeType::line; }
};

// A segment from parameter 0 to 1, unless it was given another range.
class KgeLineSeg final : public KgeLinear {
 public:
  KgeLineSeg() = default;
  KgeLineSeg(const KyGePoint2d& start, const KyGePoint2d& end) : KgeLinear(start, end - start) {}
  KgeLineSeg& set(const KyGePoint2d& start, const KyGePoint2d& end) { return *this = KgeLineSeg(start, end); }

  KgeType typeCode() const override { return KgeType::lineSeg; }
  std::unique_ptr<KgeObjectBase> copy() const override { return std::make_unique<KgeLineSeg>(*this); }
  KyGePoint2d startPoint() const { return evalPoint(startParam_); }
  KyGePoint2d endPoint() const { return evalPoint(endParam_); }
  KyGeInterval getInterval() const override { return kgeRange(startParam_, endParam_); }
  bool setInterval(const KyGeInterval& range) override;
  KgeLineSeg& setFullInterval() override {
    setInterval(kgeRange(0, 1));
    return *this;
  }
  bool isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const override;
  using KgeCurveOf::length;
  // Negative when `to` lies before `from`.
  double length(double from, double to) const override { return step_.length() * (to - from); }

 private:
  double startParam_ = 0, endParam_ = 1;
};

// A ray from parameter 0. Only `isInRange`, and so every intersection, knows its start; all else takes it for
// a line.
class KgeRay final : public KgeLinear {
 public:
  KgeRay() = default;
  KgeRay(const KyGePoint2d& start, const KyGePoint2d& through) : KgeLinear(start, through - start) {}
  KgeRay& set(const KyGePoint2d& start, const KyGePoint2d& through) { return set(start, through - start); }
  KgeRay& set(const KyGePoint2d& start, const KyGeVector2d& direction) {
    place(start, direction);
    return *this;
  }

  KgeType typeCode() const override { return KgeType::ray; }
  bool isInRange(const KyGePoint2d& point, const KyGeTol& tol) const override;
};

// A straight line in space. It only holds its data, as the axis of a mirroring.
class KgeLinear3d : public KgeObject3d {
 public:
  const KyGePoint3d& pointOnLine() const { return origin_; }
  // The unit direction, unless both points are the same.
  KyGeVector3d direction() const;

 protected:
  KgeLinear3d(const KyGePoint3d& origin, const KyGeVector3d& step) : origin_(origin), step_(step) {}

 private:
  KyGePoint3d origin_;
  KyGeVector3d step_;
};

class KgeLine3d final : public KgeLinear3d {
 public:
  KgeLine3d(const KyGePoint3d& p1, const KyGePoint3d& p2) : KgeLinear3d(p1, p2 - p1) {}
  KgeType typeCode() const override { return KgeType::line3d; }
};

// The mirroring at a line. One without a direction counts as horizontal.
KyGeMatrix2d kgeMatrix2dMirroring(const KgeLinear& axis);
// Half a turn about the line.
KyGeMatrix3d kgeMirrorAboutLine3d(const KgeLine3d& axis);

// The curve as a straight one; null when it isn't.
const KgeLinear* kgeAsLinear(const KgeCurve& curve);

// The crossing of two lines. False when the directions are parallel within `equalVector`: `point` is then
// untouched. Otherwise the answer is whether both curves reach `point`.
bool intersectLines(const KgeLinear& a, const KgeLinear& b, KyGePoint2d& point, const KyGeTol& tol);
