#pragma once

namespace platform {

// The letter that stands for all its cases, in any alphabet and whatever locale the process has set. What has
// no case stays.
char32_t inOneCase(char32_t character);

}  // namespace platform
