#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace QvMText {

// UTF-16 text. Copies share their units until one of them changes, so a record full of names is cheap to
// copy, and a pointer into its own text is good in the copy too. For the engine's thread only.
class QvString {
 public:
  static const QvString kEmpty;

  constexpr QvString() = default;
  QvString(std::u16string text) : shared_(text.empty() ? nullptr : new Shared{std::move(text)}) {}
  QvString(std::u16string_view text) : QvString(std::u16string(text)) {}
  // Null counts as empty, everywhere.
  QvString(const char16_t* text) : QvString(text ? std::u16string_view(text) : std::u16string_view()) {}
  QvString(const char16_t* text, int count)
      : QvString(text && count > 0 ? std::u16string_view(text, count) : std::u16string_view()) {}
  QvString(const QvString& other) : shared_(other.shared_) {
    if (shared_) ++shared_->users;
  }
  QvString(QvString&& other) noexcept : shared_(std::exchange(other.shared_, nullptr)) {}
  QvString& operator=(QvString other) noexcept {
    std::swap(shared_, other.shared_);
    return *this;
  }
  QvString& operator=(char16_t unit) { return *this = QvString(&unit, 1); }
  ~QvString() {
    if (shared_ && --shared_->users == 0) destroy();
  }

  std::u16string_view view() const { return shared_ ? std::u16string_view(shared_->units) : u""; }
  const char16_t* c_str() const { return view().data(); }
  operator const char16_t*() const { return c_str(); }
  char16_t* getBuffer(int) { return own().data(); }
  int getLength() const { return static_cast<int>(view().size()); }
  bool isEmpty() const { return view().empty(); }
  char16_t getAt(int position) const { return view()[position]; }

  // Makes it empty.
  void empty() { *this = QvString(); }
  QvString& append(std::u16string_view text);
  QvString& operator+=(const QvString& text) { return append(text.view()); }
  QvString& operator+=(const char16_t* text) { return text ? append(text) : *this; }
  QvString& operator+=(char16_t unit) { return append({&unit, 1}); }
  template <class Text>
  QvString operator+(const Text& text) const {
    return QvString(*this) += text;
  }
  bool operator==(const QvString& other) const { return shared_ == other.shared_ || view() == other.view(); }
  bool operator==(const char16_t* other) const { return view() == (other ? other : u""); }

  // The place of the first match; -1 when there is none.
  int find(const QvString& text) const { return static_cast<int>(view().find(text.view())); }
  int find(char16_t unit) const { return static_cast<int>(view().find(unit)); }
  int findOneOf(const QvString& units) const { return static_cast<int>(view().find_first_of(units.view())); }
  QvString left(int count) const;
  QvString right(int count) const;

  // Replaces all matches, and answers how many there were.
  int replace(const QvString& from, const QvString& to);
  int replace(char16_t from, char16_t to) { return replace(QvString(&from, 1), QvString(&to, 1)); }
  // Turns ASCII letters into capitals.
  QvString& makeUpper();
  // Compares without regard to the case of ASCII letters. Answers -1, 0 or 1.
  int iCompare(const QvString& other) const;
  // Takes spaces, tabs and line ends off the end.
  QvString& trimRight();
  // Takes this unit off the end, as often as it stands there.
  QvString& trimRight(char16_t unit);

 private:
  struct Shared {
    std::u16string units;
    size_t users = 1;
  };

  void destroy();
  std::u16string& own();
  QvString& cutTo(size_t length);

  Shared* shared_ = nullptr;
};

inline constexpr std::u16string_view kBlanks = u" \t\r\n";

constexpr std::u16string_view withoutTrailing(std::u16string_view text, std::u16string_view units) {
  while (!text.empty() && units.find(text.back()) != std::u16string_view::npos) text.remove_suffix(1);
  return text;
}

}  // namespace QvMText
