#pragma once

#include <sys/stat.h>

#include <string>

// What those have in common who write beside a target and then take its place.
namespace platform::side {

// How the names beside a target begin, with its folder. They don't contain its own, which may fill a whole
// name by itself; but they follow from it, so that the next save finds what a killed one has left.
std::string stemOf(const std::string& target);

// Whoever writes a side file holds its lock. A file system without locks refuses with another error than
// EWOULDBLOCK.
bool lock(int descriptor);
// The name itself, not where it leads as a link.
bool leadsTo(const std::string& name, int descriptor);
// False only when another save has it, or has taken it away since it was opened.
bool claim(const std::string& name, int descriptor);

void takeOwnerAndMode(int descriptor, const struct stat& old);

}  // namespace platform::side
