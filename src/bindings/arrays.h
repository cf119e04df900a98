#pragma once

#include <vector>

#include "geometry/basics/array.h"

// Conversions read and make `std::vector`; many operations of the engine take its own arrays. These lead from
// one to the other.
namespace js {

template <class T>
KyArray<T> arrayOf(const std::vector<T>& values) {
  KyArray<T> array;
  array.setPhysicalLength(static_cast<int32_t>(values.size()));
  array.appendAll(values);
  return array;
}

template <class T, class From = T>
std::vector<T> vectorOf(const KyArray<From>& values) {
  return std::vector<T>(values.begin(), values.end());
}

}  // namespace js
