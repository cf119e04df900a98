#include "foundation/list_text.h"

#include <algorithm>

#include "foundation/text.h"
#include "platform/numbers.h"

namespace {

void skipBlanks(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
}

// Blanks, one comma, or both.
void skipSeparator(std::string_view& text) {
  skipBlanks(text);
  if (text.starts_with(',')) text.remove_prefix(1);
  skipBlanks(text);
}

// The length of the list or quoted text that begins here, with its closing character; 0 when there is none.
size_t enclosedLength(std::string_view text) {
  int depth = 0;
  bool quoted = false;
  char previous = 0;
  for (size_t i = 0; i < text.size(); i += drawingCharacterLength(text, i)) {
    const char c = text[i];
    if (c == '"' && previous != '\\') {
      quoted = !quoted;
    } else if (!quoted && c == '(') {
      ++depth;
    } else if (!quoted && c == ')') {
      --depth;
    }
    if (depth == 0 && !quoted) return i + 1;
    previous = c;
  }
  return 0;
}

size_t numberLength(std::string_view text) {
  const size_t sign = text[0] == '+' || text[0] == '-';
  return std::min(text.find_first_not_of("0123456789.", sign), text.size());
}

// How much of the text the next item takes; 0 when none begins here.
size_t itemLength(std::string_view text) {
  if (text.empty()) return 0;
  if (text[0] == '(' || text[0] == '"') return enclosedLength(text);
  std::string word(text.substr(0, 3));
  if (QvT::toLower(word) == "nil") return 3;
  return numberLength(text);
}

std::string normalNumber(std::string_view text) {
  if (text.starts_with('+')) text.remove_prefix(1);
  if (text.starts_with('.')) return "0" + std::string(text);
  if (text.starts_with("-.")) return "-0" + std::string(text.substr(1));
  return std::string(text);
}

// Turns each backslash with a quote after it into the quote.
std::string withoutEscapes(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size();) {
    if (text.substr(i).starts_with("\\\"")) ++i;
    const size_t length = drawingCharacterLength(text, i);
    result += text.substr(i, length);
    i += length;
  }
  return result;
}

// An item as it is delivered. Nested lists keep their escapes: they will be read as list texts themselves.
std::string itemText(std::string_view item, bool unquote) {
  switch (item[0]) {
    case '(':
      return std::string(item);
    case '"':
      return withoutEscapes(unquote ? item.substr(1, item.size() - 2) : item);
    case 'N':
    case 'n':
      return "Nil";
    default:
      return normalNumber(item);
  }
}

// Drops the parentheses around the whole list. They are not that when another item follows the closing one.
std::string_view listContent(std::string_view text) {
  skipBlanks(text);
  if (!text.starts_with('(')) return text;
  const size_t length = enclosedLength(text);
  if (length == 0) return text.substr(1);
  std::string_view rest = text.substr(length);
  skipSeparator(rest);
  return itemLength(rest) > 0 ? text : text.substr(1, length - 2);
}

}  // namespace

size_t CStrList::getItems(std::vector<QvStringA>& items, bool unquote) const {
  std::string_view rest = listContent(text_.bytes());
  skipBlanks(rest);
  while (const size_t length = itemLength(rest)) {
    items.push_back(QvStringA::fromBytes(itemText(rest.substr(0, length), unquote)));
    rest.remove_prefix(length);
    skipSeparator(rest);
  }
  return items.size();
}

std::vector<QvStringA> CStrList::itemsOf(const QvStringA& list) {
  std::vector<QvStringA> items;
  CStrList(list).getItems(items, true);
  return items;
}

size_t CStrList::getCount() const {
  std::vector<QvStringA> items;
  return getItems(items, false);
}

QvStringA CStrList::getString(int32_t index) const {
  std::vector<QvStringA> items;
  const size_t count = getItems(items, true);
  return index >= 0 && static_cast<size_t>(index) < count ? items[index] : QvStringA();
}

double CStrList::getDouble(int32_t index) const { return toDouble(getString(index), true); }

double CStrList::toDouble(const QvStringA& text, bool check) {
  if (text.empty() || (check && !isNumberText(text.bytes()))) return kNoNumber;
  return platform::parseDouble(text.c_str());
}
