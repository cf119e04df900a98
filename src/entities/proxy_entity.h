#pragma once

#include <utility>
#include <vector>

#include "database/objects/tessellated_data.h"

class KyDbProxyEntityImp;

// Stands in for an object whose class this program can't make. It has no geometry of its own, only entities
// that show what the object looks like.
class KyDbProxyEntity : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(KyDbProxyEntity)
  KyDbProxyEntity();

  // Only of proxies that came with nothing but these.
  std::vector<KyDbObjectId> GetInnerListId() const override;
  void SetInnerListId(std::vector<KyDbObjectId> ids) override;

  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;

  KyDbProxyEntityImp* getProxyEntityImp() const;
};

class KyDbProxyEntityImp : public KyDbEntityImpODDrawing {
 public:
  enum ProxyType : int8_t {
    kRecordOfExtension = 1,  // kept as it is, for a program that knows the class
    kEntities = 2,
    kUnknownObject = 3,  // there is nothing to show or to keep
  };
  // The class that the proxy stands for.
  struct ItsClass {
    QvStringA name;
    int16_t number = 0, version = 1;
    bool isEntity = true;
  };
  struct Record {
    std::vector<KyDbHandle> handles;  // of the objects that the fields refer to
    kds_binary fields;
  };

  ProxyType GetProxyType() const { return type_; }
  const ItsClass& GetProxyClass() const { return class_; }
  void SetProxyClass(ItsClass itsClass) { class_ = std::move(itsClass); }

  void SetQvSystemEntityData() { type_ = kUnknownObject; }
  // The proxy owns the entities from then on.
  void SetQvCustomEntityData(Record record, std::vector<KyDbObjectId> entities);
  // Null when there is none, as in a copy.
  const Record* GetQvCustomEntityData() const {
    return type_ == kRecordOfExtension && class_.number != 0 ? &record_ : nullptr;
  }
  const std::vector<KyDbObjectId>& GetEnttityIds() const { return entities_; }
  void setEntityIds(std::vector<KyDbObjectId> entities);
  // eNoDatabase for a proxy in no drawing.
  Kyad::ErrorStatus AddEnt(KyDbEntity* entity);

  // As the program called the class that made the drawing.
  const QvStringA& OdOriginalClassName() const { return originalClassName_; }
  void setOdOriginalClassName(const QvStringA& name) { originalClassName_ = name; }
  const resbuf* GetEntData() const { return data_.get(); }
  void SetEntData(resbuf* chain) { data_.reset(chain); }

  void fields(QvFields& f);

 private:
  ProxyType type_ = kEntities;
  ItsClass class_;
  Record record_;
  std::vector<KyDbObjectId> entities_;
  QvStringA originalClassName_;
  QvResbufChain data_;
};
