#include "foundation/data_file.h"

#include "foundation/kernel_data.h"
#include "platform/files.h"
#include "platform/paths.h"

std::string findDataFile(const std::string& name) {
  std::string path = getModuleDirectory();
  if (!path.empty() && !path.ends_with('/')) path += '/';
  path += name;
  return platform::pathKind(path) != platform::PathKind::missing ? path : platform::engineFolder() + name;
}
