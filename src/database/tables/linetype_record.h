#pragma once

#include <vector>

#include "database/tables/symbol_table.h"

// One dash of a linetype, with the text or shape that stands on it.
struct QvLinetypeDash {
  enum Kind : int8_t { kNone = 0, kPlain = 1, kText = 2, kShape = 3 };

  Kind kind = kPlain;  // in files a dash of the kind `kNone` stands after the last one
  double length = 0;   // negative for a gap
  QvStringA text;
  KyDbObjectId style;  // the text's style; for a shape the style that names the file of shapes
  double scale = 1;
  bool isRelative = true;  // `rotation` counts from the direction of the line, and not from the X axis
  double rotation = 0;
  KyGeVector2d offset;
  int16_t shapeNumber = 0;

  bool isDecorated() const { return kind == kText || kind == kShape; }
  void fields(QvFields& f);
};

// The dashes of a linetype, as the display uses them.
struct QvLinetypePattern {
  std::vector<QvLinetypeDash> dashes;
  double length = 1;
  bool isScaledToFit = false;

  // No dash carries a text or a shape.
  bool isPlain() const;
};

class KyDbLinetypeTableRecordImp : public KyDbSymbolTableRecordImp {
 public:
  enum Kind : int8_t { kPattern = 0, kByLayer = 1, kByBlock = 2, kContinuous = 3 };

  Kind kind = kContinuous;
  QvStringA comments = "Continuous";
  QvLinetypePattern pattern;

  void setLinetypeKind(int newKind) { kind = static_cast<Kind>(newKind); }
  // Null unless the linetype has a pattern.
  const QvLinetypePattern* GetDisplayPattern() const { return kind == kPattern ? &pattern : nullptr; }
  // Null for an index out of range.
  QvLinetypeDash* dashAt(int index);

  void fields(QvFields& f) override;

 private:
  void readDashes(QvFields& f);
};

// How a line is broken into dashes, gaps and dots, and what texts and shapes are placed along it. For an
// index out of range the getters answer the value of a new dash, and the setters do nothing.
class KyDbLinetypeTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbLinetypeTableRecord)
  using Table = KyDbLinetypeTable;
  KyDbLinetypeTableRecord();

  // The text is valid until it changes.
  Kyad::ErrorStatus comments(const char*& text) const;
  // eInvalidInput for an empty text.
  Kyad::ErrorStatus setComments(const QvStringA& text);
  double patternLength() const { return getLinetypeTableRecordImp()->pattern.length; }
  Kyad::ErrorStatus setPatternLength(double length) {
    return store(getLinetypeTableRecordImp()->pattern.length, length);
  }
  bool isScaledToFit() const { return getLinetypeTableRecordImp()->pattern.isScaledToFit; }
  void setIsScaledToFit(bool isScaledToFit) {
    store(getLinetypeTableRecordImp()->pattern.isScaledToFit, isScaledToFit);
  }

  int numDashes() const { return static_cast<int>(getLinetypeTableRecordImp()->pattern.dashes.size()); }
  // Sets how many dashes and gaps there are together. If the number changes, all are made anew: plain dashes
  // and gaps in turn, of the length 1. With 0 the linetype becomes continuous. Numbers above 10,000 are
  // ignored.
  Kyad::ErrorStatus setNumDashes(int count);
  double dashLengthAt(int index) const { return dashAt(index).length; }
  // Negative for a gap. The dash becomes a plain one, without text or shape. A dot, of the length 0, is kept
  // as a tiny dash.
  Kyad::ErrorStatus setDashLengthAt(int index, double length);

  // Null and eUnsupported for a dash without a text.
  Kyad::ErrorStatus textAt(int index, const char*& text) const;
  // eUnsupported for an empty text and an index out of range.
  Kyad::ErrorStatus setTextAt(int index, const QvStringA& text);
  // 0 for a dash without a shape.
  int shapeNumberAt(int index) const;
  // Does nothing for numbers below 1. Only 16 bits are kept.
  void setShapeNumberAt(int index, int number);

  // Style, scale, rotation and offset of the text or shape that stands on the dash. A plain dash has no
  // style.
  KyDbObjectId shapeStyleAt(int index) const;
  void setShapeStyleAt(int index, KyDbObjectId style) { storeAt(index, &QvLinetypeDash::style, style); }
  double shapeScaleAt(int index) const { return dashAt(index).scale; }
  void setShapeScaleAt(int index, double scale) { storeAt(index, &QvLinetypeDash::scale, scale); }
  double shapeRotationAt(int index) const { return dashAt(index).rotation; }
  void setShapeRotationAt(int index, double angle) { storeAt(index, &QvLinetypeDash::rotation, angle); }
  KyGeVector2d shapeOffsetAt(int index) const { return dashAt(index).offset; }
  void setShapeOffsetAt(int index, const KyGeVector2d& offset) {
    storeAt(index, &QvLinetypeDash::offset, offset);
  }
  // Whether the rotation counts from the X axis, and not from the direction of the line.
  bool shapeIsUcsOrientedAt(int index) const { return !dashAt(index).isRelative; }
  void setShapeIsUcsOrientedAt(int index, bool isUcsOriented) {
    storeAt(index, &QvLinetypeDash::isRelative, !isUcsOriented);
  }

  void OnObjectCloseEvent() override;

  KyDbLinetypeTableRecordImp* getLinetypeTableRecordImp() const {
    return static_cast<KyDbLinetypeTableRecordImp*>(imp());
  }

 private:
  const QvLinetypeDash& dashAt(int index) const;
  template <class T>
  void storeAt(int index, T QvLinetypeDash::*member, std::type_identity_t<T> value) {
    assertWriteEnabled();
    if (QvLinetypeDash* dash = getLinetypeTableRecordImp()->dashAt(index)) dash->*member = value;
  }
};

class KyDbLinetypeTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbLinetypeTable)
  void OnObjectCloseEvent() override;
};
using KyDbLinetypeTableIterator = KyDbSymbolTableIterator;

namespace Qv {

// Makes a linetype from a text such as `1,[tick,signs.shx],-1`: lengths, which are negative for gaps, and
// groups in brackets that put a text or a shape on the dash before them. The record isn't in a drawing, and
// the caller owns it. Null when the text is no linetype. Text styles are looked up in `database`.
KyDbLinetypeTableRecord* CreateLinetypeRecord(const char* definition, KyDbDatabase* database);

}  // namespace Qv
