#pragma once

#include <map>
#include <memory>

#include "database/values/filer.h"

// Named values, in the order of the bytes of their names.
using QvFieldMap = std::map<QvStringA, QvResbufChain>;

// Reads, writes and files the values of such a map by their types. A getter answers false, and leaves its
// output alone, when there is no value of its type under the key; a setter always answers true.
class KyDbCustomEntityDwgFiler {
 public:
  // Works on the map that it is given, or for null on one of its own.
  explicit KyDbCustomEntityDwgFiler(QvFieldMap* map = nullptr) { setMap(map); }
  KyDbCustomEntityDwgFiler(const KyDbCustomEntityDwgFiler&) = delete;
  KyDbCustomEntityDwgFiler& operator=(const KyDbCustomEntityDwgFiler&) = delete;

  void setMap(QvFieldMap* map);
  void clearEmptyMap() { map_->clear(); }

  // The chain under a key, which stays the map's; null when there is none.
  resbuf* GetValue(const QvStringA& key) const;
  // Takes the chain over.
  void SetValue(const QvStringA& key, resbuf*& chain);

  // Values may stand in the map under any code of their type; these getters find them all.
  bool GetDouble(const QvStringA& key, double& value) const;
  bool GetLong(const QvStringA& key, int32_t& value) const;
  bool GetPoint(const QvStringA& key, KyGePoint3d& value) const;
  bool GetString(const QvStringA& key, QvStringA& value) const;
  bool SetDouble(const QvStringA& key, double value);
  bool SetLong(const QvStringA& key, int32_t value);
  bool SetPoint(const QvStringA& key, const KyGePoint3d& value) {
    return writePoint(key.c_str(), value.x, value.y, value.z);
  }
  bool SetString(const QvStringA& key, const QvStringA& value);

  // The same operations under the names that filers have. A null key is the empty one. `readPoint` finds only
  // values of the type kPointValue.
  bool readDouble(const char* key, double& value) const { return GetDouble(key, value); }
  bool readLong(const char* key, int32_t& value) const { return GetLong(key, value); }
  bool readPoint(const char* key, double& x, double& y, double& z) const;
  bool readString(const char* key, QvStringA& value) const { return GetString(key, value); }
  bool writeDouble(const char* key, double value) { return SetDouble(key, value); }
  bool writeLong(const char* key, int32_t value) { return SetLong(key, value); }
  bool writePoint(const char* key, double x, double y, double z);
  bool writeString(const char* key, const QvStringA& value) { return SetString(key, value); }

  // File the map. Only numbers, points and texts come back; of a value of any other type no more than key and
  // type are filed. An id comes back as a number.
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const;
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer);

 private:
  const resbuf* find(const QvStringA& key, int type) const;
  bool set(const QvStringA& key, resbuf* chain);
  void readValue(QvFields& f, const QvStringA& key, int32_t type);

  QvFieldMap own_;
  QvFieldMap* map_;
};
