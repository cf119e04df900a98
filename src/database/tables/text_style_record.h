#pragma once

#include "database/tables/symbol_table.h"

struct KyDbTextStyleTableRecordImp : KyDbSymbolTableRecordImp {
  QvStringA fileName, bigFontFileName, typeface;
  double textSize = 0, xScale = 1, obliquingAngle = 0;
  double secondSize = 0;  // drawings have it, but nothing uses it
  int16_t charset = 0, pitchAndFamily = 0;
  uint8_t flagBits = 0;
  bool isShapeFile = false, isVertical = false, isBold = false, isItalic = false;
  // Rises whenever the letters of the style come to look different. A text that was laid out keeps this
  // number, and so knows when it has to be laid out again.
  uint32_t revision = 0;

  bool givesSameLettersAs(const KyDbTextStyleTableRecordImp& other) const;
  void fields(QvFields& f) override;
};

// A text style: the font of texts, and their usual size, width and slant. The font is a shape font, perhaps
// with a second one for large character sets, or a typeface. Some styles only name a file with shapes for
// linetypes.
class KyDbTextStyleTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbTextStyleTableRecord)
  using Table = KyDbTextStyleTable;
  KyDbTextStyleTableRecord();
  void modified(const KyDbObject*) override { noteStyleEdit(); }

  // A text that is given as `const char*` is valid until it changes. One that is given as `char*` is a copy,
  // which the caller releases with `Qv::kyutDelString`.
  Kyad::ErrorStatus fileName(const char*& name) const;
  Kyad::ErrorStatus fileName(char*& name) const;
  // eInvalidInput for an empty name.
  Kyad::ErrorStatus setFileName(const QvStringA& name);
  Kyad::ErrorStatus bigFontFileName(const char*& name) const;
  Kyad::ErrorStatus bigFontFileName(char*& name) const;
  Kyad::ErrorStatus setBigFontFileName(const QvStringA& name);
  Kyad::ErrorStatus font(const char*& typeface, bool& bold, bool& italic, int32_t& charset,
                         int32_t& pitchAndFamily) const;
  Kyad::ErrorStatus font(char*& typeface, bool& bold, bool& italic, int32_t& charset,
                         int32_t& pitchAndFamily) const;
  // Of `charset` and `pitchAndFamily` only 16 bits are kept.
  Kyad::ErrorStatus setFont(const QvStringA& typeface, bool bold, bool italic, int32_t charset,
                            int32_t pitchAndFamily);

  // 0 leaves the size to each text. eInvalidInput for a negative one.
  double textSize() const { return getTextStyleTableRecordImp()->textSize; }
  Kyad::ErrorStatus setTextSize(double size);
  double xScale() const { return getTextStyleTableRecordImp()->xScale; }
  Kyad::ErrorStatus setXScale(double scale) { return changeLetters(&Imp::xScale, scale); }
  double obliquingAngle() const { return getTextStyleTableRecordImp()->obliquingAngle; }
  Kyad::ErrorStatus setObliquingAngle(double angle) { return changeLetters(&Imp::obliquingAngle, angle); }
  uint8_t flagBits() const { return getTextStyleTableRecordImp()->flagBits; }
  void setFlagBits(uint8_t bits) { store(getTextStyleTableRecordImp()->flagBits, bits); }
  bool isShapeFile() const { return getTextStyleTableRecordImp()->isShapeFile; }
  void setIsShapeFile(bool isShapeFile) { store(getTextStyleTableRecordImp()->isShapeFile, isShapeFile); }
  bool isVertical() const { return getTextStyleTableRecordImp()->isVertical; }
  void setIsVertical(bool isVertical) { changeLetters(&Imp::isVertical, isVertical); }

  KyDbTextStyleTableRecordImp* getTextStyleTableRecordImp() const {
    return static_cast<KyDbTextStyleTableRecordImp*>(imp());
  }

 private:
  using Imp = KyDbTextStyleTableRecordImp;
  template <class T>
  Kyad::ErrorStatus changeLetters(T Imp::*value, const T& changed) {
    assertWriteEnabled();
    ++getTextStyleTableRecordImp()->revision;
    getTextStyleTableRecordImp()->*value = changed;
    return Kyad::eOk;
  }
};

class KyDbTextStyleTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbTextStyleTable)
};
using KyDbTextStyleTableIterator = KyDbSymbolTableIterator;
