/*
 * Draws a point as the symbol that PDMODE selects, at the size that PDSIZE gives, and answers
 * questions about extents, grips and snaps from its one position. `worldDraw` hands the point's
 * data record to the geometry, and `drawPointSymbol` on that record makes the symbol. A size may
 * depend on the view, so the extents leave the symbol out and `boxOfShape` makes room only for one
 * measured in drawing units.
 */
#include "entities/figures/point.h"

#include <array>
#include <cmath>
#include <numbers>

#include "database/drawing/database.h"
#include "database/drawing/system_variables.h"
#include "display/builders/unit_options.h"
#include "display/frames/view_data.h"
#include "display/world/traits.h"
#include "geometry/figures/curve_boxes.h"

using Kyad::ErrorStatus;

namespace {

// PDMODE is one of the first five, and may have the last two added.
enum Symbol : int32_t { kDot, kNothing, kPlus, kCross, kTick, kInCircle = 32, kInSquare = 64 };

// PDSIZE counts pixels when it is negative, and 0 stands for ten of them.
double sizeOf(double pdsize, const GraphUnitOpt* options) {
  if (QvT::IsZero(pdsize, KyGe::kNoLength)) return options ? options->viewData.getPointSize() : 1;
  // Without a view there is no pixel length, and one unit takes its place: -5 with pixels of 0.2
  // gives a size of 1, and without a view 5.
  return pdsize > 0 ? pdsize : -pdsize * (options ? options->viewData.getOnePixelLen() : 1);
}

}  // namespace

bool KyDbPointImp::drawPointSymbol(KyGiWorldDraw* draw, GraphUnitOpt* options, const KyGeMatrix3d*) const {
  const KyGiSubEntityTraitsImp* traits = draw->getSubEntityTraitsImp();
  int32_t mode = draw->subEntityTraits().getPdmode();
  const auto symbolOf = [](int32_t whole) { return whole & ~(kInCircle | kInSquare); };
  // Mode 35 is 32 + 3, a cross in a circle. A symbol past the tick, as in 37, turns the whole mode
  // into a dot, which clears the circle and square bits too.
  if (mode < 0 || symbolOf(mode) > kTick || (traits && traits->getLayerName() == "Defpoints")) mode = kDot;
  const double size = sizeOf(draw->subEntityTraits().getPdsize(), options), half = size / std::numbers::sqrt2;

  KyGiWorldGeometry& geometry = draw->geometry();
  const auto line = [&](const KyGeVector2d& from, const KyGeVector2d& to) {
    geometry.line(position + from, position + to);
  };
  switch (symbolOf(mode)) {
    case kDot:
      geometry.point(position);
      break;
    case kPlus:
    case kCross: {
      // Both symbols reach `size` from the centre: for size 2 the plus has arms of 2, while the
      // cross goes 1.41 along x and y, just into the corners of the square.
      const KyGeVector2d arm = symbolOf(mode) == kPlus ? KyGeVector2d(size, 0) : KyGeVector2d(half, half);
      line(arm, -arm);
      line(arm.perpVector(), -arm.perpVector());
      break;
    }
    case kTick:
      line({0, half}, {});
  }
  if (mode & kInSquare) {
    line({-half, -half}, {-half, half});
    line({half, half}, {-half, half});
    line({half, -half}, {half, half});
    line({-half, -half}, {half, -half});
  }
  if (mode & kInCircle) geometry.circle(position, half, KyGeVector3d::kZAxis);
  return true;
}

ErrorStatus KyDbPoint::getGeomExtents(KyDbExtents& extents, bool) const {
  return extents.set(position(), position());
}

KgeBox2d KyDbPoint::boxOfShape(const KyGeMatrix2d& toPlane) const {
  int32_t mode = kDot;
  double size = 0;
  if (database()) {
    const QvDabebaseSystemVariable& variables = *database()->GetInteriorData()->SysVar();
    variables.GetSysVar(variables.kPDMODE, mode);
    variables.GetSysVar(variables.kPDSIZE, size);
  }
  const KgeBox2d place(std::array{position().convertXYPlanar2d()});
  // Grown by the whole size, since the arms of a plus reach that far. This comes before the
  // mapping, as the size is in the drawing's units.
  return kgeMapped(mode == kDot || !(size > 0) ? place : grownBy(place, size), toPlane);
}

ErrorStatus KyDbPoint::transformBy(const KyGeMatrix3d& transform) {
  return setPosition(transform * position());
}

ErrorStatus KyDbPoint::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  points.append(position());
  return Kyad::eOk;
}

ErrorStatus KyDbPoint::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  // Only the first index is read. For a grip other than 0 the position is stored as it was.
  return setPosition(!indices.isEmpty() && indices[0] == 0 ? position() + offset : position());
}

ErrorStatus KyDbPoint::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&, const KyGePoint3d&,
                                      const KyGeMatrix3d&, QvPointArray& points, QvIntegerArray&) const {
  if (mode == KyDb::kSnapNode) points.append(position());
  return Kyad::eOk;
}

void KyDbPoint::fields(QvFields& f) {
  f.Point3d(getKyDbPointImp()->position);
  f.As<&QvFields::Real>(getKyDbPointImp()->ecsRotation);
}

bool KyGiGeometry::point(const KyDbPoint& entity) { return point(*entity.getKyDbPointImp()); }
