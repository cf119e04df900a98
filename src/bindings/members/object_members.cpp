#include "bindings/drawing_wrapper.h"
#include "database/objects/entity.h"
#include "database/tables/object_names.h"

// "QvObject": what every object of a drawing has.
namespace js {
namespace {

// Only a call that says what to do reaches an erased object.
bool erase(KyDbObject& self, std::optional<bool> erasing) {
  if (!erasing && !self.isNewObject() && self.isErased()) return false;
  self.erase(erasing.value_or(true));
  return true;
}

// A curve that was drawn while "Continuous" was current has no linetype. Its copy names that one, or it would
// get another where it is added.
std::unique_ptr<KyDbObject> clone(const KyDbObject& self) {
  std::unique_ptr<KyDbObject> copy(self.clone());
  KyDbEntity* entity = KyDbEntity::cast(copy.get());
  if (entity && self.database() && entity->linetypeId().isNull())
    entity->setLinetype(self.database()->GetInteriorData()->continuousLineTypeId());
  return copy;
}

KyDbHandle handle(const KyDbObject& self) { return KrxDbgUtils::objIdToHandle(self.objectId()); }

constexpr MethodRow objectMethods[] = {
    {"isErase", method<&KyDbObject::isErased, Zero{}, Open::readErased>},
    {"clone", method<clone>},
    {"erase", method<erase, Zero{}, Open::writeErased>},
    {"isKindOf",
     method<[](const KyDbObject& self, QvStringA className) { return self.isKindOf(className.c_str()); }>},
};
constexpr AccessorRow objectAccessors[] = {
    readOnly<&KyDbObject::objectId, Zero{}, Open::readErased>("objectID"),
    readOnly<&KyDbObject::database, Zero{}, Open::readErased>("database"),
    readOnly<handle, Zero{}, Open::readErased>("handle"),
};

const Definition object{
    "QvObject", {.methods = objectMethods, .accessors = objectAccessors, .empty = makeNative<QvJSObject>}};

}  // namespace
}  // namespace js
