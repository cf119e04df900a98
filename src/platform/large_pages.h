#pragma once

#include <memory_resource>
#include <vector>

namespace platform {

// For arrays of megabytes that are filled at once: touching small pages costs more than filling them. Smaller
// requests get plain memory. All of it goes back to the system.
std::pmr::memory_resource* largePages();

// Asks for large pages in memory that came from elsewhere, as far as they fit into it.
void preferLargePages(void* memory, size_t size);
template <class T>
void reserveInLargePages(std::vector<T>& list, size_t count) {
  list.reserve(count);
  preferLargePages(list.data(), count * sizeof(T));
}

}  // namespace platform
