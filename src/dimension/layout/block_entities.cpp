/*
 * Creates the simple entities that make up a block and appends them with a given color and
 * lineweight. Each method first drops what it can't draw sensibly, then hands a new entity to
 * `add`, which sets the common properties and appends it. What is dropped on the way doesn't count
 * as a failure; only a refused append does, and `isComplete` remembers it.
 */
#include "dimension/layout/block_entities.h"

#include <algorithm>
#include <cmath>

#include "database/tables/object_names.h"
#include "entities/blocks/block_reference.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/line.h"
#include "entities/figures/point.h"
#include "entities/figures/solid.h"
#include "entities/polylines/polyline.h"
#include "entities/texts/mtext.h"

namespace QvDim {

namespace {

// Holds for the length along an arc as well as for that of a line.
constexpr double kShortestLine = 1e-6;

// One sum tests all three coordinates: a NaN or an infinity in any of them carries through, and
// opposite infinities add up to NaN.
bool isFinite(const KyGePoint3d& point) { return std::isfinite(point.x + point.y + point.z); }

}  // namespace

// `linetype` reads the drawing through `block_`, so `block_` has to be declared, and thereby
// initialized, before `byLayer_`.
BlockWriter::BlockWriter(KyDbBlockTableRecord& block, KyDbObjectId layer)
    : block_(block), layer_(layer), byLayer_(linetype("ByLayer")) {}

KyDbObjectId BlockWriter::linetype(const char* name) const {
  return KrxDbgUtils::getSymbolTableRecordId(database().linetypeTableId(), name);
}

// Takes over the new entity, which callers don't touch again. One refusal leaves `isComplete_`
// false for good, though later entities are still tried.
void BlockWriter::add(Look look, KyDbEntity* entity, KyDbObjectId linetype) {
  const KyDbObjectPointerBase<KyDbEntity> held(entity);
  entity->setColorIndex(look.colorIndex);
  entity->setLineWeight(look.lineWeight);
  entity->setLayer(layer_);
  entity->setLinetype(linetype);
  isComplete_ &= block_.appendAcDbEntity(entity) == Kyad::eOk;
}

void BlockWriter::addLineToBlock(Look look, const Segment& line) {
  const double length = line.start.distanceTo(line.end);
  // An end that isn't finite makes the length infinite or NaN, so this one test covers both ends.
  if (std::isfinite(length) && length >= kShortestLine)
    add(look, new KyDbLine(line.start, line.end), byLayer_);
}

void BlockWriter::addArcToBlock(Look look, const Arc& arc) {
  const double sweep = arc.end - arc.start;
  // The tested point depends on the center, the radius and both angles, so it stands for them all.
  // The end must be greater than the start: an arc from 6 to 1 has a sweep of -5 and is dropped,
  // while 6 to 1 + 2π is drawn.
  if (!isFinite(arc.pointAt(sweep)) || sweep * arc.radius < kShortestLine) return;
  // Folding would bring both ends of a full turn to the same angle and lose the sweep, so it is
  // stored as 0 to a whole turn instead.
  if (isFullTurn(arc.start, arc.end))
    return add(look, new KyDbArc(arc.center, arc.radius, 0, kgeTurn), byLayer_);
  add(look, new KyDbArc(arc.center, arc.radius, foldAngle(arc.start), foldAngle(arc.end)), byLayer_);
}

void BlockWriter::addCircleToBlock(Look look, const KyGePoint3d& center, double radius) {
  add(look, new KyDbCircle(center, KyGeVector3d::kZAxis, radius), linetype("ByBlock"));
}

void BlockWriter::addPolylineToBlock(Look look, std::span<const PolylineVertex> vertices, bool isClosed) {
  auto* polyline = new KyDbPolyline;
  polyline->setClosed(isClosed);
  for (const PolylineVertex& vertex : vertices) {
    polyline->addVertexAt(vertex.point, vertex.bulge, vertex.startWidth, vertex.endWidth);
  }
  add(look, polyline, linetype("ByBlock"));
}

void BlockWriter::addSolidToBlock(Look look, const Corners& corners) {
  // One bad corner drops the whole solid.
  if (!std::ranges::all_of(corners, isFinite)) return;
  add(look, new KyDbSolid(corners[0], corners[1], corners[2], corners[3]), byLayer_);
}

void BlockWriter::addQuadOutlineToBlock(Look look, const Corners& corners) {
  // Corners 2 and 3 run in the same direction as 0 and 1, so 1 to 2 would be a diagonal. For (0,
  // 0), (4, 0), (0, 2), (4, 2) these pairs give the four sides. Each side is tested by itself and
  // may be left out alone.
  for (const auto& [from, to] : {std::pair(0, 1), {0, 2}, {1, 3}, {2, 3}}) {
    addLineToBlock(look, {corners[from], corners[to]});
  }
}

void BlockWriter::addPointToBlock(Look look, const KyGePoint3d& position) {
  if (!isFinite(position)) return;
  auto* point = new KyDbPoint;
  point->setPosition(position);
  add(look, point, byLayer_);
}

void BlockWriter::addMTextToBlock(Look look, const KyGePoint3d& location, double height,
                                  const QvStringA& contents, double rotation, KyDbObjectId style) {
  if (!isFinite(location)) return;
  auto* text = new KyDbMText;
  text->setLocation(location);
  text->setTextHeight(height);
  text->setContents(contents.c_str());
  text->setRotation(rotation);
  text->setWidth(0);
  // This attachment is what puts the middle of the text at the location; callers pass the text
  // position on that understanding.
  text->setAttachment(KyDbMText::kMiddleCenter);
  text->setTextStyle(style);
  add(look, text, byLayer_);
}

void BlockWriter::addBlockRefToBlock(Look look, const KyGePoint3d& position, double scale, double rotation,
                                     KyDbObjectId block) {
  // Only the position is tested. Scale and rotation go in as given, so the caller answers for
  // them.
  if (!isFinite(position)) return;
  auto* reference = new KyDbBlockReference;
  reference->setBlockTableRecord(block);
  reference->setPosition(position);
  reference->setScaleFactors(KyGeScale3d(scale));
  reference->setRotation(rotation);
  add(look, reference, byLayer_);
}

}  // namespace QvDim
