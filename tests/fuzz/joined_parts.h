#pragma once

#include <string>
#include <string_view>

#include "files/parts/part_set.h"
#include "platform/temporary_folder.h"

// The parts of the set "set" in a folder as one input of a fuzzer, from part 0 on. They carry no lengths, so
// that each may grow and shrink.

constexpr std::string_view kEndOfPart = "<part>";

inline std::string partName(int number) { return "set_" + std::to_string(number) + ".qvweb.bin"; }

inline std::string joinParts(const TemporaryFolder& folder) {
  std::string input;
  for (int number = 0; std::filesystem::exists(folder / partName(number)); ++number) {
    (input += contentOf(folder / partName(number))) += kEndOfPart;
  }
  return input;
}

inline void splitParts(std::string_view input, const TemporaryFolder& folder) {
  constexpr int kMostParts = 32;
  for (int number = 0; number < kMostParts && !input.empty(); ++number) {
    const std::string_view part = input.substr(0, input.find(kEndOfPart));
    folder.file(partName(number), std::string(part));
    input.remove_prefix(std::min(input.size(), part.size() + kEndOfPart.size()));
  }
}
