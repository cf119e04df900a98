#pragma once

#include <cstddef>
#include <string>

namespace platform {

// Bytes of the system's random source, for names that must be unique. Random numbers that shape a result
// come from the engine's own generator instead.
void randomBytes(void* bytes, size_t count);

// 16 hexadecimal digits, for a file name that nobody can foresee.
std::string randomName();

}  // namespace platform
