#include "dimension/kinds/ordinate.h"

void KyDbOrdinateDimensionImp::kindFields(QvFields& f) {
  f.Boolean(usesXAxis);
  f.Boolean(usesYAxis);
  KyDbDimensionImp::kindFields(f);
}

KyDbOrdinateDimension::KyDbOrdinateDimension(bool useXAxis, const KyGePoint3d& definingPoint,
                                             const KyGePoint3d& leaderEndPoint, const char* dimText,
                                             KyDbObjectId dimStyle)
    : KyDbOrdinateDimension() {
  data().usesXAxis = useXAxis;
  data().setPoints({KyGePoint3d::kOrigin, definingPoint, leaderEndPoint});
  setTextAndStyle(dimText, dimStyle);
}

Kyad::ErrorStatus KyDbOrdinateDimension::useAxis(bool isX) {
  store(data().usesXAxis, isX);
  return store(data().usesYAxis, !isX);
}
