#pragma once

#include <string>

// Leaves a line in the log that tells which module the file needs and where it would be looked for.
void reportMissingDwgModule(const std::string& path);
