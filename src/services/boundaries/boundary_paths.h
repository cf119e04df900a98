#pragma once

#include "curvekernel/curves/path.h"
#include "database/ids/object_id.h"
#include "database/runtime/status.h"

class KyDbHatch;

// From entities to paths of the curve kernel, and from those to the loops of a hatch. All is seen from above.

struct KyDbEntityToQvBaseExGeo {
  // Appends one path for a line, polyline, circle, arc, ellipse or spline, unless nothing is left of it.
  static Kyad::ErrorStatus convert(KyDbObjectId id, QvBaseGeoObjectArray<QvBaseGeoPath>& paths);
};

struct QvBaseExGeoToKyDbEntity {
  // As a polyline when the path has only lines and circular arcs. Answers a status of the kernel.
  static int appendPathAsHatchLoop(const QvBaseGeoPath& path, int32_t loopType, KyDbHatch& hatch);
};
