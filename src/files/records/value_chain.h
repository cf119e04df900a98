#pragma once

#include "files/records/file_state.h"

class KyDbXrecord;

// Chains of values in a drawing file. Each value has its group code and its kind in front.

Kyad::ErrorStatus writeChain(QvFileWrite& file, const resbuf* chain);
// Ids in it are still the words of the file.
Kyad::ErrorStatus readChain(QvFileRead& file, QvResbufChain& chain);

// These give the object its data at once, or when the file is read where it holds ids.
Kyad::ErrorStatus readXrecordData(QvFileRead& file, KyDbXrecord& xrecord);
Kyad::ErrorStatus readExtendedData(QvFileRead& file, KyDbObject& object);
Kyad::ErrorStatus writeExtendedData(QvFileWrite& file, const KyDbObject& object);

// The last section of a drawing: its variables.
Kyad::ErrorStatus writeSystemVariables(QvFileWrite& file);
Kyad::ErrorStatus readSystemVariables(QvFileRead& file);
