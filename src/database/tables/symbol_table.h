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
  // eInvalidInput when the record stands in a table where another live record has the name or, unless
  // only letter case changes, an iterator lives. An empty name becomes a generated one in a table and is
  // refused outside.
  Kyad::ErrorStatus setName(const QvStringA& name);
  // The name begins with "*" or is reserved.
  bool isAnonymity() const;

  // Within one drawing copies go on using the same record, so none is made.
  Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const override;

  KyDbSymbolTableRecordImp* recordImp() const;

 protected:
  explicit KyDbSymbolTableRecord(std::unique_ptr<KyDbSymbolTableRecordImp> imp);
  // The name, and what the implementation adds.
  void familyFields(QvFields& f) override;
  // For styles, when they change.
  void noteStyleEdit() const {
    if (database()) database()->GetInteriorData()->noteStyleEdit();
  }
};

class KyDbSymbolTableRecordImp : public KyDbObjectImp {
 public:
  const QvStringA& name() const { return name_; }
  Kyad::ErrorStatus getName(const char*& name) const { return keep(name, name_.c_str()); }
  Kyad::ErrorStatus setName(QvStringA name);
  // Undo brings names back one by one, so another record may still have this one.
  void restoreName(const QvStringA& name);
  bool isAnonymity() const;
  // What a kind of record files after its name.
  virtual void fields(QvFields&) {}
  void SetSymbolTable(KyDbSymbolTableImp* table) { table_ = table; }

 private:
  QvStringA name_;
  KyDbSymbolTableImp* table_ = nullptr;  // null until the record is added to one
};

// Stands on one record of a table, in the order of names: by bytes, and records of one name in the order they
// were added. A table has one iterator at a time; whoever asked for it deletes it.
class KyDbSymbolTableIterator {
 public:
  // Takes the implementation over.
  explicit KyDbSymbolTableIterator(KyDbSymbolTableIteratorImp*& imp);
  ~KyDbSymbolTableIterator();

  void start(bool atBeginning = true, bool skipErased = true);
  void step(bool forward = true, bool skipErased = true);
  bool done() const;
  // Both answer eAtEnd when the iterator is done.
  Kyad::ErrorStatus getRecordId(KyDbObjectId& id) const;
  // eWrongClass when the record is of another kind. Null after every failure.
  template <class Record>
  Kyad::ErrorStatus getRecord(Record*& record, KyDb::OpenMode mode = KyDb::kForRead,
                              bool openErased = false) const {
    record = nullptr;
    KyDbObjectId id;
    const Kyad::ErrorStatus status = getRecordId(id);
    return status == Kyad::eOk ? openAs(record, id, mode, openErased) : status;
  }
  // Erased records are found too. Done when the table doesn't hold the record.
  Kyad::ErrorStatus seek(KyDbObjectId id);
  Kyad::ErrorStatus seek(const KyDbSymbolTableRecord* record);

 private:
  std::unique_ptr<KyDbSymbolTableIteratorImp> imp_;
};

// Finds the records of one kind by name. Letter case counts. An erased record keeps its place.
class KyDbSymbolTable : public KyDbObject {
 public:
  KY_ABSTRACT_CLASS(KyDbSymbolTable)
  KyDbSymbolTable();

  // The drawing owns the record from then on and leaves it open for write. A name that is taken already is no
  // obstacle: the older live record is found first. Records without a name, or named "*U" or "*PAPER", get a
  // generated one. eNoDatabase, and nothing changed, for a table that stands in no drawing.
  Kyad::ErrorStatus add(KyDbSymbolTableRecord* record);
  Kyad::ErrorStatus add(KyDbObjectId& id, KyDbSymbolTableRecord* record);

  // eKeyNotFound, and the output untouched, when there is no such record.
  Kyad::ErrorStatus getAt(const QvStringA& name, KyDbObjectId& id, bool openErased = false) const;
  // eWrongClass when the record is of another kind.
  template <class Record>
  Kyad::ErrorStatus getAt(const QvStringA& name, Record*& record, KyDb::OpenMode mode = KyDb::kForRead,
                          bool openErased = false) const {
    KyDbObjectId id;
    const Kyad::ErrorStatus status = getAt(name, id, openErased);
    return status == Kyad::eOk ? openAs(record, id, mode, openErased) : status;
  }
  // eKeyNotFound for every failure.
  Kyad::ErrorStatus getAt(const QvStringA& name, KyDbSymbolTableRecord*& record,
                          KyDb::OpenMode mode = KyDb::kForRead, bool openErased = false) const;

  bool has(const QvStringA& name, bool openErased = true) const;
  // Whether the table has a record of the same name. The record is closed afterwards; false while it is open
  // for write.
  bool has(KyDbObjectId id, bool openErased = true) const;

  // eIteratorAlive, and no iterator, while there is another one.
  Kyad::ErrorStatus newIterator(KyDbSymbolTableIterator*& iterator, bool atBeginning = true,
                                bool skipErased = true) const;

  // The record stays in the drawing, but its name leads nowhere any more. By id it is the first live record
  // of the same name that goes; false when the id is no record or open for write.
  bool remove(const QvStringA& name);
  bool remove(KyDbObjectId id);

  // See KyDbSymbolTableImp.
  QvStringA createAnonymityName(const char* prefix = nullptr, int32_t* counter = nullptr,
                                const char* name = nullptr);
  KyDbSymbolTableImp* getbSymbolTableImp() const;

 private:
  friend class KyDbSymbolTableImp;
  // What a new record lacks, from the table's drawing.
  virtual void fillDefaults(KyDbSymbolTableRecord&) const {}
};

class KyDbSymbolTableImp : public KyDbObjectImp {
 public:
  // By the bytes of the names; the multimap keeps equal ones in the order they came.
  using Entries = std::multimap<QvStringA, KyDbObjectId>;

  KyDbSymbolTableImp() = default;
  ~KyDbSymbolTableImp() override;

  // See KyDbSymbolTable.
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
  // The oldest record of the name, or the oldest live one.
  Entries::const_iterator findEntry(const QvStringA& name, bool skipErased) const;
  // The entry of exactly this record.
  Entries::const_iterator findEntry(const KyDbSymbolTableRecordImp& record) const;

  // Takes in a record that stands in the drawing already.
  void enter(KyDbSymbolTableRecordImp& record);
  // Before the record takes its new name; an empty one is replaced by a generated one. False when the record
  // has to keep its old name.
  bool renameEntry(const KyDbSymbolTableRecordImp& record, QvStringA& newName);
  // The same without any conditions. False when the table doesn't hold the record. Among
  // namesakes it comes last, or `byAge` in the order of their ids.
  bool moveEntry(const KyDbSymbolTableRecordImp& record, QvStringA newName, bool byAge = false);

  // `name` itself when it is given, free and not a bare prefix such as "*U". Otherwise the prefix, "*UQV"
  // when null, with a number that makes it free: the next one of the caller's counter, or of the table's.
  // Names of erased records are not free.
  QvStringA createAnonymityName(const char* prefix, int32_t* counter, const char* name);
  // One more than the largest number that follows the prefix in any name.
  int32_t nextAnonymityNumber(const char* prefix = nullptr) const;
  static bool isAnonymityName(const QvStringA& name) { return name.bytes().starts_with('*'); }

 private:
  friend class KyDbSymbolTableIteratorImp;
  template <class Test>
  Entries::const_iterator findNamed(const QvStringA& name, Test isWanted) const;
  // Calls `use` with what follows the prefix in each name that is longer than it.
  template <class Use>
  void eachEnding(const QvStringA& prefix, Use use) const;
  // From 1 on when nothing is free above the largest.
  uint32_t freeNumberAfter(uint32_t largest, const QvStringA& prefix) const;

  // The last answer about the numbers behind a prefix, kept up to date.
  struct Largest {
    QvStringA prefix;
    int32_t number;
  };
  // Of the name, when it is the prefix of that answer and a number; else 0.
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

  // What the table tells it.
  void entryLeaves(KyDbSymbolTableImp::Entries::const_iterator entry);
  void tableGoes();

 private:
  void advance(bool forward);
  void settle(bool forward, bool skipErased);

  KyDbSymbolTableImp* table_;  // null when it is gone: the iterator is done for ever
  KyDbSymbolTableImp::Entries::const_iterator place_;
  KyDbObjectId record_;          // null at the end
  bool isBehindRecord_ = false;  // the record's entry was taken out, and `place_` is the one after it
};

// A drawing's table, open for as long as it lives.
template <class Table>
class KyDbSymbolTablePointer : public KyDbObjectPointerBase<Table> {
 public:
  explicit KyDbSymbolTablePointer(const KyDbDatabase* database, KyDb::OpenMode mode = KyDb::kForRead) {
    if (database) this->status_ = database->getSymbolTable(this->object_, mode);
  }
};

// A record found by name in its drawing, open for as long as it lives.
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
