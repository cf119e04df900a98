/*
 * Thin wrappers around system calls for the process and its threads.
 */
#include "platform/process.h"

#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>

namespace platform {

uint32_t threadId() { return static_cast<uint32_t>(syscall(SYS_gettid)); }

void sleepMilliseconds(uint32_t milliseconds) {
  // 1500 becomes 1 second and 500,000,000 nanoseconds.
  timespec left{milliseconds / 1000, static_cast<long>(milliseconds % 1000) * 1'000'000};
  // A signal ends the sleep early; `left` then holds the remaining time, and the loop sleeps on.
  while (nanosleep(&left, &left) != 0 && errno == EINTR) {
  }
}

void endProcessNow(int status) { _exit(status); }

void debugOutput(const char* text) {
  static const bool wanted = std::getenv("QV2D_DEBUG") != nullptr;
  if (wanted) std::fprintf(stderr, "%s\n", text);
}

}  // namespace platform
