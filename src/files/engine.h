#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "files/drawing_writer.h"
#include "view/document.h"

// The engine as a program around it sees it: start and stop, and the documents in which drawings are opened,
// shown and saved.

class QvOcxObject;

// What the program does for the engine, and what the engine offers to the program. Nothing has to be
// overridden.
class IQvDraw {
 public:
  virtual ~IQvDraw() = default;
  // Told of each control that comes and goes. The answer stays with the control.
  virtual void* onControlCreated(QvOcxObject&) { return nullptr; }
  virtual void onControlDestroyed(QvOcxObject&) {}

  virtual std::string strToHex(std::string_view text) const;
  virtual std::string hexToStr(std::string_view text) const;
  // Prompts go to the program's own callback, see `QvPromptManager`.
  virtual void prompt(const QvStringA& text, uint8_t flag) const;
  virtual void promptRaw(const std::string& text, uint8_t flag) const;
  virtual void endPrompt() const;
};

// While the engine runs already, only the program's part is replaced. Null stands for one that does nothing.
void initDrawEngine(std::unique_ptr<IQvDraw> program = nullptr);
// Ends all documents. Objects that scripts still hold may go later. The engine can start again afterwards.
void uninitDrawEngine();
bool engineRunning();

// A document with its drawing. The engine owns it.
class QvOcxObject {
 public:
  QvOcxObject();
  ~QvOcxObject();
  QvOcxObject(const QvOcxObject&) = delete;
  QvOcxObject& operator=(const QvOcxObject&) = delete;

  QvDocArx& document() { return document_; }
  KyDbDatabase& database() { return *document_.DataBase(); }
  // What the program answered when it was told of this control.
  void* hostObject() const { return hostObject_; }

 private:
  QvDocArx document_;
  void* hostObject_;
};

// Makes a document with an empty drawing and makes it the active one. Null while the engine is stopped.
QvOcxObject* createDrawView(int32_t width, int32_t height);
// False when there is no such control.
bool removeDrawView(QvOcxObject* control);
// That of the active document; null when there is none.
QvOcxObject* getActiveOcxObject();

// How a drawing is opened.
struct stuReadFileParam {
  int32_t readContent = KyDbDatabase::kUsualContent;
  bool regen = false;      // draw it at once
  bool clearFirst = true;  // else it is added to what the document holds
  // Two corners of what is shown first. By default, and when they lie too close together, it is what the
  // drawing showed when it was saved.
  std::optional<std::pair<KyGePoint3d, KyGePoint3d>> window;
  // Lets the module for DWG drawings keep images in a folder beside the file, named after its MD5 digest.
  bool cacheImages = false;
};

namespace QvDraw {

// Opens a drawing in a document, by default the active one. What fails leaves lines in the log and, where the
// file was one of our own format, an empty drawing. So does an empty path.
bool ReadFile(const std::string& path, const stuReadFileParam& options = {}, QvOcxObject* control = nullptr);

}  // namespace QvDraw

// What else is done when a drawing is saved.
struct SaveOptions {
  bool storeView = false;  // it is shown the same way when it is opened again
  // Leaves a description of what the drawing needs from outside, in JSON, beside it.
  bool describeResources = false;
};

// Saves the drawing of a document, by default of the active one. The extension decides on the format: without
// a known one it is DWG, and of those that don't name drawings our own. The old file stays after a failure.
bool saveDrawingFile(const std::string& path, const sutWriteFileParam& param = {}, SaveOptions options = {},
                     QvOcxObject* control = nullptr);
