#pragma once

#include <cstdint>
#include <functional>

#include "database/values/filer.h"

// Nodes of result buffers as drawing files and change blobs hold them: group code, kind of value, value.

enum class QvValueKind : uint8_t {
  kNothing = 0,
  kName = 10,
  kText = 11,
  kPoint = 12,
  kReal = 13,
  kShort = 14,
  kLong = 15,
  kId = 16,
  kChunk = 17
};

QvValueKind dxfCodeToValueKind(int32_t code);

void qvWriteNode(KyDbDwgFiler& filer, const resbuf& node);

// Reads the value of an entity name or an id, whose coding differs from format to format.
using QvReadReference = std::function<void(resbuf& node, QvValueKind kind)>;
// A new node; null when the code in front of the value means another kind.
resbuf* qvReadNode(KyDbDwgFiler& filer, const QvReadReference& readReference);
