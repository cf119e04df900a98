/*
 * Settles what the base class leaves open: nothing is held at the base, so box, snaps and
 * intersections reach both ways from it.
 */
#pragma once

#include "entities/curves/unbounded_line.h"

// A construction line, without end either way.
class KyDbXline : public QvUnboundedLine {
 public:
  KY_RUNTIME_CLASS(KyDbXline)
  KyDbXline() : QvUnboundedLine(KyGeVector3d::kXAxis) {}

  bool worldDraw(KyGiWorldDraw* draw) override;
  Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const override;

 private:
  bool startsAtBase() const override { return false; }
};
