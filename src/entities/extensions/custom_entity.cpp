/*
 * Shows an entity through a list of owned entities: drawing, placing and clearing work on that
 * list, while snap points come from a separate one that derived classes fill. Reading and writing
 * share one routine, which takes version, type name, owned entities and named values in that
 * order. Both directions depend on this order.
 */
#include "entities/extensions/custom_entity.h"

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "display/world/traits.h"
#include "display/world/world_draw.h"

using Kyad::ErrorStatus;

void KyDbCustomEntity::setTypeName(const char* name) {
  if (name) typeName_ = name;
}

void KyDbCustomEntity::createPreViewEntity() {
  if (!database()) return;
  const QvNoRecording unrecorded(database());
  // Erasing comes before clearing, because afterwards the list no longer leads to the entities.
  preview_.change([](KyDbEntity& entity) { entity.erase(); });
  preview_.clear();
}

bool KyDbCustomEntity::worldDraw(KyGiWorldDraw* draw) {
  KyGiSubEntityTraitsImp* traits = draw->getSubEntityTraitsImp();
  // Read before the loop, since setDepths replaces it there. Each entity gets its share of the
  // whole: with three of them, parts 0, 1 and 2 of 3.
  const QvDepths whole = traits ? traits->depths() : QvDepths();
  size_t part = 0;
  preview_.each([&, count = preview_.ids().size()](KyDbEntity& entity) {
    draw->subEntityTraits().setFromEntity(&entity);
    if (traits) traits->setDepths(whole.part(part++, count));
    entity.worldDraw(draw);
  });
  return true;
}

ErrorStatus KyDbCustomEntity::placeBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  preview_.change([&](KyDbEntity& entity) { qvPlaceCopy(entity, transform); });
  return Kyad::eOk;
}

ErrorStatus KyDbCustomEntity::getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                             const KyGePoint3d& last, const KyGeMatrix3d& view,
                                             QvPointArray& points, QvIntegerArray& geometryIds) const {
  for (const auto& entity : snapEntities_)
    entity->getOsnapPoints(mode, marker, pick, last, view, points, geometryIds);
  return Kyad::eOk;
}

ErrorStatus KyDbCustomEntity::dwgInFields(KyDbDwgFiler* filer) {
  // A skip filer leaves out the fields of the base class; only what this class adds passes through
  // it.
  const ErrorStatus status =
      filer->filerType() == KyDb::kSkipFiler ? Kyad::eOk : KyDbEntity::dwgInFields(filer);
  if (status != Kyad::eOk) return status;
  // Snap entities aren't filed, so those of the former state must not answer for the new one.
  clearOsnapEntity();
  return file(*filer, QvFields::kRead);
}

ErrorStatus KyDbCustomEntity::dwgOutFields(KyDbDwgFiler* filer) const {
  const ErrorStatus status =
      filer->filerType() == KyDb::kSkipFiler ? Kyad::eOk : KyDbEntity::dwgOutFields(filer);
  // `file` can't be const, as the same routine fills the members when reading.
  return status == Kyad::eOk ? const_cast<KyDbCustomEntity*>(this)->file(*filer, QvFields::kWrite) : status;
}

ErrorStatus KyDbCustomEntity::file(KyDbDwgFiler& filer, QvFields::Direction direction) {
  QvFields f(filer, direction);
  int32_t version = 1;
  f.Int(version);
  f.String(typeName_);
  preview_.fields(f);
  if (f.status() != Kyad::eOk) return f.status();
  KyDbCustomEntityDwgFiler values(&values_);
  return f.reading() ? values.dwgInFields(&filer) : values.dwgOutFields(&filer);
}
