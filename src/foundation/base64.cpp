/*
 * Turns bytes into base64 text and back, and on top of that whole image files into data URLs and
 * back. Both directions collect bits in waiting and take from it as soon as there are enough for a
 * character or a byte.
 */
#include "foundation/base64.h"

#include <array>
#include <cstdint>

#include "foundation/file.h"

namespace {

constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::string_view kDataUrlPrefix = "data:image/png;base64,";

// The value of each character, -1 outside the alphabet.
constexpr std::array<int8_t, 256> kValues = [] {
  std::array<int8_t, 256> values{};
  values.fill(-1);
  for (size_t i = 0; i < kAlphabet.size(); ++i)
    values[static_cast<uint8_t>(kAlphabet[i])] = static_cast<int8_t>(i);
  return values;
}();

}  // namespace

std::string base64Encode(std::string_view bytes) {
  // Three bytes become four characters, and filling with '=' beforehand leaves the padding in
  // place. "A" gives "QQ==": the loop writes the first Q, and the two bits that remain give the
  // second.
  std::string text((bytes.size() + 2) / 3 * 4, '=');
  char* next = text.data();
  uint32_t waiting = 0;
  int bits = 0;
  for (const char byte : bytes) {
    waiting = waiting << 8 | static_cast<uint8_t>(byte);
    for (bits += 8; bits >= 6; bits -= 6) *next++ = kAlphabet[waiting >> (bits - 6) & 63];
  }
  if (bits > 0) *next = kAlphabet[waiting << (6 - bits) & 63];
  return text;
}

bool base64Decode(std::string_view text, std::string& bytes) {
  const size_t before = bytes.size();
  // The full groups need three bytes each. Up to three characters may follow them, whose 18 bits
  // hold two more bytes.
  bytes.resize(before + text.size() / 4 * 3 + 2);
  char* next = bytes.data() + before;
  uint32_t waiting = 0;
  int bits = 0;
  for (const char character : text) {
    const int value = kValues[static_cast<uint8_t>(character)];
    if (value < 0) break;
    waiting = waiting << 6 | static_cast<uint32_t>(value);
    bits += 6;
    if (bits < 8) continue;
    bits -= 8;
    *next++ = static_cast<char>(waiting >> bits);
  }
  bytes.resize(next - bytes.data());
  return true;
}

std::string readFileAsDataUrlPng(const std::string& path) {
  std::string image;
  if (!readFileBytes(path, image) || image.empty()) return {};
  return std::string(kDataUrlPrefix) + base64Encode(image);
}

bool writeDataUrlPngFile(std::string_view dataUrl, const std::string& path) {
  // This also keeps substr from throwing on a text shorter than the 22 characters of the prefix.
  if (dataUrl.size() < kDataUrlPrefix.size()) return false;
  std::string image;
  base64Decode(dataUrl.substr(kDataUrlPrefix.size()), image);
  return !image.empty() && writeTextFile(path, image);
}
