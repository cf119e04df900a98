#pragma once

#include <vector>

#include "files/parts/part_set.h"
#include "files/records/file_state.h"

// Writes one drawing as a set of parts.
class QvCoFileWrite final : public QvFileWrite {
 public:
  QvCoFileWrite(QvCoFilePartSet& parts, KyDbDatabase& database)
      : QvFileWrite(database, parts, QvFileWords::kHandles), parts_(parts) {}

  // Writes all parts, and puts them in their places. The arguments are stored in the head.
  Kyad::ErrorStatus Do(const uint8_t* preview = nullptr, uint16_t previewLength = 0, uint32_t rabinHash = 0,
                       const KyDbExtents* extents = nullptr, const char* callerText = nullptr);
  Kyad::ErrorStatus nextPart(int32_t number);

  void beginSection() override { nextPart(QvCoFileParts::kNext); }
  bool ordersByHandle() const override { return true; }
  Kyad::ErrorStatus writeEntity(const KyDbObject& entity) override;

 private:
  Kyad::ErrorStatus failOnDisk() { return fail(Kyad::eNoTemporaryFile, parts_.reason()); }

  QvCoFilePartSet& parts_;
  uint32_t chunksInPart_ = 0;
  // The record of one entity, first as it is and then packed.
  QvFileWriteStreamMemory record_;
  std::vector<char> packed_;
};
