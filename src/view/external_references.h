#pragma once

#include <map>
#include <memory>

#include "database/drawing/database.h"

// The drawings that blocks of another one stand for. Each is read once.
class KyDbExternalReferencesDatabaseManager {
 public:
  // Null when that drawing wasn't read. Nobody may keep a drawing across `clear`.
  KyDbDatabase* getDatabase(const QvStringA& path) const;
  // Reads a drawing that wasn't read yet. One that can't be read is empty, and isn't tried again. Null for a
  // path that stands for no file, see `getFileNameMaps`.
  KyDbDatabase* readDatabase(const QvStringA& path);
  bool clear() {
    databases_.clear();
    return true;
  }

 private:
  std::map<QvStringA, std::unique_ptr<KyDbDatabase>> databases_;
};
