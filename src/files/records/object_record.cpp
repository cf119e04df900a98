// The record of an object in a drawing file:
//
//   head             number of the class, or -2 and its name; version of its fields; the object's word;
//                    flags; handle
//   preview          only for classes of extensions: handles to which the fields refer, simple entities
//                    that show the object, and the length of the fields
//   fields           what the object files
//   documents        whole documents that it carries
//   entity part      only for entities: layer, linetype, text style, further references, and the records
//                    of the objects that it owns
//   extended data
//   dictionary       only if the object has an extension dictionary: its handle, and the dictionary
//
// A program that doesn't know the class of an extension keeps preview and fields, shows the simple entities,
// and writes everything back when it saves the drawing. In the fields it changes only what all entities have.

#include "files/records/object_record.h"

#include <algorithm>
#include <limits>
#include <memory>

#include "database/objects/dictionary.h"
#include "database/runtime/class_list.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/text_style_record.h"
#include "entities/extensions/proxy_entity.h"
#include "files/records/dictionary_section.h"
#include "files/records/filer.h"
#include "files/records/preview.h"
#include "files/records/value_chain.h"
#include "foundation/scoped.h"

namespace {

enum Flag : uint8_t {
  kHasDictionary = 0x02,
  kIsExtension = 0x08,  // the record has a preview
  kIsEntity = 0x10,
  kIsUpgradable = 0x20,  // later versions may append fields
  kHasInnerId = 0x40,
};

constexpr int16_t kNamedClass = -2;  // it has no number

using ItsClass = KyDbProxyEntityImp::ItsClass;
using Record = KyDbProxyEntityImp::Record;
using Coding = KyDbProxyEntityImp::Coding;

constexpr int32_t kFirstRevisionWithDictionaries = 3, kFirstRevisionWithAllExtendedData = 4;

// What all entities have, as drawing files code it. It comes first in their fields.
kds_binary commonFieldsOf(const KyDbEntity& entity, const QvFileState& file) {
  QvFileWriteStreamMemory bytes;
  bytes.allocate(128);  // they take less
  bytes.setup(file.stream->realsAsFloat, file.stream->pointsAs2d);
  QvFileWrite apart(file.database, bytes);
  QvFileFiler filer(apart, entity.isA()->getEntityVersion());
  entity.KyDbEntity::dwgOutFields(&filer);
  return {bytes.bytes().begin(), bytes.bytes().end()};
}

Kyad::ErrorStatus writeRecord(QvFileWrite& file, const KyDbObject& object, bool isPart);

class ObjectWriter {
 public:
  // `isPart` is set for the simple entities of a preview, which are written without an extension dictionary.
  ObjectWriter(QvFileWrite& file, const KyDbObject& object, bool isPart)
      : file_(file),
        stream_(*file.stream),
        object_(object),
        class_(*object.isA()),
        entity_(KyDbEntity::cast(&object)) {
    if (const auto* proxy = KyDbProxyEntity::cast(entity_)) {
      proxy_ = proxy->getProxyEntityImp();
      kept_ = proxy_->GetQvCustomEntityData();
      if (kept_ && !proxy_->GetProxyClass().isEntity) entity_ = nullptr;
    }
    if (entity_) innerId_ = entity_->GetInnerId();
    const KyDbObjectId dictionary = object.extensionDictionary();
    if (!isPart && !dictionary.isObjectEraseSataus()) dictionary_ = peekAs<KyDbDictionary>(dictionary);
  }

  void write() {
    if (proxy_ && proxy_->GetProxyType() == KyDbProxyEntityImp::kUnknownObject) {
      file_.fail(Kyad::eProxyOfUnknownClass, "nothing is known of the object");
      return;
    }
    writeHead();
    if (kept_) {
      writeKeptRecord();
    } else {
      if (!class_.IsSystemEntity()) writePreview();
      writeFields();
    }
    writeInnerData();
    if (entity_) writeEntityPart();
    QvFileExData::write(file_, object_);
    if (!dictionary_ || file_.status() != Kyad::eOk) return;
    stream_.put(handleOf(*dictionary_));
    QvFileDictionary::write(file_, *dictionary_);
  }

 private:
  std::string className() const {
    const ItsClass& itsClass = proxy_->GetProxyClass();
    return itsClass.name.empty() ? std::to_string(itsClass.number) : ansiToUtf8(itsClass.name);
  }

  static uint64_t handleOf(const KyDbObject& object) { return object.imp()->handle().value(); }

  void writeHead() {
    // A proxy for an object of an extension is written as that object, with the class that it had in its
    // file.
    const ItsClass* kept = kept_ ? &proxy_->GetProxyClass() : nullptr;
    const int16_t number = kept ? kept->number : class_.GetFileId();
    stream_.put(number);
    if (number == kNamedClass) writeText(file_, kept ? kept->name : class_.name());
    stream_.put(kept ? kept->version : class_.getEntityVersion());
    file_.writeId(object_.objectId());
    uint8_t flags = 0;
    if (dictionary_) flags |= kHasDictionary;
    if (kept_ || !class_.IsSystemEntity()) flags |= kIsExtension;
    if (entity_) flags |= kIsEntity;
    if (class_.isUpgrade()) flags |= kIsUpgradable;
    if (!innerId_.isNull()) flags |= kHasInnerId;
    stream_.put(flags);
    stream_.put(handleOf(object_));
  }

  // Writes a number of things in as many bytes as files have for it. A drawing that has more can't be saved.
  template <class Count>
  bool writeCount(size_t count, const char* what) {
    if (count > std::numeric_limits<Count>::max()) {
      file_.fail(Kyad::eInvalidInput, std::to_string(count) + ' ' + what);
      return false;
    }
    return stream_.put(static_cast<Count>(count)) == Kyad::eOk;
  }
  template <class Bytes>
  void writeBytes(const Bytes& bytes) {
    stream_.put(static_cast<uint32_t>(bytes.size()));
    stream_.write(bytes.data(), static_cast<uint32_t>(bytes.size()));
  }

  // The number of bytes that the object's fields will take. `handles` gets those of the objects to which they
  // refer.
  uint32_t measure(const KyDbObject& object, std::vector<uint64_t>* handles = nullptr) {
    QvFileWriteStreamMemorySize size;
    size.setup(stream_.realsAsFloat, stream_.pointsAs2d);
    QvFileWrite counting(file_.database, size, QvFileWords::kHandles);
    QvFileFiler filer(counting, object.isA()->getEntityVersion(), handles);
    object.dwgOut(&filer);
    return size.tell();
  }

  void writePart(const KyDbObject& part) {
    const KyRxClass* itsClass = part.isA();
    if (!itsClass || !itsClass->IsSystemEntity()) {
      file_.fail(Kyad::ePartOfExtension,
                 std::string("a part is a ") + (itsClass ? itsClass->name() : "stranger"));
      return;
    }
    stream_.put(measure(part));
    writeRecord(file_, part, true);
  }

  void writePreview() {
    std::vector<uint64_t> handles;
    const uint32_t length = measure(object_, &handles);
    std::erase(handles, 0);
    stream_.put(static_cast<uint32_t>(handles.size()));
    stream_.write(handles.data(), static_cast<uint32_t>(handles.size() * sizeof(uint64_t)));

    std::vector<std::unique_ptr<KyDbEntity>> parts;
    if (entity_ && !entity_->getPreViewEntity()) parts = previewOf(*entity_);
    stream_.put(static_cast<uint16_t>(parts.size()));
    for (const auto& part : parts) {
      if (file_.status() == Kyad::eOk) writePart(*part);
    }
    stream_.put(length);
  }

  void writeFields() {
    const uint32_t start = stream_.tell();
    QvFileFiler filer(file_, class_.getEntityVersion());
    const Kyad::ErrorStatus status = object_.dwgOut(&filer);
    if (status != Kyad::eOk) file_.fail(status, "its fields can't be written");
    const uint64_t word = file_.wordOf(object_.objectId());
    if (word != 0) file_.addIndexEntry(word, stream_.tell() - start);
  }

  void writeKeptRecord() {
    if (kept_->coding != Coding{KyDb::kCurrentEntityFileVersion, stream_.realsAsFloat, stream_.pointsAs2d}) {
      file_.fail(Kyad::eOtherCoding, "an older or flat file has this object of the class \"" + className() +
                                         "\", which only a program that knows the class can save");
      return;
    }
    stream_.put(static_cast<uint32_t>(kept_->handles.size()));
    for (const KyDbHandle handle : kept_->handles) stream_.put(handle.value());
    writeOwned(proxy_->GetEnttityIds(), [this](const KyDbObject& part) { writePart(part); });
    writeKeptFields();
  }

  // What all entities have may have changed since, by a script or a merge. A proxy lacks the thickness, so
  // that keeps its bytes.
  void writeKeptFields() {
    const kds_binary& before = kept_->commonFields;
    const kds_binary now = before.empty() ? before : commonFieldsOf(*entity_, file_);
    if (now == before) return writeBytes(kept_->fields);
    kds_binary fields = kept_->fields;
    for (size_t i = 0; i < now.size(); ++i) {
      if (now[i] != before[i]) fields[i] = now[i];
    }
    writeBytes(fields);
  }

  template <class Write>
  void writeOwned(std::vector<KyDbObjectId> ids, Write write) {
    std::erase_if(ids, [](KyDbObjectId id) { return id.isObjectEraseSataus(); });
    if (!writeCount<uint16_t>(ids.size(), "owned objects")) return;
    for (const KyDbObjectId id : ids) {
      if (file_.status() == Kyad::eOk) write(*id.peek());
    }
  }

  void writeInnerData() {
    const std::vector<kds_binary> items = object_.GetInnerAryBinData();
    if (!writeCount<uint16_t>(items.size(), "documents")) return;
    for (const kds_binary& item : items) writeBytes(item);
  }

  void writeEntityPart() {
    file_.writeId(entity_->layerId());
    file_.writeId(entity_->linetypeId());
    file_.writeId(entity_->textStyle());
    if (!innerId_.isNull()) file_.writeId(innerId_);
    const std::vector<KyDbObjectId> referred = entity_->GetInnerFileListId();
    if (!writeCount<uint8_t>(referred.size(), "further references")) return;
    for (const KyDbObjectId id : referred) file_.writeId(id);
    writeOwned(kept_ ? proxy_->ownedByRecord().ids() : entity_->GetInnerListId(),
               [this](const KyDbObject& owned) { QvFileKyDbObject::write(file_, owned); });
  }

  QvFileWrite& file_;
  QvStream& stream_;
  const KyDbObject& object_;
  const KyRxClass& class_;
  const KyDbEntity* entity_;  // null when the record has no entity part
  const KyDbProxyEntityImp* proxy_ = nullptr;
  const Record* kept_ = nullptr;  // for a proxy: the preview and fields of the object, as they came
  const KyDbDictionary* dictionary_ = nullptr;
  KyDbObjectId innerId_;
};

Kyad::ErrorStatus writeRecord(QvFileWrite& file, const KyDbObject& object, bool isPart) {
  const QvFileNesting nesting(file);
  if (nesting.status() != Kyad::eOk) return nesting.status();
  const Scoped<const KyDbObject*> current(file.object, &object);
  if (!object.isA()) return file.fail(Kyad::eNoSuchClass, "its class isn't registered");
  ObjectWriter(file, object, isPart).write();
  return file.status();
}

// The head of a record.
struct Head {
  explicit Head(QvFileRead& file) : number(file.stream->take<int16_t>()) {
    if (number == kNamedClass) name = readText(file);
    version = file.stream->take<int16_t>();
    word = file.stream->readHandle();
    flags = file.stream->take<uint8_t>();
    handle.setValue(file.stream->take<uint64_t>());
  }

  bool has(Flag flag) const { return (flags & flag) != 0; }
  const KyRxClass* findClass() const {
    return number == kNamedClass ? Qv::ClassDictionaryAt(name) : Qv::ClassDictionaryAt(number);
  }

  int16_t number, version;
  QvStringA name;
  uint64_t word;
  uint8_t flags;
  KyDbHandle handle;
};

Kyad::ErrorStatus readRecord(QvFileRead& file, KyDbObject* preset, const KyRxClass* base,
                             const QvFilePlace& place, uint32_t length);

// Reads all of a record but its head into an object, or into a proxy for it.
class ObjectReader {
 public:
  // `length` is that of the fields, or 0 when the caller doesn't know it.
  ObjectReader(QvFileRead& file, const Head& head, KyDbObject& object, const QvFilePlace& place,
               uint32_t length)
      : file_(file),
        stream_(*file.stream),
        head_(head),
        object_(object),
        entity_(head.has(kIsEntity) ? static_cast<KyDbEntity*>(&object) : nullptr),
        place_(place),
        length_(length) {}

  // `readKnown` or `readUnknown` comes first, then `putInPlace`, then `readRest`. They answer false after a
  // failure.
  bool readKnown() {
    if (head_.has(kIsExtension)) readPreview(nullptr);
    return isFine() && readFields();
  }
  bool readUnknown(KyDbProxyEntityImp& proxy) {
    proxy.SetProxyClass({head_.name, head_.number, head_.version, head_.has(kIsEntity)});
    proxy_ = &proxy;
    if (!head_.has(kIsExtension)) {
      proxy.SetQvSystemEntityData();
      return skipFields();
    }
    readPreview(place_ ? toDrawing(shown_) : nullptr);
    if (length_ > stream_.left()) return refuseLength("the record of an unknown class");
    kept_.coding = {file_.entityFileVersion, stream_.realsAsFloat, stream_.pointsAs2d};
    kept_.fields.resize(length_);
    stream_.read(kept_.fields.data(), length_);
    proxy.SetQvCustomEntityData({}, {});  // from here on it has a lineweight
    if (entity_ && isFine()) takeOverCommonFields();
    return isFine();
  }

  bool putInPlace() {
    if (object_.isNewObject() && place_) {
      object_.imp()->setAcDbHandle(head_.handle);
      const Kyad::ErrorStatus status = place_(object_);
      if (status != Kyad::eOk) return fail(status, "the drawing doesn't take the object");
    }
    if (object_.isNewObject()) return true;
    const KyDbObjectId id = object_.objectId();
    if (proxy_ && !head_.has(kIsExtension)) {
      file_.addErase(id);
      return true;
    }
    file_.add(head_.word, head_.handle, id);
    if (proxy_) proxy_->SetQvCustomEntityData(std::move(kept_), std::move(shown_));
    if (std::any_of(words_.begin(), words_.end(), [](uint64_t word) { return word != 0; })) {
      head_.has(kIsExtension) ? file_.addHandleReplace(id, words_) : file_.addIdReplace(id, words_);
    }
    return true;
  }

  void readRest() {
    readInnerData();
    if (entity_) readEntityPart();
    if (isFine() && (entity_ || file_.formatRevision >= kFirstRevisionWithAllExtendedData)) {
      QvFileExData::read(file_, object_);
    }
    if (isFine() && head_.has(kHasDictionary) && file_.formatRevision >= kFirstRevisionWithDictionaries) {
      readExtensionDictionary();
    }
  }

 private:
  bool isFine() const { return file_.status() == Kyad::eOk; }
  bool fail(Kyad::ErrorStatus status, const std::string& reason) {
    file_.fail(status, reason);
    return false;
  }
  bool refuseLength(const char* what) {
    return fail(Kyad::eDataShort, std::string(what) + " would be longer than the rest of the file");
  }

  QvFilePlace toDrawing(std::vector<KyDbObjectId>& ids) {
    return [this, &ids](KyDbObject& object) {
      return file_.database.addKyDbObject(ids.emplace_back(), &object);
    };
  }

  // Reads the preview. `place` adds the simple entities to the drawing; without it they are dropped.
  void readPreview(const QvFilePlace& place) {
    const auto handles = stream_.take<uint32_t>();
    if (handles > stream_.left() / sizeof(uint64_t)) {
      refuseLength("a list of handles");
      return;
    }
    kept_.handles.resize(handles);
    for (KyDbHandle& handle : kept_.handles) handle.setValue(stream_.take<uint64_t>());
    for (auto parts = stream_.take<uint16_t>(); parts > 0 && isFine(); --parts) {
      const auto length = stream_.take<uint32_t>();
      readRecord(file_, nullptr, KyDbObject::desc(), place, length);
    }
    length_ = stream_.take<uint32_t>();
  }

  // Gives a proxy what all entities have, so that it can be asked for and changed.
  void takeOverCommonFields() {
    QvFileReadStream fields;
    fields.attach({reinterpret_cast<const char*>(kept_.fields.data()), kept_.fields.size()});
    fields.setup(stream_.realsAsFloat, stream_.pointsAs2d);
    const Scoped<QvStream*> instead(file_.stream, &fields);
    QvFileFiler filer(file_, head_.version, nullptr);
    if (entity_->KyDbEntity::dwgInFields(&filer) != Kyad::eOk) return;
    // An older file may code them in fewer bytes, where they can't be changed.
    kds_binary taken = commonFieldsOf(*entity_, file_);
    if (taken.size() == fields.tell()) kept_.commonFields = std::move(taken);
  }

  // The length of the fields; 0 when the file doesn't say.
  uint32_t knownLength() const { return length_ != 0 ? length_ : file_.indexSize(head_.word); }

  bool skipFields() {
    const uint32_t length = knownLength();
    if (length == 0)
      return fail(Kyad::eNoSuchClass, "nothing says how long an object of an unknown class is");
    return stream_.skip(length) == Kyad::eOk;
  }

  bool readFields() {
    const uint32_t start = stream_.tell();
    QvFileFiler filer(file_, head_.version, &words_);
    const Kyad::ErrorStatus status = object_.dwgIn(&filer);
    if (status != Kyad::eOk) return fail(status, "its fields are damaged");
    if (!isFine()) return fail(file_.status(), "its fields end too early");
    const bool isExtension = head_.has(kIsExtension);
    if (isExtension) applyIdsByHandles();
    const bool isNewer = file_.entityFileVersion > KyDb::kCurrentEntityFileVersion;
    return (!isExtension && !(isNewer && head_.has(kIsUpgradable))) || checkLength(stream_.tell() - start);
  }

  // Replaces the words of all references by handles. The list of handles skips null references.
  void applyIdsByHandles() {
    auto handle = kept_.handles.begin();
    for (uint64_t& word : words_) {
      if (word != 0) word = handle != kept_.handles.end() ? (handle++)->value() : 0;
    }
  }

  bool checkLength(uint32_t read) {
    const uint32_t length = knownLength();
    if (length == 0 || length == read) return true;
    const bool isExtension = head_.has(kIsExtension);
    if (isExtension || read > length) {
      return fail(isExtension ? Kyad::eOtherRecordLength : Kyad::eRecordTooShort,
                  "its fields take " + std::to_string(read) + " bytes of " + std::to_string(length));
    }
    return stream_.skip(length - read) == Kyad::eOk;
  }

  void readInnerData() {
    const auto count = stream_.take<uint16_t>();
    if (count == 0) return;
    std::vector<kds_binary> items(count);
    for (kds_binary& item : items) {
      const auto length = stream_.take<uint32_t>();
      if (length > stream_.left()) {
        refuseLength("a document");
        return;
      }
      item.resize(length);
      stream_.read(item.data(), length);
    }
    object_.SetInnerAryBinData(std::move(items));
  }

  // Where the file names no layer, linetype or text style that exists, the entity keeps what it has.
  void readEntityPart() {
    const KyDbObjectId layer = file_.readId<KyDbLayerTableRecord>();
    if (!layer.isNull()) entity_->setLayer(layer);
    const KyDbObjectId linetype = file_.readId<KyDbLinetypeTableRecord>();
    if (!linetype.isNull()) entity_->setLinetype(linetype);
    const KyDbObjectId textStyle = file_.readId<KyDbTextStyleTableRecord>();
    if (!textStyle.isNull()) entity_->setTextStyle(textStyle);
    if (head_.has(kHasInnerId)) entity_->SetInnerId(file_.readId<KyDbBlockTableRecord>());

    if (const auto count = stream_.take<uint8_t>()) {
      words_.resize(count);
      for (uint64_t& word : words_) word = stream_.readHandle();
      file_.addFileListIds(entity_->objectId(), words_);
    }
    if (const auto count = stream_.take<uint16_t>()) readOwned(count);
  }

  void readOwned(uint16_t count) {
    std::vector<KyDbObjectId> owned;
    const QvFilePlace place = entity_->isNewObject() ? nullptr : toDrawing(owned);
    for (; count > 0 && isFine(); --count) readRecord(file_, nullptr, KyDbObject::desc(), place, 0);
    if (proxy_) {
      proxy_->ownedByRecord().assign(std::move(owned));
    } else {
      entity_->SetInnerListId(std::move(owned));
    }
  }

  void readExtensionDictionary() {
    if (object_.isNewObject()) {
      file_.fail(Kyad::eImpossibleFile, "an object outside the drawing has a dictionary");
      return;
    }
    KyDbHandle handle(stream_.take<uint64_t>());
    object_.imp()->createExtensionDictionary(&handle);
    const KyDbObjectPointer<KyDbDictionary> dictionary(object_.extensionDictionary(), KyDb::kForWrite);
    if (!dictionary) {
      file_.fail(Kyad::eNoExtensionDictionary, "the extension dictionary can't be opened");
      return;
    }
    QvFileDictionary::read(file_, *dictionary);
  }

  QvFileRead& file_;
  QvStream& stream_;
  const Head& head_;
  KyDbObject& object_;
  KyDbEntity* entity_;
  const QvFilePlace& place_;
  uint32_t length_;
  std::vector<uint64_t> words_;
  KyDbProxyEntityImp* proxy_ = nullptr;
  Record kept_;
  std::vector<KyDbObjectId> shown_;
};

// eOk when the record can be read into an object of the class; otherwise the reason why it can't.
Kyad::ErrorStatus checkClass(const Head& head, const KyRxClass& itsClass, const KyDbObject* preset,
                             const KyRxClass* base) {
  if (preset) {
    if (head.number != kNamedClass && head.number != itsClass.GetFileId()) return Kyad::eOtherClassNumber;
    if (head.number == kNamedClass && head.name != itsClass.name()) return Kyad::eOtherClassName;
  } else {
    if (!itsClass.isDerivedFrom(KyDbObject::desc()) || itsClass.isDerivedFrom(KyDbDatabase::desc())) {
      return Kyad::eNoSuchClass;
    }
    if (!itsClass.isDerivedFrom(base)) return Kyad::eOtherClassNumber;
  }
  const bool isRight = !head.has(kIsEntity) || itsClass.isDerivedFrom(KyDbEntity::desc());
  return isRight ? Kyad::eOk : Kyad::eOtherClassNumber;
}

Kyad::ErrorStatus readRecord(QvFileRead& file, KyDbObject* preset, const KyRxClass* base,
                             const QvFilePlace& place, uint32_t length) {
  const QvFileNesting nesting(file);
  if (nesting.status() != Kyad::eOk) return nesting.status();
  const Head head(file);
  if (file.status() != Kyad::eOk) return file.fail(Kyad::eDataShort, "an object is missing");

  const KyRxClass* known = preset ? preset->isA() : head.findClass();
  const KyRxClass& itsClass = known ? *known : *KyDbProxyEntity::desc();
  const Kyad::ErrorStatus status = checkClass(head, itsClass, preset, base);
  if (status != Kyad::eOk) return file.fail(status, std::string("an object of the class ") + itsClass.name());

  KyDbObjectPointerBase<KyDbObject> made;
  if (!preset) made = KyDbObjectPointerBase<KyDbObject>(static_cast<KyDbObject*>(itsClass.create()));
  KyDbObject* object = preset ? preset : made.object();
  if (!object) return file.fail(Kyad::eNoSuchClass, std::string("nothing can be a ") + itsClass.name());

  const Scoped<const KyDbObject*> current(file.object, object);
  ObjectReader reader(file, head, *object, place, length);
  const bool isRead = known ? reader.readKnown()
                            : reader.readUnknown(*static_cast<KyDbProxyEntity*>(object)->getProxyEntityImp());
  if (isRead && reader.putInPlace()) reader.readRest();
  return file.status();
}

}  // namespace

Kyad::ErrorStatus QvFileKyDbObject::write(QvFileWrite& file, const KyDbObject& object) {
  return writeRecord(file, object, false);
}

Kyad::ErrorStatus QvFileKyDbObject::read(QvFileRead& file, KyDbObject& object, const QvFilePlace& place) {
  return readRecord(file, &object, nullptr, place, 0);
}

Kyad::ErrorStatus QvFileKyDbObject::readNew(QvFileRead& file, const KyRxClass* base,
                                            const QvFilePlace& place) {
  return readRecord(file, nullptr, base, place, 0);
}
