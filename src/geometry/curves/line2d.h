#pragma once

#include "geometry/curves/curve2d.h"
#include "geometry/kernel/kernel_line.h"

// The straight curves. `intersectWith` takes any of them and is false for any other curve; it is also false
// when the directions are parallel within `equalVector` or when either curve ends before the crossing.

// A line without ends.
class KyGeLine2d : public KyGeCurve2dOver<KyGeLine2d, KgeLine> {
 public:
  KyGeLine2d() = default;
  KyGeLine2d(const KyGePoint2d& p1, const KyGePoint2d& p2) : KyGeCurve2dOver(KgeLine(p1, p2)) {}
  // Takes no notice of z.
  KyGeLine2d(const KyGePoint3d& p1, const KyGePoint3d& p2)
      : KyGeLine2d(p1.convertXYPlanar2d(), p2.convertXYPlanar2d()) {}
  KyGeLine2d& set(const KyGePoint2d& p1, const KyGePoint2d& p2) { return *this = KyGeLine2d(p1, p2); }
  KyGeLine2d& set(const KyGePoint3d& p1, const KyGePoint3d& p2) { return *this = KyGeLine2d(p1, p2); }

  // `point` is untouched when the curves are parallel.
  bool intersectWith(const KyGeCurve2d& other, KyGePoint2d& point,
                     const KyGeTol& tol = KyGeContext::gTol) const;
  bool intersectWith(const KyGeCurve2d* other, KyGePoint2d& point,
                     const KyGeTol& tol = KyGeContext::gTol) const {
    return other && intersectWith(*other, point, tol);
  }
  // Opposite directions are parallel too.
  bool isParallelTo(const KyGeCurve2d& other, const KyGeTol& tol = KyGeContext::gTol) const;
  bool isParallelTo(const KyGeCurve2d* other, const KyGeTol& tol = KyGeContext::gTol) const {
    return other && isParallelTo(*other, tol);
  }

  KgeLine* getKgeLine() { return &kernel_; }
  const KgeLine* getKgeLine() const { return &kernel_; }
};

class KyGeLineSeg2d : public KyGeCurve2dOver<KyGeLineSeg2d, KgeLineSeg> {
 public:
  KyGeLineSeg2d() = default;
  KyGeLineSeg2d(const KyGePoint2d& start, const KyGePoint2d& end) : KyGeCurve2dOver(KgeLineSeg(start, end)) {}
  // Takes no notice of z.
  KyGeLineSeg2d(const KyGePoint3d& start, const KyGePoint3d& end)
      : KyGeLineSeg2d(start.convertXYPlanar2d(), end.convertXYPlanar2d()) {}
  KyGeLineSeg2d& set(const KyGePoint2d& start, const KyGePoint2d& end) {
    return *this = KyGeLineSeg2d(start, end);
  }

  KyGePoint2d startPoint() const { return kernel_.startPoint(); }
  KyGePoint2d endPoint() const { return kernel_.endPoint(); }
  KyGePoint2d midPoint() const { return kernel_.pointAtFraction(0.5); }
  KyGeBoundBlock2d orthoBoundBlock() const override;

  // `point` becomes (0, 0) when the segments are parallel.
  bool intersectWith(const KyGeLineSeg2d& other, KyGePoint2d& point,
                     const KyGeTol& tol = KyGeContext::gTol) const;
};

// A ray from its first point. Only intersections take notice of that: all else goes on behind it.
class KyGeRay2d : public KyGeCurve2dOver<KyGeRay2d, KgeRay> {
 public:
  KyGeRay2d() = default;
  KyGeRay2d(const KyGePoint2d& start, const KyGePoint2d& through) : KyGeCurve2dOver(KgeRay(start, through)) {}

  // `point` is untouched when the curves are parallel.
  bool intersectWith(const KyGeCurve2d& other, KyGePoint2d& point,
                     const KyGeTol& tol = KyGeContext::gTol) const;
  bool intersectWith(const KyGeCurve2d* other, KyGePoint2d& point,
                     const KyGeTol& tol = KyGeContext::gTol) const {
    return other && intersectWith(*other, point, tol);
  }
};
