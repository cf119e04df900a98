/*
 * Files and constructs arc length dimensions.
 */
#include "dimension/kinds/arc_length.h"

void KyDbArcDimensionImp::kindFields(QvFields& f) {
  // The base version would file the whole of points() in a row. Here the leader points come later,
  // behind their flag, so the four points are named one by one.
  for (KyGePoint3d* point : {&arcPoint, &xLine1Point, &xLine2Point, &centerPoint}) f.Point3d(*point);
  f.Boolean(isPartial);
  singleField(f, arcStartParam);
  singleField(f, arcEndParam);
  f.Boolean(hasLeader);
  f.Point3d(leader1Point);
  f.Point3d(leader2Point);
  f.Int8(arcSymbolType);
}

KyDbArcDimension::KyDbArcDimension(const KyGePoint3d& centerPoint, const KyGePoint3d& xLine1Point,
                                   const KyGePoint3d& xLine2Point, const KyGePoint3d& arcPoint,
                                   const char* dimText, KyDbObjectId dimStyle)
    : KyDbArcDimension() {
  // The constructor takes the center first, while points() has it fourth.
  data().setPoints({arcPoint, xLine1Point, xLine2Point, centerPoint});
  setTextAndStyle(dimText, dimStyle);
}
