/*
 * Makes graph units, gives them their containers and files them in the index or with `takeUnit`,
 * while counting what blocks draw against the limits. A unit goes from `newGraphUnit` to either
 * `addGraphUnit` or `discardGraphUnit`, and `addInBox`, `addText` and `addContainers` wrap these
 * steps. `lastUnit` links the steps: `file` sets it and compares the next unit with it.
 */
#include "display/builders/unit_options.h"

#include "display/displays/display.h"

namespace {

// As many vertices as take the memory of one line.
constexpr size_t kVerticesOfALine = 8;

// Beyond the first line, in whole ones.
uint64_t linesIn(const QvVBOChain& containers) {
  // The first container is free up to 8 points, and each further one costs at least a line.
  // Containers of 20 and 9 points give 2 + (1 + 1) = 4.
  uint64_t lines = 0;
  for (const QvVBOObject* container = containers.get(); container; container = container->next.get())
    lines += container->shape().points.size() / kVerticesOfALine + (container != containers.get());
  return lines;
}

}  // namespace

GraphUnitOpt::GraphUnitOpt(QvDisplayHandle& display, bool forSearchSpace)
    : display(display),
      viewData(display.viewData),
      index(display.index),
      unitsPerPixel(viewData.VlongToDlong(1)),
      unitLimit(isRegenBlockInstance() ? 300 : 3000),
      forSearchSpace_(forSearchSpace) {}

QvShared<QvClipPoints> GraphUnitOpt::NewClipPoints() {
  return forSearchSpace_ ? index.NewClipPoints() : nullptr;
}

QvShared<QvSubEntityPath> GraphUnitOpt::NewSubEntityPath(const std::deque<KyDbObjectId>& ids) {
  return forSearchSpace_ ? index.NewSubEntityPath(ids) : nullptr;
}

int32_t GraphUnitOpt::logicWidth(double width) const {
  return width > 0 ? viewData.calcStokeLineSize(width) : 0;
}

void GraphUnitOpt::countWork(double steps) const {
  constexpr double kStepsOfALine = kVerticesOfALine * kStepsOfAVertex;
  // A line is 64 steps, so 100 refused points, at 8 steps each, count as 12 lines.
  if (isInBlock()) addLineCount(static_cast<uint64_t>(steps / kStepsOfALine));
}

// What is merely too large for logic coordinates must not pass for a line without ends.
QvGraphUnit* GraphUnitOpt::newGraphUnit(const QvRect& box) {
  const QvRect logic = viewData.rectInLogic(box);
  if (std::isinf(logic.x0) && !std::isinf(box.x0)) return nullptr;
  return index.newGraphUnit(*displayParam, entityId, logic, ownerId, forSearchSpace_, lastUnit);
}

void GraphUnitOpt::addGraphUnit(QvVBOChain containers, QvGraphUnit*& unit, uint32_t flags) {
  // Without containers the unit stays with the caller, who must discard it. Without a unit the
  // containers are freed on return.
  if (!containers || !unit) return;
  SpaceData::setDrawnUnitData(*unit, displayParam->record->layerOn, containers.release(), flags);
  file(unit);
}

void GraphUnitOpt::discardGraphUnit(QvGraphUnit*& unit) {
  if (unit) index.releaseUnit(*std::exchange(unit, nullptr), forSearchSpace_, lastUnit);
}

// Inside a block each entity counts as a line already. One that draws much must count for more, or a few
// levels of blocks would multiply it beyond all memory.
void GraphUnitOpt::file(QvGraphUnit*& unit) {
  // Must run before `lastUnit` is replaced. A second unit with the same owner and path belongs to
  // an entity already counted, so it costs a line more.
  if (isInBlock() && lastUnit && lastUnit->owner == unit->owner && lastUnit->path.get() == unit->path.get())
    addLineCount(1);
  lastUnit = std::exchange(unit, nullptr);
  if (forSearchSpace_) {
    index.insertUnit(*lastUnit);
  } else {
    takeUnit(*lastUnit);
  }
}

void GraphUnitOpt::addInBox(QvVBOChain containers, const QvRect& box, uint32_t flags) {
  if (!containers) return;
  // Counted before the unit is made, so the work counts even if there is to be no unit.
  if (isInBlock()) addLineCount(linesIn(containers));
  QvGraphUnit* unit = newGraphUnit(box);
  addGraphUnit(std::move(containers), unit, flags);
}

void GraphUnitOpt::addText(QvVBOChain strokes, const QvRect& box) {
  if (!strokes) return;
  if (isInBlock()) addStrokeCount(linesIn(strokes));
  QvGraphUnit* unit = newGraphUnit(box);
  addGraphUnit(std::move(strokes), unit);
}

void GraphUnitOpt::addContainers(QvVBOChain containers, uint32_t flags, const QvRect& box) {
  QvRect small = QvRect::nothing();
  // Texts and shapes in a linetype may reach beyond the line itself, so the containers' own boxes
  // are gathered and converted back to the drawing's coordinates.
  for (const QvVBOObject* container = containers.get(); container; container = container->next.get())
    small.add(container->box());
  const KyGePoint3d min = viewData.SToD(small.min()), max = viewData.SToD(small.max());
  QvRect whole{min.x, min.y, max.x, max.y};
  whole.add(box);
  addInBox(std::move(containers), whole, flags);
}
