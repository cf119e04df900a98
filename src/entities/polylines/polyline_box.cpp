/*
 * Works out the box that a polyline covers in a plane, counting widths and the corners between
 * wide segments. It goes segment by segment, and the answer for an untilted polyline under the
 * identity matrix is kept for the next call.
 */
#include "entities/polylines/polyline.h"
#include "entities/polylines/polyline_cache.h"
#include "entities/polylines/wide_segments.h"
#include "geometry/figures/curve_boxes.h"

// How far a polyline reaches with its widths.

namespace {

KgeBox2d boxOf(const KyDbPolylineImp& polyline, const KyGeMatrix2d& matrix) {
  KgeBox2d box;
  QvWideOutline outline;
  polyline.forEachSegment([&](const QvPolylineSegment& segment) {
    const QvPolylineVertex& from = segment.from;
    const double half = from.hasWidths() ? std::max(from.startWidth, from.endWidth) / 2 : 0;
    if (half > 0 && buildWideCorner(polyline, segment, &matrix, outline)) {
      for (const KyGePoint2d& point : outline.points) box.add(point);
    }
    // The arc is grown by half its larger width before the mapping, so that the matrix scales the
    // width too.
    if (segment.isArc()) return box.add(kgeMapped(grownBy(segment.box(), half), matrix));
    const KyGeVector2d aside = half > 0 ? segment.tangentAt(0).perpVector() * half : KyGeVector2d();
    for (const KyGePoint2d& end : {segment.start, segment.end}) {
      box.add(matrix * (end + aside));
      box.add(matrix * (end - aside));
    }
  });
  return box;
}

}  // namespace

KgeBox2d KyDbPolyline::boxOfShape(const KyGeMatrix2d& toPlane) const {
  const KyDbPolylineImp& polyline = *getKyDbPolylineImp();
  if (polyline.numVerts() < 2) return {};
  if (!polyline.isFinite()) return KgeBox2d::everywhere();
  if (normal() != KyGeVector3d::kZAxis)
    return boxOf(polyline, toPlane * KyGeMatrix3d::planeToWorld(normal()).convertToLocalXYPlane());
  if (toPlane != KyGeMatrix2d::kIdentity) return boxOf(polyline, toPlane);
  // The cache has one slot and no matrix beside it, so a box for another plane is computed anew
  // each time.
  std::optional<KgeBox2d>& kept = polyline.cache().wholeBox;
  if (!kept) kept = boxOf(polyline, toPlane);
  return *kept;
}
