#pragma once

#include "curvekernel/curves/base_curve.h"

// A chain of curves, which it owns.
class QvBaseGeoPath : public QvBaseGeoObjectArray<QvBaseCurve> {
 public:
  enum Flag : uint8_t {
    kNoCrossings = 1,  // it has no inside
    kFlag2 = 2,
    kIgnored = 4,  // nothing meets it
    kFlag8 = 8,
    kClosed = 16,  // as of the last `update`
    kNotJoined = 32,
  };

  using QvBaseGeoObjectArray::QvBaseGeoObjectArray;

  uint8_t flags() const { return flags_; }
  void setFlag(int bits, bool on) { flags_ = on ? flags_ | bits : flags_ & ~bits; }
  bool isClosed() const { return flags_ & kClosed; }
  bool isFlag1Clear() const { return !(flags_ & kNoCrossings); }
  bool isFlag2Clear() const { return !(flags_ & kFlag2); }
  bool isFlag4Set() const { return flags_ & kIgnored; }
  bool isFlag8Clear() const { return !(flags_ & kFlag8); }
  bool isFlag32Set() const { return flags_ & kNotJoined; }

  int append(QvCurvePtr curve, bool isJoined = true);
  // Takes over all curves of `other`, which is then empty.
  int appendPath(QvBaseGeoObjectArray& other);
  // After filling: takes the two parameters and sees whether the ends are nearer than 1e-6. `kQvNothing` for
  // an empty path.
  int update();

  // The start of the first curve, and the end of the last.
  double startParam() const { return startParam_; }
  double endParam() const { return endParam_; }
  int startPoint(KyGePoint3d* p) const { return isEmpty() ? kQvNothing : entries_.front()->startPoint(p); }
  int endPoint(KyGePoint3d* p) const { return isEmpty() ? kQvNothing : entries_.back()->endPoint(p); }

  // `rayCrossings` and `intersectionParamBounds` of every curve, up to the first failure.
  int countRayCrossings(const QvBaseGeoLine& ray, int* count) const;
  int intersectWith(const QvBaseCurve* other, bool keepZero, double* minPos, double* maxPos, double* maxNeg,
                    double* minNeg) const;
  // Every output may be null. Without a curve the distance is infinite and the index -1.
  void closestCurve(const KyGePoint3d& q, KyGePoint3d* p, double* distance, QvBaseCurve** curve = nullptr,
                    double* param = nullptr, int* index = nullptr) const;

 private:
  uint8_t flags_ = 0;
  double startParam_ = 0, endParam_ = 0;
};

// An area, by the closed paths around it and around its holes.
class QvBaseGeoRegion : public QvBaseGeoObjectArray<QvBaseGeoPath> {
 public:
  enum Place : int { kOutside, kOnBoundary, kInside };
  // The boundary reaches `tol` to either side, and at least 1e-6. Seeds `qvRandom`.
  int pointContainment(const KyGePoint3d& q, double tol, int* where) const;
};
