#pragma once

#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "database/drawing/database.h"
#include "database/objects/object_pointer.h"

class KyDbSymbolTableImp;
class KyDbSymbolTableIteratorImp;
class KyDbSymbolTableRecordImp;

// A named definition of a drawing: a layer, a linetype, a block ... A kind of record derives from this class,
// names its table with `using Table = ...`, and keeps its data in an implementation of its own:
//
//   class KyDbLayerTable : public KyDbSymbolTable {
//    public:
//     KY_RUNTIME_CLASS(KyDbLayerTable)
//   };
//   using KyDbLayerTableIterator = KyDbSymbolTableIterator;
class KyDbSymbolTableRecord : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbSymbolTableRecord)
  KyDbSymbolTableRecord();

  const QvStringA& name() const;
  // Valid until the name changes.
  Kyad::ErrorStatus getName(const char*& name) const;
  Kyad::ErrorStatus getName(QvStringA& name) const;
  // For a record in a table an empty name becomes a generated one. eInvalidInput when another live record of
  // the table has the name, and while the table has an iterator, unless only letter case changes. For a
  // record outside of tables only an empty name is refused.
  Kyad::ErrorStatus setName(const QvStringA& name);
  // Whether the name counts as generated: it begins with "*" or is a reserved one.
  bool isAnonymity() const;

  // Makes no copy when the entities that are copied stay in the same drawing, or when the destination has a
  // record of the same name.
  Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const override;

  KyDbSymbolTableRecordImp* recordImp() const;

 protected:
  explicit KyDbSymbolTableRecord(std::unique_ptr<KyDbSymbolTableRecordImp> imp);
  // Files the name, and after it what the `Imp` lists in `fields`.
  void familyFields(QvFields& f) override;
  // For text and dimension styles: tells dimensions that the style has changed.
  void noteStyleEdit() const {
    if (database()) database()->GetInteriorData()->noteStyleEdit();
  }
};

class KyDbSymbolTableRecordImp : public KyDbObjectImp {
 public:
  const QvStringA& name() const { return name_; }
  Kyad::ErrorStatus getName(const char*& name) const { return keep(name, name_.c_str()); }
  Kyad::ErrorStatus setName(QvStringA name);
  // Gives the record a name even if another one has it. Undo brings names back one by one, so that may happen
  // for a moment.
  void restoreName(const QvStringA& name);
  bool isAnonymity() const;
  // Lists the fields of this kind of record, which stand after the name.
  virtual void fields(QvFields&) {}
  void SetSymbolTable(KyDbSymbolTableImp* table) { table_ = table; }

 protected:
  // To be overridden where others know the record by its name: it has been renamed, and no live record of its
  // table has the old name now. Not called by `restoreName`, since undo and collaborators bring back the
  // others too.
  virtual void renamed(const QvStringA& /*before*/) {}

 private:
  QvStringA name_;
  KyDbSymbolTableImp* table_ = nullptr;  // null until the record is added to one
};

// Walks the records of a table in the order of their names, compared byte by byte. Records of the same name
// come in the order in which they were added. A table has one iterator at a time, which belongs to whoever
// asked for it.
class KyDbSymbolTableIterator {
 public:
  // Owns `imp` from then on.
  explicit KyDbSymbolTableIterator(KyDbSymbolTableIteratorImp*& imp);
  ~KyDbSymbolTableIterator();

  void start(bool atBeginning = true, bool skipErased = true);
  void step(bool forward = true, bool skipErased = true);
  bool done() const;
  // The id of the record. eAtEnd when the iterator is done.
  Kyad::ErrorStatus getRecordId(KyDbObjectId& id) const;
  // Opens the record. Null after a failure, with eWrongClass when it is no `Record`.
  template <class Record>
  Kyad::ErrorStatus getRecord(Record*& record, KyDb::OpenMode mode = KyDb::kForRead,
                              bool openErased = false) const {
    record = nullptr;
    KyDbObjectId id;
    const Kyad::ErrorStatus status = getRecordId(id);
    return status == Kyad::eOk ? openAs(record, id, mode, openErased) : status;
  }
  // Goes to a record, erased or not. When the table doesn't have it, the iterator is done.
  Kyad::ErrorStatus seek(KyDbObjectId id);
  Kyad::ErrorStatus seek(const KyDbSymbolTableRecord* record);

 private:
  std::unique_ptr<KyDbSymbolTableIteratorImp> imp_;
};

// A table of a drawing: finds the records of one kind, such as all layers, by their names. Letter case
// counts. Erased records stay in the table.
class KyDbSymbolTable : public KyDbObject {
 public:
  KY_ABSTRACT_CLASS(KyDbSymbolTable)
  KyDbSymbolTable();

  // Adds a record to the table and its drawing, which owns it from then on and leaves it open for write. The
  // name may be taken already: then the older live record is found first. A record without a name, or with
  // the name "*U" or "*PAPER", gets a generated one. eNoDatabase, and nothing changed, when the table isn't
  // in a drawing.
  Kyad::ErrorStatus add(KyDbSymbolTableRecord* record);
  Kyad::ErrorStatus add(KyDbObjectId& id, KyDbSymbolTableRecord* record);

  // The first record of that name: a live one, or with `openErased` also an erased one. eNoSuchKey, and
  // `id` untouched, when there is none.
  Kyad::ErrorStatus getAt(const QvStringA& name, KyDbObjectId& id, bool openErased = false) const;
  // eWrongClass when the record is of another kind.
  template <class Record>
  Kyad::ErrorStatus getAt(const QvStringA& name, Record*& record, KyDb::OpenMode mode = KyDb::kForRead,
                          bool openErased = false) const {
    KyDbObjectId id;
    const Kyad::ErrorStatus status = getAt(name, id, openErased);
    return status == Kyad::eOk ? openAs(record, id, mode, openErased) : status;
  }
  // Opens the record. Every failure gives eNoSuchKey.
  Kyad::ErrorStatus getAt(const QvStringA& name, KyDbSymbolTableRecord*& record,
                          KyDb::OpenMode mode = KyDb::kForRead, bool openErased = false) const;

  bool has(const QvStringA& name, bool openErased = true) const;
  // Whether the table has a record with the same name as the given one. That is opened for this and closed
  // afterwards; if it is open for write, the answer is false.
  bool has(KyDbObjectId id, bool openErased = true) const;

  // The caller deletes the iterator. eIteratorAlive, and no iterator, while the table has another one.
  Kyad::ErrorStatus newIterator(KyDbSymbolTableIterator*& iterator, bool atBeginning = true,
                                bool skipErased = true) const;

  // Takes the first live record of that name out of the table. The record stays in the drawing. By id the
  // name of the given record decides, so another one of the same name may be taken out; false when the id is
  // no record, or the record is open for write.
  bool remove(const QvStringA& name);
  bool remove(KyDbObjectId id);

  // As `KyDbSymbolTableImp::createAnonymityName`.
  QvStringA createAnonymityName(const char* prefix = nullptr, int32_t* counter = nullptr,
                                const char* name = nullptr);
  KyDbSymbolTableImp* getbSymbolTableImp() const;

 private:
  friend class KyDbSymbolTableImp;
  // Gives a new record what it lacks, such as the linetype of a layer.
  virtual void fillDefaults(KyDbSymbolTableRecord&) const {}
};

class KyDbSymbolTableImp : public KyDbObjectImp {
 public:
  // Sorted by the bytes of the names. Records of the same name stand in the order of their handles: all
  // copies of a shared drawing must mean the same one by a name, also when each has made its own.
  using Entries = std::multimap<QvStringA, KyDbObjectId>;

  KyDbSymbolTableImp() = default;
  ~KyDbSymbolTableImp() override;

  // As the operations of `KyDbSymbolTable` that have the same names.
  Kyad::ErrorStatus add(KyDbSymbolTableRecord* record);
  Kyad::ErrorStatus add(KyDbObjectId& id, KyDbSymbolTableRecord* record);
  Kyad::ErrorStatus getAt(const QvStringA& name, KyDbObjectId& id, bool openErased) const;
  Kyad::ErrorStatus getAt(const QvStringA& name, KyDbSymbolTableRecord*& record, KyDb::OpenMode mode,
                          bool openErased) const;
  bool has(const QvStringA& name, bool openErased) const;
  bool has(KyDbObjectId id, bool openErased) const;
  bool remove(const QvStringA& name);
  bool remove(KyDbObjectId id);
  Kyad::ErrorStatus newIterator(KyDbSymbolTableIteratorImp*& iterator, bool atBeginning, bool skipErased);

  const Entries& entries() const { return entries_; }
  // The entry of the oldest record of that name, or with `skipErased` of the oldest live one.
  Entries::const_iterator findEntry(const QvStringA& name, bool skipErased) const;
  // The entry of exactly this record.
  Entries::const_iterator findEntry(const KyDbSymbolTableRecordImp& record) const;

  // Makes an entry for a record that is in the drawing already.
  void enter(KyDbSymbolTableRecordImp& record);
  // To be called before a record takes a new name: moves its entry, and replaces an empty name by a generated
  // one. False when the record must keep its old name.
  bool renameEntry(const KyDbSymbolTableRecordImp& record, QvStringA& newName);
  // Moves the entry of a record to a new name, even if that is taken. False when the table doesn't have the
  // record.
  bool moveEntry(const KyDbSymbolTableRecordImp& record, QvStringA newName);

  // A name that is free. That is `name` if it is given and free, and more than a bare prefix such as "*U".
  // Otherwise it is the prefix ("*UQV" by default) and a number, the next free one of the caller's counter or
  // of the table's. Names of erased records aren't free.
  QvStringA createAnonymityName(const char* prefix, int32_t* counter, const char* name);
  // The next number above all those that follow the prefix in names.
  int32_t nextAnonymityNumber(const char* prefix = nullptr) const;
  static bool isAnonymityName(const QvStringA& name) { return name.bytes().starts_with('*'); }

 private:
  friend class KyDbSymbolTableIteratorImp;
  void insert(Entries::node_type entry);
  template <class Test>
  Entries::const_iterator findNamed(const QvStringA& name, Test isWanted) const;
  // Calls `use` with the rest of each name that begins with the prefix and is longer.
  template <class Use>
  void eachEnding(const QvStringA& prefix, Use use) const;
  // The first number above `largest` for which the name is free. When there is no room above, the search
  // begins at 1.
  uint32_t freeNumberAfter(uint32_t largest, const QvStringA& prefix) const;

  // The largest number after a prefix, as `nextAnonymityNumber` last found it. Names that come and go keep
  // it right.
  struct Largest {
    QvStringA prefix;
    int32_t number;
  };
  // The number in a name that consists of `largest_->prefix` and a number; 0 for any other.
  int32_t numberIn(const QvStringA& name) const;
  void nameComes(const QvStringA& name);
  void nameGoes(const QvStringA& name);

  Entries entries_;
  mutable std::optional<Largest> largest_;
  KyDbSymbolTableIteratorImp* iterator_ = nullptr;  // the one that lives, if any
  uint32_t anonymousCounter_ = 0;
};

class KyDbSymbolTableIteratorImp {
 public:
  explicit KyDbSymbolTableIteratorImp(KyDbSymbolTableImp& table) : table_(&table) { table.iterator_ = this; }
  ~KyDbSymbolTableIteratorImp();
  KyDbSymbolTableIteratorImp(const KyDbSymbolTableIteratorImp&) = delete;
  KyDbSymbolTableIteratorImp& operator=(const KyDbSymbolTableIteratorImp&) = delete;

  void start(bool atBeginning, bool skipErased);
  void step(bool forward, bool skipErased);
  bool done() const { return record_.isNull(); }
  Kyad::ErrorStatus getRecordId(KyDbObjectId& id) const;
  Kyad::ErrorStatus getRecord(KyDbSymbolTableRecord*& record, KyDb::OpenMode mode, bool openErased) const;
  Kyad::ErrorStatus seek(KyDbObjectId id);
  Kyad::ErrorStatus seek(const KyDbSymbolTableRecord* record) {
    return seek(record ? record->objectId() : KyDbObjectId());
  }

  // Called by the table when it is about to lose an entry, and when it is deleted.
  void entryLeaves(KyDbSymbolTableImp::Entries::const_iterator entry);
  void tableGoes();

 private:
  void advance(bool forward);
  void settle(bool forward, bool skipErased);

  KyDbSymbolTableImp* table_;  // null when the table was deleted, and the iterator is done for ever
  KyDbSymbolTableImp::Entries::const_iterator place_;
  KyDbObjectId record_;          // null at the end
  bool isBehindRecord_ = false;  // the record's entry is gone, and `place_` is the entry after it
};

// Opens a table of a drawing, and closes it at its end.
template <class Table>
class KyDbSymbolTablePointer : public KyDbObjectPointerBase<Table> {
 public:
  explicit KyDbSymbolTablePointer(const KyDbDatabase* database, KyDb::OpenMode mode = KyDb::kForRead) {
    if (database) this->status_ = database->getSymbolTable(this->object_, mode);
  }
};

// Opens the record of that name in a drawing, and closes it at its end.
template <class Record>
class KyDbSymbolTableRecordPointer : public KyDbObjectPointerBase<Record> {
 public:
  KyDbSymbolTableRecordPointer(const char* name, const KyDbDatabase* database,
                               KyDb::OpenMode mode = KyDb::kForRead, bool openErased = false) {
    if (!name) {
      this->status_ = Kyad::eInvalidInput;
      return;
    }
    const KyDbSymbolTablePointer<typename Record::Table> table(database);
    this->status_ = table ? table->getAt(name, this->object_, mode, openErased) : table.openStatus();
  }
};
