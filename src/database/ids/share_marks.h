#pragma once

#include "database/ids/object_id.h"

// What collaboration remembers of an object, in the `shareBits` of its record.
enum QvShareMark : uint8_t {
  kSentToPeers = 0x02,
  kMadeByPeer = 0x04,
};

// Undo takes back the drawing's own changes alone: such an object stays with its owner, though the owner's
// snapshot is older.
inline bool qvIsMadeByPeer(KyDbObjectId id) {
  const QvIdRecord* record = id.record();
  return record && (record->shareBits & kMadeByPeer);
}
