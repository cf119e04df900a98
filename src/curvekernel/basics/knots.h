#pragma once

#include "curvekernel/basics/arrays.h"
#include "curvekernel/basics/vectors.h"

class QvBaseGeoPlane;

// The knots of a NURBS: as many as it has control points, and a period after which they repeat. A curve is
// open when its first degree + 1 knots are equal; their repetition is then its end.
class QvBaseGeoKnots : public QvBaseDoubleArray {
 public:
  static constexpr int kMaxDegree = 9, kMaxCount = 1640;

  QvBaseGeoKnots() = default;
  // Makes `count` knots at 0. `kQvBadKnots`, with no knots, beyond the limits.
  QvBaseGeoKnots(int degree, int count, int* status);
  QvBaseGeoKnots(const QvBaseGeoKnots& other, int* status) : QvBaseGeoKnots(other) {
    qvBaseReport(status, kQvOk);
  }

  int degree() const { return degree_; }
  // The knot at any index: the stored ones repeat in both directions, a period apart.
  double knotAt(int index) const {
    const int periods = wrapIndex(index);
    return entries_[index] + periods * period_;
  }
  // The index `count()` sets the period: the first knot must be there by then.
  void setKnotAt(int index, double value);
  // Makes knots equal that are within 1e-9, and checks order, multiplicities and limits.
  int validate();

  // The period of the curve; 0 for an open one.
  double period() const { return isOpen() ? 0 : period_; }
  void periodRange(double* start, double* end) const;
  void getRange(double* start, double* end, double* period) const;

  // The index of the knot that begins the span of `t`. The first and last span of an open curve go on for
  // ever; a periodic one fails more than 8 periods away.
  int findSpan(double t, int* span) const;
  // Moves `t` onto a knot within 1e-9, and gives the indices of its copies; else those of the knots around
  // it.
  int locateKnot(double* t, int* first, int* last, int* multiplicity) const;
  // By how much each control point from span - degree to `span` counts at `t`, and the derivatives of that.
  // Each output may be null, and holds degree + 1 numbers.
  int basisFunctions(int span, double t, double* values, double* firstDerivs = nullptr,
                     double* secondDerivs = nullptr) const;
  // Appends the knots that are there just so many times, and answers the count of `out`.
  int knotsOfMultiplicity(int multiplicity, QvBaseDoubleArray& out) const;
  // Replaces `out` by the places where the curve has fewer than `continuity` continuous derivatives.
  int breakParams(double t0, double t1, int continuity, QvBaseDoubleArray* out) const;

  int insertKnots(double value, int index, int n);
  // Repeats `t` until it is there degree - continuity times. On a periodic curve `t` is moved into the stored
  // period; outside an open one it is refused.
  int insertKnot(double* t, int continuity, int* index, int* inserted);
  // Removes `n` knots; after the last one it goes on with the first. Answers the new count.
  int removeRange(int start, int n);
  // Mirrors the knots, so that the first is 0.
  int reverse();
  // Knots stay in the order in which they were written.
  void sort() {}

  int writeBinary(unsigned char** cursor) const;
  int binarySize() const { return 16 + 8 * count(); }

 private:
  bool isOpen() const { return count() > degree_ && entries_[degree_] == entries_[0]; }
  int storedSpan(double t) const;
  int runLength(int first) const;

  int degree_ = 3;
  double period_ = 0;
  // The span that the last search found, where the next one looks first. It changes no answer.
  mutable int spanHint_ = 0;
};

// The control points of a NURBS. Here every index is taken modulo the count, which must not be 0.
class QvBaseGeoControlPoint : public QvBasePointArray {
 public:
  using QvBasePointArray::QvBasePointArray;
  explicit QvBaseGeoControlPoint(const QvBasePointArray& points, int* status = nullptr)
      : QvBasePointArray(points, status) {}

  const KyGePoint3d& pointAt(int index) const { return entries_[wrappedIndex(index)]; }
  void setAt(int index, const KyGePoint3d& p) { entries_[wrappedIndex(index)] = p; }
  void insertAt(KyGePoint3d p, int index) { QvBasePointArray::insertAt(p, placeOf(index)); }
  int growAt(int index, int n) { return QvBasePointArray::growAt(placeOf(index), n); }
  void removeRange(int start, int n) { removeWrapping(start, n); }
  // The point at this index becomes the first.
  int rotate(int index);

  bool isPlanar() const;
  // The points projected onto a plane: straight down when `direction` is null. Empty when the direction lies
  // in the plane.
  QvBaseGeoControlPoint projectToPlane(const QvBaseGeoPlane& plane, const QvBaseGeoVector* direction,
                                       bool planeCoordinates) const;

 private:
  int placeOf(int index) const { return isEmpty() ? 0 : wrappedIndex(index); }
};
