/*
 * Searches, step by step from a starting guess, for the place on a curve nearest to a target, or
 * for the parameters at which two curves meet or come nearest. At each step a curve is replaced by
 * the line, circle or resting point that fits it at the current parameter, and the step leads to
 * where these simple shapes would meet or be nearest. The convergence test comes before the choice
 * of a step, since it also stores the distance. A search that stops early can still return
 * `kQvOk`, so its distance tells how near it came.
 */
#include "curvekernel/algorithms/iterations.h"

namespace {

// Searches that haven't arrived after this many steps won't.
constexpr int kMostSteps = 21;

// A step that is longer than this has lost the curve.
double longestStep(const QvBaseCurve& curve) {
  // An open curve allows steps of 100 times its range, because a step may overshoot and come back.
  return curve.period() != 0 ? curve.period() : 100 * (curve.endParam() - curve.startParam());
}

// Up to |t| = 1 the limit is 1e-15, beyond that it grows with t: at t = 1000 a step of 1e-12 no
// longer counts.
bool isNoStep(double step, double t) { return std::abs(step) <= std::max(1.0, std::abs(t)) * 1e-15; }

double distanceSqrdFromAbove(const KyGePoint3d& a, const KyGePoint3d& b) {
  return (a.convertXYPlanar2d() - b.convertXYPlanar2d()).lengthSqrd();
}

}  // namespace

// The arc to the new direction, divided by the speed, is the step of the parameter. The radius has
// a sign, negative where the curve bends right, so that a turn against the bend steps backwards.
// With radius 2 and speed 4, a quarter turn to the left gives 2 * 1.571 / 4 = 0.785.
double QvLocalElement::turnTo(const KyGeVector3d& direction) const {
  double angle;
  qvBaseVecAngle(point - center, direction, &angle);
  return radius * angle / speed;
}

int localElement(const QvBaseCurve& curve, double t, QvLocalElement* element) {
  double curvature;
  if (const int status =
          curve.evalTangentAndCurvature(t, &element->point, &element->tangent, &curvature, &element->speed))
    return status;
  element->center = element->point;
  // A curve that turns by less than this per unit of the parameter counts as a line.
  constexpr double kLeastBend = 0.001;
  // The product is the turn in radians per unit of the parameter. At speed 1 a radius of 500 gives
  // 0.002 and a circle, a radius of 2000 gives 0.0005 and a line. Passing this test also means
  // that the speed isn't zero, which `turnTo` divides by.
  if (std::abs(curvature * element->speed) > kLeastBend) {
    element->radius = 1 / curvature;
    element->center += qvBaseLeftOf(element->tangent) * element->radius;
  } else if (element->speed >= QvBase::kTiny) {
    element->radius = QvBase::kInfinite;
  } else {
    element->radius = element->speed = 0;
  }
  return kQvOk;
}

int QvBaseCurveComputePushBack::run(double seed) {
  const double longest = longestStep(*curve_);
  t = seed;
  done = false;
  int status;
  for (int steps = 0; !(status = localElement(*curve_, t, &element_)); ++steps) {
    point = element_.point;
    // `isConverged` has to come first, as it sets `distSq` for the current point even when the
    // search ends here for another reason.
    if (isConverged() || element_.isPoint() || steps == kMostSteps) break;
    status = element_.isLine() ? stepLine() : stepCircle();
    // The comparison is negated so that a step that is not a number ends the search too. Leaving
    // before `t` moves keeps `t`, `point` and `distSq` together.
    if (status || done || !(std::abs(step_) <= longest) || isNoStep(step_, t)) break;
    t += step_;
  }
  return curve_->normalizeParam(t) ? status : kQvNothing;
}

int QvBaseCurveComputePushBack::stepLine() {
  step_ = element_.stepTo(target_);
  return kQvOk;
}

int QvBaseCurveComputePushBack::stepCircle() {
  double angle;
  // A target in the center has no direction to turn to, which ends the search where it is.
  done = qvBaseVecAngle(point - element_.center, target_ - element_.center, &angle) != kQvOk;
  step_ = element_.radius * angle / element_.speed;
  return kQvOk;
}

bool QvBaseCurveComputePushBack::isConverged() {
  distSq = (point - target_).lengthSqrd();
  return distSq < tolSq_;
}

int QvBaseCurveComputeXYPushBack::stepLine() {
  const KyGeVector3d flat(element_.tangent.x, element_.tangent.y, 0);
  const bool isUpright = flat.length() <= QvBase::kSmall;
  // Seen from above a sloping tangent is shorter, so the step must be longer: with the tangent
  // (0.6, 0, 0.8), speed 1 and a target 3 away in x, it is 0.6 * 3 / 0.36 = 5. An upright tangent
  // can't get nearer, and its zero step ends the search.
  step_ = isUpright ? 0 : flat.dotProduct(target_ - point) / (flat.lengthSqrd() * element_.speed);
  return kQvOk;
}

bool QvBaseCurveComputeXYPushBack::isConverged() {
  distSq = distanceSqrdFromAbove(point, target_);
  return distSq < tolSq_;
}

int QvBase2dCurveCompute::takeElements() {
  for (int i = 0; i < 2; ++i) {
    if (const int status = localElement(*curves_[i], i == 0 ? s : t, &elements_[i])) return status;
    points[i] = elements_[i].point;
  }
  return kQvOk;
}

int QvBase2dCurveCompute::chooseStep() {
  const QvLocalElement &a = elements_[0], &b = elements_[1];
  // A curve that rests in a point keeps this zero. When both rest, `run` sees two zero steps and
  // stops.
  steps_[0] = steps_[1] = 0;
  if (a.isPoint() && b.isPoint()) return kQvOk;
  if (a.isPoint() || b.isPoint()) {
    const int point = b.isPoint(), other = 1 - point;
    return elements_[other].isLine() ? stepPointLine(point, other) : stepPointCircle(point, other);
  }
  // Next to a crossing the tangents lead to it as well as the circles, whose centers are far and rounded.
  const double sine = qvBaseVecTriple(a.tangent, b.tangent);
  // The smaller radius is that of the sharper bend. Where the curves nearly touch, the sine is
  // close to 0 and so is the limit, which leaves such places to the circles.
  const double radius = std::min(std::abs(a.radius), std::abs(b.radius));
  if ((a.isLine() && b.isLine()) || std::sqrt(distSq) < QvBase::kSmall * radius * sine * sine)
    return stepLineLine();
  // The flags serve as indices: if the second curve is the line, they give 1 for the line and 0
  // for the circle.
  if (a.isLine() || b.isLine()) return stepLineCircle(b.isLine(), a.isLine());
  return stepCircleCircle();
}

int QvBase2dCurveCompute::run(double s0, double t0) {
  const double longestA = longestStep(*curves_[0]), longestB = longestStep(*curves_[1]);
  s = s0;
  t = t0;
  done = false;
  int status;
  for (int steps = 0; !(status = takeElements()); ++steps) {
    if (isConverged() || steps == kMostSteps) break;
    status = chooseStep();
    if (status || done || !(std::abs(steps_[0]) <= longestA && std::abs(steps_[1]) <= longestB)) break;
    // One curve may stand still while the other moves, so both steps have to vanish.
    if (isNoStep(steps_[0], s) && isNoStep(steps_[1], t)) break;
    s += steps_[0];
    t += steps_[1];
  }
  return curves_[0]->normalizeParam(s) && curves_[1]->normalizeParam(t) ? status : kQvNothing;
}

// Meant for after `run`, at the parameters it found: directions or radii are compared, but not
// positions. A search that set `done` counts as coincident at once, and a failed evaluation
// doesn't.
bool QvBase2dCurveCompute::isCoincident() {
  constexpr double kSameDirection = 5e-6, kSameRadius = 1e-4;
  if (done || takeElements()) return done;
  const QvLocalElement &a = elements_[0], &b = elements_[1];
  if (a.isLine() && b.isLine())
    return done = std::abs(qvBaseVecTriple(a.tangent, b.tangent)) <= kSameDirection &&
                  a.tangent.dotProduct(b.tangent) > 0;
  // Radii have signs, so equal circles that bend opposite ways differ by twice the radius and
  // fail. Radii of 10 and 10.0005 pass, as 0.0005 is below 0.001.
  return done =
             std::abs(a.radius - b.radius) <= kSameRadius * std::max(std::abs(a.radius), std::abs(b.radius));
}

int QvBase2dCurveComputeDist::stepPointLine(int point, int line) {
  steps_[line] = elements_[line].stepTo(points[point]);
  return kQvOk;
}

int QvBase2dCurveComputeDist::stepPointCircle(int point, int circle) {
  const KyGeVector3d direction = points[point] - elements_[circle].center;
  // Next to the center of a circle every direction is as good.
  done = direction.length() < 0.001 * elements_[circle].speed;
  if (!done) steps_[circle] = elements_[circle].turnTo(direction);
  return kQvOk;
}

int QvBase2dCurveComputeDist::stepLineLine() {
  const QvLocalElement &a = elements_[0], &b = elements_[1];
  const KyGeVector3d gap = b.point - a.point;
  const double sine = qvBaseVecTriple(a.tangent, b.tangent);
  const bool isParallel = std::abs(sine) <= QvBase::kTiny;
  // Parallel lines meet halfway, each taking half the way. Otherwise both go to the crossing: from
  // (0, 0) along x, and from (3, -2) along y, the ways are 3 and 2.
  steps_[0] = isParallel ? a.stepTo(b.point) / 2 : qvBaseVecTriple(gap, b.tangent) / sine / a.speed;
  steps_[1] = isParallel ? b.stepTo(a.point) / 2 : qvBaseVecTriple(gap, a.tangent) / sine / b.speed;
  return kQvOk;
}

int QvBase2dCurveComputeDist::stepLineCircle(int lineIndex, int circleIndex) {
  const QvLocalElement &line = elements_[lineIndex], &circle = elements_[circleIndex];
  const KyGeVector3d fromCenter = line.point - circle.center;
  const auto turnFor = [&](double along) { return circle.turnTo(fromCenter + line.tangent * along); };
  double along = -fromCenter.dotProduct(line.tangent);
  const double halfChordSqrd =
      circle.radius * circle.radius - (fromCenter + line.tangent * along).lengthSqrd();
  // A line that passes 3 from the center of a circle of radius 5 crosses it 4 before and 4 after
  // the nearest place, and the crossing with the smaller turn of the circle is taken. Without a
  // crossing the line goes to the place nearest to the center.
  if (halfChordSqrd > QvBase::kTiny) {
    const double half = std::sqrt(halfChordSqrd);
    along += std::abs(turnFor(along + half)) < std::abs(turnFor(along - half)) ? half : -half;
  }
  steps_[lineIndex] = along / line.speed;
  steps_[circleIndex] = turnFor(along);
  return kQvOk;
}

int QvBase2dCurveComputeDist::turnBothTo(const KyGeVector3d& directionA, const KyGeVector3d& directionB) {
  steps_[0] = elements_[0].turnTo(directionA);
  steps_[1] = elements_[1].turnTo(directionB);
  return kQvOk;
}

int QvBase2dCurveComputeDist::stepCircleCircle() {
  const QvLocalElement &a = elements_[0], &b = elements_[1];
  const bool isALarger = std::abs(a.radius) > std::abs(b.radius);
  const QvLocalElement &larger = isALarger ? a : b, &smaller = isALarger ? b : a;
  const double large = std::abs(larger.radius), small = std::abs(smaller.radius);
  KyGeVector3d axis = smaller.center - larger.center;
  const double distance = axis.length(), slack = (large + small) * QvBase::kTiny;
  if ((done = distance < slack)) return kQvOk;
  if (distance >= large + small - QvBase::kSmall) return turnBothTo(b.center - a.center, a.center - b.center);
  // The smaller circle lies inside the larger one, so both turn the same way along the axis. With
  // radii 5 and 1 and centers 2 apart, the nearest points are 5 and 3 from the larger center.
  if (distance <= large - small + slack) return turnBothTo(axis, axis);
  if ((done = 2 * large * distance < slack)) return kQvOk;

  if (const int status = qvBaseVecNormalize(axis)) return status;
  // The law of cosines: radii 4 and 3 with centers 5 apart give 32 / 40 = 0.8, so the crossings
  // lie 3.2 along the axis and 2.4 aside. Rounding can lift the cosine above 1, hence the lower
  // bound of 0 under the root.
  const double cosine = (large * large - small * small + distance * distance) / (2 * large * distance);
  const KyGeVector3d aside = qvBaseLeftOf(axis) * (large * std::sqrt(std::max(0.0, 1 - cosine * cosine)));
  // Of the two crossings the one on the side where the points are.
  const bool isLeft = aside.dotProduct((a.point - a.center) + (b.point - b.center)) > 0;
  const KyGePoint3d crossing = larger.center + axis * (large * cosine) + (isLeft ? aside : -aside);
  return turnBothTo(crossing - a.center, crossing - b.center);
}

bool QvBase2dCurveComputeDist::isConverged() {
  distSq = (points[0] - points[1]).lengthSqrd();
  // Equality counts, so points that coincide exactly arrive even with a tolerance of zero.
  return distSq <= tolSq_;
}

bool QvBase2dCurveComputeXYDist::isConverged() {
  distSq = distanceSqrdFromAbove(points[0], points[1]);
  return distSq < tolSq_;
}
