#pragma once

#include "database/tables/symbol_table.h"

struct KyDbTextStyleTableRecordImp : KyDbSymbolTableRecordImp {
  QvStringA fileName, bigFontFileName, typeface;
  double textSize = 0, xScale = 1, obliquingAngle = 0;
  double secondSize = 0;  // drawings carry it, nobody uses it
  int16_t charset = 0, pitchAndFamily = 0;
  uint8_t flagBits = 0;
  bool isShapeFile = false, isVertical = false, isBold = false, isItalic = false;
  // How often the looks of its letters have changed since the record was made or read from a file. A layout
  // remembers it.
  uint32_t revision = 0;

  bool givesSameLettersAs(const KyDbTextStyleTableRecordImp& other) const;
  void fields(QvFields& f) override;
};

// The font of texts with their usual size, width and slant: a shape font, perhaps with a second one for large
// character sets, or a typeface. Some styles only name a file with shapes for linetypes.
class KyDbTextStyleTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbTextStyleTableRecord)
  using Table = KyDbTextStyleTable;
  KyDbTextStyleTableRecord();
  void modified(const KyDbObject*) override { noteStyleEdit(); }

  // Texts given out as `const char*` are valid until they change; the others are copies for
  // `Qv::kyutDelString`.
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
  // Character set and pitch keep 16 bits.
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
