#pragma once

#include <optional>

#include "database/ids/object_id.h"
#include "database/values/extents.h"
#include "geometry/basics/view_center.h"

class KyApDocument;
class KyDbDatabase;
class QvDocArx;
struct QvDisplayHandle;

// What a document shows of its current layout. Without a document the active one is meant. All answer false
// when the layout isn't displayed, or the view would not be finite. `changed` tells whether the display must
// be drawn anew, and may be null where it is a pointer. Flags without a name say nothing.
namespace Qv {

// Shows the rectangle between two corners.
bool ZoomW(const KyGePoint3d& corner, const KyGePoint3d& opposite, KyApDocument* document = nullptr,
           bool* changed = nullptr);
bool ZoomW(double x1, double y1, double z1, double x2, double y2, double z2, KyApDocument* document = nullptr,
           bool* changed = nullptr, bool = true);
bool ZoomWImp(double x1, double y1, double z1, double x2, double y2, double z2, QvDisplayHandle* display,
              bool& changed, bool = true, bool = true);

// Shows all that there is in a block, by default the current space. False also when there is nothing.
bool ZoomE(KyApDocument* document, bool& changed, bool, bool);
bool ZoomE(KyApDocument* document = nullptr, bool = true, bool = true);
bool ZoomE(QvDisplayHandle* display, KyDbObjectId space, bool& changed, const KyDbDatabase* database,
           bool = true, bool = true);

// Brings a point of the drawing into the middle.
bool ZoomCenter(double x, double y, KyApDocument* document = nullptr);
// By pixels.
bool ZoomOffset(double dx, double dy, KyApDocument* document = nullptr);
// About a pixel, or the middle. False also for a factor below 1e-5.
bool ZoomScale(double x, double y, double factor, KyApDocument* document = nullptr, bool* = nullptr,
               bool = true);
bool ZoomScale(double factor, KyApDocument* document = nullptr, bool* = nullptr, bool = true);
// In pixels; the place matters to a view with a window only. False without a document.
bool setViewPosition(int32_t x, int32_t y, int32_t width, int32_t height, KyApDocument* document = nullptr);

// The box of all that a block shows, by default the drawing's current space. `useCache` gives a kept box.
std::optional<KyDbExtents> GetKyDbDatabaseBound(const KyDbDatabase* database, KyDbObjectId block = {},
                                                bool useCache = true);
// False, and zeros, when there is none.
bool GetKyDbDatabaseBound(const KyDbDatabase* database, double& minX, double& minY, double& minZ,
                          double& maxX, double& maxY, double& maxZ, KyDbObjectId block = {},
                          bool useCache = true);
void SeValidGeomExtent(const KyDbObjectId& id, bool isValid);
void SetMainDatabase(KyDbDatabase* database, bool isMain);

// Tell those who draw that what they hold is gone. For the second, null stands for the whole engine.
void clearRenderer(QvDocArx* document = nullptr);
void invalidVboVaoEbo(QvDocArx* document);
inline void rendererRecreated(QvDocArx*) {}

}  // namespace Qv
