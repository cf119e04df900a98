#pragma once

#include <string>

#include "database/drawing/database.h"
#include "files/bytes/stream.h"

namespace QvFileOpt {

// Reads a drawing file, plain or packed, and adds what it has to the drawing. To open a file, empty the
// drawing first by `ReInit`. After a failure the log says what is wrong with the file. The drawing may then
// have a part of it, and has to be emptied again.
Kyad::ErrorStatus readFile(const QvPathArgument& path, KyDbDatabase* database, void* unused = nullptr);
// Reads a plain drawing file that is open already. `name` is for the log.
Kyad::ErrorStatus readFile(QvFileReadStream& plain, const std::string& name, KyDbDatabase* database);

}  // namespace QvFileOpt
