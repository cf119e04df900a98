#include "entities/extensions/proxy_entity.h"

#include <cstdlib>

#include "database/drawing/database.h"
#include "database/ids/handle_table.h"
#include "database/objects/id_mapping.h"
#include "database/runtime/globals.h"
#include "database/tables/box_measurement.h"
#include "display/world/traits.h"

using Kyad::ErrorStatus;

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithDrawingData = 12;
constexpr int32_t kDrawingDataVersion = 3;

}  // namespace

KyDbProxyEntity::KyDbProxyEntity() : QvWithFields(std::make_unique<KyDbProxyEntityImp>()) {}

KyDbProxyEntityImp* KyDbProxyEntity::getProxyEntityImp() const {
  return static_cast<KyDbProxyEntityImp*>(imp());
}

// Its entities keep their order among themselves, in hundredths of a step.
bool KyDbProxyEntity::worldDraw(KyGiWorldDraw* draw) {
  if (worldDrawForODDrawingEntity(draw, 2, -0.1)) return true;
  KyGiSubEntityTraitsImp* traits = draw->getSubEntityTraitsImp();
  const double base = traits ? traits->getDisplayParam()->drawOrder : 0;
  getProxyEntityImp()->entities_.each([&](KyDbEntity& entity) {
    draw->subEntityTraits().setFromEntity(&entity);
    if (traits) traits->setDrawOrder(base + entity.DrawOrder() / 100.0);
    entity.worldDraw(draw);
  });
  return true;
}

ErrorStatus KyDbProxyEntity::getGeomExtents(KyDbExtents& extents, bool useCache) const {
  KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  const uint32_t edits = database() ? database()->GetInteriorData()->editsSeenBy(objectId()) : 0;
  if (std::exchange(proxy.editsOfBox_, edits) != edits || !database()) proxy.box_.dropExtents();
  const bool wasCutShort = std::exchange(QvBoxMeasurement::isCutShort, false);
  const ErrorStatus status = proxy.box_.ExtentsCache_getGeomExtents(
      extents, useCache, [&proxy](KyDbExtents& box, bool) { return proxy.entities_.getGeomExtents(box); });
  if (QvBoxMeasurement::isCutShort || status != Kyad::eOk) proxy.box_.dropExtents();
  QvBoxMeasurement::isCutShort |= wasCutShort;
  return status;
}

ErrorStatus KyDbProxyEntity::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  getProxyEntityImp()->entities_.change(
      [&](KyDbEntity& entity) { qvTransformWithPreview(entity, transform); });
  getProxyEntityImp()->box_.dropExtents();
  return Kyad::eOk;
}

ErrorStatus KyDbProxyEntity::explode(KyDbVoidPtrArray& entities) const {
  getProxyEntityImp()->entities_.each([&entities](const KyDbEntity& entity) {
    if (std::unique_ptr<KyDbEntity> copy = qvCloneWithOwned(entity)) entities.append(copy.release());
  });
  return Kyad::eOk;
}

ErrorStatus KyDbProxyEntity::setSubEntityColor(const KyCmColor& color) {
  assertWriteEnabled();
  getProxyEntityImp()->entities_.change([&color](KyDbEntity& entity) { entity.setColor(color); });
  return Kyad::eOk;
}

std::vector<KyDbObjectId> KyDbProxyEntity::GetInnerListId() const {
  const KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  return proxy.type_ == KyDbProxyEntityImp::kEntities ? proxy.GetEnttityIds() : std::vector<KyDbObjectId>();
}

void KyDbProxyEntity::SetInnerListId(std::vector<KyDbObjectId> ids) {
  KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  if (proxy.type_ == KyDbProxyEntityImp::kEntities) proxy.setEntities(std::move(ids));
}

void KyDbProxyEntity::copyOwnedFrom(const KyDbEntity& source, const CopyAll& copyAll) {
  const KyDbProxyEntityImp& from = *static_cast<const KyDbProxyEntity&>(source).getProxyEntityImp();
  KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  proxy.class_ = from.class_;
  proxy.record_ = from.record_;
  proxy.data_.reset(Qv::DuplicateResBuf(from.GetEntData()));
  proxy.setEntities(copyAll(from.entities_.ids()));
  proxy.ownedByRecord_.assign(copyAll(from.ownedByRecord_.ids()));
}

void KyDbProxyEntity::finishCopy(const KyDbEntity& source, const KyDbCloneIdMapping* mapping) {
  if (!mapping) return;
  const KyDbHandleTable& handles = *source.database()->GetInteriorData()->getHandleTable();
  for (KyDbHandle& handle : getProxyEntityImp()->record_.handles) {
    const KyDbObject* target = mapping->translated(handles.findObjectId(handle)).peek();
    handle = target ? target->imp()->handle() : KyDbHandle();
  }
}

void KyDbProxyEntity::joinedDrawing() {
  getProxyEntityImp()->entities_.claim();
  getProxyEntityImp()->ownedByRecord_.claim();
}

void KyDbProxyEntity::fields(QvFields& f) {
  KyDbProxyEntityImp& proxy = *getProxyEntityImp();
  f.Enum<&QvFields::Int16>(proxy.type_);
  if (proxy.type_ == KyDbProxyEntityImp::kEntities) f.StringVar(proxy.originalClassName_);
  proxy.entities_.fields(f);
  proxy.ownedByRecord_.fields(f);
  if (f.reading()) proxy.box_.dropExtents();
  if (f.status() != Kyad::eOk || f.filer().getEntityFileVersion() < kFirstVersionWithDrawingData) return;
  f.fail(f.reading() ? dwgInFieldsForExDrawingEntity(&f.filer(), kDrawingDataVersion)
                     : dwgOutFieldsForExDrawingEntity(&f.filer(), kDrawingDataVersion));
}

void KyDbProxyEntityImp::GetProxyClass(QvStringA& name, int16_t& number) const {
  name = class_.name;
  number = class_.number != 0 ? class_.number : KyDbProxyEntity::desc()->GetFileId();
}

ErrorStatus KyDbProxyEntityImp::SetQvCustomEntityData(Record record, std::vector<KyDbObjectId> entities) {
  type_ = kRecordOfExtension;
  record_ = std::move(record);
  setEntities(std::move(entities));
  return Kyad::eOk;
}

ErrorStatus KyDbProxyEntityImp::SetQvCustomEntityData(const std::vector<KyDbHandle>& handles,
                                                      const std::vector<KyDbObjectId>& entities, void* fields,
                                                      uint32_t size) {
  const auto* bytes = static_cast<const uint8_t*>(fields);
  SetQvCustomEntityData({handles, kds_binary(bytes, bytes + (bytes ? size : 0))}, entities);
  std::free(fields);
  return Kyad::eOk;
}

ErrorStatus KyDbProxyEntityImp::GetQvCustomEntityData(std::vector<KyDbHandle>& handles,
                                                      std::vector<KyDbObjectId>& entities, void*& fields,
                                                      uint32_t& size) {
  handles = record_.handles;
  entities = entities_.ids();
  fields = record_.fields.data();
  size = static_cast<uint32_t>(record_.fields.size());
  return Kyad::eOk;
}

void KyDbProxyEntityImp::setEntities(std::vector<KyDbObjectId> ids) {
  entities_.assign(std::move(ids));
  box_.dropExtents();
}

ErrorStatus KyDbProxyEntityImp::AddEnt(KyDbEntity* entity) {
  if (!database()) return Kyad::eNoDatabase;
  if (object()->isWriteEnabled()) assertWriteEnabledEx(KyDb::kChangeUndoes | KyDb::kChangeShared, true);
  box_.dropExtents();
  return entities_.add(entity);
}
