#pragma once

#include <memory_resource>

namespace platform {

// For arrays of megabytes that are filled at once: touching small pages costs more than filling them. Smaller
// requests get plain memory. All of it goes back to the system.
std::pmr::memory_resource* largePages();

}  // namespace platform
