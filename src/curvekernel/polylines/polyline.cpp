/*
 * Answers questions about a polyline by parameter, length or nearest point, and cuts it into
 * pieces. Nearly all of it goes through a place, a segment index with a fraction: running sums of
 * parameter and length turn a value into a place, and a place into a point or into the other sum.
 * Sums and boxes are built once, on first use, and kept with the polyline. Cutting works on places
 * too, and turns them into vertex records before new polylines are allocated for the caller.
 */
#include "curvekernel/polylines/polyline.h"

#include <utility>

#include "curvekernel/curves/curve_wrapper.h"
#include "geometry/basics/tolerances.h"

namespace {

// A parameter as near as this to that of a vertex stands for it.
constexpr double kParamTol = 1e-10;

// The place at which the sums, which rise from vertex to vertex, reach a value; on the first or the last
// segment when it lies outside.
QvPolylinePlace placeIn(const std::vector<double>& sums, double value) {
  // The search leaves out the first and last sums, so `end[-1]` and `end[0]` always exist,
  // provided there are at least two sums. With sums 0, 1, 3 the value 1 gives segment 0 at
  // fraction 1, 4 gives segment 1 capped at 1, and -0.5 gives segment 0 at -0.5, since nothing
  // caps the fraction from below.
  const auto end = std::lower_bound(sums.begin() + 1, sums.end() - 1, value);
  const double step = end[0] - end[-1];
  return {static_cast<int32_t>(end - sums.begin()) - 1,
          step > 0 ? std::min((value - end[-1]) / step, 1.0) : 0};
}

// Reads the sum after the place's index as well, so the place must name a segment and not the last
// vertex.
double valueAt(const std::vector<double>& sums, const QvPolylinePlace& place) {
  return std::lerp(sums[place.index], sums[place.index + 1], place.fraction);
}

KyGePolyline2d* newPolyline(const KoGePolyline2d::Piece& piece) {
  KyArray<KyGePoint2d> vertices;
  KyGeKnotVector bulges;
  for (const KoGePolyline2dSplitRecord& record : piece) {
    vertices.append(record.point);
    bulges.append(record.bulge);
  }
  return new KyGePolyline2d(bulges, vertices);
}

// Constant, so that it can only ask the polyline.
const KoGeCurve2d viewOf(const KoGePolyline2d& polyline) {
  return {const_cast<KoGePolyline2d*>(&polyline), false};
}

}  // namespace

bool KoGePolyline2d::getData(KyArray<KyGePoint2d>& vertices, KyArray<double>& bulges) const {
  vertices = vertices_;
  bulges = bulges_;
  return true;
}

std::optional<KoGePolyline2dCurveSeg> KoGePolyline2d::segmentAt(int32_t index) const {
  if (index < 0 || index >= numSegments()) return {};
  return segment(index);
}

const KoGePolyline2d::Sums& KoGePolyline2d::sums() const {
  if (sums_) return *sums_;
  // One entry more than there are segments, so `back()` is valid and 0 even without a segment. A
  // line followed by a quarter circle gets the parameters 0, 1 and 1 + pi/2.
  Sums sums{std::vector<double>(numSegments() + 1), std::vector<double>(numSegments() + 1), 0};
  for (int32_t i = 0; i < numSegments(); ++i) {
    sums.params[i + 1] = sums.params[i] + segment(i).span();
    sums.lengths[i + 1] = sums.lengths[i] + segment(i).length();
  }
  const KyGePoint2d start = vertices_.isEmpty() ? KyGePoint2d::kOrigin : vertices_[0];
  const double length = sums.lengths.back();
  sums.lengthTol = std::max({1e-10, KyGe::kWalkError * length, 8 * roundingAt({start, {length, 0}})});
  return sums_.emplace(std::move(sums));
}

const QvCurveBoxes& KoGePolyline2d::boxes() const {
  if (boxes_) return *boxes_;
  std::vector<KgeBox2d> boxes(numSegments());
  // Boxes stand in segment order, so that an index found in the tree is a segment index.
  for (int32_t i = 0; i < numSegments(); ++i) boxes[i] = segment(i).box();
  return boxes_.emplace(std::move(boxes), QvCurveBoxes::kChain);
}

// Near a vertex both the parameter and its part of the segment's span must be small: the whole span of a flat
// arc is hardly more than the tolerance.
std::optional<QvPolylinePlace> KoGePolyline2d::placeOfParam(double t) const {
  // Written as a negation so that NaN fails too. There is no lower limit here; callers that must
  // refuse a negative parameter test it themselves.
  if (numSegments() == 0 || !std::isfinite(t) || !(t <= endParam() + kParamTol)) return {};
  const QvPolylinePlace place = placeIn(sums().params, t);
  const bool isAtStart = place.fraction <= kParamTol && t - sums().params[place.index] <= kParamTol;
  // With parameters 0, 1, 2 the value 1 + 5e-11 falls on segment 1 and is moved to the end of
  // segment 0, where `placeIn` already puts exactly 1. The first vertex has no segment before it
  // and stays.
  return isAtStart && place.index > 0 ? QvPolylinePlace{place.index - 1, 1} : place;
}

std::optional<QvPolylinePlace> KoGePolyline2d::locateParam(double t) const {
  const std::optional<QvPolylinePlace> place = placeOfParam(t);
  if (!place || t < -kParamTol) return {};
  // Turns the end of a segment into the vertex after it, so the polyline's end becomes index
  // `numSegments()` with fraction 0.
  if (place->fraction >= 1 - kParamTol) return QvPolylinePlace{place->index + 1, 0};
  return place->fraction <= kParamTol ? QvPolylinePlace{place->index, 0} : place;
}

int KoGePolyline2d::evalPoint(double t, KyGePoint3d* p) const {
  const std::optional<QvPolylinePlace> place = placeOfParam(t);
  if (!place) return kQvNoValue;
  *p = segment(place->index).pointAt(place->fraction);
  return kQvOk;
}

int KoGePolyline2d::evalPointAndDeriv(double t, KyGePoint3d* p, KyGeVector3d* deriv) const {
  const std::optional<QvPolylinePlace> place = placeOfParam(t);
  if (!place) return kQvNoValue;
  const KoGePolyline2dCurveSeg there = segment(place->index);
  there.evalPointAndDeriv(place->fraction * there.span(), p, deriv);
  return kQvOk;
}

int KoGePolyline2d::distAtParam(double t, double* length) const {
  *length = 0;
  // Raised to 0 so that a parameter just before the start gives length 0 and not a negative one;
  // the next line still tests the original.
  const std::optional<QvPolylinePlace> place = placeOfParam(std::max(t, 0.0));
  if (!place || t < -kParamTol) return kQvNothing;
  *length = valueAt(sums().lengths, *place);
  return kQvOk;
}

int KoGePolyline2d::paramAtDist(double distance, double* t) const {
  *t = 0;
  const Sums& all = sums();
  if (numSegments() == 0 || !(distance >= -all.lengthTol && distance <= all.lengths.back() + all.lengthTol))
    return kQvNothing;
  *t = valueAt(all.params, placeIn(all.lengths, std::max(distance, 0.0)));
  return kQvOk;
}

int KoGePolyline2d::closestParam(const KyGePoint3d& q, KyGePoint3d* p, double* t, double* dist, double,
                                 double) const {
  const KyGePoint2d point = q.convertXYPlanar2d();
  // All segments that run through the point are equally near.
  const double none = std::max(1e-10, roundingAt({point}));
  // Squared distances below the floor are raised to it, so rounding can't choose between segments
  // that meet at the point.
  const QvCurveBoxes::Nearest nearest = boxes().nearest(point, [&](int32_t index) {
    return std::max((segment(index).closestPointTo(point) - point).lengthSqrd(), none * none);
  });
  if (nearest.index < 0) return kQvNoValue;
  const KoGePolyline2dCurveSeg there = segment(nearest.index);
  // Clamping yields exactly 0 or 1 past the ends, which `liesBeyondAnEnd` compares for.
  const QvPolylinePlace place{nearest.index, std::clamp(there.fractionOf(point), 0.0, 1.0)};
  if (liesBeyondAnEnd(point, place)) return kQvNoValue;
  *p = there.closestPointTo(point);
  *t = valueAt(sums().params, place);
  *dist = p->distanceTo(q);
  return kQvOk;
}

bool KoGePolyline2d::liesBeyondAnEnd(const KyGePoint2d& point, const QvPolylinePlace& nearest) const {
  const bool isStart = nearest.index == 0 && nearest.fraction == 0;
  const bool isEnd = nearest.index == numSegments() - 1 && nearest.fraction == 1;
  if ((!isStart && !isEnd) || vertices_[0] == vertices_[numSegments()]) return false;
  const KoGePolyline2dCurveSeg there = segment(nearest.index);
  // Only the offset along the end's tangent counts. For a line ending at (10, 0), the point (10,
  // 5) isn't beyond it, but (11, 5) is, by 1.
  const double ahead =
      (point - there.pointAt(nearest.fraction)).dotProduct(there.tangentAt(nearest.fraction));
  // Lines meet others as far beyond their ends.
  return std::abs(ahead) > 10 * std::max(KyGeContext::gTol.equalPoint(), roundingAt({point}));
}

KoGePolyline2d::Piece KoGePolyline2d::getPieceBetween(const QvPolylinePlace& from,
                                                      const QvPolylinePlace& to) const {
  const auto pointAt = [this](const QvPolylinePlace& place) {
    // A vertex is read directly, which keeps its coordinates exact and also works for the last
    // one, where no segment starts.
    return place.fraction == 0 ? vertices_[place.index] : segment(place.index).pointAt(place.fraction);
  };
  Piece piece;
  piece.reserve(std::max(to.index - from.index, 0) + 2);
  // Runs at least once, so a piece has two records even when both places are the same. From {0,
  // 0.5} to {2, 0.25} it visits {0, 0.5}, {1, 0} and {2, 0}, with parts 0.5, 1 and 0.25.
  for (QvPolylinePlace place = from; piece.empty() || place.index < to.index + (to.fraction > 0);
       place = {place.index + 1, 0}) {
    const double part = (place.index < to.index ? 1 : to.fraction) - place.fraction;
    // At the last vertex the part is 0, and the test keeps `segment` from reading past the
    // vertices.
    piece.push_back({pointAt(place), part > 0 ? segment(place.index).bulgeOfPart(part) : 0, place});
  }
  piece.push_back({pointAt(to), 0, to});
  return piece;
}

bool KoGePolyline2d::getPieceBetween(double from, double to, KyGePolyline2d*& piece) const {
  const std::optional<QvPolylinePlace> start = locateParam(from), end = locateParam(to);
  piece = start && end && from <= to ? newPolyline(getPieceBetween(*start, *end)) : nullptr;
  return piece;
}

std::vector<KoGePolyline2d::Piece> KoGePolyline2d::piecesAt(const KyArray<double>& params) const {
  std::vector<double> cuts(params.begin(), params.end());
  const auto isInside = [this](double cut) { return locateParam(cut).has_value(); };
  // One parameter outside refuses the whole cut.
  if (numSegments() == 0 || !std::all_of(cuts.begin(), cuts.end(), isInside)) return {};
  std::sort(cuts.begin(), cuts.end());
  cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());

  std::vector<Piece> pieces;
  QvPolylinePlace from;
  for (const double cut : cuts) {
    const QvPolylinePlace to = *locateParam(cut);
    // Each piece starts at the very place where the one before it ended. Parameters 2, 1, 1 give
    // three pieces; one at the start or end of the polyline gives a piece with two equal points.
    pieces.push_back(getPieceBetween(std::exchange(from, to), to));
  }
  pieces.push_back(getPieceBetween(from, {numSegments(), 0}));
  return pieces;
}

bool KoGePolyline2d::getSplitCurves(const KyArray<double>& params,
                                    std::vector<KyGePolyline2d*>& pieces) const {
  if (params.isEmpty()) {
    // Copies the polyline as it is, so this also succeeds without a segment, where `piecesAt`
    // finds nothing.
    pieces.push_back(new KyGePolyline2d(KyGeKnotVector(bulges_, 1e-9), vertices_));
    return true;
  }
  // All pieces are found before one is appended, so a refused cut leaves `pieces` as it was.
  const std::vector<Piece> found = piecesAt(params);
  for (const Piece& piece : found) pieces.push_back(newPolyline(piece));
  return !found.empty();
}

KyGePoint2d KyGePolyline2d::closestPointTo(const KyGePoint2d& point, const KyGeTol&, bool* ok) const {
  bool isFound = false;
  // The local flag takes the answer when the caller passes no `ok`.
  return viewOf(kernel_).closestPointTo(point, ok ? *ok : isFound);
}

bool KyGePolyline2d::hasStartPoint(KyGePoint2d& point) const { return viewOf(kernel_).hasStartPoint(point); }

bool KyGePolyline2d::hasEndPoint(KyGePoint2d& point) const { return viewOf(kernel_).hasEndPoint(point); }
