#pragma once

#include "files/records/file_state.h"

// The record of one object in a drawing file. The .cpp file says what a record consists of.
namespace QvFileKyDbObject {

// Writes an object with its extended data, its extension dictionary, and the objects that it owns.
Kyad::ErrorStatus write(QvFileWrite& file, const KyDbObject& object);

// Reads a record into an object of the same class, which is open for write or isn't in a drawing. In the
// latter case `place` adds it to the drawing; without a `place` it stays outside.
Kyad::ErrorStatus read(QvFileRead& file, KyDbObject& object, const QvFilePlace& place = nullptr);

// Reads a record into a new object, whose class must be `base` or derived from it. An object of a class that
// isn't known here, from a later version of the engine or from an extension that isn't loaded, becomes a
// proxy. Afterwards the object is closed, or deleted if `place` didn't add it to the drawing.
Kyad::ErrorStatus readNew(QvFileRead& file, const KyRxClass* base, const QvFilePlace& place);

}  // namespace QvFileKyDbObject
