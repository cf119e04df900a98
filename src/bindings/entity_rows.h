#pragma once

#include <functional>
#include <memory>

#include "bindings/object_wrapper.h"
#include "database/objects/entity.h"
#include "database/objects/object_pointer.h"

// What the rows of several kinds of entity share.
namespace js {

// An entity refers to records of its own drawing: any other id would be lost with the next save. In no
// drawing yet it takes those of all, since it finds their names again in the one that it joins.
template <class Record, auto Set, class Entity = KyDbEntity>
void refer(Entity& self, KyDbObjectId id) {
  if (id.isNull() || (peekAs<Record>(id) && mayReferTo(self, id))) std::invoke(Set, self, id);
}

// From the arguments of the entity's own constructor.
template <class Entity, class... Arguments>
constexpr auto make = [](Arguments... arguments) { return std::make_unique<Entity>(arguments...); };

// A setter with the arguments for it.
template <auto Set>
struct Step {
  typename SignatureOf<Set>::Arguments arguments;
};
template <auto Set>
bool take(Args& args, Step<Set>& step) {
  return takeAll(args, step.arguments);
}

// A new entity that has gone through the setters in their order.
template <class Entity, auto... Setters>
std::unique_ptr<Entity> makeThrough(Step<Setters>&... steps) {
  auto entity = std::make_unique<Entity>();
  (perform<Setters, typename SignatureOf<Setters>::Result>(steps.arguments, *entity), ...);
  return entity;
}

}  // namespace js
