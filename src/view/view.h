#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "display/appearance/image_registry.h"
#include "display/displays/display.h"
#include "view/rendering/background_draws.h"
#include "view/rendering/renderer_objects.h"

class KyDbEntity;
class QvDisplayBlockReocrdSpaces;
class QvDocArx;
class QvOpenGLRenderingManage;
struct QvInstanceRenderer;
struct stuCreateQvDrawParam;  // a program with windows knows its own

// The window behind a view. By itself none can be made.
class QvOpenGLWindows {
 public:
  explicit QvOpenGLWindows(QvViewBase& view) : view(view) {}
  virtual ~QvOpenGLWindows() = default;
  // How views get their windows. A program that has some puts its own function here.
  using Factory = std::unique_ptr<QvOpenGLWindows> (*)(QvViewBase&);
  static Factory factory;

  virtual bool create(int32_t width, int32_t height, const std::string& name, void* window, bool flag,
                      int32_t a, int32_t b, stuCreateQvDrawParam* param);
  virtual void setPosition(int32_t /*width*/, int32_t /*height*/, int32_t /*x*/, int32_t /*y*/) {}
  // Takes up its graphics context, and gives it up again.
  virtual void setContextCurrent(bool) {}

  QvViewBase& view;
  int32_t width = 100, height = 100;
};

// Makes the graphics context of a window, if there is one, current for a scope.
class QvGLTmpSetCurrentContext {
 public:
  explicit QvGLTmpSetCurrentContext(QvOpenGLWindows* window) : window_(window) {
    if (window_) window_->setContextCurrent(true);
  }
  ~QvGLTmpSetCurrentContext() {
    if (window_) window_->setContextCurrent(false);
  }
  QvGLTmpSetCurrentContext(const QvGLTmpSetCurrentContext&) = delete;
  QvGLTmpSetCurrentContext& operator=(const QvGLTmpSetCurrentContext&) = delete;

 private:
  QvOpenGLWindows* const window_;
};

// The surface, in pixels, on which a document is seen. Without a window it shows no frames.
class QvViewBase {
 public:
  explicit QvViewBase(QvDocBase* document = nullptr);
  virtual ~QvViewBase();
  QvViewBase(const QvViewBase&) = delete;
  QvViewBase& operator=(const QvViewBase&) = delete;

  // Gives the view its size, and tries once to make its window. 1 when that was made just now, else 0.
  int32_t create(int32_t width, int32_t height, const std::string& name, void* window, bool flag, int32_t a,
                 int32_t b, stuCreateQvDrawParam* param);
  // Null before `create`.
  QvOpenGLWindows* window() const { return window_.get(); }
  // Null unless `create` has made a window.
  QvOpenGLRenderingManage* renderingManager() const { return renderingManager_.get(); }

  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  uint32_t background() const { return background_; }  // 0x00BBGGRR

  QvViewSurface surface() { return {width_, height_, background_, this}; }

  QvDrawTextureManager& textures() { return textures_; }
  QvViewRenderers& renderers() { return renderers_; }
  QvBackGroundManage& backgrounds() { return backgrounds_; }
  // Whether lineweights are shown, from the next regeneration on.
  bool isShowWidth() const { return showsWidths_; }
  void setShowWidth(bool on) { showsWidths_ = on; }

  // A side that isn't positive becomes 10. Whatever is displayed follows, unless the size stays.
  void SetViewPosition(int32_t width, int32_t height, int32_t x = 0, int32_t y = 0);

  // One frame of the current layout, see `QvDisplay::UpdateDisplay`.
  virtual bool render(const KyGeMatrix3d& view, const KyGeMatrix3d& projection);
  void resetRendererState(int32_t value);
  // For blocks that are drawn once for all references; see `QvDisplayBlockReocrdSpaces`.
  virtual void ReleaseInstanceBuffers() {}
  virtual void SetBuffersDirty(bool) {}
  virtual void DrawInstanceSpaces(QvInstanceRenderer&, const QvViewData&, uint32_t /*backgroundMode*/) {}
  virtual void createBlockRecordSpaces() {}
  virtual void deleteBlockRecordSpaces() {}

  bool needsFullRebuild = true;      // the next frame fills all draw lists anew
  double logicUnitsPerPixel = 0.01;  // in the last frame

 protected:
  virtual void resized() {}

 private:
  friend class QvDocBase;

  QvDocBase* document_;
  int32_t width_ = 1000, height_ = 1000;
  uint32_t background_;
  std::unique_ptr<QvOpenGLWindows> window_;
  std::unique_ptr<QvOpenGLRenderingManage> renderingManager_;
  QvDrawTextureManager textures_;
  QvViewRenderers renderers_;
  QvBackGroundManage backgrounds_;
  bool showsWidths_ = false;
};

// The view of a document with a drawing.
class QvViewArx : public QvViewBase {
 public:
  explicit QvViewArx(QvDocArx& document);
  ~QvViewArx() override;

  // Has the backgrounds prepare the frame first.
  bool render(const KyGeMatrix3d& view, const KyGeMatrix3d& projection) override;
  // Grid and paper become those of a layout.
  void showBackgroundsOf(KyDbObjectId layout, bool withPaper);
  KyDbObjectId layoutOfBackgrounds() const { return layoutOfBackgrounds_; }

  // Marked blocks are drawn once for all references only while there are these spaces, which takes a window.
  // Without them the operations below do nothing.
  QvDisplayBlockReocrdSpaces* blockRecordSpaces() const { return spaces_.get(); }
  void createBlockRecordSpaces() override;
  void deleteBlockRecordSpaces() override;
  void ClearBlockRecordSpaces();
  // Rebuilds them for a space; for the null id, for the current one. False when that fails.
  bool RebuildBlockRecordSpaces(KyDbObjectId space, bool includeAll);
  void ReleaseInstanceBuffers() override;
  void SetBuffersDirty(bool isDirty) override;
  void DrawInstanceSpaces(QvInstanceRenderer& renderer, const QvViewData& view,
                          uint32_t backgroundMode) override;
  // For references of the space that they were built for. `OnReferenceModified` is false for any other
  // entity, and when there is no room for more.
  bool OnReferenceModified(const KyDbEntity* reference);
  void OnReferenceRemoved(const KyDbEntity* reference);
  void OnReferenceVirtualFlag(const KyDbEntity* reference, bool isHighlighted);

  QvLayoutBackground paper;
  QvGridDraw grid;
  QvCoordinateSystemDraw coordinateSystem;
  QvDrawBLockEditDraw blockEditMark;

 private:
  void resized() override;

  QvDocArx& document_;
  KyDbObjectId layoutOfBackgrounds_;
  std::unique_ptr<QvDisplayBlockReocrdSpaces> spaces_;
};

namespace QvVBO {

// Tells a renderer, for a scope, not to check its buffers. Afterwards it checks them, whatever was before.
class QvVBODisableAssert {
 public:
  QvVBODisableAssert() { isDisabled_ = true; }
  ~QvVBODisableAssert() { isDisabled_ = false; }
  static bool IsDisable() { return isDisabled_; }

 private:
  static inline bool isDisabled_ = false;
};

}  // namespace QvVBO
