#pragma once

#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "files/drawing_reader.h"
#include "files/drawings.h"
#include "files/engine.h"
#include "files/index.h"
#include "hatch/types.h"
#include "services/selection_set.h"
#include "services/zoom.h"

// How the input of the fuzzer for bodies begins: what its harness says in head and index.
struct FuzzedHead {
  uint8_t formatRevision = 6, entityFileVersion = KyDb::kCurrentEntityFileVersion;
  uint8_t realsAsFloat = 0, pointsAs2d = 0;
  uint32_t indexedLength = 0;
  uint64_t indexedWord = 0;
};
static_assert(sizeof(FuzzedHead) == 16);

inline Kyad::ErrorStatus readAround(std::string_view body, const FuzzedHead& fuzzed, KyDbDatabase& drawing) {
  QvFileHead head;
  head.formatRevision = fuzzed.formatRevision;
  head.entityFileVersion = fuzzed.entityFileVersion;
  head.maxHandle = 300;
  QvFileWriteStreamMemory file;
  file.realsAsFloat = fuzzed.realsAsFloat & 1;
  file.pointsAs2d = fuzzed.pointsAs2d & 1;
  head.write(file);
  file.write(body.data(), static_cast<uint32_t>(body.size()));
  QvFileEnd::write(file, {{.length = fuzzed.indexedLength, .word = fuzzed.indexedWord}});
  QvFileReadStream stream;
  stream.attach(file.bytes());
  return QvFileOpt::readFile(stream, "input", drawing);
}

// The active document, for the length of one input.
class FuzzedDocument {
 public:
  FuzzedDocument() {
    [[maybe_unused]] static const bool isStarted = initDrawEngine();
    control_ = createDrawView(1700, 1200);
  }
  ~FuzzedDocument() { removeDrawView(control_); }
  KyDbDatabase& drawing() const { return control_->database(); }

 private:
  QvOcxObject* control_;
};

// Draws all of it.
inline void selectAcross() { KrxDbgSelSet().crossingSelect({0.5, 0.25, 0}, {3, 4, 0}); }

// Whatever a drawing was read from, once it is saved it can be opened.
inline void saveAndReopen(KyDbDatabase& drawing) {
  Qv::GetKyDbDatabaseBound(&drawing);
  const std::string body = bodyOf(drawing, QvFileWords::kSlots);
  KyDbDatabase reopened;
  if (!body.empty() && readAround(body, {}, reopened) != Kyad::eOk) std::abort();
}
