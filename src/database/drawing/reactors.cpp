#include "database/drawing/reactors.h"

// Never destroyed: drawings may end after everything else.
QvSystemEventManager& systemEventReactors() {
  static QvSystemEventManager& reactors = *new QvSystemEventManager;
  return reactors;
}

void releaseSystemEventReactors() { systemEventReactors().clear(); }
