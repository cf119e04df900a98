#pragma once

#include <memory>
#include <vector>

#include "database/objects/owned_entities.h"
#include "entities/extensions/field_store.h"

class KyDbCustomEntityImp : public KyDbEntityImp {
 public:
  KyDbObjectId textStyle() const override { return textStyle_; }
  Kyad::ErrorStatus setTextStyle(KyDbObjectId style) override {
    textStyle_ = style;
    return Kyad::eOk;
  }

 private:
  KyDbObjectId textStyle_;
};

// An entity of a kind that is defined outside the engine: a type name, named values, and entities that show
// it. It has no box, and neither moves nor explodes.
class KyDbCustomEntity : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(KyDbCustomEntity)
  KyDbCustomEntity() : KyDbEntity(std::make_unique<KyDbCustomEntityImp>()) {}

  // Whoever changes name or values calls `assertWrite` first. A null name changes nothing.
  const char* getTypeName() const { return typeName_.c_str(); }
  void setTypeName(const char* name);
  // The named values, for a `KyDbCustomEntityDwgFiler` to read and write.
  QvFieldMap* getMap() { return &values_; }
  void clearData() { values_.clear(); }
  // `assertWriteEnabled` with all its switches on.
  void assertWrite(bool = true, bool = true, bool = true, bool = true, bool = true) { assertWriteEnabled(); }

  // Numbers for the defining program; neither is filed.
  int32_t getCustomid() const { return customId_; }
  int32_t getTempid() const { return tempId_; }
  void setTempid(int32_t id) { tempId_ = id; }
  KyDbCustomEntity* getThis() { return this; }
  // The engine has no script that defines such entities, so there is nothing to exchange with one.
  void syncData(bool) {}
  bool freeJsObject() { return true; }
  bool relationJsObject() { return true; }
  Kyad::ErrorStatus explode_imp(QvNewEntities&) const { return Kyad::eOk; }

  const std::vector<KyDbObjectId>* getPreViewEntity() const override { return &preview_.ids(); }
  // Erases the entities that show it, to make room for new ones; that can't be undone.
  void createPreViewEntity();
  std::vector<KyDbObjectId> GetInnerListId() const override { return preview_.ids(); }
  void SetInnerListId(std::vector<KyDbObjectId> ids) override { preview_.assign(std::move(ids)); }
  void joinedDrawing() override { preview_.claim(); }

  bool worldDraw(KyGiWorldDraw* draw) override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d&) override { return Kyad::eOk; }
  // Places the entities that show it.
  Kyad::ErrorStatus placeBy(const KyGeMatrix3d& transform) override;
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override { return explode_imp(entities); }
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;

 protected:
  void clearOsnapEntity() { snapEntities_.clear(); }
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override { return preview_.wholeBox(toPlane); }

  // For derived classes to fill: entities in no drawing that answer for its snap points.
  std::vector<std::unique_ptr<KyDbEntity>> snapEntities_;
  int32_t customId_ = 0;

 private:
  Kyad::ErrorStatus file(KyDbDwgFiler& filer, QvFields::Direction direction);

  QvStringA typeName_;
  int32_t tempId_ = 0;
  QvFieldMap values_;
  QvOwnedEntities preview_{*imp()};
};
