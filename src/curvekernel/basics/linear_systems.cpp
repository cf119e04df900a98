/*
 * Solves systems by splitting the matrix in place into a lower and an upper triangular factor,
 * then substituting forwards and backwards through them. A bordered system uses the factors of its
 * band and reduces the border to a small full system. The solving methods do not factorize, so
 * `factorize` must have succeeded before. From then on `entry` refers to the factors and no longer
 * to the original matrix.
 */
#include "curvekernel/basics/linear_systems.h"

namespace {

void subtractShare(double& value, double other, double share) { value -= other * share; }
void subtractShare(KyGePoint3d& value, const KyGePoint3d& other, double share) {
  value -= other.asVector() * share;
}

// The remainder keeps the sign of `index`, hence the added `size`: -1 with size 5 becomes 4.
int wrapped(int index, int size) { return (index % size + size) % size; }

}  // namespace

// `halfWidth_` must be initialized before `band_`, whose width depends on it. The diagonal lies in
// column `halfWidth_` of the table.
QvDzSz::QvDzSz(int size, int halfWidth, int* status)
    : halfWidth_(std::max(0, std::min(halfWidth, size - 1))), band_(size, 2 * halfWidth_ + 1, status) {}

double& QvDzSz::entry(int row, int column) {
  const bool isStored = row >= 0 && row < size() && column >= firstInBand(row) && column <= lastInBand(row);
  // The assignment belongs to the scratch number alone, so an entry outside the band reads as 0
  // whatever was written there before.
  return isStored ? at(row, column) : scratch_ = 0;
}

// Doolittle's: the lower factor has ones on its diagonal, and takes the place of what it eliminates.
int QvDzSz::factorize() {
  for (int i = 0; i < size() && !isFactored_; ++i) {
    for (int k = firstInBand(i); k < i; ++k) {
      // The rows {2, 1} and {4, 5} give share 2 and leave 5 - 2 * 1 = 3 as the second pivot.
      const double share = at(i, k) /= at(k, k);
      for (int j = k + 1; j <= lastInBand(k); ++j) at(i, j) -= at(k, j) * share;
    }
    if (!(std::abs(at(i, i)) > QvBase::kTiny)) return kQvFailed;
  }
  isFactored_ = true;
  return kQvOk;
}

template <class Values>
void QvDzSz::substituteForward(Values values) const {
  for (int i = 0; i < size(); ++i) {
    for (int j = firstInBand(i); j < i; ++j) subtractShare(values[i], values[j], at(i, j));
  }
}

template <class Values>
void QvDzSz::substituteBackward(Values values) const {
  // Each unknown needs those after it. With the factors of {2, 1} and {4, 5}, the right side 4, 14
  // arrives as 4, 6 and gives 6 / 3 = 2, then (4 - 1 * 2) / 2 = 1.
  for (int i = size() - 1; i >= 0; --i) {
    for (int j = i + 1; j <= lastInBand(i); ++j) subtractShare(values[i], values[j], at(i, j));
    values[i] /= at(i, i);
  }
}

int QvDzSz::solvePointsAt(QvBasePointArray& points, int offset) const {
  if (offset < 0 || points.count() - offset < size()) return kQvBadArgument;
  substituteForward(points.begin() + offset);
  substituteBackward(points.begin() + offset);
  return kQvOk;
}

int QvDzSz::solveValues(QvBaseDoubleArray& values) const {
  if (values.count() < size()) return kQvBadArgument;
  substituteForward(values.begin());
  substituteBackward(values.begin());
  return kQvOk;
}

double& QvQbSqSz::entry(int row, int column) {
  return QvDzSz::entry(wrapped(row, size()), wrapped(column, size()));
}

QvCsSz::QvCsSz(QvDzSz* inner, int borderSize, int* status)
    : inner_(inner),
      bottom_(borderSize, inner->size()),
      right_(borderSize, inner->size()),
      corner_(borderSize, status) {}

double& QvCsSz::entry(int row, int column) {
  const int n = inner_->size(), i = wrapped(row, size()), j = wrapped(column, size());
  if (i >= n) return j >= n ? corner_.entry(i - n, j - n) : bottom_[i - n][j];
  return j >= n ? right_[j - n][i] : inner_->entry(i, j);
}

int QvCsSz::factorize() {
  if (isFactored_) return kQvOk;
  if (const int status = inner_->factorize()) return status;
  const int n = inner_->size(), border = corner_.size();
  // The right columns are solved with the lower factor of the band, the bottom rows with the upper
  // one.
  for (int k = 0; k < border; ++k) {
    inner_->substituteForward(right_[k]);
    double* row = bottom_[k];
    for (int i = 0; i < n; ++i) {
      for (int j = inner_->firstInBand(i); j < i; ++j) row[i] -= row[j] * inner_->at(j, i);
      row[i] /= inner_->at(i, i);
    }
  }
  // The band's part is taken off the corner: band 2, right 4, bottom 6 and corner 20 give bottom 6
  // / 2 = 3 and corner 20 - 3 * 4 = 8.
  for (int row = 0; row < border; ++row) {
    for (int column = 0; column < border; ++column) {
      for (int i = 0; i < n; ++i) corner_.at(row, column) -= bottom_[row][i] * right_[column][i];
    }
  }
  const int status = corner_.factorize();
  isFactored_ = !status;
  return status;
}

template <class Value>
int QvCsSz::solve(QvBaseArray<Value>& values) const {
  if (values.count() < size()) return kQvBadArgument;
  const int n = inner_->size();
  inner_->substituteForward(values.begin());
  for (int k = 0; k < corner_.size(); ++k) {
    for (int i = 0; i < n; ++i) subtractShare(values[n + k], values[i], bottom_[k][i]);
  }
  // The unknowns of the border come first, since those of the band depend on them.
  corner_.substituteForward(values.begin() + n);
  corner_.substituteBackward(values.begin() + n);
  for (int k = 0; k < corner_.size(); ++k) {
    for (int i = 0; i < n; ++i) subtractShare(values[i], values[n + k], right_[k][i]);
  }
  inner_->substituteBackward(values.begin());
  return kQvOk;
}

int QvCsSz::solvePoints(QvBasePointArray& points) const { return solve(points); }

int QvCsSz::solveValues(QvBaseDoubleArray& values) const { return solve(values); }
