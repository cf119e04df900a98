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

// What the engine does for the program.
class IKernel {
 public:
  virtual ~IKernel() = default;
  // As the functions of `QvStringUtils` with the same names. They answer `out`.
  virtual std::string& strToHex(std::string& out, std::string_view text) const = 0;
  virtual std::string& hexToStr(std::string& out, std::string_view text) const = 0;
  // Show a text to the user, see `QvPromptManager`.
  virtual void prompt(const QvStringA& text, uint8_t flag) const = 0;
  virtual void promptRaw(const std::string& text, uint8_t flag) const = 0;
  virtual void endPrompt() const = 0;
};

// The base of the program's own part, which also hears from the engine.
class IQvDraw : public IKernel {
 public:
  std::string& strToHex(std::string& out, std::string_view text) const override;
  std::string& hexToStr(std::string& out, std::string_view text) const override;
  void prompt(const QvStringA& text, uint8_t flag) const override;
  void promptRaw(const std::string& text, uint8_t flag) const override;
  void endPrompt() const override;

  // Called for each new control, and for each control after its document was deleted. The control keeps the
  // answer, see `QvOcxObject::hostObject`.
  virtual void* onControlCreated(QvOcxObject*) = 0;
  virtual void onControlDestroyed(QvOcxObject*) = 0;
};

// A program that does nothing.
class IQvDrawImpDefault : public IQvDraw {
 public:
  void* onControlCreated(QvOcxObject*) override { return nullptr; }
  void onControlDestroyed(QvOcxObject*) override {}
};

// Starts the engine, which owns `program` from then on. If it runs already, only the program's part is
// replaced. Always true.
bool initDrawEngine(IQvDraw* program = nullptr);
// Stops the engine and closes all documents. Scripts may keep their objects longer than that. The engine can
// be started again. Always true.
bool uninitDrawEngine();
bool engineRunning();

// Makes a control forget what it keeps of its drawing when the drawing starts anew.
class QvOcxObjectDatabaseReactor final : public KyDbDatabaseReactor {
 public:
  explicit QvOcxObjectDatabaseReactor(QvOcxObject& control) : control_(control) {}
  void databaseReInit() override;

 private:
  QvOcxObject& control_;
};

// A control: a document with its drawing. The engine owns it.
class QvOcxObject {
 public:
  QvOcxObject();
  ~QvOcxObject();
  QvOcxObject(const QvOcxObject&) = delete;
  QvOcxObject& operator=(const QvOcxObject&) = delete;

  COcxDoc& document() { return *document_; }
  KyDbDatabase& database() { return *document_->DataBase(); }
  // What the program answered to `onControlCreated`.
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
// The control of the active document; null when there is none.
QvOcxObject* getActiveOcxObject();

// How a drawing is opened.
struct stuReadFileParam {
  // Two corners of the part that is shown first. Without them, and when they lie too close together, the
  // drawing is shown as it was when it was saved.
  std::optional<std::pair<KyGePoint3d, KyGePoint3d>> window;
  // Lets the module for DWG drawings keep images in a folder beside the file, which is named after the MD5
  // digest of the file.
  bool cacheImages = false;
  // An answer: the number of OLE frames of which the module has made pictures. It is set only with
  // `replaceOle`, and stays 0 without `cacheImages`.
  int32_t extractedImages = 0;
};

namespace QvDraw {

// Opens a drawing in a document, by default in the active one. A failure leaves lines in the log. If the file
// was one of the engine's own format, the drawing is then empty; it also is after an empty path.
//
// With `regen` the drawing is drawn at once. Without `clearFirst` the file is added to what the document has.
// With `replaceOle` images take the place of OLE frames, where the outside module has made pictures of these.
// It does so only with `cacheImages`.
bool ReadFile(const QvPathArgument& path, QvOcxObject* control = nullptr,
              Kyad::ReadContent readContent = KyDbDatabase::kUsualContent, bool regen = false,
              stuReadFileParam* options = nullptr, bool replaceOle = false, bool clearFirst = true);

}  // namespace QvDraw

// Saves the drawing of a document, by default of the active one. The extension decides on the format. A path
// without a known extension gives a DWG drawing, and one with that of another kind of file gives a drawing in
// the engine's own format. After a failure the old file is still there.
//
// `writePreloading` writes a description beside the drawing, in JSON, of the files that the drawing needs.
// With `storeView` the drawing opens again as it is shown now.
bool saveDrawingFile(const QvPathArgument& path, QvOcxObject* control = nullptr,
                     const sutWriteFileParam* param = nullptr, bool writePreloading = false,
                     bool storeView = false);
// The two halves of `saveDrawingFile`: saving the drawing, and writing the description.
bool saveDocumentByType(const QvPathArgument& path, QvOcxObject* control, const sutWriteFileParam* param);
bool writePreloadingJson(const std::string& path, const QvStringA& md5, QvOcxObject* control,
                         const std::set<QvStringA>* externalReferences);
