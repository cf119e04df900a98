#include "dimension/kinds/radial.h"

#include <optional>

#include "dimension/layout/plane_geometry.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"

namespace {

struct PickedCircle {
  KyGePoint3d center, chordPoint;
  double start = 0, end = kgeTurn;
};

std::optional<PickedCircle> pickCircle(const KyDbEntity* entity, const KyGePoint3d& pick) {
  const KyDbArc* arc = KyDbArc::cast(entity);
  if (!arc && !KyDbCircle::cast(entity)) return {};
  const auto& curve = static_cast<const QvCircularCurve&>(*entity);
  PickedCircle circle{curve.center(), {}};
  if (curve.getClosestPointTo(pick, circle.chordPoint) != Kyad::eOk) {
    circle.chordPoint = curve.center() + KyGeVector3d::kXAxis * curve.radius();
  }
  if (arc) {
    circle.start = arc->startAngle();
    circle.end = raiseEnd(arc->startAngle(), arc->endAngle());
  }
  return circle;
}

// A point a little further on than `end`, as seen from `start`: for a text that would lie on the curve.
KyGePoint3d justBeyond(const KyGePoint3d& end, const KyGePoint3d& start) {
  constexpr double kPartOfDistance = 0.05;
  return end + (end - start) * kPartOfDistance;
}

template <class Dimension>
bool takeCircle(Dimension& dimension, const PickedCircle& circle, const KyGePoint3d& text) {
  dimension.setChordPoint(circle.chordPoint);
  dimension.setTextPosition(text);
  dimension.setExtArcStartAngle(circle.start);
  dimension.setExtArcEndAngle(circle.end);
  return true;
}

}  // namespace

void QvCircleDimensionImp::circleFields(QvFields& f, float& ownValue) {
  KyDbDimensionImp::kindFields(f);
  for (float* value : {&ownValue, &extArcStartAngle, &extArcEndAngle}) singleField(f, *value);
}

void QvCircleDimensionImp::turnWith(const KyGeMatrix3d& transform) {
  if (extArcStartAngle == extArcEndAngle || isFullTurn(extArcStartAngle, extArcEndAngle)) return;
  double start = turned(extArcStartAngle, transform), end = turned(extArcEndAngle, transform);
  if (kgeMirrorsPlane(transform)) std::swap(start, end);
  if (start == extArcStartAngle && end == extArcEndAngle) return;
  start = QvDim::foldAngle(start);
  extArcStartAngle = static_cast<float>(start);
  extArcEndAngle = static_cast<float>(start + QvDim::foldAngle(end - start));
}

void QvLeaderDimensionImp::moveInLine(int32_t grip, const KyGeVector3d& offset, const KyGePoint3d& other) {
  if (grip != 0 && grip != 1) return;
  const double distance = textPosition().distanceTo(chordPoint);
  *points()[grip] += offset;
  if (hasTextPlace()) textPlace = chordPoint + (chordPoint - other).normal() * distance;
}

void KyDbDiametricDimensionImp::moveGrip(int32_t grip, const KyGeVector3d& offset) {
  moveInLine(grip, offset, farChordPoint);
  if (grip == 2) textPlace = textPosition() + offset;
}

KyDbRadialDimension::KyDbRadialDimension(const KyGePoint3d& center, const KyGePoint3d& chordPoint,
                                         double leaderLength, const char* dimText, KyDbObjectId dimStyle)
    : KyDbRadialDimension() {
  data().setPoints({center, chordPoint});
  data().leaderLength = static_cast<float>(leaderLength);
  data().extArcEndAngle = static_cast<float>(kgeTurn);
  setTextAndStyle(dimText, dimStyle);
}

KyDbDiametricDimension::KyDbDiametricDimension(const KyGePoint3d& chordPoint,
                                               const KyGePoint3d& farChordPoint, double leaderLength,
                                               const char* dimText, KyDbObjectId dimStyle)
    : KyDbDiametricDimension() {
  data().setPoints({chordPoint, farChordPoint});
  data().leaderLength = static_cast<float>(leaderLength);
  setTextAndStyle(dimText, dimStyle);
}

KyDbRadialDimensionLarge::KyDbRadialDimensionLarge(const KyGePoint3d& center, const KyGePoint3d& chordPoint,
                                                   const KyGePoint3d& overrideCenter,
                                                   const KyGePoint3d& jogPoint, double jogAngle,
                                                   const char* dimText, KyDbObjectId dimStyle)
    : KyDbRadialDimensionLarge() {
  data().setPoints({center, chordPoint, overrideCenter, jogPoint});
  data().jogAngle = static_cast<float>(jogAngle);
  setTextAndStyle(dimText, dimStyle);
}

Kyad::ErrorStatus KyDbRadialDimensionLarge::refuse() {
  assertWriteEnabled();
  return Kyad::eNotImplemented;
}

bool KrxDbgUtils::calculationRadialDimension(KyDbRadialDimension* dimension, KyDbEntity* curve,
                                             KyGePoint3d pick) {
  const std::optional<PickedCircle> circle = pickCircle(curve, pick);
  if (!dimension || !circle) return false;
  dimension->setCenter(circle->center);
  if (pick == circle->chordPoint) pick = justBeyond(circle->chordPoint, circle->center);
  return takeCircle(*dimension, *circle, pick);
}

bool KrxDbgUtils::calculationDiametricDimension(KyDbDiametricDimension* dimension, KyDbEntity* curve,
                                                KyGePoint3d pick) {
  const std::optional<PickedCircle> circle = pickCircle(curve, pick);
  if (!dimension || !circle) return false;
  const KyGePoint3d near = circle->chordPoint, far = circle->center + (circle->center - near);
  dimension->setFarChordPoint(far);
  return takeCircle(*dimension, *circle,
                    pick == near  ? justBeyond(near, far)
                    : pick == far ? justBeyond(far, near)
                                  : pick);
}
