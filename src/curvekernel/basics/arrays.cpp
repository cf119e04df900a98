/*
 * Sorts and searches lists of numbers within a tolerance, and writes points as binary records. The
 * searches sort first, so indices from before a call may no longer fit; insertion builds on the
 * interval search.
 */
#include "curvekernel/basics/arrays.h"

QvBaseDoubleArray::QvBaseDoubleArray(int size, int* status) {
  setCount(size);
  qvBaseReport(status, kQvOk);
}

void QvBaseDoubleArray::sort() {
  // Unlike the quicker sort this one stays within the array when an entry is no number.
  if (!std::is_sorted(begin(), end())) std::stable_sort(begin(), end());
}

bool QvBaseDoubleArray::contains(double value, double tol) const {
  return std::any_of(begin(), end(), [=](double entry) { return QvT::IsEqual(entry, value, tol); });
}

int QvBaseDoubleArray::bisect(double value, int lo, int hi) {
  sort();
  if (hi <= lo) return lo;
  // Starting behind `lo` keeps the result from falling below it. In {1, 3, 3, 7} from 0 to 4, the
  // value 3 gives 2.
  return static_cast<int>(std::upper_bound(begin() + lo + 1, begin() + hi, value) - begin()) - 1;
}

bool QvBaseDoubleArray::findInterval(double value, double tol, int* index) {
  sort();
  const auto above = std::partition_point(begin(), end(), [=](double entry) { return entry - tol <= value; });
  *index = static_cast<int>(above - begin()) - 1;
  return *index >= 0 && QvT::IsEqual(entries_[*index], value, tol);
}

int QvBaseDoubleArray::insertSorted(double value, double tol, int* index) {
  int place;
  // The place found is -1 or an entry below the value, so one further on keeps the order.
  if (!findInterval(value, tol, &place)) insertAt(value, ++place);
  if (index) *index = place;
  return kQvOk;
}

QvBasePointArray::QvBasePointArray(int count, int* status) {
  setCount(count);
  qvBaseReport(status, kQvOk);
}

int QvBasePointArray::writeBinary(unsigned char** cursor) const {
  qvBaseWrite<int32_t>(count(), cursor);
  for (const KyGePoint3d& p : entries_) qvBaseWritePoint(p, cursor);
  return kQvOk;
}
