/*
 * Shortcuts that make texts, judge layers, tidy block names, compute points and derive curves. The
 * layer check goes through the drawing's own list of records and from there into the list of each
 * block. The curve functions send polylines to special routines and leave other curves to their
 * own operations.
 */
#include "services/drawing_helpers.h"

#include <cmath>

#include "database/drawing/database.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "entities/polylines/polyline_pieces.h"

namespace {

// Whether the list that begins with `first`, or the list of a block in it, has a live entity on the layer.
bool hasEntityOn(KyDbObjectId layer, const QvIdRecord* first) {
  for (const QvIdRecord* record = first; record; record = record->next) {
    // An erased block is skipped together with all that its list holds.
    if (record->has(QvIdRecord::kErased)) continue;
    const auto* entity = KyDbEntity::cast(record->object);
    const auto* block = KyDbBlockTableRecord::cast(record->object);
    // An entity is compared directly, while a block is searched by the same function. The first
    // match ends the search at every level.
    if ((entity && entity->layerId() == layer) ||
        (block && hasEntityOn(layer, block->blockImp()->firstEntity()))) {
      return true;
    }
  }
  return false;
}

}  // namespace

KyDbMText* Qv::AddMText(KyDbBlockTableRecord* owner, const char* contents, const KyGePoint3d& location,
                        double width, double height, double rotation, const KyGeVector3d& direction,
                        int attachment, int flowDirection, double lineSpacingFactor,
                        KyDb::LineSpacingStyle lineSpacingStyle) {
  // The text is owned here until the end, so it is freed if a step before the release throws.
  auto text = std::make_unique<KyDbMText>();
  text->setContents(contents);
  text->setLocation(location);
  text->setWidth(width);
  text->setTextHeight(height);
  text->setRotation(rotation);
  text->setDirection(direction);
  // The two numbers are cast without a check, so callers must pass values of these enumerations.
  text->setAttachment(static_cast<KyDbMText::AttachmentPoint>(attachment));
  text->setFlowDirection(static_cast<KyDbMText::FlowDirection>(flowDirection));
  text->setLineSpacingFactor(lineSpacingFactor);
  text->setLineSpacingStyle(lineSpacingStyle);
  if (owner) owner->appendAcDbEntity(text.get());
  return text.release();
}

bool Qv::isUselessLayer(const QvStringA& name, const KyDbDatabase* database) {
  if (!database) database = kydbCurDwg();
  // These names are settled before the table is read, so they count as needed even if the table
  // lacks them. Without a drawing the answer is also false.
  if (!database || name == "0" || equalDrawingNames(name, "Defpoints")) return false;
  const auto* layers = peekAs<KyDbLayerTable>(database->layerTableId());
  if (!layers) return false;
  KyDbObjectId layer;
  if (layers->getAt(name, layer) != Kyad::eOk) return true;
  // The two comparisons of ids come first because they are cheap. The search may visit the whole
  // drawing, and it runs just for a layer that is neither of these.
  return layer != database->zeroLayerId() && layer != database->clayer() &&
         !hasEntityOn(layer, database->GetInteriorData()->GetIdList()->first());
}

void Qv::ProcBlockRecordName(QvStringA& name) {
  constexpr const char* kModelSpace = "*Model_Space";
  // The whole name must match, so `*MODEL_SPACE` becomes `*Model_Space`, but `*Model_Space1` stays
  // as it is.
  if (equalDrawingNames(name, kModelSpace)) name = kModelSpace;
}

void Qv::kyutPolar(const double point[3], double angle, double distance, double result[3]) {
  // The angle is in radians. Each line reads just the coordinate that it then writes, which is why
  // both arrays may be the same. From (1, 2, 5) with angle 0 and distance 3 the result is (4, 2,
  // 5).
  result[0] = point[0] + distance * std::cos(angle);
  result[1] = point[1] + distance * std::sin(angle);
  result[2] = point[2];
}

Kyad::ErrorStatus Qv::getOffsetCurvesExSupportZValue(const KyDbCurve* curve, double distance,
                                                     QvNewEntities& curves, const KyGePoint3d& side) {
  // A null curve isn't a polyline for this cast, so it reaches the last line and gives
  // eInvalidInput.
  if (const auto* polyline = KyDbPolyline::cast(curve)) {
    return offsetPolyline(*polyline->getKyDbPolylineImp(), distance, curves, side, false, true);
  }
  return curve ? curve->getOffsetCurvesEx(distance, curves, side) : Kyad::eInvalidInput;
}

Kyad::ErrorStatus Qv::getSplitCurvesSupportZValue(const KyDbCurve* curve, const KyArray<double>& params,
                                                  QvNewEntities& curves) {
  if (const auto* polyline = KyDbPolyline::cast(curve)) {
    return splitPolylineAtParams(*polyline->getKyDbPolylineImp(), params, curves, true);
  }
  return curve ? curve->getSplitCurves(params, curves) : Kyad::eInvalidInput;
}

Kyad::ErrorStatus Qv::getSplitCurvesSupportZValue(const KyDbCurve* curve, const QvPointArray& points,
                                                  QvNewEntities& curves) {
  // Like the form with parameters, but the places to split at are given as points.
  if (const auto* polyline = KyDbPolyline::cast(curve)) {
    return splitPolylineAtPoints(*polyline->getKyDbPolylineImp(), points, curves, true);
  }
  return curve ? curve->getSplitCurves(points, curves) : Kyad::eInvalidInput;
}
