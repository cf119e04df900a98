#pragma once

#include <cstdint>
#include <vector>

#include "database/runtime/status.h"
#include "foundation/drawing_text.h"
#include "foundation/path_argument.h"

// Reading only the head of a drawing file, for hosts that want to know what a drawing needs before they open
// it.
namespace QvFileOpt {

// Append the names that the file has to the lists. `callerText` stays as it is when the file has none. After
// a failure nothing has changed.
Kyad::ErrorStatus readPreloading(const QvPathArgument& path, std::vector<QvStringA>& fonts,
                                 std::vector<QvStringA>& images, std::vector<QvStringA>& externalReferences,
                                 QvStringA& callerText, std::vector<QvStringA>& embeddedImages);
Kyad::ErrorStatus readTheFontsUse(const QvPathArgument& path, std::vector<QvStringA>& fonts);
Kyad::ErrorStatus readTheImagesUse(const QvPathArgument& path, std::vector<QvStringA>& images);

// Reads only the hash. It doesn't check whether the file is a drawing. eNoHash, and 0, for a file that is
// shorter than a head.
Kyad::ErrorStatus readRabinHash(const QvPathArgument& path, int32_t& hash);

}  // namespace QvFileOpt
