#pragma once

#include "files/records/file_state.h"

class KyDbXrecord;

// A chain of values in a drawing file. Each value has its group code and its kind in front.
namespace QvFileResbufObject {

Kyad::ErrorStatus write(QvFileWrite& file, const resbuf* chain);
// In the chain the words of the file stand in place of ids, see `QvFileRead::applyIds`.
Kyad::ErrorStatus read(QvFileRead& file, QvResbufChain& chain);

}  // namespace QvFileResbufObject

// The extended data of an object: a chain for each application.
namespace QvFileExData {

Kyad::ErrorStatus write(QvFileWrite& file, const KyDbObject& object);
// The object gets its data at once. If the data holds ids, it gets all of it when the whole file has been
// read.
Kyad::ErrorStatus read(QvFileRead& file, KyDbObject& object);

}  // namespace QvFileExData

// An xrecord: the record of the object, and after it the chain. If that holds ids, the xrecord gets it when
// the whole file has been read.
namespace QvFileXrecord {

Kyad::ErrorStatus write(QvFileWrite& file, const KyDbXrecord& xrecord);
Kyad::ErrorStatus read(QvFileRead& file, KyDbXrecord& xrecord, const QvFilePlace& place);

}  // namespace QvFileXrecord

// The last section of a drawing file: the drawing's variables.
namespace QvFileSystemVariable {

Kyad::ErrorStatus write(QvFileWrite& file);
Kyad::ErrorStatus read(QvFileRead& file);

}  // namespace QvFileSystemVariable
