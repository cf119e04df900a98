/*
 * Carries a dimension's block along with its defining points. blockTransform makes a matrix of the
 * block's position, scale and rotation, and QvPlacedBlock hands the same three to a block
 * reference. transformBy updates them through movePlacement, unless dimensionTransform is set, and
 * then moves the points; transformByExplode calls movePlacement itself first.
 */
#include "dimension/placement.h"

#include <cmath>

#include "database/drawing/guards.h"

// Where a dimension shows its block, and how both are moved.

using Kyad::ErrorStatus;

namespace {

bool isMirrored(const KyGeScale3d& factors) { return factors.sx * factors.sy < 0; }

double usableRotation(double angle) { return std::abs(angle) <= 1e10 ? angle : 0; }

}  // namespace

QvPlacedBlock::QvPlacedBlock(const KyDbDimension& dimension)
    : KyDbBlockReference(dimension.dimBlockPosition(), dimension.dimBlockId()) {
  // blockTransform turns first and scales after, so under a mirrored scale the angle has to change
  // its sign here.
  setScaleFactors(dimension.dimBlockScale());
  // A reference is scaled before it is turned.
  setRotation(usableRotation(dimension.dimBlockRotation()) * (isMirrored(scaleFactors()) ? -1 : 1));
}

KyGeMatrix3d KyDbDimension::blockTransform(bool) const {
  const KyGeMatrix3d toWorld = KyGeMatrix3d::planeToWorld(normal());
  const KyGeMatrix3d turn = KyGeMatrix3d::rotation(usableRotation(dimBlockRotation()), KyGeVector3d::kZAxis);
  KyGeMatrix3d transform = kgeMatrixProduct3d(toWorld, kgeMatrixProduct3d(dimBlockScale(), turn));
  return transform.setTranslation(dimBlockPosition().asVector());
}

// By what the transform does to the X axis, and whether it mirrors.
void KyDbDimension::movePlacement(const KyGeMatrix3d& transform) {
  const KyGeVector3d xAxis = transform * KyGeVector3d::kXAxis;
  const double scale = xAxis.length(), turn = xAxis.angleTo(KyGeVector3d::kXAxis, -KyGeVector3d::kZAxis);
  const bool mirrors = kgeMirrorsPlane(transform);
  data().dimBlockScale = dimBlockScale() * KyGeScale3d(scale, mirrors ? -scale : scale, scale);
  // Reads the scale that was just updated, so the order matters. Mirroring an unturned block
  // across the Y axis gives a scale of 1, -1 and a turn of 180 degrees, which is subtracted
  // because the new scale mirrors.
  data().dimBlockRotation += static_cast<float>(isMirrored(dimBlockScale()) ? -turn : turn);
  data().dimBlockPosition.transformBy(transform);
  if (data().hasTextPosition()) data().textPosition.transformBy(transform);
}

ErrorStatus KyDbDimension::transformBy(const KyGeMatrix3d& transform) {
  // The flag is read before assertWriteEnabled and written after it, so whatever that call does to
  // it does not last.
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
  // The block has already moved, so dimensionTransform must be set during this call, or it would
  // move twice.
  transformBy(transform);
  return Kyad::eOk;
}
