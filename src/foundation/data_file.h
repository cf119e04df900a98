#pragma once

#include <array>
#include <string>

// Where what comes with the engine is looked for: the module directory, then the folder of the engine
// library. A name can be appended to each.
std::array<std::string, 2> dataFolders();

// The path of such a file or folder; the last one tried when it is in neither.
std::string findDataFile(const std::string& name);
