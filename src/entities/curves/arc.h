#pragma once

#include "entities/curves/circular_curve.h"
#include "geometry/basics/turns.h"
#include "geometry/curves/arc3d.h"

// A circular arc, counter-clockwise from its start to its end angle. Angles are in radians from the X axis of
// its plane and lie between 0 and a full turn, both included; others are brought there.
class KyDbArc : public QvCircularCurve {
 public:
  KY_RUNTIME_CLASS(KyDbArc)
  // A quarter of the unit circle.
  KyDbArc() = default;
  KyDbArc(const KyGePoint3d& center, double radius, double startAngle, double endAngle);
  KyDbArc(const KyGePoint2d& center, double radius, double startAngle, double endAngle)
      : KyDbArc(center.Point3d(), radius, startAngle, endAngle) {}

  double startAngle() const { return startAngle_; }
  Kyad::ErrorStatus setStartAngle(double angle);
  double endAngle() const { return endAngle_; }
  Kyad::ErrorStatus setEndAngle(double angle);

  // Through three points, at height 0. eInvalidInput, with nothing changed, when two of them are equal or all
  // lie on one line.
  Kyad::ErrorStatus computeArc(const KyGePoint3d& start, const KyGePoint3d& middle, const KyGePoint3d& end);
  // An arc whose normal points down becomes the same arc seen from above.
  Kyad::ErrorStatus correctMirror();
  KyGeCircArc3d getKyGeCircArc3d() const;
  KyGeCircArc2d planeCurve() const override;

  bool worldDraw(KyGiWorldDraw* draw) override;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // The area between the arc and its chord.
  Kyad::ErrorStatus getArea(double& area) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;

  // Start, end, middle, center.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus getGripBasePointsIndex(QvIntegerArray& indices) const override;
  // The center takes the whole arc along. Any other grip changes the arc, while the other two points on it
  // stay where they are.
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const override;
  // eInvalidInput beyond the ends.
  Kyad::ErrorStatus getDistAtParam(double param, double& distance) const override;
  Kyad::ErrorStatus getParamAtDist(double distance, double& param) const override;
  // eInvalidInput when the point isn't on the arc.
  Kyad::ErrorStatus getDistAtPoint(const KyGePoint3d& point, double& distance) const override;
  Kyad::ErrorStatus getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                      const KyGePoint3d& sidePoint) const override;
  using QvCircularCurve::getSplitCurves;
  Kyad::ErrorStatus getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const override;

 protected:
  void fields(QvFields& f) override;

 private:
  bool facesDown() const;
  double sweep() const;
  double middleAngle() const;
  // The unit vector from the center to the point at an angle in the arc's own plane.
  KyGeVector3d directionAt(double angle) const;
  KyGePoint3d pointAt(double angle) const { return center() + directionAt(angle) * radius(); }
  // An arc of the same circle, or of one around the same center, in the same plane.
  KyDbArc* newArc(double radius, double startAngle, double endAngle) const;
  // Becomes an arc as it is seen from above, at height 0.
  void take(const KyGeCircArc2d& curve);

  double startAngle_ = 0;
  double endAngle_ = kgeTurn / 4;
};
