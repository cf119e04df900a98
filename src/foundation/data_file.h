#pragma once

#include <string>

// The path of a file or folder that comes with the engine: in the module directory or, when it isn't there,
// beside the engine library.
std::string findDataFile(const std::string& name);
