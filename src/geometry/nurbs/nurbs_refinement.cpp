/*
 * Inserts knots into a NURBS and cuts it into pieces at parameters. refineKnots does the
 * insertion, with blendPoints computing the control points that change. piecesBetween has it raise
 * each cut to as many equal knots as the degree, after which a piece is a plain copy of a run of
 * knots and points. Trimming, clamping, extracting and splitting all go through piecesBetween, and
 * write their results only once it has succeeded.
 */
#include "geometry/nurbs/nurbs_refinement.h"

#include <algorithm>
#include <array>

#include "geometry/nurbs/bezier.h"
#include "geometry/nurbs/kernel_knots.h"

namespace {

// Answers the exact value of a knot, so that later searches can compare with ==. The knot at or
// above `param` is tried first and wins even if the one below is nearer: with knots 1 and 1.15,
// tolerance 0.1 and param 1.06 the answer is 1.15.
double knotNear(const std::vector<double>& knots, double param, double tol) {
  const auto next = std::lower_bound(knots.begin(), knots.end(), param);
  if (next != knots.end() && *next - param <= tol) return *next;
  if (next != knots.begin() && param - next[-1] <= tol) return next[-1];
  return param;
}

// The control point that takes the place of those from `first` on when `added` knots come between theirs.
KgeWeightedPoint blendPoints(const KgeNurbsView& curve, size_t first, std::span<const double> added) {
  // Runs de Boor's scheme with another added knot at each level instead of one parameter
  // throughout. It needs added.size() + 1 old points and no more added knots than the degree. For
  // degree 1, knots 0, 0, 1, 1 and an added 0.25, the result lies a quarter of the way from the
  // first point to the second.
  const size_t degree = curve.degree();
  std::array<KgeWeightedPoint, kgeMaxDegree + 1> points;
  for (size_t i = 0; i <= added.size(); ++i)
    points[i] = {curve.points[first + i], curve.weights.empty() ? 1 : curve.weights[first + i]};
  for (size_t level = 0; level < added.size(); ++level) {
    for (size_t i = 0; i < added.size() - level; ++i) {
      const double low = curve.knots[first + i + 1 + level], high = curve.knots[first + i + 1 + degree];
      points[i] = lerp(points[i], points[i + 1], (added[level] - low) / (high - low));
    }
  }
  return points[0];
}

}  // namespace

void refineKnots(KgeNurbsArrays& curve, std::span<const KgeKnotRequest> requests, double tol) {
  const KgeNurbsView old = curve;
  const int32_t degree = old.degree();
  std::vector<double> added;
  for (const KgeKnotRequest& request : requests) {
    const double knot = knotNear(curve.knots, request.param, tol);
    // Written as a negation so that NaN is left out too.
    if (!(knot >= old.startKnot() && knot <= old.endKnot())) continue;
    const auto [first, last] = std::equal_range(old.knots.begin(), old.knots.end(), knot);
    // Capping the count at the degree keeps `lacking` from going below 0, which std::clamp needs
    // as its upper bound. With degree 3, a knot that is there once and 5 copies asked for, 2 are
    // added. The count is of the old knots alone, so a knot should be requested once, as
    // piecesBetween does by merging its parameters.
    const int32_t lacking = degree - static_cast<int32_t>(std::min<ptrdiff_t>(last - first, degree));
    added.insert(added.end(), std::clamp(request.copies, 0, lacking), knot);
  }
  if (added.empty()) return;
  std::sort(added.begin(), added.end());

  // The index of each added knot among all: after those equal to it, but within the curve.
  std::vector<size_t> places;
  const auto end = old.knots.begin() + old.points.size();
  for (const double knot : added)
    places.push_back(std::upper_bound(old.knots.begin(), end, knot) - old.knots.begin() + places.size());

  // Built apart from `curve`, because `old` only refers to its arrays and is read until the last
  // point is done.
  KgeNurbsArrays refined;
  refined.knots.resize(old.knots.size() + added.size());
  std::merge(old.knots.begin(), old.knots.end(), added.begin(), added.end(), refined.knots.begin());
  // The added knots from `first` to `last` are among those that shape the next control point.
  for (size_t i = 0, first = 0, last = 0; i < old.points.size() + added.size(); ++i) {
    while (first < added.size() && places[first] <= i) ++first;
    while (last < added.size() && places[last] <= i + degree) ++last;
    // No added knot lies strictly within reach of this point, so it is an old one, moved back by
    // the `first` knots added before it.
    if (first == last) {
      refined.points.push_back(old.points[i - first]);
      if (!old.weights.empty()) refined.weights.push_back(old.weights[i - first]);
      continue;
    }
    // The places rise strictly and the window is as wide as the degree, so blendPoints gets at
    // most that many knots. It reads the old points from i - last to i - first.
    const KgeWeightedPoint blend = blendPoints(old, i - last, std::span(added).subspan(first, last - first));
    refined.points.push_back(blend.point());
    if (!old.weights.empty()) refined.weights.push_back(blend.weight);
  }
  curve = std::move(refined);
}

std::vector<KgeNurbsArrays> piecesBetween(KgeNurbsArrays curve, std::vector<double> params, double tol) {
  const int32_t degree = KgeNurbsView(curve).degree();
  const double start = KgeNurbsView(curve).startKnot(), end = KgeNurbsView(curve).endKnot();
  // For a curve from 0 to 4, the parameters 5, -1 and 2 become 4, 0 and 2, and so give two pieces
  // once sorted.
  for (double& param : params) param = knotNear(curve.knots, std::min(end, std::max(start, param)), tol);
  std::sort(params.begin(), params.end());
  const auto isSame = [tol](double a, double b) { return b - a <= tol; };
  params.erase(std::unique(params.begin(), params.end(), isSame), params.end());

  std::vector<KgeKnotRequest> requests;
  for (const double param : params) requests.push_back({param, degree});
  refineKnots(curve, requests, tol);

  std::vector<KgeNurbsArrays> pieces;
  for (size_t i = 1; i < params.size(); ++i) {
    // The last of the equal knots at the start of the piece, and the first of those at its end.
    const auto first = std::upper_bound(curve.knots.begin(), curve.knots.end(), params[i - 1]) - 1;
    const auto last = std::lower_bound(first, curve.knots.end(), params[i]);
    // Counting back by the degree from the last start knot gives the first point that shapes the
    // piece. The piece gets to - from points, which is exactly what its knots call for: degree + 1
    // fewer than there are of them.
    const auto from = first - curve.knots.begin() - degree, to = last - curve.knots.begin();
    KgeNurbsArrays& piece = pieces.emplace_back();
    piece.knots.assign(degree + 1, params[i - 1]);
    piece.knots.insert(piece.knots.end(), first + 1, last);
    piece.knots.insert(piece.knots.end(), degree + 1, params[i]);
    piece.points.assign(curve.points.begin() + from, curve.points.begin() + to);
    if (!curve.weights.empty())
      piece.weights.assign(curve.weights.begin() + from, curve.weights.begin() + to);
  }
  return pieces;
}

bool trimToParams(KgeNurbsArrays& curve, double from, double to, double tol) {
  // `curve` may be both source and target below, since piecesBetween works on a copy and
  // extractPiece assigns last.
  const KgeNurbsView whole = curve;
  return from >= whole.startKnot() - tol && to <= whole.endKnot() + tol &&
         extractPiece(curve, from, to, curve, tol);
}

bool clampCurve(KgeNurbsArrays& curve, double tol) {
  const KgeNurbsView whole = curve;
  const double start = whole.startKnot(), end = whole.endKnot();
  // Looks at the first knot inside each end: if it still equals the end, there are too many copies
  // and the curve has to be cut anew.
  const bool hasNoMore =
      whole.knots[whole.degree() + 1] > start + tol && whole.knots[whole.points.size() - 1] < end - tol;
  return (hasNoMore && isClamped(whole.knots, whole.degree(), 0)) || trimToParams(curve, start, end, tol);
}

bool extractPiece(const KgeNurbsArrays& curve, double from, double to, KgeNurbsArrays& piece, double tol) {
  if (!(from < to)) return false;
  std::vector<KgeNurbsArrays> pieces = piecesBetween(curve, {from, to}, tol);
  // Happens when both parameters lie beyond the same end: on a curve from 0 to 4, 5 and 6 both
  // become 4 and merge into one.
  if (pieces.empty()) return false;
  piece = std::move(pieces[0]);
  return true;
}

bool splitArrays(const KgeNurbsArrays& curve, double param, KgeNurbsArrays& left, KgeNurbsArrays& right,
                 double tol) {
  const KgeNurbsView whole = curve;
  std::vector<KgeNurbsArrays> pieces = piecesBetween(curve, {whole.startKnot(), param, whole.endKnot()}, tol);
  // A parameter at or beyond an end, or within `tol` of it, merges with that end and leaves a
  // single piece.
  if (pieces.size() < 2) return false;
  left = std::move(pieces[0]);
  right = std::move(pieces[1]);
  return true;
}
