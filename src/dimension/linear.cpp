/*
 * Keeps the angles of aligned and rotated dimensions, builds both kinds from their three points,
 * and offers and moves their grips. In both, grips 0 and 1 shift the origins of the extension
 * lines, and higher ones shift the dimension line or the text. They differ in what follows: an
 * aligned dimension has its line point centered anew over the moved origins, while a rotated one
 * leaves it in place.
 */
#include "dimension/linear.h"

#include "dimension/crossings.h"

using Kyad::ErrorStatus;

namespace {

// The line point is shifted first and the text then takes its new position, so the text lands on
// the line point wherever it stood before.
void moveLineWithText(KyDbAlignedDimensionImp& data, const KyGeVector3d& offset) {
  data.textPosition = data.dimLinePoint += offset;
  data.usesDefaultTextPosition = false;
}

}  // namespace

void KyDbAlignedDimensionImp::kindFields(QvFields& f) {
  KyDbDimensionImp::kindFields(f);
  f.Real(oblique);
}

void KyDbRotatedDimensionImp::kindFields(QvFields& f) {
  // The rotation goes ahead of the fields of the aligned kind, so the order of these two calls is
  // the order in which `f` meets them.
  f.Real(rotation);
  KyDbAlignedDimensionImp::kindFields(f);
}

// The dimension line runs at the sum of the two angles.
void KyDbRotatedDimensionImp::turnWith(const KyGeMatrix3d& transform) {
  const double before = rotation + horizontalRotation, after = turned(before, transform);
  // An unchanged sum leaves the stored rotation as it is, to the last digit and unfolded.
  // Otherwise the horizontal rotation is taken off again: with 0.5 and 0.2, a sum turned from 0.7
  // to 1.0 stores 0.8.
  if (after != before) rotation = QvDim::foldAngle(after - horizontalRotation);
}

KyDbAlignedDimension::KyDbAlignedDimension(const KyGePoint3d& xLine1Point, const KyGePoint3d& xLine2Point,
                                           const KyGePoint3d& dimLinePoint, const char* dimText,
                                           KyDbObjectId dimStyle)
    : KyDbAlignedDimension() {
  data().setPoints({xLine1Point, xLine2Point, dimLinePoint});
  setTextAndStyle(dimText, dimStyle);
}

ErrorStatus KyDbAlignedDimension::getGripPoints(KyDbPointArray& points, uint32_t) const {
  return offer({xLine1Point(), xLine2Point(), dimLinePoint()}, points);
}

ErrorStatus KyDbAlignedDimension::moveGripPointsAt(const KyDbIntArray& indices, const KyGeVector3d& offset) {
  const int32_t grip = beginGripMove(indices);
  if (grip == 2 || grip == 3) moveLineWithText(data(), offset);
  // Only a moved origin goes on to the centering below; other grips are done here.
  if (grip != 0 && grip != 1) return Kyad::eOk;
  *data().points()[grip] += offset;
  const QvDim::Segment origins{xLine1Point(), xLine2Point()};
  const QvDim::Projection line = projectPointOnLine(dimLinePoint(), origins);
  // Keeps the line's distance from the origins and its side. With origins (0,0) and (10,0) and
  // line point (5,3), moving the second to (20,0) gives foot (5,0), middle (10,0) and line point
  // (10,3). Without a line to project on, the point stays.
  if (line.place != QvDim::Projection::kNoLine)
    data().dimLinePoint = origins.middle() + (dimLinePoint() - line.foot);
  return Kyad::eOk;
}

ErrorStatus KyDbAlignedDimension::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&,
                                                 const KyGePoint3d&, const KyGeMatrix3d&,
                                                 KyDbPointArray& points, KyDbIntArray&) const {
  return offerEnds(mode, {xLine1Point(), xLine2Point(), dimLinePoint()}, points);
}

KyDbRotatedDimension::KyDbRotatedDimension(double rotation, const KyGePoint3d& xLine1Point,
                                           const KyGePoint3d& xLine2Point, const KyGePoint3d& dimLinePoint,
                                           const char* dimText, KyDbObjectId dimStyle)
    : KyDbRotatedDimension() {
  data().rotation = rotation;
  data().setPoints({xLine1Point, xLine2Point, dimLinePoint});
  setTextAndStyle(dimText, dimStyle);
}

ErrorStatus KyDbRotatedDimension::getGripPoints(KyDbPointArray& points, uint32_t) const {
  offer({xLine1Point(), xLine2Point()}, points);
  return offerTextAndLine(dimLinePoint(), points);
}

ErrorStatus KyDbRotatedDimension::moveGripPointsAt(const KyDbIntArray& indices, const KyGeVector3d& offset) {
  const int32_t grip = beginGripMove(indices);
  if (grip == 0 || grip == 1) {
    *data().points()[grip] += offset;
  } else if (grip == 2 && IsMoveText()) {
    // The text moves alone here and the line point stays, unlike in `moveLineWithText`. The flag
    // is cleared in both cases, as the position no longer is the default one.
    data().textPosition += offset;
    data().usesDefaultTextPosition = false;
  } else if (grip == 2 || grip == 3) {
    moveLineWithText(data(), offset);
  }
  return Kyad::eOk;
}

ErrorStatus KyDbRotatedDimension::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&,
                                                 const KyGePoint3d&, const KyGeMatrix3d&,
                                                 KyDbPointArray& points, KyDbIntArray&) const {
  return offerEnds(mode, {xLine1Point(), xLine2Point(), dimLinePoint()}, points);
}
