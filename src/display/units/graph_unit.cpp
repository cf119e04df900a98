/*
 * Runs the work on the vertices of one unit: releasing them, listing them for drawing, marking
 * their pools, and testing them against rectangles and fences. A drawn unit has either one pooled
 * line or a chain of containers, so the functions here look for both. `QvVertexRect` prepares its
 * rectangle once and can then test many units.
 */
#include "display/units/graph_unit.h"

#include <bit>

#include "display/frames/view_data.h"

namespace {

// The least float that reaches from one to the other.
float sizeBetween(double from, double to) {
  if (!(to - from <= FLT_MAX)) return HUGE_VALF;
  const float size = static_cast<float>(to - from);
  // The conversion may round down. As long as the size isn't negative, adding 1 to its bits gives
  // the next larger float: from 0 to 16777217 it rounds to 16777216, and becomes 16777218.
  return std::bit_cast<float>(std::bit_cast<uint32_t>(size) + (from + size < to));
}

template <class Test>
bool anyPart(const QvGraphUnit& unit, const Test& test) {
  if (const auto line = createSimplifiedLine(unit)) return test(*line);
  for (const QvVBOObject* container = unit.containers(); container; container = container->next.get()) {
    if (test(*container)) return true;
  }
  return false;
}

}  // namespace

void QvGraphUnit::setBox(const QvRect& box) {
  // An infinite corner becomes -DBL_MAX, which `hasBox` takes as the sign of no box. It also keeps
  // x + width infinite, where -infinity plus infinity would be no number.
  x = std::max(box.x0, -DBL_MAX);
  y = std::max(box.y0, -DBL_MAX);
  width = sizeBetween(x, box.x1);
  height = sizeBetween(y, box.y1);
}

std::optional<QvGraphUnitBaseSimplify_Line> createSimplifiedLine(const QvGraphUnit& unit) {
  if (const QvVBO::Range* range = unit.pooledLine()) return QvGraphUnitBaseSimplify_Line(*range);
  return std::nullopt;
}

void releaseGraphUnitData(QvGraphUnit& unit) {
  if (QvVBO::Range* range = unit.pooledLine()) range->pool->releasePoolRange(*range);
  delete unit.containers();
  // The flags still name the data kind, but both accessors now answer null, so a second release
  // does nothing.
  unit.data = nullptr;
}

void updateGraphUnitDrawLists(const QvGraphUnit& unit, bool onlyIfChanged, QvVBO::Pass pass,
                              uint32_t clipId) {
  const bool isStrokes = pass == QvVBO::kStrokePass;
  if (const auto line = createSimplifiedLine(unit); line && !isStrokes)
    line->UpdateDrawList(onlyIfChanged, pass, clipId);
  for (QvVBOObject* container = unit.containers(); container; container = container->next.get()) {
    if (isStrokes) {
      container->UpdateStrokeDrawList(onlyIfChanged, clipId);
    } else {
      container->UpdateDrawList(onlyIfChanged, pass, clipId);
    }
  }
}

void setGraphUnitDataVirtual(const QvGraphUnit& unit) {
  if (const auto line = createSimplifiedLine(unit)) line->MarkPoolChanged();
  for (QvVBOObject* container = unit.containers(); container; container = container->next.get())
    container->MarkPoolChanged();
}

// What lay on the border in the drawing must still count after its way through logic coordinates, so the
// rectangle grows by what that may have cost.
QvVertexRect::QvVertexRect(const QvViewData& view, const QvRect& given, const KyGeMatrix2d* toGiven) {
  const auto outwards = [](double value, double sign) {
    constexpr double kMiddle = QvViewData::c_uiLlong / 2;
    return value + sign * DBL_EPSILON * (kMiddle + 2 * std::abs(value - kMiddle));
  };
  // The margin grows with the distance from the middle: at 0 it is three times what it is there.
  rect_ = {outwards(given.x0, -1), outwards(given.y0, -1), outwards(given.x1, 1), outwards(given.y1, 1)};
  if (toGiven) {
    matrix_ = kgeMatrixProduct2d(*toGiven, view.getMatrixSmallCoordinatesToLogic());
  } else {
    const KyGePoint3d min = view.DToS(view.LToD(rect_.min())), max = view.DToS(view.LToD(rect_.max()));
    rect_ = {min.x, min.y, max.x, max.y};
  }
}

bool QvVertexRect::isCrossedBy(const QvGraphUnit& unit) const {
  return anyPart(unit,
                 [this](const auto& part) { return part.HitCrossing(rect_, matrix_ ? &*matrix_ : nullptr); });
}

bool QvVertexRect::holds(const QvGraphUnit& unit) const {
  // A unit without vertices has no part that fails the test, so it is ruled out first.
  return (unit.pooledLine() || unit.containers()) && !anyPart(unit, [this](const auto& part) {
           return !part.HitWindow(rect_, matrix_ ? &*matrix_ : nullptr);
         });
}

bool GraphUnitPolygonTest(const QvGraphUnit& unit, std::span<const KyGePoint2d> fence,
                          const KyGeMatrix2d* matrix) {
  return anyPart(unit, [&](const auto& part) { return part.HitFence(fence, matrix); });
}
