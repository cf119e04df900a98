#pragma once

#include "entities/curves/unbounded_line.h"

// Runs from its base point along its direction without end.
class KyDbRay : public QvUnboundedLine {
 public:
  KY_RUNTIME_CLASS(KyDbRay)
  KyDbRay() : QvUnboundedLine({}) {}

  bool worldDraw(KyGiWorldDraw* draw) override;
  Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const override;

 private:
  bool startsAtBase() const override { return true; }
};
