#pragma once

#include <cstdint>
#include <string>

class IQvDraw;
class QvDocBase;
class QvShxFilesManage;
namespace QvTTF {
class QvTrueTypeFontManage;
}

// What a display holds, as far as drawings could make it too much. While `counting` is off nothing grows and
// no limit holds.
struct GraphUnitCounts {
  static constexpr uint32_t kLinetypeUnitLimit = 350'000;
  static constexpr uint32_t kPolylineLinetypeLimit = 700'000;  // for each of the two polyline counts
  static constexpr uint32_t kTextLimit = 700'000;
  static constexpr uint32_t kLineLimit = 3'500'000;
  static constexpr uint32_t kDashLimit = 20'000'000;
  static constexpr uint32_t kStrokeLimit = 5'250'000;  // of texts in blocks, in the memory of a line

  bool counting = false;
  bool isFull = false;  // something was left out
  uint32_t linetypeUnits = 0;
  uint32_t polylineLinetypes = 0;
  uint32_t polylineLinetypes2 = 0;
  uint32_t texts = 0;
  uint32_t lines = 0;
  uint32_t dashes = 0;
  uint32_t strokes = 0;
};

// What every part of the engine shares and what belongs to no drawing. Colours are 0xAABBGGRR.
struct KernelData {
  QvDocBase* activeDocument = nullptr;    // not owned
  IQvDraw* drawImplementation = nullptr;  // not owned

  // Live from `initKernel` to `releaseKernel`; made and deleted by the steps in seams.h.
  QvShxFilesManage* shxFonts = nullptr;
  QvTTF::QvTrueTypeFontManage* trueTypeFonts = nullptr;
  uint32_t fontLoadCount = 0;

  std::string fontFolder = "fonts";
  std::string defaultTrueTypeFile = "syadobe.otf";
  // Default SHX fonts from the configuration; empty means the font manager's own.
  std::string defaultShxFile;
  std::string defaultBigShxFile;

  std::string moduleDirectory;  // read it through `getModuleDirectory`
  std::string dataDirectory;

  GraphUnitCounts graphUnits;
  double dispersionFactor = 1.0;
  bool regeneratingBlockInstance = false;
  double levelOfDetailBias = 0.0;
  double displayBudgetFactor = 1.0;

  uint32_t defaultViewBackground = 0;
  uint32_t layoutViewColor = 0xFF8A8A8A;
  bool drawsBackground = true;
  bool uprightText = false;  // turns text that runs towards negative x by half a turn

  bool useUtf8 = false;
  bool testLog = false;
  bool directWriteLog = false;  // records are written by the calling thread
  int32_t defaultDwgSaveVersion = 33;
};

KernelData& getKernelData();

// The kernel's part in the engine's start, after the configuration has been read, and in its stop. It starts
// again after a release.
void initKernel();
void releaseKernel();
// The part of it that concerns the data: the data directory, the code-page table and the font managers.
void initKernelData(KernelData& data);
void releaseKernelData(KernelData& data);

// The folder of the running program, ending in "/", until a script names another, which is used unchanged.
const std::string& getModuleDirectory();
void setModuleDirectory(const std::string& folder);
// Callers may replace it.
std::string& getDataDirectory();

QvDocBase* getActiveDocBase();
void setActiveDocBase(QvDocBase* document);
void setDrawImplementation(IQvDraw* draw);

// Null before `initKernel`.
QvTTF::QvTrueTypeFontManage* getTrueTypeFontManager();
// The progress notification of font loading.
void countFontLoad();
bool getBackgroundDrawFlag();

// For outside file modules too.
namespace Qv {

int32_t getDefaultDwgVersion();
bool isWebUseUtf8();
bool isTestLogStatus();

}  // namespace Qv
