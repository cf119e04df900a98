#pragma once

#include "files/records/file_state.h"

// The tables of a drawing, in the order of its file. Each stands there with all its records.
enum class QvFileTable { kApplications, kTextStyles, kLinetypes, kLayers, kBlocks, kDimStyles, kViewports };

namespace QvFileSymbolTable {

Kyad::ErrorStatus write(QvFileWrite& file, QvFileTable table);
// What the drawing has already under the name of a record becomes that record.
Kyad::ErrorStatus read(QvFileRead& file, QvFileTable table);

}  // namespace QvFileSymbolTable
