#include "foundation/data_file.h"

#include "foundation/kernel_data.h"
#include "platform/files.h"
#include "platform/paths.h"

std::array<std::string, 2> dataFolders() {
  std::string module = getModuleDirectory();
  if (!module.empty() && !module.ends_with('/')) module += '/';
  return {module, platform::engineFolder()};
}

std::string findDataFile(const std::string& name) {
  const auto [module, engine] = dataFolders();
  return (platform::pathKind(module + name) != platform::PathKind::missing ? module : engine) + name;
}
