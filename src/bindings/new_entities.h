#pragma once

#include "bindings/draw.h"
#include "bindings/object_wrapper.h"
#include "database/drawing/drawing_copy.h"
#include "database/runtime/globals.h"
#include "database/tables/block_record.h"
#include "dimension/kinds/angular.h"
#include "dimension/kinds/radial.h"
#include "entities/blocks/block_reference.h"
#include "entities/pictures/raster_image.h"
#include "foundation/scoped.h"

// Scripts add entities in two ways: to a block, as they are, or through a "Draw", with its properties. Here
// is what both do alike; a `Place` is either. The operations answer the id of the new entity, or null.
namespace js {

// Adds an entity, which stays open for as long as the answer lives. When the place refuses it, it is deleted,
// and the answer is empty.
inline KyDbObjectPointerBase<KyDbEntity> put(KyDbBlockTableRecord& block, std::unique_ptr<KyDbEntity> entity,
                                             bool /*isCopy*/) {
  KyDbObjectPointerBase<KyDbEntity> held(entity.release());
  if (held && block.appendAcDbEntity(held.object()) != Kyad::eOk) held.reset();
  return held;
}
inline KyDbObjectPointerBase<KyDbEntity> put(const Qv2dDraw& draw, std::unique_ptr<KyDbEntity> entity,
                                             bool isCopy) {
  return draw.finish(std::move(entity), !isCopy);
}

template <class Place>
KyDbObjectId addTo(Place& place, std::unique_ptr<KyDbEntity> entity) {
  const auto added = put(place, std::move(entity), false);
  return added ? added->objectId() : KyDbObjectId();
}

// Adds an entity that may refer to records of other drawings, or is a clone of `original`. What it refers to
// is brought along.
template <class Place>
KyDbObjectId addWithAll(Place& place, std::unique_ptr<KyDbEntity> entity,
                        const KyDbEntity* original = nullptr) {
  const auto added = put(place, std::move(entity), original != nullptr);
  if (!added) return {};
  qvBringAlong(*added, original);
  return added->objectId();
}

// Adds a copy of any entity. Only a source in no drawing may take settings from the place: one that stands in
// a drawing has all that it wants.
template <class Place>
KyDbObjectId addCopy(Place& place, QvJSObject* source) {
  const QvJSOpenObject<KyDbEntity> entity(source, Open::read);
  if (!entity) return {};
  const Scoped takesSettings(getArxData().defaultsOnAdd, entity->isNewObject());
  return addWithAll(place, std::unique_ptr<KyDbEntity>(KyDbEntity::cast(entity->clone())), &*entity);
}

template <class Place>
KyDbObjectId addImage(Place& place, KyGePoint3d origin, KyGeVector3d u, KyGeVector3d v,
                      KyDbObjectId definition) {
  auto image = std::make_unique<KyDbRasterImage>();
  image->setOrientation(origin, u, v);
  image->setImageDefId(definition);
  return addWithAll(place, std::move(image));
}

template <class Place>
KyDbObjectId addSquareImage(Place& place, KyGePoint3d origin, double size, KyDbObjectId definition) {
  return addImage(place, origin, {size, 0, 0}, {0, size, 0}, definition);
}

template <class Place>
KyDbObjectId addReference(Place& place, const KyGePoint3d& position, KyDbObjectId block, double scale,
                          double rotation) {
  auto reference = std::make_unique<KyDbBlockReference>(position, block);
  reference->setScaleFactors(KyGeScale3d(scale));
  reference->setRotation(rotation);
  return addTo(place, std::move(reference));
}

// A setter with the arguments for it.
template <auto Set>
struct Step {
  typename SignatureOf<Set>::Arguments arguments;
};
template <auto Set>
bool take(Args& args, Step<Set>& step) {
  return parseArgs(args, step.arguments);
}

template <auto Set>
bool isSomewhere(const Step<Set>& step) {
  return isSomewhere(step.arguments);
}

template <class Place, class Entity, auto... Setters>
KyDbObjectId addThrough(Place& place, Step<Setters>... steps) {
  auto entity = std::make_unique<Entity>();
  (perform<Setters, typename SignatureOf<Setters>::Result>(steps.arguments, *entity), ...);
  return addTo(place, std::move(entity));
}

// A method whose arguments go to the setters of a new entity, in their order. Whatever those answer, it is
// added.
template <class Place, class Entity, auto... Setters>
constexpr auto addNew = method<addThrough<Place, Entity, Setters...>>;

template <class Place, class Angular = KyDb3PointAngularDimension>
constexpr auto addAngular = addNew<Place, Angular, &Angular::setArcPoint, &Angular::setXLine1Point,
                                   &Angular::setXLine2Point, &Angular::setDimensionText>;
template <class Place, class Diametric = KyDbDiametricDimension>
constexpr auto addDiametric = addNew<Place, Diametric, &Diametric::setChordPoint,
                                     &Diametric::setFarChordPoint, setOrNone<&Diametric::setLeaderLength>>;
template <class Place, class Radial = KyDbRadialDimension>
constexpr auto addRadial =
    addNew<Place, Radial, &Radial::setCenter, &Radial::setChordPoint, setOrNone<&Radial::setLeaderLength>>;

}  // namespace js
