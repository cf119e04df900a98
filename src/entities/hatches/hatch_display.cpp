/*
 * Draws a hatch. `worldDraw` settles which content is shown and hands the hatch itself over if
 * there is no ready-made data; `drawHatch` makes rings of the loops and has one of two evaluators
 * turn them into a unit. Rings stay in the hatch's plane: a fill passes the matrix on along with
 * its triangles, while dashes are mapped through it one by one. The work is counted in the options
 * whether or not the evaluator succeeds, and a hatch found too dense is remembered there by its
 * id.
 */
#include "display/builders/unit_options.h"
#include "display/world/traits.h"
#include "display/world/world_geometry.h"
#include "entities/hatches/hatch_rings.h"
#include "hatch/dashed_evaluator.h"
#include "hatch/fill_evaluator.h"

using namespace QvCodeHatch;

namespace {

using Rings = std::vector<KyDbHatchCalc::stuLoopPoints>;

constexpr double kStepInDegrees = 3;
constexpr int32_t kDrawingDataMode = 3;
constexpr double kDrawingDataDeviation = -2;

class KyDbHatchLineDashTaker : public DashTaker {
 public:
  explicit KyDbHatchLineDashTaker(const KyGeMatrix2d& matrix) : matrix_(matrix) {}

  // Has to come before the dashes it applies to, because `takeDash` places them at once.
  void setOrigin(const HatchPoint2d& origin) override { origin_ = origin; }
  bool takeDash(const HatchPoint2d& start, const HatchPoint2d& end) override {
    dashes.push_back({placed(start), placed(end)});
    return true;
  }

  LinetypeSegments dashes;

 private:
  // The origin is added before the matrix is applied, as both points lie in the hatch's plane.
  // With origin (100, 0) and a matrix that doubles, (1, 2) lands on (202, 4).
  KyGePoint2d placed(const HatchPoint2d& p) const {
    return matrix_ * KyGePoint2d(p.x + origin_.x, p.y + origin_.y);
  }

  const KyGeMatrix2d matrix_;
  HatchPoint2d origin_;
};

// The style is filed in two bits, so a file can bring a 3, which no style has; it is drawn as
// normal. The cast needs both enums to keep their values in step.
IslandStyle islandStyleOf(const KyDbHatchImp& hatch) {
  return hatch.hatchStyle <= KyDbHatch::kIgnore ? static_cast<IslandStyle>(hatch.hatchStyle) : kIslandNormal;
}

// The evaluator's memory is given back before the display takes its own.
HatchResult evaluateFill(const KyDbHatchImp& hatch, const Rings& rings, const GraphUnitOpt& options,
                         HatchGLData& fill, QvExtents& box) {
  HatchEvaluator evaluator;
  evaluator.setIslandStyle(islandStyleOf(hatch));
  for (const KyDbHatchCalc::stuLoopPoints& ring : rings) {
    HatchLoop loop;
    loop.flags = static_cast<uint32_t>(ring.loopType);
    loop.points.reserve(ring.points.length());
    for (const KyGePoint2d& point : ring.points) loop.points.push_back({point.x, point.y});
    evaluator.addLoop(std::move(loop));
  }
  const HatchResult result = evaluator.evaluateShellForGL(fill);
  // Counted before the result is looked at, so a fill that fails still pays for its steps.
  options.countWork(evaluator.stepsSpent());
  const HatchExtents2d& extents = evaluator.getExtents();
  box.set({extents.minX, extents.minY}, {extents.maxX, extents.maxY});
  return result;
}

HatchResult drawFill(const KyDbHatchImp& hatch, const Rings& rings, GraphUnitOpt& options,
                     const KyGeMatrix3d* ecs) {
  HatchGLData fill;
  QvExtents box;
  const HatchResult result = evaluateFill(hatch, rings, options, fill, box);
  const HatchGLData* const items[] = {&fill};
  // The box goes in unmapped, in the hatch's plane, because the matrix goes with it. Without
  // success nothing is added, and the caller reports the result.
  if (result == kHatchSuccess) options.AddHatchFill(items, ecs, box);
  return result;
}

void setBoundary(DashedHatchEvaluator& evaluator, const Rings& rings) {
  std::vector<HatchLineSeg2d> segments;
  std::vector<int> loopIndices, loopTypes;
  for (const KyDbHatchCalc::stuLoopPoints& ring : rings) {
    const int32_t count = ring.points.length();
    for (int32_t i = 0; i < count; ++i) {
      // The last point is joined to the first, so rings come without a repeated end.
      const KyGePoint2d &start = ring.points[i], &end = ring.points[i + 1 < count ? i + 1 : 0];
      segments.push_back({{start.x, start.y}, {end.x, end.y}});
    }
    // Only the new places are filled, with the number this ring's type gets on the next line.
    // Rings of 4 and 3 points give the indices 0, 0, 0, 0, 1, 1, 1 and two types. An empty ring
    // adds a type and no segment, and the numbers still agree.
    loopIndices.resize(segments.size(), static_cast<int>(loopTypes.size()));
    loopTypes.push_back(ring.loopType);
  }
  evaluator.setSegments(std::move(segments));
  evaluator.setLoopIndices(std::move(loopIndices));
  evaluator.setLoopTypes(std::move(loopTypes));
}

// The evaluator works around the middle of the boundary by itself, so nothing is shifted here.
HatchResult drawPattern(const KyDbHatchImp& hatch, const Rings& rings, GraphUnitOpt& options,
                        const KyGeMatrix3d* ecs) {
  DashedHatchEvaluator evaluator;
  evaluator.setPattern({hatch.patternLines.begin(), hatch.patternLines.end()});
  evaluator.setIslandStyle(islandStyleOf(hatch));
  // A tenth of the dashes that a single loop may have: as many as the budget allows.
  evaluator.setMaxHatchDensity(static_cast<uint32_t>(HatchBudget::standard().pieces.left / 10));
  setBoundary(evaluator, rings);

  const KyGeMatrix2d matrix = ecs ? ecs->convertToLocalXYPlane() : KyGeMatrix2d();
  KyDbHatchLineDashTaker taker(matrix);
  const HatchResult result = evaluator.evaluate(taker);
  options.countWork(evaluator.stepsSpent());
  if (result != kHatchSuccess) return result;
  const HatchExtents2d& extents = evaluator.getExtents();
  // The dashes are already mapped, so their box must go through the same matrix.
  const QvRect box = QvRect{extents.minX, extents.minY, extents.maxX, extents.maxY}.mapped(matrix);
  options.AddHatchLines(box.x0, box.y0, box.x1, box.y1, std::move(taker.dashes));
  return result;
}

// The work of making rings and pattern lines for an evaluator, in the steps of `GraphUnitOpt::countWork`.
double preparingWorkOf(const KyDbHatchImp& hatch, const Rings& rings) {
  size_t vertices = 0;
  double steps = 0;
  // A loop counts one more than its edges. A loop of four lines, its ring of four points and a
  // pattern line with two dashes make 5 + 4 + 3 = 12 vertices; splines add their sampling on top.
  for (const KyDbHatchLoopRecord& loop : hatch.loops) {
    ++vertices;
    loop.walk([&]<class Edge>(const Edge& edge) {
      ++vertices;
      if constexpr (std::is_same_v<Edge, KyGeNurbCurve2d>) steps += samplingWorkOf(edge);
    });
  }
  for (const KyDbHatchCalc::stuLoopPoints& ring : rings) vertices += ring.points.length();
  for (const KyDbHatchPatternLine& line : hatch.patternLines) vertices += 1 + line.dashes.size();
  return steps + GraphUnitOpt::kStepsOfAVertex * static_cast<double>(vertices);
}

}  // namespace

bool KyDbHatch::worldDraw(KyGiWorldDraw* draw) {
  const KyGiSubEntityTraitsImp* traits = draw->getSubEntityTraitsImp();
  // With fill mode off, showing nothing is the finished result, hence true.
  if (traits && traits->getFillmode() == 0) return true;
  bool isIdentity;
  const KyGeMatrix3d ecs = getEcs2Wcs(isIdentity);
  // Declared outside the condition so that it lasts through both ways of drawing below.
  std::optional<QvWorldDrawInEcs> inPlane;
  if (!isIdentity) inPlane.emplace(draw, ecs);
  if (worldDrawForODDrawingEntity(draw, kDrawingDataMode, kDrawingDataDeviation)) return true;
  // Null for any other kind of geometry; then nothing is drawn and the answer is false.
  auto* geometry = dynamic_cast<KyGiWorldGeometryImp*>(&draw->geometry());
  if (geometry) geometry->Hatch(getKyDbHatchImp());
  return geometry;
}

bool KyDbHatchImp::drawHatch(GraphUnitOpt* options, const KyGeMatrix3d* ecs) {
  // A material object is drawn as a fill although `isFilled` may deny it, so it needs no pattern
  // lines.
  const bool isFill = isFilled() || objectType == KyDbHatch::kMaterialObject;
  if (!options->isVisible() || (!isFill && patternLines.empty())) return false;
  if (options->givenUp.contains(objectId())) return false;
  HatchSampler sampler(kStepInDegrees);
  const Rings rings = KyDbHatchCalc::ringsOf(*this, sampler);
  options->countWork(preparingWorkOf(*this, rings));
  // The sampler's verdict stands only when there are no rings; otherwise the evaluator's result
  // replaces it.
  HatchResult result = sampler.isSpent() ? kHatchTooDense : kHatchSuccess;
  if (!rings.empty()) result = (isFill ? drawFill : drawPattern)(*this, rings, *options, ecs);
  if (result == kHatchTooDense || result == kHatchLimitExceeded) {
    report("too dense to be drawn");
    // A hatch without an id can't be remembered, so it is tried and reported again on the next
    // call.
    if (!objectId().isNull()) options->givenUp.insert(objectId());
  }
  return false;
}
