#pragma once

#include <vector>

#include "database/symbol_table.h"

// One dash of a linetype, with the text or shape that stands on it.
struct QvLinetypeDash {
  enum Kind : int8_t { kPlain = 1, kText = 2, kShape = 3 };

  Kind kind = kPlain;
  double length = 0;  // negative for a gap
  QvStringA text;
  KyDbObjectId style;  // of the text, or the one that names the shape's file
  double scale = 1;
  bool isRelative = true;  // the rotation counts from the line's direction
  double rotation = 0;
  KyGeVector2d offset;
  int16_t shapeNumber = 0;

  void fields(QvFields& f);
};

// What the display draws by.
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

  // Null unless the linetype has a pattern.
  const QvLinetypePattern* GetDisplayPattern() const { return kind == kPattern ? &pattern : nullptr; }
  // Null for an index out of range.
  QvLinetypeDash* dashAt(int index);

  void fields(QvFields& f) override;
};

// How a line is broken into dashes, gaps and dots, and what texts and shapes are placed along it. Element
// getters give the value of a new dash for an index out of range, where setters do nothing.
class KyDbLinetypeTableRecord : public KyDbSymbolTableRecord {
 public:
  KY_RUNTIME_CLASS(KyDbLinetypeTableRecord)
  using Table = KyDbLinetypeTable;
  KyDbLinetypeTableRecord();

  // Valid until they change.
  Kyad::ErrorStatus comments(const char*& text) const;
  // eInvalidInput for an empty text.
  Kyad::ErrorStatus setComments(const QvStringA& text);
  double patternLength() const;
  Kyad::ErrorStatus setPatternLength(double length);
  bool isScaledToFit() const;
  void setIsScaledToFit(bool isScaledToFit);

  int numDashes() const;
  // Another number than before makes plain dashes of 1 and gaps of 1 in turn; 0 makes the linetype
  // continuous. More than 10,000 change nothing.
  Kyad::ErrorStatus setNumDashes(int count);
  double dashLengthAt(int index) const;
  // Makes the dash a plain one. A dot is kept as a tiny dash.
  Kyad::ErrorStatus setDashLengthAt(int index, double length);

  // Null and eUnsupported for a dash without a text.
  Kyad::ErrorStatus textAt(int index, const char*& text) const;
  // eUnsupported for an empty text and an index out of range.
  Kyad::ErrorStatus setTextAt(int index, const QvStringA& text);
  int shapeNumberAt(int index) const;
  // Only numbers above 0 make a shape; 16 bits are kept.
  void setShapeNumberAt(int index, int number);
  // The style of a text or shape; null for a plain dash.
  KyDbObjectId shapeStyleAt(int index) const;
  void setShapeStyleAt(int index, KyDbObjectId style);
  double shapeScaleAt(int index) const;
  void setShapeScaleAt(int index, double scale);
  double shapeRotationAt(int index) const;
  void setShapeRotationAt(int index, double angle);
  KyGeVector2d shapeOffsetAt(int index) const;
  void setShapeOffsetAt(int index, const KyGeVector2d& offset);
  // The rotation doesn't follow the line.
  bool shapeIsUcsOrientedAt(int index) const;
  void setShapeIsUcsOrientedAt(int index, bool isUcsOriented);

  void OnObjectCloseEvent() override;

  KyDbLinetypeTableRecordImp* getLinetypeTableRecordImp() const {
    return static_cast<KyDbLinetypeTableRecordImp*>(imp());
  }
};

class KyDbLinetypeTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbLinetypeTable)
  void OnObjectCloseEvent() override;
};
using KyDbLinetypeTableIterator = KyDbSymbolTableIterator;
