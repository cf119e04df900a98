#pragma once

#include <cstdint>
#include <vector>

#include "foundation/drawing_text.h"

// A list in parentheses: numbers, quoted texts, the word Nil and nested lists, with blanks or a comma between
// them. Every query reads the text anew, so loops take `getItems` once.
class CStrList {
 public:
  // What stands for a number that is missing.
  static constexpr double kNoNumber = -999999999.0;

  explicit CStrList(QvStringA text) : text_(std::move(text)) {}

  // Appends the items and returns how many `items` holds then. The list ends at the first character that
  // begins no item. A nested list is one item, with its parentheses, and a list text itself.
  size_t getItems(std::vector<QvStringA>& items, bool unquote) const;
  // The items of a list text, without quotes.
  static std::vector<QvStringA> itemsOf(const QvStringA& list);
  size_t getCount() const;
  // An item without its quotes; empty when there is none with this index.
  QvStringA getString(int32_t index) const;
  double getDouble(int32_t index) const;

  // Reads as far as the text is a number. With `check`, a text that isn't one as a whole gives `kNoNumber`,
  // as an empty text always does.
  static double toDouble(const QvStringA& text, bool check);

 private:
  QvStringA text_;
};
