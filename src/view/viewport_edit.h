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

// Unless it is cancelled, or the boundary is where it was, the viewport shows what lies in that. A block edit
// of the document ends in the same way. False when no viewport is being edited.
bool endViewPortEdit(QvDrawViewPortEdit* edit, bool cancel);

// Keeps what belongs to such an edit for each document, as long as that lives.
class QvDrawViewPortEditContainer final : public KyApDocManagerReactor {
 public:
  QvDrawViewPortEditContainer();
  ~QvDrawViewPortEditContainer() override;

  // Makes what isn't there yet.
  QvDrawViewPortEdit& docData(const KyApDocument* document) { return edits_[document]; }
  bool has(const KyApDocument* document) const { return edits_.contains(document); }
  void documentToBeDestroyed(KyApDocument* document) override { edits_.erase(document); }

 private:
  std::map<const KyApDocument*, QvDrawViewPortEdit> edits_;
};

// Made on first use; the engine's stop releases it.
QvDrawViewPortEditContainer& viewPortEditContainer();
void releaseViewPortEditContainer();

// Of the document, or of the current one for null. The first makes nothing, the second is never null.
bool hasNoViewPortEdit(const KyApDocument* document = nullptr);
QvDrawViewPortEdit* viewPortEditOf(const KyApDocument* document = nullptr);
