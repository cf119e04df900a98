#pragma once

#include <memory>
#include <vector>

#include "files/facade/engine.h"

// Owns all controls, see `QvOcxObject`. The oldest comes first.
class QvOcxObjectObjectAlloc {
 public:
  ~QvOcxObjectObjectAlloc() { releaseAll(); }

  QvOcxObject* create();
  // 1, or 0 when there is no such control.
  int remove(QvOcxObject* control);
  void releaseAll();

 private:
  std::vector<std::unique_ptr<QvOcxObject>> controls_;
};

// What exists from the engine's start to its stop.
struct QvDrawData {
  // Registers the engine's own file format, unless that was done before.
  void initialize();
  // Deletes the controls, then the file format and the program.
  void release();

  std::unique_ptr<IQvFile> file;
  std::unique_ptr<IQvDraw> program;
  QvOcxObjectObjectAlloc controls;
};

// The one object of this kind. It is empty while the engine is stopped, and never destroyed.
QvDrawData& getDrawData();
