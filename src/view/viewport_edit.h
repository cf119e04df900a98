#pragma once

#include <map>
#include <memory>
#include <vector>

#include "database/drawing/reactors.h"
#include "geometry/basics/values.h"
#include "view/rendering/renderer_objects.h"

class COcxDoc;

// The user drags the border of a paper space's viewport. Whoever starts that fills this in.
struct QvDrawViewPortEdit {
  bool isEditing = false;
  COcxDoc* controlDocument = nullptr;
  QvKeptId viewport;
  std::vector<KyGePoint2d> startingBoundary;  // in the drawing
  std::vector<float> editedBoundary;          // x and y in turn, in pixels
  std::unique_ptr<RendererObject> rendererObjects[2];
};

// Ends the edit. Unless it is cancelled, or the boundary is where it was, the viewport then shows the part of
// the model that lies in the edited boundary. A block edit of the document ends too, and is cancelled if this
// is. False when no viewport is being edited.
bool endViewPortEdit(QvDrawViewPortEdit* edit, bool cancel);

// Keeps the edits of viewports, one for each document, as long as that lives.
class QvDrawViewPortEditContainer final : public KyApDocManagerReactor {
 public:
  QvDrawViewPortEditContainer();
  ~QvDrawViewPortEditContainer() override;

  // The edit of a document. It is made when there is none.
  QvDrawViewPortEdit& docData(const KyApDocument* document) { return edits_[document]; }
  bool has(const KyApDocument* document) const { return edits_.contains(document); }
  void documentToBeDestroyed(KyApDocument* document) override { edits_.erase(document); }

 private:
  std::map<const KyApDocument*, QvDrawViewPortEdit> edits_;
};

// Made on first use; the engine's stop releases it.
QvDrawViewPortEditContainer& viewPortEditContainer();
void releaseViewPortEditContainer();

// The edit of a document, or for null that of the current one. `viewPortEditOf` makes it when there is none,
// and is never null; `hasNoViewPortEdit` makes nothing.
bool hasNoViewPortEdit(const KyApDocument* document = nullptr);
QvDrawViewPortEdit* viewPortEditOf(const KyApDocument* document = nullptr);
