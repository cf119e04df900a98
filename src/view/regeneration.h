#pragma once

#include "database/ids/object_id.h"

class KyApDocument;

namespace Qv {

// Draws a layout anew, around what is seen of it: by default the current layout of the active document. So
// far only the mappings of its display are renewed.
void Regen(KyApDocument* document = nullptr, KyDbObjectId layout = {});

}  // namespace Qv
