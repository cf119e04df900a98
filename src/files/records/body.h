#pragma once

#include "files/records/file_state.h"

// What a drawing file holds between its head and its index.

// What can't be read again is refused.
Kyad::ErrorStatus writeBody(QvFileWrite& file);
// Undo and displays of the drawing learn nothing of it.
Kyad::ErrorStatus readBody(QvFileRead& file, const QvFileHead& head);
