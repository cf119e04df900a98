#pragma once

#include "curvekernel/basics/transform.h"

class QvBaseCurve;

class QvBaseGeoSurface : public QvBaseGeoObject {
 public:
  virtual std::unique_ptr<QvBaseGeoSurface> clone() const = 0;
  virtual int surfaceType() const = 0;
  virtual int transformBy(const QvBaseGeoTransform&) { return kQvFailed; }
  virtual int evalPoint(double /*u*/, double /*v*/, KyGePoint3d&) const { return kQvFailed; }
  virtual int paramOf(const KyGePoint3d&, KyGePoint3d& /*closest*/, double* /*u*/, double* /*v*/,
                      double* /*height*/) const {
    return kQvFailed;
  }
  // The distance from the start of a straight curve to the surface, along the curve and beyond its ends.
  virtual bool intersectLine(const QvBaseCurve&, double* /*distance*/) const { return false; }
  // Projects a point or a vector along a direction. The result is in the world's coordinates or in those of
  // the surface.
  virtual int projectAlong(const KyGePoint3d&, const QvBaseGeoVector& /*direction*/, KyGePoint3d&,
                           bool /*planeCoordinates*/) const {
    return kQvFailed;
  }
  virtual int projectVectorAlong(const QvBaseGeoVector&, const QvBaseGeoVector& /*direction*/,
                                 QvBaseGeoVector&, bool /*planeCoordinates*/) const {
    return kQvFailed;
  }
  virtual bool isEqualTo(const QvBaseGeoSurface&) const { return false; }
  virtual double signedDistance(const KyGePoint3d&) const { return -1; }
};

// A plane with coordinates of its own: along its X axis, along normal x X axis, along its normal.
class QvBaseGeoPlane : public QvBaseGeoSurface {
 public:
  // The X axis is what is left of `refDir` in the plane, or else of the world's Y axis.
  QvBaseGeoPlane(const KyGePoint3d& origin, const QvBaseGeoVector& normal, const KyGeVector3d& refDir);
  QvBaseGeoPlane(const KyGePoint3d& origin, const QvBaseGeoVector& normal, const QvBaseGeoVector* refDir)
      : QvBaseGeoPlane(origin, normal, refDir ? *refDir : QvBaseGeoVector(1, 0, 0)) {}
  explicit QvBaseGeoPlane(const QvBaseGeoVector& normal) : QvBaseGeoPlane({}, normal, nullptr) {}

  const KyGePoint3d& origin() const { return origin_; }
  const QvBaseGeoVector& normal() const { return normal_; }
  const QvBaseGeoVector& xAxis() const { return xAxis_; }
  void getToPlane(QvBaseGeoAffine& out) const { out = toPlane_; }
  // Which plane of the world this is: its origin and X axis must be those of that plane too.
  enum Kind : int { kXY, kYZ, kZX, kOther };
  Kind classify() const;

  std::unique_ptr<QvBaseGeoSurface> clone() const override { return std::make_unique<QvBaseGeoPlane>(*this); }
  int surfaceType() const override { return 0; }
  int transformBy(const QvBaseGeoTransform& transform) override;
  int transformedCopy(const QvBaseGeoTransform& transform, std::unique_ptr<QvBaseGeoPlane>* out) const;
  int evalPoint(double u, double v, KyGePoint3d& out) const override;
  int paramOf(const KyGePoint3d& p, KyGePoint3d& closest, double* u, double* v,
              double* height) const override;
  bool intersectLine(const QvBaseCurve& line, double* distance) const override;
  // Projections fail for a direction that lies in the plane.
  int projectAlong(const KyGePoint3d& p, const QvBaseGeoVector& direction, KyGePoint3d& out,
                   bool planeCoordinates) const override;
  int projectVectorAlong(const QvBaseGeoVector& v, const QvBaseGeoVector& direction, QvBaseGeoVector& out,
                         bool planeCoordinates) const override;
  bool isEqualTo(const QvBaseGeoSurface& other) const override;
  // Positive on the side that the normal points away from.
  double signedDistance(const KyGePoint3d& p) const override { return normal_.dot(origin_ - p); }

  // The direction of a projection: the given one, or straight down.
  QvBaseGeoVector directionOrDown(const QvBaseGeoVector* direction) const {
    return direction ? *direction : QvBaseGeoVector(-normal_);
  }

 private:
  void updateFrame();

  KyGePoint3d origin_;
  QvBaseGeoVector normal_, xAxis_;
  QvBaseGeoAffine toPlane_;
};
