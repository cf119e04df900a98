#pragma once

#include <cstdint>

#include "database/drawing/database.h"

// Adding things to which entities refer, each in one call. The answer is the id of what was made or found,
// and null for every failure. Without a drawing the working one is meant. Paths are drawing text.
namespace KrxDbgUtils {

// Adds a layer. If there is one of that name, it is answered and stays as it is.
KyDbObjectId addLayer(const QvStringA& name, KyDbObjectId linetype = {}, const KyCmColor* color = nullptr,
                      KyDbDatabase* database = nullptr);

// Adds a drawing file as a block, which by default gets the name of the file. If there is a block of that
// name, it is answered, and the file isn't read. `password` and `content` are for the module that reads DWG
// drawings.
KyDbObjectId addBlockRecord(const QvStringA& path, const char* name = nullptr,
                            KyDbDatabase* database = nullptr, const char* password = nullptr,
                            int32_t content = KyDbDatabase::kUsualContent);

// The drawing's dictionary of image definitions. If it has none, one is made when `create` is set.
KyDbObjectId getImageDict(KyDbDatabase* database, bool create);
// Adds the definition of an image. If there is one of that name, or without a name one of the same path, it
// is answered and stays as it is.
KyDbObjectId addImageDefine(const QvStringA& path, const char* name = nullptr,
                            KyDbDatabase* database = nullptr);
// Adds an image to the current space of the working drawing. It lies between two corners, and is turned about
// the lower left one.
KyDbObjectId drawImage(const char* path, const KyGePoint3d& corner, const KyGePoint3d& opposite,
                       double angle);
// Does nothing and answers null.
inline KyDbObjectId drawImage(const char*, const KyGePoint3d&, double, double) { return {}; }

}  // namespace KrxDbgUtils
