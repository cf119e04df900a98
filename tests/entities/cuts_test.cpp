/*
 * Checks that cutting a curve where another one meets it gives pieces that are not slivers and
 * that together are as long as the whole. Random curves are built at the origin; one is put in its
 * place and the other is laid against it in a chosen relation. Their crossings, asked for from
 * either side, become the parameters for getSplitCurves. The rounds repeat in settings of
 * different size and distance from the origin, and the allowed rounding follows both.
 */
#include <numbers>

#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/curves/ray.h"
#include "entities/polylines.h"

using std::numbers::pi;

namespace {

using Curve = std::unique_ptr<KyDbCurve>;

// The order matters: lines and polylines come first, so that tests with <= kRing can pick them
// out, and kKinds is the number of kinds.
enum Kind { kLine, kOpenPolyline, kRing, kArc, kCircle, kEllipse, kEllipticArc, kSpline, kLoop, kKinds };
// Their cuts at an end leave a piece without length there.
bool keepsEmptyEnds(int kind) { return kind <= kRing; }

// Begins at the origin, and leads along the X axis there unless it is closed.
Curve anyCurve(int kind, Dice& dice) {
  const double radius = dice.between(0.1, 1), ratio = dice.between(0.3, 0.9);
  const KyGeVector3d up = KyGeVector3d::kZAxis, along = KyGeVector3d::kXAxis;
  Corners corners = dice.tangle(3);
  corners.insert(corners.begin(), {0, 0});
  QvPointArray points;
  for (const Corner& corner : corners) points.append(KyGePoint3d(corner.x, corner.y, 0));
  auto spline = std::make_unique<KyDbSpline>();
  switch (kind) {
    case kLine:
      return std::make_unique<KyDbLine>(KyGePoint3d(), KyGePoint3d(radius, 0, 0));
    case kOpenPolyline:
      return polylineOf(corners, false);
    case kRing:
      return polylineOf(corners, true);
    // The centre lies above the origin, so the arc starts at its lowest point, at 1.5 * pi, and
    // leaves along X. The end angle of at most 4 stays below 1.5 * pi, so the arc never closes.
    case kArc:
      return std::make_unique<KyDbArc>(KyGePoint2d(0, radius), radius, 1.5 * pi, dice.between(0, 4));
    case kCircle:
      return std::make_unique<KyDbCircle>(KyGePoint2d(-radius, 0), radius);
    case kEllipse:
      return std::make_unique<KyDbEllipse>(KyGePoint3d(-radius, 0, 0), up, along * radius, ratio);
    case kEllipticArc:
      return std::make_unique<KyDbEllipse>(KyGePoint3d(0, radius, 0), up, KyGeVector3d(0, -radius, 0), ratio,
                                           0, dice.between(1, 5));
    // Comes back to the origin, then is fitted like the open spline.
    case kLoop:
      points.append(KyGePoint3d());
      [[fallthrough]];
    default:
      spline->setFitData(points, 3, 0, along, {});
      return spline;
  }
}

void expectPiecesThatOneSees(const KyDbCurve& curve, int kind, const QvPointArray& crossings,
                             const Setting& setting) {
  // At size 1 and y = 4e6 this is 1e-6 + 4e-7: one part for the size, one for the digits that
  // large coordinates use up.
  const double rounding = 1e-6 * setting.size + 1e-13 * std::abs(setting.place.y);
  double start = 0, end = 0;
  curve.getStartParam(start);
  curve.getEndParam(end);
  KyArray<double> params;
  for (const KyGePoint3d& crossing : crossings) {
    double param = 0;
    // A crossing that the curve does not recognise as its own has no parameter to cut at. The
    // ASSERT leaves only this function, and the calling test goes on.
    ASSERT_EQ(curve.getParamAtPoint(crossing, param), Kyad::eOk) << crossing.x << ", " << crossing.y;
    EXPECT_TRUE(param >= start && param <= end);
    params.append(param);
  }
  if (params.isEmpty()) return;
  MadeCurves pieces;
  ASSERT_EQ(curve.getSplitCurves(params, pieces.curves), Kyad::eOk);
  double sum = 0;
  const int32_t last = pieces.curves.length() - 1;
  for (int32_t i = 0; i <= last; ++i) {
    const double length = wholeLength(pieces.at(i));
    // A piece is either empty, up to the rounding, or clearly there, with over ten times that;
    // lengths in between fail. Empty ones are accepted only as the first or last piece of a line
    // or polyline.
    const bool mayBeEmpty = keepsEmptyEnds(kind) && (i == 0 || i == last) && length <= rounding;
    EXPECT_TRUE(mayBeEmpty || length > 10 * rounding) << "a sliver: " << length;
    sum += length;
  }
  EXPECT_NEAR(sum, wholeLength(curve), 1e-6 * wholeLength(curve) + 10 * rounding);
}

TEST(Cuts, WhereOthersMeetACurveLeaveThePiecesThatOneSees) {
  installEntityGeometry();
  // The last two also take over the direction of the curve, which is tested with >=
  // kGoesOnFromItsEnd, so the order matters.
  enum Relation {
    kAnywhere,
    kBeginsOnIt,
    kBeginsAtItsStart,
    kGoesOnFromItsEnd,
    kRunsAlongItsTangent,
    kRelations
  };
  for (const Setting& setting :
       {Setting{1e-2, {}}, {1, {}}, {50, {}}, {1e6, {}}, {1, {5e5, 4e6}}, {100, {5e5, 4e6}}}) {
    // The round is read like digits: 100 has kind 100 % 9 = 1, other kind 11 % 9 = 2 and relation
    // 100 / 81 = 1. The 9 * 9 * 5 combinations come up three times, with different dice.
    for (int round = 0; round < kKinds * kKinds * kRelations * 3; ++round) {
      const int kind = round % kKinds, otherKind = round / kKinds % kKinds,
                relation = round / kKinds / kKinds % kRelations;
      SCOPED_TRACE(testing::Message() << setting << ", round " << round << ": kind " << kind << " and "
                                      << otherKind << ", relation " << relation);
      Dice dice(round);
      const Curve curve = anyCurve(kind, dice), other = anyCurve(otherKind, dice);
      // The rightmost matrix acts first, so this turns, scales, then moves. The start of the
      // curve, at the origin until then, lands on the place.
      const auto put = [&setting](KyDbCurve& what, const KyGePoint3d& place, double angle) {
        what.transformBy(KyGeMatrix3d::translation(place.asVector()) * KyGeMatrix3d::scaling(setting.size) *
                         KyGeMatrix3d::rotation(angle, KyGeVector3d::kZAxis));
      };
      put(*curve, setting.place, dice.between(0, 6));

      double start = 0, end = 0;
      curve->getStartParam(start);
      curve->getEndParam(end);
      const double param = relation == kGoesOnFromItsEnd   ? end
                           : relation == kBeginsAtItsStart ? start
                                                           : std::lerp(start, end, dice.between(0.1, 0.9));
      KyGePoint3d place;
      KyGeVector3d way(std::cos(round), std::sin(round), 0);
      curve->getPointAtParam(param, place);
      if (relation >= kGoesOnFromItsEnd) curve->getFirstDeriv(param, way);
      // Steps off the curve, so for this relation no meeting at the place is demanded.
      if (relation == kAnywhere) place += way * (0.3 * setting.size);
      put(*other, place, std::atan2(way.y, way.x));

      for (const bool isSwapped : {false, true}) {
        QvPointArray crossings;
        (isSwapped ? other : curve)
            ->intersectWith((isSwapped ? curve : other).get(), KyDb::kExtendNeither, crossings);
        const auto isAtPlace = [&](const KyGePoint3d& point) {
          return point.distanceTo(place) <= 1e-4 * setting.size;
        };
        // Straight parts along the same line can share a stretch instead of a point, so these
        // pairs need not report the place.
        const bool runTogether = kind <= kRing && otherKind <= kRing && relation >= kGoesOnFromItsEnd;
        EXPECT_TRUE(relation == kAnywhere || runTogether ||
                    std::any_of(crossings.begin(), crossings.end(), isAtPlace))
            << "not met where it begins";
        expectPiecesThatOneSees(*curve, kind, crossings, setting);
        expectPiecesThatOneSees(*other, otherKind, crossings, setting);
      }
    }
  }
}

TEST(Cuts, OutsideTheCurveAreNone) {
  Dice dice(1);
  for (const int kind : {kLine, kOpenPolyline, kRing, kArc, kEllipticArc, kSpline}) {
    const Curve curve = anyCurve(kind, dice);
    double start = 0, end = 0;
    curve->getStartParam(start);
    curve->getEndParam(end);
    MadeCurves pieces;
    // The first and last lie half a unit outside the curve and must be ignored, so the middle one
    // alone cuts it in two.
    const KyArray<double> params{start - 0.5, (start + end) / 2, end + 0.5};
    ASSERT_EQ(curve->getSplitCurves(params, pieces.curves), Kyad::eOk);
    ASSERT_EQ(pieces.curves.length(), 2) << kind;
    EXPECT_NEAR(wholeLength(pieces.at(0)) + wholeLength(pieces.at(1)), wholeLength(*curve), 1e-9) << kind;
  }
}

}  // namespace
