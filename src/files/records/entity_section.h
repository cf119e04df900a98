#pragma once

#include "files/records/file_state.h"

// The section of entities: for each block its word, the number of its entities, and their records. In a
// single file model space comes first, and in each block the newest entity. In a set of parts blocks and
// entities are sorted by handle, and model space comes last.
namespace QvFileBlockTableRecord {

Kyad::ErrorStatus write(QvFileWrite& file);
// Adds the entities to the blocks, which have been read with their table before.
Kyad::ErrorStatus read(QvFileRead& file);

}  // namespace QvFileBlockTableRecord
