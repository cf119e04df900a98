#pragma once

#include "view/app_functions.h"
#include "view/space_building.h"

class KyApDocument;

// Whether drawings are shown flat or in space.
namespace Qv3d {

class Qv3dBase : public QvSpaceBuildPolicy {
 public:
  // What the document shows at the moment, as a JSON object for whoever draws it. Empty when nothing is
  // displayed. `kept` asks for the view that was kept, if there is one. The text is good until the same mode
  // is asked again.
  virtual const char* viewStateText(const KyApDocument& document, bool kept) const = 0;
};

class QvDraw2d final : public Qv3dBase {
 public:
  bool is3d(const QvDisplayHandle* = nullptr) const override { return false; }
  const char* viewStateText(const KyApDocument& document, bool kept) const override;
};

class QvDraw3d final : public Qv3dBase {
 public:
  bool is3d(const QvDisplayHandle* = nullptr) const override { return true; }
  const char* viewStateText(const KyApDocument& document, bool kept) const override;
};

// For a host to turn on. Until then every drawing is shown flat.
inline bool supports3d = false;

}  // namespace Qv3d

const Qv3d::Qv3dBase& currentDrawMode();
void selectDrawMode(bool threeDimensional);
// By the view "*Active" of the drawing.
void selectDrawModeFromDrawing(const KyDbDatabase& database);

// A program around the engine that draws by itself.
class QvDrawAppFunctionAbstract {
 public:
  virtual ~QvDrawAppFunctionAbstract() = default;
  virtual void engineStarted() {}
  virtual void engineStopping() {}
};

// All hooks as they are without such a program.
class QvDrawNoAppFunction : public QvArxNoAppFunction, public QvDrawAppFunctionAbstract {};

// Not owned; null for none.
void setDrawHook(QvDrawAppFunctionAbstract* hook);
QvDrawAppFunctionAbstract* drawHook();
