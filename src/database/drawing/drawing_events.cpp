/*
 * Tells reactors of changes to a drawing. Header variable events go to the drawing's own reactors,
 * while the modified mark and object changes go to the system-wide list and need a document.
 * Object changes gather one by one until a single call takes them all and reports them together.
 */
#include <algorithm>
#include <string_view>
#include <utility>

#include "database/drawing/database.h"
#include "database/drawing/reactors.h"
#include "database/runtime/globals.h"
#include "foundation/scoped.h"

bool KyDbDatabaseImp::FireHeaderSysVarWillChange(const char* name) {
  if (!reactorsSuspended_) reactors_.tell(&KyDbDatabaseReactor::headerSysVarWillChange, name);
  return true;
}

bool KyDbDatabaseImp::FireHeaderSysVarChanged(const char* name, bool succeeded) {
  if (!reactorsSuspended_) reactors_.tell(&KyDbDatabaseReactor::headerSysVarChanged, name, succeeded);
  return true;
}

bool KyDbDatabaseImp::FireReInit() {
  if (!reactorsSuspended_) reactors_.tell(&KyDbDatabaseReactor::databaseReInit);
  return true;
}

void KyDbDatabaseImp::SetModifyed(bool modified) {
  const bool was = std::exchange(modified_, modified);
  // Only the step from unmodified to modified is told; setting true again stays silent.
  if (modified && !was && document_) fireDatabaseModified(document_);
}

bool KyDbDatabaseImp::AddFireobjectAddOrErase(KyDbObjectId id, int32_t kind) {
  if (!document_) return false;
  // The first kind given for an id stays: 2 followed by 0 is still 2.
  if (addedOrErasedIds_.insert(id).second) addedOrErased_.emplace_back(id, kind);
  return true;
}

bool KyDbDatabaseImp::FireobjectAddOrErase(const char* reason) {
  // Taken out before the tests below, so changes that aren't reported are dropped and don't turn
  // up in a later report.
  QvObjectChanges changes = std::exchange(addedOrErased_, {});
  addedOrErasedIds_.clear();
  if (changes.empty() || !document_ || reactorsSuspended_ || getArxData().addOrEraseEvents == 0) return false;
  // After these two commands the drawing was just made or opened, and all its objects are new.
  const std::string_view command = reason ? reason : "";
  if (command == "Qv_New" || command == "OpenDwg") return false;

  for (auto& [id, kind] : changes) {
    // An object that came in as 2 and is erased by now goes out as 1.
    if (id.isObjectEraseSataus()) kind = 1;
  }
  const Scoped<bool> suspended(reactorsSuspended_, true);
  fireObjectAddOrErase(document_, reason, changes);
  return true;
}

void KyDbDatabaseImp::ClearObjectModifiedData() {
  addedOrErased_.clear();
  addedOrErasedIds_.clear();
}
