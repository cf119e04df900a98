#include "curvekernel/algorithms/pair.h"

#include "curvekernel/algorithms/iterations.h"
#include "curvekernel/basics/plane.h"
#include "curvekernel/curves/arc.h"
#include "curvekernel/curves/line.h"
#include "curvekernel/curves/nurbs.h"
#include "curvekernel/curves/wrapped_curves.h"
#include "foundation/log.h"

// Any two curves. Lines and arcs among themselves are in pair_formulas.cpp.

namespace {

constexpr size_t kMostSeedPairs = 200000;

struct ParamPair {
  double first, second;
};

// The seeds of one part of a curve, and a box around that part.
struct SeedGroup {
  QvBaseGeoExtents box;
  std::vector<double> seeds;
};

int groupSeeds(const QvBaseCurve& curve, bool withEnds, double margin, std::vector<SeedGroup>& groups) {
  QvBaseDoubleArray seeds;
  if (const int status = curve.appendSampleParams(&seeds)) return status;
  const QvBaseNurbsCurve* nurbs = qvBaseAsNurbs(&curve);
  if (nurbs && withEnds) {
    seeds.insertAt(curve.startParam(), 0);
    seeds.append(curve.endParam());
  }
  int lastSpan = 0;
  for (const double seed : seeds) {
    int span = 0;
    if (nurbs) nurbs->knots().findSpan(seed, &span);
    if (groups.empty() || span != lastSpan) {
      QvBaseGeoExtents& box = groups.emplace_back().box;
      if (nurbs) {
        box = nurbs->spanExtents(seed);
      } else if (curve.extendExtents(0, false, &box, nullptr)) {
        box = {-DBL_MAX, DBL_MAX, -DBL_MAX, DBL_MAX, -DBL_MAX, DBL_MAX};
      }
      box.grow(margin);
    }
    groups.back().seeds.push_back(seed);
    lastSpan = span;
  }
  return kQvOk;
}

// Those of parts whose boxes meet. Of a curve with itself each pair once, and its ends too: from the inner
// seeds of a wide loop the searches run towards each other.
int pairSeeds(const QvQxPair& pair, bool isSelf, double tol, std::vector<ParamPair>& pairs) {
  std::vector<SeedGroup> firsts, seconds;
  if (const int status = groupSeeds(*pair.first, isSelf, tol, firsts)) return status;
  if (const int status = groupSeeds(*pair.second, isSelf, tol, seconds)) return status;
  for (const SeedGroup& group : firsts) {
    std::vector<double> partners;
    for (const SeedGroup& other : seconds) {
      if (group.box.overlaps(other.box, false))
        partners.insert(partners.end(), other.seeds.begin(), other.seeds.end());
    }
    for (const double seed : group.seeds) {
      for (const double partner : partners) {
        if (!isSelf || seed < partner) pairs.push_back({seed, partner});
      }
    }
    if (pairs.size() > kMostSeedPairs) {
      Qv::writeLog("curves are too tangled to be intersected", Qv::kLogWarn);
      return kQvFailed;
    }
  }
  return kQvOk;
}

// Searches until the points are within `precision`, and is content when it ends with them within `tol`.
int solve(const QvQxPair& pair, const ParamPair& seeds, double precision, double tol, ParamPair* found) {
  QvBase2dCurveComputeDist search(pair.first, pair.second, precision);
  if (const int status = search.run(seeds.first, seeds.second)) return status;
  if (!(search.distSq <= tol * tol)) return kQvNothing;
  *found = {search.s, search.t};
  return kQvOk;
}

// Searches from different seeds end at slightly different parameters, most of all where curves touch. Two
// results are one meeting when the curves don't part between them.
bool isKnown(const QvQxPair& pair, const std::vector<ParamPair>& known, const ParamPair& found, double tol) {
  const auto isSame = [&](const ParamPair& other) {
    return QvT::IsEqual(other.first, found.first, QvBase::kSmall) &&
           QvT::IsEqual(other.second, found.second, QvBase::kSmall);
  };
  const auto isJoined = [&](const ParamPair& other) {
    // No simple fraction: in the middle of two crossings there is often a third.
    constexpr double kBetween = 0.382;
    KyGePoint3d a, b;
    return !pair.first->evalPoint(std::lerp(other.first, found.first, kBetween), &a) &&
           !pair.second->evalPoint(std::lerp(other.second, found.second, kBetween), &b) &&
           a.distanceTo(b) <= 4 * tol;
  };
  return std::any_of(known.rbegin(), known.rend(), isSame) ||
         std::any_of(known.rbegin(), known.rend(), isJoined);
}

// Whether the curve gets away from the crossing on its way from one parameter to the other; a closed one the
// other way round too.
bool isLoop(const QvBaseCurve& curve, const ParamPair& params, double tol) {
  KyGePoint3d crossing, start, end;
  curve.evalPoint(params.first, &crossing);
  const auto isAway = [&](double t) {
    KyGePoint3d p;
    return !curve.evalPoint(t, &p) && p.distanceTo(crossing) > tol;
  };
  const double middle = (params.first + params.second) / 2,
               half = (curve.endParam() - curve.startParam()) / 2;
  const bool isClosed = !curve.startPoint(&start) && !curve.endPoint(&end) && start.distanceTo(end) <= tol;
  return isAway(middle) &&
         (!isClosed || isAway(middle + half <= curve.endParam() ? middle + half : middle - half));
}

// Pairs each member of either curve with each of the other. A curve that is no chain is its only member.
template <class Meet>
int meetMembers(const QvQxPair& pair, QvBaseDoubleArray* onFirst, QvBaseDoubleArray* onSecond,
                const Meet& meet) {
  const auto asChain = [](const QvBaseCurve* curve) {
    return dynamic_cast<const QvBaseCompositeCurve*>(curve);
  };
  const auto countOf = [&](const QvBaseCurve* curve) {
    return asChain(curve) ? asChain(curve)->members().count() : 1;
  };
  const auto memberOf = [&](const QvBaseCurve* curve, int i) {
    return asChain(curve) ? asChain(curve)->members().at(i) : curve;
  };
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
  const bool swapped = a->curveType() > b->curveType();
  if (swapped && !allowSwap) return use(QvQxPair(a, b));
  if (swapped) std::swap(a, b);
  if (qvBaseAsLine(a) && qvBaseAsLine(b)) return use(QvZxs(a, b, swapped));
  if (qvBaseAsLine(a) && qvBaseAsArc(b)) return use(QvXxTyYf(a, b, swapped));
  if (qvBaseAsArc(a) && qvBaseAsArc(b)) return use(QvTyQxEllipArc(a, b, swapped));
  if (b->curveType() != kQvCompositeCurve) return use(QvQxPair(a, b, swapped));
  if (a->curveType() != kQvCompositeCurve) return use(QvQxCompositeCurve(a, b, swapped));
  return use(QvQxCompositeCompositeCurve(a, b, swapped));
}

}  // namespace

int QvQxPair::create(const QvBaseCurve* a, const QvBaseCurve* b, bool allowSwap,
                     std::unique_ptr<QvQxPair>* out) {
  return withPair(a, b, allowSwap, [out](auto pair) {
    *out = std::make_unique<decltype(pair)>(pair);
    return kQvOk;
  });
}

int QvQxPair::intersectCurves(const QvBaseCurve* a, const QvBaseCurve* b, QvBaseDoubleArray* paramsA,
                              QvBaseDoubleArray* paramsB, double tol) {
  return withPair(a, b, true, [&](const QvQxPair& pair) {
    tol = std::max(tol, pair.rounding());
    int status = pair.intersect(paramsA, paramsB, tol);
    if (!status && a->curveType() != kQvSegment) status = addEndPointHits(a, b, paramsA, paramsB, tol);
    if (!status && b->curveType() != kQvSegment) status = addEndPointHits(b, a, paramsB, paramsA, tol);
    return status;
  });
}

int QvQxPair::intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const {
  paramsA->removeAll();
  paramsB->removeAll();
  tol = std::max(tol, rounding());
  const double precision = std::max(std::min(tol, QvBase::kTiny), rounding());
  std::vector<ParamPair> seedPairs, known;
  if (const int status = pairSeeds(*this, false, tol, seedPairs)) return status;
  for (const ParamPair& seeds : seedPairs) {
    ParamPair found;
    if (solve(*this, seeds, precision, tol, &found) || isKnown(*this, known, found, tol)) continue;
    known.push_back(found);
    appendParamPair(found.first, found.second, swapped, paramsA, paramsB);
  }
  return kQvOk;
}

int QvQxPair::filletParams(double fracA, double fracB, double* radius, double* tA, double* tB) const {
  *tA = *tB = 0;
  if (!(std::min(fracA, fracB) > QvBase::kSmall && std::max(fracA, fracB) <= 1)) return kQvFailed;
  const ParamPair corner{first->endParam(), second->startParam()};
  const ParamPair limit{std::lerp(corner.first, first->startParam(), fracA),
                        std::lerp(corner.second, second->endParam(), fracB)};
  KyGePoint3d p;
  KyGeVector3d arriving, leaving;
  double bendA, bendB;
  if (const int status = first->evalTangentAndCurvature(corner.first, &p, &arriving, &bendA)) return status;
  if (const int status = second->evalTangentAndCurvature(corner.second, &p, &leaving, &bendB)) return status;
  double turn = qvBaseVecTriple(arriving, leaving);
  // Where the second curve doubles back, it lies on the side to which both bend least.
  if (std::abs(turn) <= QvBase::kTiny) turn = arriving.dotProduct(leaving) * (bendA + bendB);

  // The circle's center is where the two offsets cross.
  double distance = turn > 0 ? *radius : -*radius;
  for (int tries = 0; tries < 3; ++tries, distance /= 2) {
    const QvBaseGeoOffsetCurve offsetA(first, distance), offsetB(second, distance);
    for (const ParamPair& seeds : {corner, limit}) {
      double s, t;
      if (solvePairFrom({&offsetA, &offsetB}, seeds.first, seeds.second, &s, &t, QvBase::kTiny)) continue;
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
  const QvBaseGeoPlane plane(direction);
  const QvCurvePtr seenA = first->projectOntoPlane(plane, nullptr, true);
  const QvCurvePtr seenB = second->projectOntoPlane(plane, nullptr, true);
  QvBaseDoubleArray onSeenA, onSeenB;
  if (!seenA || !seenB || intersectCurves(seenA.get(), seenB.get(), &onSeenA, &onSeenB, QvBase::kSmall))
    return kQvFailed;
  for (const double param : onSeenA) {
    KyGePoint3d p;
    if (seenA->evalPoint(param, &p) || plane.evalPoint(p.x, p.y, p)) return kQvFailed;
    const auto collect = [&](const QvBaseCurve* curve, QvBaseDoubleArray* out) {
      double t;
      if (curve->projectedParamOf(p, plane.normal(), QvBase::kSmall, &t)) out->append(t);
    };
    collect(first, paramsA);
    collect(second, paramsB);
  }
  return kQvOk;
}

int compositeParam(const QvBaseCompositeCurve& composite, int member, double t, double* out) {
  const QvBaseDoubleArray& offsets = composite.memberOffsets();
  const QvBaseCurve* curve = composite.members().at(member - 1);
  if (!curve || member > offsets.count() + 1) return kQvFailed;
  *out = t - curve->startParam() + (member >= 2 ? offsets[member - 2] : 0);
  return kQvOk;
}

int QvQxCompositeCompositeCurve::intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB,
                                           double tol) const {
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
  if (swapped) std::swap(onFirst, onSecond);
  if (paramsA->contains(onFirst, QvBase::kSmall) || paramsB->contains(onSecond, QvBase::kSmall)) return kQvOk;
  paramsA->append(onFirst);
  return paramsB->append(onSecond);
}

int addEndPointHits(const QvBaseCurve* curve, const QvBaseCurve* other, QvBaseDoubleArray* paramsCurve,
                    QvBaseDoubleArray* paramsOther, double tol) {
  const auto offer = [&](const KyGePoint3d& end, double param) {
    KyGePoint3d nearest;
    double t, distance;
    if (!other->closestPointTo(end, &nearest, &t, &distance) && end.distanceTo(nearest) <= tol)
      appendParamPair(param, t, false, paramsCurve, paramsOther);
  };
  KyGePoint3d end;
  if (!curve->startPoint(&end)) offer(end, curve->startParam());
  if (!curve->endPoint(&end)) offer(end, curve->endParam());
  return kQvOk;
}

int solvePairFrom(const QvQxPair& pair, double seedFirst, double seedSecond, double* onFirst,
                  double* onSecond, double tol) {
  ParamPair found;
  if (const int status = solve(pair, {seedFirst, seedSecond}, tol, tol, &found)) return status;
  *onFirst = found.first;
  *onSecond = found.second;
  return kQvOk;
}

int solveSelfPair(const QvBaseCurve* curve, double seed1, double seed2, double* t1, double* t2, double tol) {
  return solvePairFrom({curve, curve}, seed1, seed2, t1, t2, std::max(tol, QvBase::kTiny));
}

int curvesOverlap(const QvBaseCurve* a, const QvBaseCurve* b, double tol, bool* overlap) {
  *overlap = false;
  if (a->curveType() > b->curveType()) std::swap(a, b);
  for (int i = 0; i < 3; ++i) {
    KyGePoint3d probe, nearest;
    KyGeVector3d deriv;
    double t, distance;
    if (const int status = qvBaseCurveRandomInnerPoint(b, &t, &probe, &deriv)) return status;
    if (const int status = a->closestPointTo(probe, &nearest, &t, &distance)) return status;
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
  return *length > QvBase::kSmall ? kQvOk : kQvNothing;
}

void updateParamBounds(double s, bool keepZero, double* minPos, double* maxPos, double* maxNeg,
                       double* minNeg) {
  const auto widen = [&](double* low, double* high) {
    const auto isFree = [&](double* bound) {
      return bound && !(keepZero && QvT::IsZero(*bound, QvBase::kTiny));
    };
    if (isFree(low) && s < *low) *low = s;
    if (isFree(high) && s > *high) *high = s;
  };
  if (s >= 0) widen(minPos, maxPos);
  if (s <= 0) widen(minNeg, maxNeg);
}

int QvBaseCurve::selfIntersectParams(QvBaseDoubleArray* out, double tol) const {
  if (double curvature; curvatureAt(startParam(), &curvature) == kQvFailed) return kQvFailed;
  // With the caller's tolerance any two searches that run towards each other would end in a crossing.
  const double precision = std::max(QvBase::kTiny, qvBaseRoundingOf(*this));
  const QvQxPair pair(this, this);
  std::vector<ParamPair> seedPairs, known;
  if (const int status = pairSeeds(pair, true, precision, seedPairs)) return status;
  for (const ParamPair& seeds : seedPairs) {
    ParamPair found;
    if (solveSelfPair(this, seeds.first, seeds.second, &found.first, &found.second, precision)) continue;
    if (found.first > found.second) std::swap(found.first, found.second);
    if (!isLoop(*this, found, std::max(tol, 4 * precision)) || isKnown(pair, known, found, precision))
      continue;
    known.push_back(found);
    out->insertSorted(found.first, QvBase::kSmall);
    out->insertSorted(found.second, QvBase::kSmall);
  }
  return kQvOk;
}

int QvBaseCurve::selfIntersectAlong(QvBaseDoubleArray* out, double tol, const QvBaseGeoVector& direction,
                                    const KyGePoint3d* origin) const {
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
  for (const double s : onOther) updateParamBounds(s, keepZero, minPos, maxPos, maxNeg, minNeg);
  return kQvOk;
}
