/*
 * Turns the stored boundary of a clip into the record used for drawing, moves the clip, and files
 * its values. `buildSpatialClipRecord` takes the polygon from `outline` but the box from the raw
 * points; the two agree, since two opposite corners span the same rectangle either way.
 */
#include "entities/blocks/spatial_filter.h"

#include <algorithm>

#include "database/values/filed_list.h"
#include "display/frames/extents.h"
#include "display/shapes/clip_filter.h"
#include "geometry/basics/plane_matrices.h"

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithInversion = 8;

void fileMatrix(QvFields& f, KyGeMatrix3d& matrix) {
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) f.Double(matrix(row, column));
  }
}

}  // namespace

KyArray<KyGePoint2d> KyDbSpatialFilterImp::outline() const {
  if (boundary.length() != 2) return boundary;
  // The two corners may come in any order: (5, 1) and (2, 4) give (2, 1), (2, 4), (5, 4), (5, 1).
  const auto [left, right] = std::minmax(boundary[0].x, boundary[1].x);
  const auto [bottom, top] = std::minmax(boundary[0].y, boundary[1].y);
  return {{left, bottom}, {left, top}, {right, top}, {right, bottom}};
}

QvFilter* KyDbSpatialFilterImp::buildSpatialClipRecord(const KyGeMatrix3d& intoBlock,
                                                       QvFilter* record) const {
  if (boundary.length() < 2) return nullptr;
  // Read from right to left: from the drawing into the block, back through `inverseblockmat`, then
  // by `clipboundmat` into the plane of the boundary.
  const KyGeMatrix3d toClip =
      kgeMatrixProduct3d(kgeMatrixProduct3d(clipboundmat, inverseInPlane(inverseblockmat)), intoBlock);
  const QvRect box = QvRect::around({boundary.begin(), boundary.end()});
  if (record) {
    record->Reset(box.min(), box.max(), toClip, outline(), isFilterInverted, this);
  } else {
    record = new QvFilter(box.min(), box.max(), toClip, outline(), isFilterInverted, this);
  }
  record->SetFrontBackClip(frontClipEnabled, backClipDistEnabled, frontClipDist, backClipDist);
  return record;
}

Kyad::ErrorStatus KyDbSpatialFilter::transformBy(const KyGeMatrix3d& transform) {
  data().origin.transformBy(transform);
  for (KyGePoint2d& point : data().boundary) point.transformBy(transform.convertToLocalXYPlane());
  return Kyad::eOk;
}

void KyDbSpatialFilter::fields(QvFields& f) {
  KyDbSpatialFilterImp& filter = data();
  f.Vector3d(filter.normal);
  f.Bool(filter.frontClipEnabled);
  f.Bool(filter.backClipDistEnabled);
  f.Double(filter.frontClipDist);
  f.Double(filter.backClipDist);
  f.Point3d(filter.origin);
  f.Bool(filter.isEnabled);
  fileList(f, filter.boundary);
  fileMatrix(f, filter.inverseblockmat);
  fileMatrix(f, filter.clipboundmat);
  // The order of these calls is the layout of the data, so the later flag stands last. Below
  // version 8 it is skipped, and the member keeps what it holds, false in a new filter.
  if (f.filer().getEntityFileVersion() >= kFirstVersionWithInversion) f.Bool(filter.isFilterInverted);
}
