#pragma once

#include <vector>

#include "database/values/variable_value.h"
#include "geometry/basics/array.h"

class KyDbObject;

// Single values of an object's extended data: by application, by group code, and by their place among the
// values of that code. Without an application the data of all counts as one list.
class QvEntityxData {
 public:
  explicit QvEntityxData(KyDbObject* object) : object_(*object) {}

  // Writes the value and answers its place. When it isn't there or is of another type, `value` stays and the
  // answer is below `index`.
  template <class T>
  int GetxData(const char* application, T& value, int16_t code, int32_t index) const {
    const QvResbufChain data = dataOf(application);
    int last = -1;
    for (const resbuf* node = data.get(); node; node = node->next) {
      if (node->type != code || ++last != index) continue;
      return qvReadVariable(*node, value) ? index : -1;
    }
    return last;
  }

  // Values that are missing before the place are added as zeros. False, and nothing changed, when the code
  // holds something else, the place is negative or far off, or there is neither a name nor any data.
  bool SetxData(const char* application, const resbuf& value, int16_t code, int32_t index);
  template <class T>
  bool SetxData(const char* application, const T& value, int16_t code, int32_t index) {
    return SetxData(application, qvVariableNode(value), code, index);
  }

  // The names as the data holds them; without a name all applications.
  bool DeleteXData(const char* application, std::vector<QvStringA>& removed);
  int GetAllAppName(std::vector<QvStringA>& names) const;

 private:
  QvResbufChain dataOf(const char* application) const;

  KyDbObject& object_;
};

namespace Qv {

// Gives all extended data of one object to others, which are open for write.
void copEntityxData(const KyDbObject* source, KyArray<void*>& targets);

}  // namespace Qv
