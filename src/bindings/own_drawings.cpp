#include "bindings/own_drawings.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "bindings/wrapper.h"
#include "database/ids/id_list.h"
#include "database/tables/block_record.h"
#include "database/tables/object_names.h"
#include "view/rendering/renderer_objects.h"

namespace js {
namespace {

// Left alone at the end of the process.
auto& drawings = *new std::unordered_map<const KyDbDatabase*, DrawingLease>;
auto& toMeasure = *new std::vector<const KyDbDatabase*>;

const RendererObject stopping(RendererObject::kEngineStopping, [](const QvDocBase*) {
  while (!drawings.empty()) endDrawing(drawings.begin()->first);
});

// Null for a drawing that no script made.
const DrawingLease* find(const KyDbDatabase* database) {
  const auto found = drawings.find(database);
  return found != drawings.end() ? &found->second : nullptr;
}

struct Size {
  size_t objects = 0, bytes = 0;
};

void add(const QvIdList& objects, Size& size) {
  constexpr size_t kObject = 300;  // about
  for (const QvIdRecord* each = objects.first(); each; each = each->next) {
    if (!each->object) continue;
    ++size.objects;
    size.bytes += kObject + each->object->heldMemory();
    const auto* block = KyDbBlockTableRecord::cast(each->object);
    if (block && block->blockImp()->entities()) add(*block->blockImp()->entities(), size);
  }
}

// V8 knows nothing of what stands behind a `Database`: told of it, it collects those that nobody needs. A
// drawing is measured again only after so many changes that this costs little beside them.
void measure(OwnDrawing& drawing) {
  constexpr size_t kEmptyDrawing = 25'000;  // beyond its objects
  constexpr int64_t kObjectsPerChange = 64;
  Size size;
  add(*drawing.database->GetInteriorData()->GetIdList(), size);
  drawing.changesUntilMeasured = static_cast<int64_t>(size.objects) / kObjectsPerChange;
  drawing.held.set(kEmptyDrawing + size.bytes);
}

// Those that were used last stay: all that were while the last few were made, and more where they are small.
void endAbandonedDrawings() {
  constexpr uint64_t kFew = 4;
  constexpr size_t kRoom = 64 << 20;
  std::vector<const OwnDrawing*> abandoned;
  for (const auto& [database, drawing] : drawings) {
    if (drawing.use_count() == 1) abandoned.push_back(drawing.get());
  }
  std::ranges::sort(abandoned, std::greater(), &OwnDrawing::lastUse);
  size_t taken = 0;
  for (const OwnDrawing* drawing : abandoned) {
    taken += drawing->held.bytes();
    if (taken > kRoom && OwnDrawing::made - drawing->lastUse >= kFew) endDrawing(drawing->database.get());
  }
}

}  // namespace

void OwnDrawing::measureSoon() const { toMeasure.push_back(database.get()); }

DrawingLease makeDrawing() {
  for (const KyDbDatabase* database : std::exchange(toMeasure, {})) {
    if (const DrawingLease* drawing = find(database)) measure(**drawing);
  }
  if (std::exchange(QvJSObjectBase::hasCollected, false)) endAbandonedDrawings();
  auto drawing = std::make_shared<OwnDrawing>(std::make_unique<KyDbDatabase>());
  drawings.emplace(drawing->database.get(), drawing);
  ++OwnDrawing::made;
  drawing->noteUse(true);
  return drawing;
}

void endDrawing(const KyDbDatabase* database) {
  const auto found = drawings.extract(database);
  if (found.empty()) return;
  found.mapped()->database.reset();
  found.mapped()->held.set(0);
}

DrawingLease leaseOf(const KyDbDatabase* database) {
  const DrawingLease* drawing = find(database);
  if (!drawing) return nullptr;
  (*drawing)->noteUse();
  return *drawing;
}

void noteUse(KyDbObjectId id) {
  if (const DrawingLease* drawing = find(KrxDbgUtils::getObjectDatabase(id))) (*drawing)->noteUse();
}

}  // namespace js
