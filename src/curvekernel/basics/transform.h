#pragma once

#include "curvekernel/basics/arrays.h"
#include "curvekernel/basics/vectors.h"

// The cofactor of an entry in a matrix with three rows of three.
double qvBaseCofactor3(const double m[9], int row, int column);
// Inverts a matrix with three rows of three. `kQvSingular`, with nothing written, when the determinant is
// below 1e-9.
int qvBaseInvert3(const double m[9], double out[9]);

// Any mapping of points. What goes in and what comes out may be the same variable.
class QvBaseGeoTransform : public QvBaseGeoObject {
 public:
  virtual bool isAffine() const { return false; }
  virtual int transformPoint(const KyGePoint3d& in, KyGePoint3d& out) const = 0;
  virtual int transformVector(const KyGeVector3d&, KyGeVector3d&) const { return kQvFailed; }
  virtual int transformPoints(QvBasePointArray& points) const { return transformPoints(points, points); }
  // `out` must hold as many points already.
  virtual int transformPoints(const QvBasePointArray& in, QvBasePointArray& out) const;
};

// The point or vector after the transform; as it is when that is null.
inline KyGePoint3d qvBaseTransformed(const QvBaseGeoTransform* transform, KyGePoint3d p) {
  if (transform) transform->transformPoint(p, p);
  return p;
}
inline KyGeVector3d qvBaseTransformed(const QvBaseGeoTransform* transform, KyGeVector3d v) {
  if (transform) transform->transformVector(v, v);
  return v;
}

// A matrix of three by three and a translation.
class QvBaseGeoAffine : public QvBaseGeoTransform {
 public:
  QvBaseGeoAffine() = default;
  // The transform to the world from the plane with this normal. Up to a tilt of 0.18 degrees it keeps the
  // world's X and Y.
  explicit QvBaseGeoAffine(const QvBaseGeoVector& normal);
  // The transform from a frame to the world. Without a Z axis it is the cross product of the others.
  QvBaseGeoAffine(const KyGePoint3d& origin, const KyGeVector3d& xAxis, const KyGeVector3d& yAxis,
                  const KyGeVector3d* zAxis = nullptr, bool normalize = true);
  // A transform of the plane, which leaves z alone.
  explicit QvBaseGeoAffine(const KyGeMatrix2d& m);

  void set(double m00, double m01, double m02, double m10, double m11, double m12, double m20, double m21,
           double m22, double tx, double ty, double tz);
  // `kQvSingular` leaves this one as it is.
  int setToInverse(const QvBaseGeoAffine& other);
  void inverseTransformPoint(const KyGePoint3d& in, KyGePoint3d& out) const;

  bool isAffine() const override { return true; }
  int transformPoint(const KyGePoint3d& in, KyGePoint3d& out) const override;
  int transformVector(const KyGeVector3d& in, KyGeVector3d& out) const override;

 private:
  void setAxes(const KyGeVector3d& x, const KyGeVector3d& y, const KyGeVector3d& z);

  double m_[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  KyGeVector3d translation_;
};

// A table of numbers.
class QvBaseGeoMatrix : public QvBaseGeoObject {
 public:
  QvBaseGeoMatrix(int rows, int cols, double fill)
      : rows_(std::max(rows, 0)), cols_(std::max(cols, 0)), entries_(size_t(rows_) * cols_, fill) {}

  int rows() const { return rows_; }
  int cols() const { return cols_; }
  double* operator[](int row) { return entries_.data() + size_t(row) * cols_; }
  const double* operator[](int row) const { return entries_.data() + size_t(row) * cols_; }

 private:
  int rows_, cols_;
  std::vector<double> entries_;
};
