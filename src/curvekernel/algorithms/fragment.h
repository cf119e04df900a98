#pragma once

#include "curvekernel/algorithms/loop_walk.h"
#include "curvekernel/curves/visitor.h"

// Takes curves, path by path, for the search of the areas that they bound.
class QvBaseExGeoBool : public QvBaseGeoObject {
 public:
  // In place of one that wasn't flushed. The flags are only carried.
  virtual int beginPath(uint32_t isClosedInput, uint32_t isLoopClosed, uint64_t tag) = 0;
  // It should go on where the last one ended. `kQvBadArgument` without a path or a curve.
  virtual int addCurve(QvCurvePtr curve, uint64_t tag);
  int flushPath();

  // After all paths: these two, once and in this order.
  virtual int fragment(int mode) = 0;
  virtual int buildLoops() = 0;

 protected:
  QvBaseExGeoBool(double tolerance, QvBaseCurveVisitor* sink) : tolerance_(tolerance), sink_(sink) {}

  virtual bool trimOnEmit() const { return true; }
  virtual int beginSinkLoop() { return sink_->beginLoop(1); }
  virtual int intersectAll(int mode) = 0;

  QvBaseExGeoPathArray paths_;
  std::unique_ptr<QvBaseExGeoBoolPath> current_;
  double tolerance_;
  QvBaseCurveVisitor* sink_;
};

// Cuts the curves wherever they meet, and hands every area between them to the sink, with its holes. Each
// curve comes with its tag; straight ones come as construction lines. Points nearer than the tolerance are
// one. It seeds `qvRandom`, and repeats its results as long as nobody else draws from that.
class QvBaseExGeoFragment : public QvBaseExGeoBool {
 public:
  QvBaseExGeoFragment(double tolerance, QvBaseCurveVisitor* sink);

  int beginPath(uint32_t isClosedInput, uint32_t isLoopClosed, uint64_t tag) override;
  int fragment(int mode) override;
  int buildLoops() override;

 private:
  int intersectAll(int mode) override;
  int emitRegions(std::vector<QvBaseExGeoPathArray>& regions);
  int emitLoop(QvBaseExGeoBoolPath& loop);
};
