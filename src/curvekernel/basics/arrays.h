#pragma once

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include "curvekernel/basics/status.h"
#include "geometry/basics/values.h"

// Binary records: values as they lie in memory, one after the other. Writing advances the cursor.
template <class Value>
void qvBaseWrite(const Value& value, unsigned char** cursor) {
  std::memcpy(*cursor, &value, sizeof value);
  *cursor += sizeof value;
}
inline int qvBaseWritePoint(const KyGePoint3d& p, unsigned char** cursor) {
  for (const double coordinate : {p.x, p.y, p.z}) qvBaseWrite(coordinate, cursor);
  return kQvOk;
}
constexpr int qvBasePointBinarySize() { return 3 * sizeof(double); }

// What the kernel's arrays share. Indices are the caller's to keep in range.
template <class Entry>
class QvBaseArray : public QvBaseGeoObject {
 public:
  int count() const { return static_cast<int>(entries_.size()); }
  bool isEmpty() const { return entries_.empty(); }
  Entry& operator[](int index) { return entries_[index]; }
  const Entry& operator[](int index) const { return entries_[index]; }
  auto begin() { return entries_.begin(); }
  auto end() { return entries_.end(); }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

  // Brings the index into the array, which must not be empty, and answers how often the count was taken off.
  int wrapIndex(int& index) const {
    if (index >= 0 && index < count()) return 0;
    const int periods = index / count() - (index % count() < 0);
    index -= periods * count();
    return periods;
  }
  int wrappedIndex(int index) const {
    wrapIndex(index);
    return index;
  }

  int append(Entry entry) {
    entries_.push_back(std::move(entry));
    return kQvOk;
  }
  // Beyond the end the array grows up to the index.
  int insertAt(Entry entry, int index) {
    if (const int status = growAt(index, 1)) return status;
    entries_[index] = std::move(entry);
    return kQvOk;
  }
  // Opens `n` entries before the index, for the caller to fill.
  int growAt(int index, int n) {
    if (index < 0 || n < 0) return kQvFailed;
    const int before = std::max(count(), index);
    setCount(before + n);
    std::rotate(begin() + index, begin() + before, end());
    return kQvOk;
  }
  // Hands the entry to the caller.
  Entry removeAt(int index) {
    Entry entry = std::move(entries_[index]);
    entries_.erase(begin() + index);
    return entry;
  }
  // The new count. With `n` as large as the count all entries go, wherever it starts.
  int removeRange(int start, int n) {
    if (n >= count()) start = 0;
    entries_.erase(begin() + start, begin() + start + std::min(n, count() - start));
    return count();
  }
  int reverse() {
    std::reverse(begin(), end());
    return kQvOk;
  }
  void setCount(int n) { entries_.resize(std::max(n, 0)); }
  void removeAll() { entries_.clear(); }
  void freeStorage() { entries_ = std::vector<Entry>(); }
  int freeExtra() {
    entries_.shrink_to_fit();
    return kQvOk;
  }

 protected:
  // Removes `n` entries. When these run past the last entry, it goes on with the first.
  void removeWrapping(int start, int n) {
    if (isEmpty()) return;
    wrapIndex(start);
    const int atEnd = std::min(n, count() - start);
    removeRange(start, atEnd);
    removeRange(0, n - atEnd);
  }

  std::vector<Entry> entries_;
};

// Numbers, mostly parameters of a curve.
class QvBaseDoubleArray : public QvBaseArray<double> {
 public:
  QvBaseDoubleArray() = default;
  QvBaseDoubleArray(std::initializer_list<double> values) { entries_ = values; }
  // Makes `size` zeros.
  QvBaseDoubleArray(int size, int* status);
  QvBaseDoubleArray(const QvBaseDoubleArray& other, int* status) : QvBaseDoubleArray(other) {
    qvBaseReport(status, kQvOk);
  }

  void sort();
  bool contains(double value, double tol) const;

  // The operations below sort the array first.

  // The last index from `lo` on and below `hi` whose entry is not above the value; `lo` when there is none.
  int bisect(double value, int lo, int hi);
  // Whether the last entry that is not above value + tol is within `tol` of the value. `index` becomes that
  // entry's, or -1.
  bool findInterval(double value, double tol, int* index);
  // Inserts nothing when an entry is within `tol`. `index` is where the value is afterwards.
  int insertSorted(double value, double tol, int* index = nullptr);
};

class QvBasePointArray : public QvBaseArray<KyGePoint3d> {
 public:
  QvBasePointArray() = default;
  QvBasePointArray(std::initializer_list<KyGePoint3d> points) { entries_ = points; }
  // Makes `count` points at the origin.
  QvBasePointArray(int count, int* status);
  QvBasePointArray(const QvBasePointArray& other, int* status) : QvBasePointArray(other) {
    qvBaseReport(status, kQvOk);
  }

  int writeBinary(unsigned char** cursor) const;
  int binarySize() const { return 4 + count() * qvBasePointBinarySize(); }
};

// Owns its objects. An entry may be null.
template <class Object = QvBaseGeoObject>
class QvBaseGeoObjectArray : public QvBaseArray<std::unique_ptr<Object>> {
 public:
  QvBaseGeoObjectArray() = default;
  explicit QvBaseGeoObjectArray(int capacity) { this->entries_.reserve(std::max(capacity, 0)); }

  // Null outside the array.
  Object* at(int index) const { return index >= 0 && index < this->count() ? (*this)[index].get() : nullptr; }
  // Deletes an object, and leaves a null in its place.
  void deleteAt(int index) {
    if (at(index)) (*this)[index].reset();
  }
  // Takes the objects over and leaves nulls in `from`.
  int appendRange(QvBaseGeoObjectArray& from, int start, int n) {
    for (int i = start; i < start + n; ++i) this->append(std::move(from[i]));
    return kQvOk;
  }
};
