/*
 * Gives a script's object its drawing, found again by birth number at each use, so that no pointer
 * outlives the drawing. Borrowing first frees what was held, and only a drawing made here is
 * ended.
 */
#include "bindings/drawing_wrapper.h"

#include "files/facade/engine.h"

namespace js {

KyDbDatabase* ScriptDrawing::database(bool toChangeIt) {
  if (!engineRunning()) return nullptr;
  KyDbDatabase* database = KyDbDatabaseImp::living(birthNumber_);
  // Reached at first use, and also when the drawing held before has ended.
  if (!database) {
    lease_ = makeDrawing();
    database = lease_->database.get();
    birthNumber_ = database->GetInteriorData()->birthNumber();
    isOwn_ = true;
  }
  if (lease_) lease_->noteUse(toChangeIt);
  return database;
}

void ScriptDrawing::borrow(const KyDbDatabase& database) {
  free();
  birthNumber_ = database.GetInteriorData()->birthNumber();
  lease_ = leaseOf(&database);
}

void ScriptDrawing::free() {
  if (isOwn_) endDrawing(lease_->database.get());
  birthNumber_ = 0;
  lease_.reset();
  isOwn_ = false;
}

v8::Local<v8::Value> QvNodeLibCall::returnDatabase(Script& script, KyDbDatabase* database) {
  if (!database) return v8::Undefined(script.isolate);
  auto native = std::make_unique<QvJSDatabase>();
  native->value.borrow(*database);
  return newObject(script, "Database", std::move(native));
}

}  // namespace js
