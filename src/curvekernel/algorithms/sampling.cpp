// Points and knots along any curve that can be evaluated.

#include "curvekernel/basics/knots.h"
#include "curvekernel/curves/base_curve.h"

namespace {

struct Place {
  double t;
  KyGePoint3d point;
};

// Goes along a curve in chords that deviate by a little less than the tolerance.
class ChordWalk {
 public:
  ChordWalk(const QvBaseCurve& curve, const Place& start, double end, double tol)
      : curve_(curve), at_(start), end_(end), limit_(tol * tol), step_((end - start.t) / 32) {}

  const Place& at() const { return at_; }

  // Searches the end of the next chord. It is long enough when the square of its deviation is more than a
  // quarter of what is allowed; the next try aims at 0.6 of that.
  int advance() {
    // The farthest end that was good, and the nearest that wasn't.
    double good = at_.t, bad = end_;
    bool isEndTried = false;
    Place next{std::min(at_.t + step_, end_), {}};
    for (int tries = 1;; ++tries) {
      double error;
      if (const int status = curve_.evalPoint(next.t, &next.point)) return status;
      if (const int status = probe(next, &error)) return status;
      const bool isGood = error <= limit_;
      (isGood ? good : bad) = next.t;
      isEndTried |= !isGood;
      if ((isGood && error > 0.25 * limit_) || bad < good + QvBase::kTiny || tries == 99) break;

      // The square of the deviation grows with the fourth power of the chord.
      const double factor = std::pow(0.6 * limit_ / error, 0.25), middle = (good + bad) / 2;
      double t = at_.t + factor * (next.t - at_.t);
      if (error < QvBase::kTiny) t = tries == 1 || !isEndTried ? bad : middle;
      if (error >= QvBase::kTiny && std::abs(factor - 1) <= 0.2) t = middle;
      if (t > bad && !isEndTried) t = end_;
      next.t = t >= good && t <= bad ? t : middle;
    }
    step_ = next.t - at_.t;
    at_ = next;
    return kQvOk;
  }

 private:
  // The largest square of a deviation at up to three random places. They are random so that no symmetry of
  // the curve hides one.
  int probe(const Place& next, double* error) const {
    *error = 0;
    Place middle, other;
    int status = probeBetween(at_, next, &middle, error);
    if (!status && *error <= limit_) status = probeBetween(at_, middle, &other, error);
    if (!status && *error <= limit_) status = probeBetween(middle, next, &other, error);
    return status;
  }

  int probeBetween(const Place& a, const Place& b, Place* probe, double* error) const {
    // In the middle third.
    probe->t = a.t + (b.t - a.t) * 0.3333 * (qvBaseRandomFraction() + 1);
    if (const int status = curve_.evalPoint(probe->t, &probe->point)) return status;
    const KyGeVector3d chord = b.point - a.point, toProbe = probe->point - a.point;
    const double area = qvBaseVecTriple(chord, toProbe), reach = toProbe.lengthSqrd();
    *error = std::max(*error, reach <= QvBase::kTiny ? chord.lengthSqrd() : 4 * area * area / reach);
    return kQvOk;
  }

  const QvBaseCurve& curve_;
  Place at_;
  const double end_, limit_;
  double step_;
};

// Goes along a curve in windows, each nearly as wide as a cubic can follow it.
class WindowWalk {
 public:
  WindowWalk(const QvBaseCurve& curve, double tol)
      : curve_(curve),
        tol_(tol),
        end_(curve.endParam()),
        range_(end_ - curve.startParam()),
        t_(curve.startParam()),
        width_(range_) {}

  double at() const { return t_; }
  double width() const { return width_; }
  bool isDone() const { return t_ >= end_; }

  int advance() {
    KyGePoint3d window[9];
    if (const int status = curve_.evalPoint(t_, window)) return status;
    const double leastStep = range_ / 10000;
    double accepted = t_, rejected = QvBase::kInfinite;
    for (int tries = 0; tries < 100; ++tries) {
      double error;
      int status = curve_.flatnessError(t_, width_, tol_, window, &error);
      // Not every curve goes on beyond its end.
      if (status && status != kQvNothing && t_ + width_ > end_) {
        width_ = std::nextafter(end_ - t_, 0);
        status = curve_.flatnessError(t_, width_, tol_, window, &error);
      }
      if (status && status != kQvNothing) return status;
      (status ? rejected : accepted) = t_ + width_;
      if (accepted > end_ - QvBase::kTiny * range_) accepted = end_;
      if ((!status && error > 0.7 * tol_) || accepted >= end_ || rejected - accepted < leastStep) break;

      double next = error < QvBase::kTiny ? end_ : t_ + width_ * std::pow(0.85 * tol_ / error, 0.25);
      if (!(next <= rejected - leastStep && next >= accepted + leastStep)) next = (rejected + accepted) / 2;
      width_ = std::min(next - t_, range_);
    }
    // At a corner no window is flat enough.
    t_ = std::min(accepted - t_ >= QvBase::kTiny ? accepted : t_ + width_, end_);
    return kQvOk;
  }

 private:
  const QvBaseCurve& curve_;
  const double tol_, end_, range_;
  double t_, width_;
};

bool closesSmoothly(const QvBaseCurve& curve) {
  KyGeVector3d atStart[3], atEnd[3];
  if (curve.evalDerivs(curve.startParam(), 2, atStart) || curve.evalDerivs(curve.endParam(), 2, atEnd))
    return false;
  return std::equal(atStart, atStart + 3, atEnd, [](const KyGeVector3d& a, const KyGeVector3d& b) {
    return qvBasePointsEqual(a.asPoint(), b.asPoint());
  });
}

// `kQvTooManyKnots` when the tolerance is too fine.
int placeKnots(const QvBaseCurve& curve, double tol, int startCopies, QvBaseGeoKnots& knots) {
  WindowWalk walk(curve, tol);
  for (int i = 0; i < startCopies; ++i) knots.append(walk.at());
  while (true) {
    if (const int status = walk.advance()) return status;
    if (walk.isDone()) break;
    if (const int status = knots.insertKnots(walk.at(), knots.count(), 1)) return status;
  }
  // The last span would be as short as chance makes it.
  const int n = knots.count();
  if (n > 4) knots[n - 1] = std::max(walk.at() - walk.width(), (walk.at() + knots[n - 2]) / 2);
  knots.setKnotAt(n, walk.at());
  return kQvOk;
}

}  // namespace

int QvBaseCurve::sampleRange(double t0, double t1, double tol, const QvBaseGeoTransform* transform,
                             QvBaseGeoCacheObject* out) const {
  if (!std::isfinite(t1 - t0)) return kQvBadArgument;
  if (t0 + QvBase::kSmall > t1) return kQvOk;
  qvRandom.seed(0);
  const auto store = [&](const Place& at) {
    return out->addPoint(qvBaseTransformed(transform, at.point), at.t);
  };
  Place start{t0, {}}, end{t1, {}};
  if (const int status = evalPoint(t0, &start.point)) return status;
  if (const int status = out->hasPoints() ? kQvOk : store(start)) return status;
  ChordWalk walk(*this, start, t1, tol);
  for (int chords = 1; chords < 4095; ++chords) {
    if (const int status = walk.advance()) return status;
    if (walk.at().t >= t1) break;
    if (const int status = store(walk.at())) return status;
  }
  if (const int status = evalPoint(t1, &end.point)) return status;
  return store(end);
}

int QvBaseCurve::flatnessError(double t0, double h, double tol, KyGePoint3d window[9], double* error) const {
  const auto evaluate = [&](int first) {
    int status = kQvOk;
    for (int i = first; i <= 8 && !status; i += 2) status = evalPoint(t0 + i * h / 8, &window[i]);
    return status;
  };
  // The fourth difference of five points along the curve: 0 for a cubic. At half the steps it is a sixteenth.
  const auto isFlat = [&](int first, int stride, double factor) {
    const auto at = [&](int i) { return window[first + i * stride] - window[first]; };
    const double difference = (6 * at(2) - 4 * (at(1) + at(3)) + at(4)).length();
    *error = std::max(factor * difference, *error);
    return *error <= tol;
  };
  *error = 0;
  if (const int status = evaluate(2)) return status;
  if (!isFlat(0, 2, 1)) return kQvNothing;
  if (const int status = evaluate(1)) return status;
  return isFlat(0, 1, 16) && isFlat(4, 1, 1) ? kQvOk : kQvNothing;
}

int QvBaseCurve::approxKnots(double tol, QvBaseGeoKnots* out) const {
  *out = {};
  // How far a window may be from a cubic, for the spline over all windows to stay within the tolerance.
  double flatness = 0.035 * std::abs(tol);
  if (!(flatness > QvBase::kTiny && endParam() - startParam() >= QvBase::kTiny)) return kQvSingular;
  const int startCopies = closesSmoothly(*this) ? 2 : 4;
  for (int pass = 0; pass < 10; ++pass, flatness *= 4) {
    QvBaseGeoKnots knots;
    const int status = placeKnots(*this, flatness, startCopies, knots);
    if (!status) *out = std::move(knots);
    if (status != kQvTooManyKnots) return status;
  }
  return kQvFailed;
}
