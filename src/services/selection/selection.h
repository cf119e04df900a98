#pragma once

#include "database/values/result_buffer.h"
#include "services/selection/selection_store.h"

// Selects entities of the current layout of the active document. `mode` says how, in any letter case:
//
//   X or A, _X or _A  all entities, the newest first
//   I or _I           the drawing's current selection
//   W or _W           those inside the rectangle between the two points, which turns with the view
//   C or _C           those inside or touching that rectangle
//   _POINT            those touching a square about the first point: twice `pickSize` wide, or 20 pixels if
//                     that isn't positive
//   _F                those touching a fence, a `KyArray` of at least two points, to which `first` points
//
// Points are `KyGePoint3d`s. The last four modes find only what is displayed. They sort it by id and add it
// to the set `set`, or to a new one if there is no such set. X and A always make a new set.
//
// The answer is RTNORM when entities were selected. When there were none, or no new ones, it is
// kNothingSelected from the last four modes and kBufferError from the others. It is also kBufferError for an
// unknown mode and a malformed filter.
//
// There are two options: ":L" leaves out entities on locked layers, and ":RO", for X and A only, those on
// layers that are off. If `options` is null, they are looked for in `mode`. `firstPicked` and `secondPicked`
// are never written.
int kyedSSGetImp(const char* mode, const void* first, const void* second, const resbuf* filter,
                 int32_t (&set)[2], const char* options, KyGePoint3d* firstPicked, KyGePoint3d* secondPicked,
                 double pickSize, bool highlight, bool addGroups);

namespace Qv {

// Selects in the same way, always into a new set.
int kyedSSGet(const char* mode, const void* first, const void* second, const resbuf* filter,
              int32_t (&set)[2]);

}  // namespace Qv

// Whether it is a live entity of the current layout of the active document, which is where selections look.
bool isSelectable(KyDbObjectId entity);
// Does nothing for an entity that can't be opened for write.
void highlightEntity(KyDbObjectId entity, bool on);
