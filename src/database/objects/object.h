#pragma once

#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "database/ids/handle.h"
#include "database/ids/id_list.h"
#include "database/ids/object_id.h"
#include "database/objects/extended_data_values.h"
#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"
#include "database/values/filer.h"
#include "database/values/result_buffer.h"

class KyDbCloneIdMapping;
class KyDbDatabase;
class KyDbDwgFilerImplement;
class KyDbObjectImp;
class KyGiWorldDraw;

namespace KyDb {

// What a change needs, as write checks hand it on.
enum ChangeFlag : uint32_t {
  kChangesAttribute = 0x01,  // what is displayed stays until the object is closed
  kChangesDisplay = 0x02,    // what is displayed goes at once
  kChangeUndoes = 0x04,      // needs a snapshot for undo
  kChangeUnmarked = 0x08,    // doesn't count as a modification
  kChangesGeometry = 0x10,   // ready-made drawing data goes
  kChangeShared = 0x20,      // goes to collaborators
};

}  // namespace KyDb

// Later versions append groups of bytes to the fields of an object. Those we don't know are passed over.
void skipLaterFields(KyDbDwgFiler& filer);

// Everything that lives in a drawing. An object without an id belongs to whoever holds it.
class KyDbObject : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyDbObject)
  KyDbObject();
  ~KyDbObject() override;
  KyDbObject(const KyDbObject&) = delete;
  KyDbObject& operator=(const KyDbObject&) = delete;

  KyDbObjectId objectId() const;
  KyDbObjectId ownerId() const;
  KyDbDatabase* database() const;
  void getAcDbHandle(KyDbHandle& handle) const;
  int32_t getIndexId() const;
  // Without a database it is found by walking the owners.
  Kyad::ErrorStatus setOwnerId(KyDbObjectId owner, KyDbDatabase* database = nullptr);

  bool isNewObject() const;  // in no drawing yet
  bool isErased() const;     // true also for an object in no drawing
  bool isWriteEnabled() const;
  bool isReadEnabled() const;
  bool isClose() const;
  bool isModifyState(bool (*isExempt)(KyDbDatabase*)) const;

  // What every setter calls first. Throws std::logic_error when the object isn't open for write. The switches
  // say what the coming change needs: an undo snapshot, a new display, the modified mark, dropping what is
  // displayed now, the `modified` notification, dropping ready-made drawing data. `flags` are ChangeFlags.
  void assertWriteEnabled(bool undo = true, bool display = true, bool modified = true, bool redraw = true,
                          bool notify = true, bool geometry = true);
  void assertWriteEnabledEx(uint32_t flags, bool notify);
  void assertReadEnabled() const {}

  Kyad::ErrorStatus upgradeOpen();
  Kyad::ErrorStatus close();
  // For destructors. Where memory for the announcements is missing, the object is closed without them.
  void closeSurely() noexcept;

  // The whole object, with the filer told which one it is.
  Kyad::ErrorStatus dwgIn(KyDbDwgFiler* filer);
  Kyad::ErrorStatus dwgOut(KyDbDwgFiler* filer) const;

  KyDbObject* clone() const override;
  // Erased objects stay in the drawing and can be brought back.
  virtual Kyad::ErrorStatus erase(bool erasing = true);
  virtual Kyad::ErrorStatus clear();
  virtual Kyad::ErrorStatus copyFrom(const KyRxObject* source);
  virtual Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer);
  virtual Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const;
  // The copy is in no drawing; `mapping` owns it until it is added to one.
  virtual Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const;
  virtual Kyad::ErrorStatus applyPartialUndo(KyDbDwgFiler* filer, const KyRxClass* itsClass);
  // False when the object drew nothing of its own.
  virtual bool worldDraw(KyGiWorldDraw* draw);
  // Whole documents that an object carries; files keep them apart from its fields.
  virtual std::vector<kds_binary> GetInnerAryBinData() const { return {}; }
  virtual void SetInnerAryBinData(std::vector<kds_binary>) {}

  // What the object holds beyond its own few hundred bytes, where that can be much. Roughly, in bytes.
  virtual size_t heldMemory() const { return 0; }

  // What the object is told of itself.
  virtual void OnCoordinateEvent(void*) {}
  virtual void OnObjectCloseEvent() {}
  virtual void OnObjectAttributeModiftEvent(uint32_t) {}
  virtual void objectClose(const KyDbObject*) {}
  virtual void erased(const KyDbObject*, bool) {}
  virtual void goodbye(const KyDbObject*) {}
  virtual void modified(const KyDbObject*) {}

  // Extended data, by application name in any letter case.
  virtual Kyad::ErrorStatus setXData(const resbuf* chain);
  // A copy that the caller releases; all applications' data without a name.
  virtual resbuf* xData(const char* application = nullptr) const;
  const resbuf* getConstXData(const char* application) const;
  bool isHaveExData(const char* application) const;
  Kyad::ErrorStatus delXData(const QvStringA& application);
  const QvExtendedData* GetInnerExData() const;
  void SetInnerExData(QvExtendedData data);
  // Texts of any length, stored in pieces. The caller has checked that it may write.
  bool SegmentedWritingStringxData(const QvStringA& application, const QvStringA& text);
  bool SegmentedReadStringxData(const QvStringA& application, QvStringA& text) const;
  bool isAnnotativeByXdata() const;
  // Single values, see QvEntityxData.
  template <class T>
  int GetxData(const char* application, T& value, int16_t code, int32_t index) const {
    return singleValues().GetxData(application, value, code, index);
  }
  template <class T>
  bool SetxData(const char* application, const T& value, int16_t code, int32_t index) {
    return singleValues().SetxData(application, value, code, index);
  }
  bool DeleteXData(const char* application, std::vector<QvStringA>& removed) {
    return singleValues().DeleteXData(application, removed);
  }
  int GetAllAppName(std::vector<QvStringA>& names) const { return singleValues().GetAllAppName(names); }

  KyDbObjectId extensionDictionary() const;
  Kyad::ErrorStatus createExtensionDictionary();

  // The implementation, for the engine's own rooms.
  KyDbObjectImp* imp() const { return imp_.get(); }

 protected:
  explicit KyDbObject(std::unique_ptr<KyDbObjectImp> imp);

  // What a whole family of classes, such as the entities, files behind the fields of every object.
  virtual void familyFields(QvFields&) {}

  // A new object of the same class with what the filer carries, and the filer with all values; null when the
  // class makes no objects.
  std::unique_ptr<KyDbObject> copyThrough(KyDbDwgFilerImplement& filer) const;

  // All that most setters do.
  template <class T>
  Kyad::ErrorStatus store(T& place, std::type_identity_t<T> value) {
    assertWriteEnabled();
    place = std::move(value);
    return Kyad::eOk;
  }

 private:
  Kyad::ErrorStatus readOwnFields(KyDbDwgFiler* filer);
  Kyad::ErrorStatus writeOwnFields(KyDbDwgFiler* filer) const;
  QvEntityxData singleValues() const { return QvEntityxData(const_cast<KyDbObject*>(this)); }

  std::unique_ptr<KyDbObjectImp> imp_;
};

// An object's identity and state.
class KyDbObjectImp : public platform::InObjectMemory {
 public:
  // Every bit of the flag word, for all rooms.
  enum Flag : uint16_t {
    kInClose = 0x0001,
    kInGoodbye = 0x0008,
    kInErased = 0x0010,
    kInModified = 0x0020,
    kEdited = 0x0040,
    kInvisible = 0x0100,
    kExtendedData = 0x0200,
    kExtensionDictionary = 0x0400,
    kClosedPolyline = 0x0800,
    kUpdateFragments = 0x1000,
  };

  explicit KyDbObjectImp(KyDbObject* object = nullptr) : object_(object) {}
  virtual ~KyDbObjectImp();
  KyDbObjectImp(const KyDbObjectImp&) = delete;
  KyDbObjectImp& operator=(const KyDbObjectImp&) = delete;

  KyDbObject* object() const { return object_; }
  void setObject(KyDbObject* object) { object_ = object; }
  KyDbObjectId objectId() const { return KyDbObjectId(record_); }
  QvIdRecord* record() const { return record_; }  // null while the object stands in no drawing
  void SetId(KyDbObjectId id) { record_ = id.record(); }
  KyDbObjectId ownerId() const { return owner_; }
  void setOwner(KyDbObjectId owner) { owner_ = owner; }
  Kyad::ErrorStatus setOwnerId(KyDbObjectId owner, KyDbDatabase* database);
  KyDbDatabase* database() const { return database_; }
  void SetDatabase(KyDbDatabase* database) { database_ = database; }
  KyDbHandle handle() const { return handle_; }
  void setAcDbHandle(KyDbHandle handle) { handle_ = handle; }
  int32_t idIndex() const { return idIndex_; }
  void SetIdIndex(int32_t index) { idIndex_ = index; }

  bool has(uint16_t mask) const { return (flags_ & mask) != 0; }
  void set(uint16_t mask, bool on) {
    flags_ = on ? static_cast<uint16_t>(flags_ | mask) : static_cast<uint16_t>(flags_ & ~mask);
  }

  // The running number of undo at the last snapshot: one snapshot for each.
  uint32_t undoNumber() const { return undoNumber_; }
  void setUndoNumber(uint32_t number) { undoNumber_ = number; }

  // See KyDbObject; with `shared` the change goes to collaborators.
  void assertWriteEnabled(bool undo, bool display, bool modified, bool redraw, bool notify, bool geometry,
                          bool shared) {
    uint32_t flags = 0;
    if (undo) flags |= KyDb::kChangeUndoes;
    if (display) flags |= redraw ? KyDb::kChangesDisplay : KyDb::kChangesAttribute;
    if (!modified) flags |= KyDb::kChangeUnmarked;
    if (geometry) flags |= KyDb::kChangesGeometry;
    if (shared) flags |= KyDb::kChangeShared;
    assertWriteEnabledEx(flags, notify);
  }
  void assertWriteEnabledEx(uint32_t flags, bool notify);
  // False only without an id.
  bool getOpenStatus(KyDb::OpenMode& mode) const;
  // `eraseAllFrom` is the list of objects that are being deleted in bulk.
  Kyad::ErrorStatus close(QvIdList* eraseAllFrom = nullptr);
  Kyad::ErrorStatus coordinateWriteClose(bool added);
  Kyad::ErrorStatus erase(bool erasing);

  // Each does nothing and answers false while it runs already.
  bool Notifyerased(bool erasing);
  bool Notifygoodbye();
  bool Notifymodified();
  bool NotifyobjectClose();

  // Extended data and extension dictionary. Most objects have neither and pay for one pointer.
  const QvExtendedData* extendedData() const;
  void setMapExData(QvExtendedData data);
  void FreeXdata() { setMapExData({}); }
  // Under a name in capitals. Without a chain the application's data goes.
  void setExtendedData(const QvStringA& application, QvResbufChain chain);
  KyDbObjectId extensionDictionary() const;
  void setExtensionDictionary(KyDbObjectId dictionary);
  // One that was erased comes back. `handle`, if given, is the one that a new dictionary is to have, and
  // afterwards the one that it got.
  Kyad::ErrorStatus createExtensionDictionary(KyDbHandle* handle = nullptr);
  bool clearDictionary();
  bool copyDictionary(const KyDbObjectImp& source);

 protected:
  // All that most setters do.
  template <class Place, class Value>
  static Kyad::ErrorStatus keep(Place& place, const Value& value) {
    place = value;
    return Kyad::eOk;
  }

 private:
  struct Extras {
    QvExtendedData data;
    KyDbObjectId dictionary;
  };
  Extras& extras();

  // What a change of the object touches stands together.
  KyDbObject* object_;
  QvIdRecord* record_ = nullptr;
  KyDbDatabase* database_ = nullptr;
  KyDbObjectId owner_;
  uint16_t flags_ = 0;
  uint32_t undoNumber_ = 0;
  int32_t idIndex_ = 0;
  KyDbHandle handle_;
  std::unique_ptr<Extras> extras_;
};

inline KyDbObjectId KyDbObject::objectId() const { return imp_->objectId(); }
inline KyDbObjectId KyDbObject::ownerId() const { return imp_->ownerId(); }
inline KyDbDatabase* KyDbObject::database() const { return imp_->database(); }
inline bool KyDbObject::isWriteEnabled() const {
  const QvIdRecord* record = imp_->record();
  return record && record->openMode == QvIdRecord::kOpenForWrite;
}
inline void KyDbObject::assertWriteEnabled(bool undo, bool display, bool modified, bool redraw, bool notify,
                                           bool geometry) {
  imp_->assertWriteEnabled(undo, display, modified, redraw, notify, geometry, true);
}
inline void KyDbObject::assertWriteEnabledEx(uint32_t flags, bool notify) {
  imp_->assertWriteEnabledEx(flags, notify);
}
inline Kyad::ErrorStatus KyDbObject::close() { return imp_->close(); }
