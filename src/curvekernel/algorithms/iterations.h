#pragma once

#include "curvekernel/curves/base_curve.h"

// Searches that start from a given parameter. Each step takes a curve for the point, line or circle that it
// resembles there, and solves the question for that.

// What a curve resembles next to one of its points.
struct QvLocalElement {
  KyGePoint3d point;
  KyGeVector3d tangent;
  double speed = 0;
  // Positive in a left turn, 0 for a point, infinite for a line, which has no center.
  double radius = 0;
  KyGePoint3d center;

  bool isPoint() const { return radius == 0; }
  bool isLine() const { return radius == QvBase::kInfinite; }
  // The steps of the parameter to the foot of a point on the line, and to a direction from the center.
  double stepTo(const KyGePoint3d& target) const { return tangent.dotProduct(target - point) / speed; }
  double turnTo(const KyGeVector3d& direction) const;
};
// The element of a curve at a parameter.
int localElement(const QvBaseCurve& curve, double t, QvLocalElement* element);

// What the searches along one curve have in common.
class QvBaseCurveCompute {
 public:
  virtual ~QvBaseCurveCompute() = default;

 protected:
  virtual int stepLine() { return kQvNothing; }
  virtual int stepCircle() { return kQvNothing; }
  virtual bool isConverged() { return false; }
};

// Moves along a curve to the foot of a point.
class QvBaseCurveComputePushBack : public QvBaseCurveCompute {
 public:
  QvBaseCurveComputePushBack(const QvBaseCurve* curve, const KyGePoint3d& target, double tolSq)
      : curve_(curve), target_(target), tolSq_(tolSq) {}

  // `kQvNothing` when it ends outside the curve.
  int run(double seed);

  double t = 0, distSq = 0;
  KyGePoint3d point;
  // No step could be taken.
  bool done = false;

 protected:
  int stepLine() override;
  int stepCircle() override;
  bool isConverged() override;

  const QvBaseCurve* curve_;
  KyGePoint3d target_;
  double tolSq_, step_ = 0;
  QvLocalElement element_;
};

// Moves along a curve to the foot of a point, seen from above.
class QvBaseCurveComputeXYPushBack : public QvBaseCurveComputePushBack {
 public:
  using QvBaseCurveComputePushBack::QvBaseCurveComputePushBack;

 protected:
  int stepLine() override;
  bool isConverged() override;
};

// Moves along two curves at once. Index 0 is the first curve, with the parameter `s`.
class QvBase2dCurveCompute {
 public:
  QvBase2dCurveCompute(const QvBaseCurve* a, const QvBaseCurve* b, double tol)
      : curves_{a, b}, tolSq_(tol * tol) {}
  virtual ~QvBase2dCurveCompute() = default;

  // `kQvNothing` when it ends outside a curve.
  int run(double s0, double t0);
  // Whether the curves run alike at `s` and `t`.
  bool isCoincident();

  double s = 0, t = 0, distSq = QvBase::kInfinite;
  KyGePoint3d points[2];
  // No step could be taken.
  bool done = false;

 protected:
  virtual int stepPointLine(int /*point*/, int /*line*/) { return kQvNothing; }
  virtual int stepPointCircle(int /*point*/, int /*circle*/) { return kQvNothing; }
  virtual int stepLineLine() { return kQvNothing; }
  virtual int stepLineCircle(int /*line*/, int /*circle*/) { return kQvNothing; }
  virtual int stepCircleCircle() { return kQvNothing; }
  virtual bool isConverged() { return false; }

  const QvBaseCurve* curves_[2];
  double tolSq_, steps_[2] = {};
  QvLocalElement elements_[2];

 private:
  int takeElements();
  int chooseStep();
};

// Moves to where two curves meet or come nearest.
class QvBase2dCurveComputeDist : public QvBase2dCurveCompute {
 public:
  using QvBase2dCurveCompute::QvBase2dCurveCompute;

 protected:
  int stepPointLine(int point, int line) override;
  int stepPointCircle(int point, int circle) override;
  int stepLineLine() override;
  int stepLineCircle(int line, int circle) override;
  int stepCircleCircle() override;
  bool isConverged() override;

 private:
  int turnBothTo(const KyGeVector3d& directionA, const KyGeVector3d& directionB);
};

// Moves to where two curves meet or come nearest, seen from above.
class QvBase2dCurveComputeXYDist : public QvBase2dCurveComputeDist {
 public:
  using QvBase2dCurveComputeDist::QvBase2dCurveComputeDist;

 protected:
  bool isConverged() override;
};
