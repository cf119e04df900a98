/*
 * Turns result buffer nodes and raw bytes into readable text, and hexadecimal digits back into
 * bytes. `PrintResbufChain` walks a chain and gets two texts for each node from `DxfToStr`, which
 * leaves the value to `valueText`. That one switches on the basic kind and uses `BytesToHexStr`
 * for chunks. `hexToBin` reverses `binToHex`, two digits for each byte.
 */
#include "database/values/result_text.h"

#include <algorithm>
#include <string>

#include "foundation/text.h"

namespace {

const char* nameOfReference(int code) {
  if (330 <= code && code <= 339) return "Soft Pointer";
  if (340 <= code && code <= 349) return "Hard Pointer";
  if (350 <= code && code <= 359) return "Soft Ownership";
  if (360 <= code && code <= 369) return "Hard Ownership";
  if (390 <= code && code <= 398) return "Hard Pointer";
  return "Entity Name";
}

// The code is reduced to its kind for the switch, but `nameOfReference` gets the code itself: 330
// and 340 are both kEntityValue and differ only in the name shown.
QvStringA valueText(const resbuf& node) {
  const auto& value = node.value;
  const int kind = Qv::DXFToType(node.type);
  switch (kind) {
    case kRealValue:
      return QvStringA::format("%g", value.real);
    case kPoint2dValue:
      return QvStringA::format("(%g, %g)", value.point[0], value.point[1]);
    case kPointValue:
      return QvStringA::format("(%g, %g, %g)", value.point[0], value.point[1], value.point[2]);
    case kShortValue:
      return QvStringA::format("%d", value.shortValue);
    case kLongValue:
      return QvStringA::format("%d", value.longValue);
    case kTextValue:
      return value.string ? QvStringA("\"") + value.string + "\"" : QvStringA("(NULL)");
    case kConditionMark:
      return QvStringA("Conditional Operator: \"") + value.string + "\"";
    case kEntityValue:
      return QvStringA::format("<%s: %8x>", nameOfReference(node.type), value.name[0]);
    case kSelectionValue:
      return QvStringA::format("<Selection Set: %8x>", value.name[0]);
    case kReferredEntity:
      return QvStringA::format("<Entity Name Reference: %8x>", value.name[0]);
    case kListBegin:
      return "List Begin";
    case kListEnd:
      return "List End";
    case kNilValue:
      return "NIL";
    case kTrueValue:
      return "T";
    case kExtendedDataMark:
      return "Start of Xdata";
    case kReactorsMark:
      return "Persistent Reactors";
    case kExtensionDictionaryMark:
      return "Extension Dictionary";
    default:
      break;
  }
  // Chunk codes have no common kind to switch on, so they are recognized here. Ids and other kinds
  // without a branch end as unknown.
  if (qvNodeValue(kind) != QvNodeValue::kChunk) return "*Unknown*";
  QvStringA bytes;
  Qv::BytesToHexStr(reinterpret_cast<const char*>(value.chunk.bytes),
                    static_cast<int32_t>(value.chunk.length), bytes);
  return QvStringA("Binary Chunk: \"") + bytes + "\"";
}

uint32_t valueOfDigit(uint8_t digit) {
  if ('0' <= digit && digit <= '9') return digit - '0';
  if ('A' <= digit && digit <= 'F') return digit - 'A' + 10;
  if ('a' <= digit && digit <= 'f') return digit - 'a' + 10;
  return 255;
}

}  // namespace

namespace Qv {

void DxfToStr(const resbuf* node, QvStringA& type, QvStringA& value) {
  type = QvStringA::format("%d", node->type);
  value = valueText(*node);
}

void PrintResbufChain(const resbuf* chain) {
  QvStringA type, value;
  for (; chain; chain = chain->next) {
    DxfToStr(chain, type, value);
    // The line break comes first, so the output ends without one. A real 2.5 under code 40 shows
    // as (40 . 2.5).
    QvT::Bug(("\n(" + type.bytes() + " . " + ansiToUtf8(value) + ")").c_str());
  }
}

const char* BytesToHexStr(const char* bytes, int32_t count, QvStringA& text) {
  // A negative count is taken as 0, because the cast to size_t would make it huge.
  text = QvStringA::fromBytes(QvStringUtils::stringToHex({bytes, static_cast<size_t>(std::max(count, 0))}));
  return text.c_str();
}

bool binToHex(const uint8_t* bytes, uint32_t count, std::vector<uint8_t>& text) {
  const std::string digits = QvStringUtils::stringToHex({reinterpret_cast<const char*>(bytes), count});
  text.insert(text.end(), digits.begin(), digits.end());
  return count > 0;
}

bool hexToBin(const uint8_t* text, uint32_t count, std::vector<uint8_t>& bytes) {
  if (count == 0 || count % 2 != 0) return false;
  for (uint32_t i = 0; i < count; i += 2) {
    // The digits 4F give 4 << 4 | 15, which is 79. A character that is no digit counts as 255: 4G
    // gives FF, and G4 gives F4, as the cast drops the bits above the byte.
    bytes.push_back(static_cast<uint8_t>(valueOfDigit(text[i]) << 4 | valueOfDigit(text[i + 1])));
  }
  return true;
}

}  // namespace Qv
