#pragma once

#include "files/records/object_record.h"

class KyDbDictionary;

// A dictionary with all that it holds: the named objects of a drawing, a dictionary inside another one, or
// the extension dictionary of an object.
Kyad::ErrorStatus writeDictionary(QvFileWrite& file, const KyDbDictionary& dictionary);
// `place` is asked for a dictionary that is in no drawing yet.
Kyad::ErrorStatus readDictionary(QvFileRead& file, KyDbDictionary& dictionary,
                                 const QvFilePlace& place = nullptr);
