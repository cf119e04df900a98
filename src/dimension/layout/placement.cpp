#include "dimension/layout/placement.h"

#include <cmath>

#include "database/drawing/guards.h"
#include "foundation/scoped.h"
#include "geometry/basics/plane_matrices.h"

// Where a dimension shows its block, and how both are moved.

using Kyad::ErrorStatus;

QvPlacedBlock::QvPlacedBlock(const KyDbDimension& dimension)
    : KyDbBlockReference(dimension.dimBlockPosition(), dimension.dimBlockId()),
      transform_(dimension.blockTransform()) {
  setScaleFactors(dimension.dimBlockScale());
  entityImp()->setColor(dimension.color());
  entityImp()->SetDrawOrderDouble(dimension.entityImp()->DrawOrderDouble());
}

KyGeMatrix3d KyDbDimension::blockTransform(bool) const {
  constexpr double kLargestRotation = 1e10;  // of a rotation beyond this, rounding leaves no angle
  const double angle = std::abs(dimBlockRotation()) <= kLargestRotation ? dimBlockRotation() : 0;
  const KyGeMatrix3d toWorld = KyGeMatrix3d::planeToWorld(normal());
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(angle, KyGeVector3d::kZAxis);
  KyGeMatrix3d transform = kgeMatrixProduct3d(toWorld, kgeMatrixProduct3d(dimBlockScale(), turn));
  return transform.setTranslation(dimBlockPosition().asVector());
}

void KyDbDimension::movePlacement(const KyGeMatrix3d& transform) {
  const KyGeMatrix3d before = blockTransform(), wanted = kgeMatrixProduct3d(transform, before);
  if (data().hasTextPlace()) data().textPlace->transformBy(transform);
  data().dimBlockPosition.transformBy(transform);
  const auto stays = [&](const KyGeVector3d& axis) { return transform * axis == axis; };
  if (stays(KyGeVector3d::kXAxis) && stays(KyGeVector3d::kYAxis)) return;
  turnAndScaleBlock(kgeMatrixProduct3d(KyGeMatrix3d::worldToPlane(normal()), wanted).convertToLocalXYPlane());

  // Turn and factors are kept in single precision, so they would put a picture far from the block's origin a
  // little beside its place. The block's position makes up for that at the last of the dimension's points.
  const std::vector<KyGePoint3d*> points = data().points();
  if (points.empty()) return;
  const KyGeVector3d inBlock = (before.inverse() * *points.back()).asVector();
  const KyGeVector3d missed = wanted * inBlock - blockTransform() * inBlock;
  if (std::isfinite(missed.x + missed.y + missed.z)) data().dimBlockPosition += missed;
}

// Sets the block's rotation and scale to those of the matrix in the dimension's plane. A slant can't be kept:
// the first row of such a matrix decides.
void KyDbDimension::turnAndScaleBlock(const KyGeMatrix2d& wanted) {
  const KyGeVector2d x(wanted(0, 0), wanted(0, 1)), y(wanted(1, 0), wanted(1, 1));
  const KyGeScale3d scale = dimBlockScale();
  const double factor = std::copysign(x.length(), scale.sx);
  if (!std::isnormal(factor)) return;
  data().dimBlockRotation = static_cast<float>(std::atan2(-x.y / factor, x.x / factor));
  data().dimBlockScale =
      KyGeScale3d(factor, x.crossProduct(y) / factor, scale.sz * std::abs(factor / scale.sx));
}

ErrorStatus KyDbDimension::transformBy(const KyGeMatrix3d& transform) {
  const bool wasPending = data().isPending, movesBlock = !getArxData().dimensionTransform;
  assertWriteEnabled();
  data().isPending = wasPending || (movesBlock && data().hasLayout() && kgeMirrorsPlane(transform));
  if (movesBlock) movePlacement(transform);
  data().turnWith(transform);
  for (KyGePoint3d* point : data().points()) point->transformBy(transform);
  return Kyad::eOk;
}

ErrorStatus KyDbDimension::transformByExplode(const KyGeMatrix3d& transform) {
  const Scoped asItIs(data().isPending, data().isPending);
  assertWriteEnabled();
  movePlacement(transform);
  const CDisabledBrowseAssert_KyDbDimension_transformBy onlyPoints;
  transformBy(transform);
  return Kyad::eOk;
}

// A dimension that is placed with its block keeps its picture: laid out anew in its place, it would measure
// and read differently. DIMSCALE grows with it, so that text and arrowheads keep their size when a later
// change lays it out all the same.
ErrorStatus KyDbDimension::placeBy(const KyGeMatrix3d& transform) {
  if (database()) updatePicture();
  // No placement of the picture is stretched as the dimension's points are.
  const bool isStretched = !isSimilarity(transform.convertToLocalXYPlane());
  const bool isPending = data().isPending || (isStretched && data().hasLayout());
  const double scale = (transform * KyGeVector3d::kXAxis).length();
  constexpr double kScaleSlack = 1e-9;
  if (dimscale() > kScaleSlack && !QvT::IsEqual(scale, 1, kScaleSlack)) setDimscale(dimscale() * scale);
  transformByExplode(transform);
  SetUpDimBlock(isPending);
  return Kyad::eOk;
}
