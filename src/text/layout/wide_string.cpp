#include "text/layout/wide_string.h"

#include <algorithm>

namespace QvMText {

const QvString QvString::kEmpty;

void QvString::destroy() { delete shared_; }

std::u16string& QvString::own() {
  if (!shared_ || shared_->users > 1) {
    Shared* const before = std::exchange(shared_, new Shared{std::u16string(view())});
    if (before) --before->users;
  }
  return shared_->units;
}

QvString& QvString::append(std::u16string_view text) {
  if (!text.empty()) own().append(text);
  return *this;
}

QvString QvString::left(int count) const { return view().substr(0, std::max(count, 0)); }

QvString QvString::right(int count) const {
  return view().substr(getLength() - std::clamp(count, 0, getLength()));
}

int QvString::replace(const QvString& from, const QvString& to) {
  if (from.isEmpty()) return 0;
  std::u16string result;
  std::u16string_view rest = view();
  int count = 0;
  for (size_t at; (at = rest.find(from.view())) != std::u16string_view::npos; ++count) {
    result.append(rest.substr(0, at)).append(to.view());
    rest.remove_prefix(at + from.getLength());
  }
  if (count > 0) *this = result.append(rest);
  return count;
}

QvString& QvString::makeUpper() {
  for (char16_t& unit : own()) {
    if ('a' <= unit && unit <= 'z') unit -= 'a' - 'A';
  }
  return *this;
}

int QvString::iCompare(const QvString& other) const {
  const int order = QvString(*this).makeUpper().view().compare(QvString(other).makeUpper().view());
  return std::clamp(order, -1, 1);
}

QvString& QvString::cutTo(size_t length) {
  if (length < view().size()) own().resize(length);
  return *this;
}

QvString& QvString::trimRight() { return cutTo(withoutTrailing(view(), kBlanks).size()); }
QvString& QvString::trimRight(char16_t unit) { return cutTo(withoutTrailing(view(), {&unit, 1}).size()); }

}  // namespace QvMText
