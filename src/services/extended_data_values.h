#pragma once

#include <vector>

#include "database/objects/object.h"
#include "database/values/variable_value.h"

// Single values of an object's extended data: by application, by group code, and by their place among the
// values of that code. Without an application the data of all counts as one list.

// Writes the value and answers its place. When it isn't there or is of another type, `value` stays and the
// answer is below `index`.
template <class T>
int GetxData(const KyDbObject& object, const char* application, T& value, int16_t code, int32_t index) {
  const QvResbufChain data(object.xData(application));
  int last = -1;
  for (const resbuf* node = data.get(); node; node = node->next) {
    if (node->type != code || ++last != index) continue;
    return qvReadVariable(*node, value) ? index : -1;
  }
  return last;
}

// Values that are missing before the place are added as zeros. False, and nothing changed, when the code
// holds something else, the place is negative or far off, or there is neither a name nor any data.
bool SetxData(KyDbObject& object, const char* application, const resbuf& value, int16_t code, int32_t index);
template <class T>
bool SetxData(KyDbObject& object, const char* application, const T& value, int16_t code, int32_t index) {
  return SetxData(object, application, qvVariableNode(value), code, index);
}

// The names as the data holds them; without a name all applications.
void DeleteXData(KyDbObject& object, const char* application, std::vector<QvStringA>& removed);
int GetAllAppName(const KyDbObject& object, std::vector<QvStringA>& names);
