#include "geometry/curves/arc2d.h"

#include <limits>
#include <numbers>

// A number next to `coordinate`, but another one however large that is.
static double nextTo(double coordinate) {
  const double moved = coordinate + 1e-9;
  return moved > coordinate ? moved : std::nextafter(coordinate, std::numeric_limits<double>::max());
}

KyGeCircArc2d::KyGeCircArc2d(const KyGePoint2d& start, const KyGePoint2d& end, double bulge, bool isHeight) {
  const KyGePoint2d to = start == end ? KyGePoint2d(nextTo(start.x), nextTo(start.y)) : end;
  if (isHeight) bulge /= start.distanceTo(to) / 2;
  constexpr double kFlattest = 1e-9;
  const bool isCurved = std::abs(bulge) > kFlattest && std::isfinite(bulge);
  kernel_ = KgeCircArc(start, to, isCurved ? bulge : kFlattest);
}

void KyGeCircArc2d::getAbsoluteAngles(double& start, double& end) const {
  const double reference = refVec().angle(), span = endAng() - startAng();
  start = 0;
  end = kgeTurn;
  if (isFullTurn(0, span)) return;
  start = isClockWise() ? reference - endAng() : reference + startAng();
  start -= kgeTurn * std::floor(start / kgeTurn);
  end = start + span;
}

bool KyGeCircArc2d::getTangentPoint(const KyGePoint2d& point, int& count, KyGePoint2d& p1,
                                    KyGePoint2d& p2) const {
  const KyGeVector2d towards = point - center();
  const double distance = towards.length(), height = distance - radius();
  const double limit = KyGeContext::gTol.equalPoint();
  count = 0;
  if (!(height >= -limit)) return false;
  if (height < limit) {
    count = 1;
    p1 = point;
    return true;
  }
  count = 2;
  const double cosine = radius() / distance, sine = std::sqrt(height * (distance + radius())) / distance;
  const KyGeVector2d along = towards * (radius() / distance * cosine),
                     across = towards.perpVector() * (radius() / distance * sine);
  p1 = center() + along + across;
  p2 = center() + along - across;
  return true;
}

bool KyGeCircArc2d::intersectWith(const KyGeCircArc2d& other, int& count, KyGePoint2d& p1, KyGePoint2d& p2,
                                  const KyGeTol& tol) const {
  return kernel_.intersectWith(other.kernel_, count, p1, p2, tol);
}

bool KyGeCircArc2d::intersectWith(const KyGeCurve2d& other, int& count, KyGePoint2d& p1, KyGePoint2d& p2,
                                  const KyGeTol& tol) const {
  const KgeLinear* line = kgeAsLinear(other.kernelCurve());
  return line && kernel_.intersectWith(*line, count, p1, p2, tol);
}

bool getBulgeArcMidPoint(const KyGePoint2d& start, const KyGePoint2d& end, double bulge,
                         KyGePoint2d& middle) {
  const KyGeVector2d half = (end - start) / 2;
  middle = start == end ? start : start + half - half.perpVector() * bulge;
  return true;
}

bool calcBulgeFrom3Points(const KyGePoint2d& start, const KyGePoint2d& middle, const KyGePoint2d& end,
                          double& bulge) {
  bulge = 0;
  if (start == middle || start == end || middle == end) return false;
  // At the middle point the way turns by half the angle of the arc.
  const KyGeVector2d in = middle - start, out = end - middle;
  const double turn = std::atan2(in.crossProduct(out), in.dotProduct(out));
  // No arc leads over a point that lies on the line beyond one of the ends.
  if (QvT::IsEqual(std::abs(turn), std::numbers::pi, KyGe::kNoAngle)) return false;
  bulge = std::tan(turn / 2);
  return true;
}
