#pragma once

#include "files/records/object_record.h"

class KyDbDictionary;

// A dictionary with all that it holds: the named objects of a drawing, a dictionary inside another one, or
// the extension dictionary of an object.
namespace QvFileDictionary {

Kyad::ErrorStatus write(QvFileWrite& file, const KyDbDictionary& dictionary);
// `place` is asked for a dictionary that is in no drawing.
Kyad::ErrorStatus read(QvFileRead& file, KyDbDictionary& dictionary, const QvFilePlace& place = nullptr);

}  // namespace QvFileDictionary
