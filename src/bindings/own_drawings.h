#pragma once

#include <cstdint>
#include <memory>

#include "bindings/held_memory.h"
#include "database/drawing/database.h"

// How long the drawings live that scripts make for themselves.
//
// Whatever a script holds of such a drawing has a lease of it: its objects, arrays of its ids, and copies of
// its entities, which still refer to layers, styles and blocks there. But a single id is a mere number. And
// V8 collects a `Database` after its last use, even within a loop through the ids of its drawing. So a
// drawing that nobody holds stays for a while too, and each use counts, be it by an id. Drawings end only
// when the script makes another one: until then they are in nobody's way.
namespace js {

struct OwnDrawing {
  explicit OwnDrawing(std::unique_ptr<KyDbDatabase> made) : database(std::move(made)) {}

  void noteUse(bool changesIt = false) {
    lastUse = made;
    if (changesIt && changesUntilMeasured-- == 0) measureSoon();
  }
  // Before the next drawing is made.
  void measureSoon() const;

  std::unique_ptr<KyDbDatabase> database;  // null once it has ended
  HeldMemory held;                         // what it took when it was last measured
  int64_t changesUntilMeasured = 0;
  uint64_t lastUse = 0;  // the value of `made` then

  static inline uint64_t made = 0;  // how many there have been
};
using DrawingLease = std::shared_ptr<OwnDrawing>;

// Makes a drawing, and ends those that nobody has needed for a while.
DrawingLease makeDrawing();
// Ends it whoever holds it. Does nothing for a drawing that no script made.
void endDrawing(const KyDbDatabase* database);
// Null for a drawing that no script made. Counts as a use.
DrawingLease leaseOf(const KyDbDatabase* database);
// To be called when a script names an object by its id, or is told the id.
void noteUse(KyDbObjectId id);

}  // namespace js
