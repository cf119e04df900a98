/*
 * Joins curves into paths and answers questions about a path by asking its curves one after the
 * other. A region builds on this to place a point: it first measures the distance to its paths,
 * then counts how often a ray from the point crosses them. After curves are appended, `update`
 * must run before the end parameters and the closed flag can be relied on.
 */
#include "curvekernel/curves/path.h"

#include "curvekernel/curves/line.h"

namespace {

template <class Value>
void give(Value* out, const Value& value) {
  if (out) *out = value;
}

}  // namespace

int QvBaseGeoPath::append(QvCurvePtr curve, bool isJoined) {
  // One such curve marks the whole path, and later joined ones don't clear the mark.
  if (!isJoined) setFlag(kNotJoined, true);
  return QvBaseGeoObjectArray::append(std::move(curve));
}

int QvBaseGeoPath::appendPath(QvBaseGeoObjectArray& other) {
  appendRange(other, 0, other.count());
  other.freeStorage();
  // Only the end parameter is renewed here; the start and the closed flag wait for `update`.
  if (!isEmpty()) endParam_ = entries_.back()->endParam();
  return kQvOk;
}

int QvBaseGeoPath::update() {
  if (isEmpty()) return kQvNothing;
  startParam_ = entries_.front()->startParam();
  endParam_ = entries_.back()->endParam();
  KyGePoint3d start, end;
  setFlag(kClosed, !startPoint(&start) && !endPoint(&end) && start.distanceTo(end) < QvBase::kSmall);
  return kQvOk;
}

int QvBaseGeoPath::countRayCrossings(const QvBaseGeoLine& ray, int* count) const {
  if (flags_ & (kIgnored | kNoCrossings)) return kQvOk;
  for (const QvCurvePtr& curve : entries_) {
    if (const int status = curve->rayCrossings(ray, count)) return status;
  }
  return kQvOk;
}

int QvBaseGeoPath::intersectWith(const QvBaseCurve* other, bool keepZero, double* minPos, double* maxPos,
                                 double* maxNeg, double* minNeg) const {
  if (flags_ & kIgnored) return kQvOk;
  for (const QvCurvePtr& curve : entries_) {
    if (const int status = curve->intersectionParamBounds(other, keepZero, minPos, maxPos, maxNeg, minNeg))
      return status;
  }
  return kQvOk;
}

void QvBaseGeoPath::closestCurve(const KyGePoint3d& q, KyGePoint3d* p, double* distance, QvBaseCurve** curve,
                                 double* param, int* index) const {
  struct Place {
    int index = -1;
    KyGePoint3d point;
    double param = 0, distance = QvBase::kInfinite;
  } best;
  for (int i = 0; i < count(); ++i) {
    Place place{.index = i, .point = {}};
    // The start of a curve is the end of the one before.
    const int status = at(i)->closestPointTo(q, &place.point, &place.param, &place.distance, i > 0);
    // Curves that fail are passed over, and of equally near ones the first wins.
    if (!status && place.distance < best.distance) best = place;
  }
  give(p, best.point);
  give(distance, best.distance);
  give(curve, at(best.index));
  give(param, best.param);
  give(index, best.index);
}

int QvBaseGeoRegion::pointContainment(const KyGePoint3d& q, double tol, int* where) const {
  // A fixed seed gives the same rays for the same question, but also restarts the sequence for
  // other users of `qvRandom`.
  qvRandom.seed(0);
  *where = kOnBoundary;
  for (const auto& path : entries_) {
    double distance = QvBase::kInfinite;
    // An ignored path keeps the infinite distance and so is never the boundary.
    if (!path->isFlag4Set()) path->closestCurve(q, nullptr, &distance);
    if (distance <= std::max(QvBase::kSmall, tol)) return kQvOk;
  }
  *where = kOutside;
  for (int attempt = 0; attempt < 5 && !isEmpty(); ++attempt) {
    const double angle = qvBaseRandomFraction() * QvBase::kArcFullTurn;
    const QvBaseGeoRay ray(q, {std::cos(angle), std::sin(angle), 0});
    int crossings = 0;
    // Any status but `kQvOk` spoils the count, so the next attempt starts again from 0 at another
    // angle. After five the point counts as outside.
    if (std::any_of(begin(), end(),
                    [&](const auto& path) { return path->countRayCrossings(ray, &crossings); }))
      continue;
    // A point in a hole crosses the hole and the outer path, 2 in all, and is outside.
    if (crossings % 2 == 1) *where = kInside;
    break;
  }
  return kQvOk;
}
