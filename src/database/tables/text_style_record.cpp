/*
 * Files a text style and hands out or changes its fonts. Setters for what shapes the letters go
 * through `changeLetters`, which asserts write access and raises `revision` before it stores the
 * value. Getters with a `const char*` point into the record's own string through `lend`, and those
 * with a `char*` make a copy.
 */
#include "database/tables/text_style_record.h"

#include <tuple>

namespace {

Kyad::ErrorStatus lend(const QvStringA& text, const char*& lent) {
  lent = text.c_str();
  return Kyad::eOk;
}

}  // namespace

void KyDbTextStyleTableRecordImp::fields(QvFields& f) {
  // The four flags share one byte: a vertical bold style gives 0x02 | 0x04 = 6. In writing, the
  // flags are unpacked again from the byte they were just packed into.
  enum Packed : int8_t { kShapeFile = 0x01, kVertical = 0x02, kBold = 0x04, kItalic = 0x08 };
  int8_t packed = 0;
  if (isShapeFile) packed |= kShapeFile;
  if (isVertical) packed |= kVertical;
  if (isBold) packed |= kBold;
  if (isItalic) packed |= kItalic;
  f.Int8(packed);
  isShapeFile = packed & kShapeFile;
  isVertical = packed & kVertical;
  isBold = packed & kBold;
  isItalic = packed & kItalic;

  // The order of these calls is the order in the file, for reading and writing alike.
  f.Real(textSize);
  f.Real(xScale);
  f.Real(obliquingAngle);
  f.UInt8(flagBits);
  f.Real(secondSize);
  f.String(fileName);
  f.String(bigFontFileName);
  f.String(typeface);
  f.Int16(charset);
  f.Int16(pitchAndFamily);
  // Only these two filers change a record that texts may use already.
  const KyDb::FilerType type = f.filer().filerType();
  // `revision` isn't filed, so an undo counts on and doesn't go back: an edit takes 5 to 6 and its
  // undo to 7, and a text laid out at 6 still notices.
  if (f.reading() && (type == KyDb::kUndoFiler || type == KyDb::kShareFiler)) ++revision;
}

bool KyDbTextStyleTableRecordImp::givesSameLettersAs(const KyDbTextStyleTableRecordImp& other) const {
  // `s` has to be a reference, since `std::tie` only refers to the fields and those of a copy
  // would be gone on return.
  const auto letters = [](const KyDbTextStyleTableRecordImp& s) {
    return std::tie(s.fileName, s.bigFontFileName, s.typeface, s.xScale, s.obliquingAngle, s.charset,
                    s.pitchAndFamily, s.isVertical, s.isBold, s.isItalic);
  };
  return letters(*this) == letters(other);
}

KyDbTextStyleTableRecord::KyDbTextStyleTableRecord()
    : KyDbSymbolTableRecord(std::make_unique<KyDbTextStyleTableRecordImp>()) {}

Kyad::ErrorStatus KyDbTextStyleTableRecord::fileName(const char*& name) const {
  return lend(getTextStyleTableRecordImp()->fileName, name);
}
Kyad::ErrorStatus KyDbTextStyleTableRecord::fileName(char*& name) const {
  return Qv::kyutNewString(getTextStyleTableRecordImp()->fileName.c_str(), name);
}
Kyad::ErrorStatus KyDbTextStyleTableRecord::setFileName(const QvStringA& name) {
  assertWriteEnabled();
  return name.empty() ? Kyad::eInvalidInput : changeLetters(&Imp::fileName, name);
}

Kyad::ErrorStatus KyDbTextStyleTableRecord::bigFontFileName(const char*& name) const {
  return lend(getTextStyleTableRecordImp()->bigFontFileName, name);
}
Kyad::ErrorStatus KyDbTextStyleTableRecord::bigFontFileName(char*& name) const {
  return Qv::kyutNewString(getTextStyleTableRecordImp()->bigFontFileName.c_str(), name);
}
// Takes an empty name, which `setFileName` rejects.
Kyad::ErrorStatus KyDbTextStyleTableRecord::setBigFontFileName(const QvStringA& name) {
  return changeLetters(&Imp::bigFontFileName, name);
}

Kyad::ErrorStatus KyDbTextStyleTableRecord::font(const char*& typeface, bool& bold, bool& italic,
                                                 int32_t& charset, int32_t& pitchAndFamily) const {
  const KyDbTextStyleTableRecordImp& style = *getTextStyleTableRecordImp();
  bold = style.isBold;
  italic = style.isItalic;
  charset = style.charset;
  pitchAndFamily = style.pitchAndFamily;
  return lend(style.typeface, typeface);
}
Kyad::ErrorStatus KyDbTextStyleTableRecord::font(char*& typeface, bool& bold, bool& italic, int32_t& charset,
                                                 int32_t& pitchAndFamily) const {
  const char* lent = nullptr;
  // `lent` is a `const char*`, so this picks the lending overload, which always returns eOk.
  font(lent, bold, italic, charset, pitchAndFamily);
  return Qv::kyutNewString(lent, typeface);
}
Kyad::ErrorStatus KyDbTextStyleTableRecord::setFont(const QvStringA& typeface, bool bold, bool italic,
                                                    int32_t charset, int32_t pitchAndFamily) {
  // Has to come first: it asserts write access and raises `revision` once for all five values, and
  // the others are stored directly.
  changeLetters(&Imp::typeface, typeface);
  KyDbTextStyleTableRecordImp& style = *getTextStyleTableRecordImp();
  style.isBold = bold;
  style.isItalic = italic;
  // 40000 is kept as -25536, and `font` gives it back that way.
  style.charset = static_cast<int16_t>(charset);
  style.pitchAndFamily = static_cast<int16_t>(pitchAndFamily);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbTextStyleTableRecord::setTextSize(double size) {
  assertWriteEnabled();
  if (size < 0) return Kyad::eInvalidInput;
  // `revision` stays, as the size isn't among the values that `givesSameLettersAs` compares.
  getTextStyleTableRecordImp()->textSize = size;
  return Kyad::eOk;
}
