#pragma once

#include <optional>

#include "database/ids/object_id.h"
#include "database/values/extents.h"
#include "geometry/basics/view_center.h"

class KyApDocument;
class KyDbDatabase;
class QvDocArx;
struct QvDisplayHandle;

// Changing the view in which a document shows its current layout. Without a document the active one is meant.
//
// The answer is false when the layout isn't displayed, and when the view would not be finite. `changed` tells
// whether the display must be drawn anew; where it is a pointer it may be null. Arguments without a name
// change nothing.
namespace Qv {

// Shows the rectangle between two corners.
bool ZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite, KyApDocument* document = nullptr,
           bool* changed = nullptr);
bool ZoomW(double x1, double y1, double z1, double x2, double y2, double z2, KyApDocument* document = nullptr,
           bool* changed = nullptr, bool = true);
bool ZoomWImp(double x1, double y1, double z1, double x2, double y2, double z2, QvDisplayHandle* display,
              bool& changed, bool = true, bool = true);

// Shows all of a block, by default of the current space. False also when the block shows nothing.
bool ZoomE(KyApDocument* document, bool& changed, bool, bool);
bool ZoomE(KyApDocument* document = nullptr, bool = true, bool = true);
bool ZoomE(QvDisplayHandle* display, KyDbObjectId space, bool& changed, const KyDbDatabase* database,
           bool = true, bool = true);

// Brings a point of the drawing into the middle.
bool ZoomCenter(double x, double y, KyApDocument* document = nullptr);
// Moves the view by so many pixels.
bool ZoomOffset(double dx, double dy, KyApDocument* document = nullptr);
// Enlarge what is shown, around a pixel or around the middle of the view. False also for a factor below 1e-5.
bool ZoomScale(double x, double y, double factor, KyApDocument* document = nullptr, bool* = nullptr,
               bool = true);
bool ZoomScale(double factor, KyApDocument* document = nullptr, bool* = nullptr, bool = true);
// Sets the place and the size of the view in pixels. The place matters only to a view with a window. False
// when there is no document.
bool setViewPosition(int32_t x, int32_t y, int32_t width, int32_t height, KyApDocument* document = nullptr);

// The box of all that a block shows, by default of the drawing's current space. With `useCache` it may be a
// box that was kept.
std::optional<KyDbExtents> GetKyDbDatabaseBound(const KyDbDatabase* database, KyDbObjectId block = {},
                                                bool useCache = true);
// The box of all that a block shows, by its coordinates. These are 0, and the answer is false, when it shows
// nothing.
bool GetKyDbDatabaseBound(const KyDbDatabase* database, double& minX, double& minY, double& minZ,
                          double& maxX, double& maxY, double& maxZ, KyDbObjectId block = {},
                          bool useCache = true);
void SeValidGeomExtent(const KyDbObjectId& id, bool isValid);
void SetMainDatabase(KyDbDatabase* database, bool isMain);

// Tell renderers that what they keep isn't valid any more. In `invalidVboVaoEbo` null means the whole engine.
void clearRenderer(QvDocArx* document = nullptr);
void invalidVboVaoEbo(QvDocArx* document);
inline void rendererRecreated(QvDocArx*) {}

}  // namespace Qv
