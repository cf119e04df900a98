#include <algorithm>
#include <string_view>
#include <utility>

#include "database/drawing/database.h"
#include "database/drawing/reactors.h"
#include "database/runtime/globals.h"

namespace {

KyApDocument* documentOf(const KyDbDatabaseImp& drawing) {
  return drawing.window() ? drawing.window()->document() : nullptr;
}

}  // namespace

void KyDbDatabaseImp::FireHeaderSysVarWillChange(const char* name) {
  if (reactorsSuspended_) return;
  reactors_.tell(&KyDbDatabaseReactor::headerSysVarWillChange, name);
}

void KyDbDatabaseImp::FireHeaderSysVarChanged(const char* name, bool succeeded) {
  if (reactorsSuspended_) return;
  reactors_.tell(&KyDbDatabaseReactor::headerSysVarChanged, name, succeeded);
}

void KyDbDatabaseImp::FireReInit() {
  if (reactorsSuspended_) return;
  reactors_.tell(&KyDbDatabaseReactor::databaseReInit);
}

void KyDbDatabaseImp::SetModifyed(bool modified) {
  if (std::exchange(modified_, modified) == modified || !modified) return;
  if (KyApDocument* document = documentOf(*this)) {
    systemEventReactors().tell(&QvSystemEventReactor::databaseModified, document);
  }
}

bool KyDbDatabaseImp::AddFireobjectAddOrErase(KyDbObjectId id, int32_t kind) {
  if (!documentOf(*this)) return false;
  if (addedOrErasedIds_.insert(id).second) addedOrErased_.emplace_back(id, kind);
  return true;
}

bool KyDbDatabaseImp::FireobjectAddOrErase(const char* reason) {
  QvObjectChanges changes = std::exchange(addedOrErased_, {});
  addedOrErasedIds_.clear();
  KyApDocument* document = documentOf(*this);
  if (changes.empty() || !document || reactorsSuspended_ || getArxData().addOrEraseEvents == 0) return false;
  // A drawing that was just made or opened has nothing but new objects.
  const std::string_view command = reason ? reason : "";
  if (command == "Qv_New" || command == "OpenDwg") return false;

  for (auto& [id, kind] : changes) {
    if (id.isObjectEraseSataus()) kind = 1;
  }
  const Scoped<bool> suspended(reactorsSuspended_, true);
  systemEventReactors().tell(&QvSystemEventReactor::objectsAddedOrErased, document, reason, changes);
  return true;
}

void KyDbDatabaseImp::ClearObjectModifiedData() {
  addedOrErased_.clear();
  addedOrErasedIds_.clear();
}
