#pragma once

#include <memory>
#include <vector>

#include "geometry/basics/bound_block.h"
#include "geometry/kernel/kernel_curve.h"

// A curve in the plane, as entities, hatches and dimensions use it. Its geometry lies in a kernel curve that
// is part of it, so lines and arcs are made, copied and asked without taking memory.
//
// `ok`, when given, tells whether there is an answer; without one a query gives 0 or the origin. Queries that
// take a tolerance and don't say what for ignore it: the kernel has its own.
class KyGeCurve2d {
 public:
  virtual ~KyGeCurve2d() = default;
  virtual std::unique_ptr<KyGeCurve2d> clone() const = 0;
  virtual std::unique_ptr<KgeCurve> cloneImpObject() const = 0;
  // The kernel curve, which belongs to this one.
  virtual const KgeCurve& kernelCurve() const = 0;

  virtual KyGeCurve2d& transformBy(const KyGeMatrix2d& matrix) = 0;
  // The box of the curve; all 0 for lines and rays.
  virtual KyGeBoundBlock2d orthoBoundBlock() const { return {}; }

  KyGePoint2d evalPoint(double param, bool* ok = nullptr) const;
  KyGeVector2d getFirstDeriv(double param, bool* ok = nullptr) const;
  // The parameter of a point; that of its projection when it isn't on the curve.
  double paramOf(const KyGePoint2d& point, const KyGeTol& tol = KyGeContext::gTol, bool* ok = nullptr) const;
  KyGePoint2d closestPointTo(const KyGePoint2d& point, const KyGeTol& tol = KyGeContext::gTol,
                             bool* ok = nullptr) const;
  // Whether a point is nearer to the curve than `equalPoint`.
  bool isOn(const KyGePoint2d& point, const KyGeTol& tol = KyGeContext::gTol) const;

  // The parameter after a length along the curve. Segments and circular arcs count from parameter 0, all
  // others from the start of their interval.
  double paramOfDis(double distance, bool* ok = nullptr) const;
  // The length along the curve from the start of its interval.
  double distanceOfParam(double param, bool* ok = nullptr) const;
  // The length along the curve from the start of its interval to the curve point nearest to `point`, not the
  // distance between the two. Lines and rays have none.
  double distanceTo(const KyGePoint2d& point, const KyGeTol& tol = KyGeContext::gTol,
                    bool* ok = nullptr) const;

  // Lines and rays have no ends: they leave `interval` as it is.
  void getInterval(KyGeInterval& interval) const { kernelCurve().writeInterval(interval); }
  // False, with the origin, for lines and rays.
  bool hasStartPoint(KyGePoint2d& point) const;
  bool hasEndPoint(KyGePoint2d& point) const;

  // The area between a piece of the curve and its chord. False where it can't be told.
  bool area(double from, double to, double& area, const KyGeTol& tol = KyGeContext::gTol) const;

  // Append points, both ends included, whose chords deviate by at most `approximation`.
  void getSamplePoints(double approximation, KyArray<KyGePoint2d>& points, KyArray<double>& params) const;
  void getSamplePoints(double approximation, std::vector<KyGePoint2d>& points) const;
  void getSamplePoints(double from, double to, double approximation, KyArray<KyGePoint2d>& points,
                       KyArray<double>* params = nullptr) const;

 protected:
  KyGeCurve2d() = default;
  KyGeCurve2d(const KyGeCurve2d&) = default;
  KyGeCurve2d& operator=(const KyGeCurve2d&) = default;
};

// The part that is the same for every public curve `Curve` with a kernel curve of type `Kernel`.
template <class Curve, class Kernel>
class KyGeCurve2dOver : public KyGeCurve2d {
 public:
  std::unique_ptr<KyGeCurve2d> clone() const override {
    return std::make_unique<Curve>(static_cast<const Curve&>(*this));
  }
  std::unique_ptr<KgeCurve> cloneImpObject() const override { return std::make_unique<Kernel>(kernel_); }
  const Kernel& kernelCurve() const override { return kernel_; }
  KyGeCurve2d& transformBy(const KyGeMatrix2d& matrix) override {
    kernel_.transformBy(matrix);
    return *this;
  }

 protected:
  KyGeCurve2dOver() = default;
  explicit KyGeCurve2dOver(Kernel kernel) : kernel_(std::move(kernel)) {}

  KyGeBoundBlock2d kernelBox() const {
    const KgeBox2d box = kernel_.boundBlock();
    return KyGeBoundBlock2d().set(box.min, box.max);
  }

  Kernel kernel_;
};
