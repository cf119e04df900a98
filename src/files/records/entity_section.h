#pragma once

#include "files/records/file_state.h"

// The entities of all blocks of a drawing, newest first and model space in front. Where the file orders
// by handle, model space is last.
namespace QvFileBlockTableRecord {

Kyad::ErrorStatus write(QvFileWrite& file);
// The blocks themselves have been read with their table.
Kyad::ErrorStatus read(QvFileRead& file);

}  // namespace QvFileBlockTableRecord
