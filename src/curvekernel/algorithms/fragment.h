#pragma once

#include "curvekernel/algorithms/loop_walk.h"
#include "curvekernel/curves/visitor.h"

// The areas that curves bound together, as a hatch around a point needs them. The caller gives curves, path
// by path, and calls `fragment` and `buildLoops`:
//
//  1. Wherever curves meet, they are cut (`fragment`).
//  2. Every piece is walked in both directions, always turning left as far as possible. That gives a loop
//     around each area, and one around all curves that hang together (loop_walk.h).
//  3. A loop that runs counter-clockwise is the outline of an area. One that runs clockwise is a hole in the
//     area around it, which a ray from its edge finds.
//  4. Each area goes to the sink: its outline, then its holes.

// Takes the curves, and knows the order of the steps.
class QvBaseExGeoBool : public QvBaseGeoObject {
 public:
  // Begins a path, in place of one that wasn't flushed. The flags are only carried.
  virtual int beginPath(uint32_t isClosedInput, uint32_t isLoopClosed, uint64_t tag) = 0;
  // Adds a curve to the path, which should go on where the last one ended. `kQvBadArgument` without a path or
  // a curve.
  virtual int addCurve(QvCurvePtr curve, uint64_t tag);
  // Ends the path.
  int flushPath();

  // Called after all paths, each once and in this order.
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

// Hands every area between the curves to the sink, with its holes. Each curve comes with its tag; straight
// ones come as construction lines. Points nearer than the tolerance are one. It seeds `qvRandom`, and repeats
// its results as long as nobody else draws from that.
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
