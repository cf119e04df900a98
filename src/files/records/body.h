#pragma once

// A drawing file in the engine's own format has three pieces, one after the other:
//
//   head   what a host can learn without opening the drawing; files/bytes/head.h
//   body   ten sections: applications, text styles, linetypes, layers, blocks, dimension styles,
//          viewports, named objects, the entities of all blocks, and the drawing's variables
//   index  how long the fields of each object are; files/records/index.h
//
// A packed file contains a whole file like that (files/bytes/container.h). A set of parts has the same pieces
// in several files (files/parts/part_set.h).
//
// `QvFileRead::Do` reads the body. It is declared in file_state.h and defined beside `writeBody`, since both
// go through the same list of sections.

#include "files/records/file_state.h"

// Writes the body. Fails for a drawing whose file could not be read again.
Kyad::ErrorStatus writeBody(QvFileWrite& file);
