#pragma once

#include <array>
#include <string>

// The folders in which files that come with the engine are looked for: the module directory, then the folder
// of the engine library. A name can be appended to each.
std::array<std::string, 2> dataFolders();

// The path of such a file or folder; the last one tried when it is in neither.
std::string findDataFile(const std::string& name);
