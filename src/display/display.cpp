/*
 * Looks up displays by id and makes one from the given surface only when the id has none.
 */
#include "display/display.h"

QvDisplayHandle* QvDispalyTable::FindDisplay(KyDbObjectId shown) {
  const auto found = displays_.find(shown);
  return found != displays_.end() ? &found->second : nullptr;
}

QvDisplayHandle& QvDispalyTable::GetOrCreateDisplay(KyDbObjectId shown, const QvViewSurface& surface) {
  return displays_.try_emplace(shown, surface).first->second;
}
