#pragma once

#include <utility>

#include "hatch/types.h"

namespace QvCodeHatch {

class LineFamily;

// Cuts the lines of a pattern by a boundary of straight segments and into their dashes.
class DashedHatchEvaluator {
 public:
  // Loop after loop.
  void setSegments(std::vector<HatchLineSeg2d> segments) { segments_ = std::move(segments); }
  // For each segment the index of its loop, and for each loop its flags.
  void setLoopIndices(std::vector<int> indices) { loopIndices_ = std::move(indices); }
  void setLoopTypes(std::vector<int> types) { loopTypes_ = std::move(types); }
  void setPattern(std::vector<HatchPatternLine> pattern) { pattern_ = std::move(pattern); }
  void setIslandStyle(IslandStyle style) { islandStyle_ = style; }
  // Skips the estimate of the density. The budget holds all the same.
  void setSolidFill(bool solidFill) { solidFill_ = solidFill; }
  // The pattern is turned back by it.
  void setViewRotation(double angle) { viewRotation_ = angle; }
  void setDeviation(double deviation) { deviation_ = deviation; }
  // So many lines, or ten times as many dashes, by the estimate.
  void setMaxHatchDensity(uint32_t density) { maxHatchDensity_ = density; }
  // At most so many segments and half as many loops; 0 for no limit.
  void setMaxPointsToDraw(uint32_t count) { maxPointsToDraw_ = count; }
  // Lifts the limit on points.
  void setEvaluateHatchArea(bool evaluate) { evaluateHatchArea_ = evaluate; }
  // Allows no more dashes than lines.
  void setMPolygon(bool isMPolygon) { isMPolygon_ = isMPolygon; }
  // Keeps the lines at both extremes of the boundary, when there are both.
  void setIsDBRO(bool isDBRO) { isDBRO_ = isDBRO; }
  // What each evaluation starts with.
  void setBudget(const HatchBudget& budget) { budget_ = budget; }
  // What the last one took of it.
  double stepsSpent() const { return stepsSpent_; }

  // Whatever the result, the taker keeps what it was given.
  HatchResult evaluate(DashTaker& taker);
  bool isHatchTooDense() const { return hatchTooDense_; }
  const HatchExtents2d& getExtents() const { return extents_; }
  const HatchTol& getEffectiveTolerance() const { return effectiveTolerance_; }

 private:
  // What one evaluation works on.
  struct Work;

  void takeUsableLoops(Work& work) const;
  double samplingHint() const;
  HatchResult checkHatchDensity(Work& work) const;
  HatchResult generatePatternDashes(Work& work, DashTaker& taker) const;
  bool collectStrokes(const LineFamily& family, Work& work) const;
  bool handOverDashes(const LineFamily& family, Work& work, DashTaker& taker) const;

  std::vector<HatchLineSeg2d> segments_;
  std::vector<int> loopIndices_, loopTypes_;
  std::vector<HatchPatternLine> pattern_;
  IslandStyle islandStyle_ = kIslandNormal;
  double viewRotation_ = 0, deviation_ = 0;
  uint32_t maxHatchDensity_ = 100000, maxPointsToDraw_ = 0;
  bool solidFill_ = false, evaluateHatchArea_ = false, isMPolygon_ = false, isDBRO_ = false;
  HatchBudget budget_ = HatchBudget::standard();
  double stepsSpent_ = 0;

  bool hatchTooDense_ = false;
  HatchExtents2d extents_;
  HatchTol effectiveTolerance_;
};

// Counter-clockwise. The scale is for the offset and the dashes, not for the base point.
void rotatePatternLine(HatchPatternLine& line, double angle, double scale, const HatchPoint2d& center);

}  // namespace QvCodeHatch
