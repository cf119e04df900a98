#pragma once

#include "database/ids/object_id.h"
#include "database/values/extents.h"
#include "geometry/basics/array.h"

class KyDbHatch;

namespace Qv {

// Which holes of a face become loops of the hatch. Any other value counts as `kFirstIslandOutermost`.
enum IslandOption : int32_t { kNoIslands = 0, kAllIslandsOutermost = 1, kFirstIslandOutermost = 2 };

// Makes a solid hatch of the area around a point that curves of the active document enclose. Curves are
// lines, polylines, circles, arcs, ellipses and splines. The hatch isn't in a drawing, and the caller owns
// it. Null when no area is enclosed.
//
//   window      where curves are searched; by default what the view shows, unless that is more than
//               `hatchLimit` curves
//   restrictTo  if it isn't empty, the search follows only these curves; others within their reach may
//               still divide the area
//   layer       if it is given, only curves on it count
//   tolerance   if it is negative, 2e-5 of the window's diagonal
KyDbHatch* BuilderHatchFromPoint(KyGePoint3d point, IslandOption option, KyDbExtents* window = nullptr,
                                 KyArray<KyDbObjectId>* restrictTo = nullptr, const char* layer = nullptr,
                                 double tolerance = -1);

}  // namespace Qv
