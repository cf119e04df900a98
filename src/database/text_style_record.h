#pragma once

#include "database/symbol_table.h"

struct KyDbTextStyleTableRecordImp : KyDbSymbolTableRecordImp {
  QvStringA fileName, bigFontFileName, typeface;
  double textSize = 0, xScale = 1, obliquingAngle = 0;
  double secondSize = 0;  // drawings carry it, nobody uses it
  int16_t charset = 0, pitchAndFamily = 0;
  uint8_t flagBits = 0;
  bool isShapeFile = false, isVertical = false, isBold = false, isItalic = false;

  void fields(QvFields& f) override;
};

// The font of texts with their usual size, width and slant: a shape font, perhaps with a second one for large
// character sets, or a typeface. Some styles only name a file with shapes for linetypes.
class KyDbTextStyleTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbTextStyleTableRecord)
  using Table = KyDbTextStyleTable;
  KyDbTextStyleTableRecord();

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
  double textSize() const;
  Kyad::ErrorStatus setTextSize(double size);
  double xScale() const;
  Kyad::ErrorStatus setXScale(double scale);
  double obliquingAngle() const;
  Kyad::ErrorStatus setObliquingAngle(double angle);
  uint8_t flagBits() const;
  void setFlagBits(uint8_t bits);
  bool isShapeFile() const;
  void setIsShapeFile(bool isShapeFile);
  bool isVertical() const;
  void setIsVertical(bool isVertical);

  KyDbTextStyleTableRecordImp* getTextStyleTableRecordImp() const;
};

class KyDbTextStyleTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbTextStyleTable)
};
using KyDbTextStyleTableIterator = KyDbSymbolTableIterator;
