#pragma once

#include <string_view>
#include <vector>

#include "database/ids/handle.h"
#include "database/values/filer.h"
#include "services/sharing/change_archive.h"

class KyDbDatabase;

// Files objects into a change blob and out of one. Ids travel as the texts of handles, so they mean the same
// in every copy of the drawing; those of other drawings, and of objects that are in no file, travel as null.
// Once a read didn't fit, every read gives 0 and eDataShort.
class QvCooperateDwgFiler final : public KyDbDwgFiler {
 public:
  // It owns neither.
  QvCooperateDwgFiler(QvDataArchiveBase* archive, KyDbDatabase* database)
      : KyDbDwgFiler(KyDb::kShareFiler), archive_(*archive), database_(*database) {}

  uint32_t readSize() { return archive_.readUInt32(); }
  uint32_t writeSize(uint32_t size) { return archive_.writeUInt32(size); }
  bool isEnd() const { return archive_.isEnd(); }

  // From now on the list receives each id that is written as a handle.
  void collectIds(std::vector<KyDbObjectId>* ids) { written_ = ids; }
  void writeHandle(KyDbHandle handle);
  // Null for a text that is no hexadecimal number.
  static KyDbHandle handleOf(std::string_view text);
  // Null when no object has the handle, or one that each copy makes for itself.
  static KyDbObjectId idOf(const KyDbDatabase& database, KyDbHandle handle);

  Kyad::ErrorStatus readXdata(QvExtendedData& data) override;
  Kyad::ErrorStatus writeXdata(const QvExtendedData& data) override;

 protected:
  Kyad::ErrorStatus read(Value kind, void* value) override;
  Kyad::ErrorStatus write(Value kind, const void* value) override;

 private:
  template <class T>
  void get(T& value);
  template <class T>
  void put(const T& value);
  void putId(KyDbObjectId id);
  QvResbufChain getChain();
  Kyad::ErrorStatus readStatus() const { return archive_.hasFailed() ? Kyad::eDataShort : Kyad::eOk; }
  Kyad::ErrorStatus writeStatus() const { return archive_.hasFailed() ? Kyad::eOutOfMemory : Kyad::eOk; }

  QvDataArchiveBase& archive_;
  KyDbDatabase& database_;
  std::vector<KyDbObjectId>* written_ = nullptr;
};

// It is the only filer of its family.
using QvDataArchiveFiler = QvCooperateDwgFiler;
using QvDataArchiveFilerHandleRelpaceId = QvCooperateDwgFiler;
