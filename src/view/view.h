#pragma once

#include <cstdint>

#include "display/display.h"
#include "display/image_registry.h"

class QvDocArx;

// The surface, in pixels, on which a document is seen. No window stands behind it.
class QvViewBase {
 public:
  QvViewBase();
  virtual ~QvViewBase() = default;
  QvViewBase(const QvViewBase&) = delete;
  QvViewBase& operator=(const QvViewBase&) = delete;

  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  uint32_t background() const { return background_; }  // 0x00BBGGRR

  QvViewSurface surface() { return {width_, height_, background_, this}; }

  QvDrawTextureManager& textures() { return textures_; }
  // Whether lineweights are shown, from the next regeneration on.
  bool isShowWidth() const { return showsWidths_; }
  void setShowWidth(bool on) { showsWidths_ = on; }

  // A side that isn't positive becomes 10. Whatever is displayed follows, unless the size stays.
  void SetViewPosition(int32_t width, int32_t height);

 protected:
  virtual void resized() {}

 private:
  int32_t width_ = 1000, height_ = 1000;
  uint32_t background_;
  QvDrawTextureManager textures_;
  bool showsWidths_ = false;
};

// The view of a document with a drawing.
class QvViewArx : public QvViewBase {
 public:
  explicit QvViewArx(QvDocArx& document) : document_(document) {}

 private:
  void resized() override;

  QvDocArx& document_;
};
