#pragma once

#include <string_view>
#include <vector>

#include "database/ids/handle.h"
#include "database/values/filer.h"
#include "services/sharing/change_archive.h"

class KyDbDatabase;

// Files objects into a change blob, and out of one. Ids are written as the texts of handles, which mean the
// same object in every copy of the drawing. An id of another drawing, or of an object that is in no file, is
// written as null.
//
// After a read past the end of the data, every further read gives 0 and answers eDataShort.
class QvCooperateDwgFiler final : public KyDbDwgFiler {
 public:
  // Neither of the two is owned.
  QvCooperateDwgFiler(QvDataArchiveBase* archive, KyDbDatabase* database)
      : KyDbDwgFiler(KyDb::kShareFiler), archive_(*archive), database_(*database) {}

  uint32_t writeSize(uint32_t size) { return archive_.writeUInt32(size); }
  bool isEnd() const { return archive_.isEnd(); }

  // From now on each id that is written as a handle is also appended to `ids`.
  void collectIds(std::vector<KyDbObjectId>* ids) { written_ = ids; }
  void writeHandle(KyDbHandle handle);
  // Whether a reference was read to an object that this copy lacks.
  bool hasLostReference() const { return hasLostReference_; }
  // The handle of a text; the null handle when the text is no hexadecimal number.
  static KyDbHandle handleOf(std::string_view text);
  // The object that has the handle. Null when there is none, and for objects that are in no file: each copy
  // of the drawing has made these for itself.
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
  bool hasLostReference_ = false;
};

// Other names for this filer.
using QvDataArchiveFiler = QvCooperateDwgFiler;
using QvDataArchiveFilerHandleRelpaceId = QvCooperateDwgFiler;
