/*
 * Starts and stops the engine, and makes, finds and removes controls in between. `initDrawEngine`
 * runs `start` only when nothing runs yet, then puts the program's part in place.
 * `uninitDrawEngine` tells the listeners first and releases the kernel after the draw data. Both
 * go by `isRunning`, as does `createDrawView`. The program and the controls are kept in
 * `getDrawData()`, where a control finds the program that it tells of its creation and its end.
 */
#include "files/facade/engine.h"

#include "database/runtime/engine_switches.h"
#include "database/runtime/globals.h"
#include "display/lettering/font_bridge.h"
#include "entities/curves/intersection.h"
#include "files/facade/draw_data.h"
#include "files/facade/draw_mode.h"
#include "files/facade/prompt_manager.h"
#include "foundation/kernel_data.h"
#include "foundation/seams.h"
#include "foundation/text.h"
#include "platform/working_memory.h"
#include "services/sharing/collaboration.h"
#include "services/undo/undo.h"
#include "view/document_manager.h"
#include "view/rendering/renderer_objects.h"
#include "view/viewport_edit.h"

namespace {

// Set as the last step of `start` and cleared before the stop releases anything, so
// `createDrawView` already answers null during the teardown.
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
  void releaseRendererObjects() override { releaseRendererObjectRegistry(); }
};

// Gives the earlier rooms what they ask of later ones, see their `seams.h`.
void connectRooms() {
  // Static, because the seams keep bare pointers to these objects. A later start sets the same two
  // again.
  static Files files;
  coreSeams().files = &files;
  static Steps steps;
  kernelSteps = &steps;
  installUndo();
  installCollaboration();
  installEntityGeometry();
  installDocuments();
}

// Sets functions that do nothing, except where a program that draws by itself has set its own before.
void installAppFunctions() {
  auto* functions = new QvDrawNoAppFunction;
  setAppFunction(functions);
  setAppCallbacks(functions);
  // The stop clears the hook, so a program with its own must set it again before it restarts the
  // engine.
  if (!drawHook()) setDrawHook(functions);
}

void start() {
  platform::keepWorkingMemory();
  selectDrawMode(false);
  getDrawData().initialize();
  connectRooms();
  initKernel();
  installAppFunctions();
  Qv::InitArx();
  // Needs no check for null, since `installAppFunctions` has left a hook in any case.
  drawHook()->engineStarted();
  viewPortEditContainer();
  isRunning = true;
}

}  // namespace

std::string& IQvDraw::strToHex(std::string& out, std::string_view text) const {
  return out = QvStringUtils::strToHex(text);
}
std::string& IQvDraw::hexToStr(std::string& out, std::string_view text) const {
  return out = QvStringUtils::hexToStr(text);
}
void IQvDraw::prompt(const QvStringA& text, uint8_t flag) const {
  QvPromptManager::instance().prompt(text, 0, flag);
}
void IQvDraw::promptRaw(const std::string& text, uint8_t flag) const {
  QvPromptManager::instance().promptRaw(text, flag);
}
void IQvDraw::endPrompt() const { QvPromptManager::instance().endPrompt(); }

bool initDrawEngine(IQvDraw* program) {
  const bool isFirst = !isRunning;
  if (isFirst) start();
  // Replaces the program of an earlier call, so the bare pointer in the next line must be set anew
  // each time. Controls that exist already keep the `hostObject` that the former program gave
  // them.
  getDrawData().program.reset(program ? program : new IQvDrawImpDefault);
  setDrawImplementation(getDrawData().program.get());
  if (isFirst) rendererObjectRegistry().FireSlot(RendererObject::kEngineStarted);
  return true;
}

// Classes, ids and some services stay after the stop: objects that scripts still hold ask for them when they
// are deleted later.
bool uninitDrawEngine() {
  if (!isRunning) return true;
  isRunning = false;
  rendererObjectRegistry().FireSlot(RendererObject::kEngineStopping);
  if (drawHook()) drawHook()->engineStopping();
  // Comes before `releaseKernel`, because a control that closes still fires a document event and
  // deletes its drawing.
  getDrawData().release();
  releaseViewPortEditContainer();
  releaseKernel();
  Qv::UnInitArx();
  // The hook may be the very object that `installAppFunctions` made, so it is cleared before that
  // one is released.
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

QvOcxObject::QvOcxObject() : document_(std::make_unique<COcxDoc>(this)) {
  // The document exists by now, but its created event comes last, so that those who hear it can
  // already read `hostObject`.
  if (IQvDraw* program = getDrawData().program.get()) hostObject_ = program->onControlCreated(this);
  database().addReactor(&reactor_);
  KyApDocManager::kyDocManager()->FireDocumentCreatedEvent(document_->KyApDoc());
}

// The event is fired while the document can still be used. `onControlDestroyed` comes after its
// deletion, so the program must not call `document()` or `database()` there.
QvOcxObject::~QvOcxObject() {
  KyApDocManager::kyDocManager()->FireDocumentBeDestroyedEvent(document_->KyApDoc());
  document_.reset();
  if (IQvDraw* program = getDrawData().program.get()) program->onControlDestroyed(this);
}

QvOcxObject* createDrawView(int32_t width, int32_t height, const std::string& name, void* window, bool flag,
                            int32_t a, int32_t b, stuCreateQvDrawParam* param) {
  if (!isRunning) return nullptr;
  QvOcxObject& control = *getDrawData().controls.create();
  control.document().CreateView(width, height, name, window, flag, a, b, param);
  Qv::SetActiveDoc(&control.document());
  return &control;
}

bool removeDrawView(QvOcxObject* control) { return getDrawData().controls.remove(control) != 0; }

QvOcxObject* getActiveOcxObject() {
  // The cast gives null without an active document, and also for one that isn't a `COcxDoc` and so
  // has no control.
  const auto* document = dynamic_cast<COcxDoc*>(Qv::ActiveArxDoc());
  return document ? document->control : nullptr;
}
