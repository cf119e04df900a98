#pragma once

#include <map>

#include "database/ids/object_id.h"
#include "display/view_data.h"

// What a display needs to know of the view in which it is shown.
struct QvViewSurface {
  int32_t width, height;  // in pixels
  uint32_t background;    // 0x00BBGGRR
};

// What one layout, or one block, looks like in a view.
struct QvDisplayHandle {
  explicit QvDisplayHandle(const QvViewSurface& surface)
      : viewData(surface.width, surface.height, surface.background) {}

  QvViewData viewData;
};

// The displays of a document, each under the id of what it shows.
class QvDispalyTable {
 public:
  // Null when there is none.
  QvDisplayHandle* FindDisplay(KyDbObjectId shown);
  QvDisplayHandle& GetOrCreateDisplay(KyDbObjectId shown, const QvViewSurface& surface);
  void ReleaseDisplay(KyDbObjectId shown) { displays_.erase(shown); }
  void Clear() { displays_.clear(); }

 private:
  std::map<KyDbObjectId, QvDisplayHandle> displays_;
};
