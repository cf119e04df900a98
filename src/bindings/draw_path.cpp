/*
 * Records a figure point by point and turns it into a polyline, a spline or a hatch. moveTo and
 * lineTo fill the current figure, and makeExclude moves it to the loops that a later hatch takes
 * in. A successful conversion clears figure and loops, except that toHatch with a hatch handed in
 * leaves them alone and changes just the pattern. Pattern definitions are stored by name and
 * outlive all of this, so one can serve many hatches.
 */
#include "bindings/draw_path.h"

#include <algorithm>
#include <cmath>

#include "foundation/list_text.h"
#include "foundation/numbers.h"

namespace js {
namespace {

// Angle, base x, base y, offset x and offset y. A line with seven numbers thus has two dashes.
constexpr size_t kNumbersBeforeDashes = 5;
constexpr double kLeastPatternScale = 1e-5;

// Reading ends at the first item without a number, since skipping it would shift the later ones
// into the wrong places. For the same reason an infinite number or NaN becomes 0 and is not
// dropped.
std::vector<double> numbersOf(const QvStringA& list) {
  std::vector<double> numbers;
  for (const QvStringA& item : CStrList::itemsOf(list)) {
    const double number = CStrList::toDouble(item, false);
    if (number == CStrList::kNoNumber) break;
    numbers.push_back(std::isfinite(number) ? number : 0);
  }
  return numbers;
}

// Two points enclose something where arcs join them, unless both are one arc, there and back.
bool isLoop(const std::vector<QvDrawPathVertex>& figure) {
  // Bulges 1 and 1 make a full circle. Bulges 0.5 and -0.5 run back along the same arc, and 0 and
  // 0 along the same straight line, so neither encloses anything.
  return figure.size() > 2 || (figure.size() == 2 && figure[0].bulge != -figure[1].bulge);
}

void appendLoop(KyDbHatch& hatch, const std::vector<QvDrawPathVertex>& vertices, bool isOutermost) {
  KyArray<KyGePoint2d> points;
  KyArray<double> bulges;
  points.setPhysicalLength(static_cast<int32_t>(vertices.size()));
  bulges.setPhysicalLength(points.physicalLength());
  for (const QvDrawPathVertex& vertex : vertices) {
    points.append(vertex.point);
    bulges.append(vertex.bulge);
  }
  hatch.appendLoop(isOutermost ? int32_t{QvCodeHatch::kLoopOutermost} : 0, points, bulges);
}

void addPatternLine(KyDbHatch& hatch, const QvDrawPatternLine& line, double scale) {
  // The offset is given relative to the line, so it is turned by the line's angle, while the base
  // point is only scaled. At 90 degrees and scale 3, an offset of (0, 2) turns into (-2, 0) and
  // ends as (-6, 0).
  const KyGeVector2d offset = KyGeVector2d(line.offset.x, line.offset.y).rotateBy(line.angle) * scale;
  KyArray<double> dashes;
  dashes.setPhysicalLength(static_cast<int32_t>(line.dashes.size()));
  for (const double dash : line.dashes) dashes.append(dash * scale);
  hatch.addPatternDefinition(line.angle, line.base.x * scale, line.base.y * scale, offset.x, offset.y,
                             dashes);
}

}  // namespace

void QvDrawPathData::moveTo(const KyGePoint3d& point, double startWidth, double endWidth, double bulge) {
  // This also resets the closed mark, so makeClosed has to come after moveTo to count for the new
  // figure.
  dropFigure();
  lineTo(point, startWidth, endWidth, bulge);
}

void QvDrawPathData::lineTo(const KyGePoint3d& point, double startWidth, double endWidth, double bulge) {
  figure_.push_back({point.convertXYPlanar2d(), startWidth, endWidth, bulge});
}

void QvDrawPathData::makeExclude(bool isOutermost) {
  if (!isLoop(figure_)) return;
  // The figure is copied, not moved, so that figure_ keeps its allocated room for the next one.
  loops_.push_back({isOutermost, figure_});
  dropFigure();
}

bool QvDrawPathData::addPatternDefinition(const QvStringA& name, const QvStringA& definition) {
  if (name.empty() || definition.empty() || patterns_.contains(name)) return false;
  std::vector<QvDrawPatternLine> lines;
  for (const QvStringA& item : CStrList::itemsOf(definition)) {
    const std::vector<double> n = numbersOf(item);
    // A line that is too short is passed over, but one with too many dashes refuses the whole
    // definition.
    if (n.size() < kNumbersBeforeDashes) continue;
    if (n.size() - kNumbersBeforeDashes > KyDbHatchImp::kMostDashes) return false;
    lines.push_back(
        {radiansOf(n[0]), {n[1], n[2]}, {n[3], n[4]}, {n.begin() + kNumbersBeforeDashes, n.end()}});
  }
  if (lines.size() > KyDbHatchImp::kMostPatternLines) return false;
  if (!lines.empty()) patterns_.emplace(name, std::move(lines));
  return true;
}

bool QvDrawPathData::isSomewhere() const {
  const auto areFinite = [](const std::vector<QvDrawPathVertex>& vertices) {
    return std::ranges::all_of(vertices, [](const QvDrawPathVertex& vertex) {
      const auto& [point, startWidth, endWidth, bulge] = vertex;
      // A sum is finite only if both parts are, as infinity plus minus infinity gives NaN. Two
      // huge finite values whose sum overflows count as not finite too.
      return std::isfinite(point.x + point.y) && std::isfinite(startWidth + endWidth) && std::isfinite(bulge);
    });
  };
  return areFinite(figure_) && std::ranges::all_of(loops_, areFinite, &QvDrawPathLoop::vertices);
}

std::unique_ptr<KyDbPolyline> QvDrawPathData::toPolyline(double constantWidth) {
  if (figure_.size() < 2) return nullptr;
  auto polyline = std::make_unique<KyDbPolyline>();
  polyline->getKyDbPolylineImp()->reserveVertices(figure_.size());
  bool hasWidths = false;
  for (const QvDrawPathVertex& vertex : figure_) {
    polyline->addVertexAt(vertex.point, vertex.bulge, vertex.startWidth, vertex.endWidth);
    hasWidths |= vertex.startWidth > 0 || vertex.endWidth > 0;
  }
  if (isClosed_) polyline->setClosed(true);
  // The constant width is for the polyline as a whole, so a single vertex with a width above 0 is
  // enough to leave it out.
  if (!hasWidths && !QvT::IsZero(constantWidth, KyGe::kNoLength)) polyline->setConstantWidth(constantWidth);
  clear();
  return polyline;
}

// Takes the points alone: widths, bulges and the closed mark do not shape the curve.
std::unique_ptr<KyDbSpline> QvDrawPathData::toSpline() {
  if (figure_.size() < 2) return nullptr;
  QvPointArray points;
  points.setPhysicalLength(static_cast<int32_t>(figure_.size()));
  for (const QvDrawPathVertex& vertex : figure_) points.append(vertex.point);
  auto spline = std::make_unique<KyDbSpline>();
  spline->setFitData(points, 3, KyGeContext::gTol.equalVector(), {}, {}, false, true);
  if (spline->planeCurve().numControlPoints() == 0) return nullptr;  // no curve fits
  clear();
  return spline;
}

std::unique_ptr<KyDbHatch> QvDrawPathData::toHatch(const QvStringA& patternName, double scale,
                                                   std::unique_ptr<KyDbHatch> hatch) {
  if (!hatch) {
    // With loops put aside, a figure that encloses nothing is no obstacle: it is left out of the
    // hatch and cleared with the rest.
    if (!isLoop(figure_) && loops_.empty()) return nullptr;
    hatch = std::make_unique<KyDbHatch>();
    if (isLoop(figure_)) appendLoop(*hatch, figure_, false);
    for (const QvDrawPathLoop& loop : loops_) appendLoop(*hatch, loop.vertices, loop.isOutermost);
    clear();
  }
  // The solid name wins over a pattern that a script has defined under it.
  const bool isSolid = foldDrawingText(patternName) == kSolidPatternName;
  const auto pattern = isSolid ? patterns_.end() : patterns_.find(patternName);
  hatch->setHatchStyle(KyDbHatch::kNormal);
  hatch->setHatchObjectType(KyDbHatch::kHatchObject);
  hatch->setPatternScale(1);
  hatch->setPattern(KyDbHatch::kPreDefined,
                    isSolid || pattern != patterns_.end() ? patternName.c_str() : kSolidPatternName);
  if (pattern == patterns_.end()) return hatch;
  // Zero, negative and tiny scales become 1, and so do NaN, which passes the first comparison, and
  // infinity. The scale is worked into the lines themselves, because the hatch's own pattern scale
  // is set to 1 above.
  if (scale < kLeastPatternScale || !std::isfinite(scale)) scale = 1;
  for (const QvDrawPatternLine& line : pattern->second) addPatternLine(*hatch, line, scale);
  return hatch;
}

void QvDrawPathData::dropFigure() {
  figure_.clear();
  isClosed_ = false;
}

void QvDrawPathData::clear() {
  dropFigure();
  loops_.clear();
}

}  // namespace js
