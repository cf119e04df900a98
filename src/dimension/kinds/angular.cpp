/*
 * Implements the filing, construction and grip moves of angular dimensions. A grip move works on
 * the kind's data alone and follows the order in which the grips were offered.
 */
#include "dimension/kinds/angular.h"

void QvAngularDimensionImp::kindFields(QvFields& f) {
  KyDbDimensionImp::kindFields(f);
  f.Boolean(extArcOn);
}

void KyDb2LineAngularDimensionImp::moveGrip(int32_t grip, const KyGeVector3d& offset) {
  // The text grip, if there is one, comes first, so it pushes the arc grip from 0 to 1.
  const int32_t arcGrip = IsMoveText() ? 1 : 0;
  if (grip == arcGrip) {
    textPlace = arcPoint += offset;
  } else if (grip == 0) {
    // Starts from textPosition(), as textPlace may be empty; afterwards the text has a place of
    // its own.
    textPlace = textPosition() + offset;
  }
}

KyDb2LineAngularDimension::KyDb2LineAngularDimension(
    const KyGePoint3d& xLine1Start, const KyGePoint3d& xLine1End, const KyGePoint3d& xLine2Start,
    const KyGePoint3d& xLine2End, const KyGePoint3d& arcPoint, const char* dimText, KyDbObjectId dimStyle)
    : KyDb2LineAngularDimension() {
  data().setPoints({xLine1Start, xLine1End, xLine2Start, xLine2End, arcPoint});
  setTextAndStyle(dimText, dimStyle);
}

KyDb3PointAngularDimension::KyDb3PointAngularDimension(const KyGePoint3d& centerPoint,
                                                       const KyGePoint3d& xLine1Point,
                                                       const KyGePoint3d& xLine2Point,
                                                       const KyGePoint3d& arcPoint, const char* dimText,
                                                       KyDbObjectId dimStyle)
    : KyDb3PointAngularDimension() {
  // setPoints fills by position, so this is the order of points() in the data, with the arc point
  // last.
  data().setPoints({centerPoint, xLine1Point, xLine2Point, arcPoint});
  setTextAndStyle(dimText, dimStyle);
}
