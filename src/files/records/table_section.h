#pragma once

#include "files/records/file_state.h"

// The tables of a drawing, in the order of the file. Each is a section with all its records.
enum class QvFileTable { kApplications, kTextStyles, kLinetypes, kLayers, kBlocks, kDimStyles, kViewports };

namespace QvFileSymbolTable {

Kyad::ErrorStatus write(QvFileWrite& file, QvFileTable table);
// A record of the file is read into the one that the drawing has under the same name.
Kyad::ErrorStatus read(QvFileRead& file, QvFileTable table);

}  // namespace QvFileSymbolTable
