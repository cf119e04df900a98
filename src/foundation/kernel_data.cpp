#include "foundation/kernel_data.h"

#include "foundation/code_page.h"
#include "foundation/data_file.h"
#include "foundation/file_type.h"
#include "foundation/log.h"
#include "foundation/seams.h"
#include "platform/paths.h"

// Never destroyed: scripts' objects and the log may still ask while the process ends.
KernelData& getKernelData() {
  static auto& data = *new KernelData;
  return data;
}

void initKernel() {
  if (getDataDirectory().empty()) getDataDirectory() = getModuleDirectory();
  startLogWriter();
  QvIconv::getInstance().loadTableFile(findDataFile("qviconv.data"));
  countFontLoad();
  kernelSteps->startShxFonts();
  kernelSteps->startTrueTypeFonts();
}

void releaseKernel() {
  kernelSteps->releaseShxFonts();
  kernelSteps->releaseTrueTypeFonts();
  kernelSteps->releaseShxBuffers();
  kernelSteps->releaseSystemEventReactors();
  getFileNameMaps() = {};
  stopLogWriter();
  kernelSteps->releaseRendererObjects();
}

const std::string& getModuleDirectory() {
  std::string& folder = getKernelData().moduleDirectory;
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

QvShxFilesManage& Qv::ShxFilesManager() { return *getKernelData().shxFonts; }

int32_t Qv::getDefaultDwgVersion() { return getKernelData().defaultDwgSaveVersion; }

bool Qv::isWebUseUtf8() { return getKernelData().useUtf8; }

bool Qv::isTestLogStatus() { return getKernelData().testLog; }
