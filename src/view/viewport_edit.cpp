#include "view/viewport_edit.h"

#include <memory>

#include "view/document_manager.h"

namespace {

std::unique_ptr<QvDrawViewPortEditContainer> container;

const KyApDocument* orCurrent(const KyApDocument* document) {
  return document ? document : KyApDocManager::kyDocManager()->curDocument();
}

}  // namespace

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
QvDrawViewPortEdit& viewPortEditOf(const KyApDocument* document) {
  return viewPortEditContainer().docData(orCurrent(document));
}
