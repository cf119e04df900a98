#pragma once

#include "files/records/file_state.h"

// Writes what a drawing file holds between its head and its index, and refuses what `QvFileRead::Do` could
// not read again.
Kyad::ErrorStatus writeBody(QvFileWrite& file);
