#pragma once

// Selecting entities, in four files. Here are the sets themselves. selection.h finds entities by mode, place
// and filter, and puts them into a set. selection_filter.h is the filter. selection_set.h is the class by
// which scripts and modules use all of that.
//
// A set has a name of two numbers, zeros for none, and lives until it is freed, whatever becomes of its
// members, their drawing or the engine. A name that was freed or invented is recognised, and gives
// kNoSuchMember.

#include <cstdint>
#include <vector>

#include "database/ids/object_id.h"

// What functions on selections answer besides RTNORM and kBufferError.
enum QvSelectionResult : int32_t {
  kNothingSelected = -5002,  // nothing selected, no such member
  kNoSuchMember = -5003,     // no such set, no entity
  kKeywordGiven = -5005,
};

namespace Qv {

// Adds an entity, also when it is a member already. `result` becomes the name of the set. When `set` is null,
// it is that of a new set, which is empty.
int kyedSSAdd(const int32_t* entity, const int32_t* set, int32_t (&result)[2]);
// Removes an entity; if it is a member more than once, only the first time. kNothingSelected when it is none.
int kyedSSDel(const int32_t* entity, const int32_t* set);
int kyedSSFree(const int32_t* set);
int kyedSSLength(const int32_t* set, int32_t* length);
int kyedSSName(const int32_t* set, int32_t index, int32_t (&entity)[2]);

}  // namespace Qv

using QvSelectionMembers = std::vector<QvKeptId>;
// The members of a set, valid until the set is freed. Null when there is no such set.
QvSelectionMembers* findSelectionSet(const int32_t* name);
// Makes an empty set, sets `name` to its name, and answers its members.
QvSelectionMembers& newSelectionSet(int32_t (&name)[2]);
