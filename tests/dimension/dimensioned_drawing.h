#pragma once

#include "dimension/kinds/angular.h"
#include "dimension/kinds/arc_length.h"
#include "dimension/kinds/linear.h"
#include "dimension/kinds/ordinate.h"
#include "dimension/kinds/radial.h"
#include "files/drawings.h"

// One dimension of each kind, with overrides of each type. Most have no block yet, which keeps a file small.
inline void addDimensions(KyDbDatabase& drawing) {
  const KyGePoint3d a(1, 1, 0), b(4, 2, 0), c(2, 3, 0), d(0.5, 4, 0);
  KyDbDimension* const kinds[] = {new KyDbAlignedDimension(a, b, c, "<> each"),
                                  new KyDbRotatedDimension(0.5, a, b, c),
                                  new KyDb2LineAngularDimension(a, b, c, d, {}),
                                  new KyDb3PointAngularDimension(a, b, d, c),
                                  new KyDbRadialDimension(a, b, 1),
                                  new KyDbDiametricDimension(a, c, 1),
                                  new KyDbRadialDimensionLarge(a, b, c, d, 0.7),
                                  new KyDbArcDimension(a, b, d, c),
                                  new KyDbOrdinateDimension(true, a, b)};
  for (int32_t number = 0; KyDbDimension * made : kinds) {
    const KyDbObjectPointer<KyDbDimension> dimension(addEntity(drawing, made), KyDb::kForWrite);
    dimension->setDimensionStyle(drawing.dimstyle());
    if (dimension->getKyDbDimensionImp()->hasLayout()) {
      dimension->setDimasz(0.3);
      dimension->setDimgap(-0.1);
      dimension->setDimtad(number % 4);
      dimension->setDimatfit(number % 4);
      dimension->setDimlunit(number + 1);
      dimension->setDimtol(true);
      dimension->setDimtxsty(drawing.textstyle());
    }
    if (number == 0) {
      dimension->setDimblk("_DOT");
      dimension->recomputeDimBlock();
    }
    if (++number == std::ssize(kinds)) dimension->setDimBlockId(kinds[0]->dimBlockId());
  }
}

// Those of model space, whether they need it or not.
inline void rebuildDimensions(KyDbDatabase& drawing) {
  for (KyDbEntity* entity : entitiesOf(drawing)) {
    if (!KyDbDimension::cast(entity)) continue;
    const KyDbObjectPointer<KyDbDimension> dimension(entity->objectId(), KyDb::kForWrite);
    if (dimension) dimension->recomputeDimBlock();
  }
}
