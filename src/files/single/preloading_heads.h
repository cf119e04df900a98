#pragma once

#include <cstdint>
#include <vector>

#include "database/runtime/status.h"
#include "foundation/drawing_text.h"
#include "foundation/path_argument.h"

// What the head of a drawing file tells a host that doesn't open the drawing.
namespace QvFileOpt {

// Lists are appended to. The caller's text stays as it is when the file has none, and everything does after a
// failure.
Kyad::ErrorStatus readPreloading(const QvPathArgument& path, std::vector<QvStringA>& fonts,
                                 std::vector<QvStringA>& images, std::vector<QvStringA>& externalReferences,
                                 QvStringA& callerText, std::vector<QvStringA>& embeddedImages);
Kyad::ErrorStatus readTheFontsUse(const QvPathArgument& path, std::vector<QvStringA>& fonts);
Kyad::ErrorStatus readTheImagesUse(const QvPathArgument& path, std::vector<QvStringA>& images);

// Looks at nothing else. eNoHash, and 0, for a file that is shorter than a head.
Kyad::ErrorStatus readRabinHash(const QvPathArgument& path, int32_t& hash);

}  // namespace QvFileOpt
