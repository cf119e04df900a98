#pragma once

#include "database/objects/writable.h"
#include "database/tables/symbol_table.h"

// The records of a table that aren't erased, in the order of their names, for a loop that looks at them
// without an open. The loop may not add, rename or remove records.
//
//   for (KyDbBlockTableRecord& block : QvLiveRecords<KyDbBlockTableRecord>(database.blockTableId())) ...
template <class Record>
class QvLiveRecords {
  using Place = KyDbSymbolTableImp::Entries::const_iterator;

 public:
  class Iterator {
   public:
    Iterator(Place place, Place end) : place_(place), end_(end) { skipOthers(); }

    Record& operator*() const { return *record_; }
    void operator++() {
      ++place_;
      skipOthers();
    }
    bool operator==(const Iterator& other) const { return place_ == other.place_; }

   private:
    void skipOthers() {
      while (place_ != end_ && !(record_ = peekLive<Record>(place_->second))) ++place_;
    }

    Place place_, end_;
    Record* record_ = nullptr;
  };

  // None when the id names no table.
  explicit QvLiveRecords(KyDbObjectId table) {
    if (const auto* found = peekAs<KyDbSymbolTable>(table)) {
      first_ = found->getbSymbolTableImp()->entries().begin();
      end_ = found->getbSymbolTableImp()->entries().end();
    }
  }

  Iterator begin() const { return {first_, end_}; }
  Iterator end() const { return {end_, end_}; }

 private:
  Place first_, end_;
};
