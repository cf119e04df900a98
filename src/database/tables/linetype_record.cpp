/*
 * Stores the dashes of a linetype, gives checked access to them and moves them to and from a
 * filer. The kind of a dash decides which of its values are filed and which the getters give out,
 * so the setters for length, text and shape number change the kind as well. A list of dashes is
 * filed without a count and ends with a dash of the kind `kNone`. Callers set the number of dashes
 * first, then each length, and only then a text or shape, because the earlier steps undo the later
 * ones.
 */
#include "database/tables/linetype_record.h"

#include <algorithm>
#include <functional>

#include "foundation/tolerance.h"

namespace {

constexpr int kMostDashes = 10000;
// Both the tolerance for a length that counts as a dot and the length that is stored for it.
constexpr double kDotLength = 1e-10;

constexpr auto noteChange =
    KyDbDatabaseImp::noteChange<&KyDbDatabaseImp::isDirtyLineTypeState, &KyDbDatabaseImp::SetLineTypeState>;

}  // namespace

// The kind goes first because it decides what follows: nothing for `kNone`, only the length for a
// plain dash. The order is the file format, so reading and writing share it.
void QvLinetypeDash::fields(QvFields& f) {
  f.As<&QvFields::Int8>(kind);
  if (kind == kPlain || isDecorated()) f.Real(length);
  if (kind == kShape) f.Int16(shapeNumber);
  if (kind == kText) f.String(text);
  if (!isDecorated()) return;
  int8_t follows = isRelative;
  f.HardPointerId(style);
  f.Real(scale);
  f.Int8(follows);
  f.Real(rotation);
  f.Real(offset.x);
  f.Real(offset.y);
  isRelative = follows != 0;
}

// Also true for a pattern without dashes.
bool QvLinetypePattern::isPlain() const {
  return std::none_of(dashes.begin(), dashes.end(), std::mem_fn(&QvLinetypeDash::isDecorated));
}

QvLinetypeDash* KyDbLinetypeTableRecordImp::dashAt(int index) {
  const bool isThere = index >= 0 && static_cast<size_t>(index) < pattern.dashes.size();
  return isThere ? &pattern.dashes[index] : nullptr;
}

void KyDbLinetypeTableRecordImp::fields(QvFields& f) {
  f.As<&QvFields::Int8>(kind);
  f.Real(pattern.length);
  f.String(comments);
  f.Boolean(pattern.isScaledToFit);
  // Reading can't use the loop below, since the number of dashes isn't known until the end mark
  // comes.
  if (f.reading()) return readDashes(f);
  for (QvLinetypeDash& dash : pattern.dashes) dash.fields(f);
  int8_t end = QvLinetypeDash::kNone;
  f.Int8(end);
}

void KyDbLinetypeTableRecordImp::readDashes(QvFields& f) {
  pattern.dashes.clear();
  for (;;) {
    QvLinetypeDash dash;
    dash.kind = dash.kNone;  // stays so when the file has no further dash
    dash.fields(f);
    // The status is checked as well, so a filer that fails ends the loop and its unfinished dash
    // is dropped.
    if (dash.kind == QvLinetypeDash::kNone || f.status() != Kyad::eOk) return;
    // 10,000 dashes are accepted; one more makes the reading fail, which keeps damaged data from
    // filling the memory.
    if (pattern.dashes.size() == kMostDashes) return f.fail(Kyad::eInvalidInput);
    pattern.dashes.push_back(std::move(dash));
  }
}

KyDbLinetypeTableRecord::KyDbLinetypeTableRecord()
    : KyDbSymbolTableRecord(std::make_unique<KyDbLinetypeTableRecordImp>()) {}

Kyad::ErrorStatus KyDbLinetypeTableRecord::comments(const char*& text) const {
  text = getLinetypeTableRecordImp()->comments.c_str();
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbLinetypeTableRecord::setComments(const QvStringA& text) {
  assertWriteEnabled();
  if (text.empty()) return Kyad::eInvalidInput;
  getLinetypeTableRecordImp()->comments = text;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbLinetypeTableRecord::setNumDashes(int count) {
  assertWriteEnabled();
  // An unchanged number leaves the dashes with their texts and shapes alone.
  if (count == numDashes() || count > kMostDashes) return Kyad::eOk;
  KyDbLinetypeTableRecordImp& linetype = *getLinetypeTableRecordImp();
  std::vector<QvLinetypeDash>& dashes = linetype.pattern.dashes;
  dashes.assign(std::max(count, 0), {});
  // Three dashes get the lengths 1, -1, 1. The pattern length isn't summed up from them; the
  // caller sets it.
  for (size_t i = 0; i < dashes.size(); ++i) dashes[i].length = i % 2 == 0 ? 1 : -1;
  linetype.kind = dashes.empty() ? linetype.kContinuous : linetype.kPattern;
  if (dashes.empty()) linetype.pattern.length = 1;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbLinetypeTableRecord::setDashLengthAt(int index, double length) {
  assertWriteEnabled();
  if (QvLinetypeDash* dash = getLinetypeTableRecordImp()->dashAt(index)) {
    // Takes a text or shape off the dash, so the length must be set before these. Style, scale,
    // rotation and offset stay stored.
    dash->kind = QvLinetypeDash::kPlain;
    // A length of 0 becomes 1e-10.
    dash->length = QvT::IsZero(length, kDotLength) ? kDotLength : length;
  }
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbLinetypeTableRecord::textAt(int index, const char*& text) const {
  const QvLinetypeDash& dash = dashAt(index);
  const bool hasText = dash.kind == QvLinetypeDash::kText;
  text = hasText ? dash.text.c_str() : nullptr;
  return hasText ? Kyad::eOk : Kyad::eUnsupported;
}

Kyad::ErrorStatus KyDbLinetypeTableRecord::setTextAt(int index, const QvStringA& text) {
  assertWriteEnabled();
  QvLinetypeDash* dash = getLinetypeTableRecordImp()->dashAt(index);
  if (!dash || text.empty()) return Kyad::eUnsupported;
  // Only the kind and the text change; the length set before is kept.
  dash->kind = QvLinetypeDash::kText;
  dash->text = text;
  return Kyad::eOk;
}

int KyDbLinetypeTableRecord::shapeNumberAt(int index) const {
  const QvLinetypeDash& dash = dashAt(index);
  return dash.kind == QvLinetypeDash::kShape ? dash.shapeNumber : 0;
}

void KyDbLinetypeTableRecord::setShapeNumberAt(int index, int number) {
  assertWriteEnabled();
  QvLinetypeDash* dash = getLinetypeTableRecordImp()->dashAt(index);
  if (!dash || number <= 0) return;
  dash->kind = QvLinetypeDash::kShape;
  dash->shapeNumber = static_cast<int16_t>(number);
}

KyDbObjectId KyDbLinetypeTableRecord::shapeStyleAt(int index) const {
  const QvLinetypeDash& dash = dashAt(index);
  // A plain dash may still hold a style from before, which is not given out.
  return dash.isDecorated() ? dash.style : KyDbObjectId();
}

const QvLinetypeDash& KyDbLinetypeTableRecord::dashAt(int index) const {
  // One shared plain dash of length 0 answers for each index out of range, so the getters need no
  // check of their own and the reference stays valid.
  static const QvLinetypeDash none;
  const QvLinetypeDash* dash = getLinetypeTableRecordImp()->dashAt(index);
  return dash ? *dash : none;
}

// Record and table mark the same linetype state of the database.
void KyDbLinetypeTableRecord::OnObjectCloseEvent() { noteChange(*this); }
void KyDbLinetypeTable::OnObjectCloseEvent() { noteChange(*this); }
