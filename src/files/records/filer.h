#pragma once

#include <vector>

#include "database/values/filer.h"
#include "files/records/file_state.h"

// A text in a file is its length in 16 bits and its bytes. If it is too long for that, the drawing can't be
// saved: the answer is eInvalidInput, which the file remembers.
Kyad::ErrorStatus writeText(QvFileWrite& file, const QvStringA& text);
// Reads a text up to its first zero. Empty when the file ends before the text does.
QvStringA readText(QvFileRead& file);

// Files the fields of one object into a drawing file, or out of it. There is nothing between the values, and
// each takes as many bytes as its kind.
class QvFileFiler final : public KyDbDwgFiler {
 public:
  // `words` gets the word of each id that is written or read, in the order of the fields. When reading, all
  // ids are null: `QvFileRead::finish` sets them by these words.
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

  // Do nothing: extended data has a place of its own in an object's record.
  Kyad::ErrorStatus readXdata(QvExtendedData&) override { return Kyad::eOk; }
  Kyad::ErrorStatus writeXdata(const QvExtendedData&) override { return Kyad::eOk; }

 protected:
  Kyad::ErrorStatus read(Value kind, void* value) override;
  Kyad::ErrorStatus write(Value kind, const void* value) override;

 private:
  QvStream& stream_;
  QvFileWrite* write_ = nullptr;  // null when reading, as the next is when writing
  QvFileRead* read_ = nullptr;
  std::vector<uint64_t>* words_;
};
