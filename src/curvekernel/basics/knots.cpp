/*
 * Finds the span of a parameter among the knots of a spline, evaluates the basis functions there,
 * and edits knots and control points. One period of knots is stored and `knotAt` supplies the
 * others, so indices from the searches may be negative or reach past `count()`. `insertKnot`
 * builds on `locateKnot`, and that on `findSpan`, whose span is also what `basisFunctions`
 * expects. Editing knots leaves the control points alone, so a caller has to keep both in step.
 */
#include "curvekernel/basics/knots.h"

#include "curvekernel/basics/plane.h"

namespace {

constexpr int kOrder = QvBaseGeoKnots::kMaxDegree + 1;

bool areSame(double a, double b) { return QvT::IsEqual(a, b, QvBase::kTiny); }

// A basis function over no width is nothing.
double over(double value, double width) { return width == 0 ? 0 : value / width; }

// The basis functions of one degree, or their derivatives, from those of the degree below, in place. `knots`
// points at the first knot of the span.
void raiseValues(const double* knots, int degree, double t, double* basis) {
  // Each function of the lower degree is split in two, one part for its own place and one carried
  // to the next, so the sum stays 1. In a span from 0 to 1 at t = 0.25, {1} becomes {0.75, 0.25}.
  double carried = 0;
  for (int i = 0; i < degree; ++i) {
    const double low = knots[i + 1 - degree], high = knots[i + 1], share = over(basis[i], high - low);
    basis[i] = carried + share * (high - t);
    carried = share * (t - low);
  }
  basis[degree] = carried;
}

// Here the two parts are equal and opposite, so the derivatives add up to 0: in a span from 0 to
// 1, {1} becomes {-1, 1}.
void raiseDerivs(const double* knots, int degree, double* basis) {
  double carried = 0;
  for (int i = 0; i < degree; ++i) {
    const double share = over(degree * basis[i], knots[i + 1] - knots[i + 1 - degree]);
    basis[i] = carried - share;
    carried = share;
  }
  basis[degree] = carried;
}

}  // namespace

QvBaseGeoKnots::QvBaseGeoKnots(int degree, int count, int* status) {
  const bool isAllowed = count <= kMaxCount && degree >= 1 && degree <= kMaxDegree;
  qvBaseReport(status, isAllowed ? kQvOk : kQvBadKnots);
  if (!isAllowed) return;
  degree_ = degree;
  setCount(count);
}

void QvBaseGeoKnots::setKnotAt(int index, double value) {
  if (index != count()) {
    entries_[index] = value;
  } else if (!isEmpty()) {
    period_ = value - entries_[0];
  }
}

// Compares with the first knot of the run and not with the neighbour, so a chain of tiny steps
// cannot grow into one run.
int QvBaseGeoKnots::runLength(int first) const {
  int next = first + 1;
  while (next < count() && areSame(entries_[next], entries_[first])) ++next;
  return next - first;
}

int QvBaseGeoKnots::validate() {
  if (!(period_ >= QvBase::kTiny) || count() < std::min(degree_, 3) || count() > kMaxCount)
    return kQvBadKnots;
  for (int first = 0, length; first < count(); first += length) {
    length = runLength(first);
    if (length > degree_ + 1 || (first > 0 && !(entries_[first] > entries_[first - 1]))) return kQvBadKnots;
    std::fill_n(begin() + first, length, entries_[first]);
  }
  // The last knot must lie before the next period by both tests: near 1e9 the addition of 1e-9 is
  // lost in rounding, and only the strict comparison still tells the two apart.
  const double end = knotAt(count());
  return std::isfinite(end) && entries_.back() + QvBase::kTiny <= end && entries_.back() < end ? kQvOk
                                                                                               : kQvBadKnots;
}

void QvBaseGeoKnots::periodRange(double* start, double* end) const {
  *start = isEmpty() ? 0 : entries_[0];
  *end = *start + period_;
}

void QvBaseGeoKnots::getRange(double* start, double* end, double* periodOut) const {
  periodRange(start, end);
  *periodOut = period();
}

int QvBaseGeoKnots::storedSpan(double t) const {
  const int hint = spanHint_;
  if (hint + 1 < count() && entries_[hint] <= t && t < entries_[hint + 1]) return hint;
  int span = static_cast<int>(std::upper_bound(begin(), end(), std::max(entries_[0], t)) - begin()) - 1;
  // Mirrored periodic knots may end with copies of the next period's first.
  while (span > 0 && knotAt(span + 1) <= entries_[span]) --span;
  return spanHint_ = std::max(span, 0);
}

int QvBaseGeoKnots::findSpan(double t, int* span) const {
  if (isEmpty()) return kQvBadKnots;
  double periods = 0;
  if (period() != 0) {
    const double share = (t - entries_[0]) / period_;
    // A `t` right at the end stays in the stored period. With knots 0, 1, 2, 3 and period 4, t = 9
    // has share 2.25 and lies 2 periods on, so 1 is looked up and the span is 1 + 2 * 4 = 9.
    periods = share > 1 ? std::ceil(share) - 1 : share < 0 ? std::floor(share) : 0;
  }
  if (!std::isfinite(t) || std::abs(periods) > 8) return kQvFailed;
  *span = storedSpan(t - periods * period_) + static_cast<int>(periods) * count();
  return kQvOk;
}

// Copies of a knot may lie on both sides of a period's end, so the indices can leave the stored
// range. With degree 3, knots 0, 1, 1, 2 and period 3, t = 1 gives first 1, last 2 and
// multiplicity 2.
int QvBaseGeoKnots::locateKnot(double* t, int* first, int* last, int* multiplicity) const {
  if (const int status = findSpan(*t, first)) return status;
  *last = *first + 1;
  *multiplicity = 0;
  if (areSame(*t, knotAt(*last))) {
    *first = *last;
  } else if (areSame(*t, knotAt(*first))) {
    *last = *first;
  } else {
    return kQvOk;
  }
  *t = knotAt(*first);
  while (*last - *first < count() && areSame(*t, knotAt(*first - 1))) --*first;
  while (*last - *first < count() && areSame(*t, knotAt(*last + 1))) ++*last;
  *multiplicity = *last - *first + 1;
  return kQvOk;
}

int QvBaseGeoKnots::basisFunctions(int span, double t, double* values, double* firstDerivs,
                                   double* secondDerivs) const {
  double around[2 * kOrder], basis[kOrder] = {1};
  for (int i = 0; i < 2 * degree_; ++i) around[i] = knotAt(span - degree_ + 1 + i);
  const double* knots = around + degree_ - 1;
  double* const outputs[] = {values, firstDerivs, secondDerivs};
  // At degree 1 the loop never reaches order 2, so these zeros are the answer.
  if (secondDerivs) std::fill_n(secondDerivs, degree_ + 1, 0);
  for (int level = 0; level <= degree_; ++level) {
    if (level > 0) raiseValues(knots, level, t, basis);
    // A derivative of some order comes from the basis that is as many degrees lower.
    const int order = degree_ - level;
    if (order > 2 || !outputs[order]) continue;
    std::copy_n(basis, level + 1, outputs[order]);
    // At degree 3 the second derivatives start from the basis of degree 1 and are raised twice.
    for (int degree = level + 1; degree <= degree_; ++degree) raiseDerivs(knots, degree, outputs[order]);
  }
  return kQvOk;
}

int QvBaseGeoKnots::knotsOfMultiplicity(int multiplicity, QvBaseDoubleArray& out) const {
  if (multiplicity > degree_ + 1 || isEmpty()) return out.count();
  for (int first = 0; first < count(); first += runLength(first)) {
    if (runLength(first) == multiplicity) out.append(entries_[first]);
  }
  // The end of an open curve is not stored, so the loop misses it. At degree 3, knots 0, 0, 0, 0,
  // 0.5 with period 1 give 0 and 1 for multiplicity 4.
  if (multiplicity == degree_ + 1 && period() == 0) out.append(knotAt(count()));
  return out.count();
}

int QvBaseGeoKnots::breakParams(double t0, double t1, int continuity, QvBaseDoubleArray* out) const {
  out->removeAll();
  if (isEmpty()) return kQvBadKnots;
  if (t0 > knotAt(degree_)) out->append(t0);
  for (int first = 0; first < count(); first += runLength(first)) {
    const double knot = entries_[first];
    const bool isNew = out->isEmpty() || knot > (*out)[0];
    // A knot that is there m times leaves degree - m continuous derivatives. At degree 3 and
    // continuity 2, a single knot is no break, but a double one is.
    if (knot >= t0 && knot <= t1 && isNew && runLength(first) > degree_ - continuity) out->append(knot);
  }
  if (t1 > knotAt(degree_) + period_) out->append(t1);
  return kQvOk;
}

int QvBaseGeoKnots::insertKnots(double value, int index, int n) {
  if (n < 0 || index < 0 || index > count()) return kQvBadKnots;
  if (n > kMaxCount - count()) return kQvTooManyKnots;
  entries_.insert(begin() + index, n, value);
  return kQvOk;
}

int QvBaseGeoKnots::insertKnot(double* t, int continuity, int* index, int* inserted) {
  *inserted = 0;
  int first, multiplicity;
  if (const int status = locateKnot(t, &first, index, &multiplicity)) return status;
  // At degree 3 and continuity 0, a knot that is there once lacks 3 - 1 - 0 = 2 copies.
  const int lacking = degree_ - multiplicity - continuity;
  if (lacking < 1) return kQvOk;
  if (multiplicity > 0) {
    wrapIndex(*index);
    *t = entries_[*index];
  } else {
    *t -= wrapIndex(first) * period_;
    *index = first + 1;
    // The outer spans of an open curve have no limit, so `t` may still lie outside the curve here.
    if (*t < knotAt(first) || *t > knotAt(*index)) return kQvBadArgument;
  }
  if (const int status = insertKnots(*t, *index, lacking)) return status;
  *inserted = lacking;
  return kQvOk;
}

int QvBaseGeoKnots::removeRange(int start, int n) {
  removeWrapping(start, n);
  return count();
}

// The period stays, since the gaps only change their order. Counting back from degree + count
// keeps the repeated knots of an open curve in front: at degree 3, knots 0, 0, 0, 0, 0.3 with
// period 1 become 0, 0, 0, 0, 0.7.
int QvBaseGeoKnots::reverse() {
  std::vector<double> mirrored(count());
  const int last = degree_ + count();
  for (int i = 0; i < count(); ++i) mirrored[i] = knotAt(last) - knotAt(last - i);
  entries_ = std::move(mirrored);
  return kQvOk;
}

// Two integers of 4 bytes, the period and the knots make the 16 + 8 * count bytes that
// `binarySize` promises.
int QvBaseGeoKnots::writeBinary(unsigned char** cursor) const {
  qvBaseWrite<int32_t>(count(), cursor);
  qvBaseWrite<int32_t>(degree_, cursor);
  qvBaseWrite(period_, cursor);
  for (const double knot : entries_) qvBaseWrite(knot, cursor);
  return kQvOk;
}

int QvBaseGeoControlPoint::rotate(int index) {
  std::rotate(begin(), begin() + placeOf(index), end());
  return kQvOk;
}

bool QvBaseGeoControlPoint::isPlanar() const {
  // The first corner of the polygon gives the plane.
  QvBaseGeoVector normal;
  for (int i = 2; i < count(); ++i) {
    const QvBaseGeoVector edge = QvBaseGeoVector(entries_[i] - entries_[i - 1]).normalized();
    // While the points lie on one line there is no normal yet, and the next edge is tried. Fewer
    // than three points therefore count as planar.
    if (normal.length() <= QvBase::kSmall) {
      normal = QvBaseGeoVector(entries_[i - 1] - entries_[0]).normalized().cross(edge).normalized();
    } else if (std::abs(normal.dot(edge)) > QvBase::kSmall) {
      return false;
    }
  }
  return true;
}

QvBaseGeoControlPoint QvBaseGeoControlPoint::projectToPlane(const QvBaseGeoPlane& plane,
                                                            const QvBaseGeoVector* direction,
                                                            bool planeCoordinates) const {
  QvBaseGeoControlPoint image = *this;
  for (KyGePoint3d& p : image) {
    // One failing point drops the whole image, so no half projected polygon gets out.
    if (plane.projectAlong(p, plane.directionOrDown(direction), p, planeCoordinates)) return {};
  }
  return image;
}
