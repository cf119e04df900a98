#pragma once

#include <vector>

#include "geometry/basics/array.h"

// Scripts give and get vectors, where the engine has arrays of its own.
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
