#pragma once

#include "curvekernel/basics/arrays.h"

class QvBaseCurve;

// A function of one number between two bounds.
class QvBaseInterval : public QvBaseGeoObject {
 public:
  double lower = 0, upper = 0;
  // For `findRoot`: the value that it accepts, the value or step at which it stops, and its number of steps.
  double tolerance = 1e-9, epsilon = 1e-15;
  int maxIterations = 20;

  virtual std::unique_ptr<QvBaseInterval> clone() const = 0;
  virtual double period() const { return 0; }
  virtual int evalWithDeriv(double /*t*/, double* /*value*/, double* /*deriv*/) const { return kQvFailed; }
  virtual int eval(double /*t*/, double* /*value*/) const { return kQvFailed; }

  // Searches a zero of the function by Newton's method, within the bounds. `t` is where the search ended,
  // also with `kQvNothing`.
  int findRoot(double seed, double* t) const;

 protected:
  QvBaseInterval() = default;
  QvBaseInterval(double lower, double upper) : lower(lower), upper(upper) {}
};

// One over the value of a function. Fails where that is within 1e-9 of zero.
int reciprocalAt(const QvBaseInterval& function, double t, double* value);

// The straight line through two values, also beyond them.
class QvXxHs : public QvBaseInterval {
 public:
  QvXxHs(double lower, double upper, double valueAtLower, double valueAtUpper)
      : QvBaseInterval(lower, upper), valueAtLower_(valueAtLower), valueAtUpper_(valueAtUpper) {}

  std::unique_ptr<QvBaseInterval> clone() const override { return std::make_unique<QvXxHs>(*this); }
  int evalWithDeriv(double t, double* value, double* deriv) const override;
  int eval(double t, double* value) const override;

 private:
  double valueAtLower_, valueAtUpper_;
};

// A smooth function through given values with given slopes. It rises or falls all the way, as they do.
class QvBaseRationalInterval : public QvBaseInterval {
 public:
  // `kQvBadArgument` unless `t` rises, `f` rises or falls throughout, and every slope agrees.
  QvBaseRationalInterval(const QvBaseDoubleArray& t, const QvBaseDoubleArray& f, const QvBaseDoubleArray& df,
                         int* status);

  std::unique_ptr<QvBaseInterval> clone() const override {
    return std::make_unique<QvBaseRationalInterval>(*this);
  }
  // Beyond the bounds the function goes on.
  int evalWithDeriv(double t, double* value, double* deriv) const override;
  // Beyond a bound the value is that at the bound.
  int eval(double t, double* value) const override;

 private:
  // Between two nodes the function is the quotient of two straight lines.
  struct Node {
    double t, weighted, weight;
  };
  std::vector<Node> nodes_;
};

// A function over the range of a curve, which must outlive it.
template <class Function>
class QvCurveFunction : public QvBaseInterval {
 public:
  std::unique_ptr<QvBaseInterval> clone() const override {
    return std::make_unique<Function>(static_cast<const Function&>(*this));
  }

 protected:
  template <class Curve>
  explicit QvCurveFunction(const Curve* curve)
      : QvBaseInterval(curve->startParam(), curve->endParam()), curve_(curve) {}

  const QvBaseCurve* curve_;
};

// The speed of a curve: its integral is the length.
class QvBaseIntervalCurve : public QvCurveFunction<QvBaseIntervalCurve> {
 public:
  explicit QvBaseIntervalCurve(const QvBaseCurve* curve);
  int eval(double t, double* value) const override;
};

// The rate at which a curve sweeps area, seen from the origin. Its integral is twice that area.
class QvJf : public QvCurveFunction<QvJf> {
 public:
  QvJf(const QvBaseCurve* curve, const KyGeVector3d& normal);
  int eval(double t, double* value) const override;

 private:
  KyGeVector3d normal_;
};

// Zero where the tangent of a curve runs through a point, seen from above.
class QvJdDQx : public QvCurveFunction<QvJdDQx> {
 public:
  QvJdDQx(const QvBaseCurve* curve, const KyGePoint3d& point);
  double period() const override;
  int evalWithDeriv(double t, double* value, double* deriv) const override;

 private:
  KyGePoint3d point_;
};

// Zero where a curve reaches farthest in a direction or against it.
class QvYtxKzYs : public QvCurveFunction<QvYtxKzYs> {
 public:
  QvYtxKzYs(const QvBaseCurve* curve, const KyGeVector3d& direction);
  double period() const override;
  int evalWithDeriv(double t, double* value, double* deriv) const override;

 private:
  KyGeVector3d direction_;
};
