#pragma once

#include <gtest/gtest.h>

#include "geometry/basics/values.h"

// Shapes of size 1 are tried at every size, at the origin and far from it. `check` gets the size, a function
// that puts a point in place, and how far apart two points may be and still be the same.
template <class Check>
void inEverySetting(const Check& check) {
  for (const KyGePoint2d& place : {KyGePoint2d::kOrigin, KyGePoint2d(6e6, -8e6)}) {
    for (const double size : {1e-2, 1.0, 1e3, 1e6}) {
      SCOPED_TRACE(testing::Message() << "size " << size << " at " << place.x);
      check(
          size, [=](const KyGePoint2d& point) { return place + point.asVector() * size; },
          1e-7 * size + 2e-7);
    }
  }
}
