#include "view/external_references.h"

#include "foundation/file_type.h"
#include "foundation/text.h"

KyDbDatabase* KyDbExternalReferencesDatabaseManager::getDatabase(const QvStringA& path) const {
  const auto found = databases_.find(path);
  return found != databases_.end() ? found->second.get() : nullptr;
}

KyDbDatabase* KyDbExternalReferencesDatabaseManager::readDatabase(const QvStringA& path) {
  if (path.empty()) return nullptr;
  if (KyDbDatabase* read = getDatabase(path)) return read;
  const std::string file = lookupFileNameMapNoCase(getFileNameMaps(), ansiToUtf8(path));
  if (file.empty()) return nullptr;
  // The drawing is in the list before it is read, so that reading ends for drawings that refer to each other.
  KyDbDatabase& database = *(databases_[path] = std::make_unique<KyDbDatabase>());
  if (database.readQvFile(file) != Kyad::eOk) {
    QvT::BugEx("Qv:ReadExternalRefere readQvFile Failed:%s", ansiToUtf8(path).c_str());
  }
  return &database;
}
