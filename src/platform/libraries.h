#pragma once

#include <string>

// Libraries that are loaded while the process runs.
namespace platform {

// Null when that fails; `failure` tells why. A library finds the engine's symbols when it links to the engine
// library.
void* loadLibrary(const std::string& path, std::string& failure);
// Null when the library exports no such name.
void* findExport(void* library, const char* name);
// The code stays in memory: others may keep functions of it.
void unloadLibrary(void* library);

}  // namespace platform
