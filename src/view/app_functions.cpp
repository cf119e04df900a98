/*
 * Keeps, for the whole process, the objects that take the display steps, and falls back on one
 * built-in object for whichever of the two is not set. Unless replaced, the steps go straight to
 * the display, the drawing's waiting list and the view.
 */
#include "view/app_functions.h"

#include <vector>

#include "database/drawing/database.h"
#include "view/view.h"

namespace {

struct Hooks {
  QvArxNoAppFunction byDefault;
  std::vector<std::unique_ptr<QvAppFunctionAbstract>> owned;
  QvAppFunctionAbstract* functions = nullptr;
  QvArxAppFunctionAbstract* callbacks = nullptr;
};

// Never destroyed: entities that scripts hold go later than everything else.
Hooks& hooks() {
  static Hooks& all = *new Hooks;
  return all;
}

}  // namespace

void QvNoAppFunction::RemoveSpaceData(QvGraphUnit* chain, QvDisplayHandle* display) {
  QvDisplay::RemoveSpaceData(chain, display);
}

void QvArxNoAppFunction::addWaitingEntity(KyDbObjectId entity, KyDbDatabase* database) {
  database->GetInteriorData()->getEntityUpDisplayManager()->add(entity);
}

void QvArxNoAppFunction::removeInstances(QvViewArx* view, const KyDbEntity* reference) {
  view->OnReferenceRemoved(reference);
}

QvAppFunctionAbstract* getAppFunction() { return hooks().functions ? hooks().functions : &hooks().byDefault; }
QvArxAppFunctionAbstract* getAppCallbacks() {
  return hooks().callbacks ? hooks().callbacks : &hooks().byDefault;
}

void setAppFunction(QvAppFunctionAbstract* functions) {
  hooks().functions = functions;
  // An object that is set again must not get a second owner, which would delete it twice.
  for (const auto& known : hooks().owned) {
    if (known.get() == functions) return;
  }
  hooks().owned.emplace_back(functions);
}

void setAppCallbacks(QvArxAppFunctionAbstract* callbacks) { hooks().callbacks = callbacks; }

void releaseAppFunction() {
  // The pointers go first, so that a destructor run by `clear` finds the built-in object here and
  // not one that is being deleted.
  hooks().functions = nullptr;
  hooks().callbacks = nullptr;
  hooks().owned.clear();
}
