/*
 * Loads shared libraries through the system's dynamic loader and looks up their exports.
 */
#include "platform/libraries.h"

#include <dlfcn.h>

#include "platform/files.h"

namespace platform {

void* loadLibrary(const std::string& path, std::string& failure) {
  // `RTLD_NOW` makes an unresolved function fail here, not at its first call.
  void* library = dlopen(systemPath(path).c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
  if (!library) failure = dlerror();
  return library;
}

void* findExport(void* library, const char* name) { return dlsym(library, name); }

void unloadLibrary(void* library) { dlclose(library); }

}  // namespace platform
