/*
 * Stores a dictionary as its own record, a count and its entries, each made of a key, a class
 * number and a body in the form that suits the class. A dictionary within a dictionary leads back
 * into the same `write` or `read`, and `QvFileNesting` limits how deep that can go. On reading,
 * `EntryReader` fills the object that the drawing already has under a key, or makes a new one and
 * adds it through `place_`. Writer and reader must agree on the order of the fields in each form.
 */
#include "files/records/dictionary_section.h"

#include "database/layouts/layout.h"
#include "database/objects/dictionary.h"
#include "database/objects/xrecord.h"
#include "database/tables/block_record.h"
#include "files/records/section.h"
#include "files/records/value_chain.h"

namespace {

constexpr int32_t kFirstRevisionWithLayouts = 2, kFirstRevisionWithXrecords = 3;

// How an entry of a dictionary is stored. Dictionaries, layouts and xrecords have something beside the record
// of the object.
enum class Form { kObject, kDictionary, kLayout, kXrecord };

Form formOf(int16_t classNumber) {
  if (classNumber == KyDbDictionary::desc()->GetFileId()) return Form::kDictionary;
  if (classNumber == KyDbLayout::desc()->GetFileId()) return Form::kLayout;
  if (classNumber == KyDbXrecord::desc()->GetFileId()) return Form::kXrecord;
  return Form::kObject;
}

void writeEntry(QvFileWrite& file, const KyDbObject& object) {
  const int16_t classNumber = object.isA() ? object.isA()->GetFileId() : 0;
  file.stream->put(classNumber);
  switch (formOf(classNumber)) {
    case Form::kDictionary:
      QvFileDictionary::write(file, static_cast<const KyDbDictionary&>(object));
      return;
    case Form::kLayout:
      // The block's word stands before the layout's record, and `readBody` takes it in that order.
      file.writeId(static_cast<const KyDbLayout&>(object).getBlockTableRecordId());
      QvFileKyDbObject::write(file, object);
      return;
    case Form::kXrecord:
      QvFileXrecord::write(file, static_cast<const KyDbXrecord&>(object));
      return;
    case Form::kObject:
      QvFileKyDbObject::write(file, object);
  }
}

// Reads the entries of one dictionary.
class EntryReader {
 public:
  EntryReader(QvFileRead& file, KyDbDictionary& dictionary) : file_(file), dictionary_(dictionary) {}

  void readEntry() {
    key_ = readText(file_);
    const auto classNumber = file_.stream->take<int16_t>();
    const Form form = formOf(classNumber);
    // Without a body the entry ends after the class number, and nothing is added to the
    // dictionary.
    if (file_.status() != Kyad::eOk || !hasBody(form)) return;

    KyDbObjectId known;
    // The result isn't checked: for a key that the dictionary lacks `known` stays null, and a new
    // object is made.
    dictionary_.getAt(key_, known, true);
    KyDbObjectPointer<KyDbObject> object = targets_.take(known);
    // The casts in `orNew` rely on this comparison, since they don't check the class themselves.
    if (object && object->isA()->GetFileId() != classNumber) {
      file_.fail(Kyad::eOtherEntryClass,
                 "the drawing's own \"" + ansiToUtf8(key_) + "\" is of another class");
    } else {
      readBody(form, std::move(object));
    }
  }

 private:
  // In a file of revision 2 layouts have a body but xrecords don't; in one of revision 1 neither
  // has. Reading a body there would take the bytes of the next entry.
  bool hasBody(Form form) const {
    if (form == Form::kLayout) return file_.formatRevision >= kFirstRevisionWithLayouts;
    return form != Form::kXrecord || file_.formatRevision >= kFirstRevisionWithXrecords;
  }

  void readBody(Form form, KyDbObjectPointer<KyDbObject> known) {
    switch (form) {
      case Form::kDictionary:
        QvFileDictionary::read(file_, *orNew<KyDbDictionary>(known), place_);
        return;
      case Form::kLayout: {
        KyDbLayout* layout = orNew<KyDbLayout>(known);
        // The layout of model space has its block already, and keeps it where the file names none.
        const KyDbObjectId block = file_.readId<KyDbBlockTableRecord>();
        if (!block.isNull()) layout->setBlockTableRecordId(block);
        QvFileKyDbObject::read(file_, *layout, place_);
        return;
      }
      case Form::kXrecord:
        QvFileXrecord::read(file_, *orNew<KyDbXrecord>(known), place_);
        return;
      case Form::kObject:
        if (known) {
          // A known object stands in the dictionary already, so it gets no place to be added to.
          QvFileKyDbObject::read(file_, *known);
        } else {
          QvFileKyDbObject::readNew(file_, KyDbObject::desc(), place_);
        }
    }
  }

  template <class T>
  static T* orNew(KyDbObjectPointer<KyDbObject>& known) {
    // A new object is stored in the caller's `known`, which holds it while its record is read. The
    // returned pointer must not outlive that.
    if (!known) known = KyDbObjectPointer<KyDbObject>(new T);
    return static_cast<T*>(known.object());
  }

  Kyad::ErrorStatus add(KyDbObject& object) {
    // An empty key: early programs wrote it for keys that were too long.
    if (key_.empty()) key_ = dictionary_.createAnonymityName(nullptr, &nextNumber_);
    KyDbObjectId id;
    const Kyad::ErrorStatus status = dictionary_.setAt(key_, &object, id);
    targets_.add(id);
    return status;
  }

  QvFileRead& file_;
  KyDbDictionary& dictionary_;
  // The function keeps the address of this reader, so a copy of the reader would still add to the
  // first one's dictionary.
  const QvFilePlace place_ = [this](KyDbObject& object) { return add(object); };
  QvFileTargets targets_;
  QvStringA key_;
  // Lives as long as the reader, so the search for free names can go on from one empty key to the
  // next.
  int32_t nextNumber_ = 0;
};

}  // namespace

Kyad::ErrorStatus QvFileDictionary::write(QvFileWrite& file, const KyDbDictionary& dictionary) {
  const QvFileNesting nesting(file);
  if (nesting.status() != Kyad::eOk) return nesting.status();
  writeSectionHead(file, "Diction", dictionary);
  QvFileKyDbObject::write(file, dictionary);
  // The reader relies on this count to find the end, as no mark follows the last entry. If the
  // loop stops early, the status is a failure already.
  file.stream->put(dictionary.getSize());
  for (KyDbDictionaryIterator entry(dictionary); !entry.done() && file.status() == Kyad::eOk; entry.next()) {
    writeText(file, entry.name());
    writeEntry(file, *entry.objectId().peek());
  }
  return file.status();
}

Kyad::ErrorStatus QvFileDictionary::read(QvFileRead& file, KyDbDictionary& dictionary,
                                         const QvFilePlace& place) {
  const QvFileNesting nesting(file);
  if (nesting.status() != Kyad::eOk) return nesting.status();
  if (!readSectionHead(file, *dictionary.isA(), Kyad::eOtherTableClass)) return file.status();
  // The record comes before the entries and gets `place`, so that a new dictionary can join the
  // drawing before anything is added to it.
  QvFileKyDbObject::read(file, dictionary, place);
  EntryReader reader(file, dictionary);
  // A count of 0 or less reads nothing. One that is too large ends with the first failure.
  for (auto count = file.stream->take<int32_t>(); count > 0 && file.status() == Kyad::eOk; --count) {
    reader.readEntry();
  }
  return file.status();
}
