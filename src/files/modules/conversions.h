#pragma once

#include "files/modules/module_interfaces.h"

// What the outside DWG module does to whole files. Each is false without the module. Paths are UTF-8.
namespace Qv {

inline bool DwgDxfInterconvert(const char* source, const char* target) {
  return CQvDwgOpt().DwgDxfInterconvert(source, target);
}
// What stands between the target and the options means something to the module alone.
inline bool DwgToPdf(const char* source, const char* target, const char* third, double first, double second,
                     bool flag, std::map<std::string, std::string>* options) {
  return CQvDwgOpt().DwgToPdf(source, target, third, first, second, flag, options);
}
inline bool DwgToSVG(const stuExportSVG* parameters) { return CQvDwgOpt().DwgToSVG(parameters); }
// For drawings with a certain kind of entity that another application makes.
inline bool IsHaveTzTentity(const char* path) { return CQvDwgOpt().IsHaveTzTentity(path); }
inline bool ProcTzFile(const char* path, bool& changed) { return CQvDwgOpt().ProcTzFile(path, changed); }

}  // namespace Qv
