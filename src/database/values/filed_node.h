#pragma once

#include <cstdint>
#include <functional>

#include "database/values/filer.h"

// Nodes of result buffers in drawing files and change blobs. Each is stored as its group code, its kind of
// value, and the value.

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

// Reads the value of an entity name or an id into the node. Each format stores these in its own way.
using QvReadReference = std::function<void(resbuf& node, QvValueKind kind)>;
// Reads a node, which the caller releases. Null when its group code doesn't go with its kind of value.
resbuf* qvReadNode(KyDbDwgFiler& filer, const QvReadReference& readReference);
