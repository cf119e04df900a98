#pragma once

#include "database/ids/object_id.h"

// What collaboration remembers of an object, in the `shareBits` of its record, beside `kShareChanged`.
enum QvShareMark : uint8_t {
  kSentToPeers = 0x02,
  kMadeByPeer = 0x04,
};

// Whether a collaborator made the object. Undo takes back only the drawing's own changes, so such an object
// stays with its owner even when undo gives the owner a snapshot from before it came.
inline bool qvIsMadeByPeer(KyDbObjectId id) {
  const QvIdRecord* record = id.record();
  return record && (record->shareBits & kMadeByPeer);
}
