#include "dimension/kinds/linear.h"

#include "dimension/layout/crossings.h"

void KyDbAlignedDimensionImp::kindFields(QvFields& f) {
  KyDbDimensionImp::kindFields(f);
  f.Real(oblique);
}

void KyDbAlignedDimensionImp::moveLineWithText(const KyGeVector3d& offset) {
  textPlace = dimLinePoint += offset;
  usesDefaultTextPosition = false;
}

void KyDbAlignedDimensionImp::moveGrip(int32_t grip, const KyGeVector3d& offset) {
  if (grip == 2 || grip == 3) moveLineWithText(offset);
  if (grip != 0 && grip != 1) return;
  *points()[grip] += offset;
  const QvDim::Segment origins{xLine1Point, xLine2Point};
  const QvDim::Projection line = projectPointOnLine(dimLinePoint, origins);
  if (line.place != QvDim::Projection::kNoLine) dimLinePoint = origins.middle() + (dimLinePoint - line.foot);
}

void KyDbRotatedDimensionImp::kindFields(QvFields& f) {
  f.Real(rotation);
  KyDbAlignedDimensionImp::kindFields(f);
}

// The dimension line runs at the sum of the two angles.
void KyDbRotatedDimensionImp::turnWith(const KyGeMatrix3d& transform) {
  const double before = rotation + horizontalRotation, after = turned(before, transform);
  if (after != before) rotation = QvDim::foldAngle(after - horizontalRotation);
}

void KyDbRotatedDimensionImp::moveGrip(int32_t grip, const KyGeVector3d& offset) {
  if (grip == 0 || grip == 1) {
    *points()[grip] += offset;
  } else if (grip == 2 && IsMoveText()) {
    textPlace = textPosition() + offset;
    usesDefaultTextPosition = false;
  } else if (grip == 2 || grip == 3) {
    moveLineWithText(offset);
  }
}

KyDbAlignedDimension::KyDbAlignedDimension(const KyGePoint3d& xLine1Point, const KyGePoint3d& xLine2Point,
                                           const KyGePoint3d& dimLinePoint, const char* dimText,
                                           KyDbObjectId dimStyle)
    : KyDbAlignedDimension() {
  data().setPoints({xLine1Point, xLine2Point, dimLinePoint});
  setTextAndStyle(dimText, dimStyle);
}

KyDbRotatedDimension::KyDbRotatedDimension(double rotation, const KyGePoint3d& xLine1Point,
                                           const KyGePoint3d& xLine2Point, const KyGePoint3d& dimLinePoint,
                                           const char* dimText, KyDbObjectId dimStyle)
    : KyDbRotatedDimension() {
  data().rotation = rotation;
  data().setPoints({xLine1Point, xLine2Point, dimLinePoint});
  setTextAndStyle(dimText, dimStyle);
}
