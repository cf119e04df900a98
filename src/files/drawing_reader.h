#pragma once

#include <string>

#include "database/database.h"

namespace QvFileOpt {

// Reads a drawing file, plain or packed, into a drawing that has nothing but what every drawing has; to
// others it adds. After a failure the log says what is wrong with the file, and a part of it may stand in the
// drawing: whoever made it empty for the reading does so again.
Kyad::ErrorStatus readFile(const std::string& path, KyDbDatabase& database);

}  // namespace QvFileOpt
