#pragma once

#include "curvekernel/basics/transform.h"

// Square systems of equations as spline fitting makes them. They need no exchange of rows and get none.

// A table of zeros.
class QvBase2DDoubleArray : public QvBaseGeoMatrix {
 public:
  QvBase2DDoubleArray(int rows, int columns, int* status = nullptr) : QvBaseGeoMatrix(rows, columns, 0) {
    qvBaseReport(status, kQvOk);
  }
};

// Fill the entries, factorize once, then solve any number of right-hand sides in place.
class QvSxSqXz : public QvBaseGeoObject {
 public:
  virtual int size() const = 0;
  virtual double& entry(int row, int column) = 0;
  // Fails at a pivot within 1e-9 of zero.
  virtual int factorize() = 0;
  virtual int solvePoints(QvBasePointArray& points) const = 0;
  virtual int solveValues(QvBaseDoubleArray& values) const = 0;

 protected:
  bool isFactored_ = false;
};

// A system with entries only up to `halfWidth` columns from the diagonal. What is written outside that band
// is lost.
class QvDzSz : public QvSxSqXz {
 public:
  QvDzSz(int size, int halfWidth, int* status = nullptr);

  int size() const override { return band_.rows(); }
  double& entry(int row, int column) override;
  int factorize() override;
  int solvePoints(QvBasePointArray& points) const override { return solvePointsAt(points, 0); }
  int solvePointsAt(QvBasePointArray& points, int offset) const;
  int solveValues(QvBaseDoubleArray& values) const override;

 private:
  friend class QvCsSz;

  double& at(int row, int column) { return band_[row][column - row + halfWidth_]; }
  double at(int row, int column) const { return band_[row][column - row + halfWidth_]; }
  int firstInBand(int index) const { return std::max(0, index - halfWidth_); }
  int lastInBand(int index) const { return std::min(size() - 1, index + halfWidth_); }
  // Solve the system of the lower factor, and that of the upper one.
  template <class Values>
  void substituteForward(Values values) const;
  template <class Values>
  void substituteBackward(Values values) const;

  int halfWidth_;
  QvBase2DDoubleArray band_;
  double scratch_ = 0;
};

// A system with all entries. Indices are taken modulo the size.
class QvQbSqSz : public QvDzSz {
 public:
  explicit QvQbSqSz(int size, int* status = nullptr) : QvDzSz(size, size, status) {}

  double& entry(int row, int column) override;
};

// A band, and `borderSize` full rows and columns after it. The equations of a closed curve are so: their
// band runs round the corner.
//
//      x x . . . | x
//      x x x . . | .        x   entries of the band, and of the border
//      . x x x . | .        .   zeros
//      . . x x x | .
//      . . . x x | x
//      ----------+--
//      x . . . x | x
//
// The band must outlive this system. Indices are taken modulo the size.
class QvCsSz : public QvSxSqXz {
 public:
  QvCsSz(QvDzSz* inner, int borderSize, int* status = nullptr);

  int size() const override { return inner_->size() + corner_.size(); }
  double& entry(int row, int column) override;
  int factorize() override;
  int solvePoints(QvBasePointArray& points) const override;
  int solveValues(QvBaseDoubleArray& values) const override;

 private:
  template <class Value>
  int solve(QvBaseArray<Value>& values) const;

  QvDzSz* inner_;
  // The columns on the right are kept as rows too.
  QvBase2DDoubleArray bottom_, right_;
  QvQbSqSz corner_;
};
