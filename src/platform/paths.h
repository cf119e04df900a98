#pragma once

#include <string>

// Folders that the machine decides. Every answer ends in "/"; one that can't be found is empty.
namespace platform {

// The folder of the running program's executable.
std::string executableFolder();

// The folder that holds the engine library.
std::string engineFolder();

// TMPDIR, else /tmp, each only when it is a folder.
std::string temporaryFolder();

}  // namespace platform
