#include "entities/proxy_entity.h"

#include "database/drawing/database.h"

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithDrawingData = 12;
constexpr int32_t kDrawingDataVersion = 3;

}  // namespace

KyDbProxyEntity::KyDbProxyEntity() : KyDbEntity(std::make_unique<KyDbProxyEntityImp>()) {}

KyDbProxyEntityImp* KyDbProxyEntity::getProxyEntityImp() const {
  return static_cast<KyDbProxyEntityImp*>(imp());
}

std::vector<KyDbObjectId> KyDbProxyEntity::GetInnerListId() const {
  // The other kinds answer with an empty list, even when entities came with their record.
  const KyDbProxyEntityImp& imp = *getProxyEntityImp();
  return imp.GetProxyType() == KyDbProxyEntityImp::kEntities ? imp.GetEnttityIds()
                                                             : std::vector<KyDbObjectId>();
}

void KyDbProxyEntity::SetInnerListId(std::vector<KyDbObjectId> ids) {
  KyDbProxyEntityImp& imp = *getProxyEntityImp();
  // For the other kinds the ids are dropped without an error.
  if (imp.GetProxyType() == KyDbProxyEntityImp::kEntities) imp.setEntityIds(std::move(ids));
}

Kyad::ErrorStatus KyDbProxyEntity::dwgInFields(KyDbDwgFiler* filer) {
  QvFields fields(*filer, QvFields::kRead, KyDbEntity::dwgInFields(filer));
  getProxyEntityImp()->fields(fields);
  // At version 11 reading stops after the proxy's own fields; from 12 on, drawing data follows
  // them.
  if (fields.status() != Kyad::eOk || filer->getEntityFileVersion() < kFirstVersionWithDrawingData) {
    return fields.status();
  }
  return dwgInFieldsForExDrawingEntity(filer, kDrawingDataVersion);
}

Kyad::ErrorStatus KyDbProxyEntity::dwgOutFields(KyDbDwgFiler* filer) const {
  QvFields fields(*filer, QvFields::kWrite, KyDbEntity::dwgOutFields(filer));
  getProxyEntityImp()->fields(fields);
  if (fields.status() != Kyad::eOk || filer->getEntityFileVersion() < kFirstVersionWithDrawingData) {
    return fields.status();
  }
  return dwgOutFieldsForExDrawingEntity(filer, kDrawingDataVersion);
}

void KyDbProxyEntityImp::fields(QvFields& f) {
  // The kind goes first because, on reading, it decides whether a name follows.
  f.Enum<&QvFields::Int16>(type_);
  if (type_ == kEntities) f.StringVar(originalClassName_);
}

void KyDbProxyEntityImp::SetQvCustomEntityData(Record record, std::vector<KyDbObjectId> entities) {
  type_ = kRecordOfExtension;
  record_ = std::move(record);
  setEntityIds(std::move(entities));
}

void KyDbProxyEntityImp::setEntityIds(std::vector<KyDbObjectId> entities) {
  entities_ = std::move(entities);
  for (const KyDbObjectId id : entities_) {
    const QvIdListDirectWriteObject entity(id);
    // An id that yields no object stays in the list without an owner being set.
    if (entity.GetObjectA()) entity.GetObjectA()->imp()->setOwnerId(objectId(), database());
  }
}

Kyad::ErrorStatus KyDbProxyEntityImp::AddEnt(KyDbEntity* entity) {
  if (!database()) return Kyad::eNoDatabase;
  KyDbObjectId id;
  // This comes first because it supplies the id; if it fails, owner and list stay unchanged.
  const Kyad::ErrorStatus status = database()->addKyDbObject(id, entity);
  if (status != Kyad::eOk) return status;
  entity->imp()->setOwnerId(objectId(), database());
  entities_.push_back(id);
  return Kyad::eOk;
}
