/*
 * Converts between the bytes of code pages and UTF-16. A QvCodePageTable maps codes to units and
 * back; QvIconv finds the table for a page number and reads it from the table file when it is
 * first needed, so loadTableFile has to come before. Without the file there are the built-in table
 * for simplified Chinese and plain ASCII. What a page lacks is kept as an escape in the text. The
 * free functions at the end resolve the default page and go through the one instance.
 */
#include "foundation/code_page.h"

#include <algorithm>
#include <cstring>

#include "foundation/code_page_936.h"
#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/files.h"

namespace {

constinit std::unique_ptr<QvIconv> instance;
constinit CCharCodePage charCodePage;

const QvCodePageTable& asciiTable() {
  // Has ASCII alone, which the constructor fills in. charToUnicode compares addresses with it, so
  // there must be one such object.
  static const QvCodePageTable table(0);
  return table;
}

template <class Text>
Text untilZero(Text text) {
  return text.substr(0, text.find('\0'));
}

// The digit that names a page in \M+NXXXX; 0 for a single-byte page.
int escapeDigit(int32_t codePage) {
  // The digit is the place in the list counted from 1, so another order of kDoubleBytePages would
  // change the escapes that are written.
  for (int i = 0; i < int(std::size(CodePage::kDoubleBytePages)); ++i)
    if (CodePage::kDoubleBytePages[i].number == codePage) return i + 1;
  return 0;
}

// Zeros for a text whose units take one byte up to the first that isn't ASCII, and up to `widest` from there.
std::string roomFor(std::u16string_view text, size_t widest) {
  // Two ASCII letters, a Chinese character and another letter get 2 + 2 * 2 = 6 bytes if widest is
  // 2. One more than needed does no harm, as callers cut the text to its real length.
  const auto other = std::find_if(text.begin(), text.end(), [](char16_t unit) { return unit > 127; });
  return std::string((other - text.begin()) + widest * (text.end() - other), 0);
}

// Writes the escape with the number in four hexadecimal digits and gives its end.
template <class Unit>
Unit* writeEscape(std::string_view start, uint16_t number, Unit* out) {
  out = std::copy(start.begin(), start.end(), out);
  for (int shift = 12; shift >= 0; shift -= 4) *out++ = "0123456789ABCDEF"[number >> shift & 15];
  return out;
}

size_t noEscape(std::string_view, char16_t&) { return 0; }

size_t readAnyEscape(std::string_view text, char16_t& unit) {
  uint16_t code;
  uint32_t codePage;
  if (parseUnicodeEscape(text, code)) {
    unit = code;
    return 7;
  }
  if (!parseMultiByteEscape(text, code, codePage)) return 0;
  // The escape names its own page, which may differ from that of the text around it. If the page
  // lacks the code, the result is 0 and the escape stays in the text as it is written.
  unit = QvIconv::getInstance().charToUnicode(code, codePage);
  return unit == 0 ? 0 : 8;
}

// The table file has the byte order of the machines we run on.
template <class Number>
Number numberAt(std::string_view bytes, size_t index) {
  Number number;
  // The index counts numbers, not bytes. Copying is needed because a block may start at an address
  // that isn't aligned for Number.
  std::memcpy(&number, bytes.data() + index * sizeof number, sizeof number);
  return number;
}

constexpr size_t kFileHeaderSize = 14;   // version, page count, name
constexpr size_t kBlockHeaderSize = 20;  // five numbers, the first unused
constexpr uint32_t kNoBlock = 0xFFFFFFFF;

// Fills the table from the page's block at the start of `bytes`. False when the block's counts don't fit the
// bytes, and nothing is filled then, or each other, and only double codes are missing.
bool readBlock(std::string_view bytes, QvCodePageTable& table) {
  if (bytes.size() < kBlockHeaderSize) return false;
  // In 64 bits the sum of these counts can't overflow, whatever the file says. With single bytes
  // present, one lead range, two code ranges and 100 double codes, the block needs 20 + 256 + 2 +
  // 8 + 200 = 486 bytes.
  const uint64_t singles = numberAt<uint32_t>(bytes, 1) != 0 ? 128 : 0;
  const uint64_t leads = numberAt<uint32_t>(bytes, 2);
  const uint64_t ranges = numberAt<uint32_t>(bytes, 3);
  const uint64_t doubles = numberAt<uint32_t>(bytes, 4);
  if (kBlockHeaderSize + 2 * singles + 2 * leads + 4 * ranges + 2 * doubles > bytes.size()) return false;

  const std::string_view singleUnits = bytes.substr(kBlockHeaderSize);
  const std::string_view leadRanges = singleUnits.substr(2 * singles);
  const std::string_view codeRanges = leadRanges.substr(2 * leads);
  const std::string_view doubleUnits = codeRanges.substr(4 * ranges);
  for (size_t i = 0; i < singles; ++i) table.add(128 + i, numberAt<uint16_t>(singleUnits, i));
  // Has to come before the double codes, because add drops those whose first byte isn't marked as
  // a lead byte.
  for (size_t i = 0; i < leads; ++i) table.addLeadBytes(leadRanges[2 * i], leadRanges[2 * i + 1]);

  // The loop below moves next through doubleUnits without a check, so the lengths of the ranges
  // must add up to the count that was compared with the size of the block.
  uint64_t codes = 0;
  for (size_t i = 0; i < ranges; ++i) codes += numberAt<uint16_t>(codeRanges, 2 * i + 1);
  if (codes != doubles) return false;
  size_t next = 0;
  for (size_t i = 0; i < ranges; ++i) {
    const uint16_t first = numberAt<uint16_t>(codeRanges, 2 * i);
    const uint16_t count = numberAt<uint16_t>(codeRanges, 2 * i + 1);
    for (uint16_t k = 0; k < count; ++k) table.add(first + k, numberAt<uint16_t>(doubleUnits, next++));
  }
  return true;
}

// The list at the end of the file: for each page the offset of its block and its number. Empty when the file
// is damaged or of another kind.
std::string readDirectory(platform::File& file) {
  char header[kFileHeaderSize];
  if (file.read(header, sizeof header) != sizeof header) return {};
  const uint16_t version = numberAt<uint16_t>({header, sizeof header}, 0);
  const uint16_t pageCount = numberAt<uint16_t>({header, sizeof header}, 1);
  if (version > 1 || std::memcmp(header + 4, "qviconv", 8) != 0) return {};
  std::string directory(8 * pageCount, 0);
  // Signed, so that a file shorter than its directory gives a negative start and is refused. Three
  // pages take the last 24 bytes. A page count of 0 gives an empty directory, which the caller
  // treats like damage.
  const int64_t start = file.size() - std::ssize(directory);
  if (start < std::ssize(header) || !file.seek(start)) return {};
  return file.read(directory.data(), directory.size()) == std::ssize(directory) ? directory : std::string();
}

void logFault(const std::string& path, const std::string& fault) {
  Qv::writeLog(path + ": " + fault, Qv::kLogError);
}

}  // namespace

int32_t normalizeCodePage(int32_t codePage) {
  for (const auto& page : CodePage::kDoubleBytePages)
    if (page.otherNumber == codePage) return page.number;
  return codePage;
}

bool isDoubleByteCodePage(int32_t codePage) { return escapeDigit(normalizeCodePage(codePage)) != 0; }

void setDefaultCodePage(int32_t codePage) { charCodePage.setDefaultCodePage(codePage); }

int32_t getDefaultCodePage() { return charCodePage.getDefaultCodePage(); }

QvCodePageTable::QvCodePageTable(int32_t codePage)
    : codePage_(codePage), lowestSecondByte_(codePage == CodePage::kJohab ? 0x31 : 0x40) {
  // ASCII is the same in all pages. Since add doesn't replace an entry that is set, a table file
  // can't change the codes 1 to 127.
  for (int ascii = 0; ascii < 128; ++ascii) units_[ascii] = codes_[ascii] = ascii;
}

void QvCodePageTable::addLeadBytes(uint8_t first, uint8_t last) {
  // The counter is an int because a uint8_t could never pass a last byte of 255. Bytes below 128
  // are left out and stay ASCII.
  for (int byte = std::max<int>(first, 128); byte <= last; ++byte) isLead_[byte] = true;
}

void QvCodePageTable::add(uint16_t code, char16_t unit) {
  if (unit == 0 || (code > 255 && !isLead_[code >> 8])) return;
  // The first entry wins in each direction by itself. If 0x8140 and then 0x8141 bring the same new
  // unit, both are read as that unit, but it is written as 0x8140.
  if (units_[code] == 0) units_[code] = unit;
  if (codes_[unit] == 0) codes_[unit] = code;
}

// The position must lie within bytes. With 0x40 as the lowest second byte and 0x81 as a lead byte,
// 0x81 0x41 has length 2 and 0x81 0x20 has length 1, as has a lead byte at the very end.
size_t QvCodePageTable::characterLength(std::string_view bytes, size_t position) const {
  // A damaged lead byte must not swallow the blank or the quote after it.
  const bool isDouble = isLead_[uint8_t(bytes[position])] && position + 1 < bytes.size() &&
                        uint8_t(bytes[position + 1]) >= lowestSecondByte_;
  return isDouble ? 2 : 1;
}

std::u16string QvCodePageTable::toWide(std::string_view bytes, EscapeReader readEscape) const {
  // One unit for each byte is enough, except for double codes that the page lacks. The buffer
  // grows for those below.
  std::u16string wide(bytes.size(), 0);
  char16_t* out = wide.data();
  const auto* in = reinterpret_cast<const uint8_t*>(bytes.data());
  const uint8_t* const end = in + bytes.size();
  while (in < end) {
    if (*in < 128 && *in != '\\') {
      *out++ = *in++;
      continue;
    }
    // A run of double bytes that the page has.
    const uint8_t* const start = in;
    // A unit of 0 or '?' ends the run, and the code in question is then handled on its own below.
    for (char16_t unit; in < end - 1 && *in >= 128 && (unit = units_[in[0] << 8 | in[1]]) > u'?'; in += 2)
      *out++ = unit;
    if (in > start) continue;

    const std::string_view rest = bytes.substr(bytes.size() - (end - in));
    if (*in == '\\') {
      // The escape's unit is stored at out by readEscape itself. After a result of 0 the backslash
      // is put there, and one byte is used up.
      const size_t escape = readEscape(rest, *out);
      if (escape == 0) *out = u'\\';
      ++out;
      in += std::max<size_t>(escape, 1);
    } else if (characterLength(rest, 0) == 1) {
      // A byte without a unit keeps its value, so 0x85 becomes U+0085 in a page that lacks it.
      const char16_t unit = units_[*in];
      *out++ = unit == 0 || unit == u'?' ? *in : unit;
      ++in;
    } else {
      // Resizing may move the buffer, so the place is kept as an index and out is set anew from
      // it. The pointer in goes into bytes and stays valid.
      const size_t written = out - wide.data();
      wide.resize(wide.size() + 6);  // eight units for two bytes
      const char escape[] = {'\\', 'M', '+', char('0' + escapeDigit(codePage_))};
      out = writeEscape({escape, 4}, in[0] << 8 | in[1], &wide[written]);
      in += 2;
    }
  }
  wide.resize(out - wide.data());
  return wide;
}

std::string QvCodePageTable::fromWide(std::u16string_view text) const {
  std::string bytes = roomFor(text, 2);
  char* out = bytes.data();
  for (const char16_t unit : text) {
    // Units are looked up one by one, so a surrogate pair that the page lacks becomes two escapes.
    const uint16_t code = codes_[unit];
    if (code > 255) {
      *out++ = code >> 8;
      *out++ = code;
    } else if (!lacks(unit)) {
      *out++ = code;
    } else {
      // As in toWide, out has to be set anew after the resize. A page without the euro sign gets
      // the seven bytes \U+20AC.
      const size_t written = out - bytes.data();
      bytes.resize(bytes.size() + 5);  // seven bytes in place of two
      out = writeEscape("\\U+", unit, &bytes[written]);
    }
  }
  bytes.resize(out - bytes.data());
  return bytes;
}

const QvCodePageTable& drawingCodePage() {
  static const QvCodePageTable table = [] {
    QvCodePageTable page(CodePage::kSimplifiedChinese);
    // Comes before the table, so that the euro sign is written as the single byte 0x80 even if a
    // double code stands for it, too.
    page.add(0x80, u'€');
    page.addLeadBytes(0x81, 0xFE);
    // Row 0 and column 0 make the code 0x8140, row 1 and column 2 make 0x8242. Entries up to the
    // blank are left out and count as missing.
    for (size_t row = 0; row < std::size(kPage936); ++row)
      for (size_t column = 0; column < std::size(kPage936[row]); ++column)
        if (kPage936[row][column] > u' ')
          page.add((0x81 + row) << 8 | (0x40 + column), kPage936[row][column]);
    return page;
  }();
  return table;
}

QvIconv& QvIconv::getInstance() {
  if (!instance) instance = std::make_unique<QvIconv>();
  return *instance;
}

// The tables in pages_ go with the instance, so a pointer that getCodePage gave for one of them
// must not be used after this.
void QvIconv::releaseInstance() { instance.reset(); }

bool QvIconv::loadTableFile(const std::string& path) {
  // Once pages are known, a further call keeps them and doesn't look at its path.
  if (!pages_.empty()) return true;
  platform::File file;
  const platform::ReadFailure failure = file.open(path, platform::File::Mode::read);
  if (failure == platform::ReadFailure::missing) return false;
  const std::string directory = failure == platform::ReadFailure::none ? readDirectory(file) : std::string();
  if (directory.empty()) {
    logFault(path, "no code-page table can be read from it");
    return false;
  }
  // An entry is an offset followed by a page number. The tables themselves are read from path_
  // later, when a page is asked for.
  for (size_t i = 0; i < directory.size() / 4; i += 2)
    pages_.try_emplace(numberAt<uint32_t>(directory, i + 1), Page{numberAt<uint32_t>(directory, i), nullptr});
  path_ = path;
  return true;
}

const QvCodePageTable* QvIconv::getCodePage(int32_t codePage, bool load) {
  codePage = normalizeCodePage(codePage);
  const auto found = pages_.find(codePage);
  // A page of the file goes before the built-in one. Null means that the page is unknown, while a
  // known page whose table isn't loaded gets the ASCII table when load is false.
  if (found == pages_.end()) return codePage == CodePage::kSimplifiedChinese ? &drawingCodePage() : nullptr;
  Page& page = found->second;
  if (!page.table && load) page.table = readTable(codePage, page.blockOffset);
  return page.table ? page.table.get() : &asciiTable();
}

const QvCodePageTable& QvIconv::tableOf(int32_t codePage) {
  const QvCodePageTable* table = getCodePage(codePage, true);
  return table ? *table : asciiTable();
}

int QvIconv::charToUnicode(uint16_t code, int32_t codePage, uint16_t& out, const QvCodePageTable* table) {
  if (!table) table = &tableOf(codePage);
  out = table->toUnicode(code);
  // With a page's own table a missing single byte is no failure: 0x90 without a unit gives 0 in
  // out and the result 0. With the ASCII table the same byte gives -1.
  const int firstThatMayFail = table == &asciiTable() ? 128 : 256;
  return out != 0 || code < firstThatMayFail ? 0 : -1;
}

int QvIconv::unicodeToChar(uint16_t unit, int32_t codePage, uint16_t& out, const QvCodePageTable* table) {
  if (!table) table = &tableOf(codePage);
  out = table->fromUnicode(unit);
  return table->lacks(unit) ? -1 : 0;
}

std::unique_ptr<QvCodePageTable> QvIconv::readTable(int32_t codePage, uint32_t blockOffset) const {
  auto table = std::make_unique<QvCodePageTable>(codePage);
  if (blockOffset == kNoBlock) return table;
  std::string file;
  // The offset is compared first because substr throws beyond the end. A damaged page still gets
  // its table with what could be filled in, so getCodePage doesn't read the file for it again.
  if (platform::readWholeFile(path_, file) != platform::ReadFailure::none || blockOffset > file.size() ||
      !readBlock(std::string_view(file).substr(blockOffset), *table))
    logFault(path_, "the table of code page " + std::to_string(codePage) + " is damaged");
  return table;
}

std::u16string QvIconv::multiByteToWide(int32_t codePage, std::string_view bytes, bool decodeEscapes) {
  bytes = untilZero(bytes);
  std::u16string wide;
  // Valid UTF-8 is returned with its escapes undecoded. If a sequence is broken, the whole text is
  // converted anew by the table.
  if (codePage == CodePage::kUtf8 && utf8ToWide(bytes, wide)) return wide;
  return tableOf(codePage).toWide(bytes, decodeEscapes ? readAnyEscape : noEscape);
}

std::string QvIconv::wideToMultiByte(int32_t codePage, std::u16string_view text) {
  text = untilZero(text);
  return codePage == CodePage::kUtf8 ? wideToUtf8(text) : tableOf(codePage).fromWide(text);
}

void QvIconv::multiByteToWide(int32_t codePage, const char* bytes, size_t count, std::vector<uint16_t>& out,
                              bool decodeEscapes) {
  const std::u16string wide = multiByteToWide(codePage, {bytes, count}, decodeEscapes);
  out.assign(wide.begin(), wide.end());
}

void QvIconv::wideToMultiByte(int32_t codePage, const uint16_t* text, size_t count, std::vector<char>& out) {
  const std::string bytes = wideToMultiByte(codePage, std::u16string(text, text + count));
  out.assign(bytes.begin(), bytes.end());
}

bool codePageToWide(const QvStringA& text, std::u16string& out, int32_t codePage, bool decodeEscapes) {
  std::u16string wide =
      QvIconv::getInstance().multiByteToWide(charCodePage.resolve(codePage), text.bytes(), decodeEscapes);
  // An empty result counts as a failure and leaves out as it was, so an empty text gives false,
  // too.
  if (wide.empty()) return false;
  out = std::move(wide);
  return true;
}

bool wideToCodePage(std::u16string_view text, QvStringA& out, int32_t codePage) {
  std::string bytes = QvIconv::getInstance().wideToMultiByte(charCodePage.resolve(codePage), text);
  if (bytes.empty()) return false;
  out.bytes() = std::move(bytes);
  return true;
}

std::u16string codePageToWideString(const QvStringA& text, int32_t codePage) {
  std::u16string wide;
  codePageToWide(text, wide, codePage);
  return wide;
}

QvStringA wideToCodePageString(std::u16string_view text, int32_t codePage) {
  QvStringA bytes;
  wideToCodePage(text, bytes, codePage);
  return bytes;
}

bool utf8ToWide(std::string_view utf8, std::u16string& wide) {
  wide.resize(utf8.size());
  char16_t* out = wide.data();
  const auto* in = reinterpret_cast<const uint8_t*>(utf8.data());
  const uint8_t* const end = in + utf8.size();
  const auto continues = [&](int distance) { return end - in > distance && in[distance] >> 6 == 2; };
  const auto bits = [&](int distance) { return in[distance] & 0x3Fu; };
  bool valid = true;
  while (in < end) {
    if (*in < 0x80) {
      *out++ = *in++;
    } else if (*in >= 0xF0 && continues(1) && continues(2) && continues(3)) {
      // The bytes F0 9F 98 80 give 0x1F600, which is stored as the pair D83D DE00.
      const uint32_t point = (*in & 7) << 18 | bits(1) << 12 | bits(2) << 6 | bits(3);
      if (point < 0x10000 || point > 0x10FFFF) {
        *out++ = *in++;  // the bytes after it will be found invalid
        continue;
      }
      *out++ = 0xD800 + ((point - 0x10000) >> 10);
      *out++ = 0xDC00 + (point & 0x3FF);
      in += 4;
    } else if (*in >= 0xE0 && continues(1) && continues(2)) {
      *out++ = *in << 12 | bits(1) << 6 | bits(2);
      in += 3;
    } else if (*in >= 0xC0 && continues(1)) {
      *out++ = (*in & 0x1F) << 6 | bits(1);
      in += 2;
    } else {
      // The loop goes on after an invalid byte, which becomes a unit of its own, so wide has the
      // whole text even when the result is false.
      valid = false;
      *out++ = *in++;
    }
  }
  wide.resize(out - wide.data());
  return valid;
}

std::string wideToUtf8(std::u16string_view text) {
  // Three bytes for a unit are enough, because a pair takes four for its two units.
  std::string utf8 = roomFor(text, 3);
  char* out = utf8.data();
  // Writes the lead byte, which holds the bits from `shift` on, and six bits in each byte after it.
  const auto put = [&](uint8_t lead, uint32_t point, int shift) {
    *out++ = lead | point >> shift;
    while (shift > 0) *out++ = 0x80 | (point >> (shift -= 6) & 0x3F);
  };
  for (size_t at = 0; at < text.size(); ++at) {
    const uint32_t unit = text[at];
    // Half a pair alone is written in three bytes like other high units: D800 gives ED A0 80,
    // which utf8ToWide turns back into D800.
    const bool isPair =
        unit >> 10 == 0xD800 >> 10 && at + 1 < text.size() && text[at + 1] >> 10 == 0xDC00 >> 10;
    if (unit < 0x80)
      *out++ = unit;
    else if (unit < 0x800)
      put(0xC0, unit, 6);
    else if (!isPair)
      put(0xE0, unit, 12);
    else
      put(0xF0, 0x10000 + ((unit - 0xD800) << 10) + (text[++at] - 0xDC00), 18);
  }
  utf8.resize(out - utf8.data());
  return utf8;
}
