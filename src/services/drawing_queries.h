#pragma once

#include <vector>

#include "database/ids/object_id.h"
#include "foundation/drawing_text.h"
#include "geometry/basics/values.h"

class KyDbDatabase;
class KyDbEntity;
class KyDbExtents;

// Small questions to a drawing and its entities. Nothing is opened.
namespace KrxDbgUtils {

// Appends the names of all layouts in the order of their keys. With `modelFirst` that of model space goes to
// the very front, otherwise it is left out.
bool GetAllLayoutName(const KyDbDatabase* database, std::vector<QvStringA>& names, bool modelFirst);
// The layout that the drawing's dictionary has under the key `name`; null when there is none. Without a
// drawing the working one is meant.
KyDbObjectId getLayoutId(const KyDbDatabase* database, const char* name);

// Whether an entity can't be changed because of its layer. True also when there is no such entity, or it has
// no layer.
bool isOnLockedLayer(KyDbObjectId entity);
bool isOnLockedLayer(const KyDbEntity* entity);
// The distance from a point to the nearest point of a curve, or to the centre of the box of any other entity.
bool getNearestDistance(KyDbObjectId entity, const KyGePoint3d& point, double& distance);

// The box that a text in that style would have at the origin.
bool getTextBox(const char* text, double height, double widthFactor, KyDbObjectId textStyle,
                KyDbExtents& box);
// The box of a text entity of one line or of several. With `trim` it ends with the last letter, and doesn't
// include the gap after it.
bool getTextEntityBox(const KyDbEntity* entity, bool trim, KyDbExtents& box);

// Always answer the point itself: here the user's coordinates are those of the world.
inline KyGePoint3d ucsToWcs(const KyGePoint3d& point, const KyDbDatabase* = nullptr) { return point; }
inline KyGePoint3d wcsToUcs(const KyGePoint3d& point, const KyDbDatabase* = nullptr) { return point; }

}  // namespace KrxDbgUtils
