#pragma once

#include "files/records/file_state.h"

// The tables of a drawing, in the order of its file. Each stands there with all its records.
enum class QvFileTable { kApplications, kTextStyles, kLinetypes, kLayers, kBlocks, kDimStyles, kViewports };

Kyad::ErrorStatus writeTable(QvFileWrite& file, QvFileTable table);
// What the drawing has already under the name of a record becomes that record.
Kyad::ErrorStatus readTable(QvFileRead& file, QvFileTable table);
