#pragma once

#include <map>
#include <vector>

#include "database/values/variable_value.h"
#include "geometry/basics/array.h"

class KyDbObject;

// Where the values of each group code stand in one application's extended data, so that many of them can be
// read and written one by one.
struct QvValuePlaces {
  explicit QvValuePlaces(resbuf* chain);
  // Puts a copy of the value after all others.
  void append(const resbuf& value);

  std::map<int16_t, std::vector<resbuf*>> byCode;
  size_t count = 0;
  resbuf* last = nullptr;
};

// Reads and writes single values of an object's extended data. A value is found by its application, its group
// code, and its index among the values of that code. A null application means the data of all applications,
// as one list.
class QvEntityxData {
 public:
  explicit QvEntityxData(KyDbObject* object) : object_(*object) {}

  // Puts the value into `value` and answers `index`. When there is no such value or it is of another type,
  // `value` stays as it is and the answer is less than `index`.
  template <class T>
  int GetxData(const char* application, T& value, int16_t code, int32_t index) const {
    int32_t count = 0;
    const resbuf* node = find(application, code, index, count);
    if (!node) return count - 1;
    return qvReadVariable(*node, value) ? index : -1;
  }

  // Replaces the value at that index, or adds it, with zeros for the values that are missing before. False,
  // and nothing changed, when the code stands for another type of value, when the index is negative or very
  // large, and when there is neither an application nor any data.
  bool SetxData(const char* application, const resbuf& value, int16_t code, int32_t index);
  template <class T>
  bool SetxData(const char* application, const T& value, int16_t code, int32_t index) {
    return SetxData(application, qvVariableNode(value), code, index);
  }

  // Removes the data of an application, or of all when it is null. `removed` gets their names.
  bool DeleteXData(const char* application, std::vector<QvStringA>& removed);
  int GetAllAppName(std::vector<QvStringA>& names) const;

 private:
  // The value at that index. When there is none, `count` tells how many there are.
  resbuf* find(const char* application, int16_t code, int32_t index, int32_t& count) const;

  KyDbObject& object_;
};

namespace Qv {

// Copies all extended data of an object to other objects, which must be open for write.
void copEntityxData(const KyDbObject* source, KyArray<void*>& targets);

}  // namespace Qv
