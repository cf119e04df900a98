#include "database/tables/text_style_record.h"

namespace {

Kyad::ErrorStatus lend(const QvStringA& text, const char*& lent) {
  lent = text.c_str();
  return Kyad::eOk;
}

}  // namespace

void KyDbTextStyleTableRecordImp::fields(QvFields& f) {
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
  if (name.empty()) return Kyad::eInvalidInput;
  getTextStyleTableRecordImp()->fileName = name;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbTextStyleTableRecord::bigFontFileName(const char*& name) const {
  return lend(getTextStyleTableRecordImp()->bigFontFileName, name);
}
Kyad::ErrorStatus KyDbTextStyleTableRecord::bigFontFileName(char*& name) const {
  return Qv::kyutNewString(getTextStyleTableRecordImp()->bigFontFileName.c_str(), name);
}
Kyad::ErrorStatus KyDbTextStyleTableRecord::setBigFontFileName(const QvStringA& name) {
  return store(getTextStyleTableRecordImp()->bigFontFileName, name);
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
  font(lent, bold, italic, charset, pitchAndFamily);
  return Qv::kyutNewString(lent, typeface);
}
Kyad::ErrorStatus KyDbTextStyleTableRecord::setFont(const QvStringA& typeface, bool bold, bool italic,
                                                    int32_t charset, int32_t pitchAndFamily) {
  assertWriteEnabled();
  KyDbTextStyleTableRecordImp& style = *getTextStyleTableRecordImp();
  style.typeface = typeface;
  style.isBold = bold;
  style.isItalic = italic;
  style.charset = static_cast<int16_t>(charset);
  style.pitchAndFamily = static_cast<int16_t>(pitchAndFamily);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbTextStyleTableRecord::setTextSize(double size) {
  assertWriteEnabled();
  if (size < 0) return Kyad::eInvalidInput;
  getTextStyleTableRecordImp()->textSize = size;
  return Kyad::eOk;
}
