/*
 * Gives angular dimensions their constructors, the filing of a shared flag, and the grips and
 * snaps of the two-line kind. The constructors run the default one first and then fill the data,
 * and a grip move edits the same data.
 */
#include "dimension/angular.h"

using Kyad::ErrorStatus;

void QvAngularDimensionImp::kindFields(QvFields& f) {
  // The base fields go first, and reading depends on the same order as writing.
  KyDbDimensionImp::kindFields(f);
  f.Boolean(extArcOn);
}

KyDb2LineAngularDimension::KyDb2LineAngularDimension(
    const KyGePoint3d& xLine1Start, const KyGePoint3d& xLine1End, const KyGePoint3d& xLine2Start,
    const KyGePoint3d& xLine2End, const KyGePoint3d& arcPoint, const char* dimText, KyDbObjectId dimStyle)
    : KyDb2LineAngularDimension() {
  data().setPoints({xLine1Start, xLine1End, xLine2Start, xLine2End, arcPoint});
  setTextAndStyle(dimText, dimStyle);
}

ErrorStatus KyDb2LineAngularDimension::getGripPoints(KyDbPointArray& points, uint32_t) const {
  return offerTextAndLine(arcPoint(), points);
}

ErrorStatus KyDb2LineAngularDimension::moveGripPointsAt(const KyDbIntArray& indices,
                                                        const KyGeVector3d& offset) {
  // With IsMoveText() the text is grip 0 and the arc grip 1; without it the arc is grip 0. Other
  // numbers move nothing.
  const int32_t grip = beginGripMove(indices), arcGrip = IsMoveText() ? 1 : 0;
  if (grip == arcGrip) {
    // The arc point moves first and the text lands on its new place: from (1, 2, 0) by (3, 0, 0)
    // both come to (4, 2, 0), wherever the text was.
    data().textPosition = data().arcPoint += offset;
  } else if (grip == 0) {
    data().textPosition += offset;
  }
  return Kyad::eOk;
}

ErrorStatus KyDb2LineAngularDimension::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&,
                                                      const KyGePoint3d&, const KyGeMatrix3d&,
                                                      KyDbPointArray& points, KyDbIntArray&) const {
  return offerEnds(mode, {arcPoint(), xLine1Start(), xLine1End(), xLine2Start(), xLine2End()}, points);
}

KyDb3PointAngularDimension::KyDb3PointAngularDimension(const KyGePoint3d& centerPoint,
                                                       const KyGePoint3d& xLine1Point,
                                                       const KyGePoint3d& xLine2Point,
                                                       const KyGePoint3d& arcPoint, const char* dimText,
                                                       KyDbObjectId dimStyle)
    : KyDb3PointAngularDimension() {
  data().setPoints({centerPoint, xLine1Point, xLine2Point, arcPoint});
  setTextAndStyle(dimText, dimStyle);
}
