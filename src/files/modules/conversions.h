#pragma once

#include "files/modules/module_interfaces.h"

// Whole files that the outside module for DWG drawings converts or examines. False without the module. Paths
// are UTF-8.
namespace Qv {

inline bool DwgDxfInterconvert(const char* source, const char* target) {
  return CQvDwgOpt().DwgDxfInterconvert(source, target);
}
// Only the module knows what `third`, `first`, `second` and `flag` mean.
inline bool DwgToPdf(const char* source, const char* target, const char* third, double first, double second,
                     bool flag, std::map<std::string, std::string>* options) {
  return CQvDwgOpt().DwgToPdf(source, target, third, first, second, flag, options);
}
inline bool DwgToSVG(const stuExportSVG* parameters) { return CQvDwgOpt().DwgToSVG(parameters); }
// Look for a certain kind of entity that another application makes, and convert a drawing that has some.
inline bool IsHaveTzTentity(const char* path) { return CQvDwgOpt().IsHaveTzTentity(path); }
inline bool ProcTzFile(const char* path, bool& changed) { return CQvDwgOpt().ProcTzFile(path, changed); }

}  // namespace Qv
