/*
 * Holds the process-wide list of system event reactors and passes modified marks and object
 * changes on to it.
 */
#include "database/drawing/reactors.h"

// Never destroyed: drawings may end after everything else.
QvSystemEventManager& systemEventReactors() {
  static QvSystemEventManager& reactors = *new QvSystemEventManager;
  return reactors;
}

// The list itself stays, so reactors can register again afterwards.
void releaseSystemEventReactors() { systemEventReactors().clear(); }

void fireDatabaseModified(KyApDocument* document) {
  systemEventReactors().tell(&QvSystemEventReactor::databaseModified, document);
}

void fireObjectAddOrErase(KyApDocument* document, const char* reason, const QvObjectChanges& changes) {
  systemEventReactors().tell(&QvSystemEventReactor::objectsAddedOrErased, document, reason, changes);
}
