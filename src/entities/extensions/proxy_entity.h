#pragma once

#include <utility>
#include <vector>

#include "database/objects/owned_entities.h"
#include "database/objects/tessellated_data.h"

class KyDbProxyEntityImp;

// Stands in for an object whose class this program can't make. It has no geometry of its own, only entities
// that show what the object looks like: these are drawn, measured, moved and exploded in its place.
class KyDbProxyEntity : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(KyDbProxyEntity)
  KyDbProxyEntity();

  bool worldDraw(KyGiWorldDraw* draw) override;
  // eUnsupported when none of its entities has a box.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // Moves its entities as a block reference would place them.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override;
  Kyad::ErrorStatus setSubEntityColor(const KyCmColor& color);

  // The entities that show the object. Only a proxy of the type `kEntities` tells and takes them here.
  std::vector<KyDbObjectId> GetInnerListId() const override;
  void SetInnerListId(std::vector<KyDbObjectId> ids) override;
  void copyOwnedFrom(const KyDbEntity& source, const CopyAll& copyAll) override;
  void finishCopy(const KyDbEntity& source, const KyDbCloneIdMapping* mapping) override;
  // Those of the kept record. Other proxies have none, and take none.
  KyDbObjectId linetypeId() const override;
  Kyad::ErrorStatus setLinetype(KyDbObjectId linetype, bool doSubents = true) override;
  double linetypeScale() const override;
  Kyad::ErrorStatus setLinetypeScale(double scale, bool doSubents = true) override;
  KyDb::LineWeight lineWeight() const override;
  Kyad::ErrorStatus setLineWeight(KyDb::LineWeight weight, bool doSubents = true) override;
  KyDbObjectId GetInnerId() const override;
  void SetInnerId(KyDbObjectId block) override;
  std::vector<KyDbObjectId> GetInnerFileListId() const override;
  void SetInnerFileListId(std::vector<KyDbObjectId> ids) override;
  std::vector<KyDbObjectId> furtherReferences() const override;
  void joinedDrawing() override;
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;

  KyDbProxyEntityImp* getProxyEntityImp() const;

 protected:
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;
};

class KyDbProxyEntityImp : public KyDbEntityImpODDrawing {
 public:
  static resbuf* kyutNewRb(int type) { return Qv::kyutNewRb(type); }
  // For a chain that only borrows its temporary objects.
  static int kyutRelRb(resbuf* chain);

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
  // How a drawing file codes the fields of objects. Bytes of one coding mean nothing in another.
  struct Coding {
    KyDb::KyDbQvEntityFileVersion version = KyDb::kCurrentEntityFileVersion;
    bool realsAsFloat = false, pointsAs2d = false;
    friend bool operator==(const Coding&, const Coding&) = default;
  };
  struct Record {
    std::vector<KyDbHandle> handles;  // of the objects that the fields refer to
    kds_binary fields;
    Coding coding = {};
    // What all entities have, as the proxy took it over from the fields; empty where nobody has read it.
    kds_binary commonFields = {};
    // What drawing files store apart from the fields, see `KyDbEntity::GetInnerId`.
    KyDbHandle linetype = {}, textStyle = {}, block = {};
    std::vector<KyDbHandle> fileList = {};

    template <class Use>
    void eachHandle(Use use) {
      for (std::vector<KyDbHandle>* list : {&handles, &fileList}) {
        for (KyDbHandle& handle : *list) use(handle);
      }
      for (KyDbHandle* handle : {&linetype, &textStyle, &block}) use(*handle);
    }
  };

  // The operations of `KyDbProxyEntity` with these names forward here. None checks that it may write.
  bool worldDraw(KyGiWorldDraw* draw) const;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache);
  KgeBox2d wholeBox(const KyGeMatrix2d& toPlane) const { return shown().wholeBox(toPlane); }
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform);
  Kyad::ErrorStatus explode(QvNewEntities& entities) const;
  Kyad::ErrorStatus setSubEntityColor(const KyCmColor& color);
  std::vector<KyDbObjectId> GetInnerListId() const;
  void SetInnerListId(std::vector<KyDbObjectId> ids);
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer);
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer);

  KyDbObjectId textStyle() const override { return idOf(record_.textStyle); }
  Kyad::ErrorStatus setTextStyle(KyDbObjectId style) override {
    return keepReference(record_.textStyle, style);
  }
  bool isShownByDataAlone() const override { return entities_.ids().empty(); }

  ProxyType GetProxyType() const { return type_; }
  const ItsClass& GetProxyClass() const { return class_; }
  void GetProxyClass(QvStringA& name, int16_t& number) const;
  void SetProxyClass(ItsClass itsClass) { class_ = std::move(itsClass); }
  void SetProxyClass(const QvStringA& name, int16_t number) { SetProxyClass({name, number}); }

  Kyad::ErrorStatus SetQvSystemEntityData();
  // The proxy owns the entities from then on.
  Kyad::ErrorStatus SetQvCustomEntityData(Record record, std::vector<KyDbObjectId> entities);
  // The kept record. Null when there is none, as in a plain clone.
  const Record* GetQvCustomEntityData() const {
    return type_ == kRecordOfExtension && class_.number != 0 ? &record_ : nullptr;
  }
  // Set and give the kept record in single pieces. The proxy frees the bytes that it is given, and those it
  // hands out stay its own.
  Kyad::ErrorStatus SetQvCustomEntityData(const std::vector<KyDbHandle>& handles,
                                          const std::vector<KyDbObjectId>& entities, void* fields,
                                          uint32_t size);
  Kyad::ErrorStatus GetQvCustomEntityData(std::vector<KyDbHandle>& handles,
                                          std::vector<KyDbObjectId>& entities, void*& fields, uint32_t& size);
  // What the object of a kept record owns. It is written back, and shown only if there is nothing else to
  // show.
  QvOwnedEntities& ownedByRecord() { return ownedByRecord_; }
  const QvOwnedEntities& ownedByRecord() const { return ownedByRecord_; }

  const std::vector<KyDbObjectId>& GetEnttityIds() const { return entities_.ids(); }
  void GetEnttityIds(std::vector<KyDbObjectId>& ids) const { ids = entities_.ids(); }
  // See `QvOwnedEntities::add`.
  Kyad::ErrorStatus AddEnt(KyDbEntity* entity);

  // What the program that made the drawing called the class.
  const QvStringA& OdOriginalClassName() const { return originalClassName_; }
  void setOdOriginalClassName(const QvStringA& name) { originalClassName_ = name; }
  // The proxy owns the chain, but not the temporary objects in it.
  resbuf* GetEntData() const { return data_.get(); }
  void SetEntData(resbuf* chain) { data_.reset(chain); }

 private:
  friend class KyDbProxyEntity;
  struct Release {
    void operator()(resbuf* chain) const { kyutRelRb(chain); }
  };

  // The entities of a module's `KyDbCustomEntity` stand among what it owns.
  const QvOwnedEntities& shown() const { return entities_.ids().empty() ? ownedByRecord_ : entities_; }
  void setEntities(std::vector<KyDbObjectId> ids);
  Kyad::ErrorStatus file(QvFields f);
  void fileKept(QvFields& f);
  KyDbObjectId idOf(KyDbHandle handle) const;
  // Stores a reference of a kept record.
  Kyad::ErrorStatus keepReference(KyDbHandle& place, KyDbObjectId id);

  ProxyType type_ = kEntities;
  ItsClass class_;
  Record record_;
  // Whatever the type is, so that they can be filed before it.
  float linetypeScale_ = 1;
  int16_t lineWeight_ = KyDb::kDefaultWeight;
  QvOwnedEntities entities_{*this}, ownedByRecord_{*this};
  KyDbEntityImpExtentsCache box_;
  uint32_t editsOfBox_ = 0;  // see `editsSeenBy`: its entities change without it
  QvStringA originalClassName_;
  std::unique_ptr<resbuf, Release> data_;
};
