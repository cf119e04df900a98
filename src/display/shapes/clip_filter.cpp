#include "display/shapes/clip_filter.h"

#include <memory>

#include "database/objects/entity.h"
#include "display/frames/extents.h"

namespace {

bool isLineOrPolyline(const KyDbEntity& entity) {
  static QvLaterClass line("KyDbLine"), polyline("KyDbPolyline");
  return line.includes(entity) || polyline.includes(entity);
}

// Invalid when the entity has none.
QvExtents boxOfCorners(const KyDbEntity& entity, const KyGeMatrix3d& matrix) {
  QvExtents box;
  KyDbExtents own;
  if (entity.getGeomExtents(own, true) != Kyad::eOk) return box;
  const KyGePoint3d min = own.minPoint(), max = own.maxPoint();
  for (const KyGePoint3d& corner :
       {min, max, KyGePoint3d(min.x, max.y, min.z), KyGePoint3d(max.x, min.y, max.z)}) {
    box.addPoint(matrix * corner);
  }
  return box;
}

// Tighter where the matrix turns.
QvExtents boxOfCopy(const KyDbEntity& entity, const KyGeMatrix3d& matrix) {
  const std::unique_ptr<KyDbEntity> copy(KyDbEntity::cast(entity.clone()));
  if (!copy || copy->transformBy(matrix) != Kyad::eOk) return boxOfCorners(entity, matrix);
  return boxOfCorners(*copy, KyGeMatrix3d::kIdentity);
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
  for (KyGePoint2d& point : boundary_) point = center + (point - center) * kEnlargement;
}

bool QvFilter::GetClipBoundary(KyArray<KyGePoint2d>& points, bool withBox) const {
  if (!hasClipPolygon()) return false;
  const KyGeMatrix2d toDrawing = inverseInPlane(toClip_).convertToLocalXYPlane();
  QvExtents box;
  for (const KyGePoint2d& point : boundary_) {
    points.append(toDrawing * point);
    box.addPoint(toDrawing * point);
  }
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
  const KyGeMatrix3d matrix = kgeMatrixProduct3d(toClip_, placement);
  const bool isStraight = isLineOrPolyline(*entity);
  const QvExtents box = isStraight ? boxOfCopy(*entity, matrix) : boxOfCorners(*entity, matrix);
  if (!box.isValid()) return false;
  const KyGePoint2d min = box.minPoint(), max = box.maxPoint();
  if (isWithin && !isStraight)
    return min.x >= min_.x && max.x <= max_.x && min.y >= min_.y && max.y <= max_.y;
  constexpr double kNear = 1e-6;
  return min.x - kNear <= max_.x && min_.x <= max.x + kNear && min.y - kNear <= max_.y &&
         min_.y <= max.y + kNear;
}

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

KyGeMatrix3d inverseInPlane(const KyGeMatrix3d& m) {
  const double determinant = m(0, 0) * m(1, 1) - m(0, 1) * m(1, 0);
  if (!std::isnormal(determinant)) return {};
  const KyGeVector3d x = KyGeVector3d(m(1, 1), -m(1, 0), 0) / determinant;
  const KyGeVector3d y = KyGeVector3d(-m(0, 1), m(0, 0), 0) / determinant;
  return {x, y, KyGeVector3d::kZAxis, KyGePoint3d::kOrigin - x * m(0, 3) - y * m(1, 3)};
}
