#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "files/modules/module_interfaces.h"
#include "files/single/drawing_writer.h"
#include "view/control_document.h"

// The engine as a program around it sees it: start and stop, and the documents in which drawings are opened,
// shown and saved.

class QvOcxObject;

// What the engine offers to the program.
class IKernel {
 public:
  virtual ~IKernel() = default;
  // Those of `QvStringUtils`. Both answer `out`.
  virtual std::string& strToHex(std::string& out, std::string_view text) const = 0;
  virtual std::string& hexToStr(std::string& out, std::string_view text) const = 0;
  // Prompts go to the program's own callback, see `QvPromptManager`.
  virtual void prompt(const QvStringA& text, uint8_t flag) const = 0;
  virtual void promptRaw(const std::string& text, uint8_t flag) const = 0;
  virtual void endPrompt() const = 0;
};

// That, and what the program does for the engine.
class IQvDraw : public IKernel {
 public:
  std::string& strToHex(std::string& out, std::string_view text) const override;
  std::string& hexToStr(std::string& out, std::string_view text) const override;
  void prompt(const QvStringA& text, uint8_t flag) const override;
  void promptRaw(const std::string& text, uint8_t flag) const override;
  void endPrompt() const override;

  // Told of each control that comes, and of each whose document has gone. The answer stays with the control.
  virtual void* onControlCreated(QvOcxObject*) = 0;
  virtual void onControlDestroyed(QvOcxObject*) = 0;
};

// A program that does nothing.
class IQvDrawImpDefault : public IQvDraw {
 public:
  void* onControlCreated(QvOcxObject*) override { return nullptr; }
  void onControlDestroyed(QvOcxObject*) override {}
};

// The engine owns the program's part from then on, which is all that is replaced while it runs already.
// Always true, as is the next one.
bool initDrawEngine(IQvDraw* program = nullptr);
// Ends all documents. Objects that scripts still hold may go later. The engine can start again afterwards.
bool uninitDrawEngine();
bool engineRunning();

// Lets go of what a control keeps of its drawing when that starts anew.
class QvOcxObjectDatabaseReactor final : public KyDbDatabaseReactor {
 public:
  explicit QvOcxObjectDatabaseReactor(QvOcxObject& control) : control_(control) {}
  void databaseReInit() override;

 private:
  QvOcxObject& control_;
};

// A document with its drawing. The engine owns it.
class QvOcxObject {
 public:
  QvOcxObject();
  ~QvOcxObject();
  QvOcxObject(const QvOcxObject&) = delete;
  QvOcxObject& operator=(const QvOcxObject&) = delete;

  COcxDoc& document() { return *document_; }
  KyDbDatabase& database() { return *document_->DataBase(); }
  // What the program answered when it was told of this control.
  void* hostObject() const { return hostObject_; }

 private:
  QvOcxObjectDatabaseReactor reactor_{*this};  // outlives the drawing
  std::unique_ptr<COcxDoc> document_;
  void* hostObject_ = nullptr;
};

// Makes a document with an empty drawing and makes it the active one. Null while the engine is stopped.
QvOcxObject* createDrawView(int32_t width, int32_t height, const std::string& name = {},
                            void* window = nullptr, bool flag = true, int32_t a = 0, int32_t b = 0,
                            stuCreateQvDrawParam* param = nullptr);
// False when there is no such control.
bool removeDrawView(QvOcxObject* control);
// That of the active document; null when there is none.
QvOcxObject* getActiveOcxObject();

// How a drawing is opened.
struct stuReadFileParam {
  // Two corners of what is shown first. By default, and when they lie too close together, it is what the
  // drawing showed when it was saved.
  std::optional<std::pair<KyGePoint3d, KyGePoint3d>> window;
  // Lets the module for DWG drawings keep images in a folder beside the file, named after its MD5 digest.
  bool cacheImages = false;
  // An answer, when OLE frames are replaced: of how many the module made pictures, which it does only then.
  int32_t extractedImages = 0;
};

namespace QvDraw {

// Opens a drawing in a document, by default the active one. What fails leaves lines in the log and, where the
// file was one of our own format, an empty drawing. So does an empty path.
// `regen` draws it at once; without `clearFirst` it is added to what the document holds.
bool ReadFile(const QvPathArgument& path, QvOcxObject* control = nullptr,
              Kyad::ReadContent readContent = KyDbDatabase::kUsualContent, bool regen = false,
              stuReadFileParam* options = nullptr, bool replaceOle = false, bool clearFirst = true);

}  // namespace QvDraw

// Saves the drawing of a document, by default of the active one. The extension decides on the format: without
// a known one it is DWG, and of those that don't name drawings our own. The old file stays after a failure.
// `writePreloading` leaves a description of what the drawing needs from outside, in JSON, beside it; with
// `storeView` it is shown the same way when it is opened again.
bool saveDrawingFile(const QvPathArgument& path, QvOcxObject* control = nullptr,
                     const sutWriteFileParam* param = nullptr, bool writePreloading = false,
                     bool storeView = false);
// The two halves of that.
bool saveDocumentByType(const QvPathArgument& path, QvOcxObject* control, const sutWriteFileParam* param);
bool writePreloadingJson(const std::string& path, const QvStringA& md5, QvOcxObject* control,
                         const std::set<QvStringA>* externalReferences);
