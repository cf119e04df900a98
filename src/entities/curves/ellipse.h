#pragma once

#include "entities/curves/planar_curve.h"
#include "geometry/curves/ellipse2d.h"

class KyDbEllipseImp;

// An ellipse or an elliptical arc, counter-clockwise from its start to its end angle. The angles are polar
// ones from the major axis; parameters are eccentric. When the normal points down the angles count the other
// way round. Numbers are stored as they come.
class KyDbEllipse : public QvPlanarCurve<KyGeEllipArc2d> {
 public:
  KY_RUNTIME_CLASS(KyDbEllipse)
  // The unit circle.
  KyDbEllipse();
  KyDbEllipse(const KyGePoint3d& center, const KyGeVector3d& unitNormal, const KyGeVector3d& majorAxis,
              double radiusRatio, double startAngle = 0, double endAngle = kgeTurn);
  KyDbEllipseImp* getKyDbEllipsemp() const;

  Kyad::ErrorStatus set(const KyGePoint3d& center, const KyGeVector3d& majorAxis, double radiusRatio,
                        double startAngle, double endAngle);
  KyGePoint3d center() const;
  Kyad::ErrorStatus setCenter(const KyGePoint3d& center);
  // The axes are vectors as long as the radii. Setting one turns the other too, but leaves its length.
  KyGeVector3d majorAxis() const;
  Kyad::ErrorStatus setMajorAxis(const KyGeVector3d& axis);
  KyGeVector3d minorAxis() const;
  Kyad::ErrorStatus setMinorAxis(const KyGeVector3d& axis);
  // The minor radius over the major one; 1 when that is 0.
  double radiusRatio() const;
  Kyad::ErrorStatus setRadiusRatio(double ratio);
  double startAngle() const;
  Kyad::ErrorStatus setStartAngle(double angle);
  double endAngle() const;
  Kyad::ErrorStatus setEndAngle(double angle);
  bool isClosed() const;
  KyGeEllipArc2d planeCurve() const override;

  // Draws nothing unless the ellipse lies flat.
  bool worldDraw(KyGiWorldDraw* draw) override;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // The area inside an ellipse, or between an elliptical arc and its chord.
  Kyad::ErrorStatus getArea(double& area) const override;
  // The angles follow, also when the matrix mirrors or scales unevenly.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  Kyad::ErrorStatus Mirror(const KyGePoint3d& first, const KyGePoint3d& second) override;
  // eOk even when there is no common point; eInvalidInput for the ellipse itself, and for what is neither a
  // curve nor a reference.
  using KyDbEntity::intersectWith;
  Kyad::ErrorStatus intersectWith(const KyDbEntity* other, KyDb::Intersect type, QvPointArray& points,
                                  int64_t thisMarker = 0, int64_t otherMarker = 0,
                                  int32_t extendFlags = 15) const override;

  // The center, and then the ends of an elliptical arc, or of the major and the minor axis.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus getGripBasePointsIndex(QvIntegerArray& indices) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  // Start and end point keep the caller's z.
  Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const override;
  // eInvalidInput when the point isn't on the curve.
  Kyad::ErrorStatus getDistAtPoint(const KyGePoint3d& point, double& distance) const override;
  // Neither the direction nor `extend` counts.
  using QvPlanarCurve::getClosestPointTo;
  Kyad::ErrorStatus getClosestPointTo(const KyGePoint3d& given, const KyGeVector3d& direction,
                                      KyGePoint3d& closest, bool extend = false) const override;
  // Gives an ellipse with the same center and both radii changed by the distance: not quite a parallel curve.
  Kyad::ErrorStatus getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                      const KyGePoint3d& sidePoint) const override;
  using QvPlanarCurve::getSplitCurves;
  // A whole ellipse needs one parameter at least.
  Kyad::ErrorStatus getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const override;

 protected:
  void fields(QvFields& f) override;

 private:
  KyDbEllipseImp& change();
  // A new ellipse with the shape and normal of this one.
  KyDbEllipse* newEllipse() const;
  void appendTangentPoints(const KyGePoint3d& from, QvPointArray& points) const;
};

class KyDbEllipseImp : public KyDbEntityImp {
 public:
  struct Angles {
    double start, end;
  };

  KyGePoint3d center;
  KyGeVector3d majorAxisDirection = KyGeVector3d::kXAxis;  // of any length
  double minorRadius = 1, majorRadius = 1;
  double startAngle = 0, endAngle = kgeTurn;

  double radiusRatio() const {
    return QvT::IsZero(majorRadius, KyGe::kNoLength) ? 1 : minorRadius / majorRadius;
  }
  // The angle of the major axis, counter-clockwise from the X axis.
  double rotation() const { return majorAxisDirection.angleOnPlane(KyGePlane::kXYPlane); }
  bool isMirrored() const { return kgeFacesDown(normal()); }
  // The angles as they are seen from above.
  Angles drawnAngles() const { return seen({startAngle, endAngle}, isMirrored()); }
  void setDrawnAngles(const Angles& angles);
  KyGeEllipArc2d getGeEllipArc2d(bool mirrored) const;

  static Angles seen(const Angles& angles, bool mirrored) {
    return mirrored ? Angles{kgeTurn - angles.end, kgeTurn - angles.start} : angles;
  }
};

inline KyDbEllipseImp* KyDbEllipse::getKyDbEllipsemp() const { return static_cast<KyDbEllipseImp*>(imp()); }
