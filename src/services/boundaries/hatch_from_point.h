#pragma once

#include "database/ids/object_id.h"
#include "database/values/extents.h"
#include "geometry/basics/array.h"

class KyDbHatch;

namespace Qv {

// Which holes of a face become loops. Any further value counts as the last.
enum IslandOption : int32_t { kNoIslands = 0, kAllIslandsOutermost = 1, kFirstIslandOutermost = 2 };

// A solid hatch of the face that the lines, polylines, circles, arcs, ellipses and splines of the active
// document enclose around a point. It is the caller's, and in no drawing; null when there is no such face.
//
// Without a window what the view shows is searched, unless that is more than `hatchLimit` curves. With a
// layer only its curves count. With a list that isn't empty the search follows only those curves, though
// others that lie within their reach still divide the face. A negative tolerance is 2e-5 of the window's
// diagonal.
KyDbHatch* BuilderHatchFromPoint(KyGePoint3d point, IslandOption option, KyDbExtents* window = nullptr,
                                 KyArray<KyDbObjectId>* restrictTo = nullptr, const char* layer = nullptr,
                                 double tolerance = -1);

}  // namespace Qv
