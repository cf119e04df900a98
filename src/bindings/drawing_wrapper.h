#pragma once

#include <cstdint>

#include "bindings/object_wrapper.h"
#include "database/drawing/database.h"

// Whole drawings in scripts: the class "Database". Its rows take the drawing as `KyDbDatabase&`.
namespace js {

// The drawing that a script's object works on: one that it borrowed, or else one of its own, made when it is
// first needed.
class ScriptDrawing {
 public:
  ScriptDrawing() = default;
  ScriptDrawing(const ScriptDrawing&) = delete;
  ScriptDrawing& operator=(const ScriptDrawing&) = delete;

  // Null while the engine is stopped.
  KyDbDatabase* database(bool toChangeIt = false);
  void borrow(const KyDbDatabase& database);
  // Ends the drawing if it is the object's own, and forgets a borrowed one.
  void free();

 private:
  uint64_t birthNumber_ = 0;  // leads nowhere once the drawing is gone
  DrawingLease lease_;
  bool isOwn_ = false;
};
using QvJSDatabase = QvJSValue<ScriptDrawing>;
inline bool isSomewhere(const QvJSDatabase*) { return true; }

template <>
class QvJSOpenObject<KyDbDatabase> {
 public:
  QvJSOpenObject(QvJSObjectBase* native, Open how) {
    if (auto* wrapper = nativeAs<QvJSDatabase>(native))
      database_ = wrapper->value.database(how == Open::write);
  }
  explicit operator bool() const { return database_; }
  KyDbDatabase& operator*() const { return *database_; }
  KyDbDatabase* operator->() const { return database_; }

 private:
  KyDbDatabase* database_ = nullptr;
};

inline v8::Local<v8::Value> toJs(Script& script, KyDbDatabase* database) {
  return QvNodeLibCall::returnDatabase(script, database);
}

}  // namespace js
