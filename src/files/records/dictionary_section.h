#pragma once

#include "files/records/object_record.h"

class KyDbDictionary;

// A dictionary in a drawing file, with all objects that it holds. It is the one of all named objects, one
// within another dictionary, or the extension dictionary of an object.
namespace QvFileDictionary {

Kyad::ErrorStatus write(QvFileWrite& file, const KyDbDictionary& dictionary);
// `place` adds the dictionary to the drawing, if it isn't in one.
Kyad::ErrorStatus read(QvFileRead& file, KyDbDictionary& dictionary, const QvFilePlace& place = nullptr);

}  // namespace QvFileDictionary
