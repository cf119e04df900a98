/*
 * Finds a file by its lower-case name through a listing that is kept for each folder. A lookup
 * asks the folder's watch first and reads the directory only when that reports a change. Names are
 * grouped by their lower case, and the spellings of one group are then checked on disk.
 */
#include "platform/folder_listing.h"

#include <filesystem>
#include <map>
#include <set>

#include "platform/files.h"
#include "platform/folder_watch.h"

namespace platform {

namespace {

namespace fs = std::filesystem;

struct Listing {
  FolderWatch watch;
  std::map<std::string, std::set<std::string>> names;  // by their lower case
};

std::string lowerCase(std::string name) {
  for (char& letter : name) {
    if ('A' <= letter && letter <= 'Z') letter += 'a' - 'A';
  }
  return name;
}

const Listing& listingOf(const std::string& folder) {
  static auto& listings = *new std::map<std::string, Listing>;
  Listing& listing = listings[folder];
  if (!listing.watch.hasChanged(folder)) return listing;
  listing.names.clear();
  std::error_code failure;
  for (fs::directory_iterator entry(folder, failure), end; !failure && entry != end;
       entry.increment(failure)) {
    const std::string name = entry->path().filename();
    listing.names[lowerCase(name)].insert(name);
  }
  // A fresh watch reports a change on the next call, so a listing that broke off is read again
  // then.
  if (failure) listing.watch = {};
  return listing;
}

}  // namespace

std::string findFileInAnyCase(const std::string& folder, const std::string& lowerCaseName) {
  const std::string place = systemPath(folder);
  const auto& names = listingOf(place).names;
  const auto found = names.find(lowerCaseName);
  if (found == names.end()) return {};
  // Of several spellings the one nearest to lower case comes first.
  for (auto name = found->second.rbegin(); name != found->second.rend(); ++name) {
    // The listing also holds folders and other entries, and a name may have gone since it was
    // read.
    if (pathKind(place + *name) == PathKind::file) return place + *name;
  }
  return {};
}

}  // namespace platform
