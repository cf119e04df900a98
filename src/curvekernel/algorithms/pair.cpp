/*
 * Crosses two curves of any kind and does the work around that: fillets, hidden crossings seen
 * along a direction, self-crossings and overlap. `withPair` orders the curves by type and hands
 * the suiting pair to a callback, so each pair lives only for that call or is copied out. The
 * pair's `intersect` empties both arrays and fills them, and only then may `addEndPointHits` merge
 * the ends in, as it compares them with what is there. For chains `meetMembers` runs the whole way
 * again for each two members and turns their parameters into those of the chain. A status other
 * than `kQvOk` ends the work at once.
 */
#include "curvekernel/algorithms/pair.h"

#include "curvekernel/algorithms/iterations.h"
#include "curvekernel/algorithms/meeting_search.h"
#include "curvekernel/basics/plane.h"
#include "curvekernel/curves/arc.h"
#include "curvekernel/curves/line.h"
#include "curvekernel/curves/nurbs.h"
#include "curvekernel/curves/wrapped_curves.h"

// Any two curves. Lines and arcs among themselves are in pair_formulas.cpp.

namespace {

// Serves for seeds, limits and results alike. The order is that of the pair's own `first` and
// `second`, which is not the caller's order when the pair is swapped.
struct ParamPair {
  double first, second;
};

// Searches until the points are within `precision`, and is content when it ends with them within `tol`.
int solve(const QvQxPair& pair, const ParamPair& seeds, double precision, double tol, ParamPair* found) {
  QvBase2dCurveComputeDist search(pair.first, pair.second, precision);
  if (const int status = search.run(seeds.first, seeds.second)) return status;
  // Written as a negation so that a distance that is no number also ends in `kQvNothing`. `*found`
  // is written only on success.
  if (!(search.distSq <= tol * tol)) return kQvNothing;
  *found = {search.s, search.t};
  return kQvOk;
}

// Pairs each member of either curve with each of the other. A curve that is no chain is its only member.
template <class Meet>
int meetMembers(const QvQxPair& pair, QvBaseDoubleArray* onFirst, QvBaseDoubleArray* onSecond,
                const Meet& meet) {
  // These helpers let one double loop serve both chains and single curves: a curve that is no
  // chain counts as one member, itself, and its parameters pass through unchanged.
  const auto asChain = [](const QvBaseCurve* curve) {
    return dynamic_cast<const QvBaseCompositeCurve*>(curve);
  };
  const auto countOf = [&](const QvBaseCurve* curve) {
    return asChain(curve) ? asChain(curve)->members().count() : 1;
  };
  const auto memberOf = [&](const QvBaseCurve* curve, int i) {
    return asChain(curve) ? asChain(curve)->members().at(i) : curve;
  };
  // `compositeParam` counts members from 1, hence `i + 1`, and `t` is overwritten with the chain's
  // parameter. One that can't be converted is left out. Each list is sorted by itself, so
  // afterwards the same index in both no longer means the same point.
  const auto collect = [&](const QvBaseCurve* curve, int i, const QvBaseDoubleArray& found,
                           QvBaseDoubleArray* out) {
    for (double t : found) {
      if (!asChain(curve) || !compositeParam(*asChain(curve), i + 1, t, &t))
        out->insertSorted(t, QvBase::kSmall);
    }
  };
  onFirst->removeAll();
  onSecond->removeAll();
  for (int i = 0; i < countOf(pair.first); ++i) {
    for (int j = 0; j < countOf(pair.second); ++j) {
      QvBaseDoubleArray foundA, foundB;
      const int status = meet(memberOf(pair.first, i), memberOf(pair.second, j), &foundA, &foundB);
      if (status) return status;
      if (foundA.count() != foundB.count()) continue;
      collect(pair.first, i, foundA, onFirst);
      collect(pair.second, j, foundB, onSecond);
    }
  }
  return kQvOk;
}

// Calls `use` with the pair that suits the curves, which needs no memory.
template <class Use>
int withPair(const QvBaseCurve* a, const QvBaseCurve* b, bool allowSwap, const Use& use) {
  // The swap touches only this function's own copies of the pointers. The callback still sees the
  // caller's order, and `swapped` tells the pair to answer in it.
  const bool swapped = a->curveType() > b->curveType();
  if (swapped && !allowSwap) return use(QvQxPair(a, b));
  if (swapped) std::swap(a, b);
  if (qvBaseAsLine(a) && qvBaseAsLine(b)) return use(QvZxs(a, b, swapped));
  if (qvBaseAsLine(a) && qvBaseAsArc(b)) return use(QvXxTyYf(a, b, swapped));
  if (qvBaseAsArc(a) && qvBaseAsArc(b)) return use(QvTyQxEllipArc(a, b, swapped));
  // The remaining tests lean on the order made above: chains have the highest type, so when `b` is
  // no chain, `a` is none either, and when only one is a chain, it is `b`.
  if (b->curveType() != kQvCompositeCurve) return use(QvQxPair(a, b, swapped));
  if (a->curveType() != kQvCompositeCurve) return use(QvQxCompositeCurve(a, b, swapped));
  return use(QvQxCompositeCompositeCurve(a, b, swapped));
}

}  // namespace

int QvQxPair::create(const QvBaseCurve* a, const QvBaseCurve* b, bool allowSwap,
                     std::unique_ptr<QvQxPair>* out) {
  // The pair is taken as `auto`, by value, to keep its exact class. Through a reference to
  // `QvQxPair`, `decltype` would lose the heir and its formulas.
  return withPair(a, b, allowSwap, [out](auto pair) {
    *out = std::make_unique<decltype(pair)>(pair);
    return kQvOk;
  });
}

int QvQxPair::intersectCurves(const QvBaseCurve* a, const QvBaseCurve* b, QvBaseDoubleArray* paramsA,
                              QvBaseDoubleArray* paramsB, double tol) {
  return withPair(a, b, true, [&](const QvQxPair& pair) {
    const double rounding = pair.rounding();
    // Raised before both steps, so that the search and the test of the ends use the same
    // tolerance. The lambda `addEnds` sees the raised value too.
    tol = std::max(tol, rounding);
    int status = pair.intersect(paramsA, paramsB, tol);
    const auto addEnds = [&](const QvBaseCurve* curve, const QvBaseCurve* other, QvBaseDoubleArray* onCurve,
                             QvBaseDoubleArray* onOther) {
      const bool isSegment = curve->curveType() == kQvSegment;
      // A failed search, or a failure with the first curve's ends, leaves `status` set, and then
      // no more ends are added.
      if (status || (isSegment && qvBaseAsLine(other))) return;
      // The members of a chain have met with their ends already.
      if (std::max(curve->curveType(), other->curveType()) == kQvCompositeCurve) return;
      status = addEndPointHits(curve, other, onCurve, onOther, isSegment ? rounding : tol);
    };
    // `a` and `b` are still in the caller's order here, as are the arrays, because `intersect`
    // undoes the swap. The second call sees what the first one added, so where an end touches an
    // end it can recognise the point instead of appending it again.
    addEnds(a, b, paramsA, paramsB);
    addEnds(b, a, paramsB, paramsA);
    return status;
  });
}

int QvQxPair::intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const {
  paramsA->removeAll();
  paramsB->removeAll();
  std::vector<QvMeeting> meetings;
  // On failure both arrays stay empty, since they were cleared first and are filled only from a
  // complete list.
  if (const int status = findMeetings(*first, *second, std::max(tol, rounding()), meetings)) return status;
  for (const QvMeeting& meeting : meetings)
    appendParamPair(meeting.first, meeting.second, swapped, paramsA, paramsB);
  return kQvOk;
}

int QvQxPair::filletParams(double fracA, double fracB, double* radius, double* tA, double* tB) const {
  *tA = *tB = 0;
  if (!(std::min(fracA, fracB) > QvBase::kSmall && std::max(fracA, fracB) <= 1)) return kQvFailed;
  const ParamPair corner{first->endParam(), second->startParam()};
  // The farthest parameters the circle may touch, measured back from the corner. If the first
  // curve runs from 0 to 10 and `fracA` is 0.25, the limit is 7.5, and a touch at 7 is refused.
  const ParamPair limit{std::lerp(corner.first, first->startParam(), fracA),
                        std::lerp(corner.second, second->endParam(), fracB)};
  KyGePoint3d p;
  KyGeVector3d arriving, leaving;
  double bendA, bendB;
  if (const int status = first->evalTangentAndCurvature(corner.first, &p, &arriving, &bendA)) return status;
  if (const int status = second->evalTangentAndCurvature(corner.second, &p, &leaving, &bendB)) return status;
  // The sign tells to which side the path turns at the corner. The circle must lie on that side,
  // so it becomes the sign of the offset distance below.
  double turn = qvBaseVecTriple(arriving, leaving);
  // Where the second curve doubles back, it lies on the side to which both bend least.
  if (std::abs(turn) <= QvBase::kTiny) turn = arriving.dotProduct(leaving) * (bendA + bendB);

  // The circle's center is where the two offsets cross.
  double distance = turn > 0 ? *radius : -*radius;
  // Tries the wanted radius, then half and a quarter of it: 8, 4, 2. `*radius` changes only on
  // success, so after `kQvNothing` the caller still has its own value.
  for (int tries = 0; tries < 3; ++tries, distance /= 2) {
    const QvBaseGeoOffsetCurve offsetA(first, distance), offsetB(second, distance);
    // The search depends on where it starts, so each radius gets two chances: from the corner
    // itself, then from the far limits.
    for (const ParamPair& seeds : {corner, limit}) {
      double s, t;
      if (solvePairFrom({&offsetA, &offsetB}, seeds.first, seeds.second, &s, &t, QvBase::kTiny)) continue;
      // The parameters found on the offsets are used as those of the curves. A crossing beyond a
      // limit isn't final, as the next seeds or a smaller radius may still fit.
      if (s < limit.first || t > limit.second) continue;
      *tA = s;
      *tB = t;
      *radius = std::abs(distance);
      return kQvOk;
    }
  }
  return kQvNothing;
}

int QvQxPair::apparentIntersect(const QvBaseGeoVector& direction, QvBaseDoubleArray* paramsA,
                                QvBaseDoubleArray* paramsB) const {
  paramsA->removeAll();
  paramsB->removeAll();
  // Both curves are flattened along `direction`, so that those which pass each other at different
  // depths meet in the plane. The crossings are then carried back to the curves in space.
  const QvBaseGeoPlane plane(direction);
  const QvCurvePtr seenA = first->projectOntoPlane(plane, nullptr, true);
  const QvCurvePtr seenB = second->projectOntoPlane(plane, nullptr, true);
  QvBaseDoubleArray onSeenA, onSeenB;
  if (!seenA || !seenB || intersectCurves(seenA.get(), seenB.get(), &onSeenA, &onSeenB, QvBase::kSmall))
    return kQvFailed;
  for (const double param : onSeenA) {
    KyGePoint3d p;
    // `p` first holds coordinates within the plane, then the point in space that they stand for.
    if (seenA->evalPoint(param, &p) || plane.evalPoint(p.x, p.y, p)) return kQvFailed;
    // Looks along the plane's normal from `p` for the place on the original curve. A curve on
    // which none is found gets no entry, which is why the two lists may differ in length.
    const auto collect = [&](const QvBaseCurve* curve, QvBaseDoubleArray* out) {
      double t;
      if (curve->projectedParamOf(p, plane.normal(), QvBase::kSmall, &t)) out->append(t);
    };
    collect(first, paramsA);
    collect(second, paramsB);
  }
  return kQvOk;
}

// Example: the first member runs from 0 to 2, the second from 5 to 8, and the offsets are {2}.
// Then 6 on member 2 becomes 6 - 5 + 2 = 3. The joint is 2 from either side, so a meeting there
// gets the same value from both members.
int compositeParam(const QvBaseCompositeCurve& composite, int member, double t, double* out) {
  const QvBaseDoubleArray& offsets = composite.memberOffsets();
  const QvBaseCurve* curve = composite.members().at(member - 1);
  // There is one offset fewer than members, because the first begins at 0. This check keeps
  // `offsets[member - 2]` within the list.
  if (!curve || member > offsets.count() + 1) return kQvFailed;
  *out = t - curve->startParam() + (member >= 2 ? offsets[member - 2] : 0);
  return kQvOk;
}

int QvQxCompositeCompositeCurve::intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB,
                                           double tol) const {
  // `meetMembers` fills its first array for `first`. When that is the caller's second curve, the
  // arrays must change places beforehand.
  if (swapped) std::swap(paramsA, paramsB);
  return meetMembers(*this, paramsA, paramsB,
                     [tol](auto... curvesAndParams) { return intersectCurves(curvesAndParams..., tol); });
}

int QvQxCompositeCompositeCurve::apparentIntersect(const QvBaseGeoVector& direction,
                                                   QvBaseDoubleArray* paramsA,
                                                   QvBaseDoubleArray* paramsB) const {
  return meetMembers(*this, paramsA, paramsB, [&](auto a, auto b, auto... params) {
    return QvQxPair(a, b).apparentIntersect(direction, params...);
  });
}

int QvQxCompositeCurve::intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const {
  if (const int status = QvQxCompositeCompositeCurve::intersect(paramsA, paramsB, tol)) return status;
  return paramsA->isEmpty() || paramsB->isEmpty() ? kQvFailed : kQvOk;
}

int appendParamPair(double onFirst, double onSecond, bool swapped, QvBaseDoubleArray* paramsA,
                    QvBaseDoubleArray* paramsB) {
  // With `swapped`, 0.2 on the first and 0.7 on the second curve put 0.7 into `paramsA` and 0.2
  // into `paramsB`.
  if (swapped) std::swap(onFirst, onSecond);
  paramsA->append(onFirst);
  return paramsB->append(onSecond);
}

// The arrays must be paired by index, since each entry is compared, replaced or removed in both at
// once.
int addEndPointHits(const QvBaseCurve* curve, const QvBaseCurve* other, QvBaseDoubleArray* paramsCurve,
                    QvBaseDoubleArray* paramsOther, double tol) {
  const auto offer = [&](const KyGePoint3d& end, double param) {
    double t;
    if (!passesPoint(*other, end, tol, &t)) return;
    // A touch, or a crossing at a small angle, may be found a little way off an end that comes near enough to
    // count too. Within `reach` both may be the same; then the end stands for them.
    KyGePoint3d middle;
    curve->evalPoint((curve->startParam() + curve->endParam()) / 2, &middle);
    const double near = std::max(tol, QvBase::kTiny), size = middle.distanceTo(end);
    // Curves crossing at an angle of 0.001 stay within `near` for about 1000 * near, while at a
    // touch the stretch grows with the square root of `near` and the size. With `near` 1e-4 and
    // `size` 10 the terms are 0.1 and 0.1 + 0.179, so `reach` is 0.279.
    const double reach = std::max(1000 * near, 0.01 * size + std::sqrt(32 * near * size));
    const auto isSame = [&](int i) {
      return isSameMeeting(*curve, *other, {(*paramsCurve)[i], (*paramsOther)[i]}, {param, t}, reach, near);
    };
    int place = 0;
    while (place < paramsCurve->count() && !isSame(place)) ++place;
    if (place == paramsCurve->count())
      return void(appendParamPair(param, t, false, paramsCurve, paramsOther));
    // One end may match several entries. The first is overwritten with the end and the later ones
    // go, from the back so that removing one doesn't shift those still to be tested. If entries 1
    // and 3 match, 3 is removed and 1 replaced.
    for (int i = paramsCurve->count() - 1; i > place; --i) {
      if (!isSame(i)) continue;
      paramsCurve->removeAt(i);
      paramsOther->removeAt(i);
    }
    (*paramsCurve)[place] = param;
    (*paramsOther)[place] = t;
  };
  KyGePoint3d end;
  // An end that can't be evaluated is passed over and isn't an error.
  if (!curve->startPoint(&end)) offer(end, curve->startParam());
  if (!curve->endPoint(&end)) offer(end, curve->endParam());
  return kQvOk;
}

int solvePairFrom(const QvQxPair& pair, double seedFirst, double seedSecond, double* onFirst,
                  double* onSecond, double tol) {
  ParamPair found;
  // Here `tol` is both the goal of the search and the limit for accepting its result. The outputs
  // keep their values on failure, and they follow the order of the pair, whatever `swapped` says.
  if (const int status = solve(pair, {seedFirst, seedSecond}, tol, tol, &found)) return status;
  *onFirst = found.first;
  *onSecond = found.second;
  return kQvOk;
}

// The curve is paired with itself, where equal parameters are always at distance 0. The seeds
// therefore have to start apart, each near its own passage, and the caller should check that `t1`
// and `t2` differ.
int solveSelfPair(const QvBaseCurve* curve, double seed1, double seed2, double* t1, double* t2, double tol) {
  return solvePairFrom({curve, curve}, seed1, seed2, t1, t2, std::max(tol, QvBase::kTiny));
}

int curvesOverlap(const QvBaseCurve* a, const QvBaseCurve* b, double tol, bool* overlap) {
  *overlap = false;
  // The test goes one way only: points of `b` are looked for on `a`. For two curves of the same
  // type, a short `b` lying on a long `a` overlaps, while with the two exchanged a random point
  // may well fall outside.
  if (a->curveType() > b->curveType()) std::swap(a, b);
  for (int i = 0; i < 3; ++i) {
    KyGePoint3d probe, nearest;
    KyGeVector3d deriv;
    double t, distance;
    if (const int status = qvBaseCurveRandomInnerPoint(b, &t, &probe, &deriv)) return status;
    if (const int status = a->closestPointTo(probe, &nearest, &t, &distance)) return status;
    // A single point that is off settles it, and the answer is then false with `kQvOk`.
    if (!(distance <= tol)) return kQvOk;
  }
  *overlap = true;
  return kQvOk;
}

int qvBaseCurveChordDirection(const QvBaseCurve* curve, KyGeVector3d* direction, double* length) {
  KyGePoint3d start, end;
  if (const int status = curve->startPoint(&start)) return status;
  if (const int status = curve->endPoint(&end)) return status;
  QvBaseGeoVector chord = end - start;
  *length = chord.normalizeLength();
  *direction = chord;
  // Both outputs are set even when the ends coincide, as on a closed curve, so the caller must
  // look at the status before using the direction.
  return *length > QvBase::kSmall ? kQvOk : kQvNothing;
}

// The ranges only grow, so the bounds need starting values. With 2 and 5 as the range that isn't
// negative, 7 makes it 2 to 7 and 1 makes it 1 to 5.
void updateParamBounds(double s, bool keepZero, double* minPos, double* maxPos, double* maxNeg,
                       double* minNeg) {
  const auto widen = [&](double* low, double* high) {
    // `keepZero` matters mostly for the outer bounds: a `maxPos` of 0 stays 0 even when `s` is 7,
    // and a `minNeg` of 0 stays when `s` is -3.
    const auto isFree = [&](double* bound) {
      return bound && !(keepZero && QvT::IsZero(*bound, QvBase::kTiny));
    };
    if (isFree(low) && s < *low) *low = s;
    if (isFree(high) && s > *high) *high = s;
  };
  // A parameter of exactly 0 belongs to both ranges, hence two separate tests.
  if (s >= 0) widen(minPos, maxPos);
  if (s <= 0) widen(minNeg, maxNeg);
}

int QvBaseCurve::selfIntersectParams(QvBaseDoubleArray* out, double tol) const {
  // With the caller's tolerance every sharp bend would end in a crossing.
  const double precision = std::max(QvBase::kTiny, qvBaseRoundingOf(*this));
  std::vector<QvMeeting> meetings;
  // The caller's `tol` decides only how small a loop may be and still count. It is kept at four
  // times the search precision or more.
  if (const int status = findSelfMeetings(*this, precision, std::max(tol, 4 * precision), meetings))
    return status;
  // Where it passes a point three times, each passage is met twice.
  const double same = QvBase::kTiny * (endParam() - startParam());
  // A curve that passes one point at 1, 4 and 7 gives the meetings (1, 4), (1, 7) and (4, 7).
  // Values within `same` count as one passage, which leaves 1, 4 and 7.
  for (const QvMeeting& meeting : meetings) {
    out->insertSorted(meeting.first, same);
    out->insertSorted(meeting.second, same);
  }
  return kQvOk;
}

int QvBaseCurve::selfIntersectAlong(QvBaseDoubleArray* out, double tol, const QvBaseGeoVector& direction,
                                    const KyGePoint3d* origin) const {
  // Cleared here because `selfIntersectParams` only adds to the list. When the projection fails,
  // the caller gets an empty one.
  out->removeAll();
  const QvBaseGeoPlane plane(origin ? *origin : KyGePoint3d::kOrigin, -direction, nullptr);
  const QvCurvePtr seen = projectOntoPlane(plane, nullptr, true);
  return seen ? seen->selfIntersectParams(out, tol) : kQvFailed;
}

int QvBaseCurve::intersectionParamBounds(const QvBaseCurve* other, bool keepZero, double* minPos,
                                         double* maxPos, double* maxNeg, double* minNeg) const {
  QvBaseDoubleArray onOther, onThis;
  if (const int status = QvQxPair::intersectCurves(other, this, &onOther, &onThis, QvBase::kTiny))
    return status;
  // Only the parameters on `other` count. Without meetings the bounds stay as they were, but if
  // just one of the curves is a chain, that case has already returned as a failure.
  for (const double s : onOther) updateParamBounds(s, keepZero, minPos, maxPos, maxNeg, minNeg);
  return kQvOk;
}
