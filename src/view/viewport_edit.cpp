/*
 * Ends the dragging of a viewport's border and keeps the state of such edits per document. Ending
 * an edit turns the dragged pixels into drawing points, passes them to the viewport if a corner
 * moved, then clears the state and ends the document's block edit. Lookups go through one shared
 * container and take the current document when given null.
 */
#include "view/viewport_edit.h"

#include <memory>

#include "database/objects/object_pointer.h"
#include "entities/sheets/viewport.h"
#include "view/control_document.h"
#include "view/document_manager.h"

namespace {

std::unique_ptr<QvDrawViewPortEditContainer> container;

const KyApDocument* orCurrent(const KyApDocument* document) {
  return document ? document : KyApDocManager::kyDocManager()->curDocument();
}

void commit(const QvDrawViewPortEdit& edit) {
  constexpr double kUnmoved = 0.001;
  const QvDisplayHandle* display = edit.controlDocument ? edit.controlDocument->DisplayHandle() : nullptr;
  if (!display) return;
  QvPointArray points;
  bool hasMoved = false;
  for (size_t i = 0; i < edit.editedBoundary.size() / 2; ++i) {
    const KyGePoint3d point =
        display->viewData.VToD({edit.editedBoundary[2 * i], edit.editedBoundary[2 * i + 1], 0});
    // The size test comes first, so a corner without a starting partner counts as moved and
    // startingBoundary is not read past its end.
    hasMoved |=
        i >= edit.startingBoundary.size() || point.distanceTo(edit.startingBoundary[i].Point3d()) > kUnmoved;
    points.append(point);
  }
  if (!hasMoved) return;
  const KyDbObjectPointer<KyDbViewport> viewport(edit.viewport.id(), KyDb::kForWrite);
  if (!viewport) return;
  viewport->assertWriteEnabled();
  viewport->getViewportImp()->endEdit(points);
}

}  // namespace

bool endViewPortEdit(QvDrawViewPortEdit* edit, bool cancel) {
  if (!edit->isEditing) return false;
  if (!cancel) commit(*edit);
  // The exchange clears the edit and frees its renderer objects before endBlockEdit() runs, so a
  // call that came back here would find isEditing false and return.
  COcxDoc* document = std::exchange(*edit, {}).controlDocument;
  if (document) document->endBlockEdit(cancel);
  return true;
}

QvDrawViewPortEditContainer::QvDrawViewPortEditContainer() {
  KyApDocManager::kyDocManager()->addReactor(this);
}
QvDrawViewPortEditContainer::~QvDrawViewPortEditContainer() {
  KyApDocManager::kyDocManager()->removeReactor(this);
}

QvDrawViewPortEditContainer& viewPortEditContainer() {
  if (!container) container = std::make_unique<QvDrawViewPortEditContainer>();
  return *container;
}
void releaseViewPortEditContainer() { container.reset(); }

bool hasNoViewPortEdit(const KyApDocument* document) {
  return !viewPortEditContainer().has(orCurrent(document));
}
QvDrawViewPortEdit* viewPortEditOf(const KyApDocument* document) {
  return &viewPortEditContainer().docData(orCurrent(document));
}
