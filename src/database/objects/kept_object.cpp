#include "database/objects/kept_object.h"

#include <algorithm>

#include "database/values/memory_filer.h"

namespace {

// The objects that were used since a drawing last ended, and so may hold other ids than were noted then.
// Never destroyed: scripts let go of their objects until the process ends.
auto& watched = *new std::vector<QvKeptObject*>;

// A null `QvKeptId` isn't gone: it comes from a number, since 64-bit numbers are filed like ids.
bool isGone(QvKeptId id) { return id != QvKeptId() && id.id().isNull(); }

}  // namespace

KyDbObject* QvKeptObject::get() {
  if (object_ && place_ == kUnwatched) {
    dropGoneIds();
    watch();
  }
  return object_.get();
}

std::unique_ptr<KyDbObject> QvKeptObject::release() {
  get();
  unwatch();
  return std::move(object_);
}

void QvKeptObject::reset(std::unique_ptr<KyDbObject> object) {
  unwatch();
  ids_.clear();
  object_ = std::move(object);
  if (object_) watch();
}

void QvKeptObject::drawingEnds() {
  while (!watched.empty()) {
    QvKeptObject& kept = *watched.back();
    kept.noteIds();
    kept.unwatch();
  }
}

void QvKeptObject::watch() {
  watched.push_back(this);
  place_ = watched.size() - 1;
}

void QvKeptObject::unwatch() {
  if (place_ == kUnwatched) return;
  watched[place_] = watched.back();
  watched[place_]->place_ = place_;
  watched.pop_back();
  place_ = kUnwatched;
}

// Takes the filer of undo, since objects file the most into that.
void QvKeptObject::noteIds() {
  KyDbUndoFiler filer;
  object_->dwgOut(&filer);
  for (KyDbObjectId id; filer.getNextDeepCloneObject(id);) ids_.emplace_back(id);
}

void QvKeptObject::dropGoneIds() {
  const std::vector<QvKeptId> noted = std::exchange(ids_, {});
  if (std::none_of(noted.begin(), noted.end(), isGone)) return;
  KyDbUndoFiler filer;
  object_->dwgOut(&filer);
  KyArray<KyDbObjectId> ids;
  for (KyDbObjectId id; filer.getNextDeepCloneObject(id);) {
    const auto place = static_cast<size_t>(ids.length());
    ids.append(place < noted.size() && isGone(noted[place]) ? KyDbObjectId() : id);
  }
  filer.replaceId(ids);
  filer.seek(0, 0);
  object_->dwgIn(&filer);
}
