/*
 * Fills a dimension's block from the dimension's geometry and its effective variables. The points
 * and angles of each kind are first copied into the common `data`, whose fields mean different
 * things from kind to kind. After a check of the numbers, the layout for that kind gets this
 * object, reads and settles `data`, and calls back to measure the text and add the pieces. The
 * text has to be made before it or its frame is added, since both use what was kept then. At the
 * end the settled values may go from `data` back into the dimension.
 */
#include "dimension/layout/block_builder.h"

#include <algorithm>
#include <tuple>

#include "database/objects/writable.h"
#include "database/runtime/globals.h"
#include "database/tables/layer_record.h"
#include "database/tables/object_names.h"
#include "database/tables/text_style_record.h"
#include "dimension/kinds/angular.h"
#include "dimension/kinds/linear.h"
#include "dimension/kinds/radial.h"
#include "dimension/layout/angular_layout.h"
#include "dimension/layout/linear_layout.h"
#include "dimension/layout/radial_layout.h"
#include "foundation/numbers.h"

namespace QvDim {

namespace {

// A dimension may name a layer or a text style of another drawing. Answers the record itself if it stands in
// `table`, else the one of the same name there, else `otherwise`. `name` is for a record that is gone.
template <class Record>
KyDbObjectId recordIn(KyDbObjectId table, KyDbObjectId id, const QvStringA& name, KyDbObjectId otherwise) {
  // Of a record that still lives, its present name counts, and the caller's `name` isn't looked
  // at.
  const Record* record = peekLive<Record>(id);
  if (record && record->ownerId() == table) return id;
  const KyDbObjectId namesake = KrxDbgUtils::getSymbolTableRecordId(table, record ? record->name() : name);
  return namesake.isNull() ? otherwise : namesake;
}

KyDbObjectId layerIn(const KyDbDatabase& database, const KyDbDimension& dimension) {
  return recordIn<KyDbLayerTableRecord>(database.layerTableId(), dimension.layerId(), {}, database.clayer());
}

// Serves aligned and rotated dimensions, which share these accessors. The rotation isn't set here:
// the caller adds it for a rotated one, and for an aligned one it keeps its default.
template <class Dimension>
DimDrawData linearData(Kind kind, const Dimension& linear) {
  DimDrawData data;
  data.kind = kind;
  data.defPoint = linear.dimLinePoint();
  data.point1 = linear.xLine1Point();
  data.point2 = linear.xLine2Point();
  data.oblique = linear.oblique();
  return data;
}

// The center goes to `point1` and the chord point to `point3`, the field that `writeBack` later
// reads for a radial dimension. The caller works out the center, because a diametric dimension
// stores none.
template <class Dimension>
DimDrawData circleData(Kind kind, const Dimension& round, const KyGePoint3d& defPoint,
                       const KyGePoint3d& center) {
  DimDrawData data;
  data.kind = kind;
  data.defPoint = defPoint;
  data.point1 = center;
  data.point3 = round.chordPoint();
  data.extArcStartAngle = round.extArcStartAngle();
  data.extArcEndAngle = round.extArcEndAngle();
  return data;
}

// The order of the array is that of the fields: `defPoint`, then `point1` to `point4`. A caller
// with only four points leaves the fifth at its default.
DimDrawData angularData(Kind kind, const std::array<KyGePoint3d, 5>& points) {
  DimDrawData data;
  data.kind = kind;
  std::tie(data.defPoint, data.point1, data.point2, data.point3, data.point4) = std::tuple_cat(points);
  return data;
}

// What the layouts know of a dimension, which is of one of the six kinds with a layout.
DimDrawData dataOfKind(const KyDbDimension& dimension) {
  // The casts are tried in turn, and what passes none of them is taken for a radial dimension
  // without a check. Callers must therefore rule out other kinds beforehand.
  if (const auto* aligned = KyDbAlignedDimension::cast(&dimension))
    return linearData(Kind::kAligned, *aligned);
  if (const auto* rotated = KyDbRotatedDimension::cast(&dimension)) {
    DimDrawData data = linearData(Kind::kRotated, *rotated);
    // The layout works with the sum of both angles, so `writeBack` has to take the horizontal
    // rotation off again. With 0.5 and 0.25 the layout sees 0.75; if it settles on 1, 0.75 is
    // stored as the new rotation.
    data.rotation = rotated->rotation() + rotated->horizontalRotation();
    return data;
  }
  if (const auto* angle = KyDb3PointAngularDimension::cast(&dimension)) {
    // The arc point lands in `defPoint` here, but in `point4` for the two-line kind below. A
    // layout must look at `data.kind` before it reads either.
    return angularData(Kind::kThreePointAngular,
                       {angle->arcPoint(), angle->xLine1Point(), angle->xLine2Point(), angle->centerPoint()});
  }
  if (const auto* angle = KyDb2LineAngularDimension::cast(&dimension)) {
    return angularData(Kind::kTwoLineAngular, {angle->xLine2End(), angle->xLine1Start(), angle->xLine1End(),
                                               angle->xLine2Start(), angle->arcPoint()});
  }
  if (const auto* diametric = KyDbDiametricDimension::cast(&dimension)) {
    // The two chord points are opposite ends of a diameter, so its middle is the center: (0, 0)
    // and (10, 0) give (5, 0).
    const Segment diameter{diametric->farChordPoint(), diametric->chordPoint()};
    return circleData(Kind::kDiametric, *diametric, diameter.start, diameter.middle());
  }
  const auto& radial = static_cast<const KyDbRadialDimension&>(dimension);
  return circleData(Kind::kRadial, radial, radial.center(), radial.center());
}

bool isUsablePoint(const KyGePoint3d& point) {
  return isUsableNumber(point.x) && isUsableNumber(point.y) && isUsableNumber(point.z);
}

}  // namespace

// The block must already stand in a drawing, since its database is dereferenced and supplies the
// layers and text styles. The initializers build on each other: the looks and the text style need
// `variables`, and the writer needs `database_`, so the order of the members matters.
MakeDimensions::MakeDimensions(KyDbDimension& dimension, StyleInUse style, KyDbBlockTableRecord& block)
    : variables(readDimStyleOverrides(dimension, style, dimension.database())),
      dimension_(dimension),
      database_(*block.database()),
      settings_(peekLive<KyDbObject>(style.id) ? style.id.peek()->database() : &database_),
      block_(block, layerIn(database_, dimension)),
      dimensionLook_{variables.dimclrd.colorIndex(), variables.dimlwd},
      extensionLook_{variables.dimclre.colorIndex(), variables.dimlwe},
      textStyle_(recordIn<KyDbTextStyleTableRecord>(database_.textStyleTableId(), variables.dimtxsty,
                                                    variables.textStyleName, database_.textstyle())) {}

// A layout that fails, or an entity that the drawing refuses, still ends in eOk; it only keeps
// `writeBack` from running, so that the dimension doesn't learn from a partial picture.
Kyad::ErrorStatus MakeDimensions::makeDimensionBlock(bool teaches) {
  if (!readDimensionGeometry() || !variables.isUsable()) return Kyad::eInvalidInput;
  if (layOut() && block_.isComplete() && teaches) writeBack();
  return Kyad::eOk;
}

bool MakeDimensions::readDimensionGeometry() {
  data = dataOfKind(dimension_);
  data.textPosition = dimension_.textPosition();
  data.isTextPositionGiven = dimension_.getKyDbDimensionImp()->isTextPlaced();
  data.textRotation = dimension_.textRotation();
  data.dimDragMode = getArxData().dimensionDrag.first;
  data.dimDragTextWithLine = getArxData().dimensionDrag.second != 0;

  // Fields that the kind doesn't use are tested with their defaults. The horizontal rotation is
  // tested by itself, because `data.rotation` contains it only for a rotated dimension.
  const auto points = {data.defPoint, data.point1, data.point2, data.point3, data.point4, data.textPosition};
  const auto angles = {data.rotation,       data.oblique,      data.extArcStartAngle,
                       data.extArcEndAngle, data.textRotation, dimension_.horizontalRotation()};
  return std::ranges::all_of(points, isUsablePoint) && std::ranges::all_of(angles, isUsableNumber);
}

// Only the angular layout can report a failure; the linear and radial ones count as done once they
// return. The default case stands for both angular kinds.
bool MakeDimensions::layOut() {
  switch (data.kind) {
    case Kind::kRotated:
    case Kind::kAligned:
      makeLinearDimension(*this);
      return true;
    case Kind::kRadial:
    case Kind::kDiametric:
      makeRadialDimension(*this);
      return true;
    default:
      return makeAngularDimension(*this);
  }
}

void MakeDimensions::writeBack() const {
  if (auto* radial = KyDbRadialDimension::cast(&dimension_)) radial->setChordPoint(data.point3);
  // Past this line come only dimensions that stand in no drawing yet, and no round ones. An
  // angular one among them takes over just its text position.
  if (!dimension_.isNewObject() || data.kind == Kind::kRadial || data.kind == Kind::kDiametric) return;
  dimension_.putTextAt(data.textPosition);
  if (auto* aligned = KyDbAlignedDimension::cast(&dimension_)) aligned->setDimLinePoint(data.defPoint);
  if (auto* rotated = KyDbRotatedDimension::cast(&dimension_)) {
    rotated->setDimLinePoint(data.defPoint);
    // This repeats the sum from `dataOfKind`, so an untouched rotation compares equal exactly.
    // Storing it regardless would let rounding creep in: 0.1 + 0.2 - 0.2 isn't quite 0.1.
    const bool hasTurned = data.rotation != rotated->rotation() + rotated->horizontalRotation();
    if (hasTurned) rotated->setRotation(data.rotation - rotated->horizontalRotation());
  }
}

// Keeps the text and its size for `addText` and `addTextFrame`, so it has to run before them. A
// second call replaces both.
TextSize MakeDimensions::makeText(double measurement, Measured what) {
  text_ = formatDimensionText(measurement, what, dimension_.getKyDbDimensionImp()->dimensionText, variables,
                              settings_);
  textSize_ =
      measureText(text_, variables.scaled(variables.dimtxt), textStyle_, variables.scaled(variables.dimgap));
  return textSize_;
}

// The color follows the dimension line for radial and diametric dimensions and the extension lines
// for the rest. The lineweight is the drawing's current one, not that of either look.
void MakeDimensions::addDefinitionPoint(const KyGePoint3d& point) {
  const bool isRound = data.kind == Kind::kRadial || data.kind == Kind::kDiametric;
  block_.addPointToBlock({(isRound ? dimensionLook_ : extensionLook_).colorIndex, block_.currentLineWeight()},
                         point);
}

void MakeDimensions::addArrowhead(int end, const KyGePoint3d& tip, double direction) {
  // The arrow blocks are asked for with the first arrowhead and kept for the second, so a
  // dimension drawn without arrowheads never asks for them. `end` is used as an index unchecked
  // and must be 0 or 1.
  if (!arrowheads_) arrowheads_ = ensureArrowBlocks(block_, variables);
  drawArrowhead(block_, (*arrowheads_)[end], tip, direction, dimensionLook_, variables);
}

// The position is read from `data` at the moment of the call, so the layout has to settle it
// first. The lineweight is the dimension's own.
void MakeDimensions::addText(double angle) {
  block_.addMTextToBlock({variables.dimclrt.colorIndex(), dimension_.lineWeight()}, data.textPosition,
                         variables.scaled(variables.dimtxt), text_, angle, textStyle_);
}

void MakeDimensions::addTextFrame(double angle) {
  // A gap of exactly 0 gives no frame.
  if (variables.scaled(variables.dimgap) >= 0) return;
  block_.addQuadOutlineToBlock(dimensionLook_, TextBox{textSize_, data.textPosition, angle}.corners());
}

}  // namespace QvDim
