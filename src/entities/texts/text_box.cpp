#include <algorithm>
#include <cmath>

#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "geometry/figures/curve_boxes.h"

// How far texts reach, for whoever leaves out what lies elsewhere.

namespace {

// Texts are measured from the base line to the height of a capital: tails, accents and lines go beyond.
KgeBox2d withTails(const KyDbExtents& measured, double height, const KyGeMatrix2d& toPlane) {
  return kgeMapped(grownBy(measured.inPlane(), height), toPlane);
}

}  // namespace

KgeBox2d KyDbText::boxOfShape(const KyGeMatrix2d& toPlane) const {
  const KyDbTextImp& text = *getKyDbTextImp();
  if (isBlankText(text.text)) return {};
  KyDbExtents measured;
  if (getGeomExtents(measured, false) != Kyad::eOk) return KgeBox2d::everywhere();
  return withTails(measured, text.height * (1 + std::abs(std::tan(text.oblique))), toPlane);
}

KgeBox2d KyDbMText::boxOfShape(const KyGeMatrix2d& toPlane) const {
  const KyDbMTextImp& text = *getKyDbMTextImp();
  if (isBlankText(text.contents)) return {};
  KyDbExtents measured;
  if (getGeomExtents(measured, false) != Kyad::eOk) return KgeBox2d::everywhere();
  double highest = 0;
  for (const KyDbMTextFragment& fragment : text.fragments)
    highest = std::max<double>(highest, fragment.height);
  return withTails(measured, highest, toPlane);
}
