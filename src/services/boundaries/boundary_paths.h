#pragma once

#include "curvekernel/curves/path.h"
#include "database/ids/object_id.h"
#include "database/runtime/status.h"

class KyDbHatch;

// Turns entities into paths of the curve kernel, and such paths into loops of a hatch. Heights don't count:
// everything is seen from above.

struct KyDbEntityToQvBaseExGeo {
  // Appends one path for a line, polyline, circle, arc, ellipse or spline. Appends none when the entity, seen
  // from above, is only a point.
  static Kyad::ErrorStatus convert(KyDbObjectId id, QvBaseGeoObjectArray<QvBaseGeoPath>& paths);
};

struct QvBaseExGeoToKyDbEntity {
  // Appends a path to the hatch as a loop. That is a polyline when the path has only lines and circular arcs.
  // Answers a status of the curve kernel.
  static int appendPathAsHatchLoop(const QvBaseGeoPath& path, int32_t loopType, KyDbHatch& hatch);
};
