/*
 * Holds the state that the whole engine shares, and puts its start and stop in order. `initKernel`
 * and `releaseKernel` wrap the log writer around the work on the data, and leave fonts, reactors
 * and renderer objects to the steps in `kernelSteps`, which must be set before either runs. The
 * small functions below read or change the one `KernelData` without a lock.
 */
#include "foundation/kernel_data.h"

#include "foundation/code_page.h"
#include "foundation/data_file.h"
#include "foundation/file_type.h"
#include "foundation/log.h"
#include "foundation/seams.h"
#include "foundation/text.h"
#include "platform/paths.h"

namespace {

// A table that can't be loaded is reported, and the start goes on without it.
void loadCodePages() {
  const std::string path = findDataFile("qviconv.data");
  if (QvIconv::getInstance().loadTableFile(path)) return;
  QvT::Bug(path.c_str());
  QvT::Bug("qv: load qviconv failed!");
}

}  // namespace

// Never destroyed: scripts' objects and the log may still ask while the process ends.
KernelData& getKernelData() {
  static auto& data = *new KernelData;
  return data;
}

void initKernel() {
  // The writer comes first, because records queued while it has no thread are dropped.
  startLogWriter();
  initKernelData(getKernelData());
}

void initKernelData(KernelData& data) {
  // A directory set beforehand stays. Otherwise this is a copy, so a later `setModuleDirectory`
  // doesn't move the data directory.
  if (data.dataDirectory.empty()) data.dataDirectory = getModuleDirectory();
  loadCodePages();
  ++data.fontLoadCount;
  kernelSteps->startShxFonts();
  kernelSteps->startTrueTypeFonts();
}

void releaseKernelData(KernelData& data) {
  kernelSteps->releaseShxFonts();
  // Cleared so that nothing finds the deleted manager between a release and the next start.
  data.shxFonts = nullptr;
  kernelSteps->releaseTrueTypeFonts();
  data.trueTypeFonts = nullptr;
}

void releaseKernel() {
  releaseKernelData(getKernelData());
  kernelSteps->releaseSystemEventReactors();
  getFileNameMaps() = {};
  // Stopped after the fonts and reactors, so that what they queue on their way out is still
  // written. Whatever the later steps queue is dropped.
  stopLogWriter();
  QvIconv::releaseInstance();
  kernelSteps->releaseRendererObjects();
}

const std::string& getModuleDirectory() {
  std::string& folder = getKernelData().moduleDirectory;
  // The result is stored, so the platform is asked again only while the folder is empty, for
  // instance after `setModuleDirectory("")`.
  if (folder.empty()) folder = platform::executableFolder();
  return folder;
}

void setModuleDirectory(const std::string& folder) { getKernelData().moduleDirectory = folder; }

std::string& getDataDirectory() { return getKernelData().dataDirectory; }

QvDocBase* getActiveDocBase() { return getKernelData().activeDocument; }

void setActiveDocBase(QvDocBase* document) { getKernelData().activeDocument = document; }

void setDrawImplementation(IQvDraw* draw) { getKernelData().drawImplementation = draw; }

QvTTF::QvTrueTypeFontManage* getTrueTypeFontManager() { return getKernelData().trueTypeFonts; }

void countFontLoad() { ++getKernelData().fontLoadCount; }

bool getBackgroundDrawFlag() { return getKernelData().drawsBackground; }

int32_t Qv::getDefaultDwgVersion() { return getKernelData().defaultDwgSaveVersion; }

bool Qv::isWebUseUtf8() { return getKernelData().useUtf8; }

bool Qv::isTestLogStatus() { return getKernelData().testLog; }
