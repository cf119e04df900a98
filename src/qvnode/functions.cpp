#include "qvnode/functions.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "database/runtime/engine_switches.h"
#include "files/facade/engine.h"
#include "files/modules/module_interfaces.h"
#include "foundation/file.h"
#include "foundation/kernel_data.h"
#include "foundation/log.h"
#include "platform/process.h"

// Every text here is a path or goes to a file: UTF-8, no text of a drawing.
namespace js {
namespace {

// What isn't a text leaves an empty record. The three names of the direct form differ in nothing else.
constexpr auto logLater = function<[](Lenient<std::string> text) { Qv::writeLog(text.value, Qv::kLogInfo); }>;
constexpr auto logNow =
    function<[](Lenient<std::string> text) { Qv::directWriteLog(text.value, Qv::kLogInfo); }>;

void sleepFor(double milliseconds) {
  if (!std::isfinite(milliseconds) || milliseconds < 1) return;
  constexpr double kLongest = std::numeric_limits<int32_t>::max();
  platform::sleepMilliseconds(static_cast<uint32_t>(std::min(milliseconds, kLongest)));
}

// Ends the process too, unless the status is 0.
void stopAll(std::optional<Lenient<int>> argument) {
  uninitDrawEngine();
  const int status = argument ? argument->value : 0;
  if (status == 0) return;
  // Only the low byte reaches the parent, and a failure must not look like success there.
  std::exit((status & 0xFF) == 0 ? 1 : status);
}

constexpr MethodRow functions[] = {
    {"log", logLater},
    {"log_error", logNow},
    {"qvsleep", function<sleepFor>},
    {"killProcess", function<[] { platform::endProcessNow(0); }>},
    {"qvlog_direct", logNow},
    {"log_warning", logNow},
    {"stopAll", function<stopAll>},
    {"getVersionInformation",
     function<[] { return "{\"virsion\":\"" + Qv::GetVersionDateString() + "\"}"; }>},
    {"writeFile",
     function<[](QvPathArgument path, WholeText text) { return writeTextFile(path, text.utf8); }>},
    {"readFile", function<[](QvPathArgument path) { return readFileToString(path); }>},
    {"init", function<[](QvPathArgument folder) {
       setModuleDirectory(folder);
       if (engineRunning()) Qv::LoadDynamicModule();
       return false;
     }>},
    {"getTempPath", function<getTempDirectory>},
    {"getFileMd5", function<[](QvPathArgument path) { return QvT::getFileMd5(path); }>},
    {"isValidDwgModule", function<Qv::IsValidDwgModule>},
};

}  // namespace
}  // namespace js

std::span<const js::MethodRow> moduleFunctions() { return js::functions; }
