#include "files/facade/engine.h"

#include <algorithm>
#include <vector>

#include "database/runtime/engine_switches.h"
#include "database/runtime/globals.h"
#include "display/lettering/font_bridge.h"
#include "entities/curves/intersection.h"
#include "files/bytes/container.h"
#include "files/facade/draw_mode.h"
#include "files/facade/prompt_manager.h"
#include "files/modules/module_interfaces.h"
#include "files/parts/part_set.h"
#include "files/single/drawing_reader.h"
#include "foundation/kernel_data.h"
#include "foundation/seams.h"
#include "foundation/text.h"
#include "services/collaboration.h"
#include "services/undo.h"
#include "view/document_manager.h"
#include "view/renderer_objects.h"
#include "view/viewport_edit.h"

namespace {

class QvFileImp final : public IQvFile {
 public:
  Kyad::ErrorStatus Read(KyDbDatabase& database, const std::string& path, const char*, void*) override {
    return QvFileOpt::readFile(path, database);
  }
  Kyad::ErrorStatus saveAs(KyDbDatabase& database, const std::string& path, const char*, int32_t rabinHash,
                           const KyDbExtents* extents, bool, void*, const sutWriteFileParam* param) override {
    return QvFileOpt::saveAs(database, path, extents, param ? *param : sutWriteFileParam(),
                             static_cast<uint32_t>(rabinHash));
  }
  Kyad::ErrorStatus writeQvCoFile(const std::string& path, KyDbDatabase& database,
                                  const sutWriteFileParam* param) override {
    return QvCoFileOpt::saveAs(database, path, param);
  }
  Kyad::ErrorStatus readQvCoFile(const std::string& path, KyDbDatabase& database, void* param) override {
    return QvCoFileOpt::readFile(path, database, param);
  }
  bool decode_encode_bin_data(const char* data, uint32_t size, char*& out, uint32_t& outSize,
                              int mode) override {
    return QvFileOpt::decode_encode_bin_data(data, size, out, outSize, mode);
  }
};

// What the engine has from its start to its stop.
struct QvDrawData {
  QvFileImp file;
  std::unique_ptr<IQvDraw> program;
  std::vector<std::unique_ptr<QvOcxObject>> controls;
};

// Null while the engine is stopped. Nothing of it is taken down when the process ends.
std::unique_ptr<QvDrawData>& getDrawData() {
  static auto& data = *new std::unique_ptr<QvDrawData>;
  return data;
}
bool isRunning = false;

class Files final : public FileModules {
 public:
  void loadDwgModule() override { IQvDwg::AtuoLoadOdbd(); }
  void unloadDwgModule() override { IQvDwg::UnLoadOdbd(); }
  bool codeBytes(const char* data, uint32_t size, char*& out, uint32_t& outSize, int mode) const override {
    return CQvArxFileImp().decode_encode_bin_data(data, size, out, outSize, mode);
  }
};

class Steps final : public KernelSteps {
 public:
  void startShxFonts() override { Qv::ShxFilesManager(); }
  void startTrueTypeFonts() override {
    QvTTF::trueTypeFonts();
    installTextCall();
  }
  void releaseShxFonts() override {
    releaseTextCall();
    releaseShapeFonts();
  }
  void releaseTrueTypeFonts() override { QvTTF::releaseTrueTypeFonts(); }
  void releaseSystemEventReactors() override { ::releaseSystemEventReactors(); }
};

// Earlier rooms get what they ask of later ones.
void connectRooms() {
  static Files files;
  coreSeams().files = &files;
  static Steps steps;
  kernelSteps = &steps;
  installShapeFonts();
  installUndo();
  installCollaboration();
  installEntityGeometry();
  installDocuments();
}

// A program that draws by itself may have set its hook before.
void installAppFunctions() {
  auto* functions = new QvDrawNoAppFunction;
  setAppFunction(functions);
  setAppCallbacks(functions);
  if (!drawHook()) setDrawHook(functions);
}

void start() {
  selectDrawMode(false);
  getDrawData() = std::make_unique<QvDrawData>();
  IQvFile::Init(&getDrawData()->file);
  connectRooms();
  initKernel();
  installAppFunctions();
  Qv::InitArx();
  drawHook()->engineStarted();
  viewPortEditContainer();
  isRunning = true;
}

}  // namespace

std::string IQvDraw::strToHex(std::string_view text) const { return QvStringUtils::strToHex(text); }
std::string IQvDraw::hexToStr(std::string_view text) const { return QvStringUtils::hexToStr(text); }
void IQvDraw::prompt(const QvStringA& text, uint8_t flag) const {
  QvPromptManager::instance().prompt(text, 0, flag);
}
void IQvDraw::promptRaw(const std::string& text, uint8_t flag) const {
  QvPromptManager::instance().promptRaw(text, flag);
}
void IQvDraw::endPrompt() const { QvPromptManager::instance().endPrompt(); }

bool initDrawEngine(std::unique_ptr<IQvDraw> program) {
  const bool isFirst = !isRunning;
  if (isFirst) start();
  getDrawData()->program = program ? std::move(program) : std::make_unique<IQvDrawImpDefault>();
  setDrawImplementation(getDrawData()->program.get());
  if (isFirst) rendererObjectRegistry().FireSlot(RendererObject::kEngineStarted);
  return true;
}

// Whatever a late destructor may still ask (classes, ids, services of the process) outlives the stop.
bool uninitDrawEngine() {
  if (!isRunning) return true;
  isRunning = false;
  rendererObjectRegistry().FireSlot(RendererObject::kEngineStopping);
  if (drawHook()) drawHook()->engineStopping();
  while (!getDrawData()->controls.empty()) removeDrawView(getDrawData()->controls.front().get());
  releaseViewPortEditContainer();
  IQvFile::Init(nullptr);
  setDrawImplementation(nullptr);
  getDrawData().reset();
  releaseKernel();
  Qv::UnInitArx();
  setDrawHook(nullptr);
  releaseAppFunction();
  QvPromptManager::release();
  return true;
}

bool engineRunning() { return isRunning; }

void QvOcxObjectDatabaseReactor::databaseReInit() {
  Qv::GetFreeJsObjectManager()->freeDatabaseidIndex();
  control_.document().dynamicDisplay.reset();
}

QvOcxObject::QvOcxObject()
    : document_(std::make_unique<COcxDoc>(this)),
      hostObject_(getDrawData()->program->onControlCreated(*this)) {
  database().addReactor(&reactor_);
  KyApDocManager::kyDocManager()->FireDocumentCreatedEvent(document_->KyApDoc());
}

QvOcxObject::~QvOcxObject() {
  KyApDocManager::kyDocManager()->FireDocumentBeDestroyedEvent(document_->KyApDoc());
  document_.reset();
  getDrawData()->program->onControlDestroyed(*this);
}

QvOcxObject* createDrawView(int32_t width, int32_t height, const std::string& name, void* window, bool flag,
                            int32_t a, int32_t b, stuCreateQvDrawParam* param) {
  if (!isRunning) return nullptr;
  QvOcxObject& control = *getDrawData()->controls.emplace_back(std::make_unique<QvOcxObject>());
  control.document().CreateView(width, height, name, window, flag, a, b, param);
  Qv::SetActiveDoc(&control.document());
  return &control;
}

bool removeDrawView(QvOcxObject* control) {
  if (!getDrawData()) return false;
  auto& controls = getDrawData()->controls;
  const auto found = std::find_if(controls.begin(), controls.end(),
                                  [control](const auto& each) { return each.get() == control; });
  if (found == controls.end()) return false;
  // Those who hear of its end may ask for the others.
  const std::unique_ptr<QvOcxObject> ending = std::move(*found);
  controls.erase(found);
  return true;
}

QvOcxObject* getActiveOcxObject() {
  if (!getDrawData()) return nullptr;
  for (const auto& control : getDrawData()->controls) {
    if (&control->document() == Qv::ActiveArxDoc()) return control.get();
  }
  return nullptr;
}
