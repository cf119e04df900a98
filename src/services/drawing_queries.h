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

// Appends them in the order of their keys. That of model space goes to the very front, or is left out.
bool GetAllLayoutName(const KyDbDatabase* database, std::vector<QvStringA>& names, bool modelFirst);
// By default in the working drawing; null when there is none of that key.
KyDbObjectId getLayoutId(const KyDbDatabase* database, const char* name);

// True also when there is no such entity, or no such layer.
bool isOnLockedLayer(KyDbObjectId entity);
bool isOnLockedLayer(const KyDbEntity* entity);
// To the nearest point of a curve, and to the centre of the box of anything else.
bool getNearestDistance(KyDbObjectId entity, const KyGePoint3d& point, double& distance);

// The box of a text in that style, as if it stood at the origin.
bool getTextBox(const char* text, double height, double widthFactor, KyDbObjectId textStyle,
                KyDbExtents& box);
// Of a text of either kind. `trim` leaves out the gap behind the last letter.
bool getTextEntityBox(const KyDbEntity* entity, bool trim, KyDbExtents& box);

// Users' coordinates are those of the world.
inline KyGePoint3d ucsToWcs(const KyGePoint3d& point, const KyDbDatabase* = nullptr) { return point; }
inline KyGePoint3d wcsToUcs(const KyGePoint3d& point, const KyDbDatabase* = nullptr) { return point; }

}  // namespace KrxDbgUtils
