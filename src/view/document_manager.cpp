/*
 * Answers which document is current or belongs to a drawing, and tells the registered reactors of
 * documents that come and go. It keeps no list of documents: the current one is that of the active
 * `QvDocArx`, and a drawing knows its own.
 */
#include "view/document_manager.h"

#include <algorithm>

#include "view/document.h"

// Defined here because the header only declares `QvDocArx` and can't call it.
KyDbDatabase* KyApDocumentImp::database() const { return document_.DataBase(); }

// Never destroyed: others leave its list until the process ends.
KyApDocManagerImp* KyApDocManager::kyDocManager() {
  static auto* manager = new KyApDocManagerImp;
  return manager;
}

KyApDocument* KyApDocManagerImp::curDocument() const {
  // Asked anew each time, so nobody has to tell the manager when another document becomes active.
  const QvDocArx* active = Qv::ActiveArxDoc();
  return active ? active->KyApDoc() : nullptr;
}

KyApDocument* KyApDocManagerImp::document(const KyDbDatabase* database) const {
  return database ? database->GetDocument() : nullptr;
}

void KyApDocManagerImp::setCommandReturn(const QvStringA& text) {
  commandReturn_ = text;
  std::replace(commandReturn_.bytes().begin(), commandReturn_.bytes().end(), '"', '\'');
}

void KyApDocManagerImp::FireDocumentCreatedEvent(KyApDocument* document) const {
  reactors_.tell(&KyApDocManagerReactor::documentCreated, document);
}

void KyApDocManagerImp::FireDocumentBeDestroyedEvent(KyApDocument* document) const {
  reactors_.tell(&KyApDocManagerReactor::documentToBeDestroyed, document);
}

void KyApDocManagerImp::FireDocumentDestroyedEvent(const char* fileName) const {
  reactors_.tell(&KyApDocManagerReactor::documentDestroyed, fileName);
}
