/*
 * Keeps the records of each table in a multimap sorted by name, and keeps three things in step:
 * the key of an entry, the name in the record itself, and the one iterator that may be walking the
 * table. The public classes pass their calls on to the implementation objects, some after a check
 * for write access. A rename starts at the record, which has its table move the entry before it
 * takes the new name, because the entry is looked up by the old one. Before an entry leaves its
 * place, the iterator steps off it and the cached largest number is corrected.
 */
#include "database/tables/symbol_table.h"

#include <algorithm>

#include "database/objects/generated_name.h"
#include "database/objects/id_mapping.h"
#include "database/runtime/globals.h"
#include "database/tables/object_names.h"
#include "foundation/text.h"

KyDbSymbolTableRecord::KyDbSymbolTableRecord()
    : KyDbSymbolTableRecord(std::make_unique<KyDbSymbolTableRecordImp>()) {}
KyDbSymbolTableRecord::KyDbSymbolTableRecord(std::unique_ptr<KyDbSymbolTableRecordImp> imp)
    : KyDbObject(std::move(imp)) {}

KyDbSymbolTableRecordImp* KyDbSymbolTableRecord::recordImp() const {
  return static_cast<KyDbSymbolTableRecordImp*>(imp());
}

const QvStringA& KyDbSymbolTableRecord::name() const { return recordImp()->name(); }

Kyad::ErrorStatus KyDbSymbolTableRecord::getName(const char*& name) const {
  return recordImp()->getName(name);
}

Kyad::ErrorStatus KyDbSymbolTableRecord::getName(QvStringA& name) const {
  name = this->name();
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbSymbolTableRecord::setName(const QvStringA& name) {
  assertWriteEnabled();
  return recordImp()->setName(name);
}

bool KyDbSymbolTableRecord::isAnonymity() const { return recordImp()->isAnonymity(); }

void KyDbSymbolTableRecord::familyFields(QvFields& f) {
  // When writing, this copy is what gets filed. When reading, it is overwritten, while `name()`
  // still gives the old name for the comparison below.
  QvStringA filed = name();
  f.String(filed);
  if (f.reading() && f.status() == Kyad::eOk) {
    const KyDb::FilerType type = f.filer().filerType();
    if (type == KyDb::kUndoFiler) {
      recordImp()->restoreName(filed.c_str());
    } else if (type == KyDb::kShareFiler) {
      // Taken over without any conditions: a collaborator may have exchanged the names of two records, or
      // renamed an erased one.
      if (!filed.empty() && filed != name()) recordImp()->restoreName(filed.c_str());
    } else {
      // Other filers go through the usual conditions, so a name that the table refuses leaves the
      // record with the one it has.
      recordImp()->setName(filed.c_str());
    }
  }
  recordImp()->fields(f);
}

Kyad::ErrorStatus KyDbSymbolTableRecord::deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const {
  // A record that is in the mapping already is done, whether it was copied or stands for itself.
  if (mapping.contains(objectId())) return Kyad::eOk;
  const bool isSameDrawing = mapping.context.source == mapping.context.destination;
  const KyDbObjectId present = isSameDrawing ? objectId() : mapping.namesakeOf(*this);
  if (present.isNull()) return KyDbObject::deepClone(clone, mapping);
  // Pairs the record with the one that takes the place of a copy: itself within one drawing, its
  // namesake in another. `clone` stays untouched.
  mapping.add({objectId(), present, {}});
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbSymbolTableRecordImp::setName(QvStringA name) {
  // `renameEntry` may replace an empty `name` by a generated one, so the name is stored only after
  // this call. Without a table there is nothing to compare with, and just the empty name is
  // refused.
  const bool isAccepted = table_ ? table_->renameEntry(*this, name) : !name.empty();
  if (!isAccepted) return Kyad::eInvalidInput;
  std::swap(name_, name);
  // After the swap `name` holds the old name. If two live records are called "A" and one becomes
  // "B", the other still answers to "A", so `renamed` isn't called.
  if (table_ && name != name_ && !table_->has(name, false)) renamed(name);
  return Kyad::eOk;
}

void KyDbSymbolTableRecordImp::restoreName(const QvStringA& name) {
  // The entry has to move first, as it is found under the old `name_`.
  if (table_) table_->moveEntry(*this, name);
  name_ = name;
}

bool KyDbSymbolTableRecordImp::isAnonymity() const {
  return KyDbSymbolTableImp::isAnonymityName(name_) || ArxData::isReservedRecordName(name_);
}

KyDbSymbolTable::KyDbSymbolTable() : KyDbObject(std::make_unique<KyDbSymbolTableImp>()) {}

KyDbSymbolTableImp* KyDbSymbolTable::getbSymbolTableImp() const {
  return static_cast<KyDbSymbolTableImp*>(imp());
}

Kyad::ErrorStatus KyDbSymbolTable::add(KyDbSymbolTableRecord* record) {
  KyDbObjectId id;
  return add(id, record);
}

Kyad::ErrorStatus KyDbSymbolTable::add(KyDbObjectId& id, KyDbSymbolTableRecord* record) {
  assertWriteEnabled();
  return getbSymbolTableImp()->add(id, record);
}

Kyad::ErrorStatus KyDbSymbolTable::getAt(const QvStringA& name, KyDbObjectId& id, bool openErased) const {
  return getbSymbolTableImp()->getAt(name, id, openErased);
}
Kyad::ErrorStatus KyDbSymbolTable::getAt(const QvStringA& name, KyDbSymbolTableRecord*& record,
                                         KyDb::OpenMode mode, bool openErased) const {
  return getbSymbolTableImp()->getAt(name, record, mode, openErased);
}

bool KyDbSymbolTable::has(const QvStringA& name, bool openErased) const {
  return getbSymbolTableImp()->has(name, openErased);
}
bool KyDbSymbolTable::has(KyDbObjectId id, bool openErased) const {
  return getbSymbolTableImp()->has(id, openErased);
}

Kyad::ErrorStatus KyDbSymbolTable::newIterator(KyDbSymbolTableIterator*& iterator, bool atBeginning,
                                               bool skipErased) const {
  KyDbSymbolTableIteratorImp* imp = nullptr;
  const Kyad::ErrorStatus status = getbSymbolTableImp()->newIterator(imp, atBeginning, skipErased);
  // `iterator` is set only after success; after a failure the caller's pointer is as it was.
  if (status == Kyad::eOk) iterator = new KyDbSymbolTableIterator(imp);
  return status;
}

bool KyDbSymbolTable::remove(const QvStringA& name) { return getbSymbolTableImp()->remove(name); }
bool KyDbSymbolTable::remove(KyDbObjectId id) { return getbSymbolTableImp()->remove(id); }

QvStringA KyDbSymbolTable::createAnonymityName(const char* prefix, int32_t* counter, const char* name) {
  return getbSymbolTableImp()->createAnonymityName(prefix, counter, name);
}

KyDbSymbolTableImp::~KyDbSymbolTableImp() {
  // The iterator belongs to the caller and may outlive the table. It is told here, so that it
  // doesn't reach into a deleted one later.
  if (iterator_) iterator_->tableGoes();
}

template <class Test>
KyDbSymbolTableImp::Entries::const_iterator KyDbSymbolTableImp::findNamed(const QvStringA& name,
                                                                          Test isWanted) const {
  // Starts at the first entry of that name and looks only at its namesakes. They stand in the
  // order of their handles, so the first match is the one with the lowest handle.
  for (auto entry = entries_.lower_bound(name); entry != entries_.end() && entry->first == name; ++entry) {
    if (isWanted(entry->second)) return entry;
  }
  return entries_.end();
}

KyDbSymbolTableImp::Entries::const_iterator KyDbSymbolTableImp::findEntry(const QvStringA& name,
                                                                          bool skipErased) const {
  // Without `skipErased` the lowest handle wins even if that record is erased and a live namesake
  // follows it.
  return findNamed(name, [=](KyDbObjectId id) { return !skipErased || !id.isObjectEraseSataus(); });
}

KyDbSymbolTableImp::Entries::const_iterator KyDbSymbolTableImp::findEntry(
    const KyDbSymbolTableRecordImp& record) const {
  // Looks only under the record's present name, so key and name must agree whenever this is
  // called.
  return findNamed(record.name(), [&](KyDbObjectId id) { return id == record.objectId(); });
}

Kyad::ErrorStatus KyDbSymbolTableImp::add(KyDbSymbolTableRecord* record) {
  KyDbObjectId id;
  return add(id, record);
}

Kyad::ErrorStatus KyDbSymbolTableImp::add(KyDbObjectId& id, KyDbSymbolTableRecord* record) {
  if (!record || !record->isNewObject()) return Kyad::eInvalidInput;
  // Checked before the name and the defaults are touched, so the record is unchanged on this way
  // out.
  if (!database()) return Kyad::eNoDatabase;

  KyDbSymbolTableRecordImp& imp = *record->recordImp();
  // The record has no table yet, so `setName` just stores the generated name and moves no entry.
  if (imp.name().empty() || imp.name() == "*U" || imp.name() == "*u") {
    imp.setName(createAnonymityName(nullptr, nullptr, nullptr));
  } else if (imp.name() == "*PAPER") {
    imp.setName(createAnonymityName("*PAPER", nullptr, nullptr));
  }
  static_cast<const KyDbSymbolTable*>(object())->fillDefaults(*record);
  // The entry needs the id and the handle that the record has once it is in the drawing, so
  // `enter` can't come earlier. After a failure the table has no entry for the record.
  const Kyad::ErrorStatus status = database()->addKyDbObject(id, record);
  if (status != Kyad::eOk) return status;
  enter(imp);
  return imp.setOwnerId(objectId(), database());
}

Kyad::ErrorStatus KyDbSymbolTableImp::getAt(const QvStringA& name, KyDbObjectId& id, bool openErased) const {
  const auto entry = findEntry(name, !openErased);
  return entry == entries_.end() ? Kyad::eNoSuchKey : keep(id, entry->second);
}

Kyad::ErrorStatus KyDbSymbolTableImp::getAt(const QvStringA& name, KyDbSymbolTableRecord*& record,
                                            KyDb::OpenMode mode, bool openErased) const {
  const auto entry = findEntry(name, !openErased);
  const bool isOpen = entry != entries_.end() && openAs(record, entry->second, mode, openErased) == Kyad::eOk;
  return isOpen ? Kyad::eOk : Kyad::eNoSuchKey;
}

bool KyDbSymbolTableImp::has(const QvStringA& name, bool openErased) const {
  return findEntry(name, !openErased) != entries_.end();
}

bool KyDbSymbolTableImp::has(KyDbObjectId id, bool openErased) const {
  const KyDbObjectPointer<KyDbSymbolTableRecord> record(id, KyDb::kForRead, true);
  return record && has(record->name(), openErased);
}

int32_t KyDbSymbolTableImp::numberIn(const QvStringA& name) const {
  // With the prefix "*U" the name "*U12" gives 12, while "*UQV3" gives 0 because "QV3" is no
  // number.
  if (!largest_ || !name.bytes().starts_with(largest_->prefix.bytes())) return 0;
  const char* ending = name.c_str() + largest_->prefix.length();
  return QvT::isNumber(ending) ? leadingNumber(ending) : 0;
}

void KyDbSymbolTableImp::nameComes(const QvStringA& name) {
  if (largest_) largest_->number = std::max(largest_->number, numberIn(name));
}

void KyDbSymbolTableImp::nameGoes(const QvStringA& name) {
  // When the largest number leaves, the next smaller one isn't known, so the cache is dropped and
  // `nextAnonymityNumber` counts anew. With 5 and 7 in use, losing 5 keeps the cache and losing 7
  // drops it. Without the test for 0, each name that has no such number would drop a cache of 0.
  if (largest_ && largest_->number > 0 && numberIn(name) == largest_->number) largest_.reset();
}

void KyDbSymbolTableImp::enter(KyDbSymbolTableRecordImp& record) {
  nameComes(record.name());
  // A map for one entry serves to make a node, so that new entries and moved ones go through the
  // same `insert`.
  Entries entry;
  entry.emplace(record.name(), record.objectId());
  insert(entry.extract(entry.begin()));
  // From here on, `setName` and `restoreName` of the record also move its entry.
  record.SetSymbolTable(this);
}

void KyDbSymbolTableImp::insert(Entries::node_type entry) {
  using KrxDbgUtils::objIdToHandle;
  // `place` begins behind the last namesake and goes back past those with a higher handle. With 2A
  // and 2C present, 2B ends up in front of 2C.
  auto [first, place] = entries_.equal_range(entry.key());
  while (place != first && objIdToHandle(std::prev(place)->second) > objIdToHandle(entry.mapped())) --place;
  // The hint matters: a multimap puts the node as close before it as the order of the keys allows,
  // which keeps the namesakes sorted by handle.
  entries_.insert(place, std::move(entry));
}

bool KyDbSymbolTableImp::renameEntry(const KyDbSymbolTableRecordImp& record, QvStringA& newName) {
  // A change of letter case alone is allowed for erased records and while an iterator lives, but
  // not if another live record has exactly the new spelling. Setting the same name again succeeds
  // and moves nothing.
  if (equalDrawingNames(record.name(), newName)) {
    if (newName != record.name() && has(newName, false)) return false;
    moveEntry(record, newName);
    return true;
  }
  if (iterator_ || record.objectId().isObjectEraseSataus()) return false;
  // `newName` refers to the variable of `setName`, which thereby stores the generated name.
  if (newName.empty()) newName = createAnonymityName(nullptr, nullptr, nullptr);
  return !has(newName, false) && moveEntry(record, newName);
}

bool KyDbSymbolTableImp::moveEntry(const KyDbSymbolTableRecordImp& record, QvStringA newName) {
  const auto entry = findEntry(record);
  if (entry == entries_.end()) return false;
  if (entry->first == newName) return true;
  // Must happen while the entry is still in the map, because the iterator finds the one after it
  // from there.
  if (iterator_) iterator_->entryLeaves(entry);
  nameGoes(entry->first);
  nameComes(newName);
  // Keys in a map can't be changed in place. The node is taken out, gets its new key, and is
  // sorted in again, with the same id.
  auto node = entries_.extract(entry);
  node.key() = std::move(newName);
  insert(std::move(node));
  return true;
}

bool KyDbSymbolTableImp::remove(const QvStringA& name) {
  const auto entry = findEntry(name, true);
  // A name that no live record has counts as removed.
  if (entry == entries_.end()) return true;
  if (iterator_) iterator_->entryLeaves(entry);
  nameGoes(entry->first);
  entries_.erase(entry);
  return true;
}

bool KyDbSymbolTableImp::remove(KyDbObjectId id) {
  const KyDbObjectPointer<KyDbSymbolTableRecord> record(id, KyDb::kForRead, true);
  return record && remove(record->name());
}

template <class Use>
void KyDbSymbolTableImp::eachEnding(const QvStringA& prefix, Use use) const {
  // `upper_bound` passes over names that equal the bare prefix. Names with the same beginning
  // stand together in byte order, so the first one without it ends the walk.
  for (auto entry = entries_.upper_bound(prefix); entry != entries_.end(); ++entry) {
    if (!entry->first.bytes().starts_with(prefix.bytes())) return;
    use(entry->first.c_str() + prefix.length());
  }
}

QvStringA KyDbSymbolTableImp::createAnonymityName(const char* prefix, int32_t* counter, const char* name) {
  constexpr int kTries = 101;
  // `contains` also finds the entries of erased records, here and in the searches below, so their
  // names aren't given out again.
  if (name && !Qv::IsFixAnonymityRecordName(name) && !entries_.contains(name)) return name;

  const QvStringA start = prefix ? prefix : kGeneratedPrefix;
  // The caller's counter is moved past the number that is returned. With a counter of 5, and 5 and
  // 6 taken, the name gets 7 and the counter becomes 8.
  if (counter) {
    auto number = static_cast<uint32_t>(*counter);
    while (entries_.contains(numberedName(start, number))) ++number;
    *counter = static_cast<int32_t>(number + 1);
    // The table's own counter is raised too, never lowered, so later names without a caller's
    // counter begin behind this one.
    anonymousCounter_ = std::max(anonymousCounter_, number + 1);
    return numberedName(start, number);
  }
  for (int i = 0; i < kTries; ++i) {
    // The counter moves on even if the candidate is taken, so the next call doesn't try the same
    // number again.
    QvStringA candidate = numberedName(start, anonymousCounter_++);
    if (anonymousCounter_ >= kEndOfGeneratedNumbers) anonymousCounter_ = 0;
    if (!entries_.contains(candidate)) return candidate;
  }

  // All tries hit names in use. Instead of going on one by one, this looks through the names with
  // the prefix and continues above the largest number. Endings that aren't plain numbers are
  // looked at too, unlike in `nextAnonymityNumber`.
  uint32_t largest = 0;
  eachEnding(start, [&largest](const char* ending) {
    largest = std::max(largest, static_cast<uint32_t>(leadingNumber(ending)));
  });
  const uint32_t number = freeNumberAfter(largest, start);
  anonymousCounter_ = number + 1;
  return numberedName(start, number);
}

int32_t KyDbSymbolTableImp::nextAnonymityNumber(const char* prefix) const {
  const QvStringA start = prefix ? prefix : kGeneratedPrefix;
  // The cache holds one prefix at a time; asking for another one walks the names again and
  // replaces it. With the numbers 3 and 8 in use the result is 9. Nothing is reserved, so a second
  // call gives the same number until a name comes or goes.
  if (!largest_ || largest_->prefix != start) {
    int32_t largest = 0;
    eachEnding(start, [&largest](const char* ending) {
      if (QvT::isNumber(ending)) largest = std::max(largest, leadingNumber(ending));
    });
    largest_ = {start, largest};
  }
  return static_cast<int32_t>(freeNumberAfter(static_cast<uint32_t>(largest_->number), start));
}

uint32_t KyDbSymbolTableImp::freeNumberAfter(uint32_t largest, const QvStringA& prefix) const {
  return firstFreeNumber(prefix, largest, [this](const QvStringA& name) { return entries_.contains(name); });
}

Kyad::ErrorStatus KyDbSymbolTableImp::newIterator(KyDbSymbolTableIteratorImp*& iterator, bool atBeginning,
                                                  bool skipErased) {
  // The table has room for just one iterator to be told about entries that leave. The constructor
  // enters itself there, and its destructor makes room for the next.
  if (iterator_) return Kyad::eIteratorAlive;
  iterator = new KyDbSymbolTableIteratorImp(*this);
  iterator->start(atBeginning, skipErased);
  return Kyad::eOk;
}

KyDbSymbolTableIteratorImp::~KyDbSymbolTableIteratorImp() {
  // `table_` is null if the table was deleted first, and then there is nothing to sign off from.
  if (table_) table_->iterator_ = nullptr;
}

void KyDbSymbolTableIteratorImp::start(bool atBeginning, bool skipErased) {
  if (!table_) return;
  place_ = atBeginning ? table_->entries_.begin() : table_->entries_.end();
  isBehindRecord_ = false;
  // From the end, one step backwards leads to the last entry, or stays at the end in an empty
  // table.
  if (!atBeginning) advance(false);
  settle(atBeginning, skipErased);
}

void KyDbSymbolTableIteratorImp::step(bool forward, bool skipErased) {
  if (!table_) return;
  advance(forward);
  settle(forward, skipErased);
}

Kyad::ErrorStatus KyDbSymbolTableIteratorImp::getRecordId(KyDbObjectId& id) const {
  if (done()) return Kyad::eAtEnd;
  // This is the remembered id, so after the current entry has left the table the iterator still
  // names that record until it moves.
  id = record_;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbSymbolTableIteratorImp::getRecord(KyDbSymbolTableRecord*& record, KyDb::OpenMode mode,
                                                        bool openErased) const {
  record = nullptr;
  return done() ? Kyad::eAtEnd : openAs(record, record_, mode, openErased);
}

Kyad::ErrorStatus KyDbSymbolTableIteratorImp::seek(KyDbObjectId id) {
  if (id.isNull()) return Kyad::eNoObject;
  if (!table_) return Kyad::eInvalidInput;
  const KyDbSymbolTableRecord* record = peekAs<KyDbSymbolTableRecord>(id);
  // The entry is looked up by the record's own name and id. A record of another table isn't found,
  // and the iterator is then at the end.
  place_ = record ? table_->findEntry(*record->recordImp()) : table_->entries_.end();
  isBehindRecord_ = false;
  // Erased records aren't skipped, since the caller asked for this very one.
  settle(true, false);
  return record_.isNull() ? Kyad::eInvalidInput : Kyad::eOk;
}

void KyDbSymbolTableIteratorImp::entryLeaves(KyDbSymbolTableImp::Entries::const_iterator entry) {
  // Only the entry at which the iterator stands matters. In A, B, C with the iterator at B, losing
  // B puts `place_` at C while `record_` remains B. The flag makes the next step forward stop at C
  // instead of passing it. If C leaves as well, `place_` moves on once more.
  if (place_ != entry) return;
  ++place_;
  isBehindRecord_ = true;
}

void KyDbSymbolTableIteratorImp::tableGoes() {
  // Without a table `start` and `step` do nothing and `seek` fails; the null `record_` makes
  // `done` true.
  table_ = nullptr;
  record_.setNull();
}

// Goes to the next entry, or to the one before. The way backwards leads from the first entry to the end, and
// from the end to the last entry.
void KyDbSymbolTableIteratorImp::advance(bool forward) {
  const KyDbSymbolTableImp::Entries& entries = table_->entries_;
  // The flag holds for a single move, so it is read and cleared together.
  const bool isThere = std::exchange(isBehindRecord_, false);
  if (!forward) {
    // The flag isn't needed in this direction: the entry before `place_` is also the one before
    // the entry that left.
    place_ = place_ == entries.begin() ? entries.end() : std::prev(place_);
  } else if (!isThere && place_ != entries.end()) {
    ++place_;
  }
}

void KyDbSymbolTableIteratorImp::settle(bool forward, bool skipErased) {
  // Skipping goes on in the direction of the walk. It stops in both directions, because going back
  // from the first entry also leads to the end.
  const KyDbSymbolTableImp::Entries& entries = table_->entries_;
  while (skipErased && place_ != entries.end() && place_->second.isObjectEraseSataus()) advance(forward);
  record_ = place_ == entries.end() ? KyDbObjectId() : place_->second;
}

// Sets the caller's pointer to null, so that the implementation has just one owner.
KyDbSymbolTableIterator::KyDbSymbolTableIterator(KyDbSymbolTableIteratorImp*& imp)
    : imp_(std::exchange(imp, nullptr)) {}
// Defaulted here because `unique_ptr` needs the complete implementation class to delete it, and
// the header only declares that class ahead of this one. Deleting it lets the table give out a new
// iterator.
KyDbSymbolTableIterator::~KyDbSymbolTableIterator() = default;

void KyDbSymbolTableIterator::start(bool atBeginning, bool skipErased) {
  imp_->start(atBeginning, skipErased);
}
void KyDbSymbolTableIterator::step(bool forward, bool skipErased) { imp_->step(forward, skipErased); }
bool KyDbSymbolTableIterator::done() const { return imp_->done(); }
Kyad::ErrorStatus KyDbSymbolTableIterator::getRecordId(KyDbObjectId& id) const {
  return imp_->getRecordId(id);
}
Kyad::ErrorStatus KyDbSymbolTableIterator::seek(KyDbObjectId id) { return imp_->seek(id); }
Kyad::ErrorStatus KyDbSymbolTableIterator::seek(const KyDbSymbolTableRecord* record) {
  return imp_->seek(record);
}
