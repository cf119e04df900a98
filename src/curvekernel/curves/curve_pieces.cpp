/*
 * Breaks a curve, seen from above, into Bezier pieces that can be boxed and halved. The
 * constructor picks a way by the kind of curve, and each way fills in only parameters and weighted
 * control points. Measuring follows for all pieces together, since points, size and width derive
 * from the weighted points. Pieces with values that aren't finite are dropped before the boxes are
 * made, so that a box and its piece keep the same index.
 */
#include "curvekernel/curves/curve_pieces.h"

#include "curvekernel/curves/arc.h"
#include "curvekernel/curves/line.h"
#include "curvekernel/curves/nurbs.h"

// addNurbs writes degree + 1 points into the fixed arrays of a piece, so a higher degree needs
// larger arrays.
static_assert(QvCurvePiece::kMostPoints == QvBaseGeoKnots::kMaxDegree + 1);

void QvCurvePiece::measure() {
  for (int i = 0; i < count; ++i) {
    const KgeWeightedPoint& p = weighted[i];
    // The stored coordinates are already multiplied by the weight: a 6 with weight 2 lies at 3.
    points[i] = p.weight == 1 ? KyGePoint2d(p.x, p.y) : KyGePoint2d(p.x / p.weight, p.y / p.weight);
  }
  along = points[count - 1] - points[0];
  const double length = along.length();
  along = length > 0 ? along / length : KyGeVector2d(0, 0);
  width = 0;
  double sizeSqrd = 0;
  isForward = true;
  for (int i = 1; i < count; ++i) {
    const KyGeVector2d fromStart = points[i] - points[0];
    sizeSqrd = std::max(sizeSqrd, fromStart.lengthSqrd());
    width = std::max(width, std::abs(along.crossProduct(fromStart)));
    isForward &= along.dotProduct(points[i] - points[i - 1]) >= 0;
  }
  size = std::sqrt(sizeSqrd);
  // A closed piece has no chord to measure from: along is 0 and so is each cross product. Its size
  // stands in for the width.
  if (length == 0) width = size;
}

// Gives both ends of an arc the weight 1. The middle of its parameters is then that of its angles.
void QvCurvePiece::evenWeights() {
  // Halving a quarter circle with weights 1, 0.7071, 1 gives a part with 1, 0.8536, 0.8536. Here
  // ends is 0.9239, and the middle weight becomes 0.8536 / 0.9239 = 0.9239, the cosine of 22.5
  // degrees, just as addArc would set it for an eighth of a circle.
  const double ends = std::sqrt(weighted[0].weight * weighted[2].weight);
  for (int i = 0; i < count; ++i) weighted[i] = {weighted[i].point(), i == 1 ? weighted[i].weight / ends : 1};
}

// Both parts must be other objects than this piece, whose fields are still read after theirs are
// written.
void QvCurvePiece::halve(QvCurvePiece& left, QvCurvePiece& right) const {
  const size_t n = count;
  cutBezier(std::span(weighted).first(n), 0.5, std::span(left.weighted).first(n),
            std::span(right.weighted).first(n));
  left.from = from;
  right.to = to;
  left.to = right.from = (from + to) / 2;
  for (QvCurvePiece* half : {&left, &right}) {
    half->count = count;
    half->halvings = halvings + 1;
    half->isArc = isArc;
    if (isArc) half->evenWeights();
    half->measure();
  }
}

QvCurvePieces::QvCurvePieces(const QvBaseCurve& curve, const KgeBox2d* window) {
  if (const QvBaseNurbsCurve* nurbs = qvBaseAsNurbs(&curve)) {
    const KgeNurbsArrays& arrays = nurbs->arrays();
    if (!arrays.points.empty()) addNurbs(arrays, curve.startParam(), curve.endParam());
  } else if (const QvBaseGeoLine* line = qvBaseAsLine(&curve)) {
    addLine(*line, window);
  } else if (const QvBaseEllipArc* arc = qvBaseAsArc(&curve)) {
    addArc(*arc);
  } else {
    addSamples(curve);
  }
  for (QvCurvePiece& piece : pieces) piece.measure();
  // One that isn't made of numbers meets nothing.
  std::erase_if(pieces, [](const QvCurvePiece& piece) {
    // The std::max in measure passes over a NaN, so the size alone could hide one. In this sum a
    // single NaN or infinity survives.
    double sum = piece.size;
    for (const KyGePoint2d& p : piece.hull()) sum += p.x + p.y;
    return !std::isfinite(sum);
  });
  std::vector<KgeBox2d> all;
  all.reserve(pieces.size());
  for (const QvCurvePiece& piece : pieces) {
    all.emplace_back(piece.hull());
    box.add(all.back());
    size += piece.size / static_cast<double>(pieces.size());
  }
  boxes = QvCurveBoxes(std::move(all), QvCurveBoxes::kChain);
}

QvCurvePiece& QvCurvePieces::add(double from, double to, int count) {
  QvCurvePiece& piece = pieces.emplace_back();
  piece.from = from;
  piece.to = to;
  piece.count = count;
  return piece;
}

void QvCurvePieces::addStraight(double from, double to, const KyGePoint3d& start, const KyGePoint3d& end) {
  QvCurvePiece& piece = add(from, to, 2);
  piece.weighted[0] = {start, 1};
  piece.weighted[1] = {end, 1};
}

void QvCurvePieces::addLine(const QvBaseGeoLine& line, const KgeBox2d* window) {
  double from = line.startParam(), to = line.endParam();
  if (!line.isBounded()) {
    if (!window || window->isEmpty()) return;
    const KyGeVector2d step = line.direction().convert2d(KyGePlane::kXYPlane);
    const KyGeVector2d toMiddle =
        window->min + (window->max - window->min) / 2 - line.basePoint().convertXYPlanar2d();
    const double middle = step.dotProduct(toMiddle) / step.lengthSqrd();
    // The window's diagonal, in steps of the line, to both sides of the parameter nearest to the
    // window's middle. For a window from (0, 0) to (4, 3) and a line from the origin with step (2,
    // 0), middle is 1 and reach 2.5, so x runs from -3 to 7.
    const double reach = (window->max - window->min).length() / step.length();
    from = std::max(from, middle - reach);
    to = std::min(to, middle + reach);
    // A ray that starts beyond the window ends up with its parameters crossed.
    if (!(from <= to)) return;
  }
  KyGePoint3d start, end;
  if (!line.evalPoint(from, &start) && !line.evalPoint(to, &end)) addStraight(from, to, start, end);
}

void QvCurvePieces::addArc(const QvBaseEllipArc& arc) {
  // No piece is longer than a quarter turn, which keeps cos(half) well above 0. A sweep of 200
  // degrees gives 3 pieces; kTiny keeps rounding from adding one to an exact quarter.
  const int count =
      std::max(1, static_cast<int>(std::ceil(arc.sweep() / QvBase::kArcQuarterTurn - QvBase::kTiny)));
  const double half = arc.sweep() / count / 2;
  const auto at = [&](double angle, double factor) {
    return arc.center() + (arc.majorAxis() * std::cos(angle) + arc.minorAxis() * std::sin(angle)) * factor;
  };
  KyGePoint3d start = at(arc.startParam(), 1);
  for (int i = 0; i < count; ++i) {
    const double middle = arc.startParam() + (2 * i + 1) * half;
    QvCurvePiece& piece = add(middle - half, middle + half, 3);
    piece.isArc = true;
    const KyGePoint3d end = at(middle + half, 1);
    piece.weighted[0] = {start, 1};
    // The middle point is where the tangents at both ends meet. For a unit circle from 0 to 90
    // degrees it is (1, 1) with weight 0.7071.
    piece.weighted[1] = {at(middle, 1 / std::cos(half)), std::cos(half)};
    piece.weighted[2] = {end, 1};
    start = end;
  }
}

void QvCurvePieces::addNurbs(const KgeNurbsView& curve, double from, double to) {
  const int degree = curve.degree();
  for (size_t span = degree; span < curve.points.size(); ++span) {
    const double start = std::max(from, curve.knots[span]), end = std::min(to, curve.knots[span + 1]);
    // Repeated knots give empty spans, and spans outside the curve's own range come out reversed;
    // neither makes a piece.
    if (!(start < end)) continue;
    QvCurvePiece& piece = add(start, end, degree + 1);
    bezierOfSpan(curve, static_cast<int32_t>(span), start, end, KyGePoint3d::kOrigin,
                 std::span(piece.weighted).first(degree + 1));
  }
}

void QvCurvePieces::addSamples(const QvBaseCurve& curve) {
  QvBaseDoubleArray few;
  if (!curve.isBounded() || curve.appendSampleParams(&few)) return;
  KgeBox2d around;
  for (const double t : few) {
    KyGePoint3d p;
    if (!curve.evalPoint(t, &p)) around.add(p.convertXYPlanar2d());
  }
  // The first few samples serve only to scale the tolerance: a curve 200 wide may leave its pieces
  // by 0.2. The lower bound keeps the tolerance above 0 for a tiny curve.
  margin = 1e-3 * std::max(around.longestSide(), QvBase::kSmall);
  KyArray<KyGePoint3d> points;
  KyArray<double> params;
  if (curve.getSamplePoints(margin, points, params)) return;
  for (int i = 1; i < points.length(); ++i) addStraight(params[i - 1], params[i], points[i - 1], points[i]);
}
