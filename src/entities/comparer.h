#pragma once

#include <cstdint>

#include "database/ids/object_id.h"

// How two entities differ. Scripts see the numbers.
enum QvDifference : int32_t {
  kNoDifference = 0,
  kOtherShape = 2,  // of lines and polylines; also another normal, and a difference in a property and more
  kOtherColor = 5,
  kOtherLinetype = 6,
  kNoEntity = 9,
  kOtherLayer = 10,
  kOtherText = 11,
  kOtherTextStyle = 12,
  kOtherClass = 13,
  kNotCompared = 14,  // never an answer: such kinds are the same when their properties are
  kOtherGeometry = 15,
};

// The first difference between two entities, which may stand in different drawings: layers, linetypes, styles
// and blocks count by their names. A viewport is the same as anything.
QvDifference compareEntitiesById(KyDbObjectId first, KyDbObjectId second);
