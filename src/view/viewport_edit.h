#pragma once

#include <map>

#include "database/drawing/reactors.h"

// The user drags the border of a paper space's viewport. Nothing starts that so far.
struct QvDrawViewPortEdit {
  bool isEditing = false;
};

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

// Of the document, or of the current one for null. The first makes nothing.
bool hasNoViewPortEdit(const KyApDocument* document = nullptr);
QvDrawViewPortEdit& viewPortEditOf(const KyApDocument* document = nullptr);
