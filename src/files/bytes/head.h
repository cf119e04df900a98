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

// The versions of the engine and of the formats that it writes.
std::string GetVersionString();

}  // namespace QvFileOpt

// A small picture of a drawing, which stands after the head of its file.
class QvFilePrvViewImageData {
 public:
  static constexpr uint16_t kLongest = 65533;

  // A picture that is longer than `kLongest` is dropped.
  void set(const uint8_t* bytes, uint16_t length);
  const std::vector<uint8_t>& bytes() const { return bytes_; }
  // Always answer eOk, and do nothing when the stream is null. `read` answers the address of the bytes, which
  // stay this object's; null and a length of 0 when the picture is cut short or of an unknown kind.
  Kyad::ErrorStatus write(QvStream* stream) const;
  Kyad::ErrorStatus read(const uint8_t*& bytes, uint16_t& length, QvStream* stream);

 private:
  std::vector<uint8_t> bytes_;
};

// The head of a drawing file. A host can read it alone, and learns which fonts, images and other files the
// drawing needs. A packed file has two heads: one in front, with these lists, and that of the plain file
// inside.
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
  bool isOfPartSet = false;  // set it before reading the head of a part set, which is a byte shorter
  bool flag = false;         // no writer sets it
  std::string versionText = QvFileOpt::GetVersionString();  // in the file the packing stands after it
  uint32_t rabinHash = 0;
  uint64_t maxHandle = 0;  // the largest handle of the drawing; 0 in the front head of a packed file
  std::vector<QvStringA> texts;
  std::optional<KyDbExtents> extents;
  // Two pictures of the drawing. The engine leaves them out when it saves one.
  std::vector<uint8_t> preview;
  QvFilePrvViewImageData image;

  void set(int32_t revision, int32_t subRevision, Packing itsPacking, bool itsFlag, std::string version,
           uint32_t hash);
  void setPreview(std::vector<uint8_t> bytes) { preview = std::move(bytes); }

  // `texts` holds the texts of all lists. Each has the tag of its list in front.
  void append(List list, const std::vector<QvStringA>& values);
  std::vector<QvStringA> valuesOf(List list) const;
  // appendFontList(values) and so on, and extractFontList(values) and so on, which append to the array.
#define QV_HEAD_LIST(Name, list)                                                          \
  void append##Name##List(const std::vector<QvStringA>& values) { append(list, values); } \
  void extract##Name##List(std::vector<QvStringA>& values) const { extract(list, values); }
  QV_HEAD_LIST(Font, kFonts)
  QV_HEAD_LIST(Image, kImages)
  QV_HEAD_LIST(ExternalReference, kExternalReferences)
  QV_HEAD_LIST(Base64Image, kEmbeddedImages)
#undef QV_HEAD_LIST
  // When the head has no such text, `text` stays as it is.
  void extractCallerText(QvStringA& text) const;

  // The head also says how the file stores reals and points. `write` takes that from the stream, and `read`
  // sets it there.
  Kyad::ErrorStatus write(QvStream& stream) const;
  Kyad::ErrorStatus read(QvStream& stream);
  // eOk when this version of the engine can read the body that follows.
  Kyad::ErrorStatus checkFormat() const;

 private:
  void extract(List list, std::vector<QvStringA>& values) const;
};
