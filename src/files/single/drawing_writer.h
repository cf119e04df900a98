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
  // For the description beside the drawing: more than those that the drawing names.
  const std::set<QvStringA>* externalReferences = nullptr;
  int32_t dwgVersion = 0;  // of DWG and DXF files; 0 for the configured one
};

namespace QvFileOpt {

// Writes a drawing in the engine's own format. The old file stays until the new one is complete, and after
// every failure, which leaves a line in the log. What could not be read again is refused. `extents` are those
// of model space; null when it shows nothing.
Kyad::ErrorStatus saveAs(KyDbDatabase* database, const QvPathArgument& path,
                         const KyDbExtents* extents = nullptr, const sutWriteFileParam& param = {},
                         uint32_t rabinHash = 0, bool pointsAs2d = false);
// The same, where `param` may be null: its compression holds over the one given. A `text` that isn't empty
// asks for a packed file in any case, and is not stored.
Kyad::ErrorStatus saveAs(KyDbDatabase* database, const QvPathArgument& path, const char* text,
                         int32_t compression, bool pointsAs2d, uint32_t rabinHash, const KyDbExtents* extents,
                         bool unusedFlag, void* unusedData, const sutWriteFileParam* param);

}  // namespace QvFileOpt
