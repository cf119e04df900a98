/*
 * Compares the boxes of entities with a clip and hands out the clip's outline. Reset, which the
 * constructor calls too, enlarges the boundary and finds the box for the overlap test. Entities
 * are tested in the clip's coordinates, while the outline is led back into the drawing's.
 */
#include "display/shapes/clip_filter.h"

#include "database/objects/entity.h"
#include "display/frames/extents.h"
#include "geometry/basics/plane_matrices.h"
#include "geometry/figures/curve_boxes.h"

namespace {

bool isLineOrPolyline(const KyDbEntity& entity) {
  static QvLaterClass line("KyDbLine"), polyline("KyDbPolyline");
  return line.includes(entity) || polyline.includes(entity);
}

}  // namespace

void QvFilter::Reset(const KyGePoint2d& min, const KyGePoint2d& max, const KyGeMatrix3d& toClip,
                     const KyArray<KyGePoint2d>& boundary, bool isInverted, const KyDbObjectImp* source) {
  min_ = min;
  max_ = max;
  toClip_ = toClip;
  isInverted_ = isInverted;
  source_ = source;
  boundary_.assign(boundary.begin(), boundary.end());
  if (!hasClipPolygon()) return;

  // What lies on the boundary shows.
  constexpr double kEnlargement = 1.001;
  QvExtents box;
  for (const KyGePoint2d& point : boundary_) box.addPoint(point);
  const KyGePoint2d center = box.minPoint() + (box.maxPoint() - box.minPoint()) / 2;
  shownBox_ = {};
  // Moves the points away from the middle of their box: a boundary 100 wide grows by 0.05 on
  // either side.
  for (KyGePoint2d& point : boundary_) {
    point = center + (point - center) * kEnlargement;
    shownBox_.add(point);
  }
}

bool QvFilter::GetClipBoundary(KyArray<KyGePoint2d>& points, bool withBox) const {
  if (!hasClipPolygon()) return false;
  const KyGeMatrix2d toDrawing = inverseInPlane(toClip_).convertToLocalXYPlane();
  QvExtents box;
  for (const KyGePoint2d& point : boundary_) {
    points.append(toDrawing * point);
    box.addPoint(toDrawing * point);
  }
  // An open square gives five points up to here, and seven with the box; a boundary that is closed
  // already gets no second end.
  const KyGePoint2d first = toDrawing * boundary_.front();
  if (first != toDrawing * boundary_.back()) points.append(first);
  if (withBox) {
    points.append(box.minPoint());
    points.append(box.maxPoint());
  }
  return true;
}

bool QvFilter::TestEntity(const KyDbEntity* entity, const KyGeMatrix3d& placement, bool isWithin) const {
  if (isInverted_) return true;
  const KgeBox2d box = entity->wholeBox(kgeMatrixProduct3d(toClip_, placement).convertToLocalXYPlane());
  // This test takes the corners as Reset got them, not the enlarged box, and an entity with an
  // empty box fails it.
  if (isWithin && !isLineOrPolyline(*entity)) {
    return !box.isEmpty() && box.min.x >= min_.x && box.max.x <= max_.x && box.min.y >= min_.y &&
           box.max.y <= max_.y;
  }
  return boxesOverlap(box, shownBox_);
}

// The values are kept for GetFrontBackClip; TestEntity doesn't look at them.
void QvFilter::SetFrontBackClip(bool front, bool back, double frontDistance, double backDistance) {
  clipsFront_ = front;
  clipsBack_ = back;
  frontDistance_ = frontDistance;
  backDistance_ = backDistance;
}

void QvFilter::GetFrontBackClip(bool& front, bool& back, double& frontDistance, double& backDistance) const {
  front = clipsFront_;
  back = clipsBack_;
  frontDistance = frontDistance_;
  backDistance = backDistance_;
}
