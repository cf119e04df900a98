#pragma once

#include "database/values/result_buffer.h"
#include "services/selection/selection_store.h"

// Selects entities of the current layout of the active document. The modes, in any letter case and with or
// without "_" in front:
//   X, A    all, newest first; RTERROR when there is none
//   I       those of the drawing's current selection; RTERROR when there is none
//   W, C    inside, or touching, the rectangle between the two points, which turns with the view
// and, always with it:
//   _POINT  touching the square about the first point, of twice `pickSize` if positive, else of 20 pixels
//   _F      touching the fence, a `KyArray` of at least two points in the place of the first point
// Points are `KyGePoint3d`s. The modes by place find what is displayed, in the order of the ids, and add to
// the set that `set` names, if any; RTCAN when nothing is new. RTERROR for all other modes and for a
// malformed filter. Of the options, which are looked for in the mode when they are null, ":L" leaves out what
// is on locked layers and ":RO" what is on layers that are off. The two picked points are never written.
int kyedSSGetImp(const char* mode, const void* first, const void* second, const resbuf* filter,
                 int32_t (&set)[2], const char* options, KyGePoint3d* firstPicked, KyGePoint3d* secondPicked,
                 double pickSize, bool highlight, bool addGroups);

namespace Qv {

// Always into a new set.
int kyedSSGet(const char* mode, const void* first, const void* second, const resbuf* filter,
              int32_t (&set)[2]);

}  // namespace Qv

// Whether it is a live entity of the layout that selections work on.
bool isSelectable(KyDbObjectId entity);
// Passes over what can't be opened for write.
void highlightEntity(KyDbObjectId entity, bool on);
