/*
 * Works out folders from what the process can ask: its link in /proc, the loader and the
 * environment.
 */
#include "platform/paths.h"

#include <dlfcn.h>

#include <cstdlib>
#include <filesystem>

#include "platform/files.h"

namespace platform {

namespace {

std::string folderOf(const std::filesystem::path& file) {
  std::string folder = file.parent_path().string();
  // An empty parent stays empty, because a lone "/" would name the root.
  if (!folder.empty() && folder.back() != '/') folder += '/';
  return folder;
}

}  // namespace

std::string executableFolder() {
  std::error_code failure;
  // A failed read gives an empty path, and so an empty folder.
  return folderOf(std::filesystem::read_symlink("/proc/self/exe", failure));
}

std::string engineFolder() {
  Dl_info library;
  // The loader tells which file an address was loaded from, so a function of this code serves as
  // the probe.
  if (!dladdr(reinterpret_cast<void*>(&engineFolder), &library) || !library.dli_fname) return {};
  std::error_code failure;
  return folderOf(std::filesystem::absolute(library.dli_fname, failure));
}

std::string temporaryFolder() {
  for (const char* folder : {static_cast<const char*>(std::getenv("TMPDIR")), "/tmp"}) {
    if (!folder || pathKind(folder) != PathKind::folder) continue;
    std::string found = folder;
    if (found.back() != '/') found += '/';
    return found;
  }
  return {};
}

}  // namespace platform
