#pragma once

#include <cstdint>
#include <vector>

#include "database/values/result_buffer.h"
#include "foundation/drawing_text.h"

namespace Qv {

// A node's type code and its value as people read them.
void DxfToStr(const resbuf* node, QvStringA& type, QvStringA& value);
// Writes a line for each node to the debug output.
void PrintResbufChain(const resbuf* chain);

// Bytes as capital hexadecimal digits. The first replaces the text and answers its characters; the others
// append.
const char* BytesToHexStr(const char* bytes, int32_t count, QvStringA& text);
bool binToHex(const uint8_t* bytes, uint32_t count, std::vector<uint8_t>& text);
// False, with nothing appended, when there is nothing or half a byte. Other characters than digits spoil only
// their own byte.
bool hexToBin(const uint8_t* text, uint32_t count, std::vector<uint8_t>& bytes);

}  // namespace Qv
