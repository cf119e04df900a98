#pragma once

#include <cstdint>
#include <vector>

#include "database/ids/object_id.h"

// What functions on selections answer besides RTNORM and RTERROR.
enum KySelectionResult : int32_t {
  RTCAN = -5002,  // nothing selected, no such member
  RTREJ = -5003,  // no such set, no entity
  RTKWORD = -5005,
};

// Selection sets by their names: two numbers, zeros for none. A set lives until it is freed, whatever becomes
// of its members, their drawing or the engine. Names that were freed or invented give RTREJ.
namespace Qv {

// Without `set` makes an empty one and adds nothing. An entity can be a member twice.
int kyedSSAdd(const int32_t* entity, const int32_t* set, int32_t (&result)[2]);
// Its first occurrence.
int kyedSSDel(const int32_t* entity, const int32_t* set);
int kyedSSFree(const int32_t* set);
int kyedSSLength(const int32_t* set, int32_t* length);
int kyedSSName(const int32_t* set, int32_t index, int32_t (&entity)[2]);

}  // namespace Qv

using QvSelectionMembers = std::vector<QvKeptId>;
// Null when there is no such set. Valid until the set is freed.
QvSelectionMembers* findSelectionSet(const int32_t* name);
QvSelectionMembers& newSelectionSet(int32_t (&name)[2]);
