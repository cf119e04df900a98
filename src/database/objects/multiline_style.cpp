/*
 * Edits the list of lines in a multiline style and files the whole style. Lines are addressed by
 * their place in the list, which `hasElement` checks. `fields` serves both reading and writing, so
 * the order of its calls is the format.
 */
#include "database/objects/multiline_style.h"

#include "database/values/filed_list.h"

using Kyad::ErrorStatus;

ErrorStatus KyDbMlineStyle::addElement(int32_t& index, double offset, const KyCmColor& color,
                                       KyDbObjectId linetypeId, bool) {
  assertWriteEnabled();
  // The count before the insertion is the new line's index: the first line gets 0.
  index = numElements();
  data().elements.push_back({offset, color, linetypeId});
  return Kyad::eOk;
}

ErrorStatus KyDbMlineStyle::setElement(int32_t index, double offset, const KyCmColor& color,
                                       KyDbObjectId linetypeId) {
  // `store` asks for write access, so a bad index is refused before the style counts as modified.
  return hasElement(index) ? store(data().elements[index], {offset, color, linetypeId}) : Kyad::eInvalidInput;
}

ErrorStatus KyDbMlineStyle::getElementAt(int32_t index, double& offset, KyCmColor& color,
                                         KyDbObjectId& linetypeId) const {
  // With a bad index the caller's variables keep their values.
  if (!hasElement(index)) return Kyad::eInvalidInput;
  const KyDbMlineStyleImp::Element& element = data().elements[index];
  offset = element.offset;
  color = element.color;
  linetypeId = element.linetypeId;
  return Kyad::eOk;
}

ErrorStatus KyDbMlineStyle::removeElementAt(int32_t index) {
  // Unlike in `setElement`, this comes before the index check, so even a refused call takes a
  // snapshot and marks the style.
  assertWriteEnabled();
  if (!hasElement(index)) return Kyad::eInvalidInput;
  data().elements.erase(data().elements.begin() + index);
  return Kyad::eOk;
}

void KyDbMlineStyle::fields(QvFields& f) {
  KyDbMlineStyleImp& style = data();
  f.String(style.description);
  f.String(style.name);
  for (bool* flag : {&style.showMiters, &style.startSquareCap, &style.startRoundCap, &style.startInnerArcs,
                     &style.endSquareCap, &style.endRoundCap, &style.endInnerArcs}) {
    f.Bool(*flag);
  }
  f.Color(style.fillColor);
  f.Bool(style.filled);
  f.Double(style.startAngle);
  f.Double(style.endAngle);
  fileList(f, style.elements, KyDbDwgFiler::Value::kDouble, [&f](KyDbMlineStyleImp::Element& element) {
    f.Double(element.offset);
    f.Color(element.color);
    f.HardPointerId(element.linetypeId);
  });
}
