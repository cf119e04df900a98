#pragma once

namespace platform {

// Lets the C library keep some megabytes of freed memory. Work that is done again and again, such as laying
// out long texts, would otherwise give its memory back to the system each time, and take three times as long.
void keepWorkingMemory();

}  // namespace platform
