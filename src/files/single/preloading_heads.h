#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "database/runtime/status.h"
#include "foundation/drawing_text.h"

// What the head of a drawing file tells a host that doesn't open the drawing.
namespace QvFileOpt {

// Lists are appended to. The caller's text stays as it is when the file has none, and everything does after a
// failure.
Kyad::ErrorStatus readPreloading(const std::string& path, std::vector<QvStringA>& fonts,
                                 std::vector<QvStringA>& images, std::vector<QvStringA>& externalReferences,
                                 QvStringA& callerText, std::vector<QvStringA>& embeddedImages);
Kyad::ErrorStatus readTheFontsUse(const std::string& path, std::vector<QvStringA>& fonts);
Kyad::ErrorStatus readTheImagesUse(const std::string& path, std::vector<QvStringA>& images);

// Looks at nothing else. eNoHash, and 0, for a file that is shorter than a head.
Kyad::ErrorStatus readRabinHash(const std::string& path, int32_t& hash);

}  // namespace QvFileOpt
