#include "view/view.h"

#include "foundation/kernel_data.h"
#include "view/document.h"
#include "view/regeneration.h"
#include "view/renderer_objects.h"

QvViewBase::QvViewBase() : background_(getKernelData().defaultViewBackground) {}

void QvViewBase::SetViewPosition(int32_t width, int32_t height) {
  constexpr int32_t kSmallest = 10;
  if (width == width_ && height == height_) return;
  width_ = width > 0 ? width : kSmallest;
  height_ = height > 0 ? height : kSmallest;
  resized();
}

void QvViewArx::resized() {
  QvDisplayHandle* display = document_.DisplayHandle();
  if (!display) return;
  bool changed = false;
  display->viewData.setViewSize(width(), height(), changed);
  if (changed) Qv::Regen(document_.KyApDoc());
  rendererObjectRegistry().FireSlot(RendererObject::kViewResized, &document_);
}
