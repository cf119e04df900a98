/*
 * Runs a plane NURBS on a curve in space: points and vectors lose their z on the way back, and
 * matrices are lifted on the way in. Most methods only convert and pass on. Areas, centroids and
 * the tight box are worked out here, from the Bezier pieces of the curve. sweptArea integrates
 * over the pieces for area, closedArea and centroid, while BoxOfCurve cuts them until their
 * control points fit closely.
 */
#include "geometry/kernel/kernel_nurbs2d.h"

#include <algorithm>
#include <cmath>

#include "geometry/basics/quadrature.h"
#include "geometry/nurbs/bezier.h"

namespace {

KyGePoint2d inPlane(const KyGePoint3d& point) { return {point.x, point.y}; }
KyGeVector2d inPlane(const KyGeVector3d& vector) { return {vector.x, vector.y}; }

// Adds to what the list holds. getDefinitionData clears its list first, while getFitData counts on
// the adding.
void append(KgeNurbCurve::Points& list, const KgeNurbCurve3d::Points& points) {
  for (const KyGePoint3d& point : points) list.push_back(inPlane(point));
}

// The matrix in space. Z keeps its length, so fit data survives turns and moves alone.
KyGeMatrix3d lifted(const KyGeMatrix2d& matrix) {
  // The images of both axes and of the origin fill the matrix. As z maps to itself, a curve at z =
  // 0 stays in the plane.
  return {matrix * KyGeVector2d::kXAxis, matrix * KyGeVector2d::kYAxis, KyGeVector3d::kZAxis,
          matrix * KyGePoint2d::kOrigin};
}

struct SweptArea {
  double area;           // 0 when it is too small to count
  KyGePoint2d centroid;  // of a closed curve that has an area
};

// The area between a piece of the curve and its chord: what the curve sweeps on its way, seen from where the
// piece starts.
SweptArea sweptArea(const KgeNurbCurve3d& curve, double from, double to, const KyGeTol& tol) {
  // Scaling by the size keeps the sums near 1, so one precision suits tiny and huge curves. The
  // tolerance as lower limit keeps a piece shrunk to a point from dividing by zero.
  const double size = std::max(curve.boundBlockInRange(kgeRange(from, to)).longestSide(), tol.equalPoint());
  const KyGePoint3d start = curve.evalPoint(from);
  // With the size as unit: twice the area, and the moments that give the centroid when divided by that.
  constexpr double kPrecision = 1e-9;
  KyGeVector3d sums;
  // Seen from the start, the closing chord runs through the origin and adds nothing to the area,
  // so only the curve is integrated. The chord's moments are left out too, which is why the
  // centroid needs a closed curve.
  visitEvenPieces(curve.definition(), from, to, start, [&](const KgePiece& piece) {
    const auto sweep = [&](double param) {
      const auto derivatives = evalBezier(piece.points, param);
      const KyGeVector3d point = derivatives[0] / size, step = derivatives[1] / size;
      // For a counterclockwise unit square from (0, 0), only the sides x = 1 and y = 1 add
      // anything. The sums are 2, 1 and 1: area 2 / 2 = 1 and centroid (1 / 2, 1 / 2).
      return KyGeVector3d(point.x * step.y - point.y * step.x, point.x * point.x * step.y,
                          -point.y * point.y * step.x);
    };
    sums += integrate(sweep, 0, 1, kPrecision);
    return true;
  });
  // The sign tells only the direction of travel. Loops run in opposite directions cancel each
  // other before it is dropped.
  const double area = std::abs(sums.x) * size * size / 2;
  // A strip as long as the piece and as narrow as the tolerance counts as no area: size 100 with
  // equalPoint 1e-10 gives a limit of 1e-8. For very large sizes the second term takes over, to
  // stay above rounding.
  const double least = size * std::max(tol.equalPoint(), size * 0x1p-45);
  // Reversed travel flips all three sums, so their ratios hold. When sums.x is 0 the result isn't
  // finite, so callers must look at the area first.
  return {area <= least ? 0 : area, inPlane(start) + KyGeVector2d(sums.y, sums.z) * (size / sums.x)};
}

// Grows a box until it holds a curve. The control points of a piece hold the piece, and close in on it when
// it is cut, so pieces are cut until theirs reach hardly farther than the curve is known to.
class BoxOfCurve {
 public:
  explicit BoxOfCurve(const KgeNurbsView& curve) : curve_(curve) {}

  // Works in two passes over the pieces: the first collects points known to be on the curve, the
  // second adds the control boxes that hold puts up with.
  KgeBox2d find() {
    const KgeBox3d around = controlBox(curve_.points);
    const double farthest = std::max(around.min.asVector().length(), around.max.asVector().length());
    const auto isUsual = [](double weight) { return weight > 1e-100 && weight < 1e100; };
    // Extreme coordinates or weights, zero and negative weights included, skip the cutting and
    // give the box of the control points. The negated comparison sends NaN the same way.
    if (!(farthest < 1e100) || !std::all_of(curve_.weights.begin(), curve_.weights.end(), isUsual)) {
      box_.add(inPlane(around.min));
      box_.add(inPlane(around.max));
      return box_;
    }
    // With a longest side of 10 and a farthest corner at 1000, this is 1e-8 plus about 1.4e-11.
    // The second part covers rounding far from the origin.
    slack_ = 1e-9 * around.longestSide() + 0x1p-46 * farthest;
    // The ends of all pieces come first: they spare most of the cuts.
    forEachPiece([this](Piece piece) {
      reached_.add(inPlane(piece.front().point()));
      reached_.add(inPlane(piece.back().point()));
    });
    box_ = reached_;
    forEachPiece([this](Piece piece) { hold(piece, 0); });
    return box_;
  }

 private:
  using Piece = std::span<const KgeWeightedPoint>;

  template <class Visit>
  void forEachPiece(const Visit& visit) const {
    KgePiecePoints points;
    // One buffer serves all pieces, so a visitor must not keep its span after it returns.
    const std::span<KgeWeightedPoint> piece = std::span(points).first(curve_.degree() + 1);
    // A cubic with 5 control points has the spans 3 and 4. Repeated knots make a span empty, and
    // it is skipped.
    for (size_t span = curve_.degree(); span < curve_.points.size(); ++span) {
      const double start = curve_.knots[span], end = curve_.knots[span + 1];
      if (!(start < end)) continue;
      bezierOfSpan(curve_, static_cast<int32_t>(span), start, end, KyGePoint3d::kOrigin, piece);
      visit(piece);
    }
  }

  // Adds a box around the piece, cutting it in halves while its control points reach beyond the
  // known points of the curve by more than the slack.
  void hold(Piece piece, int depth) {
    constexpr int kMostCuts = 24;
    KgeBox2d around;
    for (const KgeWeightedPoint& point : piece) around.add(inPlane(point.point()));
    const bool isNear = around.min.x >= reached_.min.x - slack_ && around.min.y >= reached_.min.y - slack_ &&
                        around.max.x <= reached_.max.x + slack_ && around.max.y <= reached_.max.y + slack_;
    // At the last depth the control box is added as it is: the result may be looser, but still
    // holds the piece.
    if (isNear || depth == kMostCuts) return box_.add(around);
    KgePiecePoints left, right;
    cutBezier(piece, 0.5, left, right);
    // The cut point lies on the curve. Adding it before going deeper widens what counts as near
    // for both halves and for all later pieces.
    reached_.add(inPlane(right.front().point()));
    hold(std::span(left).first(piece.size()), depth + 1);
    hold(std::span(right).first(piece.size()), depth + 1);
  }

  const KgeNurbsView curve_;
  double slack_ = 0;
  KgeBox2d reached_;  // by points of the curve
  KgeBox2d box_;
};

}  // namespace

void KgeNurbCurve::getDefinitionData(int32_t& degree, bool& isRational, bool& isPeriodic,
                                     KgeKnotVector& knots, Points& points,
                                     std::vector<double>& weights) const {
  KgeNurbCurve3d::Points found;
  curve_.getDefinitionData(degree, isRational, isPeriodic, knots, found, weights);
  points.clear();
  append(points, found);
}

bool KgeNurbCurve::getFitPointAt(int32_t index, KyGePoint2d& point) const {
  KyGePoint3d found;
  if (!curve_.getFitPointAt(index, found)) return false;
  point = inPlane(found);
  return true;
}

bool KgeNurbCurve::getFitTangents(KyGeVector2d& start, KyGeVector2d& end) const {
  KyGeVector3d first, last;
  const bool isGiven = curve_.getFitTangents(first, last);
  start = inPlane(first);
  end = inPlane(last);
  return isGiven;
}

bool KgeNurbCurve::getFitData(Points& points, KyGeTol& tol, bool& tangentsGiven, KyGeVector2d& start,
                              KyGeVector2d& end, int32_t& knotParam) const {
  KgeNurbCurve3d::Points found;
  KyGeVector3d tangent;
  // The tangent here is a throwaway that takes both values; getFitTangents supplies the real ones
  // below. On failure the points stay as they were.
  if (!curve_.getFitData(found, tol, tangentsGiven, tangent, tangent, knotParam)) return false;
  append(points, found);
  getFitTangents(start, end);
  return true;
}

bool KgeNurbCurve::getFitData(Points& points, KyGeTol& tol, bool& tangentsGiven, KyGeVector2d& start,
                              KyGeVector2d& end) const {
  int32_t knotParam = 0;
  // The result is ignored: the answer is that of getFitTolerance, and the tangents are written and
  // reported as given in either case.
  getFitData(points, tol, tangentsGiven, start, end, knotParam);
  getFitTangents(start, end);
  tangentsGiven = true;
  return getFitTolerance(tol);
}

void KgeNurbCurve::transformBy(const KyGeMatrix2d& matrix) { curve_.transformBy(lifted(matrix)); }

void KgeNurbCurve::evalPointAndDerivatives(double param, std::span<KyGeVector2d> out) const {
  std::array<KyGeVector3d, 4> few;
  // Up to four entries, a point and three derivatives, fit in the fixed array; only higher orders
  // allocate.
  std::vector<KyGeVector3d> many(out.size() > few.size() ? out.size() : 0);
  const std::span<KyGeVector3d> values = many.empty() ? std::span(few).first(out.size()) : std::span(many);
  curve_.evalDerivs(param, values);
  for (size_t i = 0; i < out.size(); ++i) out[i] = inPlane(values[i]);
}

bool KgeNurbCurve::isEqualTo(const KgeObjectBase& other, const KyGeTol& tol) const {
  return other.typeCode() == typeCode() &&
         curve_.isEqualTo(static_cast<const KgeNurbCurve&>(other).curve_, tol);
}

void KgeNurbCurve::getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint2d>& points,
                                   KyArray<double>* params) const {
  curve_.visitSamples(from, to, approximation, [&](const KyGePoint3d& point, double param) {
    points.append(inPlane(point));
    if (params) params->append(param);
  });
}

bool KgeNurbCurve::area(double from, double to, double& area, const KyGeTol& tol) const {
  if (!curve_.isDefined()) return false;
  const double start = curve_.startParam(), end = curve_.endParam();
  // This makes 0 and 0 the whole curve, never an empty piece at parameter 0.
  if (from == 0 && to == 0) {
    from = start;
    to = end;
  }
  if (from > to) std::swap(from, to);
  // Lets through parameters that rounding has put just outside an end. With an end at 1e6 the
  // slack is at least about 7e-9.
  const double slack = std::max({kgeKnotTol, 0x1p-47 * std::abs(start), 0x1p-47 * std::abs(end)});
  // After the swap one test per end is enough, and the negation turns NaN away too.
  if (!(from >= start - slack && to <= end + slack)) return false;
  const double swept = sweptArea(curve_, from, to, tol).area;
  if (!std::isfinite(swept)) return false;
  area = swept;
  return true;
}

bool KgeNurbCurve::closedArea(double& area, const KyGeTol& tol) const {
  return isClosed(tol) && this->area(curve_.startParam(), curve_.endParam(), area, tol);
}

bool KgeNurbCurve::centroid(KyGePoint2d& centroid, const KyGeTol& tol) const {
  if (!isClosed(tol) || curve_.numControlPoints() < 3 || curve_.numControlPoints() > 1000) return false;
  const SweptArea swept = sweptArea(curve_, curve_.startParam(), curve_.endParam(), tol);
  // The area is tested as well as the coordinates, since a negligible area can still give finite
  // but meaningless ratios.
  if (!(swept.area > 0) || !std::isfinite(swept.centroid.x) || !std::isfinite(swept.centroid.y)) return false;
  centroid = swept.centroid;
  return true;
}

KgeBox2d KgeNurbCurve::boundBlockInRange(const KyGeInterval& range, const KyGeMatrix2d* frame) const {
  const KyGeMatrix3d frame3d = frame ? lifted(*frame) : KyGeMatrix3d();
  // The lifted frame is passed by address only if there is one; null keeps the box along the axes.
  const KgeBox3d found = curve_.boundBlockInRange(range, frame ? &frame3d : nullptr);
  KgeBox2d box;
  box.min = inPlane(found.min);
  box.max = inPlane(found.max);
  return box;
}

KgeBox2d KgeNurbCurve::tightBox() const {
  return curve_.isDefined() ? BoxOfCurve(curve_.definition()).find() : KgeBox2d();
}
