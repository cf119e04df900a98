#pragma once

#include <functional>
#include <memory>

#include "bindings/object_wrapper.h"
#include "database/drawing/database.h"
#include "database/objects/entity.h"
#include "database/objects/object_pointer.h"
#include "database/tables/object_names.h"

// What the rows of several kinds of entity share.
namespace js {

// An entity refers to records of its own drawing: any other id would be lost with the next save. In no
// drawing yet it takes those of all, since it finds their names again in the one that it joins.
template <class Record, auto Set, class Entity = KyDbEntity>
void refer(Entity& self, KyDbObjectId id) {
  if (id.isNull() || (peekAs<Record>(id) && mayReferTo(self, id))) std::invoke(Set, self, id);
}

// For a form whose arguments are those of the entity's own constructor.
template <class Entity, class... Arguments>
constexpr auto make = [](Arguments... arguments) { return std::make_unique<Entity>(arguments...); };

// The id of the live block with this name. Null when there is none, and without a drawing.
inline KyDbObjectId findBlockTableRecordId(const QvStringA& name, const KyDbDatabase* drawing) {
  return drawing ? KrxDbgUtils::getSymbolTableRecordId(drawing->blockTableId(), name) : KyDbObjectId();
}

}  // namespace js
