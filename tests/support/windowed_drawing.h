#pragma once

#include "foundation/scoped.h"
#include "support/shown_drawing.h"

// While this lives, the windows of views can be made.
class WorkingWindows {
  struct Window : QvOpenGLWindows {
    using QvOpenGLWindows::QvOpenGLWindows;
    bool create(int32_t, int32_t, const std::string& name, void*, bool, int32_t, int32_t,
                stuCreateQvDrawParam*) override {
      lastName = name;
      return true;
    }
  };
  const Scoped<QvOpenGLWindows::Factory> factory_{
      QvOpenGLWindows::factory,
      [](QvViewBase& view) -> std::unique_ptr<QvOpenGLWindows> { return std::make_unique<Window>(view); }};

 public:
  static inline std::string lastName;
};

// A drawing whose view shows frames, and draws blocks by instance.
class WindowedDrawing : WorkingWindows, public ShownDrawing {
 public:
  void look(const KyGePoint2d& corner, const KyGePoint2d& opposite) {
    bool changed = false;
    document.DisplayHandle()->viewData.ZoomW(corner, opposite, changed);
    Qv::Regen(document.KyApDoc());
  }
  QvViewArx& view = *document.GetViewArx();
};
