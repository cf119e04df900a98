#pragma once

#include "curvekernel/curves/base_curve.h"

// Where two curves meet. `QvQxPair::intersectCurves` is the way for everybody. It takes the pair class that
// suits both curves: lines and arcs have formulas (pair_formulas.cpp), all others are searched by halving
// (meeting_search.h), chains are searched member by member. Then it adds the ends of either curve that lie on
// the other one, since rounding can put a crossing just beyond an end.

// Two curves, which must outlive it. This class can cross any two; its heirs know formulas for some kinds. No
// tolerance here is less than the rounding of the curves.
class QvQxPair {
 public:
  // Replaces both arrays by the parameters at which the curves meet, the same point at the same index. Ends
  // within `tol` of the other curve count; those of segments only within rounding, and not on other straight
  // curves. Curves that run together meet only at such ends.
  static int intersectCurves(const QvBaseCurve* a, const QvBaseCurve* b, QvBaseDoubleArray* paramsA,
                             QvBaseDoubleArray* paramsB, double tol);
  // Makes the pair that suits two curves. The heirs want the curve with the lower type first. Without
  // `allowSwap` the other order gets this class.
  static int create(const QvBaseCurve* a, const QvBaseCurve* b, bool allowSwap,
                    std::unique_ptr<QvQxPair>* out);

  QvQxPair(const QvBaseCurve* first, const QvBaseCurve* second, bool swapped = false)
      : first(first), second(second), swapped(swapped) {}
  virtual ~QvQxPair() = default;

  // Where a circle touches both curves, within these fractions of the first curve's end and the second one's
  // start. The radius is made smaller where it must be.
  virtual int filletParams(double fracA, double fracB, double* radius, double* tA, double* tB) const;
  // Crosses the two curves, without the rule for ends. Fails, with a line in the log, when they are too
  // tangled.
  virtual int intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const;
  // Where the curves cover each other, seen along a direction: a list for `first` and one for `second`, not
  // paired.
  virtual int apparentIntersect(const QvBaseGeoVector& direction, QvBaseDoubleArray* paramsA,
                                QvBaseDoubleArray* paramsB) const;

  const QvBaseCurve *first, *second;
  // Whether `first` is the caller's second curve. `intersect` answers in the caller's order.
  bool swapped;

 protected:
  double rounding() const { return std::max(qvBaseRoundingOf(*first), qvBaseRoundingOf(*second)); }
};

// Two straight curves. Those within 4.5e-5 radians of parallel don't meet.
class QvZxs : public QvQxPair {
 public:
  using QvQxPair::QvQxPair;
  int filletParams(double fracA, double fracB, double* radius, double* tA, double* tB) const override;
  int intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const override;
};

// A straight curve and an arc.
class QvXxTyYf : public QvQxPair {
 public:
  using QvQxPair::QvQxPair;
  int intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const override;
};

// Two arcs.
class QvTyQxEllipArc : public QvQxPair {
 public:
  using QvQxPair::QvQxPair;
  int intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const override;

 private:
  void intersectCircles(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB) const;
  void intersectEllipses(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const;
};

// A chain of curves with one parameter, as the two pairs below want it.
class QvBaseCompositeCurve : public QvBaseCurve {
 public:
  QvCurveType curveType() const final { return kQvCompositeCurve; }
  virtual const QvBaseGeoObjectArray<QvBaseCurve>& members() const = 0;
  // The parameter at which each member but the first begins. That one begins at 0.
  virtual const QvBaseDoubleArray& memberOffsets() const = 0;
};
// Turns the parameter of a member, counted from 1, into that of the chain.
int compositeParam(const QvBaseCompositeCurve& composite, int member, double t, double* out);

// Two chains. Each list of parameters is sorted by itself.
class QvQxCompositeCompositeCurve : public QvQxPair {
 public:
  using QvQxPair::QvQxPair;
  int intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const override;
  int apparentIntersect(const QvBaseGeoVector& direction, QvBaseDoubleArray* paramsA,
                        QvBaseDoubleArray* paramsB) const override;
};

// Any curve and a chain. It is a failure when they don't meet.
class QvQxCompositeCurve : public QvQxCompositeCompositeCurve {
 public:
  using QvQxCompositeCompositeCurve::QvQxCompositeCompositeCurve;
  int intersect(QvBaseDoubleArray* paramsA, QvBaseDoubleArray* paramsB, double tol) const override;
};

// Appends a crossing to the caller's arrays. `swapped` says that these are in the other order.
int appendParamPair(double onFirst, double onSecond, bool swapped, QvBaseDoubleArray* paramsA,
                    QvBaseDoubleArray* paramsB);
// Appends the ends of `curve` that are within `tol` of `other`, unless the arrays have them already.
int addEndPointHits(const QvBaseCurve* curve, const QvBaseCurve* other, QvBaseDoubleArray* paramsCurve,
                    QvBaseDoubleArray* paramsOther, double tol);
// Searches a crossing from a parameter of each curve. `kQvNothing` unless the search ends on both curves, at
// points within `tol`.
int solvePairFrom(const QvQxPair& pair, double seedFirst, double seedSecond, double* onFirst,
                  double* onSecond, double tol);
int solveSelfPair(const QvBaseCurve* curve, double seed1, double seed2, double* t1, double* t2, double tol);

// Whether three random points of one curve are within `tol` of the other. They are taken from the one with
// the higher type, else from `b`.
int curvesOverlap(const QvBaseCurve* a, const QvBaseCurve* b, double tol, bool* overlap);
// The unit direction from the start to the end of a curve, and their distance. `kQvNothing`, with the plain
// difference, when they are within 1e-6.
int qvBaseCurveChordDirection(const QvBaseCurve* curve, KyGeVector3d* direction, double* length);
// Lets two ranges hold `s`: that of the parameters that aren't negative, or that of those that aren't
// positive. Each bound may be null. With `keepZero` a bound that is 0 stays.
void updateParamBounds(double s, bool keepZero, double* minPos, double* maxPos, double* maxNeg,
                       double* minNeg);
// Appends the common points of two ellipses about (h, k), with the half axes `a` along X and `b` along Y.
void qvBaseAlignedEllipsesIntersect(std::vector<KyGePoint3d>* out, double h1, double k1, double a1, double b1,
                                    double h2, double k2, double a2, double b2);
