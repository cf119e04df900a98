/*
 * Answers questions in the plane by asking the kernel's curve, whose points have a z that is
 * dropped here. The status of the kernel becomes a bool, and a missing curve counts as a failure.
 */
#include "curvekernel/curves/curve_wrapper.h"

namespace {

bool takeEnd(const QvBaseCurve* curve, int (QvBaseCurve::*end)(KyGePoint3d*) const, KyGePoint2d& point) {
  KyGePoint3d found;
  // The kernel writes into a local point, so a failure leaves the caller's as it was.
  if (!curve || (curve->*end)(&found) != kQvOk) return false;
  point = found.convertXYPlanar2d();
  return true;
}

}  // namespace

KyGePoint2d KoGeCurve2d::closestPointTo(const KyGePoint2d& point, bool& ok, const KyGeTol&) const {
  KyGePoint3d closest;
  double param = 0, distance = 0;
  ok = curve_ && curve_->closestPointTo(point, &closest, &param, &distance) == kQvOk;
  return ok ? closest.convertXYPlanar2d() : KyGePoint2d::kOrigin;
}

void KoGeCurve2d::getInterval(KyGeInterval& interval) const {
  // Stays as the answer when there is no curve.
  interval.set(0, 1);
  if (curve_) curve_->getInterval(interval);
}

void KoGeCurve2d::getInterval(KyGeInterval& interval, KyGePoint2d& start, KyGePoint2d& end) const {
  getInterval(interval);
  hasStartPoint(start);
  hasEndPoint(end);
}

bool KoGeCurve2d::hasStartPoint(KyGePoint2d& point) const {
  return takeEnd(curve_, &QvBaseCurve::startPoint, point);
}
bool KoGeCurve2d::hasEndPoint(KyGePoint2d& point) const {
  return takeEnd(curve_, &QvBaseCurve::endPoint, point);
}
