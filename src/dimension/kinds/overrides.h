#pragma once

#include <cstdint>

#include "database/objects/object.h"

// The variables that one dimension overrides stand in its extended data, as DWG and DXF drawings have them:
// under "ACAD" the marker "DSTYLE", then pairs of a group code and a value between braces.
namespace QvDim {

// The type of an item's value: kRealValue, kShortValue for whole numbers of both sizes, kTextValue for texts
// and handles, or something else.
int valueClass(const resbuf& item);
// The value of a whole-number item, of which only the low 16 bits count.
int32_t wholeValue(const resbuf& item);
// The object with this handle. Null without a drawing, and when nothing has the handle.
KyDbObjectId idOfHandle(const QvStringA& handle, const KyDbDatabase* database);

// The opening brace of the list in the object's own data; null when there is no list.
const resbuf* overrideList(const KyDbObject& dimension);

// Calls `use` with the code and the value item of each pair, up to the closing brace.
template <class Item, class Use>
void eachOverride(Item* openingBrace, Use use) {
  const auto isInList = [](Item* item) { return item && item->type != kBraceCode; };
  if (!openingBrace) return;
  for (Item* code = openingBrace->next; isInList(code) && isInList(code->next); code = code->next->next) {
    if (valueClass(*code) == kShortValue) use(wholeValue(*code), *code->next);
  }
}

// Calls `use` with each value that is a handle. It may replace the text.
template <class Use>
void eachHandleOverride(const KyDbObject& dimension, Use use) {
  eachOverride(const_cast<resbuf*>(overrideList(dimension)), [&use](int, resbuf& value) {
    if (value.type == kHandleInDataCode) use(value);
  });
}
// The handle of an object as text; "0" for an id without an object.
QvStringA handleOf(KyDbObjectId id);
void replaceText(resbuf& item, const char* text);

// The first value of that code and class; null when there is none.
const resbuf* findOverride(const KyDbObject& dimension, int code, int wantedClass);

// Overwrites what there is of that code and of the class of `value`, or adds a pair. A value of another class
// under the same code stays: it isn't the variable's.
// The text of `value` is copied.
void storeOverride(KyDbObject& dimension, int code, const resbuf& value);

}  // namespace QvDim
