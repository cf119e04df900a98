#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <initializer_list>
#include <limits>
#include <new>
#include <type_traits>

// The storage of every `KyArray`: what one of them hands out, the other takes back. Null when memory runs
// out.
inline void* _QvAlloc_(uint64_t size) { return std::malloc(size); }
inline void* allocNonZero(uint64_t size) { return size > 0 ? _QvAlloc_(size) : nullptr; }
inline void _QvFree_(void* block) { std::free(block); }

// A growable array of plain values. It doubles while it takes less than 64 KB and then grows by 64 KB at a
// time: whoever knows the count calls `setPhysicalLength` first. When memory runs out the array is left empty
// and `std::bad_alloc` is thrown, so that nobody goes on with an array shorter than he asked for.
template <class T>
class KyArray {
  static_assert(std::is_trivially_copyable_v<T>, "elements are moved by byte copies");

 public:
  // `growLength` is the least number of elements a full array grows by.
  explicit KyArray(int32_t growLength = 8) : growLength_(growLength) {}
  KyArray(std::initializer_list<T> values) : KyArray() { assign(values.begin(), int32_t(values.size())); }
  // Keeps the spare room of `other` too.
  KyArray(const KyArray& other) : growLength_(other.growLength_) {
    setPhysicalLength(other.physicalLength_);
    assign(other.data_, other.length_);
  }
  KyArray(KyArray&& other) noexcept : growLength_(other.growLength_) { swap(other); }
  ~KyArray() { _QvFree_(data_); }

  // Keeps its own grow length, and its storage where that is large enough.
  KyArray& operator=(const KyArray& other) {
    if (this != &other) assign(other.data_, other.length_);
    return *this;
  }
  KyArray& operator=(KyArray&& other) noexcept {
    swap(other);
    return *this;
  }

  int32_t length() const { return length_; }
  int32_t physicalLength() const { return physicalLength_; }
  bool isEmpty() const { return length_ == 0; }
  T& operator[](int32_t index) { return data_[index]; }
  const T& operator[](int32_t index) const { return data_[index]; }
  T* begin() { return data_; }
  T* end() { return data_ + length_; }
  const T* begin() const { return data_; }
  const T* end() const { return data_ + length_; }

  // The index of the new element. The value is taken as a copy: it may come from this array.
  int32_t append(T value) {
    if (length_ == physicalLength_) grow(length_, 0);
    data_[length_] = value;
    return length_++;
  }
  // Appends all of another list, whose elements are or become T.
  template <class List>
  void appendAll(const List& values) {
    for (const auto& value : values) append(value);
  }
  KyArray& insertAt(int32_t index, T value) {
    if (length_ == physicalLength_) grow(length_, 0);
    std::copy_backward(data_ + index, data_ + length_, data_ + length_ + 1);
    data_[index] = value;
    ++length_;
    return *this;
  }
  KyArray& removeAt(int32_t index) {
    std::copy(data_ + index + 1, data_ + length_, data_ + index);
    --length_;
    return *this;
  }

  // Elements that come into use hold what their slots held before: `T()` in fresh ones.
  KyArray& setLogicalLength(int32_t length) {
    if (length > physicalLength_) grow(physicalLength_, length);
    length_ = length;
    return *this;
  }
  // Cuts the array when it is longer; 0 gives the storage back.
  KyArray& setPhysicalLength(int32_t length) {
    if (length != physicalLength_) reallocate(length);
    return *this;
  }

 private:
  static constexpr int64_t kStepLimit = 65536 / sizeof(T);

  void grow(int32_t from, int32_t least) {
    const int64_t doubling = from * int64_t{sizeof(T)} < 65536 ? from : kStepLimit;
    reallocate(std::max<int64_t>(least, from + std::max<int64_t>({1, growLength_, doubling})));
  }

  void reallocate(int64_t physicalLength) {
    T* moved = nullptr;
    if (physicalLength > 0 && physicalLength <= std::numeric_limits<int32_t>::max()) {
      moved = static_cast<T*>(std::realloc(static_cast<void*>(data_), physicalLength * sizeof(T)));
    }
    if (!moved) {
      _QvFree_(data_);
      data_ = nullptr;
      physicalLength_ = length_ = 0;
      if (physicalLength > 0) throw std::bad_alloc();
      return;
    }
    data_ = moved;
    physicalLength_ = static_cast<int32_t>(physicalLength);
    length_ = std::min(length_, physicalLength_);
    std::fill(data_ + length_, data_ + physicalLength_, T());
  }

  void assign(const T* values, int32_t length) {
    if (physicalLength_ < length) {
      setPhysicalLength(0);
      setPhysicalLength(length);
    }
    std::copy_n(values, length, data_);
    length_ = length;
  }

  void swap(KyArray& other) {
    std::swap(data_, other.data_);
    std::swap(physicalLength_, other.physicalLength_);
    std::swap(length_, other.length_);
  }

  T* data_ = nullptr;
  int32_t physicalLength_ = 0;
  int32_t length_ = 0;
  int32_t growLength_;
};
