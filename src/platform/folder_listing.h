#pragma once

#include <string>

namespace platform {

// The path of the regular file in `folder`, which ends in "/", whose name is `lowerCaseName` but for the case
// of its ASCII letters; empty when there is none. A folder is listed again only when it has changed.
std::string findFileInAnyCase(const std::string& folder, const std::string& lowerCaseName);

}  // namespace platform
