#pragma once

#include <cstdint>
#include <memory>

#include "geometry/basics/values.h"

// The kernel is what public curves hold and ask. Nothing in it throws or reports; a failure is an answer.

// The kinds of kernel objects. A pair of curves is put in order by these numbers.
enum class KgeType : int32_t {
  line = 3,
  line3d = 4,
  lineSeg = 7,
  circArc = 9,
  circArc3d = 10,
  ellipArc = 13,
  ellipArc3d = 14,
  plane = 15,
  principalPlane = 16,
  ray = 17,
  surface = 19,
  nurbCurve = 20,
  nurbCurve3d = 21,
};

// What the kernel takes for equal, whatever `KyGeContext::gTol` says.
inline constexpr KyGeTol kgeTol{1e-10};

// How far beyond an end of its range a parameter may lie.
inline constexpr double kgeParamTol = 1e-12;

// The parameters from `lower` to `upper`.
constexpr KyGeInterval kgeRange(double lower, double upper) {
  return {upper, lower, kgeParamTol, true, true};
}
// The range of what has no ends: no bound counts, and both read 0.
inline constexpr KyGeInterval kgeNoRange{0, 0, kgeParamTol, false, false};

class KgeObjectBase {
 public:
  virtual ~KgeObjectBase() = default;
  virtual KgeType typeCode() const = 0;
  // Null for the kinds that are copied as values only: lines, rays, planes and the NURBS of the plane.
  virtual std::unique_ptr<KgeObjectBase> copy() const { return nullptr; }

 protected:
  constexpr KgeObjectBase() = default;
  KgeObjectBase(const KgeObjectBase&) = default;
  KgeObjectBase& operator=(const KgeObjectBase&) = default;
};

// Everything lies either in the plane or in space.
class KgeObject2d : public KgeObjectBase {};
class KgeObject3d : public KgeObjectBase {};
