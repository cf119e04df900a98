#pragma once

#include "files/records/file_state.h"

class KyDbXrecord;

// A chain of values in a drawing file. Each has its group code and its kind in front.
namespace QvFileResbufObject {

Kyad::ErrorStatus write(QvFileWrite& file, const resbuf* chain);
// Ids in it are still the words of the file.
Kyad::ErrorStatus read(QvFileRead& file, QvResbufChain& chain);

}  // namespace QvFileResbufObject

// The extended data of an object: a chain for each application.
namespace QvFileExData {

Kyad::ErrorStatus write(QvFileWrite& file, const KyDbObject& object);
// The object has its data at once or, where that holds ids, when the whole file is read.
Kyad::ErrorStatus read(QvFileRead& file, KyDbObject& object);

}  // namespace QvFileExData

// The record of an xrecord, and its chain behind it. That too may have to wait for the whole file.
namespace QvFileXrecord {

Kyad::ErrorStatus write(QvFileWrite& file, const KyDbXrecord& xrecord);
Kyad::ErrorStatus read(QvFileRead& file, KyDbXrecord& xrecord, const QvFilePlace& place);

}  // namespace QvFileXrecord

// The last section of a drawing: its variables.
namespace QvFileSystemVariable {

Kyad::ErrorStatus write(QvFileWrite& file);
Kyad::ErrorStatus read(QvFileRead& file);

}  // namespace QvFileSystemVariable
