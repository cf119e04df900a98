#pragma once

#include <string>
#include <string_view>

// The standard text, padded, without line breaks.
std::string base64Encode(std::string_view bytes);
inline std::string base64Encode(const void* bytes, size_t length) {
  return base64Encode({static_cast<const char*>(bytes), length});
}

// Appends the bytes of the text up to its first character that isn't of the alphabet. Always true.
bool base64Decode(std::string_view text, std::string& bytes);

// An image file as the text "data:image/png;base64,...", in which drawings carry it. Empty when the file is
// empty or can't be read.
std::string readFileAsDataUrlPng(const std::string& path);

// Writes the image back. Whatever stands in place of the prefix is skipped. False when no byte follows it or
// when the file can't be written.
bool writeDataUrlPngFile(std::string_view dataUrl, const std::string& path);
