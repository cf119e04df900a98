#pragma once

#include <vector>

#include "database/values/filer.h"
#include "files/records/file_state.h"

// Texts of records: their length in 16 bits, and their bytes. One that is too long for that is written empty,
// and eInvalidInput is remembered and answered: the drawing can't be saved.
Kyad::ErrorStatus writeText(QvFileWrite& file, const QvStringA& text);
// Up to its first zero. Empty when the file ends before it.
QvStringA readText(QvFileRead& file);

// Files the fields of one object at a time, each value as wide as its kind and nothing between them.
class QvFileFiler final : public KyDbDwgFiler {
 public:
  // `words` receives what stands for each id that is written or read, in the order of the fields. Ids that
  // are read are null until all objects of the file exist.
  QvFileFiler(QvFileWrite& file, int16_t entityVersion, std::vector<uint64_t>* words = nullptr)
      : KyDbDwgFiler(KyDb::kFileFiler, KyDb::kCurrentEntityFileVersion, entityVersion),
        stream_(*file.stream),
        write_(&file),
        words_(words) {}
  QvFileFiler(QvFileRead& file, int16_t entityVersion, std::vector<uint64_t>* words)
      : KyDbDwgFiler(KyDb::kFileFiler, file.entityFileVersion, entityVersion),
        stream_(*file.stream),
        read_(&file),
        words_(words) {}

  // Records keep extended data apart.
  Kyad::ErrorStatus readXdata(QvExtendedData&) override { return Kyad::eOk; }
  Kyad::ErrorStatus writeXdata(const QvExtendedData&) override { return Kyad::eOk; }

 protected:
  Kyad::ErrorStatus read(Value kind, void* value) override;
  Kyad::ErrorStatus write(Value kind, const void* value) override;

 private:
  QvStream& stream_;
  QvFileWrite* write_ = nullptr;  // one of these two is null
  QvFileRead* read_ = nullptr;
  std::vector<uint64_t>* words_;
};
