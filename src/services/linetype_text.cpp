/*
 * Turns lists of dashes into linetype records in two steps. First each item is read into an
 * element, which is a plain length or a group with a text or shape; then `recordOf` writes the
 * elements to a new record in the same order. Both public functions share the second step, except
 * that a definition without a style name goes to `Qv::CreateLinetypeRecord`.
 */
#include "services/linetype_text.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "database/drawing/database.h"
#include "database/objects/object_pointer.h"
#include "database/tables/text_style_record.h"
#include "foundation/list_text.h"

namespace {

// One item of the list. A dash of a linetype record can hold all that it may say.
using QvLinetypeElement = QvLinetypeDash;

std::optional<double> numberOf(const QvStringA& item, double scale = 1) {
  const double value = CStrList::toDouble(item, true);
  // The product is tested, not just the value, so a length that overflows through the scale is
  // skipped like a word that is no number.
  if (value == CStrList::kNoNumber || !std::isfinite(value * scale)) return std::nullopt;
  return value * scale;
}

QvLinetypeElement plainDash(double length) {
  QvLinetypeElement element;
  element.length = length;
  return element;
}

void takeNumber(QvLinetypeElement& element, char key, double value) {
  // The range is checked before the cast, as converting a number that doesn't fit is undefined.
  // Fractions are cut off. The field is signed, so 40000 is kept as -25536, and `setDecoration`
  // casts it back to 40000.
  if (key == 'I' && value >= 1 && value < UINT16_MAX + 1) {
    element.kind = QvLinetypeDash::kShape;
    element.shapeNumber = static_cast<int16_t>(static_cast<uint16_t>(value));
  } else if (key == 'R' || key == 'A') {
    // Degrees become radians, so 90 is stored as half of pi. R and A share this field, and the
    // later one in a group wins.
    element.rotation = value / 180 * std::numbers::pi;
    element.isRelative = key == 'R';
  }
  if (key == 'X') element.offset.x = value;
  if (key == 'Y') element.offset.y = value;
  if (key == 'S') element.scale = value;
  if (key == 'L') element.length = value;
}

// Reads a group. One without a text or a shape gives a plain dash.
QvLinetypeElement readGroup(const QvStringA& group, KyDbObjectId style) {
  QvLinetypeElement element;
  element.style = style;
  for (const QvStringA& item : CStrList::itemsOf(group)) {
    // An item needs a key of one letter, the equals sign and at least one more byte, so `T=` is
    // skipped.
    if (item.length() < 3 || item.bytes()[1] != '=') continue;
    const char key = foldDrawingText(QvStringA::fromBytes(item.bytes().substr(0, 1))).bytes()[0];
    const QvStringA value = QvStringA::fromBytes(item.bytes().substr(2));
    // The text is taken before any attempt to read a number, so `T=12` is the text 12. If a group
    // has both T and a valid I, the later one decides the kind.
    if (key == 'T') {
      element.kind = QvLinetypeDash::kText;
      element.text = value;
    } else if (const auto number = numberOf(value)) {
      takeNumber(element, key, *number);
    }
  }
  return element;
}

void setDecoration(KyDbLinetypeTableRecord& record, int index, const QvLinetypeElement& element) {
  record.setShapeStyleAt(index, element.style);
  record.setShapeOffsetAt(index, element.offset);
  record.setShapeScaleAt(index, element.scale);
  record.setShapeRotationAt(index, element.rotation);
  // The record asks the opposite question: R gives false here, and A gives true.
  record.setShapeIsUcsOrientedAt(index, !element.isRelative);
  if (element.kind == QvLinetypeDash::kText) {
    record.setTextAt(index, element.text);
  } else {
    record.setShapeNumberAt(index, static_cast<uint16_t>(element.shapeNumber));
  }
}

KyDbLinetypeTableRecord* recordOf(const QvStringA& name, const std::vector<QvLinetypeElement>& elements) {
  auto record = std::make_unique<KyDbLinetypeTableRecord>();
  record->setName(name);
  // The count must be set first, because the setters below address dashes by their index.
  record->setNumDashes(static_cast<int>(elements.size()));
  if (record->numDashes() == 0) return nullptr;  // no items, or so many that the record has refused them
  for (int index = 0; index < record->numDashes(); ++index) {
    record->setDashLengthAt(index, elements[index].length);
    if (elements[index].isDecorated()) setDecoration(*record, index, elements[index]);
  }
  return record.release();
}

}  // namespace

KyDbLinetypeTableRecord* createLinetypeFromDashList(const QvStringA& name, const QvStringA& dashes,
                                                    double scale) {
  std::vector<QvLinetypeElement> elements;
  for (const QvStringA& item : CStrList::itemsOf(dashes)) {
    if (const auto length = numberOf(item, scale)) elements.push_back(plainDash(*length));
  }
  return recordOf(name, elements);
}

KyDbLinetypeTableRecord* createLinetypeFromDefinition(const QvStringA& name, const QvStringA& definition,
                                                      const QvStringA& styleName, KyDbDatabase* database) {
  if (name.empty()) return nullptr;
  // The name is set afterwards, so `name` replaces whatever the definition calls the linetype.
  if (styleName.empty()) {
    KyDbLinetypeTableRecord* record = Qv::CreateLinetypeRecord(definition.c_str(), database);
    if (record) record->setName(name);
    return record;
  }
  KyDbObjectId style;
  const auto* styles = database ? peekAs<KyDbTextStyleTable>(database->textStyleTableId()) : nullptr;
  // The style is looked up before the items are read, since every group stores its id. Without a
  // drawing there is no table, and the result is null.
  if (!styles || styles->getAt(styleName, style) != Kyad::eOk) return nullptr;

  std::vector<QvLinetypeElement> elements;
  for (const QvStringA& item : CStrList::itemsOf(definition)) {
    // Plain lengths aren't scaled here. `1 -0.5 ("T=HW" "L=-0.5")` gives three elements: lengths 1
    // and -0.5, then the text HW with length -0.5.
    if (const auto length = numberOf(item)) {
      elements.push_back(plainDash(*length));
    } else if (item.bytes().starts_with('(') && item.bytes().ends_with(')')) {
      const QvLinetypeElement element = readGroup(item, style);
      // A group with neither a text nor a valid shape number is dropped whole, even if it has a
      // length.
      if (element.isDecorated()) elements.push_back(element);
    }
  }
  return recordOf(name, elements);
}
