/*
 * Collects the curves that an operation appends and deletes them when it goes out of scope, so
 * references from at() must not outlive it.
 */
#pragma once

#include "entities/curves/curve.h"

// The curves that an operation made, and their end.
struct MadeCurves {
  QvNewEntities curves;

  MadeCurves() = default;
  MadeCurves(const MadeCurves&) = delete;
  MadeCurves& operator=(const MadeCurves&) = delete;
  ~MadeCurves() {
    for (int32_t i = 0; i < curves.length(); ++i) delete &at(i);
  }

  template <class Curve = KyDbCurve>
  const Curve& at(int32_t index) const {
    // The cast is unchecked, so the caller must name the type the curve really has.
    return *static_cast<Curve*>(static_cast<KyDbCurve*>(curves[index]));
  }
};
