#pragma once

#include <functional>
#include <span>

#include "entities/hatches/hatch.h"

// Turns the loops of one hatch into points.
class HatchSampler {
 public:
  using Run = std::span<const KyGePoint2d>;

  // Curves are sampled with a step in degrees, or as finely as a view needs it.
  explicit HatchSampler(double step) : step_(step) {}
  explicit HatchSampler(const GraphUnitOpt& view) : view_(&view) {}

  // Hands on a run of points for each edge or vertex. A vertex without an arc is just its point.
  void sample(const KyDbHatchLoopRecord& loop, const std::function<void(Run, bool isCurve)>& take);
  // Whether the sampling has ended early, since curves gave more points than a hatch may be evaluated with.
  bool isSpent() const { return curvePoints_.left < 0; }

 private:
  // These fill `points_` and answer whether they sampled a curve.
  bool sample(const QvBulgeSegment& span);
  bool sample(const KyGeLineSeg2d& line);
  bool sample(const KyGeCircArc2d& arc);
  bool sample(const KyGeEllipArc2d& arc);
  bool sample(const KyGeNurbCurve2d& spline);

  double step_ = 0;
  const GraphUnitOpt* view_ = nullptr;
  QvAllowance curvePoints_ = QvCodeHatch::HatchBudget::standard().pieces;
  KyArray<KyGePoint2d> points_;
};

// The loops of a hatch as closed rings of points, as the evaluators of `hatch/` want them.
class KyDbHatchCalc {
 public:
  // A ring in the plane of the hatch: two points or more, and the first not again at the end.
  struct stuLoopPoints {
    KyArray<KyGePoint2d> points;
    int32_t loopType = 0;
  };

  // Appends a ring for each loop that gives one; they are the caller's. `dispersion` is the step of curves in
  // degrees. Answers 1 when `rings` is empty afterwards, else 0.
  static int getKyDbHatchLoopPoints(const KyDbHatch* hatch, std::vector<stuLoopPoints*>& rings,
                                    double dispersion);
  // As what each loop counts. That is its stored type, unless the style asks for external loops and none is
  // marked, as in hatches of scripts. Then their place tells: a loop in no other one is external, and one in
  // two or more isn't outermost. The first loop, which scripts can't mark, is outermost where it lies in one.
  static std::vector<uint32_t> loopTypesOf(const KyDbHatchImp& hatch);
  // The rings of all usable loops; none when the sampler is spent.
  static std::vector<stuLoopPoints> ringsOf(const KyDbHatchImp& hatch, HatchSampler& sampler);
};
