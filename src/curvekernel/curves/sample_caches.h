#pragma once

#include "curvekernel/basics/arrays.h"
#include "geometry/basics/array.h"

class QvBaseCurve;

// Takes the samples of a curve. Any answer but `kQvOk` ends the sampling.
class QvBaseGeoCacheObject : public QvBaseGeoObject {
 public:
  // Adds the point at which the ray leaves the square from -32768 to 32767.
  virtual int addRayEnd(const KyGePoint3d& base, const KyGeVector3d& direction);
  virtual int addPoint(const KyGePoint3d&, double /*param*/) { return kQvFailed; }
  virtual int addPointOnly(const KyGePoint3d& p) { return addPoint(p, 0); }
  // Whether there are points already. A curve then leaves its start out: it is the end of the curve before.
  virtual bool hasPoints() const { return true; }
};

// Appends to the caller's arrays.
class CQvCache : public QvBaseGeoCacheObject {
 public:
  CQvCache(KyArray<KyGePoint3d>* points, KyArray<double>* params) : points_(points), params_(params) {}

  int addPoint(const KyGePoint3d& p, double param) override;
  bool hasPoints() const override { return !points_->isEmpty(); }

 private:
  KyArray<KyGePoint3d>* points_;
  KyArray<double>* params_;
};

// Keeps the points alone.
class QvBasePointsGeoCache : public QvBaseGeoCacheObject {
 public:
  QvBasePointArray points;

  int addPoint(const KyGePoint3d& p, double) override { return points.append(p); }
  bool hasPoints() const override { return !points.isEmpty(); }
};

// Samples a curve into a block of memory, which the caller gives to `free`. A failure frees what `*block`
// was, and leaves null and 0.
int qvBaseSamplePointsToBlock(const QvBaseCurve* curve, double tolerance, int* count, KyGePoint3d** block);
