#pragma once

#include <string>

// Leaves a line in the log that says which module the file needs, and where the engine would look for it.
void reportMissingDwgModule(const std::string& path);
