#pragma once

#include <utility>

#include "hatch/types.h"

namespace QvCodeHatch {

// Turns the loops of a solid or gradient hatch into triangles.
class HatchEvaluator {
 public:
  using ProcessedLoop = HatchLoop;

  void setLoops(const std::vector<HatchLoop>& loops) { loops_ = loops; }
  void addLoop(HatchLoop loop) { loops_.push_back(std::move(loop)); }
  void clearLoops();

  // Without solid fill the boundary is measured, but gives no triangles.
  void setSolidFill(bool solidFill) { solidFill_ = solidFill; }
  void setIslandStyle(IslandStyle style) { islandStyle_ = style; }
  // Points of a loop that are no farther apart than `equalPoint` count as one.
  void setTolerance(const HatchTol& tolerance) { tolerance_ = tolerance; }
  // How far the outline of the fill may deviate. Polyline loops are thinned by a tenth of it.
  void setDeviation(double deviation) { deviation_ = deviation; }
  // The boundary may have this many segments and half as many loops; 0 for no limit.
  void setMaxPoints(uint32_t count) { maxPoints_ = count; }
  // The budget that each evaluation starts with.
  void setBudget(const HatchBudget& budget) { budget_ = budget; }
  // How much of its budget the last evaluation spent, weighed as steps.
  double stepsSpent() const { return stepsSpent_; }
  // These settings change no evaluation. `applyOffset` goes by the offset.
  void setMaxHatchDensity(uint32_t density) { maxHatchDensity_ = density; }
  void setPolygonMode(HatchPolygonMode mode) { polygonMode_ = mode; }
  void setOffset(double x, double y) { offset_ = {x, y}; }

  // Make the triangles, in place of what the argument held. It is empty after any result but success.
  HatchResult evaluateShell(HatchShellData& shell);
  HatchResult evaluateShellForGL(HatchGLData& gl);
  // Size and tolerance of the last evaluation that had loops.
  const HatchExtents2d& getExtents() const { return extents_; }
  const HatchTol& getEffectiveTolerance() const { return effectiveTolerance_; }

  static HatchTol calculateEffectiveToleranceFromExtents(const HatchExtents2d& extents, double tolerance) {
    return HatchTol::forExtents(extents, tolerance);
  }

  // For callers that prepare loops. The points are those of a closed polygon.
  void filterCoincidentPoints(std::vector<HatchPoint2d>& points) const;
  void applyOffset(std::vector<HatchPoint2d>& points) const;
  // Whether two spans of the polygon cross or touch. Tries every pair.
  bool hasSelfIntersections(const std::vector<HatchPoint2d>& points) const;
  static bool segmentsIntersect(const HatchPoint2d& a0, const HatchPoint2d& a1, const HatchPoint2d& b0,
                                const HatchPoint2d& b1, const HatchTol& tolerance);

 private:
  void processLoops();
  ProcessedLoop buildProcessedLoop(const HatchLoop& loop) const;
  void filterCoincidentPointsAndBulges(std::vector<HatchPoint2d>& points, std::vector<double>& bulges,
                                       bool isClosed) const;
  void loopToSegments(const ProcessedLoop& loop, int index);
  double mergeToleranceOf(const ProcessedLoop& loop) const;
  HatchResult buildShellLikeDrawHatchShell(HatchShellData& shell);

  std::vector<HatchLoop> loops_;
  bool solidFill_ = true;
  IslandStyle islandStyle_ = kIslandNormal;
  HatchTol tolerance_;
  uint32_t maxHatchDensity_ = 100000, maxPoints_ = 0;
  double deviation_ = 0;
  HatchPoint2d offset_;
  HatchPolygonMode polygonMode_ = kPolygonDefault;
  HatchBudget budget_ = HatchBudget::standard();
  double stepsSpent_ = 0;

  std::vector<HatchLineSeg2d> segments_;
  std::vector<int> segmentLoops_, loopFlags_;
  HatchExtents2d extents_;
  HatchTol effectiveTolerance_;
};

}  // namespace QvCodeHatch
