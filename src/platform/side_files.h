#pragma once

#include <sys/stat.h>

#include <string>

// What `ReplacingWriter` and `ReplacingFolder` have in common, who write beside a target and then take its
// place.
namespace platform::side {

// How the names beside a target begin, with its folder. They don't contain its own, which may fill a whole
// name by itself; but they follow from it, so that the next save finds what a killed one has left.
std::string stemOf(const std::string& target);

// Takes the lock that whoever writes a side file holds. A file system without locks refuses with another
// error than EWOULDBLOCK.
bool lock(int descriptor);
// Whether a name still stands for an open file. A link counts as itself, not as what it leads to.
bool leadsTo(const std::string& name, int descriptor);
// Takes a side file for this save. False only when another save has it, or has taken it away since it was
// opened.
bool claim(const std::string& name, int descriptor);

void takeOwnerAndMode(int descriptor, const struct stat& old);

}  // namespace platform::side
