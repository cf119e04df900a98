#pragma once

#include <cstdint>

// The running process and its threads.
namespace platform {

// The system's number for the calling thread.
uint32_t threadId();

void sleepMilliseconds(uint32_t milliseconds);

// Ends the process at once: no exit handler runs, no buffer is flushed.
[[noreturn]] void endProcessNow(int status);

// Writes to standard error, only when QV2D_DEBUG is set: a script's output belongs to the script.
void debugOutput(const char* text);

}  // namespace platform
