#pragma once

#include <cstdint>
#include <vector>

#include "database/values/result_buffer.h"
#include "foundation/drawing_text.h"

namespace Qv {

// Gives the type and the value of a node as texts for people.
void DxfToStr(const resbuf* node, QvStringA& type, QvStringA& value);
// Writes a line for each node to the debug output.
void PrintResbufChain(const resbuf* chain);

// Write bytes as capital hexadecimal digits. `BytesToHexStr` replaces the text and answers its characters,
// `binToHex` appends to the text.
const char* BytesToHexStr(const char* bytes, int32_t count, QvStringA& text);
bool binToHex(const uint8_t* bytes, uint32_t count, std::vector<uint8_t>& text);
// Reads hexadecimal digits, and appends the bytes. False, with nothing appended, for an empty text and for an
// odd number of digits. A character that is no digit makes only its own byte wrong.
bool hexToBin(const uint8_t* text, uint32_t count, std::vector<uint8_t>& bytes);

}  // namespace Qv
