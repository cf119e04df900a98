#pragma once

#include <cstdint>
#include <iterator>
#include <type_traits>
#include <utility>
#include <vector>

#include "database/values/filer.h"
#include "geometry/basics/array.h"

// Files the items of a list (a `std::vector` or a `KyArray`) whose number has been filed before. `first` is
// the kind of value with which each item begins. Reading ends where no such value comes next, so a wrong
// number in a file takes no memory.
template <class List, class FileItem>
void fileItems(QvFields& f, int32_t count, List& list, KyDbDwgFiler::Value first, FileItem fileItem) {
  if (!f.reading()) {
    for (auto& item : list) fileItem(item);
    return;
  }
  list = List();
  for (; count > 0 && f.status() == Kyad::eOk && f.filer().nextIs(first); --count) {
    auto item = std::remove_reference_t<decltype(*list.begin())>();
    fileItem(item);
    if (f.status() != Kyad::eOk) return;
    if constexpr (requires { list.append(item); }) {
      list.append(item);
    } else {
      list.push_back(std::move(item));
    }
  }
}

// Files a list: the number of its items in four bytes, and the items.
template <class List, class FileItem>
void fileList(QvFields& f, List& list, KyDbDwgFiler::Value first, FileItem fileItem) {
  auto count = static_cast<int32_t>(f.reading() ? 0 : list.end() - list.begin());
  f.Long(count);
  fileItems(f, count, list, first, fileItem);
}

inline void fileList(QvFields& f, KyArray<KyGePoint3d>& points) {
  fileList(f, points, KyDbDwgFiler::Value::kPoint3d, [&f](KyGePoint3d& point) { f.Point3d(point); });
}
inline void fileList(QvFields& f, KyArray<KyGePoint2d>& points) {
  fileList(f, points, KyDbDwgFiler::Value::kPoint2d, [&f](KyGePoint2d& point) { f.Point2d(point); });
}
inline void fileList(QvFields& f, KyArray<double>& reals) {
  fileList(f, reals, KyDbDwgFiler::Value::kReal, [&f](double& real) { f.Real(real); });
}
