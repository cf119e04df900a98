/*
 * Starts and stops the engine and keeps the list of open controls, each of which owns a document.
 * `initDrawEngine` builds the shared `drawData`, connects the kernel to the services it calls and
 * puts the program in place; only then can a control be made, since its constructor calls the
 * program. `uninitDrawEngine` removes the controls while the program and the file format still
 * exist, and then takes those down. `isRunning` and `drawData` change at different moments, and
 * the functions below test the one that suits them.
 */
#include "files/engine.h"

#include <algorithm>
#include <vector>

#include "database/runtime/globals.h"
#include "entities/intersection.h"
#include "files/container.h"
#include "files/draw_mode.h"
#include "files/drawing_reader.h"
#include "files/module_interfaces.h"
#include "files/prompt_manager.h"
#include "foundation/kernel_data.h"
#include "foundation/seams.h"
#include "foundation/text.h"
#include "services/document_manager.h"
#include "services/undo.h"
#include "view/renderer_objects.h"
#include "view/viewport_edit.h"

namespace {

// Hands the calls of the file interface on to the free functions in `QvFileOpt`. Note that `Read`
// takes the drawing first, while `readFile` takes the path first.
class QvFileImp final : public IQvFile {
 public:
  Kyad::ErrorStatus Read(KyDbDatabase& database, const std::string& path) override {
    return QvFileOpt::readFile(path, database);
  }
  Kyad::ErrorStatus saveAs(KyDbDatabase& database, const std::string& path, const KyDbExtents* extents,
                           const sutWriteFileParam& param, uint32_t rabinHash, bool pointsAs2d) override {
    return QvFileOpt::saveAs(database, path, extents, param, rabinHash, pointsAs2d);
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
// Nothing of it is taken down when the process ends.
auto& drawData = *new std::unique_ptr<QvDrawData>;
// Becomes true only at the end of `start` and false at the beginning of the stop, so `drawData`
// exists a little longer at both ends.
bool isRunning = false;

class Files final : public FileModules {
 public:
  void loadDwgModule() override { IQvDwg::AtuoLoadOdbd(); }
  void unloadDwgModule() override { IQvDwg::UnLoadOdbd(); }
  bool codeBytes(const char* data, uint32_t size, char*& out, uint32_t& outSize, int mode) const override {
    return CQvArxFileImp()->decode_encode_bin_data(data, size, out, outSize, mode);
  }
};

class Steps final : public KernelSteps {
 public:
  // The leading `::` is needed: without it the method would find its own name first and call
  // itself without end.
  void releaseSystemEventReactors() override { ::releaseSystemEventReactors(); }
};

// Earlier rooms get what they ask of later ones.
void connectRooms() {
  // Static, because the seams keep bare pointers to these objects. A second start after a stop
  // sets the same pointers again.
  static Files files;
  coreSeams().files = &files;
  static Steps steps;
  kernelSteps = &steps;
  installUndo();
  installEntityGeometry();
  installDocuments();
}

void start() {
  // An earlier run may have left the mode for drawings in space selected.
  selectDrawMode(false);
  drawData = std::make_unique<QvDrawData>();
  IQvFile::Init(&drawData->file);
  connectRooms();
  initKernel();
  Qv::InitArx();
  // `isRunning` is still false and no program is set, so `createDrawView` answers null if it is
  // called from here.
  if (drawHook) drawHook->engineStarted();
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

void initDrawEngine(std::unique_ptr<IQvDraw> program) {
  const bool isFirst = !isRunning;
  if (isFirst) start();
  // A null argument becomes a plain `IQvDraw`, so `program` can be called without a test. Controls
  // that exist already aren't announced to a new program, but it will hear of their end.
  drawData->program = program ? std::move(program) : std::make_unique<IQvDraw>();
  setDrawImplementation(drawData->program.get());
  // Fired after the program is in place, so that a listener may already create controls.
  if (isFirst) rendererObjectRegistry().FireSlot(RendererObject::kEngineStarted);
}

// Whatever a late destructor may still ask (classes, ids, services of the process) outlives the stop.
void uninitDrawEngine() {
  if (!isRunning) return;
  // Cleared first: whoever is called during the stop can't create new controls, and a nested call
  // of this function returns at once.
  isRunning = false;
  rendererObjectRegistry().FireSlot(RendererObject::kEngineStopping);
  if (drawHook) drawHook->engineStopping();
  while (!drawData->controls.empty()) removeDrawView(drawData->controls.front().get());
  releaseViewPortEditContainer();
  IQvFile::Init(nullptr);
  // The pointer has to go before `drawData.reset()` deletes the program it refers to.
  setDrawImplementation(nullptr);
  drawData.reset();
  releaseKernel();
  Qv::UnInitArx();
  drawHook = nullptr;
  QvPromptManager::release();
}

bool engineRunning() { return isRunning; }

// `document_` is declared before `hostObject_` and so is complete when the program gets the
// control. `hostObject()` has no value yet during that call.
QvOcxObject::QvOcxObject() : hostObject_(drawData->program->onControlCreated(*this)) {
  KyApDocManager::kyDocManager()->FireDocumentCreatedEvent(document_.KyApDoc());
}

QvOcxObject::~QvOcxObject() {
  // Members are destroyed after this body, so listeners and the program still find a whole
  // document. The order mirrors the constructor: the program hears first of a beginning and last
  // of an end.
  KyApDocManager::kyDocManager()->FireDocumentBeDestroyedEvent(document_.KyApDoc());
  drawData->program->onControlDestroyed(*this);
}

QvOcxObject* createDrawView(int32_t width, int32_t height) {
  if (!isRunning) return nullptr;
  // The reference is to the control itself, not to its slot in the vector, and stays valid when
  // the vector grows.
  QvOcxObject& control = *drawData->controls.emplace_back(std::make_unique<QvOcxObject>());
  control.document().CreateView(width, height);
  Qv::SetActiveDoc(&control.document());
  return &control;
}

bool removeDrawView(QvOcxObject* control) {
  // Tests `drawData` and not `isRunning`: the loop in `uninitDrawEngine` runs with `isRunning`
  // already false and would never end if this function refused to work then.
  if (!drawData) return false;
  auto& controls = drawData->controls;
  const auto found = std::find_if(controls.begin(), controls.end(),
                                  [control](const auto& each) { return each.get() == control; });
  if (found == controls.end()) return false;
  // Those who hear of its end may ask for the others.
  const std::unique_ptr<QvOcxObject> ending = std::move(*found);
  controls.erase(found);
  return true;
}

QvOcxObject* getActiveOcxObject() {
  if (!drawData) return nullptr;
  for (const auto& control : drawData->controls) {
    if (&control->document() == Qv::ActiveArxDoc()) return control.get();
  }
  return nullptr;
}
