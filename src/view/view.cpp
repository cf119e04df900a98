/*
 * Runs the surface on which a document is seen: it makes the window through a replaceable factory,
 * then the renderer and the block spaces, passes new sizes on to the display, and draws frames.
 * `QvViewArx` adds the backgrounds, which prepare each frame before the base class renders it, and
 * hands the calls about block references to `spaces_`. Those spaces need a window and can be
 * dropped at any time, so each of these calls checks for them first.
 */
#include "view/view.h"

#include "database/objects/object_pointer.h"
#include "display/displays/rendering_manager.h"
#include "foundation/kernel_data.h"
#include "view/document.h"
#include "view/instances/block_spaces.h"
#include "view/regeneration.h"

// With this default a view gets a plain window whose `create` answers false, so
// `QvViewBase::create` gives 0 and makes neither a renderer nor block spaces.
QvOpenGLWindows::Factory QvOpenGLWindows::factory = [](QvViewBase& view) {
  return std::make_unique<QvOpenGLWindows>(view);
};

bool QvOpenGLWindows::create(int32_t newWidth, int32_t newHeight, const std::string&, void*, bool, int32_t,
                             int32_t, stuCreateQvDrawParam*) {
  width = newWidth;
  height = newHeight;
  return false;
}

QvViewBase::QvViewBase(QvDocBase* document)
    : document_(document), background_(getKernelData().defaultViewBackground) {}
QvViewBase::~QvViewBase() = default;

int32_t QvViewBase::create(int32_t width, int32_t height, const std::string& name, void* window, bool flag,
                           int32_t a, int32_t b, stuCreateQvDrawParam* param) {
  SetViewPosition(width, height);
  // A window whose own `create` failed is kept too, so later calls still change the size but then
  // end here.
  if (window_) return 0;
  window_ = QvOpenGLWindows::factory(*this);
  if (!window_ || !window_->create(width_, height_, name, window, flag, a, b, param)) return 0;
  renderingManager_ = std::make_unique<QvOpenGLRenderingManage>(this);
  renderingManager_->initRenderer(width_, height_);
  createBlockRecordSpaces();
  return 1;
}

void QvViewBase::SetViewPosition(int32_t width, int32_t height, int32_t x, int32_t y) {
  constexpr int32_t kSmallest = 10;
  // Compared as given, before the correction below: a side of 0 is kept as 10, so a second call
  // with 0 passes this test again.
  if (width == width_ && height == height_) return;
  width_ = width > 0 ? width : kSmallest;
  height_ = height > 0 ? height : kSmallest;
  if (window_) window_->setPosition(width_, height_, x, y);
  resized();
}

bool QvViewBase::render(const KyGeMatrix3d& view, const KyGeMatrix3d& projection) {
  return document_ && QvDisplay::UpdateDisplay(document_, document_->DisplayHandle(), matrixToFloat(view),
                                               matrixToFloat(projection), true);
}

void QvViewBase::resetRendererState(int32_t value) {
  constexpr int32_t kDrawMode = 2;
  if (!renderingManager_) return;
  const QvGLTmpSetCurrentContext context(window());
  renderingManager_->resetRendererState(value, kDrawMode);
}

// The manager belongs to the base class and gets plain pointers to members of this class. These
// are destroyed before it, so it mustn't call a reactor while it is being destroyed itself.
QvViewArx::QvViewArx(QvDocArx& document) : grid(document), document_(document) {
  for (QvBackGroundReactor* reactor :
       std::initializer_list<QvBackGroundReactor*>{&paper, &grid, &coordinateSystem, &blockEditMark})
    backgrounds().RegisterReactor(reactor);
}
QvViewArx::~QvViewArx() = default;

bool QvViewArx::render(const KyGeMatrix3d& view, const KyGeMatrix3d& projection) {
  // Without a renderer there is no frame to show, so the display is taken as it stands instead of
  // being brought up to date.
  const QvDisplayHandle* display =
      renderingManager() ? upToDateDisplay(document_) : document_.DisplayHandle();
  if (display) {
    // This scope gives the context up again before the base class renders.
    const QvGLTmpSetCurrentContext context(window());
    backgrounds().tell(&QvBackGroundReactor::prepareFrame, display->viewData);
  }
  return QvViewBase::render(view, projection);
}

void QvViewArx::showBackgroundsOf(KyDbObjectId layout, bool withPaper) {
  layoutOfBackgrounds_ = layout;
  grid.resetSpaceBuildOptions();
  const QvLayoutViewportComponent* component = KyDbLayoutImp::GetViewprotComponent(layout, false);
  const auto* sheet =
      withPaper && component ? peekAs<KyDbLayoutBackground>(component->LayoutBackgroundId()) : nullptr;
  // Cleared even if no sheet follows, so that nothing of the former layout's paper remains.
  paper.clear();
  paper.isEnabled = sheet != nullptr;
  if (sheet) sheet->GetPaperData(paper);
}

void QvViewArx::createBlockRecordSpaces() {
  if (window() && !spaces_) spaces_ = std::make_unique<QvDisplayBlockReocrdSpaces>(&document_);
}

// Blocks that were left to these spaces must now be drawn in full.
void QvViewArx::deleteBlockRecordSpaces() {
  if (!spaces_) return;
  spaces_.reset();
  document_.DataBase()->GetInteriorData()->window()->makeStale();
}

void QvViewArx::ClearBlockRecordSpaces() {
  if (!spaces_) return;
  const QvGLTmpSetCurrentContext context(window());
  spaces_->Clear();
}

bool QvViewArx::RebuildBlockRecordSpaces(KyDbObjectId space, bool includeAll) {
  if (!spaces_) return false;
  if (space.isNull()) space = document_.DataBase()->currentSpaceId();
  const QvGLTmpSetCurrentContext context(window());
  return spaces_->Rebuild(space, QvDisplayBlockReocrdSpaces::never, includeAll);
}

void QvViewArx::ReleaseInstanceBuffers() {
  if (spaces_) spaces_->ReleaseInstanceBuffers();
}

void QvViewArx::SetBuffersDirty(bool isDirty) {
  if (spaces_) spaces_->SetBuffersDirty(isDirty);
}

void QvViewArx::DrawInstanceSpaces(QvInstanceRenderer& renderer, const QvViewData& view,
                                   uint32_t backgroundMode) {
  if (!spaces_) return;
  // The answer isn't needed: what counts is that pending changes are drawn before the spaces are.
  upToDateDisplay(document_);
  spaces_->DrawInstanceSpaces(renderer, view, backgroundMode);
}

bool QvViewArx::OnReferenceModified(const KyDbEntity* reference) {
  return spaces_ && spaces_->OnReferenceModified(reference);
}

void QvViewArx::OnReferenceRemoved(const KyDbEntity* reference) {
  if (spaces_) spaces_->OnReferenceRemoved(reference);
}

void QvViewArx::OnReferenceVirtualFlag(const KyDbEntity* reference, bool isHighlighted) {
  if (spaces_) spaces_->OnReferenceVirtualFlag(reference, isHighlighted);
}

void QvViewArx::resized() {
  QvDisplayHandle* display = document_.DisplayHandle();
  if (!display) return;
  bool changed = false;
  // `changed` is filled by the call. A regeneration is asked for only if the display's size really
  // differs, but the renderer objects are told either way.
  display->viewData.setViewSize(width(), height(), changed);
  if (changed) Qv::Regen(document_.KyApDoc());
  rendererObjectRegistry().FireSlot(RendererObject::kViewResized, &document_);
}
