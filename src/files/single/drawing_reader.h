#pragma once

#include <string>

#include "database/drawing/database.h"
#include "files/bytes/stream.h"

namespace QvFileOpt {

// Reads a drawing file, plain or packed, into a drawing that has only what every drawing has; to any other it
// adds. After a failure the log says what is wrong with the file, and a part of it may stand in the drawing:
// whoever emptied it for the reading does so again.
Kyad::ErrorStatus readFile(const QvPathArgument& path, KyDbDatabase* database, void* unused = nullptr);
// The same from a plain file that is open. `name` is for the log.
Kyad::ErrorStatus readFile(QvFileReadStream& plain, const std::string& name, KyDbDatabase* database);

}  // namespace QvFileOpt
