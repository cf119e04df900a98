#pragma once

#include <compare>
#include <string>
#include <string_view>

// Text as drawings hold it: bytes of code page 936, whatever the locale. A character that the page lacks is
// stored as the escape \U+XXXX. `std::string` is UTF-8 everywhere else; neither turns into the other without
// one of the calls below.
class QvStringA {
 public:
  QvStringA() = default;
  // For ASCII literals and text that is drawing text already; null counts as empty.
  QvStringA(const char* text) : bytes_(text ? text : "") {}
  static QvStringA fromBytes(std::string_view bytes) {
    QvStringA text;
    text.bytes_ = bytes;
    return text;
  }
  // printf-style; a null pattern gives an empty text.
  static QvStringA format(const char* pattern, ...) __attribute__((format(printf, 1, 2)));

  const std::string& bytes() const { return bytes_; }
  std::string& bytes() { return bytes_; }
  const char* c_str() const { return bytes_.c_str(); }
  size_t length() const { return bytes_.size(); }
  bool empty() const { return bytes_.empty(); }
  void clear() { bytes_.clear(); }

  QvStringA& operator+=(const QvStringA& other) {
    bytes_ += other.bytes_;
    return *this;
  }
  friend QvStringA operator+(QvStringA a, const QvStringA& b) { return a += b; }
  friend bool operator==(const QvStringA&, const QvStringA&) = default;
  friend std::strong_ordering operator<=>(const QvStringA&, const QvStringA&) = default;

 private:
  std::string bytes_;
};

template <>
struct std::hash<QvStringA> {
  size_t operator()(const QvStringA& text) const { return std::hash<std::string>()(text.bytes()); }
};

// Owned texts that filers exchange.
using QvStringVariable = QvStringA;
using QvCharBuffer = QvStringA;

// Conversions from and to Unicode. Every text that JavaScript can hold comes back as it was, lone surrogates
// included.
QvStringA utf8ToAnsi(std::string_view utf8);
std::string ansiToUtf8(const QvStringA& text);
QvStringA wideToAnsi(std::u16string_view text);
std::u16string ansiToWide(const QvStringA& text);
// Two conversions that end at the first zero. `ansiToWString` drops a byte-order mark, and leaves `wide`
// alone when there is no text.
inline std::string systemToUtf8(const QvStringA& text) { return ansiToUtf8(text.c_str()); }
void ansiToWString(std::u16string& wide, const char* text);

namespace QvT {

using ::ansiToUtf8;
using ::utf8ToAnsi;

}  // namespace QvT

// How many bytes the character at `position` takes: 2 for a lead byte with its second one, else 1. The second
// byte may look like a letter, a backslash or a brace, so every search in drawing text steps by this.
size_t drawingCharacterLength(std::string_view bytes, size_t position);

// Upper case for ASCII letters only. Names are compared in this form.
QvStringA foldDrawingText(const QvStringA& text);
bool equalDrawingNames(const QvStringA& a, const QvStringA& b);
// The characters of a text for a search, with the letters of all alphabets in one case.
std::u32string searchedCharacters(const QvStringA& text);
