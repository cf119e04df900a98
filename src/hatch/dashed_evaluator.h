#pragma once

#include <utility>

#include "hatch/types.h"

namespace QvCodeHatch {

class LineFamily;

// Cuts the lines of a pattern by a boundary of straight segments and into their dashes.
class DashedHatchEvaluator {
 public:
  // The boundary, loop after loop.
  void setSegments(std::vector<HatchLineSeg2d> segments) { segments_ = std::move(segments); }
  // For each segment the index of its loop, and for each loop its flags.
  void setLoopIndices(std::vector<int> indices) { loopIndices_ = std::move(indices); }
  void setLoopTypes(std::vector<int> types) { loopTypes_ = std::move(types); }
  void setPattern(std::vector<HatchPatternLine> pattern) { pattern_ = std::move(pattern); }
  void setIslandStyle(IslandStyle style) { islandStyle_ = style; }
  // Skips the estimate of the density. The budget holds all the same.
  void setSolidFill(bool solidFill) { solidFill_ = solidFill; }
  // The angle by which the view is turned. The pattern is turned back by it.
  void setViewRotation(double angle) { viewRotation_ = angle; }
  // How far the segments may deviate from the curves that they stand for.
  void setDeviation(double deviation) { deviation_ = deviation; }
  // A hatch is too dense when it is estimated to have more lines than this, or more than ten times as many
  // dashes.
  void setMaxHatchDensity(uint32_t density) { maxHatchDensity_ = density; }
  // The boundary may have this many segments and half as many loops; 0 for no limit.
  void setMaxPointsToDraw(uint32_t count) { maxPointsToDraw_ = count; }
  // Lifts the limit of `setMaxPointsToDraw`.
  void setEvaluateHatchArea(bool evaluate) { evaluateHatchArea_ = evaluate; }
  // Allows no more dashes than lines, instead of ten times as many.
  void setMPolygon(bool isMPolygon) { isMPolygon_ = isMPolygon; }
  // Keeps the pattern lines that only touch the boundary at one of its two extremes, if there is one at each.
  void setIsDBRO(bool isDBRO) { isDBRO_ = isDBRO; }
  // The budget that each evaluation starts with.
  void setBudget(const HatchBudget& budget) { budget_ = budget; }
  // How much of its budget the last evaluation spent, weighed as steps.
  double stepsSpent() const { return stepsSpent_; }

  // Gives all dashes to the taker. It keeps what it was given, whatever the result.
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

// Turns a family counter-clockwise about a center. The scale is for its offset and dashes, not for the base
// point.
void rotatePatternLine(HatchPatternLine& line, double angle, double scale, const HatchPoint2d& center);

}  // namespace QvCodeHatch
