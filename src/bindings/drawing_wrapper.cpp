#include "bindings/drawing_wrapper.h"

#include <unordered_map>

#include "files/facade/engine.h"
#include "platform/object_memory.h"
#include "view/rendering/renderer_objects.h"

namespace js {

namespace {

struct OwnDrawing {
  std::unique_ptr<KyDbDatabase> database;
  DrawingLease::weak_type lease;
};

// Drawings that scripts own, by their birth numbers. At the end of the process they are left alone.
auto& ownDrawings = *new std::unordered_map<uint64_t, OwnDrawing>;
auto& abandonedDrawings = *new std::vector<uint64_t>;

const RendererObject stopping(RendererObject::kEngineStopping, [](const QvDocBase*) { ownDrawings.clear(); });

void noteMemoryOfDrawings() {
  constexpr size_t kEmptyDrawing = 20'000;  // beyond its objects
  static auto& held = *new HeldMemory;
  held.set(platform::objectMemoryTaken() + ownDrawings.size() * kEmptyDrawing);
}

}  // namespace

void endAbandonedDrawings() {
  if (abandonedDrawings.empty()) return;
  for (const uint64_t birthNumber : abandonedDrawings) ownDrawings.erase(birthNumber);
  abandonedDrawings.clear();
}

DrawingLease leaseOf(const KyDbDatabase* database) {
  if (!database || ownDrawings.empty()) return {};
  const auto found = ownDrawings.find(database->GetInteriorData()->birthNumber());
  return found != ownDrawings.end() ? found->second.lease.lock() : nullptr;
}

KyDbDatabase* ScriptDrawing::database() {
  if (!engineRunning()) return nullptr;
  if (KyDbDatabase* database = KyDbDatabaseImp::living(birthNumber_)) return database;
  noteMemoryOfDrawings();
  auto made = std::make_unique<KyDbDatabase>();
  KyDbDatabase* database = made.get();
  birthNumber_ = database->GetInteriorData()->birthNumber();
  isOwn_ = true;
  lease_ =
      DrawingLease(database, [number = birthNumber_](const void*) { abandonedDrawings.push_back(number); });
  ownDrawings[birthNumber_] = {std::move(made), lease_};
  return database;
}

void ScriptDrawing::borrow(const KyDbDatabase& database) {
  free();
  birthNumber_ = database.GetInteriorData()->birthNumber();
  lease_ = leaseOf(&database);
}

void ScriptDrawing::free() {
  if (isOwn_) ownDrawings.erase(birthNumber_);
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
