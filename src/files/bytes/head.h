#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "database/runtime/status.h"
#include "database/values/extents.h"
#include "files/bytes/stream.h"
#include "foundation/drawing_text.h"

namespace QvFileOpt {

// Of the engine and of the formats that it writes.
std::string GetVersionString();

}  // namespace QvFileOpt

// A small picture of a drawing, behind the head of its file.
class QvFilePrvViewImageData {
 public:
  static constexpr uint16_t kLongest = 65533;

  // A longer one than `kLongest` counts as none.
  void set(const uint8_t* bytes, uint16_t length);
  const std::vector<uint8_t>& bytes() const { return bytes_; }
  // Both always answer eOk, and do nothing without a stream. What is read stays this object's: null and 0 for
  // a picture that is cut short, or of a kind that we don't know.
  Kyad::ErrorStatus write(QvStream* stream) const;
  Kyad::ErrorStatus read(const uint8_t*& bytes, uint16_t& length, QvStream* stream);

 private:
  std::vector<uint8_t> bytes_;
};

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

  static constexpr int32_t kLatestRevision = 6;

  int32_t formatRevision = kLatestRevision;
  int32_t formatSubRevision = 2;
  KyDb::KyDbQvEntityFileVersion entityFileVersion = KyDb::kCurrentEntityFileVersion;
  Packing packing = kPlain;
  bool isOfPartSet = false;  // then the block of extents has no version; the file doesn't say so
  bool flag = false;         // no writer sets it
  std::string versionText = QvFileOpt::GetVersionString();  // written with the packing behind it, and so read
  uint32_t rabinHash = 0;
  uint64_t maxHandle = 0;  // of the drawing's objects; 0 in front of a packed file
  std::vector<QvStringA> texts;
  std::optional<KyDbExtents> extents;
  // Two pictures of the drawing, which the engine's own saves leave out.
  std::vector<uint8_t> preview;
  QvFilePrvViewImageData image;

  void set(int32_t revision, int32_t subRevision, Packing itsPacking, bool itsFlag, std::string version,
           uint32_t hash);
  void setPreview(std::vector<uint8_t> bytes) { preview = std::move(bytes); }

  // The texts of all lists stand together, each behind the tag of its list.
  void append(List list, const std::vector<QvStringA>& values);
  std::vector<QvStringA> valuesOf(List list) const;
  // appendFontList(values), extractFontList(values) which adds to what the array holds, and so on.
#define QV_HEAD_LIST(Name, list)                                                          \
  void append##Name##List(const std::vector<QvStringA>& values) { append(list, values); } \
  void extract##Name##List(std::vector<QvStringA>& values) const { extract(list, values); }
  QV_HEAD_LIST(Font, kFonts)
  QV_HEAD_LIST(Image, kImages)
  QV_HEAD_LIST(ExternalReference, kExternalReferences)
  QV_HEAD_LIST(Base64Image, kEmbeddedImages)
#undef QV_HEAD_LIST
  // Leaves the text alone when the head has none.
  void extractCallerText(QvStringA& text) const;

  // How the file codes reals and points goes from the stream into the head, and back on reading.
  Kyad::ErrorStatus write(QvStream& stream) const;
  Kyad::ErrorStatus read(QvStream& stream);
  // Whether a body that we can read follows.
  Kyad::ErrorStatus checkFormat() const;

 private:
  void extract(List list, std::vector<QvStringA>& values) const;
};
