#pragma once

#include "entities/curves/planar_curve.h"

// What arcs and circles have in common. Parameters are angles. Center and radius are taken as they come.
class QvCircularCurve : public QvPlanarCurve<KyGeCircArc2d> {
 public:
  KyGePoint3d center() const { return center_; }
  Kyad::ErrorStatus setCenter(const KyGePoint3d& center) { return store(center_, center); }
  double radius() const { return radius_; }
  Kyad::ErrorStatus setRadius(double radius) { return store(radius_, radius); }

  KyGeCircArc2d wholeCircle() const { return {center_.convertXYPlanar2d(), radius_}; }

  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

 protected:
  QvCircularCurve() = default;
  QvCircularCurve(const KyGePoint3d& center, double radius) : radius_(radius), center_(center) {}

  // The caller has checked that it may write.
  void place(const KyGePoint3d& center, double radius) {
    center_ = center;
    radius_ = radius;
  }
  void fields(QvFields& f) override;
  // The places where the two tangents from a point touch the whole circle. For a point on the circle that is
  // the point itself, twice.
  void appendTangentPoints(const KyGePoint3d& from, QvPointArray& points) const;
  // The radius of a parallel curve; a millionth where nothing would be left.
  double offsetRadius(double distance, bool inwards) const;

 private:
  double radius_ = 1;
  KyGePoint3d center_;
};
