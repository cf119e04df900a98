#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "database/runtime/status.h"
#include "database/values/extents.h"
#include "files/stream.h"
#include "foundation/drawing_text.h"

// What stands in front of every drawing file, and of a packed one once more: a host reads it alone to learn
// what the drawing needs.
struct QvFileHead {
  enum Packing : uint8_t { kPlain, kLzma, kSnappy };
  enum List : char {
    kFonts = '0',
    kImages = '1',
    kExternalReferences = '2',
    kCallerText = '3',  // one text of the program that saved the drawing
    kEmbeddedImages = '4'
  };

  int32_t formatRevision = 6;
  int32_t formatSubRevision = 2;
  KyDb::KyDbQvEntityFileVersion entityFileVersion = KyDb::kCurrentEntityFileVersion;
  Packing packing = kPlain;
  bool flag = false;  // no writer sets it
  uint32_t rabinHash = 0;
  uint64_t maxHandle = 0;  // of the drawing's objects; 0 in front of a packed file
  std::vector<QvStringA> texts;
  std::optional<KyDbExtents> extents;

  // The texts of all lists stand together, each behind the tag of its list.
  void append(List list, const std::vector<QvStringA>& values);
  std::vector<QvStringA> valuesOf(List list) const;

  // How the file codes reals and points goes from the stream into the head, and back on reading.
  Kyad::ErrorStatus write(QvStream& stream) const;
  Kyad::ErrorStatus read(QvStream& stream);
};
