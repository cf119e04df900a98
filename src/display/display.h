#pragma once

#include <map>

#include "database/ids/object_id.h"
#include "display/view_data.h"

class QvViewBase;

// What one layout, or one block, looks like in a view.
struct QvDisplayHandle {
  explicit QvDisplayHandle(QvViewBase& view);

  QvViewBase& view;
  QvViewData viewData;
};

// The displays of a document, each under the id of what it shows.
class QvDispalyTable {
 public:
  // Null when there is none.
  QvDisplayHandle* FindDisplay(KyDbObjectId shown);
  QvDisplayHandle& GetOrCreateDisplay(KyDbObjectId shown, QvViewBase& view);
  void ReleaseDisplay(KyDbObjectId shown) { displays_.erase(shown); }
  void Clear() { displays_.clear(); }

 private:
  std::map<KyDbObjectId, QvDisplayHandle> displays_;
};
