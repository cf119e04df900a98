/*
 * Offsets and cuts the curve kept for a polyline and turns each result back into a polyline in the
 * caller's array. A cut goes from points to params to places on the curve, and newPiece reads
 * widths and heights back from the source vertices through recordAt. An offset knows no such
 * places, so takeHeights looks for the nearest point of the source and asks zAtPoint there.
 * Offsets stay in unique pointers until handOver releases them, while pieces go straight into the
 * array.
 */
#include "entities/polylines/polyline_pieces.h"

#include "entities/polylines/polyline_cache.h"

using Kyad::ErrorStatus;

namespace {

using Polylines = std::vector<std::unique_ptr<KyDbPolyline>>;

// The vertex with the bulge and the widths for a place on the curve, in which coincident vertices are one.
uint32_t recordAt(const KyDbPolylineImp& polyline, int32_t index) {
  // Filled on first use. An entry is the last vertex of a coincident run, as the bulge and widths
  // of that one belong to the segment that leaves. With open vertices 0 to 3, of which 1 and 2
  // coincide, the list is 0, 2, 3. The end of the curve has an entry too, which is vertex 0 for a
  // closed polyline.
  std::vector<uint32_t>& records = polyline.cache().records;
  if (records.empty()) {
    KyArray<KyGePoint2d> points;
    KyGeKnotVector bulges;
    polyline.collectPointsAndBulges(points, bulges, 0, 0, &records);
  }
  return records[index];
}

double widthAt(const QvPolylineVertex& vertex, double fraction) {
  return std::lerp(vertex.startWidth, vertex.endWidth, fraction);
}

// Of coincident vertices the first counts. The closing segment stays at the height of the last vertex.
double heightAt(const KyDbPolylineImp& polyline, const QvPolylinePlace& place) {
  const std::span<const QvPolylineVertex> vertices = polyline.vertices();
  // The first vertex of a run follows the last one of the run before: with the list 0, 2, 3, place
  // 1 gives vertex 0 + 1. The remainder takes the end of a closed polyline back to vertex 0.
  if (place.fraction == 0)
    return vertices[place.index == 0 ? 0 : (recordAt(polyline, place.index - 1) + 1) % vertices.size()]
        .point.z;
  // Inside a segment the height starts from the last vertex of the run, so coincident vertices at
  // 5 and 9 give 5 at the place itself and 9 just after it.
  const uint32_t from = recordAt(polyline, place.index), to = std::min(from + 1, polyline.numVerts() - 1);
  return std::lerp(vertices[from].point.z, vertices[to].point.z, place.fraction);
}

KyDbPolyline* newPiece(const KyDbPolylineImp& source, const KoGePolyline2d::Piece& records,
                       bool withHeights) {
  auto* piece = new KyDbPolyline;
  for (uint32_t i = 0; i < records.size(); ++i) {
    const auto& [point, bulge, from] = records[i];
    const QvPolylinePlace& to = records[std::min<size_t>(i + 1, records.size() - 1)].place;
    const QvPolylineVertex& vertex = source.vertices()[recordAt(source, from.index)];
    // The widths are those of the source segment at both ends of the part in use. A next record in
    // a later segment means that this part runs to the end, hence 1. With widths 0 to 4, the part
    // from 0.25 to 0.5 gets 1 and 2. The last vertex is its own successor and gets two equal
    // widths.
    piece->getKyDbPolylineImp()->addVertexAt(i, {point.x, point.y, withHeights ? heightAt(source, from) : 0},
                                             bulge, widthAt(vertex, from.fraction),
                                             widthAt(vertex, to.index > from.index ? 1 : to.fraction));
  }
  return piece;
}

Polylines offsetsOf(const KyDbPolylineImp& polyline, const PolylineCurveCache::Options& options,
                    double distance, const KyGePoint3d& sidePoint, bool flip) {
  const KyGePolyline2d* curve =
      polyline.getGePolyline(false, options.angleTolerance, options.pointTolerance, options.reversed);
  std::vector<KyGePolyline2d*> outlines;
  if (curve) curve->GetOffsetCurves(distance, sidePoint, outlines, flip);
  Polylines offsets;
  for (KyGePolyline2d* outline : outlines) {
    KyArray<KyGePoint2d> points;
    KyArray<double> bulges;
    // The outlines belong to this function, and each is freed at the end of this statement, once
    // its data has been read.
    std::unique_ptr<KyGePolyline2d>(outline)->GetData(points, bulges);
    KyDbPolylineImp& offset = *offsets.emplace_back(std::make_unique<KyDbPolyline>())->getKyDbPolylineImp();
    for (int32_t i = 0; i < points.length(); ++i) offset.addVertexAt(i, points[i], bulges[i], 0, 0);
  }
  return offsets;
}

void takeHeights(const KyDbPolyline& source, KyDbPolylineImp& offset) {
  const KyDbPolylineImp& data = *source.getKyDbPolylineImp();
  for (QvPolylineVertex& vertex : offset.changeVertices()) {
    KyGePoint3d closest;
    const bool isFound = source.getClosestPointTo(vertex.point, closest) == Kyad::eOk;
    vertex.point.z = isFound ? data.zAtPoint(closest) : data.vertices().front().point.z;
  }
}

ErrorStatus handOver(Polylines polylines, QvNewEntities& curves) {
  // Releasing leaves null pointers but no fewer entries, so the test for emptiness below still
  // tells whether there were results.
  for (std::unique_ptr<KyDbPolyline>& polyline : polylines) curves.append(polyline.release());
  return polylines.empty() ? Kyad::eInvalidInput : Kyad::eOk;
}

}  // namespace

double KyDbPolylineImp::zAtPoint(const KyGePoint3d& point, const KyDbPolylineCompute*) const {
  const KyGePolyline2d* curve = getGePolyline();
  bool ok = false;
  // Without a curve `ok` stays false, so the answer is then elevation_ as well.
  const double param = curve ? curve->paramOf(point.convertXYPlanar2d(), KyGeContext::gTol, &ok) : 0;
  if (!ok) return elevation_;
  QvPolylinePlace place = *curve->kernelCurve().locateParam(param);
  if (place.fraction > 0) {
    // Heights may jump at a vertex, so what lies next to one counts as at it.
    constexpr double kNextTo = 1e-6;
    const double length = curve->kernelCurve().segmentAt(place.index)->length();
    // In a segment of length 10 the fraction 0.99999995 leaves 5e-7, so the place becomes the next
    // vertex. Otherwise rounding in the param could pick the height on the wrong side of a jump.
    if ((1 - place.fraction) * length <= kNextTo) place = {place.index + 1, 0};
    if (place.fraction * length <= kNextTo) place.fraction = 0;
  }
  return heightAt(*this, place);
}

ErrorStatus offsetPolylineOnce(const KyDbPolylineImp& polyline, double distance, QvNewEntities& curves,
                               const KyGePoint3d& sidePoint, bool flip, double angleTolerance,
                               double pointTolerance, bool reversed) {
  return handOver(
      offsetsOf(polyline, {false, angleTolerance, pointTolerance, reversed}, distance, sidePoint, flip),
      curves);
}

ErrorStatus offsetPolyline(const KyDbPolylineImp& polyline, double distance, QvNewEntities& curves,
                           const KyGePoint3d& sidePoint, bool flip, bool withHeights) {
  Polylines offsets = offsetsOf(polyline, {}, distance, sidePoint, flip);
  if (withHeights) {
    // Heights must be taken before handOver gives the polylines away.
    for (const std::unique_ptr<KyDbPolyline>& offset : offsets)
      takeHeights(*static_cast<KyDbPolyline*>(polyline.object()), *offset->getKyDbPolylineImp());
  }
  return handOver(std::move(offsets), curves);
}

ErrorStatus splitPolylineAtParams(const KyDbPolylineImp& polyline, const KyArray<double>& params,
                                  QvNewEntities& curves, bool withHeights) {
  const KyGePolyline2d* curve = polyline.getGePolyline();
  const auto cuts = static_cast<const KyDbPolyline*>(polyline.object())->cutsAt(params);
  // Both checks come before the first append, so a failure leaves `curves` as it was.
  if (!curve || !cuts) return Kyad::eInvalidInput;
  const std::vector<KoGePolyline2d::Piece> pieces = curve->kernelCurve().piecesAt(*cuts);
  for (const KoGePolyline2d::Piece& piece : pieces) curves.append(newPiece(polyline, piece, withHeights));
  return pieces.empty() ? Kyad::eInvalidInput : Kyad::eOk;
}

ErrorStatus splitPolylineAtPoints(const KyDbPolylineImp& polyline, const QvPointArray& points,
                                  QvNewEntities& curves, bool withHeights) {
  const KyGePolyline2d* curve = polyline.getGePolyline();
  bool ok = curve;
  KyArray<double> params;
  for (const KyGePoint3d& point : points) {
    // After the first point without a param the others are skipped, and no cut is made at all.
    if (ok) params.append(curve->paramOf(point.convertXYPlanar2d(), KyGeContext::gTol, &ok));
  }
  return ok ? splitPolylineAtParams(polyline, params, curves, withHeights) : Kyad::eInvalidInput;
}

ErrorStatus KyDbPolyline::getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                            const KyGePoint3d& sidePoint) const {
  const KyDbPolylineImp& data = *getKyDbPolylineImp();
  if (offsetPolyline(data, std::abs(distance), curves, sidePoint, false, false) == Kyad::eOk)
    return Kyad::eOk;
  // A point of the polyline lies on both sides.
  KyGePoint3d closest = sidePoint;
  // getClosestPointTo leaves z alone, and `closest` started as the side point, so this comparison
  // depends on x and y only.
  if (getClosestPointTo(sidePoint, closest) != Kyad::eOk || !(closest == sidePoint))
    return Kyad::eInvalidInput;
  return offsetPolyline(data, std::abs(distance), curves, sidePoint, true, false);
}

ErrorStatus KyDbPolyline::getSplitCurves(const QvPointArray& points, QvNewEntities& curves) const {
  return splitPolylineAtPoints(*getKyDbPolylineImp(), points, curves, false);
}

ErrorStatus KyDbPolyline::getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const {
  return splitPolylineAtParams(*getKyDbPolylineImp(), params, curves, false);
}
