#pragma once

#include "files/records/file_state.h"

// The record of one object in a drawing file.
namespace QvFileKyDbObject {

// Writes an object with all that belongs to it: its extended data, its extension dictionary, and the objects
// that an entity owns.
Kyad::ErrorStatus write(QvFileWrite& file, const KyDbObject& object);

// Reads a record into an object of its class, which is open for write or in no drawing. `place` is asked
// only for the latter, and may be empty when it is to stay outside.
Kyad::ErrorStatus read(QvFileRead& file, KyDbObject& object, const QvFilePlace& place = nullptr);

// Makes the object that the record describes; one of the given class or derived from it. What a later version
// of this program wrote, or an extension that isn't there, becomes a proxy. The object is closed afterwards,
// or deleted when it found no place.
Kyad::ErrorStatus readNew(QvFileRead& file, const KyRxClass* base, const QvFilePlace& place);

}  // namespace QvFileKyDbObject
