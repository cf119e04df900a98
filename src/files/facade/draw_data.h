#pragma once

#include <memory>
#include <vector>

#include "files/facade/engine.h"

// Owns the controls, the oldest first.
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

// What the engine has from its start to its stop.
struct QvDrawData {
  // Registers the engine's own file format, unless it has done so.
  void initialize();
  // Ends the controls, then the format and the program.
  void release();

  std::unique_ptr<IQvFile> file;
  std::unique_ptr<IQvDraw> program;
  QvOcxObjectObjectAlloc controls;
};

// Empty while the engine is stopped. Nothing of it is taken down when the process ends.
QvDrawData& getDrawData();
