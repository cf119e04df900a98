/*
 * Fills memory from the kernel's random source, and makes names from eight such bytes.
 */
#include "platform/random.h"

#include <sys/random.h>

#include <cerrno>
#include <cinttypes>
#include <cstdint>
#include <cstdio>
#include <system_error>

namespace platform {

void randomBytes(void* bytes, size_t count) {
  auto* next = static_cast<char*>(bytes);
  while (count > 0) {
    // May give fewer bytes than asked for, so the loop goes on behind those it got.
    const ssize_t got = getrandom(next, count, 0);
    if (got < 0) {
      if (errno == EINTR) continue;
      throw std::system_error(errno, std::generic_category(), "no random bytes");
    }
    next += got;
    count -= static_cast<size_t>(got);
  }
}

std::string randomName() {
  uint64_t number;
  randomBytes(&number, sizeof number);
  // 16 digits and the closing zero.
  char name[17];
  std::snprintf(name, sizeof name, "%016" PRIx64, number);
  return name;
}

}  // namespace platform
