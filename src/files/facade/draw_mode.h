#pragma once

#include "view/app_functions.h"
#include "view/space_building.h"

class KyApDocument;

// Whether drawings are shown flat or in space.
namespace Qv3d {

class Qv3dBase : public QvSpaceBuildPolicy {
 public:
  // The view that the document shows, as a JSON object for a program that draws it. Empty when nothing is
  // displayed. `kept` asks for the view that was kept instead, if there is one. The text is valid until the
  // next call for the same mode.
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

// Off until a host turns it on. While it is off, every drawing is shown flat.
inline bool supports3d = false;

}  // namespace Qv3d

const Qv3d::Qv3dBase& currentDrawMode();
void selectDrawMode(bool threeDimensional);
// Selects the mode in which the drawing was last seen, as its view "*Active" says.
void selectDrawModeFromDrawing(const KyDbDatabase& database);

// Functions of a program around the engine that draws by itself.
class QvDrawAppFunctionAbstract {
 public:
  virtual ~QvDrawAppFunctionAbstract() = default;
  virtual void engineStarted() {}
  virtual void engineStopping() {}
};

// What is called when there is no such program. It does nothing.
class QvDrawNoAppFunction : public QvArxNoAppFunction, public QvDrawAppFunctionAbstract {};

// The program that draws by itself; null for none. It isn't owned.
void setDrawHook(QvDrawAppFunctionAbstract* hook);
QvDrawAppFunctionAbstract* drawHook();
