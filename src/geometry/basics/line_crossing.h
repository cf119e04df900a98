#pragma once

#include <optional>

#include "geometry/basics/values.h"

// Where two lines cross as seen from above: that many steps from the point of each.
struct KgeLineCrossing {
  double onFirst, onSecond;
};

// None for parallel lines. They are that unless the cross product of their steps is larger than `flatArea`.
inline std::optional<KgeLineCrossing> kgeCrossLines(const KyGePoint3d& first, const KyGeVector3d& firstStep,
                                                    const KyGePoint3d& second, const KyGeVector3d& secondStep,
                                                    double flatArea) {
  const double area = firstStep.crossProduct(secondStep).z;
  // Asked this way round, an area that is no number means parallel lines too.
  if (!(std::abs(area) > flatArea)) return {};
  const KyGeVector3d between = second - first;
  return KgeLineCrossing{between.crossProduct(secondStep).z / area, between.crossProduct(firstStep).z / area};
}
