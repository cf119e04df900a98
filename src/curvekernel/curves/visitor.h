#pragma once

#include <cstdint>

#include "curvekernel/curves/base_curve.h"

class QvBaseEllip;
class QvBaseEllipArc;
class QvBaseNurbsCurve;

// Is shown curves by their kind, or is handed regions. Fails at whatever it doesn't override.
class QvBaseCurveVisitor : public QvBaseGeoObject {
 public:
  // Called by `acceptGeneral`.
  virtual int visitCurve(const QvBaseCurve&) { return kQvFailed; }
  virtual int visitFreeCurve(const QvBaseNurbsCurve&) { return kQvFailed; }

  // Called by `acceptStore`. What is shown may be a copy that ends with the call.
  virtual int visitSegment(const QvBaseGeoLine&) { return kQvFailed; }
  virtual int visitUnboundedLine(const QvBaseGeoLine&) { return kQvFailed; }
  virtual int visitArc(const QvBaseEllipArc&) { return kQvFailed; }
  virtual int visitEllipse(const QvBaseEllip&) { return kQvFailed; }
  virtual int visitNurbs(const QvBaseNurbsCurve&) { return kQvFailed; }

  // Called by `QvBaseExGeoFragment`: for each region with the outer loop, counter-clockwise, then with its
  // holes. Any answer but `kQvOk` ends that.
  virtual int beginRegion() { return kQvFailed; }
  virtual int beginLoop(int /*kind*/) { return kQvFailed; }
  virtual int addCurve(QvCurvePtr, uint64_t /*tag*/) { return kQvFailed; }
  virtual int endLoop() { return kQvFailed; }
  virtual int endRegion(uint64_t /*code*/, bool /*isComplete*/, int /*option*/) { return kQvFailed; }
};
using QvBaseGeoStorageObject = QvBaseCurveVisitor;
