#pragma once

#include <cstdint>

#include "database/drawing/database.h"

// Adding what entities refer to, in one step. Without a drawing the working one is meant. Each answers the id
// of what it made or found, and null for every failure. Paths are drawing text.
namespace KrxDbgUtils {

// A layer that has the name already stays as it is.
KyDbObjectId addLayer(const QvStringA& name, KyDbObjectId linetype = {}, const KyCmColor* color = nullptr,
                      KyDbDatabase* database = nullptr);

// A drawing file as a block, by default named like the file. It isn't read when there is such a block
// already. Password and content are for the module that reads DWG drawings.
KyDbObjectId addBlockRecord(const QvStringA& path, const char* name = nullptr,
                            KyDbDatabase* database = nullptr, const char* password = nullptr,
                            int32_t content = KyDbDatabase::kUsualContent);

// The dictionary of image definitions.
KyDbObjectId getImageDict(KyDbDatabase* database, bool create);
// With a name, the definition that has it already stays as it is. Without one, so does that of the same path.
KyDbObjectId addImageDefine(const QvStringA& path, const char* name = nullptr,
                            KyDbDatabase* database = nullptr);
// An image in the current space of the working drawing: between two corners, then turned about the lower
// left.
KyDbObjectId drawImage(const char* path, const KyGePoint3d& corner, const KyGePoint3d& opposite,
                       double angle);
// This form makes nothing.
inline KyDbObjectId drawImage(const char*, const KyGePoint3d&, double, double) { return {}; }

}  // namespace KrxDbgUtils
