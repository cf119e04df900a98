/*
 * Builds curves from random and extreme numbers and pushes them through the kernel's queries and
 * its fragment engine. WildCurves draws the numbers and curves for one seed. Apart from a cap on
 * the sample count, nothing is asserted about the answers, so crashes and sanitizer reports are
 * the real failures.
 */
#include "curvekernel/algorithms/fragment.h"
#include "curvekernel/algorithms/pair.h"
#include "curvekernel/kernel_curves.h"

namespace {

// Drawings hold any numbers. Whatever the kernel answers, it must answer, and the sanitizers must stay
// silent.
class WildCurves {
 public:
  explicit WildCurves(unsigned seed) : dice_(seed) {}

  double number() {
    static constexpr double kWild[] = {0, 0, 1, 1e-12, 1e-7, 1e9, -1e18, 1e30, 1e200, -1e308, INFINITY, NAN};
    return dice_.between(0, 1) < 0.15 ? kWild[below(std::size(kWild))] : dice_.between(-3, 3);
  }
  KyGePoint3d point() { return {number(), number(), 0}; }

  QvCurvePtr curve() {
    const KyGePoint3d p = point(), q = point();
    const double a = number(), b = number();
    // Draws 4 and 5 both fall to the default, so splines come up twice as often as each other
    // kind.
    switch (below(6)) {
      case 0:
        return std::make_unique<QvBaseGeoLine>(p, q);
      case 1:
        return std::make_unique<QvBaseGeoRay>(p, q.asVector());
      case 2:
        return std::make_unique<QvBaseEllipArc>(p, q, a, nullptr);
      case 3:
        return std::make_unique<QvBaseEllipArc>(p, q.asVector(), point().asVector(), a, b);
      default:
        return nurbs();
    }
  }

 private:
  int below(size_t limit) { return static_cast<int>(dice_.between(0, static_cast<double>(limit))); }

  QvCurvePtr nurbs() {
    const int degree = 1 + below(3), count = degree + 1 + below(2), equalKnots = below(2) * degree;
    QvBaseGeoKnots knots(degree, count, nullptr);
    QvBaseGeoControlPoint points;
    QvBaseDoubleArray weights;
    double knot = number();
    // Knots never fall unless NaN or infinity gets in. With degree 2 and equalKnots 2, knots 0, 1
    // and 2 share one value and growth starts at knot 3.
    for (int i = 0; i <= count; ++i) knots.setKnotAt(i, i <= equalKnots ? knot : knot += std::abs(number()));
    for (int i = 0; i < count; ++i) points.append(point());
    // Starts at 0 or at count, giving either one weight per point or none at all.
    for (int i = below(2) * count; i < count; ++i) weights.append(std::abs(number()));
    return std::make_unique<QvBaseNurbsCurve>(knots, points, weights, nullptr);
  }

  Dice dice_;
};

TEST(KernelCurves, SurviveAnyNumbers) {
  for (unsigned seed = 0; seed < 40; ++seed) {
    WildCurves wild(seed);
    QvBaseCurveVisitor sink;
    QvBaseExGeoFragment engine(wild.number() * 1e-6, &sink);
    for (int i = 0; i < 4; ++i) {
      QvCurvePtr curve = wild.curve(), other;
      KyGePoint3d p;
      double t, value = 0;
      QvBaseGeoExtents extents;
      KyArray<KyGePoint3d> points;
      KyArray<double> params;
      curve->closestPointTo(wild.point(), &p, &t, &value);
      curve->perpendicularFoot(wild.point(), nullptr, &p, &t);
      curve->tangentParam(wild.point(), wild.number(), &t);
      curve->pointAtDist(wild.number(), &t, &p);
      curve->getExtents(&extents);
      curve->getSamplePoints(wild.number(), wild.number(), wild.number(), points, params);
      // Holds whatever step was asked for, even zero, NaN or 1e-12.
      EXPECT_LE(points.length(), 8192 * 17);
      int count = 0;
      curve->rayCrossings(QvBaseGeoRay(wild.point(), wild.point().asVector()), &count);
      if (const QvBaseNurbsCurve* nurbs = qvBaseAsNurbs(curve.get())) {
        QvNurbsPtr piece;
        nurbs->getSubCurve(wild.number(), wild.number(), &piece);
        nurbs->offsetToSide(wild.number() / 100, wild.point(), 0.01, &piece);
      }
      engine.beginPath(0, 0, 0);
      // The engine takes the curve over here, so the direct queries have to come first.
      engine.addCurve(std::move(curve), 0);
      engine.flushPath();
    }
    // Loops are built once per seed, from four paths together, and only if fragment() returns a
    // false value.
    if (!engine.fragment(0)) engine.buildLoops();
  }
}

}  // namespace
