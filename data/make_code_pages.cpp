// Makes the code-page tables from the C library's converter: "qviconv.data", and page 936 as a header for the
// engine itself. Run it at the root of the project, only when a table has to change:
//   g++ -std=c++20 data/make_code_pages.cpp -o build/make_code_pages && build/make_code_pages
#include <iconv.h>

#include <cstdint>
#include <cstdio>
#include <fstream>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace {

using ByteRange = std::pair<int, int>;

struct Page {
  uint32_t number;  // in drawings
  const char* name;
  std::vector<ByteRange> leadBytes;
};

const Page pages[] = {
    {28, "CP1250", {}},
    {29, "CP1251", {}},
    {30, "CP1252", {}},
    {32, "CP1253", {}},
    {33, "CP1254", {}},
    {34, "CP1255", {}},
    {35, "CP1256", {}},
    {36, "CP1257", {}},
    {37, "CP874", {}},
    {38, "CP932", {{0x81, 0x9F}, {0xE0, 0xFC}}},
    {39, "CP936", {{0x81, 0xFE}}},
    {40, "CP949", {{0x81, 0xFE}}},
    {41, "CP950", {{0x81, 0xFE}}},
    {42, "CP1361", {{0x84, 0xD3}, {0xD8, 0xDE}, {0xE0, 0xF9}}},
};

class Converter {
 public:
  Converter(const char* to, const char* from) : handle_(iconv_open(to, from)) {}
  ~Converter() { iconv_close(handle_); }

  // Empty when the text can't be converted.
  std::string operator()(std::string text) const {
    char converted[16];
    char *in = text.data(), *out = converted;
    size_t inLeft = text.size(), outLeft = sizeof converted;
    iconv(handle_, nullptr, nullptr, nullptr, nullptr);
    // The second call fetches letters that the converter holds back for a mark that may follow.
    if (iconv(handle_, &in, &inLeft, &out, &outLeft) == size_t(-1) ||
        iconv(handle_, nullptr, nullptr, &out, &outLeft) == size_t(-1))
      return {};
    return {converted, out};
  }

 private:
  iconv_t handle_;
};

std::string bytesOf(int code) {
  if (code < 256) return {char(code)};
  return {char(code >> 8), char(code)};
}

// The UTF-16 unit of a code, 0 when it has none of its own.
uint16_t unitOf(const Converter& toUnicode, int code) {
  const std::string unit = toUnicode(bytesOf(code));
  return unit.size() == 2 ? uint16_t(uint8_t(unit[0]) | uint8_t(unit[1]) << 8) : 0;
}

bool isLeadByte(const Page& page, int byte) {
  for (const auto& [first, last] : page.leadBytes)
    if (first <= byte && byte <= last) return true;
  return false;
}

// Undefined bytes below 0xA0 are control characters, as is usual.
uint16_t singleByteUnit(const Page& page, const Converter& toUnicode, int byte) {
  if (isLeadByte(page, byte)) return 0;
  const uint16_t unit = unitOf(toUnicode, byte);
  return unit == 0 && byte < 0xA0 ? byte : unit;
}

struct Mapping {
  int code;
  uint16_t unit;
};

// Whoever reads the table takes the first code of a character for the way back, so the codes that the
// converter itself would choose come first.
std::vector<Mapping> doubleByteMappings(const Page& page, const Converter& toUnicode) {
  const Converter fromUnicode(page.name, "UTF-16LE");
  std::vector<Mapping> mappings, oneWay;
  for (int code = 0x100; code <= 0xFFFF; ++code) {
    const uint16_t unit = isLeadByte(page, code >> 8) ? unitOf(toUnicode, code) : 0;
    if (unit == 0) continue;
    const bool returns = fromUnicode({char(unit), char(unit >> 8)}) == bytesOf(code);
    (returns ? mappings : oneWay).push_back({code, unit});
  }
  mappings.insert(mappings.end(), oneWay.begin(), oneWay.end());
  return mappings;
}

void put16(std::string& out, uint32_t number) { out += {char(number), char(number >> 8)}; }

void put32(std::string& out, uint32_t number) {
  put16(out, number);
  put16(out, number >> 16);
}

std::string blockOf(const Page& page) {
  const Converter toUnicode("UTF-16LE", page.name);
  const std::vector<Mapping> mappings = doubleByteMappings(page, toUnicode);
  std::vector<std::pair<int, int>> ranges;  // first code, count
  for (const Mapping& mapping : mappings) {
    if (ranges.empty() || ranges.back().first + ranges.back().second != mapping.code)
      ranges.push_back({mapping.code, 0});
    ++ranges.back().second;
  }

  std::string block;
  put32(block, 0);
  put32(block, 1);  // a table of single bytes follows
  put32(block, page.leadBytes.size());
  put32(block, ranges.size());
  put32(block, mappings.size());
  for (int byte = 128; byte < 256; ++byte) put16(block, singleByteUnit(page, toUnicode, byte));
  for (const auto& [first, last] : page.leadBytes) block += {char(first), char(last)};
  for (const auto& [first, count] : ranges) {
    put16(block, first);
    put16(block, count);
  }
  for (const Mapping& mapping : mappings) put16(block, mapping.unit);
  return block;
}

void writeTableFile(const char* path) {
  std::string file, directory;
  put16(file, 1);  // version
  put16(file, std::size(pages));
  file += std::string_view("qviconv\0\0\0", 10);
  for (const Page& page : pages) {
    put32(directory, file.size());
    put32(directory, page.number);
    file += blockOf(page);
  }
  std::ofstream(path, std::ios::binary) << file << directory;
}

void writeHeader(const char* path) {
  const Converter toUtf8("UTF-8", "CP936");
  std::ofstream header(path);
  header << "// Made by data/make_code_pages.cpp.\n"
            "#pragma once\n"
            "\n"
            "// The characters of code page 936: a row for each lead byte from 0x81, in it one for each "
            "second byte\n"
            "// from 0x40, a blank where there is none.\n"
            "// clang-format off\n"
            "inline constexpr char16_t kPage936[126][192] = {\n";
  for (int lead = 0x81; lead <= 0xFE; ++lead) {
    std::string row;
    for (int second = 0x40; second <= 0xFE; ++second) {
      const std::string character = toUtf8(bytesOf(lead << 8 | second));
      row += character.empty() ? " " : character;
    }
    row.erase(row.find_last_not_of(' ') + 1);
    header << "u\"" << row << "\",\n";
  }
  header << "};\n";
}

}  // namespace

int main() {
  writeTableFile("data/qviconv.data");
  writeHeader("src/foundation/code_page_936.h");
}
