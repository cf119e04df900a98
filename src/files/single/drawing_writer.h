#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "database/drawing/database.h"
#include "database/values/extents.h"
#include "foundation/path_argument.h"

// What a program may ask for when it saves a drawing.
struct sutWriteFileParam {
  int32_t compression = 1;  // 0 for a plain file, 1 for one packed fast, others for a small one
  QvStringA callerText{};   // stands in the file's head, for the program itself
  // Further names for the description that `writePreloadingJson` writes beside the drawing.
  const std::set<QvStringA>* externalReferences = nullptr;
  int32_t dwgVersion = 0;  // of DWG and DXF files; 0 for the configured one
};

namespace QvFileOpt {

// Writes a drawing in the engine's own format. The old file stays until the new one is complete, and so also
// after every failure. Failures leave a line in the log. A drawing whose file could not be read again isn't
// written. `extents` are those of model space; null when it shows nothing.
Kyad::ErrorStatus saveAs(KyDbDatabase* database, const QvPathArgument& path,
                         const KyDbExtents* extents = nullptr, const sutWriteFileParam& param = {},
                         uint32_t rabinHash = 0, bool pointsAs2d = false);
// The form that outside modules know. `param` may be null; if it is given, its compression counts and not the
// other one. A `text` that isn't empty only means that the file must be packed.
Kyad::ErrorStatus saveAs(KyDbDatabase* database, const QvPathArgument& path, const char* text,
                         int32_t compression, bool pointsAs2d, uint32_t rabinHash, const KyDbExtents* extents,
                         bool unusedFlag, void* unusedData, const sutWriteFileParam* param);

}  // namespace QvFileOpt
