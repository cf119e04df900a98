#pragma once

#include <vector>

#include "foundation/drawing_text.h"

class KyDbDatabase;

// What a drawing needs from outside itself, so that a host can fetch it before the drawing is opened. Names
// are appended in their order, each once. A null drawing needs nothing.
namespace Qv {

// Shape fonts in lower case, those for large character sets with "{big}" in front, and typefaces with
// "{font}".
void GetTheFontUsed(const KyDbDatabase* database, std::vector<QvStringA>& names);
// The files of the drawings that blocks stand for, without their folders.
void GetTheFromExternalReferenceUsed(const KyDbDatabase* database, std::vector<QvStringA>& names);

}  // namespace Qv
