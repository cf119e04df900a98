#include "display/display.h"

#include "view/view.h"

QvDisplayHandle::QvDisplayHandle(QvViewBase& shownIn)
    : view(shownIn), viewData(shownIn.width(), shownIn.height(), shownIn.background()) {}

QvDisplayHandle* QvDispalyTable::FindDisplay(KyDbObjectId shown) {
  const auto found = displays_.find(shown);
  return found != displays_.end() ? &found->second : nullptr;
}

QvDisplayHandle& QvDispalyTable::GetOrCreateDisplay(KyDbObjectId shown, QvViewBase& view) {
  return displays_.try_emplace(shown, view).first->second;
}
