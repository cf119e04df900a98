/*
 * Keeps a plane as an origin, a normal and an X axis, with `toPlane_`, the mapping from world to
 * plane coordinates, derived from them. The constructor and `transformBy` change those three and
 * then call `updateFrame`; without that, `paramOf` and projections into plane coordinates would
 * use an old frame. `projectAlong` is the step on which `intersectLine` and `projectVectorAlong`
 * rest.
 */
#include "curvekernel/basics/plane.h"

#include "curvekernel/curves/line.h"

QvBaseGeoPlane::QvBaseGeoPlane(const KyGePoint3d& origin, const QvBaseGeoVector& normal,
                               const KyGeVector3d& refDir)
    : origin_(origin), normal_(normal.normalized()) {
  // A wish that is zero or parallel to the normal leaves nothing in the plane, so the next one is
  // tried. The X axis serves a normal along Y, where the Y axis fails too.
  for (const KyGeVector3d& wish : {refDir, KyGeVector3d::kYAxis, KyGeVector3d::kXAxis}) {
    xAxis_ = QvBaseGeoVector(wish).normalized();
    // What is nearly in the plane stays as it was given.
    if (std::abs(xAxis_.dot(normal_)) > 5e-6) xAxis_ = normal_.cross(xAxis_).cross(normal_);
    if (xAxis_.normalizeLength() > QvBase::kSmall) break;
  }
  updateFrame();
}

void QvBaseGeoPlane::updateFrame() {
  toPlane_.setToInverse(QvBaseGeoAffine(origin_, xAxis_, normal_.cross(xAxis_), &normal_));
}

QvBaseGeoPlane::Kind QvBaseGeoPlane::classify() const {
  if (!qvBasePointsEqual(origin_, KyGePoint3d::kOrigin)) return kOther;
  // The kind doubles as an index: for `kYZ`, which is 1, the X axis must be the world's Y, and (1
  // + 2) % 3 = 0 asks for a normal along X.
  for (const Kind kind : {kXY, kYZ, kZX}) {
    if (QvT::IsEqual(xAxis_[kind], 1, QvBase::kSmall) &&
        QvT::IsEqual(normal_[(kind + 2) % 3], 1, QvBase::kSmall))
      return kind;
  }
  return kOther;
}

int QvBaseGeoPlane::transformBy(const QvBaseGeoTransform& transform) {
  int status = transform.transformPoint(origin_, origin_);
  if (!status) status = transform.transformVector(normal_, normal_);
  if (!status) status = transform.transformVector(xAxis_, xAxis_);
  // Runs after a failure too, since the origin or the normal may have changed by then.
  updateFrame();
  return status;
}

int QvBaseGeoPlane::transformedCopy(const QvBaseGeoTransform& transform,
                                    std::unique_ptr<QvBaseGeoPlane>* out) const {
  auto copy = std::make_unique<QvBaseGeoPlane>(*this);
  const int status = copy->transformBy(transform);
  *out = status ? nullptr : std::move(copy);
  return status;
}

int QvBaseGeoPlane::evalPoint(double u, double v, KyGePoint3d& out) const {
  out = origin_ + xAxis_ * u + normal_.cross(xAxis_).normalized() * v;
  return kQvOk;
}

int QvBaseGeoPlane::paramOf(const KyGePoint3d& p, KyGePoint3d& closest, double* u, double* v,
                            double* height) const {
  const KyGePoint3d local = qvBaseTransformed(&toPlane_, p);
  *u = local.x;
  *v = local.y;
  *height = local.z;
  toPlane_.inverseTransformPoint({local.x, local.y, 0}, closest);
  return kQvOk;
}

bool QvBaseGeoPlane::intersectLine(const QvBaseCurve& curve, double* distance) const {
  const QvBaseGeoLine* line = qvBaseAsLine(&curve);
  KyGePoint3d hit;
  if (!line || projectAlong(line->basePoint(), line->direction(), hit, false)) return false;
  *distance = hit.distanceTo(line->basePoint());
  return true;
}

int QvBaseGeoPlane::projectAlong(const KyGePoint3d& p, const QvBaseGeoVector& direction, KyGePoint3d& out,
                                 bool planeCoordinates) const {
  const double slope = normal_.dot(direction);
  if (!(std::abs(slope) > QvBase::kTiny)) return kQvFailed;
  // Solves normal . (p + t * direction - origin) = 0 for t. In the XY plane, p = (0, 0, 4) and
  // direction (1, 0, -2) give t = -4 / -2 = 2 and the point (2, 0, 0).
  out = p + direction * (signedDistance(p) / slope);
  if (planeCoordinates) out = qvBaseTransformed(&toPlane_, out).convertXYPlanar2d();
  return kQvOk;
}

int QvBaseGeoPlane::projectVectorAlong(const QvBaseGeoVector& v, const QvBaseGeoVector& direction,
                                       QvBaseGeoVector& out, bool planeCoordinates) const {
  KyGePoint3d tip, foot;
  if (projectAlong(v.asPoint(), direction, tip, planeCoordinates)) return kQvFailed;
  // Needs no test, as only the direction decides about failure and it has just passed. Subtracting
  // this foot removes the plane's offset from the result.
  projectAlong(KyGePoint3d::kOrigin, direction, foot, planeCoordinates);
  out = tip - foot;
  return kQvOk;
}

bool QvBaseGeoPlane::isEqualTo(const QvBaseGeoSurface& other) const {
  const auto* plane = dynamic_cast<const QvBaseGeoPlane*>(&other);
  return plane && qvBasePointsEqual(origin_, plane->origin_) && normal_.equals(plane->normal_) &&
         xAxis_.equals(plane->xAxis_);
}
