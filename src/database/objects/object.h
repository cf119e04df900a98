#pragma once

// What all objects of a drawing have in common: tables and their records, dictionaries, entities.
//
// An object is made with `new` and belongs to whoever holds it, until it is added to a drawing. From then on
// it has an id, and the drawing owns it. To look at it, `peekAs<Class>(id)` is enough. To change it, open it
// for write in a `KyDbObjectPointer`.
//
// Every setter first calls `assertWriteEnabled`. That refuses an object that isn't open for write, keeps a
// snapshot for undo, and takes what is displayed of the object out of the display. When the object is closed,
// undo, collaborators, the window and the reactors hear of the change.
//
// Many classes come in two parts. `KyDbObject` and what derives from it is what callers see; it checks and
// notifies. `KyDbObjectImp` and what derives from that holds data and checks nothing.

#include <cstdint>
#include <map>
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

// What a coming change of an object needs. Setters say it to `assertWriteEnabledEx`.
enum ChangeFlag : uint32_t {
  kChangesAttribute = 0x01,  // what is displayed stays until the object is closed
  kChangesDisplay = 0x02,    // what is displayed goes at once
  kChangeUndoes = 0x04,      // needs a snapshot for undo
  kChangeUnmarked = 0x08,    // doesn't count as a modification
  kChangesGeometry = 0x10,   // ready-made drawing data goes
  kChangeShared = 0x20,      // goes to collaborators
};

}  // namespace KyDb

// Reads past the groups of bytes that later versions of the engine may have appended to the fields of an
// object.
void skipLaterFields(KyDbDwgFiler& filer);

// Everything that can be in a drawing.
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
  // The object belongs to `owner` from now on, and to its drawing. Where `database` is null, the drawing is
  // found by the owner and its owners.
  Kyad::ErrorStatus setOwnerId(KyDbObjectId owner, KyDbDatabase* database = nullptr);

  bool isNewObject() const;  // it isn't in a drawing
  bool isErased() const;     // true also for an object that isn't in a drawing
  bool isWriteEnabled() const;
  bool isReadEnabled() const;
  bool isClose() const;
  // Whether the object is open for write and was changed, unless its drawing is exempt.
  bool isModifyState(bool (*isExempt)(KyDbDatabase*)) const;

  // What every setter calls first. Throws std::logic_error when the object is in a drawing and isn't open for
  // write. The arguments say what the coming change needs, and all are usually wanted:
  //
  //   undo      a snapshot, so that it can be undone
  //   display   the object is drawn anew
  //   modified  the object counts as modified
  //   redraw    what is displayed of it goes at once, and not only when the object is closed
  //   notify    `modified` is called
  //   geometry  ready-made drawing data is dropped
  //
  // `flags` are `ChangeFlag`s, which say the same.
  void assertWriteEnabled(bool undo = true, bool display = true, bool modified = true, bool redraw = true,
                          bool notify = true, bool geometry = true);
  void assertWriteEnabledEx(uint32_t flags, bool notify);
  void assertReadEnabled() const {}

  Kyad::ErrorStatus upgradeOpen();
  Kyad::ErrorStatus close();
  // As `close`, for destructors. When memory runs out, the object is closed without telling anybody.
  void closeSurely() noexcept;

  // Read and write all fields of the object. The filer knows meanwhile which object it is.
  Kyad::ErrorStatus dwgIn(KyDbDwgFiler* filer);
  Kyad::ErrorStatus dwgOut(KyDbDwgFiler* filer) const;

  KyDbObject* clone() const override;
  // Marks the object as erased, or with `false` as alive again. It stays in the drawing.
  virtual Kyad::ErrorStatus erase(bool erasing = true);
  virtual Kyad::ErrorStatus clear();
  virtual Kyad::ErrorStatus copyFrom(const KyRxObject* source);
  virtual Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer);
  virtual Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const;
  // Makes a copy for another place or drawing, and copies of what it refers to; see id_mapping.h. `mapping`
  // owns a copy until it is added to a drawing.
  virtual Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const;
  virtual Kyad::ErrorStatus applyPartialUndo(KyDbDwgFiler* filer, const KyRxClass* itsClass);
  // Draws the object. False when it drew nothing of its own.
  virtual bool worldDraw(KyGiWorldDraw* draw);
  // Whole documents that an object carries. Drawing files store them apart from its fields.
  virtual std::vector<kds_binary> GetInnerAryBinData() const { return {}; }
  virtual void SetInnerAryBinData(std::vector<kds_binary>) {}

  // About how many bytes the object holds beyond its own few hundred, where that can be many.
  virtual size_t heldMemory() const { return 0; }

  // Called when something happens to the object itself.
  virtual void OnCoordinateEvent(void*) {}
  virtual void OnObjectCloseEvent() {}
  virtual void OnObjectAttributeModiftEvent(uint32_t) {}
  virtual void objectClose(const KyDbObject*) {}
  virtual void erased(const KyDbObject*, bool) {}
  virtual void goodbye(const KyDbObject*) {}
  virtual void modified(const KyDbObject*) {}

  // Extended data, by application name in any letter case.
  virtual Kyad::ErrorStatus setXData(const resbuf* chain);
  // A copy of the application's data, which the caller releases. Without a name that of all applications.
  virtual resbuf* xData(const char* application = nullptr) const;
  const resbuf* getConstXData(const char* application) const;
  bool isHaveExData(const char* application) const;
  Kyad::ErrorStatus delXData(const QvStringA& application);
  const QvExtendedData* GetInnerExData() const;
  void SetInnerExData(QvExtendedData data);
  // A text of any length as an application's whole data, stored in pieces. Whoever writes one has called
  // `assertWriteEnabled` before.
  bool SegmentedWritingStringxData(const QvStringA& application, const QvStringA& text);
  bool SegmentedReadStringxData(const QvStringA& application, QvStringA& text) const;
  bool isAnnotativeByXdata() const;
  // Single values of extended data, see `QvEntityxData`.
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

  // Files what a whole family of classes, such as the entities, has in common. It stands after the fields of
  // `KyDbObject`.
  virtual void familyFields(QvFields&) {}

  // A new object of the same class, to which the filer has carried the fields. The filer still holds them
  // afterwards. Null when the class makes no objects.
  std::unique_ptr<KyDbObject> copyThrough(KyDbDwgFilerImplement& filer) const;

  // The whole of a simple setter: checks that the object may be written, and stores the value.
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

// An object's identity and state, without any check.
class KyDbObjectImp : public platform::InObjectMemory {
 public:
  // The bits of the flag word. Some belong to classes of later rooms.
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

  // The `ChangeRecorder::mark` at which undo took its last snapshot of the object. It takes one for each
  // mark.
  uint32_t undoNumber() const { return undoNumber_; }
  void setUndoNumber(uint32_t number) { undoNumber_ = number; }

  // As `KyDbObject::assertWriteEnabled`. With `shared` collaborators learn of the change.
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
  // False for an object that isn't in a drawing.
  bool getOpenStatus(KyDb::OpenMode& mode) const;
  // Where `eraseAllFrom` gives the list that owns the object, one that was erased and cleared is deleted.
  Kyad::ErrorStatus close(QvIdList* eraseAllFrom = nullptr);
  // What a close reports, for a change that a collaborator made.
  Kyad::ErrorStatus coordinateWriteClose(bool added);
  Kyad::ErrorStatus erase(bool erasing);
  static inline uint64_t erasures = 0;  // rises when any object is erased or brought back

  // Call the object's functions `erased`, `goodbye` and so on. While such a call runs, another one of the
  // same kind does nothing and answers false.
  bool Notifyerased(bool erasing);
  bool Notifygoodbye();
  bool Notifymodified();
  bool NotifyobjectClose();

  // Extended data and extension dictionary. Most objects have neither, and pay only for one pointer.
  const QvExtendedData* extendedData() const;
  void setMapExData(QvExtendedData data);
  void FreeXdata() { setMapExData({}); }
  // The application's name is in capitals. A null chain removes its data.
  void setExtendedData(const QvStringA& application, QvResbufChain chain);
  // Where the values of an application that has data stand. With many values this is kept until they are
  // replaced.
  std::shared_ptr<QvValuePlaces> valuePlaces(const QvStringA& application);
  KyDbObjectId extensionDictionary() const;
  void setExtensionDictionary(KyDbObjectId dictionary);
  // Gives the object an extension dictionary, if it has none, and brings back an erased one. `handle`, if
  // given, says which handle a new dictionary is to have, and afterwards which one it got.
  Kyad::ErrorStatus createExtensionDictionary(KyDbHandle* handle = nullptr);
  bool clearDictionary();
  bool copyDictionary(const KyDbObjectImp& source);

 protected:
  // The whole of a simple setter.
  template <class Place, class Value>
  static Kyad::ErrorStatus keep(Place& place, const Value& value) {
    place = value;
    return Kyad::eOk;
  }

 private:
  struct Extras {
    QvExtendedData data;
    std::map<QvStringA, std::shared_ptr<QvValuePlaces>> places;  // of long data
    KyDbObjectId dictionary;
  };
  Extras& extras();

  // The members that every change of the object uses come first, so that they lie together in memory.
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
